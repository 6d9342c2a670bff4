#include "engine/project.h"

#include <QDir>
#include <QFileInfo>

#include "base/crc32.h"
#include "base/disk_file.h"
#include "base/format.h"
#include "base/log.h"
#include "base/scoped.h"
#include "base/shift_list.h"
#include "engine/field_vector.h"
#include "engine/image.h"
#include "engine/level.h"
#include "engine/naming.h"

namespace {

thread_local TProject* boundProject = nullptr;

}  // namespace

TProject& GlobalProject() {
    static TProject project;
    return project;
}
TProject* GetProject() {
    return boundProject ? boundProject : &GlobalProject();
}
void BindThreadToProject(TProject* project) {
    boundProject = project;
}
TProjectScope::TProjectScope(TProject* project) : before(boundProject) {
    boundProject = project;
}
TProjectScope::~TProjectScope() {
    boundProject = before;
}

// ── Contents ────────────────────────────────────────────────────────────────────────────────────────────────────────

TDevice& TProject::AddDevice(int n) {
    Assert(n >= 1 && n <= MaxControllers);
    TFBOwner<TDevice>& slot = devs[size_t(n)];
    if (!slot) {
        slot.reset(new TDevice(this));
        slot->Construct(slot.get(), {TFBAddr::Controller, n}, TDevice::StaticInfo());
        slot->InitFields();
        slot->SetName(u"Dev"_s + QString::number(n));
    }
    return *slot;
}

int TProject::ControllerCount() const {
    int count = 0;
    while (Dev(count + 1)) ++count;
    for (int n = count + 1; n <= MaxControllers; ++n) Assert(!Dev(n), u"Контроллеры проекта стоят не подряд"_s);
    return count;
}

int TProject::CountFBs() const {
    int count = 0;
    const_cast<TProject*>(this)->ForEachFB([&count](TFB&) { ++count; });
    return count;
}

void TProject::Clear() {
    // A block's thread keeps off the other blocks until its own block has ended it.
    const std::scoped_lock locked(dataLock);
    // With the counter at zero no vector troubles to take its fields back from blocks that are going too.
    ExtensionCount = 0;
    Shifts = nullptr;
    Orders.Clear();
    for (TFBOwner<TDevice>& slot : devs) const TFBOwner<TDevice> dev = std::move(slot);
    byId.clear();
    maxGlobalId = 0;
    refsChanged = false;
}

void TProject::Register(TFB& fb, quint16 id) {
    if (id == 0) {
        if (maxGlobalId == 65535) throw ERangeError(u"В проекте больше нет свободных GlobalId"_s);
        id = quint16(maxGlobalId + 1);
    }
    if (fb.globalId) Release(fb);
    maxGlobalId = std::max(maxGlobalId, int(id));
    if (byId.size() <= id) byId.resize(std::max<size_t>(id + 1u, std::min<size_t>(byId.size() * 2, 65536)));
    byId[id] = &fb;
    fb.globalId = id;
}

void TProject::Release(TFB& fb) {
    if (fb.globalId < byId.size() && byId[fb.globalId] == &fb) byId[fb.globalId] = nullptr;
    fb.globalId = 0;
}

// ── Running ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TProject::Start() {
    Seconds.Reset();
    if (StartTime == 0) StartTime = Now();
    if (Shifts) CurrentShift = Shifts->IndexOfTime(Now());
    ResetTEPs();
    for (int n = 1; Dev(n); ++n) Guarded(u"TDevice.Start", Dev(n), [&] { Dev(n)->Start(); });
    // Start empties queues, choices and meters: what the settings file kept for a restart comes after it.
    LoadSettings();
}

void TProject::ResetTEPs() {
    for (int n = 1; Dev(n); ++n) Dev(n)->ResetTEPs();
}

// ── Files ───────────────────────────────────────────────────────────────────────────────────────────────────────────

void TProject::LoadFromFile(const QString& name) {
    const QString path = QDir::cleanPath(QFileInfo(name).absoluteFilePath());
    const QByteArray image = ReadDiskFile(path);
    Load(image);
    FileName = path;
    FileMark = CalcCRC32(image);
}

void TProject::Load(QByteArrayView image) {
    Clear();
    const TProjectScope bound(this);
    try {
        TByteReader file(image);
        {
            const TScoped loading(Loading, true);
            ReadProjectImage(*this, file);
        }
        CheckMasterAgrs();
        BindStoredRefs();
    } catch (const EAbort&) {
        Clear();
        throw;
    } catch (const EError& e) {
        Clear();
        ShowEngineMessage(u"Ошибка при загрузке проекта: "_s + e.Message);
        throw EAbort();
    }
}

QByteArray TProject::Save() {
    const TProjectScope bound(this);
    return WriteProjectImage(*this);
}

QString TProject::GetName() const {
    return QFileInfo(FileName).completeBaseName();
}
bool TProject::IsQXLFile() const {
    return SameText(QFileInfo(FileName).suffix(), u"QXL");
}
bool TProject::IsUnderscoreFile() const {
    return QFileInfo(FileName).fileName().startsWith(u'_');
}
QString TProject::GetSettingsFileName() const {
    Assert(!FileName.isEmpty());
    const QFileInfo info(FileName);
    return info.path() + u'/' + info.completeBaseName() + u"_Settings.qxs"_s;
}

