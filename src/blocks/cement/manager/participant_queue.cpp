#include "blocks/cement/manager/participant_queue.h"

#include <algorithm>

#include "blocks/cement/manager/row_ranges.h"

namespace {

enum TParticipantRef { prIsMember, prOnControl, prOperDone, prSpare1, prSpare2, participantRefs };

}  // namespace

TTypeDesc TFBSequence::Describe() {
    using T = TFBSequence;
    const auto spare = [](const QString& name) { return ViewField<&T::Reserv>(name, name, dtStatus); };
    TTypeDesc type{{fkUlu, 4096},
                   fbNoFlags,
                   {spare(u"Reserv1"_s), spare(u"Reserv2"_s), spare(u"Reserv3"_s),
                    F<&T::CurQueNo>(u"CurQueNo"_s, u"Выполняемый элемент последовательности."_s, dtStatus),
                    F<&T::MaxQueNo>(u"MaxQueNo"_s, u"Количество элементов в последовательности"_s, dtStatus),
                    F<&T::AutoDrop>(u"AutoDrop"_s, u"Автоматический сброс управляющих переменных"_s, dtEditor),
                    F<&T::XT>(u"XT"_s, u"Признак работы"_s, dtStatus)},
                   {R<&T::StartCond>(rkBool, u"StartCond"_s, u"Ссылка на условие запуска"_s, acRequired),
                    R<&T::StopCond>(rkBool, u"StopCond"_s, u"Ссылка на условие останова"_s, acOptional),
                    SpareRef(u"Reserv2"_s), SpareRef(u"Reserv3"_s), SpareRef(u"Reserv4"_s)}};
    AddFieldRange<&T::MemberName>(type.Fields, u"MemberName%d", u"Наименование участника - %d", dtEditor);
    AddFieldRange<&T::QueNo>(type.Fields, u"QueNo%d", u"Номер в очереди участника - %d", dtSetPoint);
    AddFieldRange<&T::IsPart>(type.Fields, u"IsPart%d", u"Номер в очереди участника - %d", dtStatus);
    ForEachElement<Participants>([&]<size_t I> {
        type.Refs.insert(type.Refs.end(),
                         {NumberedRef<&T::IsMember, I>(rkBool, u"IsMember_%d", u"Признак участия в очереди_%d"),
                          NumberedRef<&T::OnControl, I>(rkBool, u"OnControl_%d", u"Внешняя ссылка на управление_%d"),
                          NumberedRef<&T::OperDone, I>(rkBool, u"OperDone_%d", u"Отчет о выполнении операции_%d"),
                          SpareRef(Format(u"Reserv1_%d", I + 1)), SpareRef(Format(u"Reserv2_%d", I + 1))});
    });
    return type;
}

// The references for the order and the report are required for each participant that may take part.
const TRefInfo* TFBSequence::RefInfo(int n) const {
    static const int firstParticipant = StaticInfo().RefNamed(u"IsMember_1");
    const TRefInfo* info = TFBObj::RefInfo(n);
    if (!info || n < firstParticipant) return info;
    const int participant = (n - firstParticipant) / participantRefs, role = (n - firstParticipant) % participantRefs;
    if (!IsMember[size_t(participant)] || (role != prOnControl && role != prOperDone)) return info;
    static thread_local TRefInfo required;
    required = *info;
    required.Access = acRequired;
    return &required;
}

void TFBSequence::Start() {
    End();
    BuildQueue();
}

void TFBSequence::Serve() {
    if (!std::exchange(Ok, true)) XT = false;
    if (!StartCond) return;
    if (!running && TakeCondition(StartCond)) {
        XT = running = true;
        BuildQueue();
        GiveTurn(0);
    }
    if (TakeCondition(StopCond)) End();
    if (!running)
        FindParticipants();
    else if (OperDone[queue[turn]].Or(false))
        GiveTurn(turn + 1);
}

bool TFBSequence::TakeCondition(const TOut<TBool>& condition) const {
    if (!condition || !*condition) return false;
    if (AutoDrop) *condition = false;
    return true;
}

void TFBSequence::FindParticipants() {
    for (size_t i = 0; i < Participants; ++i) IsPart[i] = OnControl[i] && OperDone[i] && IsMember[i].Or(false);
}

void TFBSequence::BuildQueue() {
    FindParticipants();
    queue.clear();
    for (size_t i = 0; i < Participants; ++i)
        if (IsPart[i]) queue.push_back(i);
    std::ranges::stable_sort(queue, {}, [this](size_t i) { return QueNo[i]; });
    MaxQueNo = quint8(queue.size());
}

void TFBSequence::GiveTurn(size_t next) {
    if (next >= queue.size()) return End();
    turn = next;
    CurQueNo = quint8(turn + 1);
    if (const TOut<TBool>& order = OnControl[queue[turn]]) *order = true;
}

void TFBSequence::End() {
    queue.clear();
    XT = running = false;
    CurQueNo = MaxQueNo = 0;
}
