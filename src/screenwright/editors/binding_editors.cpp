// What ties an element to something outside its frame: blocks, fields and tags of the plant, other frames, files.
#include <QApplication>
#include <QDir>

#include "base/folders.h"
#include "frames/dialogs/fb_name_dialog.h"
#include "grid/dialogs/dialogs.h"
#include "screenwright/editors/picker.h"
#include "screenwright/editors/registration.h"
#include "screenwright/editors/value_editors.h"

namespace {

// A binding is an object with one property, its name; the row shows that name under the binding's link name.
template <class TIdentity, auto List, auto Pick>
class TIdentityProp : public TClassProperty {
public:
    using TClassProperty::TClassProperty;

    QString GetDisplayName() const override { return QString::fromLatin1(Binding().LinkName); }
    int GetAttributes() const override { return paValueList | paDialog; }
    QString GetValue() const override { return Inner().Get(NameRow()).Text(); }
    void SetValue(const QString& text) override { Inner().Set(NameRow(), text.trimmed()); }
    QStringList GetValues() const override { return List(Binding()); }
    void Edit() override {
        if (const std::optional<QString> name = Pick(Binding())) SetValue(*name);
    }

private:
    const TIdentity& Binding() const { return Instance.Object<TIdentity>(GetName()); }
    static QString NameRow() { return QString::fromLatin1(TIdentity::Info.Own.front().Name); }
};
using TFbIdentityProp = TIdentityProp<TFbIdentity, ListFbNames, PickFbName>;
using TFieldIdentityProp = TIdentityProp<TFieldIdentity, ListFieldNames, PickFieldName>;

class TFbNameProp : public TStringProperty {
public:
    using TStringProperty::TStringProperty;

    int GetAttributes() const override { return paDialog; }
    void Edit() override {
        const QString shown = GetValue();  // another project may bring another one meanwhile, which an OK must not undo
        if (QString name = shown; EditNodeName(name, QApplication::activeWindow()) && name != shown) SetValue(name);
    }
};

class TDataPathProp : public TStringProperty {
public:
    using TStringProperty::TStringProperty;

    int GetAttributes() const override { return paDialog; }
    void Edit() override {
        TStorage kind = fdtUnknown;
        TTypeOf<TStorage>::Take(kind, Instance.Get(u"DataType"));
        if (const std::optional<QString> path = PickDataPath(kind)) SetValue(*path);
    }
};

class TDataTypeProp : public TEnumProperty {
public:
    using TEnumProperty::TEnumProperty;

    QStringList GetValues() const override {
        const QStringList all = TEnumProperty::GetValues();
        if (!Instance.Class().Is(TDataTagLink::Info)) return all;
        QStringList allowed;
        for (int kind = 0; kind < all.size(); ++kind)
            if (Instance.Object<TDataTagLink>({}).Kinds >> kind & 1) allowed << all[kind];
        return allowed;
    }
    void Edit() override {}  // another type may cost the element its binding, which no double click should
};

class TDetailPathProp : public TStringProperty {
public:
    using TStringProperty::TStringProperty;

    int GetAttributes() const override { return paValueList | paDialog; }
    QStringList GetValues() const override { return QDir(Folder()).entryList({u"*.dk"_s}, QDir::Files); }
    void Edit() override {
        const QString present = ResolvePath(GetValue(), Folder());
        const QString start = QFileInfo(present).isFile() ? present : Folder();
        const QString file = AskToOpen(QApplication::activeWindow(), {}, start, {u"Формы проекта (*.dk)"_s}).Name;
        if (file != present && file.startsWith(Folder() + u'/')) SetValue(StoredPath(file, Folder()));
    }

private:
    static QString Folder() { return QDir(ResolvePath(u"Kadrs")).absolutePath(); }
};

class TFileNameProperty : public TStringProperty {
public:
    using TStringProperty::TStringProperty;

    int GetAttributes() const override { return paDialog; }
    void Edit() override {
        const QString file =
            AskToOpen(QApplication::activeWindow(), {}, DataFolders().value(0), {u"All Files (*.*)"_s}).Name;
        if (!file.isEmpty()) SetValue(file);
    }
};

}  // namespace

void RegisterBindingEditors() {
    RegisterPropertyEditor<TFbIdentity, TFbIdentityProp>();
    RegisterPropertyEditor<TFieldIdentity, TFieldIdentityProp>();
    RegisterPropertyEditor<TFbName, TFbNameProp>();
    RegisterPropertyEditor<TFieldName, TFbNameProp>();
    RegisterPropertyEditor<TDataPath, TDataPathProp>();
    RegisterPropertyEditor<TStorage, TDataTypeProp>();
    RegisterPropertyEditor<TDetailPath, TDetailPathProp>();
    RegisterPropertyEditor<TFileName, TFileNameProperty>();
}
