#include "blocks/cement/manager/blend_log.h"

#include <QDir>

#include "base/disk_file.h"
#include "base/folders.h"
#include "base/log.h"
#include "base/pattern.h"
#include "base/ticks.h"

namespace {

constexpr const char16_t* loggedOxides[] = {u"Ca", u"Si", u"Al", u"Mg", u"K", u"S", u"Fe"};
constexpr const char16_t* loggedUseModes[] = {u"NotUsed", u"InUse", u"Full", u"CorrBas"};
constexpr const char16_t* loggedCalcTypes[] = {u"Не расчитывать", u"Смесь", u"Оптимальная смесь", u"Поток",
                                               u"Шихтовка"};

QString LoggedName(std::span<const char16_t* const> names, size_t value) {
    return QString::fromUtf16(value < names.size() ? names[value] : u"МУСОР");
}

QString Logged(float value) {
    return FormatFloat(u"0.000", value);
}

}  // namespace

TBlendLog::TBlendLog(const TCalcParam& given) {
    lines << Format(u"Параметры,передаваемые в расчетную библиотеку(%s)", CachedNowText())
          << u"Тип расчета = "_s + LoggedName(loggedCalcTypes, given.CalcType) << u" "_s << u"Технологическая карта:"_s;
    if (given.TechCard)
        AddCard(*given.TechCard);
    else
        lines << u"Техкарта не установлена."_s;
    AddComponents(u"********************Аргументы расчета*******************************"_s,
                  u"*******************Аргумент №%d***********************", given);
}

void TBlendLog::AddException(const QString& message) {
    lines << u"В процессе вычисления произошло програмное исключение с сообщением - "_s << message;
}

void TBlendLog::Finish(const TCalcParam& answered, int code) {
    lines << u" "_s << Format(u"Код возврата функции = %d", code) << u" "_s;
    AddComponents(u"********************Результаты расчета*******************************"_s,
                  u"*******************Результат №%d***********************", answered);
    lines << u"*******************Результирующая смесь*************************"_s;
    AddRecord(answered.Result);
    try {
        Save();
    } catch (const EError& e) {
        LogMessageFmt(llError, u"Протокол расчета смеси не записан: %s", e.Message);
    }
}

void TBlendLog::AddCard(const TTechCardRecord& card) {
    const auto add = [this](const QString& label, float value) { lines << Format(u"%-5s:%s", label, Logged(value)); };
    for (const TOxide oxide : AllOxides) add(Format(u"%s_LB", loggedOxides[oxide]), card.LB[oxide]);
    for (const TOxide oxide : AllOxides) add(Format(u"%s_HB", loggedOxides[oxide]), card.HB[oxide]);
    add(u"prKH"_s, card.KH), add(u"prP"_s, card.P), add(u"prNN"_s, card.N);
    add(u"DevKH"_s, card.DevKH), add(u"DevP"_s, card.DevP), add(u"DevNN"_s, card.DevN);
}

void TBlendLog::AddComponents(const QString& title, QStringView heading, const TCalcParam& param) {
    lines << title << u" "_s << u"Порядок полей записи соответствует определенной по догоговоренности."_s;
    for (int n = 1; const TSiloInfo& component : param.Args) {
        lines << Format(heading, n++);
        AddRecord(component.Data);
    }
}

void TBlendLog::AddRecord(const TBlendRecord& r) {
    const auto add = [this](QStringView name, float value) { lines << Format(u"%s = %s", name, Logged(value)); };
    lines << u"UseMode = "_s + LoggedName(loggedUseModes, r.UseMode);
    add(u"Volume", r.Volume), add(u"MinVolume", r.MinVolume), add(u"AvailableVolume", r.AvailableVolume);
    add(u"RESERV", r.RESERV), add(u"Density", r.Density), add(u"Humidity", r.Humidity);
    add(u"WetMass", r.WetMass), add(u"DryMass", r.DryMass);
    QStringList oxides;
    for (const TOxide oxide : AllOxides) oxides << Format(u"%s:%s", loggedOxides[oxide], Logged(r.Oxides[oxide]));
    lines << oxides.join(u"; "_s) << Format(u"Kh:%s;P:%s;N:%s", Logged(r.Kh), Logged(r.P), Logged(r.N));
    add(u"MinCriterion", r.MinCriterion), add(u"MinX", r.MinX), add(u"MaxX", r.MaxX);
}

void TBlendLog::Save() const {
    constexpr TDateTime second = 1.0 / 86400;
    const QDir folder(QDir(SettingsFolder()).filePath(u"CalcLogs"_s));
    folder.mkpath(u"."_s);  // a failure shows when the file is written
    const auto nameAt = [](TDateTime moment) { return FormatDateTime(u"ddmmyyyyhhnnss", moment) + u".txt"_s; };
    TDateTime moment = CachedNow();
    while (folder.exists(nameAt(moment))) moment += second;
    WriteWholeFile(folder.filePath(nameAt(moment)), To1251(lines.join(u"\r\n"_s) + u"\r\n"_s));
}
