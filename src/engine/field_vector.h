// Field vectors (extenders): for each field of another block that is its input, the vector keeps an element with a few
// values of its own and grafts them onto that block, which then shows and archives them as its own fields. A type of
// vector declares one element and what it does with its source; the rest is here.
//
//     struct TInverted : TInput<TBool> { TBool Result; };
//     class TFBInvE final : public TFBVector<TFBInvE, TInverted> {
//     public:
//         static TVectorDesc Describe() {
//             return {{fkVector, 9}, fbLink, rkBool, u"Инвертируемый вход"_s,
//                     {E<&TInverted::Result>(u"INV_"_s, u"Инверсия от "_s, dtStatus)}};
//         }
//         void ServeElement(TInverted& e) { e.Result = !*e.Source; }
//     };
#pragma once

#include <memory>

#include "engine/fb.h"

struct TVectorElement {
    virtual ~TVectorElement() = default;
    virtual void Bind(const TTarget& source) = 0;

    TFB* Host = nullptr;              // the block that shows the element's fields
    quint32 Key = 0;                  // marks those fields on the host
    std::vector<TFieldState> States;  // the fields' states on their last host or in the file
};

template <class T>
struct TInput : TVectorElement {
    TIn<T> Source;
    void Bind(const TTarget& source) override { Source.Bind(source); }
};

// A field of an element; the name and caption of the host's field are appended to its own.
struct TElementRow : TFieldInfo {
    TMemberId Member = 0;
    void* (*At)(TVectorElement&) = nullptr;

    TElementRow Names(const TValueNames& names) && {
        Values = &names;
        return std::move(*this);
    }
};

template <auto M>
TElementRow E(const QString& name, const QString& caption, TDataType type) {
    using O = TMemberOf<decltype(M)>;
    TElementRow row{{name, caption, 0, type, StorageOf<typename O::Value>()}, MemberId<M>()};
    row.At = [](TVectorElement& e) -> void* { return &(static_cast<typename O::Class&>(e).*M); };
    return row;
}

struct TVectorDesc {
    TFBKey Key;
    int Flags;
    TRefKind InputKind;
    QString InputCaption;
    std::vector<TElementRow> Fields;
};

class TFBVect : public TFBType<TFBVect, TFB> {
public:
    static TTypeDesc Describe() { return {{fkVector, 0}}; }
    void Done() override;

    virtual const TVectorDesc& VectorInfo() const = 0;

    // ── Elements are counted from 1, as the references that name their inputs.
    int FieldsPerElement() const { return int(VectorInfo().Fields.size()); }
    int ElementOfField(int n) const { return (n - 1) / FieldsPerElement() + 1; }
    int FirstFieldOfElement(int e) const { return (e - 1) * FieldsPerElement() + 1; }
    void AddElement(TFB& host, int field);  // throws a message for the user
    // Grafted fields behind the removed ones change their numbers; the references of the whole project follow.
    void RemoveElement(quint32 key);
    void RemoveHostElements(const TFB& host);
    void ForgetHosts();  // for TProject::Regraft, which then takes the fields from all hosts at once

    // ── A grafted field has two addresses: on its host, and here, where files keep it.
    int FieldOfKey(quint32 key) const;  // the element's first field here
    bool VectorToHostAddr(TFBAddr& a) const;

    int ChildCount() const override { return OwnFieldCount; }
    void SetChildCount(int n) override;
    void SetNRefs(int n) override;
    const TRefInfo* RefInfo(int n) const override;  // 0: what the type takes
    void InitRefs() override;
    QString ValueName(int n, const TFieldValue& value) const override;
    void BeforeLoadFields(TByteReader& file, quint32 flags) override;
    void BeforeSaveFields(TByteWriter& file, quint32 flags) override;

protected:
    virtual std::unique_ptr<TVectorElement> MakeElement() const = 0;
    const TFieldInfo* OwnFieldInfo(int n) const override;
    void* OwnFieldAddr(int n) override;
    virtual QString ElementText(int e, int row,
                                const TFieldValue& value) const;  // of field "row" (from 1) of element e
    // The name that the block of the element's input gives to the value.
    QString ElementValueName(int e, const TFieldValue& value) const;

    std::vector<std::unique_ptr<TVectorElement>> Elements;

private:
    TFB* HostOf(int e) const;
    void Graft(int e, TFB& host);
    void Ungraft(int e);
    void KeepHostStates(int e);
    void DeleteElementAt(int e);
    int FieldOnHost(int e) const;
    int SuffixOf(int e) const;
    void NameOnHost(int e);
    void NameFields() const;

    // The names follow those of the hosts, so they are made when somebody asks after a change.
    mutable std::vector<TFieldInfo> infos;
    mutable quint32 infosMade = 0;  // the project's count of name changes then
    mutable bool naming = false;    // a host is being asked for a value's name: references may lead in a circle
    bool storedNames = false;       // until the references are bound, the names are those of the file
};

template <class T, class Elem>
class TFBVector : public TFBVect {
public:
    static const TTypeInfo& StaticInfo() {
        static const TTypeInfo info = TTypeInfo::Join(TFBVect::StaticInfo(), {Description().Key, Description().Flags});
        return info;
    }
    void Start() override { Serve(); }
    void Serve() override {
        Ok = true;
        if (RunsElsewhere()) return;
        ForEach([this](Elem& e) { static_cast<T*>(this)->ServeElement(e); });
    }
    void ServeElement(Elem&) {}  // for types that serve all elements at once

protected:
    Elem& Element(int e) const { return static_cast<Elem&>(*Elements[size_t(e - 1)]); }
    // Whether this row (from 1) of an element is that of member M.
    template <auto M>
    static bool IsRow(int row) {
        return Description().Fields[size_t(row - 1)].Member == MemberId<M>();
    }
    // Calls fn for each element whose input has a value.
    template <class Fn>
    void ForEach(Fn&& fn) {
        for (const auto& e : Elements)
            if (Elem& elem = static_cast<Elem&>(*e); elem.Source) fn(elem);
    }

private:
    static const TVectorDesc& Description() {
        static const TVectorDesc desc = T::Describe();
        return desc;
    }
    const TVectorDesc& VectorInfo() const override { return Description(); }
    std::unique_ptr<TVectorElement> MakeElement() const override { return std::make_unique<Elem>(); }
};

// The vector behind a GlobalId; nil when it is gone or something else stands there.
TFBVect* FieldVectorOf(const TProject& project, int id);
