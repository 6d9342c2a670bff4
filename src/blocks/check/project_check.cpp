#include "blocks/check/project_check.h"

#include <deque>

#include "base/log.h"
#include "blocks/check/checks.h"
#include "engine/catalogue.h"
#include "engine/level.h"
#include "engine/naming.h"

bool ValueReachesSU(const TFB& fb, int field) {
    const TScoped linked(fb.Device()->NotLink, false);
    return fb.FieldValueValid(fb.FldInfoByIndex(field));
}

namespace {

using TBlockCheck = std::function<void(TFB&, TFindings&)>;

// While it lives the project is judged as a server would run it in the plant, and what the engine says becomes a
// finding. A workstation takes every value for valid, and any other node misses those that are not passed on.
class TCheckRun {
public:
    explicit TCheckRun(TProject& project)
        : locked(project), real(project.SimulateOnSU, false), role(project.NodeRole, nrServer) {
        for (int n = 1; n <= MaxControllers; ++n)
            if (TDevice* dev = project.Dev(n)) states.emplace_back(dev->Status, dsCheck);
    }

    void Check(TFB& fb, const TBlockCheck& check) {
        Findings.Checked = &fb;
        try {
            check(fb, Findings);
        } catch (const std::exception& e) {
            Findings.Add(u"При проверке %s ошибка - %s", DescribeFB(&fb), QString::fromUtf8(e.what()));
        }
    }

    bool Finish(QStringView subject, QStringList& messages) {
        const bool clean = Findings.List.empty();
        if (clean) Findings.Add(u"Как ни удивительно, но в этом %s ошибок пока не найдено.", subject);
        messages.clear();
        for (const TFinding& finding : Findings.List) messages << finding.Text;
        return clean;
    }

    TFindings Findings;

private:
    const TProjectDataLock locked;
    const TScoped<bool> real;
    const TScoped<TNodeRole> role;
    std::deque<TScoped<quint8>> states;
    const TThreadMessages sink{[this](const QString& text) {
        Findings.Tell(Findings.Checked ? Format(u"В %s ОШИБКА: %s", DescribeFB(Findings.Checked), text) : text);
    }};
};

// While it lives a working copy has its declared references bound, so that a type's own check reads them as it does in
// the block. The type's InitRefs is not called: it would enter the copy into the running plant.
class TBoundCopy {
public:
    explicit TBoundCopy(TFB& fb) : fb(fb) {
        if (fb.IsWorkingCopy()) fb.TFB::InitRefs();
    }
    ~TBoundCopy() {
        for (const TRefRow& row : fb.TypeInfo().Refs)
            if (row.Bind && fb.IsWorkingCopy()) row.Bind(fb, {});
    }

private:
    TFB& fb;
};

struct TGlobalIdCheck {
    QHash<int, const TFB*> Owners;

