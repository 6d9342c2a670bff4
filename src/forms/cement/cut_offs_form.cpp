#include "forms/cement/cut_offs_form.h"

#include <QBoxLayout>
#include <QSpinBox>
#include <QToolButton>

#include "base/ask.h"
#include "base/format.h"
#include "forms/cement/small_lists.h"
#include "grid/pages/page_helper.h"
#include "widgets/screen_locale.h"
#include "widgets/time_edit.h"

namespace {

constexpr int secondsOfDay = 86400, secondsOfMinute = 60, usualInterval = 15;
const QString undefinedCutOff = u"Неопределено"_s;

QString CutOffText(TDateTime time) {
    return time == TTimeCutOffs::Undefined ? undefinedCutOff : FormatDateTime(u"hh:nn:ss", time);
}

TDateTime TypedCutOff(const QString& text) {
    if (text.trimmed() == undefinedCutOff) return TTimeCutOffs::Undefined;
    const std::optional<TDateTime> time = ParseDateTime(text, ScreenLocale);
    if (!time || *time < 0 || *time >= 1) throw EConvertError(Format(u"«%s» не является временем суток", text));
    return *time;
}

}  // namespace

// The grid outlives the list.
TCutOffsProp::~TCutOffsProp() {
    if (!grid) return;
    grid->CloseEditor(false);
    grid->SetItemCount(0);
}

void TCutOffsProp::Build() {
    MakeGrid();
    TRows& both = Page(pgTunings).SideBySide();
    both.Add(grid, true).OnLoad([this] {
        times = FB<TFbTimeCutOffs>().CutOffs;
        ListReplaced();
        edited = false;
    });
    AddIntervalRows(both.Group());
    if (Access().RunsPlant()) Page(pgTunings).Add(NewKeysHint());
}

void TCutOffsProp::MakeGrid() {
    grid = new TWholeGrid(12);
    new TPageHelper(Page(pgTunings).Control, grid);
    AllowChanges(*grid, Access().RunsPlant());
    TColumnData& time = grid->AddColumn(cdtOwner, u"ClmnReglTime"_s, u"Времена фиксации"_s, 224);
    time.Options |= coEditEnable | coDisableSort | coDisableFilter | coDisableSearch;
    time.EditStyle = cesString;
    time.OnGetCellData = [this](int item) { return TCellData(CutOffText(times.Times(item)), cdtString); };
    time.OnSetEditText = [this](int item, const QString& text) { SetTime(item, text); };
    grid->OnAddRow = [this] {
        return times.Count() < TTimeCutOffs::MaxCount && times.Add(false, TTimeCutOffs::Undefined);
    };
    grid->OnDelete = [this](const std::vector<int>& items) {
        for (auto item = items.rbegin(); item != items.rend(); ++item) times.Delete(*item);
        edited = true;
    };
}

void TCutOffsProp::AddIntervalRows(TRows& rows) {
    rows.EnabledIf([this] { return Access().RunsPlant(); });
    start = new TOrvTimeEdit(QTime(0, 0));
    interval = new QSpinBox;
    interval->setRange(1, secondsOfDay / secondsOfMinute);
    interval->setValue(usualInterval);

    auto* now = new QToolButton;
    now->setText(u"..."_s);
    now->setToolTip(u"Текущее время"_s);
    connect(now, &QToolButton::clicked, this, [this] { start->setTime(QTime::fromString(CutOffText(CachedNow()))); });
    auto* startAndNow = new QWidget;
    auto* line = new QHBoxLayout(startAndNow);
    line->setContentsMargins({});
    line->addWidget(start, 1);
    line->addWidget(now);

    rows.Add(u"Время начала"_s, startAndNow);
    rows.Add(u"Интервал(мин)"_s, interval);
    rows.Button(u"Установить интервал"_s, [this] { SetInterval(); });
    rows.Button(u"Очистить"_s, [this] { ClearList(); });
}

void TCutOffsProp::SetTime(int item, const QString& text) {
    const TDateTime typed = TypedCutOff(text);
    times.Items(item) = typed;
    times.Sort();
    ListReplaced();
}

void TCutOffsProp::SetInterval() {
    const int first = QTime(0, 0).secsTo(start->time()), step = interval->value() * secondsOfMinute;
    const QString question = Format(u"Переустановить времена в соответствии с интервалом %d мин. начиная с %s?",
                                    interval->value(), start->text());
    if (Ask(akConfirm, question, anYes | anCancel) != anYes) return;
    times.Clear();
    for (int second = first; second == first || second + 1 < secondsOfDay; second += step)
        times.Add(false, double(second) / secondsOfDay);
    ListReplaced();
}

void TCutOffsProp::ClearList() {
    if (Ask(akConfirm, u"Очистить список меток времени"_s, anYes | anCancel) != anYes) return;
    times.Clear();
    ListReplaced();
}

void TCutOffsProp::ListReplaced() {
    edited = true;
    grid->SetItemCount(times.Count());
}

void TCutOffsProp::ApplyToBlock() {
    TFbProps::ApplyToBlock();
    if (!edited) return;
    auto& block = FB<TFbTimeCutOffs>();
    block.CutOffs.Assign(times);
    block.SetModified();
    block.Device()->SUChanged = true;
}
