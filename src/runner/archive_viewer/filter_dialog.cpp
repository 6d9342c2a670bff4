#include "runner/archive_viewer/filter_dialog.h"

#include <cmath>

#include <QBoxLayout>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

#include "base/bytes.h"
#include "base/log.h"
#include "engine/project.h"
#include "exchange/plant_settings.h"
#include "runner/archive_viewer/event_table.h"
#include "runner/archive_viewer/set_editor.h"
#include "widgets/screen_locale.h"
#include "widgets/time_span_edit.h"

namespace {

const QString allEvents = u"<Все события>"_s;

QString HistoryText(TDateRange span) {
    constexpr QStringView format = u"d MMM yyyy hh:mm:ss";
    return FormatDateTime(format, span.From, ScreenLocale) + u" - "_s + FormatDateTime(format, span.To, ScreenLocale);
}

class TArcFilter final : public TDialogFrame {
public:
    TArcFilter(QWidget* parent, const TProject& project);
    void done(int result) override;
    std::optional<TItemSetFilter> Filter() const;

    TTimeSpanEdit* const Span = new TTimeSpanEdit(new QLabel(u"От:"_s), new QLabel(u"До:"_s));

private:
    static TSettings HistoryKey() { return UserSettings(ItemSetsKey()).Sub(u"History"); }
    void Remember(TDateRange span);
    void LoadHistory();
    void SaveHistory() const;
    void FillSets(const QString& chosen);
    void EditSets();

    const TProject& project;
    QComboBox *const historyBox = new QComboBox, *const setBox = new QComboBox;
    std::vector<TDateRange> history;
    std::vector<TItemsCollection> sets;
    QString usedSetName;
};

TArcFilter::TArcFilter(QWidget* parent, const TProject& project)
    : TDialogFrame(parent, u"Фильтры архивов"_s, u"OK"_s), project(project) {
    historyBox->setObjectName(u"cbxTimeHistory"_s);
    historyBox->setMinimumContentsLength(42);
    auto* when = new QVBoxLayout(new QGroupBox(u" Выбор временного интервала: "_s));
    when->addWidget(Span);
    when->addWidget(new QLabel(u"История выборки по времени:"_s));
    when->addWidget(historyBox);
    Body->addWidget(when->parentWidget());

    setBox->setObjectName(u"cbxCollections"_s);
    auto* edit = new QPushButton(u"Редактор наборов"_s);
    edit->setObjectName(u"btnCollectionEditor"_s);
    edit->setAutoDefault(false);
    auto* what = new QHBoxLayout(new QGroupBox(u" Выбор набора: "_s));
    what->addWidget(setBox, 1);
    what->addWidget(edit);
    Body->addWidget(what->parentWidget());

    OnApply = [this] { Span->Span(); };  // throws what is wrong with it
    LoadHistory();
    FillSets(usedSetName);
    connect(historyBox, &QComboBox::activated, this, [this](int i) { Span->SetSpan(history[i]); });
    connect(edit, &QPushButton::clicked, this, [this] { Guarded([this] { EditSets(); }); });
}

void TArcFilter::done(int result) {
    if (result == Accepted) {
        Remember(Span->Span());
        usedSetName = setBox->currentText();
        SaveHistory();
    }
    TDialogFrame::done(result);
}

// ── Sets ────────────────────────────────────────────────────────────────────────────────────────────────────────────

void TArcFilter::FillSets(const QString& chosen) {
    sets = LoadItemSets(UserSettings(ItemSetsKey()), project);
    setBox->clear();
    setBox->addItem(allEvents);
    for (const TItemsCollection& set : sets) setBox->addItem(set.Name);
    setBox->setCurrentIndex(std::max(0, setBox->findText(chosen)));
}

void TArcFilter::EditSets() {
    TCollectionCreater editor(this, ItemSetsKey(), project, TFieldsTable::ColumnsForOperators, true);
    if (editor.exec() != Accepted) return;
    SaveHistory();  // the editor has erased it with the old sets
    FillSets(setBox->currentText());
}

std::optional<TItemSetFilter> TArcFilter::Filter() const {
    if (setBox->currentIndex() <= 0) return {};
    const TItemsCollection& set = sets[setBox->currentIndex() - 1];
    TItemSetFilter filter{set.Name};
    for (const TSetItem& item : set.Items) filter.Fields.Add(item.GlobalId, item.FieldIndex);
    filter.Fields.EventTypes = (1 << evEmpty) - 1;
    return filter;
}

// ── History ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TArcFilter::Remember(TDateRange span) {
    if (historyBox->findText(HistoryText(span)) >= 0) return;
    history.push_back(span);
    historyBox->addItem(HistoryText(span));
}

void TArcFilter::LoadHistory() try {
    const TSettings from = HistoryKey();
    usedSetName = from.GetStr(u"Current", allEvents);
    for (int i = 0, count = from.GetInt(u"Count"); i < count; ++i) {
        const QByteArray stored = from.GetBytes(Format(u"Item%d", i));
        TByteReader in(stored);
        const TDateRange span{in.Get<double>(), in.Get<double>()};
        Assert(std::isfinite(span.From + span.To));
        Remember(span);
    }
} catch (const EError& e) {
    LogMessage(u"TArcFilter.LoadFromRegistry: "_s + e.Message, llError);
}

void TArcFilter::SaveHistory() const try {
    TSettings to = HistoryKey();
    to.Erase();
    to.SetStr(u"Current", usedSetName);
    to.SetInt(u"Count", int(history.size()));
    for (size_t i = 0; i < history.size(); ++i) {
        TByteWriter out;
        out.Put<double>(history[i].From);
        out.Put<double>(history[i].To);
        to.SetBytes(Format(u"Item%d", i), out.Release());
    }
    to.Save();
} catch (const EError& e) {
    LogMessage(u"TArcFilter.SaveToRegistry: "_s + e.Message, llError);
}

}  // namespace

QString ItemSetsKey() {
    return PlantSettings.Key + u"\\ArcViewer\\Filters"_s;
}

// The thread is not bound to the archive's project: under the dialog the frames and the alarms go on with the live one.
bool ExecuteArcFilter(QWidget* parent, TDateRange& span, std::optional<TItemSetFilter>& filter,
                      std::shared_ptr<TProject> project) try {
    TArcFilter dialog(parent, *project);
    dialog.Span->SetSpan(span);
    if (dialog.exec() != QDialog::Accepted) return false;
    span = dialog.Span->Span();
    filter = dialog.Filter();
    return true;
} catch (const EError& e) {
    LogMessage(u"ExecuteArcFilter: "_s + e.Message, llError);
    Ask(akError, u"Ошибка вызова фильтра"_s);
    return false;
}
