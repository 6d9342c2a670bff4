// Where the log's lines end when no sink has taken their place; a sink that only hands them to another thread ends here
// too.
#pragma once

#include <QString>

void WriteLogLine(const QString& text, quint8 level);
