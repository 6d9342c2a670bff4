#include "runner/archive_viewer/event_table.h"

#include <algorithm>
#include <array>
#include <climits>

#include <QHash>

#include "archive/hour_file.h"
#include "base/log.h"
#include "base/pattern.h"
#include "engine/project.h"
#include "frames/kernel/float_format.h"
#include "grid/model/collate.h"
#include "runner/archive_viewer/value_text.h"

namespace {

const TFB* SourceBlock(const TFB& fb, TEventSource source) {
    if (source == srController) return fb.Device();
    return source == srAggregate ? fb.Aggregate() : &fb;
}

QString ShownName(const TFB* fb) {
    if (!fb) return {};
    return QStringView(fb->Comment).trimmed().isEmpty() ? fb->Name() : fb->Comment;
}

// False for a field that no archived value fits. Throws what reading the value throws.
template <class TRead>
bool StoreArchived(TFB* fb, int field, TRead read) {
    const TFieldInfo* info = fb ? fb->FldInfoByIndex(field) : nullptr;
    void* place = info ? fb->FieldAddr(field) : nullptr;
    if (!place || info->Storage == fdtUnknown || info->Storage >= fdtFB) return false;
    read(info->Storage).Write(place);
    return true;
}

}  // namespace

QStringList EventTypeNames() {
    return {u"Тревога"_s,
            u"Аналоговый статус"_s,
            u"Команда"_s,
            u"НЕ ИСПОЛЬЗУЕТСЯ 1"_s,
            u"Дискретный статус"_s,
            u"Блокировка"_s,
            u"Числовой статус"_s,
            u"Прочие"_s,
            u"Ввод уставки"_s,
            u"Системное событие"_s,
            u"ТЭП"_s,
            u"Изменение настройки"_s,
            u"Тип не определен"_s,
            u"Пустое событие"_s};
}

TEventTable::TEventTable(TArcReadData read, std::shared_ptr<TProject> project, TDateTime initTime,
                         const QByteArray& initSection)
    : Project(std::move(project)),
      InitTime(initTime),
      data(std::move(read)),
      initSection(initSection),
      blocks(size_t(Project->MaxGlobalId()) + 1 + data.Former.size()) {
    data.Events.shrink_to_fit();
    SetInitialState();
    MarkUnknownEvents();
    RankNames();
}

QByteArrayView TEventTable::ProjectImage() const {
    return TInitSection::Read(initSection).Project;
}

TFB* TEventTable::BlockOf(quint16 id) const {
    const size_t former = size_t(id) - size_t(Project->MaxGlobalId()) - 1;
    return id <= Project->MaxGlobalId()  ? Project->FBByGlobalId(id)
           : former < data.Former.size() ? data.Former[former].get()
                                         : nullptr;
}

void TEventTable::SetInitialState() {
    const TFieldsDataBuff& slice = data.Slice;
    if (slice.Count() == 0) LogMessage(u"В часовом архиве отсутствует срез данных."_s, llError);
    for (int i = 0; i < slice.Count(); ++i) try {
            const TTagAddr at = slice.Item(i).Addr;
            StoreArchived(BlockOf(at.FB), at.Field, [&](TStorage kind) { return slice.Value(i, kind); });
        } catch (const EError&) {  // one value less
        }
}

// ── Names ───────────────────────────────────────────────────────────────────────────────────────────────────────────

// Also takes the names of each block that has an event, so that cells and sorting never ask the project.
void TEventTable::MarkUnknownEvents() {
    for (TArcEvent& event : data.Events) {
        TFB* fb = BlockOf(event.GlobalId);
        if (!fb || !fb->FldInfoByIndex(event.FieldIndex)) event.EventType = evEmpty;
        if (!fb || blocks[event.GlobalId].FB) continue;
        TBlock& block = blocks[event.GlobalId];
        block.FB = fb;
        for (const TEventSource source : {srController, srAggregate, srBlock})
            block.Names.push_back({ShownName(SourceBlock(*fb, source))});
        for (int n = 1; n <= fb->FieldCount(); ++n) {
            const TFieldInfo* info = fb->FldInfoByIndex(n);
            block.Names.push_back({info ? info->Name : QString()});
        }
    }
}

void TEventTable::RankNames() {
    QHash<QString, int> ranks;
    for (const TBlock& block : blocks)
        for (const TName& name : block.Names) ranks[name.Text];
    QStringList texts = ranks.keys();
    std::sort(texts.begin(), texts.end(), [](const QString& a, const QString& b) {
        const int order = CompareTexts(a, b);
        return order != 0 ? order < 0 : a < b;
    });
    for (int i = 0; i < texts.size(); ++i) ranks[texts[i]] = i;
    for (TBlock& block : blocks)
        for (TName& name : block.Names) name.Rank = ranks.value(name.Text);
}

