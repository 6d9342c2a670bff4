#include "archive/hour_file.h"

#include <algorithm>

#include <QDir>
#include <QFile>

#include "base/crc32.h"
#include "base/format.h"
#include "base/log.h"
#include "base/text.h"

namespace {

constexpr const char16_t* monthFolders[] = {u"01-Jan", u"02-Feb", u"03-Mar", u"04-Apr", u"05-May", u"06-Jun",
                                            u"07-Jul", u"08-Aug", u"09-Sep", u"10-Oct", u"11-Nov", u"12-Dec"};

void MakeFolder(const QString& path) {
    if (!QDir().mkpath(path)) throw EInOutError(u"Не удалось создать папку "_s + path);
}

QString YearFolder(const QString& root, TDateTime time) {
    return QDir(root).filePath(Format(u"Archive/%d/", SplitDateTime(time).Year));
}

}  // namespace

void MakeArcFolders(const QString& root, TDateTime time) {
    MakeFolder(QDir(root).filePath(u"Archive/TempView"_s));
    for (const char16_t* month : monthFolders) MakeFolder(YearFolder(root, time) + QString::fromUtf16(month));
}

QString GetArcPath(const QString& root, bool create, TDateTime time) {
    try {
        if (create) MakeArcFolders(root, time);
    } catch (const EError& e) {
        LogMessage(Format(u"ArcUtils - GetArcPath - %s"_s, e.Message), llError);
        return {};
    }
    return YearFolder(root, time) + QString::fromUtf16(monthFolders[SplitDateTime(time).Month - 1]) + u'/';
}

QString HourFileName(const QString& root, TDateTime time) {
    return GetArcPath(root, false, time) + GetArcName(time);
}

QString GetArcName(TDateTime time) {
    const TCivilTime t = SplitDateTime(time);
    return Format(u"%4.4d-%2.2d-%2.2d.%2.2d.HAR"_s, t.Year, t.Month, t.Day, t.Hour);
}

TDateTime HourStart(TDateTime time) {
    const TCivilTime t = SplitDateTime(time);
    return JoinDateTime({t.Year, t.Month, t.Day, t.Hour, 0, 0, 0});
}

TDateTime HourEnd(TDateTime time) {
    const TCivilTime t = SplitDateTime(time);
    return JoinDateTime({t.Year, t.Month, t.Day}) + (t.Hour + 1) / 24.0;
}

THourHeader THourHeader::Read(QByteArrayView bytes) {
    TByteReader r(bytes.first(std::min<qsizetype>(bytes.size(), HourHeaderSize)));
    r.Skip(8);
    THourHeader h;
    h.Crc = r.U32();
    h.FirstTime = r.Get<double>();
    h.LastTime = r.Get<double>();
    h.InitLength = r.I32();
    r.Skip(HourHeaderSize - r.Pos());
    return h;
}

QByteArray THourHeader::Write() const {
    TByteWriter w;
    w.Bytes(QByteArray(8, '\0'));
    w.U32(Crc);
    w.Put<double>(FirstTime);
    w.Put<double>(LastTime);
    w.I32(InitLength);
    return w.Release().leftJustified(HourHeaderSize, '\0');
}

TInitSection TInitSection::Read(QByteArrayView bytes) {
    constexpr int headSize = 13;
    Assert(bytes.size() >= headSize, u"В часовом архиве отсутствует заголовок секции инициализации."_s);
    TByteReader r(bytes);
    r.Skip(1);
    Assert(r.U32() == ArchiveVersion, u"Устаревшая версия часового архива."_s);
    const qint32 project = r.I32(), slice = r.I32();
    Assert(project > 0, u"В часовом архиве отсутствует проект."_s);
    TInitSection section;
    section.Project = r.Take(project);
    section.Slice = r.Take(std::clamp<qsizetype>(slice, 0, r.Left()));
    return section;
}

QByteArray TInitSection::Write() const {
    TByteWriter w;
    w.U8(0);
    w.U32(ArchiveVersion);
    w.I32(qint32(Project.size()));
    w.I32(qint32(Slice.size()));
    w.Bytes(Project);
    w.Bytes(Slice);
    return w.Release();
}

std::optional<THourFile> THourFile::Load(const QString& fileName) {
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly)) return {};
    THourFile hour;
    hour.bytes = file.readAll();
    if (hour.bytes.size() < HourHeaderSize) return {};
    hour.Header = THourHeader::Read(hour.bytes);
    const QByteArrayView body = hour.Body();
    if (hour.Header.Crc != CalcCRC32(body) || hour.Header.InitLength < 0 || hour.Header.InitLength > body.size())
        return {};
    return hour;
}
