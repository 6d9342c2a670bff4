// Archived values in words.
#pragma once

#include <QByteArrayView>
#include <QString>

class TFB;
struct TFieldValue;

// What the block calls the value. The numbers of measured values get the screen's decimal sign; what people have typed
// keeps its own.
QString ValueNameOnScreen(const TFB& fb, int field, const TFieldValue& value);

// As printed lists give it: by its kind and by the type of its event.
// Empty for a field that the block lacks, for strings and for references. Throws when the value is cut short.
QString ArchivedValueText(const TFB& fb, int field, quint8 eventType, QByteArrayView bytes);
