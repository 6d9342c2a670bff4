#include "engine/project_loader.h"

#include "base/format.h"
#include "base/log.h"

std::shared_ptr<TProject> LoadProjectFromMemory(QByteArrayView image, QStringView source) {
    QString why;
    // The server sends its image again and again: what is wrong with it belongs into the log, not into boxes.
    const TThreadMessages messages([&why](const QString& text) { AddLine(why, text); });
    try {
        auto project = std::make_shared<TProject>();
        project->NodeRole = nrClient;
        project->SimulateOnSU = true;
        const TProjectScope bound(project.get());
        project->Load(image);
        project->Start();
        if (!why.isEmpty()) LogMessage(Format(u"При загрузке проекта %s: %s", source, why), llWarning);
        return project;
    } catch (const EError& e) {
        if (why.isEmpty()) why = e.Message;
        LogMessage(Format(u"Ошибка (%s) при загрузке проекта %s.", why, source), llFatal);
        return {};
    }
}

namespace {

enum TCheckLevel : quint8 { clHigh, clMiddle };

class TComparison {
public:
    TComparison(TProject& first, TProject& second, int checks) : first(first), second(second), checks(checks) {}

    QStringList Run() {
        for (int n = 1; n <= MaxControllers; ++n)
            if (const TDevice* a = first.Dev(n), *b = second.Dev(n); a && b && a->Incarn != b->Incarn) {
                Add(clHigh,
                    u"Была выполнена перенумерация глобальных идентификаторов, либо сравниваются разные проекты.");
                return found;
            }
        for (int id = 1; id <= std::max(first.MaxGlobalId(), second.MaxGlobalId()); ++id) {
            const TFB *a = first.FBByGlobalId(id), *b = second.FBByGlobalId(id);
            if (a && b)
                CompareBlocks(id, *a, *b);
            else if (a || b)
                Add(clHigh, u"В одном из проектов отсутствует ФБ с GlobalId = %u.", id);
        }
        return found;
    }

private:
    template <class... A>
    void Add(TCheckLevel level, QStringView text, const A&... args) {
        found += (level == clHigh ? u"[High]: "_s : u"[Middle]: "_s) + Format(text, args...);
    }

    void CompareBlocks(int id, const TFB& a, const TFB& b) {
        if (a.Kind != b.Kind || a.Type != b.Type) {
            Add(clHigh, u"У ФБ c GlobalId = %u не совпадают типы.", id);
            return;
        }
        if (a.DevNo() != b.DevNo() || a.AgrNo != b.AgrNo || a.Index != b.Index)
            Add(clHigh,
                u"ФБ с GlobalId = %u был перемещен (не совпадает одна либо несколько координат: DevIndex, AgrIndex, "
                u"FbIndex).",
                id);
        if (a.Kind == fkController && !(a.HasFlag(fbUpperOnly) && b.HasFlag(fbLowerOnly)) &&
            static_cast<const TDevice&>(a).QxcCrc32 != static_cast<const TDevice&>(b).QxcCrc32)
            Add(clHigh, u"У контроллеров c GlobalId = %u не совпадают CRC32.", id);
        if (a.Kind == fkAggregate && a.ChildCount() != b.ChildCount())
            Add(clHigh, u"Агрегаты с GlobalId = %u имеют разное количество ФБ.", id);
        if (checks & pcBlockName && a.Name() != b.Name())
            Add(clMiddle, u"У ФБ c GlobalId = %u не совпадают имена.", id);

        for (int n = 1; n <= std::max(a.FieldCount(), b.FieldCount()); ++n) {
            if (n > a.FieldCount() || n > b.FieldCount()) {
                Add(clHigh, u"У обного из ФБ c GlobalId = %u отсутствует поле с индексом %u.", id, n);
                continue;
            }
            if (checks & pcFieldName && a.FieldName(n) != b.FieldName(n))
                Add(clMiddle, u"У ФБ c GlobalId = %u различные имена полей с индексом %u.", id, n);
            if (checks & pcDataType && a.FieldDataType(n) != b.FieldDataType(n))
                Add(clHigh, u"У ФБ c GlobalId = %u различный тип данных у поля с индексом %u.", id, n);
            if (checks & pcTransferFlag && a.FieldTransferFlag(n) != b.FieldTransferFlag(n))
                Add(clHigh, u"У ФБ c GlobalId = %u различные флаги передачи на ВУ у поля с индексом %u.", id, n);
        }
    }

    TProject &first, &second;
    const int checks;
    QStringList found;
};

}  // namespace

QStringList CompareProjects(TProject& first, TProject& second, int checks) {
    return TComparison(first, second, checks).Run();
}
