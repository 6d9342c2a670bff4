#include "frames/elements/cells/text_cells.h"

#include "frames/kernel/text_line.h"

void TFieldInterpretor::SetDataType(TStorage type) {
    if (type < fdtBool || type > fdtStr) throw EValue(u"Неверное значение свойства"_s);
    DataType = type;
}

void TFieldInterpretor::SetFormat(const TFloatFormat& format) {
    if (format == Format) return;
    format.Check(1234.56789, u"'%s' - неверный формат");
    Format = format;
}

QString TFieldInterpretor::FormatValue(const TFieldValue& v) const {
    if (v.Kind == fdtUnknown || v.Kind == fdtStr) return v.Text;
    if (v.Kind == fdtBool) return v.Raw ? BoolTrue : BoolFalse;
    if (ZeroAsEmpty && v.Number() == 0) return {};
    return v.Kind == fdtFloat ? Format(v.Number()) : v.ToText();
}

QString TSimpleVOLQCellInfo::ShownText() const {
    if (!IsUnbound()) return text;
    return IsDesigning() ? u"<Нет данных>"_s : QString();
}

void TSimpleVOLQCellInfo::Unbind() {
    TBaseVOLQCellInfo::Unbind();
    Changed();
}

void TSimpleVOLQCellInfo::Draw(QPainter& p, const QRect& r) {
    p.fillRect(r, Interpretor.BackGroundColor);
    DrawTextInRect(p, Interpretor.Font, ShownText(), r, Align, VertAlign,
                   Interpretor.DataType == fdtStr ? 0 : KeepsDigits);
}

void TLabelCellInfo::Draw(QPainter& p, const QRect& r) {
    p.fillRect(r, BGColor);
    DrawTextInRect(p, Font, Caption, r, Align, VertAlign);
}

const TClassInfo TFieldInterpretor::Info = PublishedObject(
    "TFieldInterpretor", {
                             P<&TFieldInterpretor::DataType, &TFieldInterpretor::SetDataType>("DataType"),
                             P<&TFieldInterpretor::Format, &TFieldInterpretor::SetFormat>("Format"),
                             P<&TFieldInterpretor::BoolFalse>("BoolFalse"),
                             P<&TFieldInterpretor::BoolTrue>("BoolTrue"),
                             P<&TFieldInterpretor::BackGroundColor>("BackGroundColor"),
                             P<&TFieldInterpretor::Font>("Font"),
                             P<&TFieldInterpretor::ZeroAsEmpty>("ZeroAsEmpty"),
                         });

const TClassInfo TSimpleVOLQCellInfo::Info = Published<TSimpleVOLQCellInfo>(
    "TSimpleVOLQCellInfo", TBaseVOLQCellInfo::Info,
    {
        P<&TSimpleVOLQCellInfo::Menu>("Menu"),
        P<&TSimpleVOLQCellInfo::Align>("Align").Always(),
        P<&TSimpleVOLQCellInfo::VertAlign>("VertAlign").Always(),
        P<&TSimpleVOLQCellInfo::Interpretor, &TSimpleVOLQCellInfo::InterpretorSet>("Interpretor"),
        P<&TSimpleVOLQCellInfo::Field>("Field"),
    });

const TClassInfo TLabelCellInfo::Info = Published<TLabelCellInfo>("TLabelCellInfo", TCustomVOLQCellInfo::Info,
                                                                  {
                                                                      P<&TLabelCellInfo::Caption>("Caption"),
                                                                      P<&TLabelCellInfo::Align>("Align"),
                                                                      P<&TLabelCellInfo::VertAlign>("VertAlign"),
                                                                      P<&TLabelCellInfo::BGColor>("BGColor"),
                                                                      P<&TLabelCellInfo::Font>("Font"),
                                                                  });
