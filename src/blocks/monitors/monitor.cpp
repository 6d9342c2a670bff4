#include "blocks/monitors/monitor.h"

#include <cerrno>

#include <QDir>

#include "base/folders.h"
#include "base/log.h"
#include "base/pattern.h"
#include "engine/image.h"
#include "engine/level.h"
#include "engine/project.h"

namespace {

constexpr int watchNameLength = 30, shownStringLength = 10, lowerLevelNameLimit = 80;

// Beside the project, as all that the server writes.
QString ExpandedLogName(const TFBMon& monitor) {
    const QString& project = monitor.Project()->FileName;
    return ResolvePath(monitor.LogFileName,
                       project.isEmpty() ? QDir::currentPath() : QFileInfo(project).absolutePath());
}

}  // namespace

TFieldValue TMonWatch::Read() const {
    const void* at = FB->FieldAddr(Field);
    Assert(at && FB->FieldStorageKind(Field) == Last.Kind, u"Поле исчезло или сменило тип"_s);
    return TFieldValue::Read(Last.Kind, at);
}

TTypeDesc TFBMon::Describe() {
    return {{fkMonitor, 0},
            fbNoFlags,
            {F<&TFBMon::Period>(u"Period"_s, u"Минимальное время между показами"_s, dtTuning),
             F<&TFBMon::ShowTime>(u"ShowTime"_s, u"Показывать время"_s, dtTuning),
             F<&TFBMon::LogFileName>(u"LogFileName"_s, u"Имя файла лога (пусто - без лога)"_s, dtEditor),
             F<&TFBMon::ExecBetweenScans>(u"ExecBetweenScans"_s, u"Выполнять между сканами"_s, dtEditor)}};
}

void TFBMon::Done() {
    SetNRefs(0);
    if (log) CheckIO(u"Close", std::fclose(std::exchange(log, nullptr)) == 0);
    TFB::Done();
}

// ── The watched list ────────────────────────────────────────────────────────────────────────────────────────────────

void TFBMon::SetNRefs(int n) {
    Assert(n >= 0 && n <= MaxWatches, u"Слишком много ссылок"_s);
    Refs.resize(size_t(n));
    watches.assign(size_t(n), {});
}

const TRefInfo* TFBMon::RefInfo(int n) const {
    static const TRefInfo anyField{rkAny, {}, u"Любое поле"_s};
    return n >= 1 && n <= RefCount() ? &anyField : nullptr;
}

void TFBMon::InitRefs() {
    Assert(Device());
    for (size_t i = 0; i < watches.size(); ++i) {
        TMonWatch& watch = watches[i];
        const TTarget target = Device()->Resolve(Refs[i]);
        if (!target.Value || target.Storage == fdtUnknown) {
            Refs[i] = {};
            watch = {};
            continue;
        }
        const int field = Refs[i].Field;
        const bool same = watch.FB == target.FB && watch.Field == field && watch.Last.Kind == target.Storage;
        watch = {target.FB, field, target.FB->FieldDataType(field),
                 Device()->RefBytesToText(Refs[i]).left(watchNameLength),
                 same ? watch.Last : TFieldValue{target.Storage}};
    }
}

// The lower level knows no names, so it gets those of the watched fields here, in its own code page.
void TFBMon::LoadExtra(TByteReader& block, quint32 flags) {
    if (block.AtEnd()) return;
    for (TMonWatch& watch : watches) {
        const QByteArrayView name = block.ShortBytes();
        watch.Name = (flags & sfNames ? From1251(name) : FromOem(name)).left(watchNameLength);
    }
}

void TFBMon::SaveExtra(TByteWriter& block, quint32 flags) {
    if (flags & sfDesignData) return;
    for (const TMonWatch& watch : watches) {
        const QByteArray name = flags & sfNames ? To1251(watch.Name) : ToOem(watch.Name);
        block.U8(quint8(name.size()));
        block.Bytes(name);
    }
}

// ── The cycle ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBMon::Start() {
    FirstRunDone = false;
    for (TMonWatch& watch : watches) watch.Last = {watch.Last.Kind};
    Ok = true;
    TimeBase.Reset();
}

void TFBMon::PresServe() {
    if (ExecBetweenScans)
        DoServe();
    else
        TFB::PresServe();
}

void TFBMon::Serve() {
    if (!ExecBetweenScans) DoServe();
}

void TFBMon::FirstRun() {
    if (ShowAllAtStart) ShowAllNow = true;
    // The log is the server's, and a trial beside it would empty it.
    if (!LogFileName.isEmpty() && !log && NodeRole() != nrClient && !Project()->IsTrial) {
        log = std::fopen(QFile::encodeName(ExpandedLogName(*this)).constData(), "we");
        CheckIO(u"Rewrite", log);
    }
    TimeBase.Start();
    periodTimer.Start();
}

void TFBMon::DoServe() {
    if (!FirstRunDone) FirstRun();
    if (FirstRunDone && Period != 0 && qint64(periodTimer.Elapsed()) <= Period && !ShowAllNow) return;
    timeLineDue = true;
    for (int i = 1; i <= int(watches.size()); ++i)
        if (Watch(i).FB) Compare(i);
    if (log) CheckIO(u"Flush", std::fflush(log) == 0);
    periodTimer.Start();
    ShowAllNow = false;
    FirstRunDone = true;
}

