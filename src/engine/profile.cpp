#include "engine/profile.h"

#include <chrono>
#include <optional>
#include <unordered_map>

#include "base/text.h"

bool ProfilingOn = false;

namespace {

std::unordered_map<int, TServeStatistic> statistics;
std::optional<std::chrono::steady_clock::time_point> lastMark;

}  // namespace

QString PseudoIdName(int id) {
    static const QString names[] = {u"Проверка кучи"_s,
                                    u"AfterServe"_s,
                                    u"PreLink"_s,
                                    u"PreServe"_s,
                                    u"Сохранение настроек"_s,
                                    u"Project PreServe"_s,
                                    u"Переинициализация ссылок"_s,
                                    u"Таймерные флаги"_s,
                                    u"Сохранение проекта"_s,
                                    u"Архивация"_s,
                                    u"Проверка связи с НУ"_s,
                                    u"Двухсерверная работа"_s};
    return id <= 0 && id >= -11 ? names[-id] : QString();
}

void BeginServeTime() {
    if (ProfilingOn) lastMark = std::chrono::steady_clock::now();
}

void AccountServeTimeNow(int id) {
    const auto now = std::chrono::steady_clock::now();
    const auto us = std::chrono::round<std::chrono::microseconds>(now - lastMark.value_or(now)).count();
    lastMark = now;
    TServeStatistic& s = statistics[id];
    s.TotalUs += quint64(us);
    s.LongestUs = std::max(s.LongestUs, quint32(us));
}

void AddFBStatistic(int id, int counter, quint32 value) {
    if (ProfilingOn && counter >= 0 && counter < 5) statistics[id].Counters[size_t(counter)] += value;
}

const TServeStatistic* ServeStatistic(int id) {
    const auto it = statistics.find(id);
    return it == statistics.end() ? nullptr : &it->second;
}

void ResetServeStatistics() {
    statistics.clear();
    lastMark.reset();
}
