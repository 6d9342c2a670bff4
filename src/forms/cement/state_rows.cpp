#include "forms/cement/state_rows.h"

TPropsRow& AddStateRow(TRows& rows, const QString& caption, const TValueNames& names, std::function<int()> value) {
    QLabel* label = NewValueLabel();
    for (const QString& text : names.Texts) {
        label->setText(text);
        label->setMinimumWidth(std::max(label->minimumWidth(), label->sizeHint().width()));
    }
    TPropsRow& row = rows.Add(caption, label);
    return row.OnRefresh([&row, label, names, value = std::move(value)] {
        const int now = value();
        const QString text = names.Text(now);
        label->setText(!row.IsKnown() ? UnknownValue : text.trimmed().isEmpty() ? QString::number(now) : text);
    });
}

TPropsRow& AddRedStateRow(TRows& rows, const QString& caption, const TValueNames& names, TPropsRow::TCondition on) {
    TPropsRow& row = AddStateRow(rows, caption, names, on);
    return row.OnRefresh([&row, label = row.Control, on, red = false]() mutable {
        const bool now = row.IsKnown() && on();
        if (std::exchange(red, now) == now) return;
        QPalette colors;
        if (red) colors.setColor(QPalette::Text, Qt::red);
        label->setPalette(colors);
    });
}

void AddFlagList(TRows& rows, const QString& title, size_t columns, const std::vector<TListedFlag>& flags) {
    TRows& list = rows.Group(title).SideBySide();
    const size_t height = (flags.size() + columns - 1) / columns;
    TRows* column = nullptr;
    for (size_t i = 0; i < flags.size(); ++i) {
        if (i % height == 0) column = &list.Group();
        column->Flag(flags[i].Caption, flags[i].On).Of({flags[i].Member});
    }
}