// A first run that need not show everything only takes note of the values.
void TFBMon::Compare(int i) {
    TMonWatch& watch = watches[size_t(i - 1)];
    try {
        TFieldValue now = watch.Read();
        if (ShowAllNow || (FirstRunDone && now != watch.Last)) ShowValue(i);
        watch.Last = std::move(now);
    } catch (const EError&) {
        const QString reference = Device()->RefToText(std::exchange(Refs[size_t(i - 1)], {}));
        watch = {};
        FBExceptionReport(Format(u"TFBMon.DoServe (Ref[%d]=%s). Показ изменения значения отключен", i, reference),
                          this);
    }
}

// ── Output ──────────────────────────────────────────────────────────────────────────────────────────────────────────

QString TFBMon::WatchText(const TMonWatch& watch) const {
    if (NodeRole() == nrClient && !watch.FB->KnowsField(watch.Field)) return UnknownValue;
    const TFieldValue value = watch.FB->FieldValue(watch.Field);
    if (const QString named = watch.FB->ValueNameHooked(watch.Field, value); !named.isEmpty()) return named;
    switch (value.Kind) {
        case fdtBool: return value.Raw ? u"TRUE"_s : u"FALSE"_s;
        case fdtFloat: return FormatFloat(u"0.00", value.Number());
        case fdtStr: return value.Text.left(shownStringLength);
        default: return watch.FB->FieldValueText(watch.Field);
    }
}

void TFBMon::ShowValue(int i) {
    const QString value = WatchText(Watch(i));
    if (ShowTime && std::exchange(timeLineDue, false)) {
        QString seconds = QString::number(TimeBase.Elapsed()).rightJustified(3, u'0');
        WriteLine(0, u"Time="_s, seconds.insert(seconds.size() - 2, u'.'));
    }
    WriteLine(i, Watch(i).Name + u'=', value);
}

void TFBMon::WriteLine(int i, const QString& name, const QString& value) {
    if (log) {
        const QByteArray line = To1251(name) + To1251(value) + "\r\n";
        CheckIO(u"Writeln", std::fwrite(line.constData(), size_t(line.size()), 1, log) == 1);
    }
    OutputLine(i, name, value);
}

void TFBMon::OutputLine(int, const QString& name, const QString& value) {
    ShowEngineMessage(name + value);
}

// A log that has failed is given up, so a full disk is told once.
void TFBMon::CheckIO(QStringView operation, bool succeeded) {
    if (succeeded) return;
    const int error = errno;
    if (log) std::fclose(std::exchange(log, nullptr));
    ShowEngineMessage(Format(u"В мониторе %s при открытии (%s) файла %s произошла ошибка %d  -  %s",
                             Project()->GetFullFBName(this), operation, ExpandedLogName(*this), error,
                             qt_error_string(error)));
}

// ── For the engineer ────────────────────────────────────────────────────────────────────────────────────────────────

// The controller may keep another value for the lower level; it swaps that into the live block, never into a copy.
QString TFBMon::LowerLevelLogName() const {
    const auto* live = dynamic_cast<const TFBMon*>(Project()->FBByGlobalId(GlobalId()));
    if (!live) return LogFileName;
    Device()->SwapSavedValues();
    const QString swapped = live->LogFileName;
    Device()->SwapSavedValues();
    return swapped != live->LogFileName ? swapped : LogFileName;
}

QString TFBMon::CheckConfig() {
    QString text, lowerName;
    if (!FBOnlyOnUpperLevel(this)) {
        const QString name = Device()->FBName(this);
        lowerName = LowerLevelLogName();
        if (!ProjectState().OnlineMode && lowerName.size() >= lowerLevelNameLimit)
            AddLine(text, Format(u"В %s длина поля LogFileName для НУ должна быть меньше %d, а не %d символов.", name,
                                 lowerLevelNameLimit, lowerName.size()));
        for (int n = 1; n <= RefCount(); ++n)
            if (RefTarget(n).Storage == fdtStr)
                AddLine(text, Format(u"В %s есть ссылка на строкое поле %s. Мониторы на НУ НЕ МОГУТ показывать строки.",
                                     name, Device()->RefToText(RefAt(n))));
    }
    return LogFileName.isEmpty() && lowerName.isEmpty() ? text : JoinLines(text, CheckLogClashes(lowerName));
}

QString TFBMon::CheckLogClashes(const QString& lowerName) {
    QString text;
    Project()->ForEachFB([&](const TFB& fb) {
        const auto* other = fb.Kind == fkMonitor ? dynamic_cast<const TFBMon*>(&fb) : nullptr;
        if (!other || other->GlobalId() == GlobalId()) return;
        const QString name = Device()->FBName(this), otherName = other->Device()->FBName(other);
        if (!HasFlag(fbLowerOnly) && !other->HasFlag(fbLowerOnly) && !LogFileName.isEmpty() &&
            SameText(ExpandedLogName(*this), ExpandedLogName(*other)))
            AddLine(text, Format(u"В %s на CУ поле LogFileName (%s) совпадает с %s.", name, LogFileName, otherName));
        else if (!lowerName.isEmpty() && other->Device() == Device() && !FBOnlyOnUpperLevel(other) &&
                 SameText(lowerName, other->LowerLevelLogName()))
            AddLine(text, Format(u"В %s на НУ поле LogFileName (%s) совпадает с %s.", name, lowerName, otherName));
    });
    return text;
}
