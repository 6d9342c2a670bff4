#include "blocks/data/sql_writer.h"

#include <QRegularExpression>

#include "base/format.h"
#include "engine/naming.h"
#include "engine/project.h"

std::function<void(const TSQLWriter&)> SqlExecutor;

namespace {

const TValueNames sqlOperationNames{{u"Вставка"_s, u"Процедура"_s}, {}};
const TValueNames sqlTriggerNames{{u"По событию"_s, u"По времени"_s, u"По ТЭП интервалу"_s}, {}};

int CountColumnNames(const QString& list) {
    static const QRegularExpression columnName(uR"re("(?:[^"]|"")*"|[^,\s]+)re"_s);
    int count = 0;
    for (auto found = columnName.globalMatch(list); found.hasNext(); found.next()) ++count;
    return count;
}

}  // namespace

TTypeDesc TSQLWriter::Describe() {
    using T = TSQLWriter;
    return {{fkService, 9},
            fbNoFlags,
            {F<&T::SQLObjName>(u"SQLObjName"_s, u"Имя таблицы либо хранимой процедуры"_s, dtEditorSU),
             F<&T::SQLType>(u"SQLType"_s, u"Операция выполняемая SQL-командой"_s, dtEditorSU).Names(sqlOperationNames),
             F<&T::ExecCond>(u"ExecCond"_s, u"Условие исполнения SQL-команды"_s, dtEditorSU).Names(sqlTriggerNames),
             F<&T::TimerSet>(u"TimerSet"_s, u"Уставка таймера в секундах"_s, dtEditorSU),
             F<&T::TimeField>(u"TimeField"_s, u"Имя колонки с временем данных"_s, dtEditorSU),
             F<&T::DataFields>(u"DataFields"_s, u"Имена колонок данных (через запятую)"_s, dtEditorSU)},
            {R<&T::Event>(rkBool, u"Event"_s, u"Событие для выполнения SQL-команды"_s, acOptional),
             R<&T::Enable>(rkBool, u"Enable"_s, u"Признак разрешения выполнения"_s, acOptional)}};
}

void TSQLWriter::SetNRefs(int n) {
    Assert(n > 0 && n <= 255, Format(u"Количество ссылок %d недопустимо", n));
    Refs.resize(size_t(n));
}

const TRefInfo* TSQLWriter::RefInfo(int n) const {
    static const TRefInfo parameter{rkAny, {}, u"Значение параметра"_s, 0, 0, acOptional};
    return n > FixedRefs() && n <= RefCount() ? &parameter : TFB::RefInfo(n);
}

void TSQLWriter::InitRefs() {
    Ok = false;
    TFB::InitRefs();
}

void TSQLWriter::Serve() {
    if (!Ok) {
        if (RefCount() <= FixedRefs()) return;
        firedAt = GetHiResCounter();
        Ok = true;
    }
    if (!Enable.Or(true) || !IsDue()) return;
    if (SqlExecutor) SqlExecutor(*this);
    RestartSums();
}

bool TSQLWriter::IsDue() {
    switch (ExecCond) {
        case OnEvent: return Event && !std::exchange(lastEvent, *Event) && lastEvent;
        case OnTimer:
            if (TimerSet < 1 || HiResElapsedMs(firedAt) <= qint64(TimerSet) * 1000) return false;
            firedAt = GetHiResCounter();
            return true;
        case OnInterval: return ProjectState().TEPIntervalEnded;
    }
    return false;
}

// The parameters are looked up only now, so fields may move between two firings.
void TSQLWriter::RestartSums() {
    for (int n = FixedRefs() + 1; n <= RefCount(); ++n) {
        const TTarget parameter = RefTarget(n);
        if (!parameter.FB || !parameter.Info || parameter.Info->DataType != dtTEP) continue;
        int field = parameter.Info->Number;
        parameter.FB->NotifyFieldChange(field);
        TFB* vector = parameter.FB->ExtFieldVector(field, &field);
        (vector ? vector : parameter.FB)->ResetTEPField(field);
    }
}

QString TSQLWriter::CheckConfig() {
    QString text;
    const auto add = [&](QStringView finding, const auto&... values) {
        AddLine(text, Format(finding, DescribeFB(this), values...));
    };
    if (SQLObjName.isEmpty())
        add(u"В %s не задано имя %s.", SQLType == Procedure ? u"хранимой процедуры"_s : u"SQL-таблицы"_s);
    if (ExecCond == OnEvent && !RefTarget(RefNo<&TSQLWriter::Event>()).FB)
        add(u"В %s не задана ссылка Event, хотя условием выполнения является '%s'.", sqlTriggerNames.Text(OnEvent));
    if (SQLType != Insert) return text;
    if (TimeField.isEmpty()) add(u"В %s не задано имя колонки с временем данных.");
    if (DataFields.isEmpty())
        add(u"В %s не заданы имена колонок данных.");
    else if (RefCount() != FixedRefs() + CountColumnNames(DataFields))
        add(u"В %s количество имен колонок не соответствует количеству параметров.");
    return text;
}
