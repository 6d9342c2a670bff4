// The settings files beside a project: what operators have set, kept over a restart of the node that serves the plant.
#include <optional>

#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QStringList>

#include "base/crc32.h"
#include "base/datetime.h"
#include "base/disk_file.h"
#include "base/format.h"
#include "base/log.h"
#include "base/scoped.h"
#include "engine/image.h"
#include "engine/project.h"
#include "engine/project_loader.h"

namespace {

constexpr qint64 freshSeconds = 180;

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

constexpr quint32 ordersMagic = 0x51584B4F;

// What stands behind the controllers' blocks: the orders with their length and the magic, then the mark.
TByteReader OrdersIn(QByteArrayView settings) {
    constexpr qsizetype tail = 3 * sizeof(quint32);
    if (settings.size() > tail) {
        TByteReader end(settings.last(tail));
        const qsizetype size = end.U32();
        if (end.U32() == ordersMagic && size <= settings.size() - tail)
            return TByteReader(settings.chopped(tail).last(size));
    }
    return TByteReader({});
}

void TellLeftOut(const QStringList& names) {
    if (names.isEmpty()) return;
    LogMessage(
        Format(u"Сервер стоял дольше трех минут. Само ничего не запускается, поэтому действуют значения проекта: %s",
               names.join(u", "_s)),
        llWarning);
}

// After a long stop "leftOut" gets the names of what is not taken over; without it all is.
void ReadSettings(TProject& project, QByteArrayView bytes, QStringList* leftOut = nullptr) {
    TByteReader file(bytes);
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

    std::vector<TDevice*> included;
    QStringList changed;
    for (int i = 1; i <= count; ++i) {
        if (!set.Has(i)) continue;
        TDevice* dev = project.Dev(i);
        const quint32 layout = file.U32();
        if (!dev || layout != dev->CalcLayoutHash())
            throw ERefused(u"Поля ФБ несоответствуют файлу сеттингов, вероятно из-за изменений в программах ФБ"_s);
        if (stamped && file.I32() != dev->QxcCrc32) changed << dev->Name();
        included.push_back(dev);
    }
    if (!changed.isEmpty())
        throw ERefused(u"Настройки контроллеров "_s + changed.join(u", "_s) +
                       u" изменились, поэтому уставки не могут быть прочитаны"_s);

    // A file that ends too early must not leave half of its values behind.
    TByteWriter before;
    for (TDevice* dev : included) dev->SaveSettings(before, 0);
    try {
        for (TDevice* dev : included)
            if (!dev->LoadSettings(file)) throw EError(u"Неверный блок контроллера "_s + dev->Name());
        if (const TByteReader orders = OrdersIn(bytes); orders.Size() > 0)
            file.Skip(orders.Size() + 2 * sizeof(quint32));
        if (file.Left() == sizeof(quint32)) file.U32();  // the mark of their project
        Assert(file.AtEnd(), u"Лишние данные в файле сеттингов"_s);
    } catch (const EError&) {
        TByteReader back(before.Data());
        for (TDevice* dev : included) dev->LoadSettings(back);
        throw;
    }
    if (!project.StoodLong || !leftOut) return;
    TByteReader own(before.Data());
    for (TDevice* dev : included) dev->LeaveOutOrders(own, *leftOut);
}

// The project whose fields the settings have. When its file was written and theirs was not, it is the backup.
std::shared_ptr<TProject> ProjectOfSettings(const QString& imageName, QByteArrayView settings) {
    for (const QString& name : {imageName, imageName.chopped(4) + u".BAK"_s}) {
        if (!QFile::exists(name)) continue;
        const QByteArray image = ReadWholeFile(name);
        if (settings.endsWith(SettingsMark(image))) return LoadProjectFromMemory(image);
    }
    return {};
}

// Names, access and kinds: two fields of a kind that have changed places leave the layout as it was.
bool SameFields(TProject& a, TProject& b) {
    if (!CompareProjects(a, b).isEmpty()) return false;
    for (int n = 1; a.Dev(n); ++n)
        if (a.Dev(n)->CalcLayoutHash() != b.Dev(n)->CalcLayoutHash()) return false;
    return true;
}

// When another project was served last, it hands its settings on by the names of the blocks and fields.
bool TakeOverSettings(TProject& project, QByteArrayView settings, QStringList& leftOut) {
    try {
        const TQuietLog quiet(llFatal);  // what fails in the copy's blocks was told when it ran
        const auto before = ProjectOfSettings(project.GetServedImageName(), settings);
        if (!before || SameFields(*before, project)) return false;
        const TScoped role(before->NodeRole, project.NodeRole);
        before->FileName = project.FileName;
        before->SettingsMode = project.SettingsMode;
        ReadSettings(*before, settings);
        for (int n = 1; project.Dev(n); ++n)
            project.Dev(n)->CopySettings(*before, before->StoodLong ? &leftOut : nullptr);
        project.LastServed = before->LastServed;
        project.StoodLong = before->StoodLong;
        return true;
    } catch (const EError&) {
        return false;
    }
}

// Under a name with the file's own time, which it keeps for whoever misses the values.
QString PutAside(const QString& name) {
    const QString aside = name + QFileInfo(name).lastModified().toString(u"'.'yyyyMMdd-hhmmss-zzz"_s);
    return QFile::rename(name, aside) ? aside : name;
}

}  // namespace

