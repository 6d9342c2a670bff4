#include "screenwright/inspector/property_editor.h"

#include <algorithm>
#include <map>

#include "base/ask.h"

namespace {

const QString noEditorText = u"[*Editor not defined*]"_s;

struct TQvPropertyClassRec {
    const TType* Type;
    const TClassInfo* Owner;
    const char* Name;
    TEditorClass Editor;
};
std::vector<TQvPropertyClassRec> editorRegistrations;  // the newest first
std::map<TTypeKind, TEditorClass> defaultEditors;

bool IsHeirType(const TType& type, const TType& base) {
    return type.Kind == base.Kind && type.Class && base.Class && type.Class->Is(*base.Class);
}

bool Suits(const TQvPropertyClassRec& r, const TProp& prop, const TClassInfo& owner) {
    return (r.Type == &prop.Type() || IsHeirType(prop.Type(), *r.Type)) && (!r.Owner || owner.Is(*r.Owner)) &&
           (!r.Name || qstricmp(r.Name, prop.Name) == 0);
}

bool HasAdvantage(const TQvPropertyClassRec& r, const TQvPropertyClassRec& best, const TType& type) {
    return (r.Owner && !best.Owner) || (r.Name && !best.Name) ||
           (r.Type != best.Type && (r.Type == &type || IsHeirType(*r.Type, *best.Type))) ||
           (r.Owner && r.Owner != best.Owner && r.Owner->Is(*best.Owner));
}

}  // namespace

QString TQvPropertyEditor::GetValue() const {
    return noEditorText;
}

void TQvPropertyEditor::SetValue(const QString&) {
    Ask(akInfo, noEditorText);
}

void TQvPropertyEditor::ListDrawValue(const QString& text, QPainter& p, const QRect& r, bool) const {
    p.drawText(r.adjusted(2, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine, text);
}

void TQvPropertyEditor::SetExpanded(bool on) {
    if (on == IsExpanded()) return;
    subEditors.clear();
    if (!on || !Instance.Exists() || !(Attributes() & paSubProperties)) return;
    expandedFrom = SubEditorsSource();
    subEditors = CreateSubEditors();
}

const TQvPropEditorList& TQvPropertyEditor::SubEditors() {
    if (IsExpanded() && (!Instance.Exists() || SubEditorsSource() != expandedFrom)) {
        SetExpanded(false);
        SetExpanded(true);
    }
    return subEditors;
}

void RegisterPropertyEditor(const TType& type, const TClassInfo* owner, const char* name, TEditorClass editor) {
    editorRegistrations.insert(editorRegistrations.begin(), {&type, owner, owner ? name : nullptr, editor});
}

void RegisterDefaultEditor(TTypeKind kind, TEditorClass editor) {
    defaultEditors[kind] = editor;
}

TEditorClass GetEditorClass(const TProp& prop, const TClassInfo& owner) {
    const TQvPropertyClassRec* best = nullptr;
    for (const TQvPropertyClassRec& r : editorRegistrations)
        if (Suits(r, prop, owner) && (!best || HasAdvantage(r, *best, prop.Type()))) best = &r;
    if (best) return best->Editor;
    const auto byKind = defaultEditors.find(prop.Type().Kind);
    return byKind == defaultEditors.end() ? &EditorOf<TQvPropertyEditor> : byKind->second;
}

TQvPropEditorList CreatePropertyEditors(const TInstance& instance, int level) {
    static const TProp nameRow{"Name", &TTypeOf<TComponentName>::Type};
    std::vector<const TProp*> rows = instance.Class().Props();
    std::erase_if(rows, [](const TProp* p) { return p->IsLast || p->Store == psOld; });
    if (instance.IsComponent()) rows.push_back(&nameRow);
    std::ranges::sort(rows, [](const TProp* a, const TProp* b) { return qstricmp(a->Name, b->Name) < 0; });

    TQvPropEditorList editors;
    for (const TProp* p : rows)
        if (const TEditorClass make = GetEditorClass(*p, instance.Class()))
            editors.push_back(make({instance, p, level}));
    return editors;
}
