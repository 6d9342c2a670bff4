// Runs linked calculator code. Native 32-bit code cannot run in this process and must not, since it comes from projects
// and servers: each instruction is carried out here, and every place that it reads or writes is checked. What a program
// does wrong ends its run with EStFault; the plant's data outside its parameters cannot suffer.
#pragma once

#include <span>

#include "st/linked_code.h"
#include "st/procedures.h"

// Runs the program with the given parameters, entry 0 the result's place, and returns EAX: an operator list leaves its
// Boolean in the low byte. A parameter is a value or a whole block.
quint32 RunProgram(const TLinkedCode& program, std::span<const TTarget> params);

inline bool HasAddress(const TTarget& t) {
    return t.Value || (t.FB && t.Storage == fdtUnknown);
}
