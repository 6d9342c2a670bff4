// What buttons, links and events open frames with: a file that is looked for by its name, and one window at a time,
// which comes up beside the mouse.
#pragma once

#include <QElapsedTimer>
#include <QPointer>

#include "frames/window/frame_window.h"

class TFrameOpener {
public:
    TFrameOpener() = default;
    TFrameOpener(const TFrameOpener&) = delete;
    ~TFrameOpener();

    bool CloseFormWhenDestroying = true;  // the window goes with whoever opened it
    bool BindToCursorPos = true;

    const QString& FormName() const { return name; }
    void SetFormName(const QString& file);                // another file: the open window closes
    const QString& FullFormPath() const { return path; }  // empty when there is no such file

    void ShowForm();  // a file that can't be opened is told to the log, and tried again the next time
    // For an event: at its own place, and the keyboard stays where it is. A frame that is open already, by whomever,
    // comes forward for a new event and is never opened twice: a copy of the frame with the event would open itself
    // without end. A file that can't be opened is logged once.
    void ShowUnasked(bool isNew);
    void CloseForm();
    TForm_TechKadr* Form() const { return form; }

private:
    QString Load();  // gives what is wrong with the file

    QString name, path;
    QPointer<TForm_TechKadr> form;
    QElapsedTimer shown;
};

void PlaceFormAt(QWidget& form, QPoint at);  // to the left or above where the screen ends
