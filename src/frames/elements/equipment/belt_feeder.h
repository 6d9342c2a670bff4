// A belt feeder: its name, the belt with what is wrong on it, its load, its output, and a line for its set point.
#pragma once

#include <optional>

#include "frames/elements/equipment/mnemo_elem.h"
#include "frames/elements/equipment/set_point_edit.h"
#include "frames/kernel/element.h"
#include "frames/kernel/window_elem.h"

class TQvDrawBeltFeeder : public TWindowElem {
public:
    static const TClassInfo Info;
    static constexpr int EditHeight = 19;  // of the strip at the bottom that is left to the set point

    TFont ValueFont, CommentFont;
    bool ShowLoadPercent = true;
    QString Comment;
    quint16 Status = 0;
    std::optional<double> Output, Load;

    std::vector<int> Shown() const;  // of the set FeederDefPics, the lowest first
    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override;

protected:
    TQvDrawBeltFeeder() { Width = 80, Height = 100; }

private:
    void DrawTexts(QPainter& p) const;
    void DrawLoad(QPainter& p) const;
};

class TDataBeltFeeder : public TWithSetPoint<TQvDrawBeltFeeder> {
public:
    static const TClassInfo Info;
    TDataBeltFeeder();

    TFloatFormat ValueFormat;  // of the set point
    TDetailPath DetailFramePath;
    bool ForceShowDetail = false, ShowPercentEdit = true;

    void ForgetValues() override;
    void Bind() override;
    TMenuRows MenuRows() override;
    QString DetailFrame() const override { return DetailFramePath; }

protected:
    std::vector<TLink> Links() override;
    void PlaceEdit() override;
    QWidget* MakeWidget(QWidget* parent) override;

private:
    void SetValueFormat(const TFloatFormat& format);
};

// A place for a feeder in older frames. It follows no block and shows nothing, but keeps the pictures that it was
// given.
class TQvDrawFeeder : public TProtoMnemoElem {
public:
    static const TClassInfo Info;
    TQvDrawFeeder();

    std::vector<int> Shown() const override { return {}; }
};
