#include "lives/cabinet.h"

#include <algorithm>

#include "plant/cycle.h"

std::vector<TCabinet::TFault> TCabinet::Faults() {
    return {{u"the cabinet has no power"_s, 4, Dead},
            {u"the line is broken"_s, 2, Cut},
            {u"commands get lost"_s, 2, Deaf},
            {u"answers get lost"_s, 2, Mute},
            {u"answers come late"_s, 1, Slow}};
}

bool TCabinet::Answers() const {
    return TSteppedClock::Tick >= std::max({Dead, Cut, Deaf, Mute, Slow, Kept});
}

const TIOModule& TCabinet::At(int address) const {
    return *std::ranges::find(Modules, address, &TIOModule::Address);
}

void TCabinet::SwitchOff(TIOModule& module) {
    module.Outputs = 0;
    module.Levels = {};
}

void TCabinet::Work(TFarEnd* line) {
    const quint32 now = TSteppedClock::Tick;
    for (TIOModule& module : Modules) {
        const bool forgotten = WatchdogTime != 0 && now - module.HeardAt > WatchdogTime;
        if (now < Dead || forgotten) SwitchOff(module);
        if (forgotten) module.Tripped = true;
        if (now >= Dead) continue;
        module.Tripped = false;
        module.Restarted = true;
        module.HeardAt = now;
    }
    if (!line) return;
    constexpr size_t buffer = 50;  // the gateway's
    for (const QByteArray& command : std::exchange(line->Sent, {})) {
        if (commands.size() >= buffer) continue;
        const quint32 last = commands.empty() ? 0 : commands.back().first;
        commands.push_back({std::max({last, now, Kept}) + Pace, command});
    }
    for (; !commands.empty() && commands.front().first <= now; commands.pop_front())
        if (now >= std::max({Dead, Cut, Deaf})) Hear(commands.front().second);
    for (; !answers.empty() && answers.front().first <= now; answers.pop_front())
        if (now >= Cut) line->Incoming.push_back(answers.front().second);
}

void TCabinet::Hear(const QByteArray& command) {
    const quint32 now = TSteppedClock::Tick;
    const bool toAll = command.startsWith("~**");
    for (TIOModule& module : Modules) {
        if (!toAll && command.mid(1, 2).toInt(nullptr, 16) != module.Address) continue;
        module.HeardAt = now;
        if (toAll) continue;
        const QByteArray answer = Answer(module, command.chopped(1)) + '\r';
        if (now >= Mute) answers.push_back({now < Slow ? now + 7 : now, answer});
    }
}

QByteArray TCabinet::Answer(TIOModule& module, const QByteArray& command) {
    const QByteArray address = command.mid(1, 2), order = command.mid(3);
    const auto digits = [](int value, int count, int base = 16) {
        return QByteArray::number(value, base).toUpper().rightJustified(count, '0');
    };
    switch (command[0]) {
        case '$': return '!' + address + (std::exchange(module.Restarted, false) ? '1' : '0');
        case '~':
            if (order == "0") return '!' + address + (module.Tripped ? "04" : "00");
            module.Tripped = false;
            return '!' + address;
        case '#':
            if (order.isEmpty()) return ">+" + digits(module.Value, 5, 10).insert(2, '.');
            if (module.Tripped) return "!";
            module.Levels.at(size_t(order[0] - '0')) = QByteArray(order.mid(2)).replace(".", "").toInt();
            return ">";
    }
    if (order.isEmpty() && module.Digits == 4) return '>' + digits(module.Outputs, 4);
    if (order.isEmpty())
        return '>' + (module.Digits ? digits(module.Outputs, 2) + digits(module.Inputs, 2) : digits(module.Inputs, 4));
    if (module.Tripped) return "!";
    module.Outputs = quint16(order.toInt(nullptr, 16));
    return ">";
}
