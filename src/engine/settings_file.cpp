// The settings file beside a project: what operators have set, kept over a restart of the node that serves the plant.
#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QStringList>

#include "base/disk_file.h"
#include "base/format.h"
#include "base/log.h"
#include "engine/image.h"
#include "engine/project.h"

namespace {

constexpr int freshSeconds = 180;

// Controller i is bit number 2^i of a 256-bit set, so only the first seven can be named.
struct TControllerSet {
    std::array<quint8, 32> Bytes{};
    static bool CanHold(int i) { return i <= 7; }
    void Add(int i) { Bytes[size_t((1 << i) / 8)] |= quint8(1 << ((1 << i) % 8)); }
    bool Has(int i) const { return CanHold(i) && Bytes[size_t((1 << i) / 8)] >> ((1 << i) % 8) & 1; }
};

// Stamps repeat or skip a day at two ends of a year, so their difference is no age: each recent second is asked.
bool IsFresh(quint32 stamp) {
    const qint64 now = QDateTime::currentSecsSinceEpoch();
    for (int age = 0; age <= freshSeconds; ++age)
        if (UtcSecondsStamp(now - age) == stamp) return true;
    return false;
}

void ReadSettings(TProject& project, TByteReader& file) {
    if (file.Left() < 4 || file.U32() != SettingsMagic) {
        ShowEngineMessage(u"Неверный формат файла сеттингов "_s + project.GetSettingsFileName());
        throw EAbort();
    }
    const bool stamped = file.U8() & 1;
    if (stamped && !IsFresh(file.U32()) && project.SettingsMode != 2) {
        ShowMessageUnmuted(Format(u"Файл сеттингов проекта %s устарел или из будущего", project.GetName()));
        throw EAbort();
    }
    const int count = file.U8();
    TControllerSet set;
    std::memcpy(set.Bytes.data(), file.Take(32).data(), 32);
    file.Get<double>();

    QStringList changed;
    for (int i = 1; i <= count; ++i) {
        if (!set.Has(i)) continue;
        const TDevice* dev = project.Dev(i);
        const quint32 layout = file.U32();
        if (!dev || layout != dev->CalcLayoutHash()) {
            ShowEngineMessage(u"Поля ФБ несоответствуют файлу сеттингов, вероятно из-за изменений в программах ФБ"_s);
            throw EAbort();
        }
        if (stamped && file.I32() != dev->QxcCrc32) changed << dev->Name();
    }
    if (!changed.isEmpty()) {
        ShowEngineMessage(u"Настройки контроллеров "_s + changed.join(u", "_s) +
                          u" изменились, поэтому уставки не могут быть прочитаны"_s);
        throw EAbort();
    }
    for (int i = 1; i <= count; ++i)
        if (set.Has(i) && !project.Dev(i)->LoadSettings(file)) break;
}

}  // namespace

QByteArray WriteSettingsImage(TProject& project) {
    if (!project.NodeRunsPlant() || !SameText(QFileInfo(project.FileName).suffix(), u"QXP")) return {};
    const quint32 stamp = project.SettingsStamp = UtcSecondsStamp();
    TControllerSet set;
    std::vector<TDevice*> included;
    for (int i = 1; i <= project.ControllerCount(); ++i)
        if (TControllerSet::CanHold(i) && project.Dev(i)->SaveSettingsPeriod != 0) {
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

void TProject::SaveSettings() {
    if (const QByteArray image = WriteSettingsImage(*this); !image.isEmpty())
        WriteDiskFile(GetSettingsFileName(), image);
}

void TProject::LoadSettings() {
    if (!NodeRunsPlant() || SettingsMode == 1 || !SameText(QFileInfo(FileName).suffix(), u"QXP")) return;
    const QString name = GetSettingsFileName();
    if (!QFile::exists(name)) return;
    SettingsStamp = UtcSecondsStamp();
    try {
        const QByteArray bytes = ReadDiskFile(name);
        TByteReader file(bytes);
        ReadSettings(*this, file);
    } catch (const EError& e) {
        // A refused file goes, or the same refusal would meet the next start.
        QFile::remove(name);
        if (!dynamic_cast<const EAbort*>(&e)) ShowEngineMessage(u"Ошибка при загрузке настроек"_s);
    }
}
