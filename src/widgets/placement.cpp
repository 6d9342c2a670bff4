#include "widgets/placement.h"

#include <QEvent>
#include <QScreen>
#include <QWidget>

namespace {

class TScreenCentring final : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* object, QEvent* e) override {
        if (e->type() != QEvent::Show || e->spontaneous()) return false;
        // The dialog gets the event first: a message box finds its size only now.
        object->event(e);
        auto* dialog = static_cast<QWidget*>(object);
        const QRect screen = (dialog->parentWidget() ? dialog->parentWidget() : dialog)->screen()->availableGeometry();
        const QPoint corner = screen.center() - dialog->rect().center();
        dialog->move(std::max(corner.x(), screen.left()), std::max(corner.y(), screen.top()));
        return true;
    }
};

}  // namespace

void CenterOnScreen(QWidget& dialog) {
    dialog.installEventFilter(new TScreenCentring(&dialog));
}
