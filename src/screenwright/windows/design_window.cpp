#include "screenwright/windows/design_window.h"

#include <QCloseEvent>
#include <QFileInfo>
#include <QGuiApplication>
#include <QWindow>

TForm_ProtoTechKadr::TForm_ProtoTechKadr(std::unique_ptr<TDesignFrame> opened, TFindRoom findRoom)
    : document(std::move(opened)), findRoom(std::move(findRoom)) {
    setFrameShape(NoFrame);
    setBackgroundRole(QPalette::Dark);
    Frame().Open(viewport());
    setWidget(Frame().Widget());
    sheet = new TSelectionSheet(Frame(), viewport());
    setFocusProxy(sheet);
    sheet->setFocus();

    quiet.setSingleShot(true);
    quiet.setInterval(150);
    connect(&quiet, &QTimer::timeout, this, &TForm_ProtoTechKadr::FollowWindow);
    ShowTitle();
    Place();
    document->OnBound = [this] { sheet->Refresh(); };
    document->FollowPlant();
}

TForm_ProtoTechKadr::~TForm_ProtoTechKadr() {
    Designer::Deleting(Frame());
    delete std::exchange(sheet, nullptr);
    Frame().Close();
}

void TForm_ProtoTechKadr::ToFront() {
    if (isMinimized()) showNormal();
    show();
    raise();
    activateWindow();
    Designer::SetRoot(&Frame());
}

bool TForm_ProtoTechKadr::event(QEvent* e) {
    switch (e->type()) {
        case QEvent::WindowActivate:
            if (isVisible()) Designer::SetRoot(&Frame());
            break;
        case QEvent::Move:
        case QEvent::Resize:
        case QEvent::WindowStateChange: quiet.start(); break;
        case QEvent::Close:
            e->ignore();
            if (OnCloseRequest) OnCloseRequest();
            return true;
        default: break;
    }
    return QScrollArea::event(e);
}

bool TForm_ProtoTechKadr::viewportEvent(QEvent* e) {
    if (e->type() == QEvent::Resize && sheet) sheet->setGeometry(viewport()->rect());
    return QScrollArea::viewportEvent(e);
}

void TForm_ProtoTechKadr::scrollContentsBy(int dx, int dy) {
    QScrollArea::scrollContentsBy(dx, dy);
    if (sheet) sheet->update();
}

// A window that was moved a moment before the save is saved at its new place.
void TForm_ProtoTechKadr::CommitTyping() {
    if (quiet.isActive() && HasStood()) FollowWindow();
}

// An element that was chosen in a list may lie outside what the window shows.
void TForm_ProtoTechKadr::ComponentShown(TComponent& c) {
    if (!IsWithin(&c, Frame()) || !IsOnDesk(c) || !widget()) return;
    const QRect place = DeskBounds(c);
    if (!place.translated(widget()->pos()).intersects(viewport()->rect())) ensureVisible(place.left(), place.top());
}

void TForm_ProtoTechKadr::ComponentModified(TComponent& c) {
    if (&c != &Frame()) return;
    ShowTitle();
    if (Frame().Bounds() != followed) Place();
}

void TForm_ProtoTechKadr::ShowTitle() {
    setWindowTitle(Frame().Caption.isEmpty() ? QFileInfo(document->FileName()).fileName() : Frame().Caption);
}

// ── Its place ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TForm_ProtoTechKadr::Place() {
    followed = Frame().Bounds();
    const TDeskRoom room = findRoom(followed);
    const QSize inner = followed.size().expandedTo({1, 1}).boundedTo(room.Free.size().shrunkBy(room.Border));
    const QSize outer = inner.grownBy(room.Border);
    const auto pushed = [](int at, int size, int first, int last) {
        return std::max(first, std::min(at, last + 1 - size));
    };
    const QPoint corner(pushed(followed.left(), outer.width(), room.Free.left(), room.Free.right()),
                        pushed(followed.top(), outer.height(), room.Free.top(), room.Free.bottom()));
    stand = {followed, corner, inner, {}};
    if (isMaximized()) showNormal();
    setMinimumSize(1, 1);
    resize(inner);
    move(corner);
    quiet.start();
}

// Everything is reckoned from where the window first stood, so a window that comes back, as from being maximised, gives
// the frame its old bounds again. A window manager may take its time to place a window, and Wayland never tells where.
void TForm_ProtoTechKadr::FollowWindow() {
    quiet.stop();
    if (!isVisible() || windowState() & ~Qt::WindowActive) return;
    if (!stand.Corner) {
        if (!windowHandle()->isExposed()) return quiet.start();
        stand.Corner = geometry().topLeft();
        stand.Size = size();
    }
    const bool hasMoved = geometry().topLeft() != *stand.Corner && pos() != stand.Asked &&
                          !QGuiApplication::platformName().startsWith(u"wayland");
    const QSize grown = size() - stand.Size;
    const QRect bounds(hasMoved ? pos() : stand.Frame.topLeft(),
                       grown.isNull() ? stand.Frame.size() : (stand.Frame.size() + grown).expandedTo({1, 1}));
    if (bounds == followed) return;
    Frame().Edit([&] { Frame().SetBounds(bounds); });
    followed = Frame().Bounds();
    Designer::Modified(Frame());
}
