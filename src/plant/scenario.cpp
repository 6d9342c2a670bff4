#include "plant/scenario.h"

#include <cmath>

#include <QRegularExpression>

#include "base/format.h"
#include "base/log.h"
#include "base/scoped.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"

namespace {

struct TStep {
    int Line;
    quint32 Tick;
    QString Path, Operator, Text;
};

class TScenario {
public:
    TScenario(const QString& fileName, const std::function<void(const QString&)>& tell)
        : fileName(fileName), tell(tell) {}

    TScenarioResult Run() {
        const QStringList lines = ReadLines(fileName);
        const qsizetype line = lines.indexOf(u"---"_s);
        if (line < 0) throw EPlantText(fileName + u": no line \"---\" between the plant and what happens"_s);
        ReadSteps(lines, line + 1);

        const TSteppedClock clock;
        const TScoped role(NodeRole, quint8(nrRunner));
        const TScoped upper(SimulateOnSU, true);
        const TScoped level(SecurityLevel, quint8(smOper));
        const TScoped simulation(SimPrj, TBool());
        const TMessageScope heard([this](const QString& text) { messages << text; });
        {
            const TScoped building(NodeRole, quint8(nrClient));
            LoadPlantText(project, lines.first(line), fileName);
        }
        TPlantCycle plant(project);
        size_t next = 0;
        for (quint32 tick = 0; next < steps.size(); tick += period) {
            TSteppedClock::Tick = tick;
            size_t end = next;
            while (end < steps.size() && steps[end].Tick == tick) ++end;
            for (size_t i = next; i < end; ++i)
                if (steps[i].Operator == u"=") Write(steps[i]);
            plant.Step();
            for (size_t i = next; i < end; ++i)
                if (steps[i].Operator != u"=") Check(steps[i]);
            next = end;
        }
        for (const QString& text : messages) Fail(0, u"no message"_s, text);
        return result;
    }

private:
    void ReadSteps(const QStringList& lines, qsizetype from) {
        static const QRegularExpression form(
            u"^(\\d+)\\s+(?:(message)\\s+(\".*\")|([^\\s=~<>]+)\\s*(==|~=|=|<|>|shows|level)\\s*(.+))$"_s);
        for (qsizetype i = from; i < lines.size(); ++i) {
            const QString text = WithoutComment(lines[i]).trimmed();
            if (text.isEmpty()) continue;
            if (text.startsWith(u"cycle ")) {
                period = text.mid(6).toUInt();
                if (period == 0) throw Wrong(i, u"a cycle takes at least one tick"_s);
                continue;
            }
            const auto m = form.match(text);
            if (!m.hasMatch()) throw Wrong(i, u"not understood: "_s + text);
            TStep step{int(i + 1), m.captured(1).toUInt(), m.captured(4), m.captured(5), m.captured(6)};
            if (!m.captured(2).isEmpty()) step.Operator = u"message"_s, step.Text = Unquoted(m.captured(3));
            if (step.Tick % period) throw Wrong(i, Format(u"no cycle runs at tick %d", step.Tick));
            if (!steps.empty() && step.Tick < steps.back().Tick) throw Wrong(i, u"earlier than the line before"_s);
            steps.push_back(std::move(step));
        }
    }

    EPlantText Wrong(qsizetype line, const QString& what) const {
        return EPlantText(Format(u"%s:%d: %s", fileName, line + 1, what));
    }

    TTarget Find(const TStep& step) const {
        if (step.Path == u"SYSTEM.SimPrj") return {nullptr, nullptr, &SimPrj, fdtBool};
        if (step.Path == u"SYSTEM.SecureMode") return {nullptr, nullptr, &SecurityLevel, fdtByte};
        // The controller's name may be left out while there is only one; a field's name may hold points.
        qsizetype dot = step.Path.size();
        TFB* fb = nullptr;
        while (!fb && dot > 0) {
            dot = step.Path.lastIndexOf(u'.', dot - 1);
            const QString path = step.Path.left(std::max<qsizetype>(dot, 0));
            fb = project.FindFBByPath(path);
            if (!fb) fb = project.Dev(1)->FindByPath(path);
        }
        const QString field = step.Path.mid(dot + 1);
        if (!fb && dot < 0) fb = project.Dev(1);
        const int n = fb ? fb->FieldNumberByName(field) : 0;
        for (int i = 0; fb && n == 0 && i < 3; ++i)
            if (const TFieldInfo& mask = TFB::StatusWordInfo(i); SameText(mask.Name, field))
                return {fb, &mask, fb->StatusWordAddr(i), mask.Storage};
        if (n == 0) throw Wrong(step.Line - 1, u"no such field: "_s + step.Path);
        return fb->Field(n);
    }

