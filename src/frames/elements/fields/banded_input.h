// An edit for XT of any block. It takes the kind of the value from the plant, lets only fitting keys in, and has its
// colours from bands of values. The block's Enabled and Visible lock and hide it.
#pragma once

#include <array>
#include <optional>

#include "frames/elements/fields/field_edit.h"

// Each colour holds up to its value, and the last one for all that lies above the last value but one.
struct TColorBounds : TObj {
    static const TClassInfo Info;
    static constexpr size_t Count = 10;
    explicit TColorBounds(TColor all) { SetAllColors(all); }

    std::array<TSingle, Count> Values{};
    std::array<TColor, Count> Colors;

    void SetAllColors(TColor color) { Colors.fill(color); }
    TColor ColorOf(double x) const;
};

struct TPropertyDataInp : TObj {
    static const TClassInfo Info;
    TPropertyDataInp() { FbName.IsNumbered = false; }

    TFbName FbName;
    TFloatFormat FloatFormat{u"##0.0####"_s};
    TColorBounds TextColorBounds{clBlack}, FillColorBounds{clWhite};
    TColor Color_EditFont = clGray;     // while somebody types
    TColor Color_NormalFont = clBlack;  // of texts, which have no bands

private:
    void SetFloatFormat(const TFloatFormat& format);

    TValue formatHandler;  // old files name one
};

class TQvDataInp : public TFieldEdit {
public:
    static const TClassInfo Info;

    TPropertyDataInp QVProperty;

    void ForgetValues() override;
    void Bind() override;

protected:
    std::vector<TLink> Links() override;
    QString PlantText() const override;
    bool Judge(TPlantOrder& order) override;
    QChar KeyPress(QChar c) override;
    TColor Ink() const override { return isTyped ? QVProperty.Color_EditFont : ink.value_or(Font.Color); }
    TColor Paper() const override { return paper.value_or(Color); }

private:
    bool Accepts(QChar c) const;
    std::optional<double> JudgeNumber() const;
    void TakeColorsOf(double x);

    std::optional<TColor> ink, paper;  // by the first value and by entries; later values of the plant leave them
};
