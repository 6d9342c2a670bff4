#include "frames/elements/indicators/field_label.h"

#include <QRegularExpression>

#include "engine/project.h"
#include "frames/kernel/live_project.h"

namespace {

void DrawLabelBorder(QPainter& p, const TControl& label, bool isShown, TColor color = clBlack, int width = 1) {
    if (!isShown) {
        if (label.IsDesigning()) DrawDesignFrame(p, label.ClientRect());
        return;
    }
    p.setPen(QPen(color.Q(), std::max(width, 1), Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    p.setBrush(Qt::NoBrush);
    p.drawRect(label.ClientRect().adjusted(0, 0, -1, -1));
}

// The number gets the screen's decimal sign; the points in the words around it stay.
QString FormatRealOnScreen(const QString& pattern, double v) {
    static const QRegularExpression places(u"%[^a-zA-Z%]*[a-zA-Z%]"_s);
    const QString plain = Format(pattern, v);  // throws for a pattern that does not fit
    if (ScreenLocale.Decimal == u'.') return plain;
    QString text;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& place : places.globalMatch(pattern)) {
        text += pattern.sliced(done, place.capturedStart() - done);
        text += Format(place.captured(), v).replace(u',', u' ').replace(u'.', ScreenLocale.Decimal);
        done = place.capturedEnd();
    }
    return text + pattern.sliced(done);
}

// Known also while the plant has told no value.
TStorage KindOfField(const QString& path) {
    const TStorage tagged = KindOfTag(path);
    return tagged == fdtUnknown ? ReadField(path).Kind : tagged;
}

// Throws for a pattern that does not fit the kind of the value.
QString TextByPattern(const TFieldValue& v, const QString& pattern) {
    constexpr int singleDigits = 7;
    if (pattern.isEmpty())
        return v.Kind == fdtFloat ? FormatGeneral(v.Number(), singleDigits, ScreenLocale) : v.ToText();
    switch (v.Kind) {
        case fdtBool: return Format(pattern, TFormatArg());
        case fdtFloat: return FormatRealOnScreen(pattern, v.Number());
        case fdtStr: return Format(pattern, v.Text);
        default: return Format(pattern, v.Whole());
    }
}

}  // namespace

// ── A field of a block ──────────────────────────────────────────────────────────────────────────────────────────────

// The caption of the file is the designer's sample, and no value.
void TBlockFieldLabel::Loaded() {
    ForgetValues();
    TLabel::Loaded();
}

void TBlockFieldLabel::ForgetValues() {
    value = {};
    isBound = false;
    if (!IsDesigning()) SetCaption(NoValueText);
}

void TBlockFieldLabel::Bind() {
    if (IsDesigning()) return;
    tag = DataSource()->Find(FieldIdentity.FieldName.Name);
    isBound = KindOfField(FieldIdentity.FieldName.Name) == kind;
    Refresh();
}

void TBlockFieldLabel::Refresh() {
    if (!isBound || !IsConnected()) return;
    const TFieldValue now = tag >= 0 ? DataSource()->Value(tag) : ReadField(FieldIdentity.FieldName.Name);
    if (now == value) return;
    value = now;
    SetCaption(IsBlank() ? NoValueText : TextOf(value));
}

void TBlockFieldLabel::CheckDesign(QStringList& problems) {
    const TFieldName& path = FieldIdentity.FieldName;
    if (path.IsEmpty()) return;
    TProject* project = LiveProject();
    const TStorage found = KindOfField(path.Name);
    if (found == fdtUnknown) {
        problems << Format(u"%s - неверное имя поля.", path.Name);
        return;
    }
    if (project) {
        const TProjectDataLock locked(*project);
        const TFB* fb = project->FindFBByPath(path.Fb());
        if (fb && !fb->FieldTransferFlag(fb->FieldNumberByName(path.Field())))
            problems << Format(u"Поле %s  не передается на верхний уровень.", path.Name);
    }
    if (found != kind) problems << Format(u"Поле %s имеет несовместимый тип.", path.Name);
}

QString TDataAnalogField::NumberText(double v) const {
    return u' ' + DataFormat(v) + (EU.isEmpty() ? QString() : u' ' + EU) + u' ';
}

QString TDataAnalogField::TextOf(const TFieldValue& v) const {
    return ZeroAsEmpty && v.Number() == 0 ? QString() : NumberText(v.Number());
}

void TDataAnalogField::ShowSample() {
    if (IsDesigning() && !IsReading()) SetCaption(NumberText(0));
}

void TDataAnalogField::SetDataFormat(const TFloatFormat& format) {
    format.Check(1222.21231, u"'%s' - неверный формат");
    DataFormat = format;
    ShowSample();
}

void TDataAnalogField::Paint(QPainter& p) {
    TLabel::Paint(p);
    DrawLabelBorder(p, *this, ShowBorder);
}

// ── Any tag ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TDataLabel2::Loaded() {
    if (!IsDesigning()) ShowText();
    TLabel::Loaded();
}

