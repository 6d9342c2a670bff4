// An archived value in words, as printed lists give it: by its kind and by the type of its event.
#pragma once

#include <QByteArrayView>
#include <QString>

class TFB;

// Empty for a field that the block lacks, for strings and for references. Throws when the value is cut short.
QString ArchivedValueText(const TFB& fb, int field, quint8 eventType, QByteArrayView bytes);
