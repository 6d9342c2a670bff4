// Makes the two trends known to frame files and to the designer's palette; a program calls it once, at its start.
#pragma once

void RegisterTrends();
