#include "ports/types.h"

#include "engine/registry.h"

void RegisterPortTypes() {}
