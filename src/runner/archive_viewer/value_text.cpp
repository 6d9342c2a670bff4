#include "runner/archive_viewer/value_text.h"

#include <cmath>

#include "base/format.h"
#include "engine/fb.h"
#include "engine/field_value.h"
#include "runner/archive_viewer/event_table.h"
#include "widgets/screen_locale.h"

namespace {

constexpr TFBKey pointsWithUnits[] = {{fkAnalog, 1}, {fkAnalog, 6}, {fkAnalog, 9}};

QString NameOr(const TFB& fb, int field, const TFieldValue& value, const QString& otherwise) {
    const QString name = ValueNameOnScreen(fb, field, value);
    return name.trimmed().isEmpty() ? otherwise : name;
}

QString BooleanText(const TFB& fb, int field, quint8 eventType, const TFieldValue& value) {
    switch (eventType) {
        case evOther: return QString::number(value.Raw);
        case evAlarm: return NameOr(fb, field, value, value.Raw ? u"Есть"_s : u"Нет"_s);
        case evInterlock: return NameOr(fb, field, value, value.Raw ? u"Активна"_s : u"Неактивна"_s);
        case evSetPoint:
        case evTuningChange: return NameOr(fb, field, value, value.Raw ? u"Установлена"_s : u"Сброшена"_s);
        default: return NameOr(fb, field, value, QString::number(value.Raw));
    }
}

// The sign bit tells a command that came from a table of blocks; the low byte is its number.
QString CommandText(const TFB& fb, qint32 value) {
    const QString list = fb.CommandList(value < 0 ? cmdTable : cmdCaptions);
    const QString command = list.split(u';').value(quint8(value) - 1);
    return command.isEmpty() ? QString::number(value) : command;
}

QString MeasuredText(const TFB& fb, int field, const TFieldValue& value) {
    // The plant's numbers are good for seven digits: more would print 42.62 as 42.619999.
    const double exact = value.Number(), shown = QString::number(exact, 'g', 7).toDouble();
    const QString number = FormatFloat(u"#####0.00####", std::abs(exact) < 1e7 ? shown : exact, ScreenLocale);
    if (std::ranges::none_of(pointsWithUnits, [&](TFBKey key) { return fb.Is(key); })) return number;
    const QString text = NameOr(fb, field, value, number);
    const QString unit = fb.Unit();
    return unit.trimmed().isEmpty() ? text : text + u' ' + unit;
}

}  // namespace

QString ValueNameOnScreen(const TFB& fb, int field, const TFieldValue& value) {
    static const QRegularExpression point(u"(?<=\\d)\\.(?=\\d)"_s);
    QString name = fb.ValueNameHooked(field, value);
    return value.Kind == fdtFloat ? name.replace(point, ScreenLocale.Decimal) : name;
}

QString ArchivedValueText(const TFB& fb, int field, quint8 eventType, QByteArrayView bytes) {
    const TFieldInfo* info = fb.FldInfoByIndex(field);
    if (!info || info->Storage == fdtUnknown || info->Storage >= fdtStr) return {};
    const TFieldValue value = TFieldValue::FromBytes(info->Storage, bytes);
    switch (info->Storage) {
        case fdtBool: return BooleanText(fb, field, eventType, value);
        case fdtWord: return Format(u"$%.4x", value.Raw).toUpper();
        case fdtLong: return eventType == evCommand ? CommandText(fb, qint32(value.Raw)) : value.ToText();
        case fdtFloat: return MeasuredText(fb, field, value);
        default: return value.ToText();
    }
}
