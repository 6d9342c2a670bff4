#include "frames/elements/indicators/data_label.h"

void TQvDrawLabel::SetCurrentValue(double v) {
    if (v == CurrentValue) return;
    CurrentValue = v;
    ShowValue();
}

void TQvDrawLabel::SetEUText(const QString& text) {
    if (text == unit) return;
    unit = text;
    ShowValue();
}

void TQvDrawLabel::SetValueFormat(const TFloatFormat& format) {
    if (format == ValueFormat) return;
    const QString text = format.Check(CurrentValue, u"'%s' неверное значение формата");
    ValueFormat = format;
    SetCaption(text + unit);
}

// The setters pass over a value that equals the default, which would leave the stored caption standing.
void TQvDrawLabel::Loaded() {
    if (!IsDesigning()) ShowValue();
}

void TQvDrawLabel::ShowValue() {
    SetCaption(ValueFormat(CurrentValue) + unit);
}

TColor TQvDrawLabel::StateColor() const {
    if (CurrentValue < LowAlarmValue || CurrentValue > HighAlarmValue) return AlarmColor;
    return CurrentValue < LowWarningValue || CurrentValue > HighWarningValue ? WarningColor : NormalColor;
}

void TDataLabel::ForgetValues() {
    TBound::ForgetValues();
    SetEUText({});
    if (HideIfNoAlarm && !BindToField && !IsDesigning()) SetVisible(true);  // hidden, it would say that all is well
}

std::vector<TLink> TDataLabel::Links() {
    const TDataSource& source = *DataSource();
    if (BindToField) {
        const int tag = source.Find(FbName.Name);
        if (tag >= 0 && source.Kind(tag) != fdtFloat) return {};
        return {{FbName.Name, &CurrentValue}};
    }
    if (FbName.IsEmpty()) return {};
    const int fb = ShowEU ? source.FbNumber(FbName.Name) : 0;
    SetEUText(fb ? u' ' + source.Unit(fb) : QString());
    return {TLink(FbName.Field(u"XI"), &CurrentValue).Needed(),
            {FbName.Field(u"XAHH"), &highHigh},
            {FbName.Field(u"XALL"), &lowLow},
            {FbName.Field(u"XAH"), &high},
            {FbName.Field(u"XAL"), &low}};
}

void TDataLabel::CheckDesign(QStringList& problems) {
    const int tag = BindToField && IsConnected() ? DataSource()->Find(FbName.Name) : -1;
    if (tag >= 0 && DataSource()->Kind(tag) != fdtFloat)
        problems << Format(u"%s - не вещественное поле, его показывает элемент «Поле».", FbName.Name);
}

void TDataLabel::ValuesTaken() {
    ShowValue();
    if (HideIfNoAlarm && !BindToField) SetVisible(highHigh || lowLow || high || low);
}

TColor TDataLabel::StateColor() const {
    return highHigh || lowLow ? AlarmColor : high || low ? WarningColor : NormalColor;
}

void TDataLabel::PaintFramed(QPainter& p, const QString& text, TColor paper) {
    constexpr int margin = 3;  // between the number and its frame, where there is room for it
    PaintText(p, text, paper, DrawFrame && TextWidth() + 2 * margin <= Width ? margin : 0);
    if (!DrawFrame) return;
    p.setPen(Qt::black);
    p.setBrush(Qt::NoBrush);
    p.drawRect(ClientRect().adjusted(0, 0, -1, -1));
}

TMenuRows TDataLabel::MenuRows() {
    TMenuRow detail = DetailRow(FbName.Name, ForceShowDetail);
    detail.Visible = ForceShowDetail && !BindToField;
    return {detail, DetailFrameRow(*this)};
}

const TClassInfo TQvDrawLabel::Info =
    Published<TQvDrawLabel>("TQvDrawLabel", TLabel::Info,
                            {
                                Hide("AutoSize"),
                                Hide("Color"),
                                Hide("Layout"),
                                Hide("ParentColor"),
                                Hide("ShowAccelChar"),
                                Hide("Transparent"),
                                Hide("WordWrap"),
                                P<&TQvDrawLabel::NormalColor>("NormalColor"),
                                P<&TQvDrawLabel::AlarmColor>("AlarmColor"),
                                P<&TQvDrawLabel::WarningColor>("WarningColor"),
                                P<&TQvDrawLabel::LowWarningValue>("LowWarningValue").Always(),
                                P<&TQvDrawLabel::HighWarningValue>("HighWarningValue").Always(),
                                P<&TQvDrawLabel::LowAlarmValue>("LowAlarmValue").Always(),
                                P<&TQvDrawLabel::HighAlarmValue>("HighAlarmValue").Always(),
                                P<&TQvDrawLabel::CurrentValue, &TQvDrawLabel::SetCurrentValue>("CurrentValue").Always(),
                                P<&TQvDrawLabel::ValueFormat, &TQvDrawLabel::SetValueFormat>("ValueFormat").Always(),
                            });

const TClassInfo TDataLabel::Info =
    Published<TDataLabel>("TDataLabel", TQvDrawLabel::Info,
                          {
                              P<&TDataLabel::FbName>("FbName"),
                              P<&TDataLabel::BindToField, &TDataLabel::BindToFieldSet>("BindToField").Always(),
                              P<&TDataLabel::DetailFramePath>("DetailFramePath"),
                              P<&TDataLabel::ShowEU>("ShowEU").Always(),
                              P<&TDataLabel::DrawFrame, &TDataLabel::DrawFrameSet>("DrawFrame").Always(),
                              P<&TDataLabel::FrameColor>("FrameColor").Always(),
                              P<&TDataLabel::HideIfNoAlarm>("HideIfNoAlarm"),
                              P<&TDataLabel::ForceShowDetail>("ForceShowDetail"),
                              P<&TDataLabel::ParentColor, &TDataLabel::FollowParent>("ParentColor"),
                              P<&TDataLabel::Transparent>("Transparent"),
                          });