void TDataLabel2::ForgetValues() {
    TBound::ForgetValues();
    value = {};
    ShowText();
}

std::vector<TLink> TDataLabel2::Links() {
    SetVisible(true);
    return {{DataLink.FieldName.Name, [this](const TFieldValue& v) { value = v; }},
            {VisibleLink.FieldName.Name, [this](const TFieldValue& v) { SetVisible(bool(v.Raw) != InvertVisible); }}};
}

QString TDataLabel2::ValueText() const {
    if (LacksValue(value)) return {};
    if (DataType == fdtBool) {
        const QString& own = value.Raw ? TextTrue : TextFalse;
        return own.isEmpty() ? TextByPattern(value, {}) : own;
    }
    try {
        return TextByPattern(value.Kind == fdtStr ? TFieldValue::Of(Literal(value.Text)) : value, DataFormat);
    } catch (const EError&) {
        return u"Ошибка формата данных"_s;
    }
}

void TDataLabel2::ShowText() {
    QString text = ValueText();
    if (text.isEmpty()) text = TextDefault;
    SetCaption(text.isEmpty() && IsBlank() && !DataLink.FieldName.IsEmpty() ? NoValueText : text);
}

void TDataLabel2::Paint(QPainter& p) {
    TLabel::Paint(p);
    DrawLabelBorder(p, *this, BorderShow, BorderColor, BorderWidth);
}

void TDataLabel2::CheckDesign(QStringList& problems) {
    if (DataLink.FieldName.IsEmpty() || DataType == fdtBool || DataType == fdtFB) return;
    if (DataType == fdtUnknown) {
        problems << u"Не задан тип данных."_s;
        return;
    }
    try {
        TextByPattern({DataType}, DataFormat);
    } catch (const EError&) {
        problems << u"Ошибка формата данных."_s;
    }
}

// ── Their tables ────────────────────────────────────────────────────────────────────────────────────────────────────

const TClassInfo TBlockFieldLabel::Info = Published<TBlockFieldLabel>(
    "TBlockFieldLabel", TLabel::Info, {P<&TBlockFieldLabel::FieldIdentity>("FieldIdentity")});
const TClassInfo TDataAnalogField::Info =
    Published<TDataAnalogField>("TDataAnalogField", TBlockFieldLabel::Info,
                                {
                                    P<&TDataAnalogField::DataFormat, &TDataAnalogField::SetDataFormat>("DataFormat"),
                                    P<&TDataAnalogField::ZeroAsEmpty, &TDataAnalogField::ShowSample>("ZeroAsEmpty"),
                                    P<&TDataAnalogField::EU, &TDataAnalogField::ShowSample>("EU"),
                                    P<&TDataAnalogField::ShowBorder, &TDataAnalogField::ShowSample>("ShowBorder"),
                                });
const TClassInfo TDataStringField::Info = Published<TDataStringField>(
    "TDataStringField", TBlockFieldLabel::Info, {P<&TDataStringField::oldFieldName>("FieldName").Old()});

const TClassInfo TDataLabel2::Info =
    Published<TDataLabel2>("TDataLabel2", TLabel::Info,
                           {
                               Hide("Caption"),
                               P<&TDataLabel2::DataLink>("DataLink"),
                               P<&TDataLabel2::VisibleLink>("VisibleLink"),
                               P<&TDataLabel2::DataType, &TDataLabel2::DataTypeSet>("DataType"),
                               P<&TDataLabel2::DataFormat>("DataFormat"),
                               P<&TDataLabel2::TextTrue>("TextTrue"),
                               P<&TDataLabel2::TextFalse>("TextFalse"),
                               P<&TDataLabel2::TextDefault, &TDataLabel2::ShowText>("TextDefault"),
                               P<&TDataLabel2::InvertVisible>("InvertVisible"),
                               P<&TDataLabel2::BorderShow>("BorderShow"),
                               P<&TDataLabel2::BorderColor>("BorderColor"),
                               P<&TDataLabel2::BorderWidth>("BorderWidth").Pixels(),
                           });
