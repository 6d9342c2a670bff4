#include "frames/elements/library/typed_number.h"

#include <optional>

#include "base/errors.h"
#include "base/format.h"
#include "base/pattern.h"
#include "widgets/screen_locale.h"

QChar AsDecimalSign(QChar typed) {
    return typed == u',' || typed == u'.' ? ScreenLocale.Decimal : typed;
}

double TypedReal(const QString& text) {
    const std::optional<double> v = ParseFloat(text, ScreenLocale);
    if (!v) throw EConvertError(Format(u"'%s' не является числом", text));
    return *v;
}

qint64 TypedWhole(const QString& text) {
    bool isWhole = false;
    const qint64 n = text.trimmed().toLongLong(&isWhole);
    if (!isWhole) throw EConvertError(Format(u"'%s' не является целым числом", text));
    return n;
}
