// Hooks for services that the whole process shares and that work in step with the cycle, as a client of a foreign
// server does. The engine calls neither. Both belong to the thread that drives the cycle and may be empty.
#pragma once

#include <functional>

// Called by the cycle's owner before each cycle. Whoever installs a handler keeps the one that it found, calls that
// first, and puts it back at its end.
inline std::function<void()> CycleHook;

// Called again and again by a service that has to wait in the main thread, so that a program with windows stays alive.
// Without it the service sleeps.
inline std::function<void()> MainThreadWaitHook;
