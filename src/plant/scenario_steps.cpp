#include "plant/scenario_steps.h"

#include <cmath>

#include "base/format.h"
#include "blocks/cement/basins/basin_complex.h"
#include "exchange/tag_session.h"
#include "plant/plant_text.h"
#include "plant/port_steps.h"

TFB* TScenarioRun::FindBlock(const QString& path) const {
    TFB* fb = Project.FindFBByPath(path);
    return fb ? fb : Project.Dev(1)->FindByPath(path);
}

TFB& TScenarioRun::Block(const TScenarioStep& step) const {
    TFB* fb = FindBlock(step.Path);
    if (!fb) throw EError(u"no such block: "_s + step.Path);
    return *fb;
}

TTarget TScenarioRun::Field(const TScenarioStep& step) {
    if (step.Path == u"SYSTEM.SimPrj") return {nullptr, nullptr, &Project.SimPrj, fdtBool};
    if (step.Path == u"SYSTEM.SecureMode") return {nullptr, nullptr, &Project.SecurityLevel, fdtByte};
    // The name of a field may hold points too.
    qsizetype dot = step.Path.size();
    TFB* fb = nullptr;
    while (!fb && dot > 0) {
        dot = step.Path.lastIndexOf(u'.', dot - 1);
        fb = FindBlock(step.Path.left(std::max<qsizetype>(dot, 0)));
    }
    const QString field = step.Path.mid(dot + 1);
    if (!fb && dot < 0) fb = Project.Dev(1);
    const int n = fb ? fb->FieldNumberByName(field) : 0;
    for (int i = 0; fb && n == 0 && i < 3; ++i)
        if (const TFieldInfo& mask = TFB::StatusWordInfo(i); SameText(mask.Name, field))
            return {fb, &mask, fb->StatusWordAddr(i), mask.Storage};
    if (n == 0) throw EError(u"no such field: "_s + step.Path);
    return fb->Field(n);
}

void TScenarioRun::Expect(const TScenarioStep& step, bool holds, const QString& found) {
    ++(holds ? Result.Passed : Result.Failed);
    if (holds) return;
    const QString expected = step.Path.isEmpty() ? step.Text : Format(u"%s %s %s", step.Path, step.Word, step.Text);
    Tell(step.Line, Format(u"expected %s, found %s", expected, found));
}

