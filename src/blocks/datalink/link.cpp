#include "blocks/datalink/link.h"

#include <cmath>

#include "base/format.h"
#include "blocks/datalink/exchange.h"

const TValueNames DLinkStates{
    {u"Нет связи"_s, u"Конфигурирование"_s, u"Запрос конфигурации"_s, u"Нашлись не все тэги"_s,
     u"Не совпали типы тэгов"_s, u"Всё OK"_s, u"Неизвестно"_s, u"Не используется"_s},
    {}};
const TValueNames DTagStates{{u"Неизвестно"_s, u"Неверное имя"_s, u"Неверный тип"_s, u"OK"_s}, {}};

namespace {

constexpr int maxShortString = 255;

// The texts behind the slots of one data packet. Those that do not fit wait for the next one.
class TStringArea {
public:
    TStringArea(int start, int packetSize, int alreadySent) : start(start), end(packetSize), skipped(alreadySent) {}

    // Gives what the string's slot holds: its position, or 0.
    quint16 Add(const QString& text) {
        if (++count <= skipped) return 0;
        const qsizetype position = start + area.Pos(), room = end - position - 1;
        // A string that has the area to itself is cut, since it would never fit.
        const bool first = count == skipped + 1;
        const qsizetype length = std::min<qsizetype>(text.size(), maxShortString);
        if (room < 0 || (length > room && !first)) {
            if (NextSkipped == 0) NextSkipped = count - 1;
            return 0;
        }
        area.ShortStr(QStringView(text).first(std::min(length, room)));
        return quint16(position);
    }
    const QByteArray& Bytes() const { return area.Data(); }

    int NextSkipped = 0;

private:
    const int start, end, skipped;
    int count = 0;
    TByteWriter area;
};

// The text that a string's slot points at; none when it is not in this packet.
std::optional<QByteArrayView> TakeSlotText(TByteReader& in) {
    const int position = in.U16();
    if (position == 0) return {};
    Assert(position >= DLinkHeaderSize);
    in.Seek(position);
    return in.ShortBytes();
}

void ReadSlot(TByteReader& in, const TDTag& tag, bool real48) {
    if (tag.Kind == fdtStr) {
        if (const auto text = TakeSlotText(in)) *static_cast<QString*>(tag.Value) = From1251(*text);
    } else if (tag.Kind == fdtFloat) {
        const float value = real48 ? in.Real48() : in.Get<float>();
        if (std::isfinite(value)) *static_cast<float*>(tag.Value) = value;
    } else {
        std::ranges::copy(in.Take(StorageSize[tag.Kind]), static_cast<char*>(tag.Value));
    }
}

}  // namespace

void TDLink::SetTags(std::vector<TDTag> newTags) {
    Assert(newTags.size() <= MaxDLinkTags, u"Слишком много тэгов в области DataLink "_s + Name);
    const bool same = std::ranges::equal(
        tags, newTags, [](const TDTag& a, const TDTag& b) { return a.Name == b.Name && a.Kind == b.Kind; });
    tags = std::move(newTags);
    if (!same) TagsChanged();
}

// ── Reading ─────────────────────────────────────────────────────────────────────────────────────────────────────────

TDLinkRead::~TDLinkRead() {
    if (owner) owner->RemoveLink(*this);
}

void TDLinkRead::TagsChanged() {
    tagByName.clear();
    for (size_t i = tags.size(); i-- > 0;) tagByName.insert(tags[i].Name, i);  // of equal names the first counts
    ClearOffsets();
    State = dlNoLink;
}

void TDLinkRead::ClearOffsets() {
    tagSlots.assign(tags.size(), Unknown);
    pageChecksums = {};
    writer = {};
    slotsEnd = 0;
    textSlots.clear();
}

QString TDLinkRead::TagState(size_t i) const {
    return DTagStates.Text(std::min(tagSlots[i], WrongKind + 1));
}

QStringList TDLinkRead::MissingTags() const {
    QStringList names;
    for (size_t i = 0; i < tags.size(); ++i)
        if (tagSlots[i] == WrongName || tagSlots[i] == WrongKind) names << From1251(tags[i].Name);
    return names;
}

// Calls fn with each own tag that the page names, and the slot that the page gives it.
template <class Fn>
void TDLinkRead::ForEachOwnEntry(const TDPage& page, Fn&& fn) const {
    int slot = page.FirstSlot;
    for (const TDTagEntry& entry : page.Entries) {
        if (const auto own = tagByName.constFind(entry.Name); own != tagByName.cend())
            fn(*own, tags[*own].Kind == entry.Kind ? slot : WrongKind);
        slot += DSlotWidth(entry.Kind, page.Real48);
    }
}

// Whether a page that has not come before belongs to another description than those that have.
bool TDLinkRead::Contradicts(const TDPage& page) const {
    if (writer.PageCount == 0) return false;
    bool differs =
        page.PageCount != writer.PageCount || page.TagCount != writer.TagCount || page.Real48 != writer.Real48;
    ForEachOwnEntry(page,
                    [&](size_t i, int slot) { differs |= tagSlots[i] >= DLinkHeaderSize && tagSlots[i] != slot; });
    return differs;
}