// ── References ──────────────────────────────────────────────────────────────────────────────────────────────────────

void TProject::InitAllRefs() {
    if (refInitBusy) {
        refInitAgain = true;
        return;
    }
    do {
        const TScoped busy(refInitBusy, true);
        refInitAgain = false;
        for (int n = 1; Dev(n); ++n) Dev(n)->PreInitRefsInAllFB();
        for (int n = 1; Dev(n); ++n) Dev(n)->InitRefsInAllFB();
    } while (refInitAgain);
    refsChanged = false;
    ++LayoutChanges;
}

void TProject::BindingsWentStale() {
    refInitAgain = true;
    ++LayoutChanges;
}

// An input of one vector may be a field that another one grafts: it finds its host a pass later.
void TProject::BindStoredRefs() {
    FixVectorRefs();
    do InitAllRefs();
    while (FixVectorRefs());
}

// Takes the steps of a save and a load. The values stay, since they live in the vectors' elements.
void TProject::Regraft() {
    std::vector<TFBVect*> vectors;
    ForEachFB([&vectors](TFB& fb) {
        for (TFBAddr& a : fb.Refs) fb.Device()->ResolveExtenderRef(a);
        if (auto* vector = dynamic_cast<TFBVect*>(&fb)) vectors.push_back(vector);
    });
    for (TFBVect* vector : vectors) vector->ForgetHosts();
    ForEachFB([](TFB& fb) {
        if (fb.ext.empty()) return;
        fb.ext.clear();
        fb.States.resize(size_t(fb.OwnFieldCount));
    });
    for (TFBVect* vector : vectors) Guarded(u"TProject.Regraft", vector, [vector] { vector->InitRefs(); });
    BindStoredRefs();
}

void TProject::MarkRefChanged(TFB& fb, int n) {
    if (!NodeRunsPlant()) return;
    TDevice* dev = fb.Device();
    Assert(dev);
    dev->SUChanged = true;
    const TRefInfo* info = fb.RefInfo(n);
    if (FBOnlyOnUpperLevel(&fb) || (info && IsUpperLevelRef(info->Access))) return;
    fb.Flags |= fb.HasFlag(fbInitRefsOnData) ? fbRefsChanged | fbInternalChanged : fbRefsChanged;
    dev->NUChanged = true;
}

void TProject::RefChanged(TFB& fb, int n) {
    MarkRefChanged(fb, n);
    if (updateLock == 0 && !RefEditMode) return InitAllRefs();
    refsChanged = true;
    if (RefEditMode && OnRefChange) OnRefChange(n, fb.RefAt(n), fb.GlobalId());
}

void TProject::EndUpdate() {
    Assert(updateLock > 0);
    if (--updateLock == 0 && refsChanged) InitAllRefs();
}

bool TProject::FixVectorRefs() {
    bool any = false;
    if (ExtensionCount != 0)
        ForEachFB([&any](TFB& fb) {
            for (TFBAddr& a : fb.Refs) {
                const TFB* target = a.Field ? fb.Device()->FBByAddr(a) : nullptr;
                const auto* vector =
                    target && target->Kind == fkVector ? dynamic_cast<const TFBVect*>(target) : nullptr;
                if (!vector) continue;
                if (int(a.Field) > vector->OwnFieldCount)
                    a = {}, any = true;
                else
                    any |= vector->VectorToHostAddr(a);
            }
        });
    return any;
}

// ── Master aggregates ───────────────────────────────────────────────────────────────────────────────────────────────

bool TProject::CheckMasterAgrChain(int id) const {
    const TFB* first = FBByGlobalId(id);
    for (int steps = 0; steps < 32; ++steps) {
        if (id == 0) return true;
        const TFB* fb = FBByGlobalId(id);
        if (!fb) return false;
        if (fb->Kind != fkAggregate) return fb->Kind == fkController && fb->DevNo() == first->DevNo();
        id = static_cast<const TAgr*>(fb)->MasterId;
    }
    return false;
}

void TProject::CheckMasterAgrs() {
    for (int n = 1; Dev(n); ++n) {
        TDevice& dev = *Dev(n);
        for (int a = 1; a <= MaxAggregates; ++a) {
            TAgr* agr = dev.Agr(a);
            if (!agr) continue;
            if (FBByGlobalId(agr->GlobalId()) != agr) {
                ShowEngineMessage(
                    u"ОБЯЗАТЕЛЬНО выполните переустановку GlobalId, а затем исправьте структуру агрегатов"_s);
                return;
            }
            if (CheckMasterAgrChain(agr->GlobalId())) continue;
            // The fault sits where a bad chain begins: the highest aggregate whose master still leads nowhere good.
            TAgr* bad = agr;
            for (int steps = 0; steps < 32; ++steps) {
                TAgr* master = dynamic_cast<TAgr*>(FBByGlobalId(bad->MasterId));
                if (!master || master == agr || CheckMasterAgrChain(master->GlobalId())) break;
                bad = master;
            }
            ShowEngineMessage(Format(u"%s имеет некорректную ссылку на мастер-агрегат %s. Назначьте ссылку правильно.",
                                     DescribeFB(bad), GetFullFBName(FBByGlobalId(bad->MasterId))));
            bad->SetMasterAgr(bad->Device()->GlobalId());
        }
    }
}
