#include "blocks/cement/manager/work_basin.h"

#include "base/format.h"
#include "base/pattern.h"
#include "blocks/cement/manager/basin_manager.h"
#include "engine/project.h"

namespace {

enum TVariantItem { vaExecute = 1, vaErase };

TArchiveStatementSink archiveStatementSink;

void ArchiveStatement(const QString& statement, quint16 manager) {
    if (archiveStatementSink) archiveStatementSink(statement, manager);
}

}  // namespace

TArchiveStatementSink SetArchiveStatementSink(TArchiveStatementSink sink) {
    return std::exchange(archiveStatementSink, std::move(sink));
}

TTypeDesc TWrkSilo::Describe() {
    return {kyWorkSilo, fbNoFlags, {}, {ComplexRef(), ShadowRef()}};
}

void TWrkSilo::Serve() {
    if (!std::exchange(Ok, true)) FindVmax(LLB);
    UpdateMenu();
    UpdateStatus();
}

void TWrkSilo::UpdateMenu() {
    OfferTableCommands({Variant && Complex, Variant && Complex});
}

void TWrkSilo::UpdateStatus() {
    SetStatusChar(0, Variant ? u'*' : u' ');
}

void TWrkSilo::TableCommand(int item) {
    if (!Variant) return;  // the order may have been on its way when another operator erased it
    if (item == vaExecute && Complex) Execute();
    if (item == vaErase) Erase();
}

void TWrkSilo::DropVariant() {
    SetSlurry({});
    Vnet = LCur = 0;
    Variant = false;
    UpdateMenu();
    UpdateStatus();
}

void TWrkSilo::Erase() {
    DropVariant();
    if (TFB* row = Complex ? Complex->DoseRowOf(*this) : nullptr) ClearDoseRow(*row);
}

// The executed blend stays to be seen in the fields and in its row of doses.
void TWrkSilo::Execute() {
    Complex->ClearSelections();  // first, since it refuses an unknown mode
    DropOtherVariants();
    Variant = false;
    ArchiveVariant();
    Complex->Set<&TSiloComplex::CalcId>(qint32(quint32(Complex->CalcId) + 1));
    HandOutDoses();
}

void TWrkSilo::DropOtherVariants() {
    for (TWrkSilo* other : Complex->BasinsOf<TWrkSilo>())
        if (other != this) other->DropVariant();
    if (const TFB* own = Complex->DoseRowOf(*this))
        for (TFB* row : Complex->DosesAgr->Rows())
            if (row != own) ClearDoseRow(*row);
}

void TWrkSilo::ArchiveVariant() const {
    const QString moment = QuotedStr(FormatDateTime(u"dd.mm.yyyy hh:nn:ss", TSiloComplex::PlantTime()));
    ArchiveStatement(
        Format(u"INSERT INTO VARARCH(ARCHID           ,CALCID,DT,Hum  ,Dens , Ca  , Fe  , Si  , Al  , Mg  ,S    ,K ) "
               u"VALUES(GEN_ID(VARARCH,1),%d    ,%s,%6.2f,%6.2f,%6.2f,%6.2f,%6.2f,%6.2f,%6.2f,%6.2f,%6.2f);",
               Complex->CalcId, moment, Wet, Dens, Ca, Fe, Si, Al, Mg, S, K),
        Complex->GlobalId());
    for (const TVariantDose& dose : Volumes)
        ArchiveStatement(Format(u"INSERT INTO VOLSARCH(VOLSID          ,CALCID,BASSID,VOLUME) "
                                u"VALUES(GEN_ID(VOLSARCH,1),%d    , %d   ,%6.2f )",
                                Complex->CalcId, dose.Ident, double(dose.Data.Volume)),
                         Complex->GlobalId());
}

void TWrkSilo::HandOutDoses() const {
    for (TSilo* basin : Complex->Basins()) {
        basin->VDose = 0;
        basin->ShowInDoseInput(0);
    }
    for (TSilo* basin : Complex->AllBasins()) basin->IsMember = false;
    for (const TVariantDose& dose : Volumes) {
        auto* basin = dynamic_cast<TSilo*>(Project()->FBByGlobalId(dose.Ident));
        if (!basin) continue;
        basin->IsMember = true;
        basin->VDose = basin->Is(kyVertSilo) ? dose.Data.Volume : 0;
    }
}