    void operator()(TFB& fb, TFindings& findings) {
        if (fb.GlobalId() == 0) return findings.Add(u"У %s не установлен GlobalId", DescribeFB(&fb));
        if (const TFB*& owner = Owners[fb.GlobalId()]; owner)
            findings.Add(u"У %s тот же GlobalId, что и у %s", DescribeFB(&fb), DescribeFB(owner));
        else
            owner = &fb;
    }
};

void CheckPlatforms(TFB& fb, TFindings& findings) {
    const TCatalogueEntry* entry = FindFBRegistration(fb);
    if (fb.Version != 0 && !FindFBRegistrationByKey(fb.Key()))
        findings.Add(u"%s имеет незарегистрированный модификатор %d.", DescribeFB(&fb), fb.Version);
    if (!entry) return;  // a type that the catalogue doesn't offer
    if (!entry->ForLowerLevel && !fb.HasFlag(fbUpperOnly))
        findings.Add(
            u"%s не предназначен для работы на НУ. Установите ему флаг \"ФБ присутствует только на среднем уровне\"",
            DescribeFB(&fb));
    if ((fb.Flags & (fbLowerOnly | fbUpperOnly | fbLink)) == fbLink && fb.Kind != fkController && !fb.IsOutputModule())
        findings.Add(u"%s ОДНОВРЕМЕННО выполняется на СУ и НУ, хотя и не предназначен для этого.", DescribeFB(&fb));
}

void CheckTransferFlags(TFB& fb, TFindings& findings) {
    if (FBOnlyOnUpperLevel(&fb)) return;
    ForEachCheckedField(fb, [&](const TFB& holder, int n) {
        const bool archived = holder.FieldArchiveFlag(n), sent = holder.FieldTransferFlag(n);
        if ((archived || sent) && !ValueReachesSU(holder, n))
            findings.Add(u"В %s поле %s НЕ передаётся на СУ, однако для него %s", DescribeFB(&fb), holder.FieldName(n),
                         !sent      ? u"установлен флаг архивации"_s
                         : archived ? u"установлены флаги архивации и передачи на ВУ"_s
                                    : u"установлен флаг передачи на ВУ"_s);
    });
}

bool IsOutOfRange(const TFB& fb, int n, quint8 value) {
    if (fb.FieldStorageKind(n) == fdtBool) return value > 1;
    if (fb.FieldStorageKind(n) != fdtByte || !fb.ValueName(n, {fdtByte, value}).isEmpty()) return false;
    const QString firstName = fb.ValueName(n, {fdtByte, 0});
    return !firstName.isEmpty() && firstName != u"0";
}

void CheckFieldValues(TFB& fb, TFindings& findings) {
    ForEachCheckedField(fb, [&](const TFB& holder, int n) {
        const auto* value = static_cast<const quint8*>(holder.FieldAddr(n));
        if (value && !IsOutOfRange(holder, n, *value)) return;
        findings.Add(u"В %s у поля %s %s", DescribeFB(&fb), holder.FieldName(n),
                     value ? Format(u"значение вне диапазона (%d)", *value) : u"адрес значения поля равен <Nil>"_s);
    });
}

void CheckFBConfigs(TFB& fb, TFindings& findings) {
    try {
        const TBoundCopy bound(fb);
        const QString text = fb.CheckConfig();
        if (text.isEmpty()) return;
        findings.Separate();
        for (const QString& line : SplitWords(text, u"\r\n")) findings.Tell(line);
    } catch (const std::exception& e) {
        findings.Add(u"При проверке %s произошла ошибка <%s>", fb.Project()->GetFullFBName(&fb),
                     QString::fromUtf8(e.what()));
    }
}

std::vector<TBlockCheck> AllBlockChecks() {
    return {TGlobalIdCheck(), TNameCheck(),       CheckReferences,  TChannelCheck(),
            CheckPlatforms,   CheckTransferFlags, CheckFieldValues, CheckFBConfigs};
}

void CheckAll(TProject& project, TCheckRun& run) {
    if (const int count = project.CountFBs(); count > 0 && project.MaxGlobalId() >= 10 * count)
        run.Findings.Add(
            u"Максимальный GlobalId (%d) в 10 или более раз больше количества ФБ (%d). Удалите архивы и "
            u"переустановите GlobalId.",
            project.MaxGlobalId(), count);
    for (const TBlockCheck& check : AllBlockChecks()) {
        project.ForEachFB([&](TFB& fb) { run.Check(fb, check); });
        run.Findings.Separate();
    }
}

}  // namespace

std::vector<TFinding> FindMistakes(TProject& project) {
    TCheckRun run(project);
    CheckAll(project, run);
    std::erase_if(run.Findings.List, [](const TFinding& finding) { return finding.Text.isEmpty(); });
    return run.Findings.List;
}

bool CheckProject(TProject& project, QStringList& messages) {
    TCheckRun run(project);
    CheckAll(project, run);
    return run.Finish(u"проекте", messages);
}

bool CheckFB(TFB& fb, QStringList& messages) {
    TCheckRun run(*fb.Project());
    for (const TBlockCheck& check : AllBlockChecks()) {
        run.Findings.Separate();
        run.Check(fb, check);
    }
    return run.Finish(u"ФБ", messages);
}
