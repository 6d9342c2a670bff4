// A data container: a block whose fields the project defines, each with its own name, role and kind. Calculators, links
// to other systems and table rows are containers too. A field may stand for a field of another block: whoever reads or
// writes it then works on that one.
#pragma once

#include <deque>

#include "engine/fb.h"

// Room for one value of any storage kind.
struct TFieldCell {
    alignas(8) std::byte Number[8]{};
    QString Text;
    void* At(TStorage s) { return s == fdtStr ? static_cast<void*>(&Text) : Number; }
};

class TFBData : public TFBType<TFBData, TFB> {
public:
    quint8 DataFlagA = 0;       // not 0: its field names are known in the whole aggregate
    bool RefsReady = false;     // the linked fields know their targets
    bool LayoutChanged = true;  // the stored references did not fit; until Start

    static TTypeDesc Describe() { return {{fkVector, 1}, fbLink}; }
    void Done() override;

    // In the list, its field names are known in the whole controller.
    bool InVectorList() const { return inVectorList; }
    void SetInVectorList(bool on);

    // ── The user's fields
    int ChildCount() const override { return OwnFieldCount; }
    void SetChildCount(int n) override { SetNFields(n); }
    void SetNFields(int n);
    void DefineField(int n, const QString& name, const QString& caption, TDataType type, TStorage storage);
    void ClearFieldValue(int n);
    virtual void DeleteField(int n);  // the later ones move down and leave the last empty; whoever calls sets the count
    virtual void InsertField(int n);  // the later ones move up over the last, which the caller has added

    // ── Fields that stand for others: field n and reference MapDataField(n) belong together.
    virtual bool LinksFields() const { return false; }
    virtual int FirstDataField() const { return 0; }
    virtual int DataFieldOffset() const { return 0; }
    int MapDataField(int n) const { return n - FirstDataField() + DataFieldOffset(); }
    int EditableRefCount() const override { return SecurityLevel() == smEditor ? -1 : MapDataField(ChildCount()); }
    void PreInitRefs() override;
    void InitRefs() override;

    void Start() override { LayoutChanged = false; }
    void Serve() override { TrackChanges(); }
    bool SetsGoing(int n, const TFieldValue& kept) const override;
    void BeforeLoadFields(TByteReader& file, quint32 flags) override;
    void BeforeSaveFields(TByteWriter& file, quint32 flags) override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return {u"@field NAME KIND [ACCESS] [\"CAPTION\"]"_s}; }

    QString GetExtraText() const override;
    QString CheckConfig() override;
    QString ValueName(int n, const TFieldValue& value) const override;
    QString ValueIdent(int n, const TFieldValue& value) const override;
    quint8 FieldAlarmState(int n) const override;

protected:
    // Field n becomes what field from[n - 1] was, with its value and state; 0 leaves it new.
    void RearrangeFields(const std::vector<int>& from);
    void FieldWritten(int n) override;
    const TFieldInfo* OwnFieldInfo(int n) const override { return &fields[size_t(n - 1)].Info; }
    void* OwnFieldAddr(int n) override;
    TFieldInfo& FieldDef(int n) { return fields[size_t(n - 1)].Info; }
    TRefInfo LinkedRefInfo(int n, bool written) const;  // of the reference that stands behind field n
    // A workstation doesn't know the kinds of linked fields before the references are bound: there any field will do.
    virtual bool KnowsLinkedKinds() const { return NodeRole() != nrClient; }
    virtual QString FieldText(int n) const;  // the field's line in GetExtraText

    // For heirs that keep extra data for each field: a notice before the count changes, and storage with the
    // definitions.
    virtual void FieldCountChanging(int) {}
    virtual void SaveFieldExtra(TByteWriter&, int) {}
    virtual void LoadFieldExtra(TByteReader&, int) {}
    // Set points, commands and directives: a change of one must reach the lower level.
    virtual bool IsTrackedField(int n) const;
    void TrackChanges();

private:
    struct TUserField {
        TFieldInfo Info;
        TFieldCell Own;
        void* Linked = nullptr;
    };
    struct TTracked {
        int Field;
        quint32 Seen;
    };

    void LinkField(int n);
    TFB* FieldOwner(int n) const;
    template <class T, class Fn>
    T Forward(int n, Fn&& ask) const;

    // The list never shrinks, so a reference that is still bound to a removed field reads an old value, not freed
    // memory.
    std::deque<TUserField> fields;
    std::vector<TTracked> tracked;
    bool trackingReady = false, inVectorList = false;
    mutable bool inTextCall = false;
};
