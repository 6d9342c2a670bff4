// The writers behind ExportTable; each gives the bytes of a whole file.
#pragma once

#include <QByteArray>

#include "grid/export/table_export.h"

QByteArray TableAsSheet(const TExportTable& table);
QByteArray TableAsRtf(const TExportTable& table);
QByteArray TableAsText(const TExportTable& table);
QByteArray TableAsCsv(const TExportTable& table);
QByteArray TableAsHtml(const TExportTable& table);
