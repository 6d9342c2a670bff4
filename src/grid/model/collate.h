// The order in which lists show texts: case plays no part, signs stand before digits, Latin before Cyrillic, "ё" after
// "е". One weight byte for a letter, from a table of our own: sorting a hundred thousand names costs a third of what
// the system's collation keys do, and every workstation sorts alike, whatever its locale.
#pragma once

#include <vector>

#include <QStringView>

int CompareTexts(QStringView a, QStringView b);  // negative when a comes first

// The same order as whole machine words: compare the words of two texts as numbers, first to last. The last word of a
// text is the only one whose low byte is 0.
void AppendTextKey(QStringView text, std::vector<quint64>& words);
