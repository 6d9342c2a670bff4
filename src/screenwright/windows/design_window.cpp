#include "screenwright/windows/design_window.h"

#include <QCloseEvent>
#include <QFileInfo>

TForm_ProtoTechKadr::TForm_ProtoTechKadr(std::unique_ptr<TDesignFrame> opened, TFindRoom findRoom)
    : document(std::move(opened)), findRoom(std::move(findRoom)) {
    setFrameShape(NoFrame);
    setBackgroundRole(QPalette::Dark);
    Frame().Open(viewport());
    setWidget(Frame().Widget());
    sheet = new TSelectionSheet(Frame(), viewport());
    setFocusProxy(sheet);
    sheet->setFocus();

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
    if (isMaximized()) showNormal();
    setMinimumSize(1, 1);
    resize(inner);
    move(corner);
    stand.Placed(followed);
}

void TForm_ProtoTechKadr::FollowWindow(const QRect& bounds) {
    if (bounds == followed) return;
    Frame().Edit([&] { Frame().SetBounds(bounds); });
    followed = Frame().Bounds();
    Designer::Modified(Frame());
}
