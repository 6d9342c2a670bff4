#pragma once

// Enters the types of ports into the registry; RegisterBlocks calls it.
void RegisterPortTypes();