const TEventTable::TName* TEventTable::FindName(int event, TEventSource source) const {
    const TArcEvent& e = Event(event);
    if (e.GlobalId >= blocks.size() || (source == srField && !IsKnown(event))) return nullptr;
    const std::vector<TName>& names = blocks[e.GlobalId].Names;
    const size_t at = source == srField ? srField + e.FieldIndex - 1 : source;
    return at < names.size() ? &names[at] : nullptr;
}

QString TEventTable::Name(int event, TEventSource source) const {
    const TName* name = FindName(event, source);
    if (!name && source == srBlock)
        LogMessageFmt(llError, u"TFormArchGrid.FbNameById: GlobalId=%d", Event(event).GlobalId);
    return name ? name->Text : QString();
}

int TEventTable::Rank(int event, TEventSource source) const {
    const TName* name = IsKnown(event) ? FindName(event, source) : nullptr;
    return name ? name->Rank : INT_MAX;
}

QString TEventTable::Comment(int event, TEventSource source) const {
    const TFB* fb = BlockOf(Event(event).GlobalId);
    if (!fb) return {};
    if (source == srField) return IsKnown(event) ? fb->FldInfoByIndex(Event(event).FieldIndex)->Caption : QString();
    const TFB* block = SourceBlock(*fb, source);
    return block ? block->Comment : QString();
}

TStorage TEventTable::FieldStorageKind(int event) const {
    const TArcEvent& e = Event(event);
    return IsKnown(event) ? blocks[e.GlobalId].FB->FieldStorageKind(e.FieldIndex) : fdtUnknown;
}

// ── States ──────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TEventTable::Apply(int event) try {
    const TArcEvent& e = Event(event);
    return StoreArchived(BlockOf(e.GlobalId), e.FieldIndex,
                         [&](TStorage kind) { return TFieldValue::FromBytes(kind, data.Value(e)); });
} catch (const EError&) {  // the value is cut short
    return false;
}

// What a block changed in one cycle hangs together: the text of one field may depend on another.
void TEventTable::ApplyEventGroup(int event) {
    if (event >= groupBegin && event < groupEnd) return;
    const auto inGroup = [&](int other) {
        return Event(other).Time == Event(event).Time && Event(other).GlobalId == Event(event).GlobalId;
    };
    groupBegin = event;
    while (groupBegin > 0 && inGroup(groupBegin - 1)) --groupBegin;
    for (groupEnd = groupBegin; groupEnd < Count() && inGroup(groupEnd); ++groupEnd) Apply(groupEnd);
}

// A group may hold a field twice, a command and its clearing for instance, so the event's own value comes last.
bool TEventTable::EnterState(int event) {
    ApplyEventGroup(event);
    return Apply(event);
}

QString TEventTable::FieldHint(int event) {
    if (!IsKnown(event)) return {};
    const TProjectScope bound(BlockOf(Event(event).GlobalId)->Project());
    EnterState(event);
    return blocks[Event(event).GlobalId].FB->FieldHint(Event(event).FieldIndex);
}

QString TEventTable::StateText(int event) {
    const TFB* block = BlockOf(Event(event).GlobalId);
    const TProjectScope bound(block ? block->Project() : Project.get());
    if (!EnterState(event)) return {};
    const TFB& fb = *blocks[Event(event).GlobalId].FB;
    const int field = Event(event).FieldIndex;
    const TFieldValue value = fb.FieldValue(field);
    if (value.Kind != fdtFloat) return fb.FieldValueText(field);
    const QString name = ValueNameOnScreen(fb, field, value);
    return name.isEmpty() ? TFloatFormat()(float(value.Number())) : name;  // 42.63 and not 42.6300010681152
}

QString TEventTable::FieldVal(int event) const {
    const TArcEvent& e = Event(event);
    try {
        const TFB* fb = BlockOf(e.GlobalId);
        Assert(fb);
        const TProjectScope bound(fb->Project());
        return ArchivedValueText(*fb, e.FieldIndex, e.EventType, data.Value(e));
    } catch (const EError&) {
        LogMessageFmt(llError, u"TFormArchGrid.FieldVal: GlobalId = %d", e.GlobalId);
        return {};
    }
}

QString EventsAsText(const TEventTable& table, const std::vector<int>& events) {
    const auto fields = [&](int event) {
        return std::array{FormatDateTime(EventTimeFormat, table.Event(event).Time), table.Name(event, srBlock),
                          table.Comment(event, srField), table.FieldVal(event)};
    };
    std::array<qsizetype, 4> widths{};
    for (const int event : events) {
        const auto texts = fields(event);
        for (size_t i = 0; i < widths.size(); ++i) widths[i] = std::max(widths[i], texts[i].size() + 1);
    }
    QString text;
    for (const int event : events) {
        for (size_t i = 0; const QString& field : fields(event)) text += field.leftJustified(widths[i++]);
        text += u"\r\n"_s;
    }
    return text;
}
