// Lists from which operators choose a line of a menu block. The number of the line and the command that tells of the
// choice travel together; the block may lock the list.
#pragma once

#include "frames/elements/library/combo_box.h"
#include "frames/kernel/element.h"

// Bare lists, as old frames hold them.
class TQvDrawMenuSt : public TComboBox {
public:
    static const TClassInfo Info;
};
class TQvDrawMenuDin : public TComboBox {
public:
    static const TClassInfo Info;
};

template <class TPainter>
class TDataMenu : public TBound<TPainter> {
public:
    TDataMenu() { this->Style = csDropDownList; }

    TFbName FbName;

    void ForgetValues() override {
        TBound<TPainter>::ForgetValues();
        chosen = -1;
    }
    // A choice that the plant has not told back may never have arrived.
    void Unbind() override {
        TBound<TPainter>::Unbind();
        if (!this->IsBlank() && !this->IsDesigning()) this->SetItemIndex(chosen);
    }

protected:
    TLink LockLink() {
        this->SetEnabled(true);  // also by a block that has no lock
        return EnabledWhile(*this, FbName.Field(u"Ilock"), false);
    }
    TLink ChoiceLink() {
        return {FbName.Field(u"Chs"), [this](const TFieldValue& v) {
                    chosen = NumberAs<quint16>(v.Number()) - 1;
                    this->SetItemIndex(chosen);
                }};
    }
    virtual int Line() const { return this->ItemIndex + 1; }  // the chosen line in the block's list, from 1
    void Picked() override {
        if (FbName.IsEmpty()) return;
        if (!TPlantOrder(*this).Set(FbName.Field(u"Chs"), Line()).Set(FbName.Field(u"Command"), 1).Send())
            this->SetItemIndex(chosen);
    }

private:
    int chosen = -1;  // the line that the plant has told
};

// The frame keeps the lines.
class TDataMenuSt : public TDataMenu<TQvDrawMenuSt> {
public:
    static const TClassInfo Info;

protected:
    std::vector<TLink> Links() override;
};

// The block has the lines, and permits some of them. What it has chosen is not shown.
class TDataStrMenu : public TDataMenu<TComboBox> {
public:
    static const TClassInfo Info;

protected:
    std::vector<TLink> Links() override;
    void ValuesTaken() override;
    int Line() const override { return lines.at(size_t(ItemIndex)) + 1; }
    void Picked() override;

private:
    QString items;
    quint32 permit = 0;      // a bit for each line
    std::vector<int> lines;  // for each shown line, its index in the block's list
};

// The block has the lines; they are read when the connection comes.
class TDataMenuDin : public TDataMenu<TQvDrawMenuDin> {
public:
    static const TClassInfo Info;

protected:
    std::vector<TLink> Links() override;
};
