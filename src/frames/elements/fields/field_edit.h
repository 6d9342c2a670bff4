// Edits on one field of any block. They show the plant's value until somebody types; Enter writes the entry, and
// leaving the edit drops it.
#pragma once

#include "frames/elements/fields/echo.h"
#include "frames/elements/fields/input_links.h"
#include "frames/elements/library/edit.h"

class TFieldEdit : public TBound<TEdit> {
public:
    static const TClassInfo Info;

    void ForgetValues() override;
    void Unbind() override;
    void Refresh() override;
    bool IsBlank() const override { return !Binding().HasValues() && !IsDesigning(); }  // else it can be typed in

protected:
    virtual TControl& Orderer() { return *this; }  // who must be free to order what is entered
    virtual QString PlantText() const = 0;
    // Puts the typed text into the order. An entry that it refuses, by false or by throwing, stays to be corrected.
    virtual bool Judge(TPlantOrder& order) = 0;
    virtual TColor Ink() const { return isTyped ? clGray : Font.Color; }
    virtual TColor Paper() const { return Color; }

    bool IsUnknown() const override { return IsBlank() || (told.Kind != fdtUnknown && LacksValue(told)); }
    // The text is the plant's, and rounded: Enter means the value itself.
    bool IsUntouched() const { return !isTyped && !echo.IsAwaited() && !LacksValue(told); }

    void Take(const TFieldValue& v);  // for the link of the value
    void ShowPlant();                 // drops what was typed
    void ValuesTaken() override;
    void TextEdited() override;
    void EnterPressed() override;
    void TypingLeft() override;
    void ShowState() override;

    TFieldValue told;  // by the plant
    bool isTyped = false;

private:
    bool isBehind = false;  // the plant has told a value that is not shown yet
    TAwaitedEcho echo;
};

// The engineer says of which kind the field is.
class TInputEdit : public TFieldEdit {
public:
    static const TClassInfo Info;

    TFieldDataObj Fields{*this};

    void CheckDesign(QStringList& problems) override { Fields.CheckBindings(problems); }

protected:
    std::vector<TLink> Links() override;
    QString PlantText() const override;
    bool Judge(TPlantOrder& order) override;
    QChar KeyPress(QChar c) override;
};

// For trying a path out: it neither shows nor writes the value.
class TDataEdit : public TFieldEdit {
public:
    static const TClassInfo Info;
    TDataEdit() { DataLink.DataType = fdtBool; }

    TDataTagLink DataLink;

    bool IsBlank() const override { return !DataLink.DataPath.isEmpty() && TFieldEdit::IsBlank(); }

protected:
    std::vector<TLink> Links() override { return {TLink(DataLink.DataPath)}; }
    QString PlantText() const override { return {}; }
    bool Judge(TPlantOrder&) override { return false; }
    void EnterPressed() override {}
};

bool FitsSingle(double v);  // as frames see it: a little less than a float can hold
