// A frame as the operator has it before him: a window that binds the elements to the plant, refreshes them, and offers
// by a right click what they can do.
#pragma once

#include <QPointer>
#include <QScrollArea>
#include <QTimer>

#include "frames/kernel/binding.h"
#include "frames/kernel/frame.h"
#include "frames/window/screen_room.h"

class QMenu;

class TForm_TechKadr : public QScrollArea, private TFrameHost {
    Q_OBJECT
public:
    TForm_TechKadr(std::unique_ptr<TFrame> frame, const QString& fileName);
    ~TForm_TechKadr() override;

    const QString KadrFileName;
    TFrame& Frame() const { return *frame; }
    const bool IsTest;  // its title tells that orders are real, and it can always be closed

    void RefreshTimer();               // one pass over all elements
    QMenu* BuildPopupMenu(QPoint at);  // of the element there, and the window's own; null when it offers nothing
    void ToFront();

protected:
    bool event(QEvent* e) override;
    void resizeEvent(QResizeEvent* e) override;
    void showEvent(QShowEvent* e) override;
    void closeEvent(QCloseEvent* e) override;
    void contextMenuEvent(QContextMenuEvent* e) override;

private:
    void ShowDetailFrame(TControl& asking) override;
    void BindData(bool attach);
    void PlaceOnScreen();
    void DeleteWhenQuiet();
    TComponent* MenuOwnerAt(QPoint at) const;

    std::unique_ptr<TFrame> frame;
    TRef<TControl> askedBy;  // the element whose details this frame shows
    TTagNotify notify;
    QTimer timer;
    TRef<TComponent> menuOf;  // whose menu is open
    QPoint menuAt;            // where it was asked for
    QPointer<QMenu> menu;
};

// Set by the designer: whatever opens a frame there, a button of another one too, opens a test.
extern bool FramesAreTests;

// Throws what is wrong with the file.
TForm_TechKadr* LoadTechKadr(const QString& fileName, bool show);
// Sizeable windows fill the screen below the main window; the others keep their place.
void ArrangeTechKadr(QWidget& window, const QWidget* mainWindow);

std::vector<TForm_TechKadr*> OpenFrames();  // the oldest first
TForm_TechKadr* CurrentFrame();             // the last one that was shown or activated; null when it is closed
TForm_TechKadr* FindFrameByFileName(const QString& fileName);
void CloseAllFrames();
