// What ties a button, an edit or a list to one field: the field that it shows and writes, and one that locks it.
#pragma once

#include "frames/kernel/element.h"

QString WrongBindingText(const TFieldIdentity& link);  // for the check of a frame

struct TCustomDataInputObj : TObj {
    static const TClassInfo Info;
    TCustomDataInputObj(TControl& owner, TStorage kind)
        : XTLink("XTLink", quint16(1 << kind)), DataType(kind), owner(owner) {
        XTLink.CheckFieldName = IsWritableTag;
    }

    TFieldIdentity XTLink, EnabledLink{"EnabledLink", 1 << fdtBool};
    TStorage DataType;  // of the field

    QString Path() const;  // of the field; empty when it is of another kind or may not be written
    std::vector<TLink> Links(std::function<void(const TFieldValue&)> take = {}) const;
    void CheckBindings(QStringList& problems) const;

protected:
    void SetDataType(TStorage kind);

private:
    TControl& owner;
};

struct TButtonDataObj : TCustomDataInputObj {
    static const TClassInfo Info;
    explicit TButtonDataObj(TControl& owner) : TCustomDataInputObj(owner, fdtBool) {}
};

struct TFieldDataObj : TCustomDataInputObj {
    static const TClassInfo Info;
    explicit TFieldDataObj(TControl& owner) : TCustomDataInputObj(owner, fdtFloat) {}

    TFloatFormat FltFormat{u"0.00"_s};

private:
    void SetFltFormat(const TFloatFormat& format);
};

struct TDataComboObj : TCustomDataInputObj {
    static const TClassInfo Info;
    explicit TDataComboObj(TControl& owner) : TCustomDataInputObj(owner, fdtByte) {}

private:
    void SetIndexType(TStorage kind) { SetDataType(std::clamp(kind, fdtByte, fdtLong)); }
};
