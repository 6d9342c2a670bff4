#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QShortcut>
#include <QToolButton>

#include "grid/dialogs/dialogs.h"
#include "grid/dialogs/lookup.h"
#include "grid/model/filter.h"
#include "widgets/dialog_frame.h"
#include "widgets/time_span_edit.h"

// ── Two lists of values ─────────────────────────────────────────────────────────────────────────────────────────────

TValueLists::TValueLists(const QString& inCaption, const QString& outCaption, QWidget* parent) : QWidget(parent) {
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    in = NewList(inCaption);
    auto* between = new QVBoxLayout;
    row->addLayout(between);
    out = NewList(outCaption);
    const auto add = [&](const QString& caption, const QString& hint, auto run) {
        auto* button = new QToolButton;
        button->setText(caption);
        button->setToolTip(hint);
        button->setFixedWidth(36);
        connect(button, &QToolButton::clicked, this, run);
        between->addWidget(button);
    };
    between->addStretch();
    add(u"<<"_s, u"Показать отмеченные"_s, [this] { Move(out, in); });
    add(u">>"_s, u"Спрятать отмеченные"_s, [this] { Move(in, out); });
    add(u"<->"_s, {}, [this] {
        const std::vector<int> now = In();
        in->selectAll();
        Move(out, in, true);
        in->clearSelection();
        for (int i = 0; i < in->count(); ++i)
            if (std::find(now.begin(), now.end(), in->item(i)->data(Qt::UserRole).toInt()) != now.end())
                in->item(i)->setSelected(true);
        Move(in, out);
    });
    between->addStretch();
    setFocusProxy(out);  // where the choice begins
    connect(in, &QListWidget::itemDoubleClicked, this, [this] { Move(in, out); });
    connect(out, &QListWidget::itemDoubleClicked, this, [this] { Move(out, in); });
}

QListWidget* TValueLists::NewList(const QString& caption) {
    auto* box = new QGroupBox(caption);
    auto* list = new QListWidget;
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->setMinimumSize(190, 220);
    (new QVBoxLayout(box))->addWidget(list);
    layout()->addWidget(box);
    return list;
}

// Every value keeps its number, and both lists stand in the order of the numbers.
void TValueLists::Move(QListWidget* from, QListWidget* to, bool all) {
    to->clearSelection();
    for (int i = from->count() - 1; i >= 0; --i) {
        if (!all && !from->item(i)->isSelected()) continue;
        QListWidgetItem* item = from->takeItem(i);
        int at = to->count();
        while (at > 0 && to->item(at - 1)->data(Qt::UserRole).toInt() > item->data(Qt::UserRole).toInt()) --at;
        to->insertItem(at, item);
        item->setSelected(true);
    }
}

void TValueLists::SetValues(const QStringList& texts, const std::vector<int>& chosen,
                            const std::function<void(TTexts&, TTexts&)>& adjust) {
    TTexts inTexts, outTexts;
    for (int i = 0; i < texts.size(); ++i) (std::ranges::count(chosen, i) ? inTexts : outTexts)[i] = texts[i];
    if (adjust) adjust(inTexts, outTexts);
    const auto fill = [](QListWidget* list, const TTexts& with) {
        list->clear();
        for (const auto& [value, text] : with) (new QListWidgetItem(text, list))->setData(Qt::UserRole, value);
    };
    fill(in, inTexts);
    fill(out, outTexts);
}

std::vector<int> TValueLists::In() const {
    std::vector<int> values;
    for (int i = 0; i < in->count(); ++i) values.push_back(in->item(i)->data(Qt::UserRole).toInt());
    return values;
}

bool TValueLists::NothingOut() const {
    return out->count() == 0;
}

// ── The dialogs ─────────────────────────────────────────────────────────────────────────────────────────────────────

