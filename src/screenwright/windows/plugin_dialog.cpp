#include "screenwright/windows/plugin_dialog.h"

#include <QBoxLayout>
#include <QListWidget>
#include <QPlainTextEdit>

#include "base/text.h"
#include "widgets/dialog_frame.h"

std::optional<std::vector<bool>> ShowPluginsDialog(QWidget* parent, const std::vector<TPlugin>& plugins) {
    TDialogFrame dialog(parent, u"Подключаемые модули"_s, u"Сохранить"_s);
    auto* list = new QListWidget;
    auto* memo = new QPlainTextEdit;
    list->setObjectName(u"LBPlugins"_s);
    memo->setObjectName(u"MemoDescription"_s);
    memo->setReadOnly(true);
    memo->setMaximumHeight(90);
    list->setMinimumWidth(380);
    dialog.Body->addWidget(list);
    dialog.Body->addWidget(memo);
    for (const TPlugin& plugin : plugins)
        (new QListWidgetItem(plugin.FileName, list))->setCheckState(plugin.Module ? Qt::Checked : Qt::Unchecked);
    QObject::connect(list, &QListWidget::currentRowChanged, memo, [&](int row) {
        if (row >= 0 && plugins[size_t(row)].Module)
            Guarded([&] { memo->setPlainText(plugins[size_t(row)].Description()); });
    });
    if (dialog.exec() != QDialog::Accepted) return {};

    std::vector<bool> ticked;
    for (int i = 0; i < list->count(); ++i) ticked.push_back(list->item(i)->checkState() == Qt::Checked);
    return ticked;
}
