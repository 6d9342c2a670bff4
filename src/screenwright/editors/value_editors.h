// The editors that a property gets by its kind, and on which the special ones build. A value reads as in the frame
// file, without quotes.
#pragma once

#include "screenwright/inspector/property_editor.h"

// Also numbers that have names: colours, cursors, character sets. "$FF" is read as hexadecimal.
class TIntegerProperty : public TQvPropertyEditor {
public:
    using TQvPropertyEditor::TQvPropertyEditor;
    int GetAttributes() const override { return GetValues().isEmpty() ? 0 : paValueList; }
    QString GetValue() const override { return Value().Show(); }
    void SetValue(const QString& text) override;
    QStringList GetValues() const override { return Prop.Type().Names; }
};

class TStringProperty : public TQvPropertyEditor {
public:
    using TQvPropertyEditor::TQvPropertyEditor;
    QString GetValue() const override { return Value().Text(); }
    void SetValue(const QString& text) override { Set(text); }
};

class TEnumProperty : public TQvPropertyEditor {
public:
    using TQvPropertyEditor::TQvPropertyEditor;
    int GetAttributes() const override { return paValueList | paDialog; }
    QString GetValue() const override { return Value().Ident(); }
    void SetValue(const QString& text) override;
    QStringList GetValues() const override { return Prop.Type().Names; }
    void Edit() override;  // steps to the next value
};

// What is not typed: a nested object, and by its heirs lists and pictures.
class TClassProperty : public TQvPropertyEditor {
public:
    using TQvPropertyEditor::TQvPropertyEditor;
    int GetAttributes() const override;
    QString GetValue() const override { return Format(u"[%s]", TypeName()); }
    void SetValue(const QString&) override {}

protected:
    virtual QString TypeName() const { return QString::fromLatin1(Prop.Type().Name); }
    TQvPropEditorList CreateSubEditors() const override;
    TInstance Inner() const { return Instance.Nested(Prop); }
};

// A list of texts that is edited in a dialog.
class TTextsProperty : public TClassProperty {
public:
    using TClassProperty::TClassProperty;
    int GetAttributes() const override { return paReadOnly | paDialog; }

protected:
    QString TypeName() const override { return u"TStrings"_s; }
    void SetTexts(const QStringList& texts) const { Set(TTypeOf<QStringList>::Put(texts)); }
};

inline const QString WrongValueText = u"Неверное значение свойства"_s;
