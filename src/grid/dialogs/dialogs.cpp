#include "grid/dialogs/dialogs.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "base/format.h"
#include "grid/model/search.h"
#include "widgets/dialog_frame.h"

bool AskSearchText(QWidget* parent, TColumnData& column, QString& text, bool& caseSensitive) {
    TDialogFrame dialog(parent, u"Поиск: "_s + column.Caption, u"Найти далее"_s);
    QComboBox* box = NewTextBox(text, column.SearchStatus().History);
    auto* check = new QCheckBox(u"С учетом регистра"_s);
    dialog.Body->addWidget(new QLabel(u"Строка для поиска:"_s));
    dialog.Body->addWidget(box);
    const bool isText = column.DataType == cdtOwner || column.DataType == cdtString ||
                        column.DataType == cdtLongString || (column.Options & coTextSearch);
    if (isText) dialog.Body->addWidget(check);
    check->setChecked(isText && caseSensitive);
    box->setFocus();
    const bool ok = dialog.exec() == QDialog::Accepted;
    if (ok) text = box->currentText(), caseSensitive = check->isChecked();
    if (!isText) delete check;
    return ok;
}

bool AskGroupValue(QWidget* parent, const TColumnData& column, const QStringList& history, QString& text) {
    TDialogFrame dialog(parent, u"Новое значение: "_s + column.Caption, u"Применить ко всем видимым"_s);
    QComboBox* box = NewTextBox(text, history);
    dialog.Body->addWidget(new QLabel(u"Новое значение"_s));
    dialog.Body->addWidget(box);
    box->setFocus();
    if (dialog.exec() != QDialog::Accepted) return false;
    text = box->currentText();
    return true;
}

namespace {

TChosenFile AskFile(QFileDialog& dialog, const QFileInfo& offered, const QStringList& kinds) {
    const auto setSuffix = [&](const QString& kind) {
        const QString suffix = kind.section(u"(*."_s, 1).chopped(1).section(u' ', 0, 0);  // of its first mask
        if (suffix != u"*") dialog.setDefaultSuffix(suffix);
    };
    dialog.setNameFilters(kinds);
    setSuffix(kinds.first());
    // Qt has spelled the offered name's extension as the kind does, and here "a.QXP" is another file than "a.qxp".
    if (!offered.suffix().isEmpty() && SameText(offered.suffix(), dialog.defaultSuffix()) && !offered.isDir()) {
        dialog.setDefaultSuffix(offered.suffix());
        dialog.selectFile(offered.fileName());
    }
    QObject::connect(&dialog, &QFileDialog::filterSelected, setSuffix);
    if (dialog.exec() != QDialog::Accepted) return {};
    return {dialog.selectedFiles().value(0), std::max(0, int(kinds.indexOf(dialog.selectedNameFilter())))};
}

}  // namespace

TChosenFile AskToSave(QWidget* parent, const QString& title, const QString& folder, const QStringList& kinds) {
    QFileDialog dialog(parent, title, folder);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    TChosenFile file = AskFile(dialog, QFileInfo(folder), kinds);
    // Qt takes the end of "Смена 26.12" or "K1.Mill" for an extension, and the file would never be offered again.
    const QString mask = u"*."_s + QFileInfo(file.Name).suffix();
    const auto isKnown = [&](const QString& kind) {
        return kind.contains(mask + u')', Qt::CaseInsensitive) || kind.contains(mask + u' ', Qt::CaseInsensitive);
    };
    if (file.Name.isEmpty() || kinds.value(file.Kind).contains(u"*.*") || std::ranges::any_of(kinds, isKnown))
        return file;
    file.Name += u'.' + dialog.defaultSuffix();
    const QString question = Format(u"Файл %s уже существует.\nЗаменить его?", file.Name);
    return !QFile::exists(file.Name) || Ask(akConfirm, question, anYes | anNo) == anYes ? file : TChosenFile();
}

TChosenFile AskToOpen(QWidget* parent, const QString& title, const QString& folder, const QStringList& kinds) {
    QFileDialog dialog(parent, title, folder);
    dialog.setFileMode(QFileDialog::ExistingFile);
    return AskFile(dialog, QFileInfo(folder), kinds);
}
