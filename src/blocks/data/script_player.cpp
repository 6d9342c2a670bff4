#include "blocks/data/script_player.h"

#include "base/log.h"
#include "engine/naming.h"
#include "engine/project.h"

namespace {

const TValueNames delimiterNames{
    {CsvKindName(ckSystem), CsvKindName(ckTab), CsvKindName(ckSemicolon), CsvKindName(ckComma)}, {}};

QChar ScriptSeparator(TCsvKind kind) {
    return CsvLocale(kind, TLocale::System()).List;
}

}  // namespace

TTypeDesc TFBSimulator::Describe() {
    return {{fkService, 29},
            fbNoFlags,
            {F<&TFBSimulator::FileName>(u"FileName"_s, u"Имя CSV-файла"_s, dtEditor),
             F<&TFBSimulator::Delimeter>(u"Delimeter"_s, u"Разделитель"_s, dtEditor).Names(delimiterNames)}};
}

QString TFBSimulator::Signed(const QString& message) const {
    return Format(u"%s - %s", Project()->GetFullFBName(this), message);
}

void TFBSimulator::Tell(const QString& message) const {
    ShowEngineMessage(Signed(message));
}

void TFBSimulator::Serve() {
    if (!Ok) Begin();
    if (!replayTimer.Running() || replayTimer.Elapsed() < script->Row().Time) return;
    Tell(Format(u"выполняем строку %d файла %s", script->LineNo(), FileName));
    script->ApplyRow();
    if (script->Row().Stop) StopProject();
    NextRow();
}

void TFBSimulator::Begin() {
    Ok = true;
    replayTimer.Reset();
    script.emplace(
        *this, [this](const QString& message) { Tell(message); }, false);
    if (!script->Load(FileName, ScriptSeparator(Delimeter))) return;
    replayTimer.Start();
    NextRow();
}

void TFBSimulator::NextRow() {
    if (!script->NextRow()) {
        replayTimer.Reset();
        return Tell(Format(u"файл имитации (%s) выполнен до конца", FileName));
    }
    if (const std::optional<float> factor = script->Row().TimeScale) {
        // The clock jumps when it returns to real time; the script goes on from where it is.
        const quint32 elapsed = replayTimer.Elapsed();
        SetTimeScale(*factor);
        replayTimer.StartAt(qint32(elapsed));
    }
}

void TFBSimulator::StopProject() {
    if (!ProjectState().OnStopServe)
        return Tell(u"Останов не выполнен потому, что программистом не назначена QXBPUtil.OnStopServe"_s);
    ProjectState().OnStopServe();
    ShowEngineMessage(u"Выполнение проекта остановлено по команде из "_s + Project()->GetFullFBName(this));
}

QString TFBSimulator::CheckConfig() {
    if (NodeRunsPlant()) return Format(u"Проверка %s не может быть выполнена при запущеннм проекте", DescribeFB(this));
    QString findings;
    const auto note = [&](const QString& message) { AddLine(findings, Signed(message)); };
    try {
        TCsvScript trial(*this, note, true);
        if (!trial.Load(FileName, ScriptSeparator(Delimeter))) return findings;
        const TCsvKind found = CsvDetectSeparator(true, trial.Header(), TLocale::System());
        if (ScriptSeparator(found) != ScriptSeparator(Delimeter))
            note(Format(u"Установлен разделитель %s, а анализ показал, что разделитель %s.",
                        delimiterNames.Text(Delimeter), delimiterNames.Text(found)));
        while (trial.NextRow()) trial.ApplyRow();
    } catch (const EError& e) {
        note(e.Message);
    }
    return findings;
}
