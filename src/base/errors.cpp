#include "base/errors.h"

#include <QFileInfo>

EAssert::EAssert(const QString& text, std::source_location place)
    : EError(QStringLiteral("%1 (%2, line %3)")
                 .arg(text.isEmpty() ? QStringLiteral("Assertion failure") : text,
                      QFileInfo(QString::fromUtf8(place.file_name())).fileName(), QString::number(place.line()))) {}
