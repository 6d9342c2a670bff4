#include "frames/elements/fields/banded_input.h"

#include <QApplication>
#include <QLineEdit>

#include "frames/elements/library/typed_number.h"

namespace {

// Files have the bands in turn, a value and its colour, and the colours as plain numbers.
template <size_t Row>
TProp BandRow() {
    constexpr size_t band = Row / 2;
    static const QByteArray name = (Row % 2 ? "Color" : "Value") + QByteArray::number(band + 1);
    TProp p{name.constData(), Row % 2 ? &TTypeOf<TColor>::Type : &TTypeOf<TSingle>::Type};
    p.Get = [](const TObj& o) {
        const auto& bands = static_cast<const TColorBounds&>(o);
        return Row % 2 ? TValue(bands.Colors[band].Number) : TTypeOf<TSingle>::Put(bands.Values[band]);
    };
    p.Set = [](TObj& o, const TValue& v) {
        auto& bands = static_cast<TColorBounds&>(o);
        Row % 2 ? TTypeOf<TColor>::Take(bands.Colors[band], v) : TTypeOf<TSingle>::Take(bands.Values[band], v);
    };
    return p.Always();
}

template <size_t... Row>
TClassInfo BandTable(std::index_sequence<Row...>) {
    return PublishedObject("TColorBounds", {BandRow<Row>()...});
}

}  // namespace

TColor TColorBounds::ColorOf(double x) const {
    size_t band = 0;
    while (band + 1 < Count && x > Values[band]) ++band;
    return Colors[band];
}

// Unlike other inputs it allows a unit or groups of thousands.
void TPropertyDataInp::SetFloatFormat(const TFloatFormat& format) {
    if (!format(111111111.1111111).contains(u'1'))
        throw EValue(Format(u"'%s' не является правильным форматом", QString(format)));
    FloatFormat = format;
}

void TQvDataInp::ForgetValues() {
    ink = paper = std::nullopt;
    TFieldEdit::ForgetValues();
}

std::vector<TLink> TQvDataInp::Links() {
    const TFbName& fb = QVProperty.FbName;
    return {TLink(fb.Field(u"XT"), [this](const TFieldValue& v) { Take(v); }).Needed(),
            EnabledWhile(*this, fb.Field(u"Enabled")), VisibleWhile(*this, fb.Field(u"Visible"))};
}

void TQvDataInp::Bind() {
    TFieldEdit::Bind();
    if (told.Kind == fdtStr)
        ink = QVProperty.Color_NormalFont;
    else if (told.Kind != fdtUnknown)
        TakeColorsOf(ParseFloat(Text, ScreenLocale).value_or(told.Number()));
    Changed();
}

void TQvDataInp::TakeColorsOf(double x) {
    ink = QVProperty.TextColorBounds.ColorOf(x);
    paper = QVProperty.FillColorBounds.ColorOf(x);
}

QString TQvDataInp::PlantText() const {
    if (told.Kind == fdtBool) return QString::number(told.Raw);
    return told.Kind == fdtFloat ? QVProperty.FloatFormat(told.Number()) : told.ToText();
}

bool TQvDataInp::Accepts(QChar c) const {
    const bool isDigit = c >= u'0' && c <= u'9';
    switch (told.Kind) {
        case fdtBool: return c == u'0' || c == u'1';
        case fdtByte:
        case fdtWord: return isDigit;
        case fdtInt:
        case fdtLong: return isDigit || c == u'-';
        case fdtFloat: return isDigit || c == u'-' || c.toUpper() == u'E' || c == ScreenLocale.Decimal;
        default: return true;
    }
}

QChar TQvDataInp::KeyPress(QChar c) {
    if (told.Kind == fdtFloat) c = AsDecimalSign(c);
    if (c != u'\b' && !Accepts(c)) {
        QApplication::beep();
        return {};
    }
    if (told.Kind == fdtBool) static_cast<QLineEdit*>(Widget())->selectAll();  // it holds one digit
    return c;
}

std::optional<double> TQvDataInp::JudgeNumber() const {
    const auto refuse = [](const QString& why) {
        Ask(akWarning, why);
        return std::nullopt;
    };
    if (IsUntouched()) return told.Number();
    const QString noNumber = u"Недопустимое значение: "_s + Text;
    if (told.Kind == fdtFloat) {
        const std::optional<double> v = ParseFloat(Text, ScreenLocale);
        if (!v || !FitsSingle(*v)) return refuse(noNumber);
        return float(*v);
    }
    bool isWhole = false;
    const int n = Text.toInt(&isWhole);
    if (!isWhole) return refuse(noNumber);
    if (told.Kind == fdtBool) return n != 0;
    const TFieldValue::TLimits range = TFieldValue::Limits(told.Kind);
    if (!range.Hold(n) || QString::number(n) != Text)
        return refuse(Format(u"Значение должно лежать в пределах %d..%d", qint64(range.Min), qint64(range.Max)));
    return n;
}

bool TQvDataInp::Judge(TPlantOrder& order) {
    const QString path = QVProperty.FbName.Field(u"XT");
    if (told.Kind == fdtStr) {
        order.Set(path, Text);
        return true;
    }
    const std::optional<double> number = JudgeNumber();
    if (!number) return false;
    if (told.Kind == fdtBool)
        ink = QVProperty.Color_NormalFont;
    else
        TakeColorsOf(*number);
    order.Set(path, *number);
    return true;
}

const TClassInfo TColorBounds::Info = BandTable(std::make_index_sequence<2 * TColorBounds::Count>());
const TClassInfo TPropertyDataInp::Info = PublishedObject(
    "TPropertyDataInp", {
                            P<&TPropertyDataInp::formatHandler>("OnFloatFormatEnter").Old(),
                            P<&TPropertyDataInp::FbName>("FbName"),
                            P<&TPropertyDataInp::FloatFormat, &TPropertyDataInp::SetFloatFormat>("FloatFormat"),
                            P<&TPropertyDataInp::TextColorBounds>("TextColorBounds"),
                            P<&TPropertyDataInp::FillColorBounds>("FillColorBounds"),
                            P<&TPropertyDataInp::Color_EditFont>("Color_EditFont"),
                            P<&TPropertyDataInp::Color_NormalFont>("Color_NormalFont"),
                        });
const TClassInfo TQvDataInp::Info =
    Published<TQvDataInp>("TQvDataInp", TFieldEdit::Info, {P<&TQvDataInp::QVProperty>("QVProperty")});
