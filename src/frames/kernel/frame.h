// The root of a frame: the picture that an operator sees as one window, and the form that its file describes. Its own
// Width and Height are the client area; the border around it belongs to the desktop.
#pragma once

#include "frames/kernel/stored_image.h"
#include "frames/kernel/window_elem.h"

FRAME_ENUM(TBorderIcon, biSystemMenu, biMinimize, biMaximize, biHelp)
FRAME_ENUM(TFormStyle, fsNormal, fsMDIChild, fsMDIForm, fsStayOnTop)
FRAME_ENUM(TFormPosition, poDesigned, poDefault, poDefaultPosOnly, poDefaultSizeOnly, poScreenCenter, poDesktopCenter,
           poMainFormCenter, poOwnerFormCenter)
FRAME_ENUM(TWindowState, wsNormal, wsMinimized, wsMaximized)

// What an element may ask of the window that shows its frame.
class TFrameHost {
public:
    virtual void ShowDetailFrame(TControl& asking) = 0;  // opens the file that its DetailFrame names

protected:
    ~TFrameHost() = default;
};

// A scroll bar of a window that is smaller than its frame.
struct TFrameScrollBar : TObj {
    qint32 Increment = 8, Margin = 0, Position = 0;
    qint32 Range = 0;  // the size to scroll over; with AutoScroll the elements tell it
    bool Visible = true;

    static const TClassInfo Info;
};

class TFrame : public TWindowElem {
public:
    static const TClassInfo Info;
    TFrame();

    QString Caption;
    TBorderStyle BorderStyle = bsSizeable;
    TSetOf<TBorderIcon> BorderIcons{biSystemMenu, biMinimize, biMaximize};
    TFormStyle FormStyle = fsNormal;
    TFormPosition Position = poDesigned;
    TWindowState WindowState = wsNormal;
    qint32 RefreshInterval = 1000;                          // milliseconds
    TJPEGImage BGPicture;                                   // under all elements
    bool AutoClose = false;                                 // closes itself when another window becomes active
    quint16 DesignScreenWidth = 0, DesignScreenHeight = 0;  // of the screen on which it was last saved

    bool AutoScroll = true;
    TFrameScrollBar HorzScrollBar, VertScrollBar;

    QString KadrFileName;   // the file that it was loaded from
    bool IsClosed = false;  // its window has gone; it waits for the answer to a question, and orders nothing more
    TFrameHost* Host = nullptr;

    void Paint(QPainter& p) override;
    QSize ContentSize() const;  // what its window scrolls over; its own size when all can be seen

protected:
    QRect WidgetRect() const override;

private:
    void KeepFileName(const QString&) {}  // only shown
    // Old files also tell the size with its border, as the classic screen drew it.
    qint32 OuterWidth() const { return Width + 8; }
    void SetOuterWidth(qint32 w) { Width = std::max(w, 8) - 8; }
    qint32 OuterHeight() const { return Height + 27; }
    void SetOuterHeight(qint32 h) { Height = std::max(h, 27) - 27; }
};
