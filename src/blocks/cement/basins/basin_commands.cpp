// What an operator may order a basin: from its own menu, and from its row in the complex's table.
#include "base/format.h"
#include "blocks/cement/basins/basin.h"
#include "blocks/cement/basins/basin_complex.h"

namespace {

enum TVerticalItem { viOpenFeed = 1, viCloseFeed, viFillNext, viStopDrain, viAir, viCorrectLevel };
enum TVerticalRowItem { vrNotUsed = 1, vrFullDrain, vrDose, vrMeter, vrAdvanceDrain };
enum THorizontalItem { hiOpenFeed = 1, hiCloseFeed, hiDrain, hiStopDrain, hiCorrectLevel };
enum THorizontalRowItem { hrUse = 1, hrNotUsed, hrMeter };

[[noreturn]] void NoSuchBasinCommand(int item) {
    throw EAssert(Format(u"У бассейна нет команды %d", item));
}

// Whether each item of a menu is offered, from the first on.
quint16 OfferedItems(std::initializer_list<bool> offered) {
    int mask = 0;
    for (int bit = 0; const bool on : offered) mask |= on << bit++;
    return quint16(mask);
}

}  // namespace

QString TRawSilo::CommandList(TCommandListKind kind) const {
    static const struct {
        QString Own, Row;
    } lists[] = {
        {},
        {u"Открыть подачу;Закрыть подачу;Следующий на заполнение;Прекратить слив;Воздух(вкл\\выкл);Коррекция уровня"_s,
         u"Не использовать;Полный слив;Дозирование;Уровнемер;Слив авансом;"_s},
        {u"Открыть подачу;Закрыть подачу;Слив бассейна;Прекратить слив;Коррекция уровня"_s,
         u"Использовать ;Не использовать;Уровнемер;"_s},
        {u"Коррекция уровня"_s, u"Уровнемер;"_s},
        {{}, u"К реализации;Не использовать;"_s},
    };
    if (BasType > basCalculated || kind == cmdIdents) return {};
    return kind == cmdTable ? lists[BasType].Row : lists[BasType].Own;
}

void TRawSilo::ExecCommand(int n) {
    if (!IsField<&TFBObj::Command>(n) || Command == 0 || !Complex) return;
    const bool fromTable = Command < 0;
    const int item = fromTable ? Command & 0xFF : Command;
    switch (BasType) {
        case basVertical: return fromTable ? VerticalTableCommand(item) : VerticalCommand(item);
        case basHorizontal: return fromTable ? HorizontalTableCommand(item) : HorizontalCommand(item);
        case basAgitator:
            if (item == 1) return fromTable ? ToggleMeter() : TakeMeterLevel();
            break;
        case basCalculated:
            if (!fromTable || item == 1 || item == 2) return;
            break;
        default: break;
    }
    NoSuchBasinCommand(item);
}

void TRawSilo::ToggleMeter() {
    SetKept<&TRawSilo::IsLA>(!IsLA);
}

void TRawSilo::VerticalCommand(int item) {
    switch (item) {
        case viOpenFeed: return Complex->Request(vmOpenFeed, *this);
        case viCloseFeed: pumpsSeen = !Complex->PumpsRunning(); return Complex->Request(vmCloseFeed, *this);
        case viFillNext:
            if (!std::exchange(CandidateFlag, false) && !Locked()) Complex->Request(vmSetCandidate, *this);
            return;
        case viStopDrain: {
            const bool awaitsItsTurn = Locked() && Step == phWaiting;
            if (VLVOut.Open() && !VLVOut.Moving() && !awaitsItsTurn) Step = phCloseOutlet;
            return;
        }
        case viAir: hmgRequest = !Hmg.Open(); return;
        case viCorrectLevel: return TakeMeterLevel();
        default: NoSuchBasinCommand(item);
    }
}

void TRawSilo::VerticalTableCommand(int item) {
    if (item < vrNotUsed || item > vrAdvanceDrain) NoSuchBasinCommand(item);
    if (item == vrMeter) return ToggleMeter();
    if (Locked()) return;
    if (item == vrNotUsed) {
        Complex->ShowDose(*this, 0);
        UseMode = umNotUsed;
        if (AdvSinkState != advUsed) AdvSinkState = advNone;
    } else if (AdvSinkState == advUsed) {
        FieldChangeHook(smWasDrainedInAdvance);
    } else if (item == vrAdvanceDrain) {
        Complex->ShowDose(*this, SinkableVolume());
        AdvSinkState = advMarked;
        UseMode = umFull;
    } else {
        ChooseForDosing(item == vrFullDrain ? umFull : umDosed);
    }
}

