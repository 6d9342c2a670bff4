// A hundred thousand archive events for the grid's demo and measurements, the same on every run.
#pragma once

#include <random>

#include <QStringList>

#include "base/datetime.h"
#include "base/format.h"
#include "base/text.h"

struct TEventRow {
    QString Name, Text;
    int Level = 0;
    double Value = 0;
    TDateTime Time = 0;
    int Count = 0;
};

inline std::vector<TEventRow> MakeEventRows(int count) {
    static const QStringList machines{u"Дробилка"_s, u"Мельница"_s,   u"Печь"_s,  u"Холодильник"_s, u"Элеватор"_s,
                                      u"Конвейер"_s, u"Вентилятор"_s, u"Насос"_s, u"Шнек"_s,        u"Задвижка"_s},
        events{u"пуск по месту"_s,      u"останов оператором"_s, u"перегрев подшипника"_s, u"нет подтверждения пуска"_s,
               u"обрыв датчика тока"_s, u"уставка изменена"_s,   u"блокировка снята"_s,    u"верхний предел"_s,
               u"сход ленты"_s,         u"давление в норме"_s};
    std::mt19937 random(7);
    const auto pick = [&](int n) { return int(random() % n); };
    std::vector<TEventRow> rows(count);
    TDateTime time = JoinDateTime({2024, 3, 4, 6, 0, 0, 0});
    for (TEventRow& row : rows) {
        time += (1 + pick(4000)) / 86'400'000.0;  // no two at the same moment: it names the event
        const QString& machine = machines[pick(10)];
        row = {Format(u"%s %d.%.2d", machine, 1 + pick(9), 1 + pick(40)),
               events[pick(10)],
               pick(6),
               (pick(200000) - 20000) / 100.0,
               time,
               pick(100000)};
    }
    return rows;
}
