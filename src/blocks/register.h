// Enters every type of function block and the catalogue that names them; each program calls it first of all; later
// calls do nothing.
#pragma once

void RegisterBlocks();
void RegisterBlockCatalogue();  // the names and type groups alone