namespace {

QString WrittenValue(const TTarget& t) {
    if (t.Storage == fdtStr) return Quoted(*static_cast<const QString*>(t.Value));
    if (t.Storage == fdtFloat) return QString::number(*static_cast<const float*>(t.Value), 'g', 7);
    return QString::number(IntegerValue(t.Value, t.Storage));
}

// A module's channel has no descriptor that would tell its number.
int NumberOfField(const TTarget& t) {
    if (t.Info) return t.Info->Number;
    int n = 255;
    while (n > 0 && t.FB->FieldAddr(n) != t.Value) --n;
    return n;
}

TTarget BlockField(TScenarioRun& run, const TScenarioStep& step) {
    const TTarget target = run.Field(step);
    if (!target.FB) throw EError(u"not a field of a block: "_s + step.Path);
    return target;
}

void WriteStep(TScenarioRun& run, const TScenarioStep& step) {
    const TTarget target = run.Field(step);
    if (target.FB)
        SetFieldFromText(*target.FB, NumberOfField(target), step.Text);
    else
        *static_cast<quint8*>(target.Value) = quint8(WholeNumber(step.Text, target.Storage));
}

// The block throws on the write or ignores it; either way the field keeps its value.
void RefusesStep(TScenarioRun& run, const TScenarioStep& step) {
    const TTarget target = BlockField(run, step);
    const QString before = WrittenValue(target);
    try {
        // Plant text has no form for "nan" and "inf", but a peer can send them.
        if (const float number = step.Text.toFloat(); target.Storage == fdtFloat && !std::isfinite(number))
            target.FB->SetFieldValue(NumberOfField(target), TFieldValue::Of(fdtFloat, double(number)));
        else
            WriteStep(run, step);
    } catch (const EZeroDivide&) {
    } catch (const ERangeError&) {
    }
    run.Expect(step, WrittenValue(target) == before, WrittenValue(target));
}

std::optional<double> WantedNumber(const QString& text) {
    if (text == u"True" || text == u"False") return text == u"True";
    bool ok = false;
    double number = text.toDouble(&ok);
    if (!ok) number = double(text.toLongLong(&ok, 0));
    return ok ? std::optional(number) : std::nullopt;
}

template <class Holds>
void CompareStep(TScenarioRun& run, const TScenarioStep& step) {
    const TTarget t = run.Field(step);
    const std::optional<double> wanted = WantedNumber(step.Text);
    if (!wanted || t.Storage == fdtStr) throw EError(u"not a number: "_s + step.Text);
    const double exact = t.Storage == fdtFloat ? double(float(*wanted)) : *wanted;
    run.Expect(step, Holds()(NumberValue(t.Value, t.Storage), exact), WrittenValue(t));
}

struct TNearlyEqual {
    bool operator()(double a, double b) const {
        return std::fabs(a - b) <= 1e-4 * std::max(std::fabs(a), std::fabs(b));
    }
};

// A text, the name of a value or a number.
void EqualsStep(TScenarioRun& run, const TScenarioStep& step) {
    const TTarget t = run.Field(step);
    if (t.Storage == fdtStr)
        run.Expect(step, WrittenValue(t) == step.Text, WrittenValue(t));
    else if (t.FB && !WantedNumber(step.Text))
        run.Expect(step, SameText(t.FB->ValueIdent(NumberOfField(t), TFieldValue::Read(t.Storage, t.Value)), step.Text),
                   WrittenValue(t));
    else
        CompareStep<std::equal_to<>>(run, step);
}

void ShowsStep(TScenarioRun& run, const TScenarioStep& step) {
    const TTarget t = BlockField(run, step);
    const QString found = Quoted(t.FB->FieldValueText(NumberOfField(t)));
    run.Expect(step, found == step.Text, found);
}

void LevelStep(TScenarioRun& run, const TScenarioStep& step) {
    const TTarget t = BlockField(run, step);
    const QString found = QString::number(t.FB->AlarmLevel(NumberOfField(t)));
    run.Expect(step, found == step.Text, found);
}

void EditableStep(TScenarioRun& run, const TScenarioStep& step) {
    const TTarget t = BlockField(run, step);
    const QString found = t.FB->CanOperatorSetField(NumberOfField(t)) ? u"True"_s : u"False"_s;
    run.Expect(step, found == step.Text, found);
}

// What has no tag can be named by no frame, trend or order, whatever the block holds.
void HasStep(TScenarioRun& run, const TScenarioStep& step) {
    if (step.Text != u"a tag" && step.Text != u"no tag") throw EError(u"\"a tag\" or \"no tag\", not "_s + step.Text);
    const TTarget t = BlockField(run, step);
    const std::shared_ptr<TProject> project(std::shared_ptr<void>(), &run.Project);  // the scenario owns it
    const QString name = run.Project.GetFullFBName(t.FB) + u'.' + t.FB->FieldName(NumberOfField(t));
    const QString found = TTagSession(project).Find(name) >= 0 ? u"a tag"_s : u"no tag"_s;
    run.Expect(step, found == step.Text, found);
}

void MessageStep(TScenarioRun& run, const TScenarioStep& step) {
    const QString wanted = Unquoted(step.Text);
    const auto it = std::ranges::find_if(run.Messages, [&](const QString& m) { return m.contains(wanted); });
    const bool told = it != run.Messages.end();
    if (told) run.Messages.erase(it);
    run.Expect(step, told, u"no such message"_s);
}

// The scenario's clock stands still until the worker has ended, however slow the machine is.
void CalculatesStep(TScenarioRun& run, const TScenarioStep& step) {
    const auto* complex = dynamic_cast<const TBasComplex*>(&run.Block(step));
    if (!complex) throw EError(u"not a basin complex: "_s + step.Path);
    complex->AwaitCalculation();
}

const TStepRow stepRows[] = {
    {u"=", tsBeforeCycle, WriteStep},
    {u"refuses", tsBeforeCycle, RefusesStep},
    {u"==", tsAfterCycle, EqualsStep},
    {u"~=", tsAfterCycle, CompareStep<TNearlyEqual>},
    {u"<", tsAfterCycle, CompareStep<std::less<>>},
    {u">", tsAfterCycle, CompareStep<std::greater<>>},
    {u"shows", tsAfterCycle, ShowsStep},
    {u"level", tsAfterCycle, LevelStep},
    {u"editable", tsAfterCycle, EditableStep},
    {u"has", tsAfterCycle, HasStep},
    {u"calculates", tsAfterCycle, CalculatesStep},
    {.Word = u"restart",
     .Time = tsAfterCycle,
     .Run = [](TScenarioRun& run, const TScenarioStep&) { run.Restarts = true; },
     .HasPath = false},
    {.Word = u"message", .Time = tsAfterCycle, .Run = MessageStep, .HasPath = false},
    {.Word = u"receives", .Time = tsBeforeCycle, .Run = ReceivesStep, .Prepare = TakeFarEnd},
    {.Word = u"takes", .Time = tsBeforeCycle, .Run = TakesStep, .Prepare = TakeFarEnd},
    {.Word = u"sent", .Time = tsAfterCycle, .Run = SentStep, .Prepare = TakeFarEnd},
};

}  // namespace

std::span<const TStepRow> ScenarioSteps() {
    return stepRows;
}
