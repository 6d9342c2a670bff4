#include "blocks/cement/mills/cement_complex.h"

#include <algorithm>

#include "base/pattern.h"
#include "blocks/cement/built_in_members.h"
#include "blocks/cement/mills/cement_silo.h"
#include "engine/project.h"

namespace {

// They are there for frames; the complex does not read them.
constexpr TBuiltInMember cementComplexMembers[] = {{u"edtParty", TFBInpInt::StaticInfo},
                                                   {u"edtHm", TFBInpFP::StaticInfo},
                                                   {u"edtMark", TFBMenuDin::StaticInfo},
                                                   {u"SB001", TFBBtn::StaticInfo},
                                                   {u"SB002", TFBBtn::StaticInfo}};

}  // namespace

TTypeDesc TCemComplexDemo::Describe() {
    return {.Key = kyCemComplex,
            .Fields = {F<&TCemComplexDemo::RESERV1>(u"RESERV1"_s, u"RESERV1"_s, dtStatus)},
            .Refs = {Ref(rkFB, u"PortionBtn"_s, u"Кнопка имитации регламентной фиксации"_s, acOptional)
                         .Target(kyButtonInput),
                     Ref(rkFB, u"DozesHistory"_s, u"История поступления данных от мельниц"_s, acOptional)
                         .Target(kyDosesHistory)},
            .OwnRefsOnly = true};
}

void TCemComplexDemo::Constructed() {
    TTableAgr::Constructed();
    MakeBuiltInMembers(*this, cementComplexMembers);
}

int TCemComplexDemo::FixedMemberCount() const {
    return int(std::size(cementComplexMembers));
}

// No list outlives its blocks: whoever removes one binds the references anew.
void TCemComplexDemo::InitRefs() {
    TTableAgr::InitRefs();
    if (started) CollectMillsAndSilos();
}

void TCemComplexDemo::Start() {
    TTableAgr::Start();
    started = true;
    CollectMillsAndSilos();
}

void TCemComplexDemo::CollectMillsAndSilos() {
    mills.clear();
    silos.clear();
    Project()->ForEachFB([this](TFB& fb) {
        if (fb.Is(kyCemMill)) mills.push_back(static_cast<TCemMillDemo*>(&fb));
        if (fb.Is(kyCemSilo)) silos.push_back(static_cast<TCemSiloDemo*>(&fb));
    });
    for (TCemMillDemo* mill : mills) mill->ComplexId = GlobalId();
}

void TCemComplexDemo::Serve() {
    if (!std::exchange(Ok, true)) return;
    // An event that cannot be booked must not stop the others, nor the silos.
    for (TCemMillDemo* mill : mills)
        while (const std::optional<TMillEvent> event = mill->TakeEvent())
            Guarded(u"TCemComplexDemo.Book", mill, [&] { Book(*mill, *event); });
    if (SecondFlag()) RefreshMills();
    TTableAgr::Serve();
}

// What waits changes without an event too: the mill is given another silo, or its silo gets a final analysis.
void TCemComplexDemo::RefreshMills() const {
    for (TCemMillDemo* mill : mills)
        if (bookedMills.contains(mill->GlobalId()))
            for (const TAnalysisKind kind : AnalysisKinds) ShowWaiting(*mill, kind);
}

void TCemComplexDemo::Book(TCemMillDemo& mill, const TMillEvent& event) {
    if (std::ranges::find(silos, event.Silo, &TFB::GlobalId) == silos.end()) return;
    bookedMills.insert(mill.GlobalId());
    const TAnalysCalc::TOrigin origin{event.Silo, mill.GlobalId(), event.Kind};
    TDosesHistory* history = mill.Indicators[event.Kind].History;
    switch (event.Event) {
        case TMillEvent::portionFixed: Store.AddPortion(origin, event.Value); break;
        case TMillEvent::analysisEntered: {
            const std::optional<TCementPortion> portion = Store.ApplyAnalysis(origin, event.Value);
            if (!portion) return;
            if (history) history->AddDose(portion->Time, portion->Mass, portion->Value);
            break;
        }
        case TMillEvent::rollBack: {
            const std::optional<TCementPortion> portion = Store.UndoAnalysis(origin);
            if (!portion) return;
            // The newest row may tell of another silo.
            if (history) history->DeleteDose(history->RowOfDose(portion->Time, portion->Mass, portion->Value));
            break;
        }
        case TMillEvent::merge: Store.MergeWaiting(origin); break;
    }
    ShowWaiting(mill, event.Kind);
}

void TCemComplexDemo::ShowWaiting(TCemMillDemo& mill, TAnalysisKind kind) const {
    const TAnalysCalc::TOrigin origin{mill.SiloIndex, mill.GlobalId(), kind};
    const std::optional<TCementPortion> first = Store.FirstWaiting(origin);
    TCemMillDemo::TIndicator& indicator = mill.Indicators[kind];
    indicator.CanCommit = !first;
    indicator.CanRollBack = !Store.HasAnalysed(origin);
    indicator.FirstWaitingTime = first ? FormatDateTime(u"dd.mm.yyyy hh:nn:ss", first->Time) : u" "_s;
    indicator.FirstWaitingMass = first ? first->Mass : 0;
}
