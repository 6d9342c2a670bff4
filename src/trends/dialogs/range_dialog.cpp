#include "trends/dialogs/range_dialog.h"

#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>

#include "base/errors.h"
#include "base/format.h"
#include "widgets/screen_locale.h"

namespace {

// A block's limit of 0.1 has single precision, and would read 0.100000001490116.
QString LimitText(double limit) {
    const bool isSingle = limit == float(limit) && limit != std::trunc(limit);
    return FormatGeneral(limit, isSingle ? 7 : 15, ScreenLocale);
}

double TypedLimit(QLineEdit& edit) {
    QString text = edit.text().trimmed();
    const auto number = ParseFloat(text.replace(ScreenLocale.Decimal, u'.'));
    if (number && std::isfinite(*number)) return *number;
    edit.setFocus();
    edit.selectAll();
    throw EConvertError(Format(u"«%s» не является числом.", edit.text()));
}

}  // namespace

TSetRangeForm::TSetRangeForm(QWidget* parent, const std::vector<TGraphDataList>& channels,
                             std::function<void(const std::vector<TValueSpan>&)> apply)
    : TDialogFrame(parent, u"Введите границы диапазона"_s, u"Применить"_s) {
    auto* grid = new QGridLayout;
    Body->addLayout(grid);
    int column = 0;
    for (const QString& caption : {u"Параметр"_s, u"Минимум"_s, u"Максимум"_s})
        grid->addWidget(new QLabel(u"<b>"_s + caption + u"</b>"_s), 0, column++);
    grid->setColumnMinimumWidth(0, 360);

    std::vector<std::pair<QLineEdit*, QLineEdit*>> edits;
    for (const TGraphDataList& channel : channels) {
        const int row = grid->rowCount();
        auto* name = new QLabel(channel.DisplayName());
        name->setTextFormat(Qt::PlainText);
        grid->addWidget(name, row, 0);
        const auto addEdit = [&](double limit, int place) {
            auto* edit = new QLineEdit(LimitText(limit));
            edit->setAlignment(Qt::AlignRight);
            edit->setFixedWidth(100);
            grid->addWidget(edit, row, place);
            return edit;
        };
        QLineEdit* minimum = addEdit(channel.Minimum, 1);
        edits.emplace_back(minimum, addEdit(channel.Maximum, 2));
    }
    OnApply = [edits, apply = std::move(apply)] {
        std::vector<TValueSpan> limits;
        for (const auto& [minimum, maximum] : edits) limits.push_back({TypedLimit(*minimum), TypedLimit(*maximum)});
        apply(limits);
    };
    edits.front().first->setFocus();
    edits.front().first->selectAll();
}
