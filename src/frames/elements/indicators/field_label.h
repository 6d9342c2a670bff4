// Labels that show one field of any block as text.
#pragma once

#include "frames/elements/library/label.h"
#include "frames/kernel/element.h"

// Shows also a field that has no tag, which it reads from the block itself.
class TBlockFieldLabel : public TLabel {
public:
    static const TClassInfo Info;

    TFieldIdentity FieldIdentity;

    void Loaded() override;
    void ForgetValues() override;
    void Bind() override;
    void Unbind() override { isBound = false; }
    void Refresh() override;
    bool IsBlank() const override { return LacksValue(value) && !IsDesigning(); }
    void CheckDesign(QStringList& problems) override;

protected:
    bool ShowsValue() const override { return kind == fdtFloat; }
    TBlockFieldLabel(const char* linkName, TStorage kind) : FieldIdentity(linkName, quint16(1 << kind)), kind(kind) {}
    virtual QString TextOf(const TFieldValue& v) const = 0;

private:
    const TStorage kind;
    TFieldValue value;
    int tag = -1;
    bool isBound = false;
};

class TDataAnalogField : public TBlockFieldLabel {
public:
    static const TClassInfo Info;
    TDataAnalogField() : TBlockFieldLabel("AnalogField", fdtFloat) {}

    TFloatFormat DataFormat{u"0.00"_s};
    bool ZeroAsEmpty = false, ShowBorder = false;
    QString EU;  // the unit behind the number

    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override { Paint(p); }  // its caption is dashes then

protected:
    QString TextOf(const TFieldValue& v) const override;

private:
    QString NumberText(double v) const;
    void ShowSample();
    void SetDataFormat(const TFloatFormat& format);
};

class TDataStringField : public TBlockFieldLabel {
public:
    static const TClassInfo Info;
    TDataStringField() : TBlockFieldLabel("StringField", fdtStr) {}

protected:
    QString TextOf(const TFieldValue& v) const override { return Literal(v.Text); }

private:
    QString oldFieldName;  // old frames hold one; it means nothing
};

// Any tag by a pattern of Format, or by two texts. A Boolean field can hide it.
class TDataLabel2 : public TBound<TLabel> {
public:
    static const TClassInfo Info;
    TDataLabel2() { AutoSize = false; }

    TFieldIdentity DataLink{"DataLink", 1 << fdtByte}, VisibleLink{"VisibleLink", 1 << fdtBool};
    TStorage DataType = fdtUnknown;
    QString DataFormat;  // "%.1f т/ч"
    QString TextTrue, TextFalse;
    QString TextDefault;  // without a value, and for an empty text
    bool InvertVisible = false, BorderShow = false;
    TColor BorderColor = clBlack;
    qint32 BorderWidth = 1;

    void Loaded() override;
    void ForgetValues() override;
    bool IsBlank() const override { return LacksValue(value) && !IsDesigning(); }
    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override { Paint(p); }
    void CheckDesign(QStringList& problems) override;

protected:
    std::vector<TLink> Links() override;
    void ValuesTaken() override { ShowText(); }
    bool ShowsValue() const override { return DataType != fdtStr && DataType != fdtBool; }

private:
    QString ValueText() const;
    void ShowText();
    void DataTypeSet() { DataLink.Kinds = quint16(1 << DataType); }

    TFieldValue value;
};
