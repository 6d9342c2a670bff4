#include "lives/cabinet.h"

#include <algorithm>

#include "plant/cycle.h"

bool TCabinet::Answers() const {
    return TSteppedClock::Tick >= std::max({Dead, Cut, Deaf, Mute, Slow});
}

const TIOModule& TCabinet::At(int address) const {
    return *std::ranges::find(Modules, address, &TIOModule::Address);
}

void TCabinet::Work(TFarEnd* line) {
    const quint32 now = TSteppedClock::Tick;
    for (TIOModule& module : Modules) {
        if (now < Dead) {
            module.Outputs = 0;
            module.Tripped = false;
            module.Restarted = true;
            module.HeardAt = now;
        }
        if (WatchdogTime == 0 || now - module.HeardAt <= WatchdogTime) continue;
        module.Tripped = true;
        module.Outputs = 0;
    }
    if (!line) return;
    for (const QByteArray& command : std::exchange(line->Sent, {})) {
        if (now < std::max({Dead, Cut, Deaf})) continue;
        const bool toAll = command.startsWith("~**");
        for (TIOModule& module : Modules) {
            if (!toAll && command.mid(1, 2).toInt(nullptr, 16) != module.Address) continue;
            module.HeardAt = now;
            if (toAll) continue;
            const QByteArray answer = Answer(module, command.chopped(1)) + '\r';
            if (now >= Mute) underWay.push_back({now < Slow ? now + 7 : now, answer});
        }
    }
    for (; !underWay.empty() && underWay.front().first <= now; underWay.pop_front())
        if (now >= Cut) line->Incoming.push_back(underWay.front().second);
}

QByteArray TCabinet::Answer(TIOModule& module, const QByteArray& command) {
    const QByteArray address = command.mid(1, 2), rest = command.mid(3);
    const auto hex = [](int value, int digits) {
        return QByteArray::number(value, 16).toUpper().rightJustified(digits, '0');
    };
    switch (command[0]) {
        case '#': return '>' + module.Value;
        case '$': return '!' + address + (std::exchange(module.Restarted, false) ? '1' : '0');
        case '~':
            if (rest == "0") return '!' + address + (module.Tripped ? "04" : "00");
            module.Tripped = false;
            return '!' + address;
    }
    if (rest.isEmpty() && module.Digits == 4) return '>' + hex(module.Outputs, 4);
    if (rest.isEmpty())
        return '>' + (module.Digits ? hex(module.Outputs, 2) + hex(module.Inputs, 2) : hex(module.Inputs, 4));
    if (module.Tripped) return "!";
    module.Outputs = quint16(rest.toInt(nullptr, 16));
    return ">";
}
