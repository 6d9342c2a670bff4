#include "screenwright/editors/value_editors.h"

#include <cmath>
#include <limits>

#include "base/pattern.h"
#include "screenwright/designer.h"
#include "screenwright/editors/registration.h"

namespace {

class TFloatProperty : public TQvPropertyEditor {
public:
    using TQvPropertyEditor::TQvPropertyEditor;

    QString GetValue() const override {
        const double number = Value().Real();
        if (IsDateTime()) return number == 0 ? QString() : FormatDateTime(u"dd.mm.yyyy hh:nn:ss", number);
        return FormatGeneral(number, IsSingle() ? 7 : 15);
    }
    void SetValue(const QString& typed) override {
        const QString text = typed.trimmed();
        if (IsDateTime()) {
            const std::optional<TDateTime> moment = text.isEmpty() ? 0 : ParseDateTime(text);
            if (!moment) throw EConvertError(Format(u"«%s» — не дата и время", text));
            return Set(TReal{*moment, 'd'});
        }
        const std::optional<double> number = ParseFloat(text);
        if (!number || !std::isfinite(*number))
            throw EConvertError(Format(u"«%s» — не число. Дробная часть отделяется точкой.", text));
        if (IsSingle() && std::abs(*number) > std::numeric_limits<float>::max())
            throw ERangeError(Format(u"Число %s слишком велико", text));
        Set(*number);
    }

private:
    bool IsSingle() const { return &Prop.Type() == &TTypeOf<float>::Type(); }
    bool IsDateTime() const {
        const TValue v = Value();
        return v.If<TReal>() && v.If<TReal>()->Form == 'd';
    }
};

class TSetElementProperty : public TQvPropertyEditor {
public:
    TSetElementProperty(const TEditorPlace& at, QString element) : TQvPropertyEditor(at), element(std::move(element)) {}

    QString GetDisplayName() const override { return element; }
    int GetAttributes() const override { return paValueList; }
    QString GetValue() const override { return TValue(Members().contains(element)).Ident(); }
    QStringList GetValues() const override { return TTypeOf<bool>::Type().Names; }
    void SetValue(const QString& text) override {
        const QStringList before = Members();
        TIdentSet set;
        for (const QString& name : Prop.Type().Names)
            if (name == element ? SameText(text.trimmed(), u"True") : before.contains(name)) set.Names << name;
        Set(set);
    }

private:
    QStringList Members() const {
        const TValue v = Value();
        return v.If<TIdentSet>() ? v.If<TIdentSet>()->Names : QStringList();
    }

    const QString element;
};

class TSetProperty : public TQvPropertyEditor {
public:
    using TQvPropertyEditor::TQvPropertyEditor;

    int GetAttributes() const override { return paSubProperties | paReadOnly; }
    QString GetValue() const override { return Value().Show(); }
    void SetValue(const QString& text) override { Set(TIdentSet{SplitWords(text, u"[], ")}); }

protected:
    TQvPropEditorList CreateSubEditors() const override {
        TQvPropEditorList rows;
        for (const QString& name : Prop.Type().Names)
            rows.push_back(std::make_shared<TSetElementProperty>(TEditorPlace{Instance, &Prop, Level + 1}, name));
        return rows;
    }
};

class TComponentNameProperty : public TQvPropertyEditor {
public:
    using TQvPropertyEditor::TQvPropertyEditor;

    int GetAttributes() const override { return paNotNestable; }
    QString GetValue() const override { return Instance.Component()->Name; }
    void SetValue(const QString& text) override {
        Instance.Component()->Rename(text.trimmed());
        Designer::Modified(*Instance.Component());
    }
};

// A reference to another component of the frame; it expands into the rows of that one.
class TComponentProperty : public TQvPropertyEditor {
public:
    using TQvPropertyEditor::TQvPropertyEditor;

    int GetAttributes() const override { return paValueList | paSortList | (Value().IsNull() ? 0 : paSubProperties); }
    QString GetValue() const override { return Value().IsNull() ? QString() : Value().Ident(); }
    QStringList GetValues() const override {
        QStringList names;
        Root().ForEach([&](TComponent& c) {
            if (MayName(&c)) names << c.Name;
        });
        return names;
    }
    void SetValue(const QString& text) override {
        if (text.trimmed().isEmpty()) return Value().IsNull() ? void() : Set(TIdent{u"nil"_s});
        const TComponent* named = Root().Find(text.trimmed());
        if (!MayName(named)) throw EValue(WrongValueText);
        Set(TIdent{named->Name});
    }

protected:
    TValue SubEditorsSource() const override { return Value(); }
    TQvPropEditorList CreateSubEditors() const override {
        TComponent* target = Root().Find(GetValue());
        if (!target) return {};
        TQvPropEditorList rows = CreatePropertyEditors(TInstance(*target), Level + 1);
        std::erase_if(rows, [](const TEditorPtr& row) { return row->Attributes() & paNotNestable; });
        return rows;
    }

private:
    TComponent& Root() const { return Instance.Component()->Root(); }
    bool MayName(const TComponent* c) const {
        return c && c->Parent() && !c->Name.isEmpty() && c->Class().Is(*Prop.Type().Class);
    }
};

}  // namespace

void TIntegerProperty::SetValue(const QString& typed) {
    const QString text = typed.trimmed();
    const TType& type = Prop.Type();
    for (const QString& name : type.Names)
        if (SameText(name, text)) return Set(TIdent{name});
    bool isNumber = false;
    qint64 number = text.startsWith(u'$') ? text.sliced(1).toUInt(&isNumber, 16) : text.toLongLong(&isNumber);
    if (!isNumber) throw EConvertError(Format(u"«%s» — не целое число", text));
    if (text.startsWith(u'$') && type.Min < 0) number = qint32(number);  // system colours have the highest bit
    if (number < type.Min || number > type.Max)
        throw ERangeError(Format(u"Значение %d лежит вне пределов от %d до %d", number, type.Min, type.Max));
    Set(number);
}

void TEnumProperty::SetValue(const QString& text) {
    for (const QString& name : GetValues())
        if (SameText(name, text.trimmed())) return Set(TIdent{name});
    throw EValue(u"Недопустимое значение свойства."_s);
}

void TEnumProperty::Edit() {
    const QStringList names = GetValues();
    SetValue(names[(names.indexOf(GetValue()) + 1) % names.size()]);
}

int TClassProperty::GetAttributes() const {
    return paReadOnly | (Prop.Inner && !Prop.Type().Class->Props().empty() ? paSubProperties : 0);
}

TQvPropEditorList TClassProperty::CreateSubEditors() const {
    return CreatePropertyEditors(Inner(), Level + 1);
}

void RegisterValueEditors() {
    RegisterDefaultEditor(tkInt, &EditorOf<TIntegerProperty>);
    RegisterDefaultEditor(tkFloat, &EditorOf<TFloatProperty>);
    RegisterDefaultEditor(tkText, &EditorOf<TStringProperty>);
    RegisterDefaultEditor(tkEnum, &EditorOf<TEnumProperty>);
    RegisterDefaultEditor(tkSet, &EditorOf<TSetProperty>);
    RegisterDefaultEditor(tkObject, &EditorOf<TClassProperty>);
    RegisterDefaultEditor(tkRef, &EditorOf<TComponentProperty>);
    RegisterPropertyEditor<TComponentName, TComponentNameProperty>();
}
