// The rows of a list, as they are shown, in a file for another program.
#pragma once

#include "grid/export/table_export.h"

class TTabListGrid;

TExportTable ShownRowsOf(const TTabListGrid& grid);  // under the captions; reads the grid when asked
void ExportShownRows(TTabListGrid& grid, TExportFormat format, const QString& folder = {});  // asks for the name
