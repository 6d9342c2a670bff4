#include "base/format.h"

#include "base/errors.h"
#include "base/pattern.h"
#include "base/text.h"

namespace {

QString Grouped(QString s) {
    const qsizetype start = s.startsWith(u'-') ? 1 : 0;
    qsizetype point = s.indexOf(u'.');
    if (point < 0) point = s.size();
    for (qsizetype i = point - 3; i > start; i -= 3) s.insert(i, u',');
    return s;
}

}  // namespace

QString FormatArgs(QStringView pattern, std::span<const TFormatArg> args) {
    QString out;
    qsizetype next = 0, i = 0;
    const auto bad = [&] { return EError(u"Неверный формат сообщения: "_s + pattern.toString()); };
    const auto number = [&](int otherwise) {  // limited, since programs of the plant bring patterns too
        int n = otherwise;
        for (; i < pattern.size() && pattern[i].isDigit(); ++i)
            n = std::min((n == otherwise ? 0 : n * 10) + pattern[i].digitValue(), 1000);
        return n;
    };
    while (i < pattern.size()) {
        const QChar c = pattern[i++];
        if (c != u'%') {
            out += c;
            continue;
        }
        if (i < pattern.size() && pattern[i] == u'%') {
            out += pattern[i++];
            continue;
        }
        bool left = false;
        int width = -1, precision = -1;
        if (i < pattern.size() && pattern[i].isDigit()) width = number(-1);
        if (i < pattern.size() && pattern[i] == u':') {
            next = width;
            width = -1;
            ++i;
        }
        if (i < pattern.size() && pattern[i] == u'-') left = true, ++i;
        if (width < 0) width = number(-1);
        if (i < pattern.size() && pattern[i] == u'.') ++i, precision = number(-1);
        if (i >= pattern.size() || next < 0 || next >= qsizetype(args.size())) throw bad();

        const auto& value = args[size_t(next++)].value;
        const QChar kind = pattern[i++].toLower();
        QString s;
        if (kind == u's') {
            if (!std::holds_alternative<QString>(value)) throw bad();
            s = std::get<QString>(value);
            if (precision >= 0) s.truncate(precision);
        } else if (kind == u'd' || kind == u'u' || kind == u'x' || kind == u'p') {
            if (!std::holds_alternative<qint64>(value)) throw bad();
            const qint64 v = std::get<qint64>(value);
            if (kind == u'p') precision = 8;
            if (kind == u'x' || kind == u'p')
                s = QString::number(v < 0 && v >= INT32_MIN ? quint64(quint32(v)) : quint64(v), 16).toUpper();
            else
                s = QString::number(v < 0 ? quint64(0) - quint64(v) : quint64(v));
            s = s.rightJustified(precision, u'0');
            if (v < 0 && (kind == u'd' || kind == u'u')) s.prepend(u'-');
        } else {
            double v = 0;
            if (std::holds_alternative<double>(value))
                v = std::get<double>(value);
            else if (std::holds_alternative<qint64>(value))
                v = double(std::get<qint64>(value));
            else
                throw bad();
            if (kind == u'f' || kind == u'n' || kind == u'm')
                s = QString::number(v, 'f', precision < 0 ? 2 : precision);
            else if (kind == u'g')
                s = FormatGeneral(v, precision < 0 ? 15 : precision);
            else if (kind == u'e')
                s = QString::number(v, 'E', precision < 0 ? 14 : precision - 1);
            else
                throw bad();
            if (kind == u'n' || kind == u'm') s = Grouped(s);
            if (kind == u'm') s += u"р."_s;
        }
        out += left ? s.leftJustified(width) : s.rightJustified(width);
    }
    return out;
}
