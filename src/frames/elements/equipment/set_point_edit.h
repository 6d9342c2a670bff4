// The line in which an operator gives a block its set point, and the base of the elements that own one.
//
// The line is a part of its element and no component of the frame: files, the designer and the Tab key don't know it.
#pragma once

#include <optional>

#include "frames/elements/fields/field_edit.h"

// An entry that the operator has confirmed, and on which side of the block's limits it lies.
struct TSetPoint {
    double Value;
    bool IsBelow, IsAbove;
};

class TPercentEdit : public TFieldEdit {
public:
    static const TClassInfo Info;
    TPercentEdit() { TabStop = false; }
    ~TPercentEdit() override { Close(); }  // the keyboard leaves while it can still be told so

    TControl* Element = nullptr;  // that it is a part of, and that orders what is entered here
    TFbName FbName;
    QString Field = u"EdVal"_s;  // the block's set point
    TFloatFormat ValueFormat;
    QString Suffix;              // stands behind the text while the keyboard is elsewhere
    bool TakesAnyKey = true;     // otherwise only those that a number is made of
    bool HidesWhenDone = false;  // after an entry, and when the operator leaves it without one
    std::function<void(TPlantOrder&, const TSetPoint&)> Fill;  // the writes of an entry, in their order

    void OpenBelow();  // the element, with the keyboard
    void PlaceBelow();
    void ForgetValues() override;

protected:
    std::vector<TLink> Links() override;
    QString PlantText() const override { return ValueFormat(told.Number()); }
    TControl& Orderer() override { return *Element; }
    bool Judge(TPlantOrder& order) override;
    QChar KeyPress(QChar c) override;
    void TextEdited() override;
    void EnterPressed() override;
    void TypingLeft() override;
    QWidget* MakeWidget(QWidget* parent) override;

private:
    std::optional<TPlantOrder> begun;  // with the first key of what is being typed
    bool isEntering = false, isAccepted = false;
};

template <class TPainter>
class TWithSetPoint : public TBound<TPainter> {
public:
    TWithSetPoint() { edit->Element = this; }

    TFbName FbName;

    void ForgetValues() override {
        TBound<TPainter>::ForgetValues();
        edit->ForgetValues();
    }
    void Bind() override {
        TBound<TPainter>::Bind();
        edit->Name = this->Name;
        edit->FbName = FbName;
        if (!this->IsUnbound()) edit->Bind();
    }
    void Unbind() override {
        TBound<TPainter>::Unbind();
        edit->Unbind();
    }
    void Refresh() override {
        TBound<TPainter>::Refresh();
        edit->Refresh();
    }
    void Changed() override {
        TBound<TPainter>::Changed();
        if (edit->Widget()) ShowEdit();
    }

protected:
    virtual void PlaceEdit() = 0;  // gives the line what hangs on the element's properties
    void ShowEdit() {
        edit->Enabled = this->Enabled;
        edit->Font = this->Font;
        PlaceEdit();
        edit->Changed();
    }

    const std::unique_ptr<TPercentEdit> edit = New<TPercentEdit>();
};

// The line opens below the element when the operator asks for it in the menu.
template <class TPainter>
class TWithOpenedSetPoint : public TWithSetPoint<TPainter> {
protected:
    virtual bool HidesEdit() const { return true; }  // after an entry
    void OpenEdit() {
        if (!TPlantOrder(*this).Check()) return;
        this->edit->Visible = true;
        this->ShowEdit();
        this->edit->OpenBelow();
    }
    void PlaceEdit() override {
        this->edit->PlaceBelow();
        this->edit->HidesWhenDone = HidesEdit();
    }
};
