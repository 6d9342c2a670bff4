// What the designer's check of a frame asks of every element, whatever its class.
#pragma once

#include "frames/kernel/component.h"

// Binds the component anew, and returns the names that the plant lacks: those that the log tells once a connection.
QStringList FindMissingNames(TComponent& c);
