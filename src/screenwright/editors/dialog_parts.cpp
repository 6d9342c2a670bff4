#include "screenwright/editors/dialog_parts.h"

#include <QAction>
#include <QApplication>
#include <QBoxLayout>
#include <QPushButton>
#include <qdrawutil.h>

#include "base/ask.h"
#include "widgets/placement.h"

TEditorDialog::TEditorDialog(const QString& title)
    : QDialog(QApplication::activeWindow()), Body(new QVBoxLayout), Buttons(new QHBoxLayout) {
    setWindowTitle(title);
    auto* all = new QVBoxLayout(this);
    all->addLayout(Body, 1);
    all->addLayout(Buttons);
    Buttons->addStretch();
}

TEditorDialog::TEditorDialog(const QString& title, QSize size) : TEditorDialog(title) {
    resize(size);
    CenterOnScreen(*this);
}

TEditorDialog::TEditorDialog(const QString& title, QRect& keptPlace) : TEditorDialog(title) {
    place = &keptPlace;
    resize(place->size());
    move(place->topLeft());
    MoveOntoScreen(*this);
}

TEditorDialog::~TEditorDialog() {
    if (place) *place = {pos(), size()};
}

QPushButton* TEditorDialog::AddOkCancel(const QString& ok, const QString& cancel) {
    QPushButton* first = AddButton(*Buttons, ok, [this] { accept(); });
    first->setDefault(true);
    AddButton(*Buttons, cancel, [this] { reject(); });
    return first;
}

QPushButton* TEditorDialog::AddButton(QBoxLayout& to, const QString& caption, std::function<void()> run) {
    auto* button = new QPushButton(caption, this);
    button->setAutoDefault(false);
    to.addWidget(button);
    connect(button, &QPushButton::clicked, this, [run = std::move(run)] { Guarded(run); });
    return button;
}

QAction* TEditorDialog::AddAction(const QString& caption, const QIcon& icon, std::function<void()> run) {
    return addAction(icon, caption, this, [run = std::move(run)] { Guarded(run); });
}

TPictureView::TPictureView(QSize least, const QColor& ground) : ground(ground) {
    setMinimumSize(least);
}

void TPictureView::Show(const QPixmap& picture, const TMetaFileEx& drawing) {
    pixmap = picture;
    metafile = drawing;
    update();
}

void TPictureView::paintEvent(QPaintEvent*) {
    constexpr int border = 5;
    QPainter p(this);
    const QBrush fill(ground);
    qDrawShadePanel(&p, rect(), palette(), true, 1, &fill);
    const QRect room = rect().adjusted(border, border, -border, -border);
    QSize size = pixmap.isNull() ? metafile.Size() : pixmap.deviceIndependentSize().toSize();
    if (size.isEmpty()) {
        p.setPen(Qt::darkGray);
        return p.drawText(room, Qt::AlignCenter, EmptyText);
    }
    const bool isTooLarge = size.boundedTo(room.size()) != size;
    if (Stretches || isTooLarge) size.scale(room.size(), Qt::KeepAspectRatio);
    QRect r({}, size);
    r.moveCenter(room.center());
    p.setRenderHint(QPainter::SmoothPixmapTransform, isTooLarge);
    pixmap.isNull() ? metafile.Draw(p, r) : p.drawPixmap(r, pixmap);
}
