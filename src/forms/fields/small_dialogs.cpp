#include "forms/fields/small_dialogs.h"

#include <QBoxLayout>
#include <QListWidget>

#include "base/format.h"
#include "base/settings.h"
#include "engine/field_types.h"
#include "grid/dialogs/dialogs.h"
#include "widgets/dialog_frame.h"

std::optional<quint32> ChooseBits(QWidget* parent, const QString& title, const QStringList& names, quint32 bits) {
    QStringList texts;
    std::vector<quint32> masks;
    std::vector<int> in;
    for (int i = 0; i < names.size(); ++i) {
        const bool set = bits >> i & 1;
        if (!set && names[i].isEmpty()) continue;
        if (set) in.push_back(int(texts.size()));
        texts << (names[i].isEmpty() ? Format(u"<%d>", i) : names[i]);
        masks.push_back(1u << i);
    }
    std::optional<quint32> chosen;
    TDialogFrame dialog(parent, title, u"Установить"_s);
    auto* lists = new TValueLists(u"Включить"_s, u"Исключить"_s);
    lists->SetValues(texts, in);
    dialog.Body->addWidget(lists);
    dialog.AddButton(u"Установить пустое"_s, [&] { chosen = 0; });
    dialog.OnApply = [&] {
        chosen = 0;
        for (const int i : lists->In()) *chosen |= masks[size_t(i)];
    };
    lists->setFocus();
    dialog.exec();
    return chosen;
}

quint32 SelectAccessKinds(QWidget* parent) {
    TSettings settings = UserSettings(u"Software\\Velkor\\QX\\MonitorForms");
    const quint32 before = quint32(settings.GetInt(u"AccessKinds", (1 << DataTypeCount) - 1));
    TDialogFrame dialog(parent, u"Выберите нужные типы полей"_s, u"Готово"_s);
    auto* list = new QListWidget;
    for (int kind = 0; kind < DataTypeCount; ++kind)
        (new QListWidgetItem(QString::fromUtf16(DataTypeNames[kind]), list))
            ->setCheckState(before >> kind & 1 ? Qt::Checked : Qt::Unchecked);
    list->setMinimumSize(340, list->sizeHintForRow(0) * DataTypeCount + 2 * list->frameWidth());
    dialog.Body->addWidget(list);
    list->setFocus();
    if (dialog.exec() != QDialog::Accepted) return 0;
    quint32 kinds = 0;
    for (int kind = 0; kind < DataTypeCount; ++kind)
        kinds |= quint32(list->item(kind)->checkState() == Qt::Checked) << kind;
    settings.SetInt(u"AccessKinds", int(kinds));
    return kinds;
}
