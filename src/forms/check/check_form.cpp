#include "forms/check/check_form.h"

#include <QApplication>
#include <QBoxLayout>
#include <QClipboard>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScopeGuard>

#include "base/ask.h"
#include "base/disk_file.h"
#include "blocks/check/project_check.h"
#include "engine/naming.h"
#include "forms/core/window_place.h"
#include "grid/dialogs/dialogs.h"
#include "widgets/placement.h"

namespace {

TSettings CheckFormPlace() {
    return UserSettings(u"Software\\Velkor\\QX\\QXPrj\\CheckForm");
}

void SaveFindings(QWidget* parent, const QStringList& messages) {
    const QString name =
        AskToSave(parent, u"Сохранить в файл"_s, u"."_s, {u"Текстовые файлы (*.txt)"_s, u"Все файл (*.*)"_s}).Name;
    if (!name.isEmpty()) WriteWholeFile(name, To1251(messages.join(u"\r\n")).append("\r\n"));
}

}  // namespace

TCheckForm::TCheckForm(QWidget* parent, const QString& caption, const QStringList& messages) : QDialog(parent) {
    setWindowTitle(caption);
    auto* all = new QVBoxLayout(this);
    auto* buttons = new QHBoxLayout;
    all->addLayout(buttons);
    const auto add = [&](const QString& text, std::function<void()> run) {
        auto* button = new QPushButton(text);
        connect(button, &QPushButton::clicked, this, [run] { Guarded(run); });
        buttons->addWidget(button);
        return button;
    };
    add(u"Закрыть"_s, [this] { reject(); })->setDefault(true);
    add(u"Сохранить в файл..."_s, [this, messages] { SaveFindings(this, messages); });
    add(u"Скопировать в clipboard"_s, [messages] { QApplication::clipboard()->setText(messages.join(u'\n')); });
    buttons->addStretch();

    auto* memo = new QPlainTextEdit(messages.join(u'\n'));
    memo->setReadOnly(true);
    all->addWidget(memo);
    memo->setFocus();
    resize(600, 400);
    if (!RestorePlacement(*this, CheckFormPlace())) CenterOnScreen(*this);
}

void TCheckForm::done(int result) {
    if (isVisible()) SavePlacement(*this, CheckFormPlace());
    QDialog::done(result);
}

bool CheckAndShow(QWidget* parent, TProject& project, TFB* fb, bool showAlways) {
    QStringList messages;
    QString subject = u"проекта"_s;
    bool clean = false;
    {
        QApplication::setOverrideCursor(Qt::WaitCursor);
        const auto cursor = qScopeGuard(QApplication::restoreOverrideCursor);
        const TProjectDataLock locked(project);
        clean = fb ? CheckFB(*fb, messages) : CheckProject(project, messages);
        if (fb) subject = DescribeFB(fb);
    }
    if (showAlways || !clean) TCheckForm(parent, u"Результаты проверки "_s + subject, messages).exec();
    return clean;
}