void TRawSilo::ChooseForDosing(TUseMode mode) {
    for (const TRawSilo* basin : Complex->Basins(basHorizontal))
        if (basin->Receives() && basin->Mix.AwaitsAnalyses()) return FieldChangeHook(smReceiverUnknown);
    if (mode == umDosed) VDose = 0;  // as shown: the dose of the last time must not run again
    Complex->ShowDose(*this, mode == umFull ? SinkableVolume() : 0);
    CalcModuli();
    UseMode = mode;
}

void TRawSilo::CloseFeed() {
    Step = phEndFilling;
    if (Locked()) Complex->Raise(vmInterruptDosing);  // nothing could run any more
}

void TRawSilo::HorizontalCommand(int item) {
    switch (item) {
        case hiOpenFeed:
            if (!VLVOut.Shut()) return FieldChangeHook(smOutletNotClosed);
            // A dose would run into both.
            if (const TRawSilo* receiver = Complex->BasinByBit(Complex->GBLoad); receiver && receiver != this)
                return receiver->FieldChangeHook(smOtherInletOpen);
            Step = phBeginFilling;
            return;
        case hiCloseFeed: return CloseFeed();
        case hiDrain:
            if (Locked()) return FieldChangeHook(smInDosing);
            if (!VLVIn.Shut()) return FieldChangeHook(smInletNotClosed);
            if (!ChemistryKnown()) return FieldChangeHook(smCannotDrain);
            return Complex->Request(vmDrainHorizontal, *this);
        case hiStopDrain: return Complex->Request(vmCloseHorizontal, *this);
        case hiCorrectLevel: return TakeMeterLevel();
        default: NoSuchBasinCommand(item);
    }
}

void TRawSilo::HorizontalTableCommand(int item) {
    if (item < hrUse || item > hrMeter) NoSuchBasinCommand(item);
    if (item == hrMeter) return ToggleMeter();
    if (Locked()) return;
    if (item == hrUse) return ChooseAsReceiver();
    UseMode = umNotUsed;
    Complex->Raise(vmReceiverChosen);
}

// While its own chemistry is open, a receiver takes only more slurry in advance.
void TRawSilo::ChooseAsReceiver() {
    const auto needsChemistry = [](const TRawSilo* basin) {
        return basin->GivesDose() && (basin->UseMode == umDosed || basin->AdvSinkState != advMarked);
    };
    if (Mix.AwaitsAnalyses() && std::ranges::any_of(Complex->Basins(), needsChemistry))
        return FieldChangeHook(smCannotReceive);
    CalcModuli();
    for (TRawSilo* other : Complex->Basins(basHorizontal)) other->UseMode = umNotUsed;
    UseMode = umReceiver;
    Complex->Raise(vmReceiverChosen);
}

void TRawSilo::SetMenuMask() {
    const bool works = !Repair, free = works && !Locked(), waits = BasState == bvWaiting;
    const bool corrects = works && TrustsMeter(), chosen = free && UseMode != umNotUsed;
    if (BasType == basVertical) {
        const bool mayGive = free && (Ready & rdAllAnalyses) == rdAllAnalyses && Vnet > VO;
        const bool lastOpenForMills = Complex->nFillVBs <= 1 && Complex->PumpsRunning();
        MenuMaskTabl = OfferedItems({chosen, mayGive && UseMode != umFull, mayGive && UseMode != umDosed, works,
                                     free && waits && !(Ready & rdFixed)});
        MenuMask = OfferedItems({free && waits, free && !lastOpenForMills, works && waits && LCur > LLB, works,
                                 works && Hmg && !hmgBySequence && LCur < Lhmg, corrects});
    } else if (BasType == basHorizontal) {
        MenuMaskTabl = OfferedItems({free && UseMode != umReceiver, chosen, works});
        MenuMask = OfferedItems({works, works, free && VLVOut.Closed(), works && VLVOut.Open(), corrects});
    } else {
        MenuMaskTabl = OfferedItems({works && BasType != basUndefined});
        MenuMask = OfferedItems({corrects && BasType == basAgitator});
    }
}
