// Buttons that give the plant an order by writing one field.
#pragma once

#include "frames/elements/library/button.h"
#include "frames/elements/library/speed_button.h"
#include "frames/elements/library/switch.h"
#include "frames/kernel/element.h"

class TQvDrawBtn : public TButton {
public:
    static const TClassInfo Info;

    bool OKmode = false;  // asks before it acts
    QString UserMessage;  // what it asks; empty: the usual words

protected:
    bool Confirm(const TPlantOrder& order) const;
};

// Orders a button block, which may lock it.
class TDataBtn : public TBound<TQvDrawBtn> {
public:
    static const TClassInfo Info;
    TFbName FbName;

protected:
    std::vector<TLink> Links() override;
    void Click() override;
};

// Writes a fixed number; two fields of the plant can lock and hide it.
class TDataCommander : public TBound<TButton> {
public:
    static const TClassInfo Info;

    TFieldIdentity DataLink{"DataLink", 1 << fdtLong};
    qint32 FieldValue = 0;
    TFieldIdentity EnableLink{"EnableLink", 1 << fdtBool}, VisibleLink{"VisibleLink", 1 << fdtBool};
    TDetailPath DetailFramePath;

    QString DetailFrame() const override { return DetailFramePath; }

protected:
    std::vector<TLink> Links() override;
    void Click() override;

private:
    // Old frames name the field as a plain text.
    QString OldFieldName() const { return {}; }
    void ReadOldFieldName(const QString& stored) {
        if (!stored.trimmed().isEmpty()) DataLink.FieldName.Read(stored);
    }
};

// A bell push: its field is inverted for as long as it is held, and NormalState again however the press ends.
class TCustomDataRingButton : public TBound<TSpeedButton> {
public:
    static const TClassInfo Info;
    ~TCustomDataRingButton() override;

    TFieldIdentity DataField{"Field", 1 << fdtBool};
    bool NormalState = false;

    void MouseDown(const TMouse& m) override;
    void MouseUp(const TMouse& m) override;
    void Bind() override;

protected:
    std::vector<TLink> Links() override;

private:
    void Release() { field.Release(DataField.FieldName.Name, NormalState); }

    THeldField field{*this};
};

class TDataRingButton : public TCustomDataRingButton {
public:
    static const TClassInfo Info;
};

// Turns a field over. It shows the position that the plant tells, not the one that was asked for.
class TDataSwitchButton : public TBound<TSwitch> {
public:
    static const TClassInfo Info;

    TFieldIdentity DataField{"Field", 1 << fdtBool}, DataEnabled{"DataEnabled", 1 << fdtBool};
    quint8 AcessLevel = 0;  // of the operator, at least
    bool OkMode = false;    // asks before it acts
    QString UserMessage{u"Вы уверены?"_s};

    void MouseDown(const TMouse& m) override;

protected:
    std::vector<TLink> Links() override;

private:
    bool IsAllowed() const;
};
