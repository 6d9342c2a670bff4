#include "blocks/datalink/configurator.h"

#include <QScopeGuard>

#include "base/format.h"
#include "blocks/datalink/link_blocks.h"
#include "engine/image.h"
#include "engine/level.h"
#include "engine/naming.h"
#include "engine/original.h"
#include "engine/project.h"
#include "ports/port.h"

namespace {

auto PlaceInProject(const TFB* fb) {
    return std::tuple(fb->DevNo(), fb->AgrNo, fb->Index);
}

}  // namespace

TTypeDesc TFBDataConf::Describe() {
    using T = TFBDataConf;
    return {
        kyDataLinkConfigurator,
        fbLink,
        {F<&T::UseReal48>(u"UseReal48"_s, u"Связь с НУ без сопроцессора"_s, dtEditor),
         F<&T::PktTimeOut>(u"PktTimeOut"_s, u"Таймаут отправки пакетов"_s, dtTuning),
         F<&T::DownTimeCnt>(u"DownTimeCnt"_s, u"После скольких оборотов читать что сторона отключилась"_s, dtTuning),
         F<&T::PktSize>(u"PktSize"_s, u"Размер пакета (Max 1467 для IPX, 65507 ддя UDP)"_s, dtEditor)},
        {PortRef<&T::Port>(),
         R<&T::SendImmediate>(rkBool, u"SendImmediate"_s, u"Флаг немедленной передачи данных"_s, acOptional)}};
}

void TFBDataConf::ApplySettings() {
    exchange.Port = Port;
    exchange.SendImmediate = SendImmediate.Get();
    exchange.SendPeriod = PktTimeOut;
    exchange.RetryCount = DownTimeCnt;
    exchange.PacketFormat = {PktSize, UseReal48};
}

void TFBDataConf::Start() {
    ApplySettings();
    exchange.Restart();
}

void TFBDataConf::Serve() {
    Ok = true;
    if (RunsElsewhere()) return;
    ApplySettings();
    const auto shown = qScopeGuard([this] { ShowStates(); });
    exchange.Serve();
}

void TFBDataConf::Done() {
    while (!readers.empty()) readers.back()->Detach();
    while (!writers.empty()) writers.back()->Detach();
    TFB::Done();
}

// ── Readers and writers ─────────────────────────────────────────────────────────────────────────────────────────────

void TFBDataConf::AddLink(TFBDataLinkRead& reader) {
    if (std::ranges::find(readers, &reader) == readers.end()) {
        SetStateFieldCount(std::max(StateFieldCount(), readers.size() + 1));
        readers.insert(std::ranges::upper_bound(readers, PlaceInProject(&reader), {}, PlaceInProject), &reader);
    }
    for (size_t i = size_t(std::ranges::find(readers, &reader) - readers.begin()); i < readers.size(); ++i)
        stateFields[i].Info.Name = MakeIdentifier(Project()->GetFullFBName(readers[i]));
    exchange.AddLink(reader.Link);
}

void TFBDataConf::AddLink(TFBDataLinkWrite& writer) {
    if (std::ranges::find(writers, &writer) == writers.end()) writers.push_back(&writer);
    exchange.AddLink(writer.Link);
}

void TFBDataConf::RemoveLink(TFBDataLinkRead& reader) {
    exchange.RemoveLink(reader.Link);
    const auto place = std::ranges::find(readers, &reader);
    if (place == readers.end()) return;
    for (size_t i = size_t(place - readers.begin()); i + 1 < readers.size(); ++i) {
        stateFields[i].Info.Name = stateFields[i + 1].Info.Name;
        const size_t state = size_t(FixedFields()) + i;
        States[state] = States[state + 1];
    }
    readers.erase(place);
    SetStateFieldCount(readers.size());
}

void TFBDataConf::RemoveLink(TFBDataLinkWrite& writer) {
    exchange.RemoveLink(writer.Link);
    std::erase(writers, &writer);
}

// ── The states of the readers ───────────────────────────────────────────────────────────────────────────────────────

void TFBDataConf::SetStateFieldCount(size_t count) {
    const int fields = FixedFields() + int(count);
    CheckOwnFieldCount(fields);
    while (stateFields.size() < count) {
        const auto number = quint8(size_t(FixedFields()) + stateFields.size() + 1);
        stateFields.push_back({{{}, u"Состояние читателя"_s, number, dtStatus, fdtByte, 0, &DLinkStates}});
    }
    for (size_t i = count; i < stateFields.size(); ++i) stateFields[i].Value = dlNoLink;
    SetOwnFieldCount(fields);
}

void TFBDataConf::ShowStates() {
    for (size_t i = 0; i < readers.size(); ++i) stateFields[i].Value = readers[i]->Link.State;
}

const TFieldInfo* TFBDataConf::OwnFieldInfo(int n) const {
    return n <= FixedFields() ? TFB::OwnFieldInfo(n) : &stateFields[size_t(n - FixedFields() - 1)].Info;
}

void* TFBDataConf::OwnFieldAddr(int n) {
    return n <= FixedFields() ? TFB::OwnFieldAddr(n) : &stateFields[size_t(n - FixedFields() - 1)].Value;
}

void TFBDataConf::BeforeSaveFields(TByteWriter& file, quint32 flags) {
    TByteWriter block;
    block.U16(quint16(StateFieldCount()));
    if (flags & sfNames)
        for (size_t i = 0; i < StateFieldCount(); ++i) block.LongStr(stateFields[i].Info.Name);
    WritePreBlock(file, block.Data());
}

void TFBDataConf::BeforeLoadFields(TByteReader& file, quint32 flags) {
    constexpr quint8 blockMark = 255;
    if (file.AtEnd() || TByteReader(file).U8() != blockMark) return;  // older files have no block
    TByteReader block = ReadPreBlock(file);
    const size_t count = block.U16();
    SetStateFieldCount(std::max(count, readers.size()));
    if (flags & sfNames)
        for (size_t i = 0; i < count; ++i) stateFields[i].Info.Name = block.LongStr();
}

// ── What is wrong ───────────────────────────────────────────────────────────────────────────────────────────────────

QString TFBDataConf::CheckConfig() {
    QString text = TFB::CheckConfig();
    const TFBDataConf& original = OriginalOf(*this);  // no link comes to a working copy
    for (const TDLinkWrite* link : original.exchange.Writers())
        if (const int size = link->StringAreaStart(UseReal48); link->IsFirstPart() && size > PktSize)
            AddLine(text, Format(u"В конфигураторе %s суммарная длина данных для области %s (%d) превышает размер "
                                 u"пакета (поле PktSize=%d)",
                                 DescribeFB(this), link->Name, size, PktSize));
    if (FBOnlyOnUpperLevel(this)) return text;
    for (const TFB* reader : original.readers)
        if (FBOnlyOnUpperLevel(reader))
            AddLine(text, Format(u"Поскольку %s выполняется на НУ, к нему НЕЛЬЗЯ подключать читателя %s, потому, что "
                                 u"тот НЕ выполняется на НУ",
                                 DescribeFB(this), DescribeFB(reader)));
    return text;
}
