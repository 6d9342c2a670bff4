// A step of a sequence: a caption that tells whether it is active, over a row for each of its conditions. Its menu sets
// and lifts the pauses of the conditions, and lets the sequence go on.
#pragma once

#include <array>
#include <optional>

#include "frames/elements/equipment/signs.h"
#include "frames/elements/library/shape.h"
#include "frames/kernel/element.h"

class TSFCStep : public TShape {
public:
    static const TClassInfo Info;
    static constexpr int MaxSteps = 50, MinWidth = 50;

    qint32 FixedStepHeight = 14, StepHeight = 14;  // of the caption, and of each row
    QString FixedRectCaption;

    int StepCount() const { return stepCount; }
    void SetStepCount(int count);
    QRect GetFixedRect() const { return {0, 0, Width, FixedStepHeight}; }
    QRect GetStepRect(int step) const;  // from 1

    void Loaded() override { UpdateSize(); }
    void Resized() override { UpdateSize(); }
    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override;

protected:
    // What the block's field GoOn says of the pause before a condition is followed.
    enum TPause : quint8 { spAlways, spNever, spSet, spLifted, spUnknown = 255 };
    struct TCondition {
        QString Name;
        quint8 Pause = spUnknown;
        bool Waits = false;  // it holds, and the sequence waits for the operator

        bool IsPaused() const { return Pause == spAlways || Pause == spSet; }
    };

    TSFCStep() { Height = FixedStepHeight; }
    TCondition& Condition(int step) { return conditions.at(size_t(step - 1)); }

    QString blockCaption;  // shown while the engineer has given none
    bool isActive = false, waits = false, wasBlocked = false, wasTimedOut = false;

private:
    void UpdateSize();
    void DrawCaption(QPainter& p, TColor color, TSign sign, const QString& text) const;
    void DrawFrame(QPainter& p) const;

    std::array<TCondition, MaxSteps> conditions;
    int stepCount = 0;
};

class TDataSFCStep : public TBound<TSFCStep> {
public:
    static const TClassInfo Info;

    TFbName FbName;
    TDetailPath DetailFramePath;
    bool ForceShowDetail = false;
    QStringList CondNames;  // the engineer's, in place of the block's

    void ForgetValues() override;
    void Bind() override;
    TMenuRows MenuRows() override;
    QString DetailFrame() const override { return DetailFramePath; }

protected:
    std::vector<TLink> Links() override;

private:
    QString ConditionField(int step, QStringView field) const;
    int ConditionsOfBlock() const;
    TMenuRow ConditionRow(int step, quint16 code, const std::function<bool()>& isAllowed);

    std::optional<quint16> memberIndex;  // every order names the step by it
};
