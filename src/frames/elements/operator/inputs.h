// Fields in which operators enter set points: a real number, a whole one, a text. The letters are black while they show
// the plant's value, red where that lies outside its bounds, and grey while somebody types.
//
// Enter hands the value over: a number beyond its range is refused, one outside the bounds wants a confirmation. The
// value and the command that tells of it travel to the plant together.
#pragma once

#include "base/scoped.h"
#include "frames/elements/library/edit.h"
#include "frames/kernel/element.h"
#include "frames/kernel/keyboard.h"

class TQvDrawInput : public TEdit {
public:
    static const TClassInfo Info;

protected:
    virtual bool Accepts(QChar) const { return true; }
    // Judges what has been typed and gives the command to write with it: 0 when nothing new was accepted.
    virtual int Judge() = 0;
    void ShowText(const QString& text, TColor color);
    void SetTextColor(TColor color);

    QChar KeyPress(QChar c) override;
    void TextEdited() override { SetTextColor(clGray); }
};

class TQvDrawInpNumber : public TQvDrawInput {
public:
    static const TClassInfo Info;

    double Value = 0;                    // accepted last, here or by the plant
    double LowBound = 0, HighBound = 0;  // a value outside wants a confirmation
    double RangeMin = 0, RangeMax = 0;   // one outside is refused
    bool BelowLow = false, AboveHigh = false;

protected:
    struct TBounds {
        double Low, High;
    };
    virtual TBounds Bounds() const { return {LowBound, HighBound}; }
    virtual double Parse(const QString& text) const = 0;
    virtual int CommandFor(bool /*isLow*/, bool /*isHigh*/) const { return 1; }
    virtual QString ValueText() const;
    virtual QString General(double v) const;  // a limit in a message
    void ShowValue() { ShowText(std::isnan(Value) ? QString() : ValueText(), BelowLow || AboveHigh ? clRed : clBlack); }
    bool IsUnknown() const override { return IsBlank() || std::isnan(Value); }
    int Judge() override;
};

class TQvDrawInpFP : public TQvDrawInpNumber {
public:
    static const TClassInfo Info;

protected:
    QChar KeyPress(QChar c) override;  // both "." and "," are the decimal sign
    bool Accepts(QChar c) const override;
    double Parse(const QString& text) const override;
    QString General(double v) const override;
};

class TQvDrawInpInt : public TQvDrawInpNumber {
public:
    static const TClassInfo Info;
    double Deviation = 0;  // not 0: the bounds lie so far from the value

protected:
    TBounds Bounds() const override;
    bool Accepts(QChar c) const override;
    double Parse(const QString& text) const override;
    int CommandFor(bool isLow, bool isHigh) const override { return 1 + 2 * isLow + 4 * isHigh; }
};

class TQvDrawInpStr : public TQvDrawInput {
public:
    static const TClassInfo Info;
    QString Value;

protected:
    int Judge() override;
};

// Bound to the block that keeps the value, and locked by it.
template <class TPainter>
class TDataInput : public TBound<TPainter> {
public:
    TFbName FbName;

    // What was typed for the old connection is dropped. The keyboard goes too, or the rest of the number would be typed
    // over the plant's value and sent alone.
    void ForgetValues() override {
        if (this->IsBeingTyped()) {
            this->EndTyping();
            ReleaseKeyboard(*this->Widget());
        }
        TBound<TPainter>::ForgetValues();
    }
    // An entry that the plant has not told back may never have arrived.
    void Unbind() override {
        TBound<TPainter>::Unbind();
        this->Value = told;
        if (!IsBusy() && !this->IsBlank() && !this->IsDesigning()) ShowPlant();
    }
    void Refresh() override {
        TBound<TPainter>::Refresh();
        this->LetGoWhenLeft();
        if (isBehind) ValuesTaken();
        // Qt tells of no lost keyboard while the window is not active.
        if (this->Font.Color == clGray && !IsBusy()) DropEntry();
    }

    bool IsBlank() const override {
        return !this->Binding().HasValues() && !this->IsDesigning();
    }  // else it takes text

protected:
    virtual void ShowPlant() = 0;

    TLink LockLink() { return EnabledWhile(*this, FbName.Field(u"Ilock"), false); }
    TLink ValueLink() {
        const auto take = [this](const TFieldValue& v) {
            if constexpr (std::same_as<decltype(told), QString>)
                told = v.ToText();
            else
                told = v.Number();
            this->Value = told;
        };
        return TLink(FbName.Field(u"EdVal"), take).Needed();
    }

    void ValuesTaken() override {
        isBehind = IsBusy();
        if (!isBehind) ShowPlant();
    }
    // The keyboard alone is no reason: the field may keep it for hours, while others enter values too.
    bool IsBusy() const { return isJudging || this->IsBeingTyped(); }
    void TypingLeft() override {
        if (!isJudging && !this->IsBlank()) ShowPlant();
    }

    void EnterPressed() override {
        if (FbName.IsEmpty() || this->ReadOnly) return;
        TPlantOrder order(*this);
        if (!order.Check()) return DropEntry();
        const TScoped judging(isJudging, true);
        TBound<TPainter>::Refresh();  // the limits as they are by now
        const int command = this->Judge();
        if (command) this->EndTyping();
        if (!command) {  // what the plant has is told to it again, so it must be the newest
            if (!order.CanGo()) return DropEntry();
            TBound<TPainter>::Refresh();
        }
        if (order.Set(FbName.Field(u"EdVal"), this->Value).Set(FbName.Field(u"Command"), command).Send()) return;
        this->Value = told;
        DropEntry();
    }

private:
    void DropEntry() {
        this->EndTyping();
        if (!this->IsBlank()) ShowPlant();
    }

    decltype(TPainter::Value) told{};  // by the plant; Value also takes what is entered here
    bool isJudging = false;            // a question may stand open
    bool isBehind = false;             // the plant has another value than the one shown
};

class TDataInpFP : public TDataInput<TQvDrawInpFP> {
public:
    static const TClassInfo Info;
    TFloatFormat ValueFormat;

protected:
    std::vector<TLink> Links() override;
    QString ValueText() const override { return ValueFormat(Value); }
    void ShowPlant() override { ShowValue(); }

private:
    void SetValueFormat(const TFloatFormat& format);
};

class TDataInpInt : public TDataInput<TQvDrawInpInt> {
public:
    static const TClassInfo Info;

protected:
    std::vector<TLink> Links() override;
    void ShowPlant() override { ShowValue(); }
};

class TDataInpStr : public TDataInput<TQvDrawInpStr> {
public:
    static const TClassInfo Info;

protected:
    std::vector<TLink> Links() override;
    void ShowPlant() override { ShowText(Value, Font.Color == clGray ? clBlack : Font.Color); }
};
