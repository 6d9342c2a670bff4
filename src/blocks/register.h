// Enters every type of function block and the catalogue that names them. Each program calls it first of all; later
// calls do nothing.
#pragma once

void RegisterBlocks();
