#include "frames/elements/indicators/informer.h"

#include <QApplication>
#include <QMessageBox>

#include "base/format.h"
#include "base/log.h"
#include "widgets/placement.h"

namespace {

QWidget* PopUpMessage(const QString& text) {
    auto* box = new QMessageBox(QMessageBox::Warning, u"Сообщение"_s, text, QMessageBox::Ok);
    box->setTextFormat(Qt::PlainText);
    box->setWindowModality(Qt::NonModal);
    box->setWindowFlag(Qt::WindowStaysOnTopHint);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->setAttribute(Qt::WA_QuitOnClose, false);
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, box, &QObject::deleteLater);
    CenterOnScreen(*box);
    ShowWithoutKeyboard(*box);
    QApplication::beep();
    return box;
}

}  // namespace

std::vector<TLink> TMessageInformer::Links() {
    lastCount.reset();
    if (IsDesigning()) return {};
    return {{UpdatedLink.FieldName.Name, [this](const TFieldValue& v) { count = v.Raw; }}};
}

void TMessageInformer::ValuesTaken() {
    if (std::exchange(lastCount, count).value_or(count) == count) return;
    const TFieldValue told = ReadTag(IndexLink.FieldName.Name);
    const QString text = told.Kind == fdtUnknown ? DefaultText : told.ToText();
    if (text.isEmpty()) return;
    std::erase(unanswered, nullptr);
    if (unanswered.size() == MaxUnanswered) {
        const auto* unread = static_cast<const QMessageBox*>(unanswered.front().data());
        LogMessage(Format(u"%s: сообщение закрыто непрочитанным: %s", Name, unread->text()), llWarning);
        unanswered.front()->close();
        unanswered.erase(unanswered.begin());
    }
    unanswered.emplace_back(PopUpMessage(text));
}

const TClassInfo TMessageInformer::Info =
    Published<TMessageInformer>("TMessageInformer", TInvisibleElem::Info,
                                {
                                    P<&TMessageInformer::IndexLink>("IndexLink"),
                                    P<&TMessageInformer::UpdatedLink>("UpdatedLink"),
                                    P<&TMessageInformer::DefaultText>("DefaultText"),
                                });
