// Labels that show one of several texts, each in its own colour, as a field has it.
#pragma once

#include <array>

#include "base/ticks.h"
#include "frames/elements/library/label.h"
#include "frames/kernel/element.h"

struct TStateText {
    QString Text;
    TColor Color;
};

class TStateLabel : public TLabel {
public:
    static const TClassInfo Info;

    TFieldName FbName;  // of the state
    TColor PaperColor = clBlack;

    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override;
    void Loaded() override;
    void Changed() override;
    void CheckDesign(QStringList& problems) override;

protected:
    virtual TStateText Shown() const { return {}; }
    virtual bool IsInverse() const { return false; }
};

// Two texts. As an alarm it blinks while Flash is set; one that has gone stays until Flash, the receipt, falls too.
class TDataSmartLabel : public TBound<TStateLabel> {
public:
    static const TClassInfo Info;

    TFieldName Flash;
    QString TextWhenTRUE{26, u' '}, TextWhenFALSE{26, u' '};
    TColor ColorWhenTRUE, ColorWhenFALSE;
    bool AlarmAlg = false;

    void Refresh() override;

protected:
    std::vector<TLink> Links() override;
    TStateText Shown() const override;
    bool IsInverse() const override { return IsBlinking() && inverse; }

private:
    bool IsBlinking() const { return AlarmAlg && flashOn && state; }

    bool state = false, flashOn = false, inverse = false;
    TTickTimer blink;
};

// A text for each alarm code; the first ones are those of a drive with two limit switches.
class TDataAlarmViewer : public TBound<TStateLabel> {
public:
    static const TClassInfo Info;
    TDataAlarmViewer();

    static constexpr int Other = 16;  // every code from here on
    std::array<TStateText, Other + 1> When;

protected:
    std::vector<TLink> Links() override;
    TStateText Shown() const override { return When[std::min<size_t>(code, Other)]; }

private:
    template <int N>
    QString Text() const {
        return When[N].Text;
    }
    template <int N>
    void SetText(const QString& text) {
        When[N].Text = text;
    }
    template <int N>
    TColor Color() const {
        return When[N].Color;
    }
    template <int N>
    void SetColor(TColor color) {
        When[N].Color = color;
    }

    quint8 code = 0;
};
