// What was typed lately, newest first, for the lists that drop from search boxes, filters and dialogs.
#pragma once

#include <QStringList>

// Puts a text at the top. One that is there already, whatever its case, moves up with the spelling that it had.
void AddRecent(QStringList& texts, const QString& text, int most = 10);
