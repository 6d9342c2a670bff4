#include "base/errors.h"

#include <QFileInfo>

#include "base/format.h"

EAssert::EAssert(const QString& text, std::source_location place)
    : EError(Format(u"%s (%s, line %d)", text.isEmpty() ? QStringLiteral("Assertion failure") : text,
                    QFileInfo(QString::fromUtf8(place.file_name())).fileName(), place.line())) {}
