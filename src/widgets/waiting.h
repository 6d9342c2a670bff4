// A thread is waited for in an event loop that holds back clicks and keys: alarms are listed and sounded meanwhile.
#pragma once

#include <chrono>
#include <functional>

enum TWaitEnd { weReady, weTimeIsUp, weProgramEnds };

TWaitEnd WaitInEvents(const std::function<bool()>& isReady, std::chrono::milliseconds limit);
