// Names of function blocks and of their fields as properties. A file keeps the block's number behind the name
// ("K1.Mill.Level 17"), so that a frame still finds a block that has been renamed; both are compared with the project
// at every bind, since runner reads frames before there is a connection.
#pragma once

#include "engine/field_types.h"
#include "frames/kernel/component.h"
#include "frames/kernel/streaming.h"

class TDataSource;

// Text types of their own, for their own editors in the inspector.
struct TDetailPath : QString {  // a frame file
    using QString::QString, QString::operator=;
};
struct TFileName : QString {  // any file
    using QString::QString, QString::operator=;
};
struct TPicImageName : QString {  // a picture of a list on the frame
    using QString::QString, QString::operator=;
};

class TStoredName {
public:
    static constexpr int NoNumber = 65535;

    QString Name;            // in the present project; set by Read
    bool IsNumbered = true;  // some elements have always stored the bare name

    bool IsEmpty() const { return Name.trimmed().isEmpty(); }
    void Read(const QString& stored);
    void Clear() { Read({}); }

    const QString& GivenName() const { return given; }  // by the file or by the engineer
    bool IsReplaced() const { return isReplaced; }      // the project lacks that name, and the file's number led here
    // So the file keeps the name and the number that it has.
    void KeepGiven() {
        if (std::exchange(isReplaced, false)) Name = given, isKept = true;
    }

protected:
    // Starts from the given name each time, and never learns a number: in the next project it may be another block's.
    bool Resolve(const TDataSource& source, bool isField);  // false when the project has no such block or field
    QString Stored(bool isField) const;

private:
    QString given;
    int number = NoNumber;  // as the file gave it
    bool isReplaced = false, isKept = false;
};

// "Controller.Aggregate.Block"
class TFbName : public TStoredName {
public:
    bool IsField = false;  // an element that can follow a single field keeps that field's name here
    QString Field(QStringView field) const { return IsEmpty() ? QString() : Name + u'.' + field.toString(); }
    bool Resolve(const TDataSource& source) { return TStoredName::Resolve(source, IsField); }
    QString Stored() const { return TStoredName::Stored(IsField); }
};

// "Controller.Aggregate.Block.Field"
class TFieldName : public TStoredName {
public:
    QString Fb() const;     // what stands before the last "."
    QString Field() const;  // and behind it
    bool Resolve(const TDataSource& source) { return TStoredName::Resolve(source, true); }
    QString Stored() const { return TStoredName::Stored(true); }
};

template <class T>
struct TTypeOf<T, TWhen<std::derived_from<T, TStoredName>>> {
    static const TType& Type() {
        static const TType type{tkText, std::same_as<T, TFbName> ? "TFbName" : "TFieldName"};
        return type;
    }
    static TValue Put(const T& v) {
        const TNameForm form = StoredNameForm();
        return form == sfNumbered ? v.Stored() : form == sfGiven ? v.GivenName() : v.Name;
    }
    static void Take(T& to, const TValue& v) { to.Read(v.Text()); }
};

// Bindings that stand as objects of their own in the property table, with what the designer's pickers may offer. The
// link name is the one under which the designer shows them.
struct TFieldIdentity : TObj {
    static const TClassInfo Info;
    TFieldIdentity(const char* linkName, quint16 kinds) : LinkName(linkName), Kinds(kinds) {}

    TFieldName FieldName;
    const char* LinkName;
    quint16 Kinds;                                       // a bit for each TStorage allowed
    bool (*CheckFieldName)(QStringView path) = nullptr;  // the element's own test of a field that is to be offered

    QString FittingPath() const;  // for a link; empty when the name is that of a tag of another kind
    bool IsBroken() const;        // it names something, and the plant has no such tag of an allowed kind
};

struct TFbIdentity : TObj {
    static const TClassInfo Info;
    TFbIdentity(const char* linkName, std::vector<TFBKey> allowed) : LinkName(linkName), Allowed(std::move(allowed)) {}

    TFbName FbName;
    const char* LinkName;
    std::vector<TFBKey> Allowed;  // type 0 stands for every type of its kind
    bool IsAllowed(TFBKey key) const;
};

// Any value of the plant by its path, those of the whole system too ("SYSTEM.SecureMode"). What type and inversion mean
// is up to the element that follows it.
struct TDataPath : QString {
    using QString::QString, QString::operator=;
};
// Fields by their names, several in a line.
struct TFieldNames : QStringList {};
template <>
struct TTypeOf<TFieldNames> : TTypeOf<QStringList> {
    static const TType& Type() {
        static const TType type = TTypeOf<QStringList>::Type();
        return type;
    }
};
FRAME_ENUM_NAMES(TStorage, fdtUnknown, fdtBool, fdtByte, fdtWord, fdtInt, fdtLong, fdtFloat, fdtStr, fdtFB)

struct TDataTagLink : TObj {
    static const TClassInfo Info;

    TDataPath DataPath;
    TStorage DataType = fdtUnknown;
    bool Inverted = false;
    quint16 Kinds = (1 << fdtFB) - (1 << fdtBool);  // a bit for each DataType that the designer may choose
};

// Calls f(TFbName&) or f(TFieldName&) for each name that the object holds, also in the items of its collections.
template <class F>
void ForEachName(TObj& object, const TClassInfo& info, F&& f) {
    for (const TProp* p : info.Props()) {
        if (p->Inner)
            ForEachName(p->Inner(object), *p->Type().Class, f);
        else if (&p->Type() == &TTypeOf<TFbName>::Type())
            f(*static_cast<TFbName*>(p->Member(object)));
        else if (&p->Type() == &TTypeOf<TFieldName>::Type())
            f(*static_cast<TFieldName*>(p->Member(object)));
        else if (p->Member && p->Type().Items)
            for (TObj* item : p->Type().Items(p->Member(object))) ForEachName(*item, *p->Type().Class, f);
    }
}
// Looks all names of a component up in the project, and logs those that are missing or were replaced.
void ResolveNames(TComponent& c);
void LogMissingName(const TComponent& c,
                    const QString& name);  // once a connection; a missing block stands for its fields