namespace {

QCheckBox* AddCheck(TDialogFrame& dialog, const QString& caption, bool on) {
    auto* check = new QCheckBox(caption);
    check->setChecked(on);
    dialog.Body->addWidget(check);
    return check;
}

QCheckBox* AddShowEmpty(TDialogFrame& dialog, const TGridFilter& filter) {
    return AddCheck(dialog, u"Показывать пустые"_s, filter.ShowEmpty);
}

// Where the first text of an enumeration means "nothing", choosing that text shows the empty cells, and no box does.
std::function<bool(const std::vector<int>& shown)> AddEnumShowEmpty(TDialogFrame& dialog, const TGridFilter& filter) {
    QCheckBox* check = filter.Column.Options & coZeroAsEmpty ? nullptr : AddShowEmpty(dialog, filter);
    return [check](const std::vector<int>& shown) {
        return check ? check->isChecked() : std::ranges::count(shown, 0) > 0;
    };
}

// A long enumeration has too many values for two lists: they are chosen in its lookup window, and Delete drops one.
void FillLong(TDialogFrame& dialog, TGridEnumFilter& filter) {
    auto* box = new QGroupBox(u"Показывать значения"_s);
    auto* list = new QListWidget;
    (new QVBoxLayout(box))->addWidget(list);
    auto* choose = new QPushButton(u"Выбор значений..."_s);
    auto* remove = new QShortcut(Qt::Key_Delete, list, nullptr, nullptr, Qt::WidgetShortcut);
    dialog.Body->addWidget(box);
    dialog.Body->addWidget(choose);
    const auto values = std::make_shared<std::vector<int>>(filter.Values);
    const auto show = [=, &filter] {
        list->clear();
        for (int value : *values) list->addItem(filter.Column.GetCellText({value, filter.Column.DataType}, {}));
    };
    show();
    QObject::connect(choose, &QPushButton::clicked, list, [=, &filter] {
        Guarded([&] {
            TCellData none;
            if (ShowLookupForm(filter.Column, none, values.get())) show();
        });
    });
    QObject::connect(remove, &QShortcut::activated, list, [=] {
        if (const int row = list->currentRow(); row >= 0) values->erase(values->begin() + row), show();
    });
    const auto showsEmpty = AddEnumShowEmpty(dialog, filter);
    dialog.OnApply = [=, &filter] { filter.Apply(*values, false, showsEmpty(*values)); };
}

void Fill(TDialogFrame& dialog, TGridEnumFilter& filter) {
    if (filter.Column.DataType == cdtLongEnum && HasLookup(filter.Column)) return FillLong(dialog, filter);
    QStringList texts;
    for (int i = 0, n = filter.Column.EnumCount(); i < n; ++i) texts += filter.Column.EnumText(i);
    std::vector<int> shown = filter.Values;
    if ((filter.Column.Options & coZeroAsEmpty) && filter.ShowEmpty) shown.push_back(0);
    auto* lists = new TValueLists(u"Показывать значения"_s, u"Спрятать значения"_s);
    lists->SetValues(texts, shown, filter.OnFillLists);
    dialog.Body->addWidget(lists);
    lists->setFocus();
    const auto showsEmpty = AddEnumShowEmpty(dialog, filter);
    dialog.OnApply = [=, &filter] { filter.Apply(lists->In(), lists->NothingOut(), showsEmpty(lists->In())); };
}

void Fill(TDialogFrame& dialog, TGridRangeFilter& filter) {
    auto* ranges = NewTextBox(filter.History.value(0), filter.History);
    dialog.Body->addWidget(new QLabel(u"Укажите значения или диапазоны, разделенные запятыми"_s));
    dialog.Body->addWidget(new QLabel(u"(например: "_s + filter.ExampleText() + u')'));
    dialog.Body->addWidget(ranges);
    QCheckBox* empty = AddShowEmpty(dialog, filter);
    QCheckBox* invert = AddCheck(dialog, u"Инвертировать фильтр"_s, filter.InvertFilter);
    ranges->setFocus();
    dialog.OnApply = [=, &filter] { filter.Apply(ranges->currentText(), empty->isChecked(), invert->isChecked()); };
}

void Fill(TDialogFrame& dialog, TGridStringFilter& filter) {
    auto* text = NewTextBox(filter.History.value(0), filter.History);
    dialog.Body->addWidget(new QLabel(filter.HelpText()));
    dialog.Body->addWidget(text);
    QCheckBox* empty = AddShowEmpty(dialog, filter);
    QCheckBox* rest = AddCheck(dialog, u"Показывать все непустые значения"_s, filter.ShowAllNotEmpty);
    text->setFocus();
    dialog.OnApply = [=, &filter] { filter.Apply(text->currentText(), empty->isChecked(), rest->isChecked()); };
}

void Fill(TDialogFrame& dialog, TGridDateTimeFilter& filter) {
    const auto& interval = filter.Interval;
    dialog.Body->addWidget(new QLabel(u"Укажите диапазон дат:"_s));
    auto *from = new QCheckBox(u"от"_s), *to = new QCheckBox(u"до"_s);
    auto* span = new TTimeSpanEdit(from, to);
    if (filter.Column.DataType != cdtDateTime) span->HideTimes();
    const auto add = [&](QCheckBox* have, TSpanEnd end, bool has, TDateTime at) {
        if (has) span->SetMoment(end, at);
        span->SetEndEnabled(end, has);
        have->setChecked(has);
        QObject::connect(have, &QCheckBox::toggled, span, [span, end](bool on) { span->SetEndEnabled(end, on); });
    };
    add(from, seFrom, interval.HaveDateFrom, interval.DateFrom);
    add(to, seTo, interval.HaveDateTo, interval.DateTo);
    dialog.Body->addWidget(span);
    from->setFocus();
    QCheckBox* empty = AddShowEmpty(dialog, filter);
    dialog.OnApply = [=, &filter] {
        TGridDateTimeFilter::TInterval next;
        const TDateRange chosen = span->Span();
        if ((next.HaveDateFrom = from->isChecked())) next.DateFrom = chosen.From;
        if ((next.HaveDateTo = to->isChecked())) next.DateTo = chosen.To;
        if (next.DateFrom > next.DateTo) throw EGridError(u"Время ДО должно быть не меньше, чем время ОТ"_s);
        filter.Apply(next, empty->isChecked());
    };
}

template <class T>
bool FillIf(TDialogFrame& dialog, TGridFilter& filter) {
    auto* own = dynamic_cast<T*>(&filter);
    if (own) Fill(dialog, *own);
    return own;
}

}  // namespace

void EditFilter(QWidget* parent, TGridFilter& filter) {
    filter.LoadSettings();
    TDialogFrame dialog(parent, u"Редактирование фильтра: "_s + filter.Column.Caption, u"Установить"_s);
    dialog.AddButton(u"Снять фильтр"_s, [&] { filter.SetActive(false); });
    if (FillIf<TGridEnumFilter>(dialog, filter) || FillIf<TGridRangeFilter>(dialog, filter) ||
        FillIf<TGridStringFilter>(dialog, filter) || FillIf<TGridDateTimeFilter>(dialog, filter))
        dialog.exec();
}
