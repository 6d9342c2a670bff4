#include "plant/scenario.h"

#include <QFileInfo>
#include <QRegularExpression>

#include "base/format.h"
#include "base/log.h"
#include "base/scoped.h"
#include "engine/image.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"
#include "plant/scenario_steps.h"

namespace {

struct TReadStep : TScenarioStep {
    const TStepRow* Row = nullptr;
};

class TScenario {
public:
    TScenario(const QString& fileName, const QString& plantFile, const std::function<void(const QString&)>& tell)
        : fileName(fileName), plantFile(plantFile) {
        run.Tell = [&](int line, const QString& text) { tell(Format(u"%s:%d: %s", fileName, line, text)); };
    }

    TScenarioResult Run() {
        const QStringList lines = ReadLines(fileName);
        const qsizetype line = lines.indexOf(u"---"_s);
        if (line < 0) throw EPlantText(fileName + u": no line \"---\" between the plant and what happens"_s);
        ReadSteps(lines, line + 1);

        const TSteppedClock clock;
        const TMessageScope heard([this](const QString& text) { run.Messages << text; });
        QStringList text = lines.first(line);
        if (text.join(QString()).trimmed().isEmpty()) {
            if (plantFile.isEmpty())
                throw EPlantText(Format(u"%s: no plant; name its text first: plant check Works.plant %s", fileName,
                                        QFileInfo(fileName).fileName()));
            text = ReadLines(plantFile);
            textFile = plantFile;
        }
        Load(text);
        run.Project.OnFieldChange = [this](int id, int number) {  // what blocks announce is heard as "<level> text"
            if (const auto info = run.Project.FBByGlobalId(id)->MessageInfo(number))
                run.Messages << Format(u"<%d> %s", info->Kind, info->Text);
        };
        std::optional<TPlantCycle> plant(std::in_place, run.Project);
        Prepare();
        size_t next = 0;
        for (quint32 tick = 0; next < steps.size(); tick += period) {
            const TProjectDataLock locked(run.Project);
            TSteppedClock::Tick = tick;
            if (std::exchange(run.Restarts, false)) Restart(text, plant);
            size_t end = next;
            while (end < steps.size() && steps[end].Tick == tick) ++end;
            const auto now = std::span(steps).subspan(next, end - next);
            Take(now, tsBeforeCycle);
            plant->Step();
            Take(now, tsAfterCycle);
            next = end;
        }
        for (const QString& text : run.Messages) run.Expect({0, 0, {}, {}, u"no message"_s}, false, text);
        return run.Result;
    }

private:
    void Load(const QStringList& text) {
        run.Project.SimulateOnSU = !lowerLevel;
        run.Project.IsTrial = true;  // the lines that the text names may be those of the running plant
        run.Project.NodeRole = nrClient;
        LoadPlantText(run.Project, text, textFile);
        run.Project.NodeRole = nrRunner;
    }

    // What outlives a restart comes back when the new blocks have started, as at a server's start.
    void Restart(const QStringList& text, std::optional<TPlantCycle>& plant) {
        const QByteArray settings = WriteSettingsImage(run.Project, true);
        plant.reset();
        run.Project.Clear();
        Load(text);
        plant.emplace(run.Project);
        run.Project.TakeSettings(settings);
        Prepare();
    }

    void Prepare() {
        for (const TReadStep& step : steps) Call(step.Row->Prepare, step);
    }

    void ReadSteps(const QStringList& lines, qsizetype from) {
        for (qsizetype i = from; i < lines.size(); ++i) {
            const QString text = WithoutComment(lines[i]).trimmed();
            if (text.isEmpty()) continue;
            if (text.startsWith(u"cycle ")) {
                period = text.mid(6).toUInt();
                if (period == 0) throw Wrong(i, u"a cycle takes at least one tick"_s);
                continue;
            }
            if (text == u"lower-level") {
                lowerLevel = true;
                continue;
            }
            TReadStep step = ReadStep(text, i);
            if (step.Tick % period) throw Wrong(i, Format(u"no cycle runs at tick %d", step.Tick));
            if (!steps.empty() && step.Tick < steps.back().Tick) throw Wrong(i, u"earlier than the line before"_s);
            steps.push_back(std::move(step));
        }
    }

    EPlantText Wrong(qsizetype line, const QString& what) const {
        return EPlantText(Format(u"%s:%d: %s", fileName, line + 1, what));
    }

    // A word is made of letters or of signs; one of signs needs no blanks around it.
    TReadStep ReadStep(const QString& text, qsizetype line) const {
        static const QRegularExpression withPath(uR"(^(\d+)\s+([^\s=~<>]+)\s*([=~<>]+|[a-z]+\b)\s*(.*)$)"_s),
            withoutPath(uR"(^(\d+)\s+()([a-z]+\b)\s*(.*)$)"_s);
        for (const bool hasPath : {true, false}) {
            const auto m = (hasPath ? withPath : withoutPath).match(text);
            for (const TStepRow& row : ScenarioSteps())
                if (row.HasPath == hasPath && row.Word == m.capturedView(3))
                    return {{int(line + 1), m.captured(1).toUInt(), m.captured(2), m.captured(3), m.captured(4)}, &row};
        }
        throw Wrong(line, u"not understood: "_s + text);
    }

    void Take(std::span<const TReadStep> now, TStepTime time) {
        for (const TReadStep& step : now)
            if (step.Row->Time == time) Call(step.Row->Run, step);
    }

    void Call(void (*action)(TScenarioRun&, const TScenarioStep&), const TReadStep& step) {
        try {
            if (action) action(run, step);
        } catch (const EError& e) {
            throw Wrong(step.Line - 1, e.Message);
        }
    }

    const QString &fileName, &plantFile;
    QString textFile = fileName;  // where the plant is written
    TScenarioRun run;
    std::vector<TReadStep> steps;
    quint32 period = 10;
    bool lowerLevel = false;
};

}  // namespace

TScenarioResult RunScenario(const QString& fileName, const QString& plantFile,
                            const std::function<void(const QString&)>& tell) {
    try {
        return TScenario(fileName, plantFile, tell).Run();
    } catch (const EAbort&) {
        tell(fileName + u": the project could not be loaded"_s);
    } catch (const EError& e) {
        tell(e.Message);
    }
    return {0, 1};
}
