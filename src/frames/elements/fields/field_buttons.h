// Push buttons on one Boolean field, and the button that opens a block's property form.
#pragma once

#include "frames/elements/fields/input_links.h"
#include "frames/elements/library/button.h"

FRAME_ENUM(TBtnType, btImpulse, btPotential)

// Writes its value at a click, or for as long as it is held and the opposite however the press ends.
class TFieldButton : public TBound<TButton> {
public:
    static const TClassInfo Info;

    QString UserMessage;  // asked before it acts; empty: nothing is asked
    bool SentValue = true;
    TBtnType BtnType = btImpulse;

    void MouseDown(const TMouse& m) override;
    void MouseUp(const TMouse& m) override;
    void Bind() override;

protected:
    explicit TFieldButton(TAskKind question) : question(question) { TabStop = false; }

    virtual QString Path() const = 0;
    void Click() override;
    void ReleaseIfDue();  // for the destructor of the heir, which has the path

private:
    bool HasQuestion() const { return !UserMessage.trimmed().isEmpty(); }
    void PulseAfterQuestion();
    void Release() { field.Release(Path(), !SentValue); }
    void SetBtnType(TBtnType type);

    const TAskKind question;
    THeldField field{*this};
};

// Two further fields can lock and hide it.
class TDataButton : public TFieldButton {
public:
    static const TClassInfo Info;
    TDataButton() : TFieldButton(akConfirm) {}
    ~TDataButton() override { ReleaseIfDue(); }

    TFieldIdentity DataLink{"DataLink", 1 << fdtBool};
    TFieldIdentity EnableLink{"EnableLink", 1 << fdtBool}, VisibleLink{"VisibleLink", 1 << fdtBool};

protected:
    std::vector<TLink> Links() override;
    QString Path() const override { return DataLink.FieldName.Name; }
};

// Its forerunner, as old frames hold it.
class TDataInputButton : public TFieldButton {
public:
    static const TClassInfo Info;
    TDataInputButton() : TFieldButton(akWarning) {}
    ~TDataInputButton() override { ReleaseIfDue(); }

    TButtonDataObj Fields{*this};

    void CheckDesign(QStringList& problems) override { Fields.CheckBindings(problems); }

protected:
    std::vector<TLink> Links() override { return Fields.Links(); }
    QString Path() const override { return Fields.XTLink.FieldName.Name; }
};

class TDetailInfoBtn : public TButton {
public:
    static const TClassInfo Info;

    TFbName FbName;

    bool IsBlank() const override { return !IsDesigning(); }  // it never shows a value

protected:
    void Click() override;
};
