// What the dialogs of the property editors share.
#pragma once

#include <QDialog>
#include <QPixmap>

#include "frames/pictures/metafile.h"

class QBoxLayout;
class QPushButton;

// A modal dialog that the engineer may size, over the window in which he works.
class TEditorDialog : public QDialog {
public:
    TEditorDialog(const QString& title, QSize size);
    // One that opens where it was left the last time; the place outlives the dialog.
    TEditorDialog(const QString& title, QRect& keptPlace);
    ~TEditorDialog() override;

    QBoxLayout* const Body;
    QBoxLayout* const Buttons;                                                                   // the bottom row
    QPushButton* AddOkCancel(const QString& ok = u"OK"_s, const QString& cancel = u"Отмена"_s);  // gives the first
    // What run throws is shown, and the dialog stays open.
    QPushButton* AddButton(QBoxLayout& to, const QString& caption, std::function<void()> run);
    QAction* AddAction(const QString& caption, const QIcon& icon, std::function<void()> run);
    bool Run() { return exec() == Accepted; }

private:
    explicit TEditorDialog(const QString& title);

    QRect* place = nullptr;
};

// One picture in the middle of a box, in its proportions; one that is too large is shrunk.
class TPictureView : public QWidget {
public:
    TPictureView(QSize least, const QColor& ground);

    bool Stretches = false;  // also a small one fills the box
    QString EmptyText;
    void Show(const QPixmap& picture, const TMetaFileEx& drawing = {});
    void Show(const TMetaFileEx* drawing) { Show({}, drawing ? *drawing : TMetaFileEx()); }

protected:
    void paintEvent(QPaintEvent* e) override;

private:
    const QColor ground;
    QPixmap pixmap;
    TMetaFileEx metafile;
};