    void Write(const TStep& step) const {
        const TTarget target = Find(step);
        try {
            if (target.FB)
                SetFieldFromText(*target.FB, target.Info->Number, step.Text);
            else
                *static_cast<quint8*>(target.Value) = quint8(WholeNumber(step.Text, target.Storage));
        } catch (const EPlantText&) {
            throw;
        } catch (const EError& e) {
            throw Wrong(step.Line - 1, e.Message);
        }
    }

    void Check(const TStep& step) {
        if (step.Operator == u"message") {
            const auto has = [&](const QString& m) { return m.contains(step.Text); };
            const auto it = std::find_if(messages.begin(), messages.end(), has);
            if (it == messages.end()) return Fail(step.Line, step.Text, u"no such message"_s);
            messages.erase(it);
            ++result.Passed;
            return;
        }
        const TTarget target = Find(step);
        const QString found = Found(step, target);
        if (Holds(step, target, found))
            ++result.Passed;
        else
            Fail(step.Line, step.Path + u' ' + step.Operator + u' ' + step.Text, found);
    }

    static QString Found(const TStep& step, const TTarget& t) {
        if (step.Operator == u"shows") return Quoted(t.FB->FieldValueText(t.Info->Number));
        if (step.Operator == u"level") return QString::number(t.FB->AlarmLevel(t.Info->Number));
        if (t.Storage == fdtStr) return Quoted(*static_cast<const QString*>(t.Value));
        if (t.Storage == fdtFloat) return QString::number(*static_cast<const float*>(t.Value), 'g', 7);
        return QString::number(IntegerValue(t.Value, t.Storage));
    }

    bool Holds(const TStep& step, const TTarget& t, const QString& found) const {
        if (step.Operator == u"shows" || step.Operator == u"level") return found == step.Text;
        if (t.Storage == fdtStr) return step.Operator == u"==" && found == step.Text;
        const double value = NumberValue(t.Value, t.Storage);
        bool ok = false;
        double wanted = step.Text.toDouble(&ok);
        if (!ok) wanted = double(step.Text.toLongLong(&ok, 0));
        if (!ok) {
            if (step.Text == u"True" || step.Text == u"False")
                wanted = step.Text == u"True";
            else if (t.FB)
                return SameText(t.FB->ValueIdent(t.Info->Number, t.Value), step.Text);
            else
                throw Wrong(step.Line - 1, u"not a value: "_s + step.Text);
        }
        if (step.Operator == u"<") return value < wanted;
        if (step.Operator == u">") return value > wanted;
        if (step.Operator == u"~=")
            return std::fabs(value - wanted) <= 1e-4 * std::max(std::fabs(value), std::fabs(wanted));
        return value == (t.Storage == fdtFloat ? double(float(wanted)) : wanted);
    }

    void Fail(int line, const QString& expected, const QString& found) {
        ++result.Failed;
        tell(Format(u"%s:%d: expected %s, found %s", fileName, line, expected, found));
    }

    const QString& fileName;
    const std::function<void(const QString&)>& tell;
    TProject project;
    std::vector<TStep> steps;
    quint32 period = 10;
    QStringList messages;
    TScenarioResult result;
};

}  // namespace

TScenarioResult RunScenario(const QString& fileName, const std::function<void(const QString&)>& tell) {
    try {
        return TScenario(fileName, tell).Run();
    } catch (const EAbort&) {
        tell(fileName + u": the project could not be loaded"_s);
    } catch (const EError& e) {
        tell(e.Message);
    }
    return {0, 1};
}
