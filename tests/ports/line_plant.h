// A small plant on the stepped clock, for tests of ports that a scenario cannot tell.
#pragma once

#include <chrono>
#include <thread>

#include "base/log.h"
#include "blocks/register.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"

class TLinePlant {
public:
    // The text is that of the members of the aggregate "A".
    explicit TLinePlant(const QString& members, bool lowerLevel = false) {
        RegisterBlocks();
        Project.SimulateOnSU = !lowerLevel;
        Project.NodeRole = nrClient;
        LoadPlantText(Project, (u"controller K1\n  aggregate A"_s + members).split(u'\n'), u"test"_s);
        Project.NodeRole = nrRunner;
        cycle.emplace(Project);
    }

    template <class T>
    T& Block(const QString& name) {
        return dynamic_cast<T&>(*Project.Dev(1)->FindByPath(u"A."_s + name));
    }

    void Step(int ticks = 1) {
        TSteppedClock::Tick += quint32(ticks);
        cycle->Step();
    }

    // Runs cycles until a real peer has done its part. The clock stands still unless ticks are given.
    bool Until(const std::function<bool()>& holds, int ticks = 0) {
        const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(30);
        while (!holds()) {
            if (std::chrono::steady_clock::now() > limit) return false;
            std::this_thread::sleep_for(std::chrono::microseconds(200));
            Step(ticks);
        }
        return true;
    }

    const TSteppedClock Clock;
    QStringList Messages;
    const TMessageScope Heard{[this](const QString& text) { Messages << text; }};
    const TLogScope Unlogged{[](const QString&, quint8) {}};
    TProject Project;

private:
    std::optional<TPlantCycle> cycle;
};
