// Cells that show a text: the value of a field, or a fixed caption.
#pragma once

#include "frames/elements/cells/data_cell.h"

// How a data cell reads its field, and what text and look the value gets.
struct TFieldInterpretor : TObj {
    static const TClassInfo Info;

    TStorage DataType = fdtBool;
    TFloatFormat Format{u"0.00"_s};
    QString BoolFalse = u"False"_s, BoolTrue = u"True"_s;
    TColor BackGroundColor = clWhite;
    TFont Font;
    bool ZeroAsEmpty = false;

    QString FormatValue(const TFieldValue& v) const;  // empty for one of unknown kind

private:
    void SetDataType(TStorage type);
    void SetFormat(const TFloatFormat& format);
};

// Unlike other elements it does not keep its value when the link is lost: it goes empty.
class TSimpleVOLQCellInfo : public TBaseVOLQCellInfo {
public:
    static const TClassInfo Info;

    TRef<TPopupMenu> Menu{*this};
    TAlignment Align = taLeftJustify;
    TTextVertAlignment VertAlign = vrtTopJustify;
    TFieldInterpretor Interpretor;

    QString ShownText() const;

    void Unbind() override;
    void Draw(QPainter& p, const QRect& r) override;
    TComponent* ContextMenu() override { return Menu.Get(); }

protected:
    void ValuesTaken() override { text = Interpretor.FormatValue(Value()); }

private:
    void InterpretorSet() { SetDataType(Interpretor.DataType); }

    QString text;
};

class TLabelCellInfo : public TCustomVOLQCellInfo {
public:
    static const TClassInfo Info;

    QString Caption;
    TAlignment Align = taLeftJustify;
    TTextVertAlignment VertAlign = vrtCenter;
    TColor BGColor = clWhite;
    TFont Font;

    void Draw(QPainter& p, const QRect& r) override;
    TComponent* ContextMenu() override { return nullptr; }
};
