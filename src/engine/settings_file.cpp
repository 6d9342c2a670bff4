// The settings file beside a project: what outlives a restart of the node that serves the plant.
#include <optional>

#include <QDateTime>
#include <QFile>
#include <QFileInfo>

#include "base/crc32.h"
#include "base/datetime.h"
#include "base/disk_file.h"
#include "base/format.h"
#include "base/log.h"
#include "engine/image.h"
#include "engine/project.h"

namespace {

constexpr qint64 freshSeconds = 180;
constexpr quint32 namesMagic = 0x5158534E;

class ERefused : public EError {
public:
    explicit ERefused(const QString& message, bool backupMayDo = false) : EError(message), BackupMayDo(backupMayDo) {}
    const bool BackupMayDo;
};

// Controller i is bit number 2^i of a 256-bit set, so only the first seven can be named.
struct TControllerSet {
    std::array<quint8, 32> Bytes{};
    static bool CanHold(int i) { return i <= 7; }
    void Add(int i) { Bytes[size_t((1 << i) / 8)] |= quint8(1 << ((1 << i) % 8)); }
    bool Has(int i) const { return CanHold(i) && Bytes[size_t((1 << i) / 8)] >> ((1 << i) % 8) & 1; }
};

// In seconds; nothing when the clock has been put back since. Stamps repeat or skip a day at two ends of a year.
std::optional<qint64> AgeOf(quint32 stamp) {
    constexpr qint64 day = 86400, round = qint64(1) << 31;
    const qint64 now = QDateTime::currentSecsSinceEpoch();
    const qint64 ahead = (UtcSecondsStamp(now) - stamp) & 0x7FFFFFFF, near = ahead < round / 2 ? ahead : ahead - round;
    for (const qint64 age : {near - day, near, near + day})
        if (age >= 0 && UtcSecondsStamp(now - age) == stamp) return age;
    return {};
}

// Behind the values: what they are, its length, the magic and the checksum of all before.
constexpr qsizetype tailSize = 3 * sizeof(quint32);

std::optional<TByteReader> TakeNames(QByteArrayView& settings) {
    if (settings.size() < tailSize) return {};
    TByteReader tail(settings.last(tailSize));
    const qsizetype size = tail.U32();
    if (tail.U32() != namesMagic) return {};
    if (tail.U32() != CalcCRC32(settings.chopped(sizeof(quint32))) || size > settings.size() - tailSize)
        throw ERefused(u"Файл сеттингов повреждён"_s, true);
    settings.chop(tailSize);
    const QByteArrayView names = settings.last(size);
    settings.chop(size);
    return TByteReader(names);
}

struct THead {
    std::vector<int> Controllers;
    std::vector<quint32> Layouts;
    std::vector<std::optional<qint32>> Codes;  // of compatibility with the project of the lower level
};

THead ReadHead(TProject& project, TByteReader& file) {
    if (file.Left() < 4 || file.U32() != SettingsMagic)
        throw ERefused(u"Неверный формат файла сеттингов "_s + project.GetSettingsFileName(), true);
    const bool stamped = file.U8() & 1;
    const std::optional<qint64> age = stamped ? AgeOf(file.U32()) : 0;
    if (stamped && age) project.LastServed = CachedNow() - double(*age) / 86400;
    project.StoodLong = !age || *age > freshSeconds;
    if (project.SettingsMode != 2 && project.StoodLong)
        throw ERefused(Format(u"Файл сеттингов проекта %s устарел или из будущего", project.GetName()));
    const int count = file.U8();
    TControllerSet set;
    std::memcpy(set.Bytes.data(), file.Take(32).data(), 32);
    file.Get<double>();
    THead head;
    for (int i = 1; i <= count; ++i) {
        if (!set.Has(i)) continue;
        head.Controllers.push_back(i);
        head.Layouts.push_back(file.U32());
        head.Codes.push_back(stamped ? std::optional(file.I32()) : std::nullopt);
    }
    return head;
}

// A file without names holds nothing but the values. They go by their places, so they fit only the very project whose
// they are.
TKeptValues ReadByPlaces(TProject& project, const THead& head, TByteReader file) {
    QStringList changed;
    for (size_t i = 0; i < head.Controllers.size(); ++i) {
        const TDevice* dev = project.Dev(head.Controllers[i]);
        if (!dev || head.Layouts[i] != dev->CalcLayoutHash())
            throw ERefused(u"Поля ФБ несоответствуют файлу сеттингов, вероятно из-за изменений в программах ФБ"_s);
        if (head.Codes[i].value_or(dev->QxcCrc32) != dev->QxcCrc32) changed << dev->Name();
    }
    if (!changed.isEmpty())
        throw ERefused(u"Настройки контроллеров "_s + changed.join(u", "_s) +
                       u" изменились, поэтому уставки не могут быть прочитаны"_s);
    TKeptValues kept = TKeptValues::Of(project);
    std::erase_if(kept.Blocks, [&](const TKeptBlock& block) {
        return !std::ranges::count(head.Controllers, project.FBByGlobalId(block.Block.Id)->DevNo());
    });
    kept.TakeValues(file);
    return kept;
}

TKeptValues ReadSettings(TProject& project, QByteArrayView settings) {
    const std::optional<TByteReader> names = TakeNames(settings);
    TByteReader file(settings);
    const THead head = ReadHead(project, file);
    return names ? TKeptValues::Read(*names, file) : ReadByPlaces(project, head, file);
}

QString PutAside(const QString& name) {
    const QString aside = NameAside(name);
    return QFile::rename(name, aside) ? aside : name;
}

}  // namespace

