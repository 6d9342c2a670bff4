// One row of the inspector: it turns a property into a text and back, and may offer a list of values, a dialog, or rows
// below itself. Which editor a property gets follows from its type, so a new element needs nothing here; a new type
// with a dialog of its own is a line of RegisterPropertyEditor.
#pragma once

#include <QPainter>

#include "screenwright/inspector/instance.h"

enum TPropertyAttribute : quint8 {
    paValueList = 1,
    paSubProperties = 2,
    paDialog = 4,      // Edit does something
    paAutoUpdate = 8,  // the text is set while it is typed
    paReadOnly = 32,   // the text cannot be typed
    paSortList = 64,
    paNotNestable = 128,  // no row below a reference to its component
};

class TQvPropertyEditor;
using TEditorPtr = std::shared_ptr<TQvPropertyEditor>;  // whoever runs a dialog holds it, whatever happens to the rows
using TQvPropEditorList = std::vector<TEditorPtr>;

struct TEditorPlace {
    TInstance Instance;
    const TProp* Prop;
    int Level = 0;
};

class TQvPropertyEditor {
public:
    explicit TQvPropertyEditor(const TEditorPlace& at) : Instance(at.Instance), Prop(*at.Prop), Level(at.Level) {}
    virtual ~TQvPropertyEditor() = default;

    const TInstance Instance;
    const TProp& Prop;
    const int Level;

    virtual QString GetDisplayName() const { return GetName(); }
    virtual int GetAttributes() const { return 0; }
    virtual QString GetValue() const;
    virtual void SetValue(const QString& text);  // throws when the text is refused; nothing is set then
    virtual QStringList GetValues() const { return {}; }
    virtual void Edit() {}

    // A line of the list of values, and the value in its row.
    virtual int ListMeasureHeight(int usual) const { return usual; }
    virtual void ListDrawValue(const QString& text, QPainter& p, const QRect& r, bool isSelected) const;

    QString GetName() const { return QString::fromLatin1(Prop.Name); }
    QString GetVisualValue() const { return Instance.Exists() ? GetValue() : QString(); }
    int Attributes() const { return Prop.IsReadOnly ? paReadOnly : GetAttributes(); }

    bool IsExpanded() const { return !subEditors.empty(); }
    void SetExpanded(bool on);
    const TQvPropEditorList& SubEditors();  // made anew when what they show has been replaced

protected:
    virtual TQvPropEditorList CreateSubEditors() const { return {}; }
    virtual TValue SubEditorsSource() const { return {}; }  // the rows below stay for as long as this is the same

    TValue Value() const { return Instance.Get(GetName()); }
    void Set(const TValue& v) const { Instance.Set(GetName(), v); }

private:
    TQvPropEditorList subEditors;
    TValue expandedFrom;
};

using TEditorClass = TEditorPtr (*)(const TEditorPlace&);  // null: such properties get no row
template <class T>
TEditorPtr EditorOf(const TEditorPlace& at) {
    return std::make_shared<T>(at);
}

// For a type and its heirs; with a class only in that class and its heirs, and then perhaps only for one property. The
// most specific registration holds, and among equals the latest.
void RegisterPropertyEditor(const TType& type, const TClassInfo* owner, const char* name, TEditorClass editor);
void RegisterDefaultEditor(TTypeKind kind, TEditorClass editor);  // where no registration fits
template <class TProperty, class TEditor>
void RegisterPropertyEditor(const TClassInfo* owner = nullptr, const char* name = nullptr) {
    RegisterPropertyEditor(TTypeOf<TProperty>::Type(), owner, name, &EditorOf<TEditor>);
}

TEditorClass GetEditorClass(const TProp& prop, const TClassInfo& owner);
TQvPropEditorList CreatePropertyEditors(const TInstance& instance, int level);  // sorted by name

// The name of a component is in no table, yet it has a row.
struct TComponentName : QString {};
