// The window in which a frame is drawn. It opens at the frame's own place and size, pushed and cut as far as the desk
// demands; none of that changes the frame. Only what the engineer then does to the window does.
#pragma once

#include <QScrollArea>

#include "screenwright/document/design_frame.h"
#include "screenwright/windows/selection.h"
#include "screenwright/windows/window_stand.h"

// What the program's own windows leave free of the screen.
struct TDeskRoom {
    QRect Free;
    QMargins Border;  // that the window manager puts around a window
};

class TForm_ProtoTechKadr : public QScrollArea, private TDesignObserver {
public:
    using TFindRoom = std::function<TDeskRoom(const QRect& wanted)>;
    TForm_ProtoTechKadr(std::unique_ptr<TDesignFrame> document, TFindRoom findRoom);
    ~TForm_ProtoTechKadr() override;

    TDesignFrame& Document() const { return *document; }
    TFrame& Frame() const { return document->Frame(); }
    TSelectionSheet& Sheet() const { return *sheet; }

    std::function<void()> OnCloseRequest;  // whoever owns the window asks about saving, and closes it
    void ToFront();
    bool HasStood() const { return stand.HasStood(); }  // from then on the frame follows the window

protected:
    bool event(QEvent* e) override;
    bool viewportEvent(QEvent* e) override;
    void scrollContentsBy(int dx, int dy) override;

private:
    void CommitTyping() override { stand.Commit(); }
    void ComponentShown(TComponent& c) override;
    void ComponentModified(TComponent& c) override;
    void ShowTitle();
    void Place();
    void FollowWindow(const QRect& bounds);

    const std::unique_ptr<TDesignFrame> document;
    const TFindRoom findRoom;
    TSelectionSheet* sheet = nullptr;
    TWindowStand stand{*this, [this](const QRect& bounds) { FollowWindow(bounds); }};
    QRect followed;  // the frame's bounds as this window knows them
};