QByteArray WriteSettingsImage(TProject& project, bool named) {
    const quint32 stamp = project.SettingsStamp = UtcSecondsStamp();
    TControllerSet set;
    std::vector<TDevice*> included;
    for (int i = 1; i <= project.ControllerCount(); ++i)
        if (project.Dev(i)->KeepsSettings()) {
            set.Add(i);
            included.push_back(project.Dev(i));
        }
    if (included.empty()) return {};

    TByteWriter file;
    file.U32(SettingsMagic);
    file.U8(1);
    file.U32(stamp);
    const qsizetype layoutStart = file.Pos();
    file.U8(quint8(project.ControllerCount()));
    file.Bytes({set.Bytes.data(), 32});
    file.Put<double>(project.StartTime);
    for (const TDevice* dev : included) {
        file.U32(dev->CalcLayoutHash());  // fields may have come or gone since the project was loaded
        file.I32(dev->QxcCrc32);
    }
    const QByteArray layout = file.Data().sliced(layoutStart);
    for (TDevice* dev : included) dev->SaveSettings(file, stamp);
    if (!named) return file.Release();

    const qsizetype namesStart = file.Pos();
    project.Kept.WriteNames(file, project, layout);
    file.U32(quint32(file.Pos() - namesStart));
    file.U32(namesMagic);
    file.U32(CalcCRC32(file.Data()));
    return file.Release();
}

bool TProject::KeepsSettings() const {
    return NodeRunsPlant() && SameText(QFileInfo(FileName).suffix(), u"QXP");
}

void TProject::SaveSettings() {
    const QByteArray image = KeepsSettings() ? WriteSettingsImage(*this, false) : QByteArray();
    if (!image.isEmpty()) WriteDiskFile(GetSettingsFileName(), image);
}

bool TProject::TakeSettings(QByteArrayView settings) {
    return ReadSettings(*this, settings).GiveTo(*this);
}

void TProject::LoadSettings() {
    LastServed = 0;
    StoodLong = IsNewBuild = false;
    Orders.Clear();
    if (!NodeRunsPlant()) return;
    Kept = TKeptValues::Of(*this);
    Kept.Files = {FileMark};
    if (!KeepsSettings() || SettingsMode == 1) return;
    SettingsStamp = UtcSecondsStamp();
    QStringList refused;
    QString why;
    const QString name = GetSettingsFileName(), backup = name.chopped(4) + u".BAK"_s;
    for (const QString& file : {name, backup}) {
        if (!QFile::exists(name) || !QFile::exists(file)) break;
        try {
            const bool allPlaced = TakeSettings(ReadDiskFile(file));
            if (!allPlaced && !IsTrial && QFile::copy(file, NameAside(file)))
                LogMessage(Format(u"Все прежние уставки остаются в файле %s", NameAside(file)), llWarning);
            if (file == name || IsTrial) return;
            LogMessage(Format(u"Уставки прочитаны из резервной копии; поврежденный файл: %s", PutAside(name)),
                       llWarning);
            QFile::rename(backup, name);
            return;
        } catch (const EError& e) {
            const auto* refusal = dynamic_cast<const ERefused*>(&e);
            if (why.isEmpty()) why = refusal ? e.Message : u"Ошибка при загрузке настроек"_s;
            refused << file;
            if (refusal && !refusal->BackupMayDo) break;
        }
    }
    if (refused.isEmpty()) return;
    ShowMessageUnmuted(why);
    if (!IsTrial)
        for (QString& file : refused) file = PutAside(file);
    LogMessage(Format(u"Уставки не прочитаны, действуют значения проекта; прежний файл: %s", refused.join(u", "_s)),
               llWarning);
}