QByteArray WriteSettingsImage(TProject& project) {
    if (!project.NodeRunsPlant() || !SameText(QFileInfo(project.FileName).suffix(), u"QXP")) return {};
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
    file.U8(quint8(project.ControllerCount()));
    file.Bytes({set.Bytes.data(), 32});
    file.Put<double>(project.StartTime);
    for (const TDevice* dev : included) {
        file.U32(dev->CalcLayoutHash());  // fields may have come or gone since the project was loaded
        file.I32(dev->QxcCrc32);
    }
    for (TDevice* dev : included) dev->SaveSettings(file, stamp);
    return file.Release();
}

QByteArray OrdersBlock(const TProject& project) {
    TByteWriter block;
    block.Bytes(project.Orders.Write(project));
    if (const qsizetype size = block.Pos(); size > 0) {
        block.U32(quint32(size));
        block.U32(ordersMagic);
    }
    return block.Release();
}

QByteArray SettingsMark(QByteArrayView image) {
    TByteWriter mark;
    mark.U32(CalcCRC32(image));
    return mark.Release();
}

bool SameSettingsLayout(QByteArrayView a, QByteArrayView b) {
    constexpr qsizetype setAt = 10, hashesAt = 50;
    if (a.size() != b.size() || a.size() < hashesAt) return false;
    TControllerSet set;
    std::memcpy(set.Bytes.data(), a.data() + setAt, 32);
    qsizetype hashes = 0;
    for (int i = 1; i <= MaxControllers; ++i) hashes += set.Has(i) ? 8 : 0;
    return a.sliced(setAt, 32) == b.sliced(setAt, 32) && a.sliced(hashesAt, hashes) == b.sliced(hashesAt, hashes);
}

void TProject::SaveSettings() {
    if (const QByteArray image = WriteSettingsImage(*this); !image.isEmpty())
        WriteDiskFile(GetSettingsFileName(), image);
}

void TProject::LoadSettings() {
    LastServed = 0;
    StoodLong = false;
    Orders.Clear();
    if (!NodeRunsPlant() || SettingsMode == 1 || !SameText(QFileInfo(FileName).suffix(), u"QXP")) return;
    SettingsStamp = UtcSecondsStamp();
    QStringList refused;
    QString why;
    const QString name = GetSettingsFileName(), backup = name.chopped(4) + u".BAK"_s;
    for (const QString& file : {name, backup}) {
        if (!QFile::exists(name) || !QFile::exists(file)) break;
        try {
            const QByteArray settings = ReadDiskFile(file);
            QStringList leftOut;
            if (TakeOverSettings(*this, settings, leftOut))
                LogMessage(u"Проект изменился, уставки перенесены по именам ФБ и полей"_s);
            else
                ReadSettings(*this, settings, &leftOut);
            Orders.Read(*this, OrdersIn(settings), leftOut);
            TellLeftOut(leftOut);
            if (file == name) return;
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
    for (QString& file : refused) file = PutAside(file);
    LogMessage(Format(u"Уставки не прочитаны, действуют значения проекта; прежний файл: %s", refused.join(u", "_s)),
               llWarning);
}
