#include "widgets/message_box.h"

#include <QGridLayout>
#include <QLibraryInfo>
#include <QMessageBox>
#include <QPushButton>
#include <QTranslator>

#include "base/ask.h"
#include "base/text.h"
#include "widgets/look.h"
#include "widgets/placement.h"
#include "widgets/slips.h"

namespace {

// A short question would make the box so narrow that the window manager cuts its title.
void MakeRoomForTitle(QMessageBox& box) {
    constexpr int titleButtonsWidth = 150;
    auto* grid = qobject_cast<QGridLayout*>(box.layout());
    if (!grid) return;
    const int width = box.fontMetrics().horizontalAdvance(box.windowTitle()) + titleButtonsWidth;
    grid->addItem(new QSpacerItem(width, 0, QSizePolicy::Minimum), grid->rowCount(), 0, 1, grid->columnCount());
}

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
    // While another program has the keyboard, a box without an owner would open beneath a form that stays on top.
    QWidget* owner = QApplication::activeWindow() ? QApplication::activeWindow() : QApplication::activeModalWidget();
    QMessageBox box(kinds[kind].Icon, kinds[kind].Title, text, QMessageBox::NoButton, owner);
    box.setTextFormat(Qt::PlainText);
    for (const auto& a : answers) {
        if (!(buttons & a.Answer)) continue;
        QPushButton* button = box.addButton(a.Caption, a.Role);
        button->setProperty("answer", int(a.Answer));
        if (a.Answer == CarefulAnswer(buttons)) box.setEscapeButton(button);
    }
    MakeRoomForTitle(box);
    CenterOnScreen(box);
    const TShownCursor arrow(Qt::ArrowCursor);
    box.exec();
    return box.clickedButton() ? TAnswer(box.clickedButton()->property("answer").toInt()) : CarefulAnswer(buttons);
}

}  // namespace

void InstallMessageBoxes() {
    SetAskService(ShowBox);
    GuardAgainstSlips();
    // Qt's own dialogs, for files and fonts, shall be in Russian too.
    auto* russian = new QTranslator(qApp);
    if (russian->load(u"qtbase_ru"_s, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QApplication::installTranslator(russian);
}