void TDLinkRead::Match(const TDPage& page) {
    ForEachOwnEntry(page, [this](size_t i, int slot) { tagSlots[i] = slot; });
    int slot = page.FirstSlot;
    for (const TDTagEntry& entry : page.Entries) {
        if (entry.Kind == fdtStr) textSlots.push_back(slot);
        slot += DSlotWidth(entry.Kind, page.Real48);
    }
    slotsEnd = std::max(slotsEnd, slot);
    writer = page;
    writer.Entries.clear();
}

TDLinkState TDLinkRead::Judge() {
    for (const std::optional<quint32>& seen : std::span(pageChecksums).first(size_t(writer.PageCount)))
        if (!seen) return dlConfiguring;
    std::ranges::replace(tagSlots, Unknown, WrongName);
    if (std::ranges::count(tagSlots, WrongName) > 0) return dlTagsMissing;
    return std::ranges::count(tagSlots, WrongKind) > 0 ? dlKindsDiffer : dlOk;
}

// Any change of a page voids all that is known: a tag that was only renamed moves no slot, but must lose its own.
TDLinkState TDLinkRead::CheckConfig(const TDPage& page, quint32 checksum) {
    std::optional<quint32>& seen = pageChecksums[size_t(page.Number - 1)];
    if (seen == checksum) return Judge();
    const bool changed = seen || Contradicts(page);
    if (changed) ClearOffsets();
    Match(page);
    seen = checksum;
    const TDLinkState state = Judge();
    return changed && state == dlConfiguring ? dlRequesting : state;
}

// A writer that came back with other tags may have described them in a packet that was lost. Then the slots end
// elsewhere.
bool TDLinkRead::Fits(QByteArrayView packet) const {
    try {
        TByteReader in(packet);
        int textsBegin = int(packet.size());
        for (const int slot : textSlots) {
            in.Seek(slot);
            if (const int text = in.U16()) textsBegin = std::min(textsBegin, text);
        }
        if (textsBegin != slotsEnd) return false;
        for (size_t i = 0; i < tags.size(); ++i) {
            if (tagSlots[i] < DLinkHeaderSize) continue;
            in.Seek(tagSlots[i]);
            if (tags[i].Kind == fdtStr)
                TakeSlotText(in);
            else
                in.Skip(DSlotWidth(tags[i].Kind, writer.Real48));
        }
        return true;
    } catch (const EError&) {
        return false;
    }
}

bool TDLinkRead::ReadValues(QByteArrayView packet) {
    if (!Fits(packet)) return false;
    TByteReader in(packet);
    for (size_t i = 0; i < tags.size(); ++i) {
        if (tagSlots[i] < DLinkHeaderSize) continue;
        in.Seek(tagSlots[i]);
        ReadSlot(in, tags[i], writer.Real48);
    }
    DataReceived = true;
    return true;
}

// ── Writing ─────────────────────────────────────────────────────────────────────────────────────────────────────────

TDLinkWrite::~TDLinkWrite() {
    if (owner) owner->RemoveLink(*this);
}

void TDLinkWrite::TagsChanged() {
    finiteValues.assign(tags.size(), 0);
    if (owner) owner->ChainChanged(id);
}

void TDLinkWrite::DescribeAnew() {
    State = dlNoLink;
    unsentPages.clear();
    stringsSent = 0;
}

int TDLinkWrite::StringAreaStart(bool real48) const {
    int size = DLinkHeaderSize;
    for (const TDLinkWrite* part : chain)
        for (const TDTag& tag : part->tags) size += DSlotWidth(tag.Kind, real48);
    return size;
}

void TDLinkWrite::CheckRoom(const TDFormat& format) const {
    if (const int size = StringAreaStart(format.Real48); size > format.PacketSize)
        throw ERangeError(
            Format(u"Данные области DataLink %s (%d) не помещаются в пакет (%d)", Name, size, format.PacketSize));
}

QByteArray TDLinkWrite::SendConfig(const TDFormat& format) {
    if (unsentPages.empty()) {
        CheckRoom(format);
        std::vector<TDTagEntry> entries;
        for (const TDLinkWrite* part : chain) entries.insert(entries.end(), part->tags.begin(), part->tags.end());
        std::ranges::move(BuildDPages({Name, ProjectName, format.Real48}, entries, format.PacketSize),
                          std::back_inserter(unsentPages));
        stringsSent = 0;
    }
    const QByteArray page = unsentPages.front();
    unsentPages.pop_front();
    State = unsentPages.empty() ? dlOk : dlConfiguring;
    return page;
}

QByteArray TDLinkWrite::WriteValues(const TDFormat& format) {
    TStringArea strings(StringAreaStart(format.Real48), format.PacketSize, stringsSent);
    TByteWriter out;
    out.Reserve(format.PacketSize);
    for (TDLinkWrite* part : chain)
        for (size_t i = 0; i < part->tags.size(); ++i) {
            const TDTag& tag = part->tags[i];
            if (tag.Kind == fdtStr) {
                out.U16(strings.Add(*static_cast<const QString*>(tag.Value)));
            } else if (tag.Kind == fdtFloat && format.Real48) {
                const float value = *static_cast<const float*>(tag.Value);
                if (std::isfinite(value)) part->finiteValues[i] = value;
                out.Real48(part->finiteValues[i]);
            } else {
                out.Bytes({static_cast<const char*>(tag.Value), StorageSize[tag.Kind]});
            }
        }
    out.Bytes(strings.Bytes());
    stringsSent = strings.NextSkipped;
    return out.Release();
}
