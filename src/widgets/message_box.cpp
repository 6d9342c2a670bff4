#include "widgets/message_box.h"

#include <QLibraryInfo>
#include <QMessageBox>
#include <QPushButton>
#include <QTranslator>

#include "base/ask.h"
#include "base/text.h"
#include "widgets/look.h"
#include "widgets/placement.h"

namespace {

TAnswer ShowBox(TAskKind kind, const QString& text, int buttons) {
    static const struct {
        QMessageBox::Icon Icon;
        QString Title;
    } kinds[] = {{QMessageBox::Information, u"Информация"_s},
                 {QMessageBox::Warning, u"Предупреждение"_s},
                 {QMessageBox::Critical, u"Ошибка"_s},
                 {QMessageBox::Question, u"Подтверждение"_s}};
    static const struct {
        TAnswer Answer;
        QString Caption;
        QMessageBox::ButtonRole Role;
    } answers[] = {{anOk, u"ОК"_s, QMessageBox::AcceptRole},
                   {anForMarked, u"Для маркированных"_s, QMessageBox::YesRole},
                   {anForCurrent, u"Для текущей"_s, QMessageBox::NoRole},
                   {anYes, u"&Да"_s, QMessageBox::YesRole},
                   {anNo, u"&Нет"_s, QMessageBox::NoRole},
                   {anCancel, u"Отмена"_s, QMessageBox::RejectRole}};
    QMessageBox box(kinds[kind].Icon, kinds[kind].Title, text, QMessageBox::NoButton, QApplication::activeWindow());
    box.setTextFormat(Qt::PlainText);
    for (const auto& a : answers) {
        if (!(buttons & a.Answer)) continue;
        QPushButton* button = box.addButton(a.Caption, a.Role);
        button->setProperty("answer", int(a.Answer));
        if (a.Answer == CarefulAnswer(buttons)) box.setEscapeButton(button);
    }
    CenterOnScreen(box);
    const TShownCursor arrow(Qt::ArrowCursor);
    box.exec();
    return box.clickedButton() ? TAnswer(box.clickedButton()->property("answer").toInt()) : CarefulAnswer(buttons);
}

}  // namespace

void InstallMessageBoxes() {
    SetAskService(ShowBox);
    // Qt's own dialogs, for files and fonts, speak the language of ours.
    auto* russian = new QTranslator(qApp);
    if (russian->load(u"qtbase_ru"_s, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QApplication::installTranslator(russian);
}
