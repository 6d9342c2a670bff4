#include "frames/elements/equipment/sfc_step.h"

#include <algorithm>

#include "base/arithmetic.h"
#include "base/format.h"
#include "frames/kernel/block_facts.h"
#include "frames/kernel/layout.h"

namespace {

constexpr QSize waitMark(8, 4), pauseMark(16, 8);

// A gate that stands on the lower edge of a row, in its middle.
void DrawGate(QPainter& p, const QRect& row, QSize size, const QColor& ink = Qt::black) {
    const int left = row.left() + Round<int>((row.width() - size.width()) / 2.0), right = left + size.width();
    const int bottom = row.top() + row.height(), top = bottom - size.height();
    p.setPen(ink);
    p.drawPolyline(QPolygon({{left, bottom}, {left, top}, {right, top}, {right, bottom}}));
}

}  // namespace

// ── The box ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TSFCStep::SetStepCount(int count) {
    if (count == stepCount) return;
    stepCount = std::clamp(count, 0, MaxSteps);
    UpdateSize();
    if (auto* parent = As<TControl>(Parent()); parent && Align != alNone) TLayout::Arrange(*parent);
}

QRect TSFCStep::GetStepRect(int step) const {
    return {0, FixedStepHeight + (step - 1) * StepHeight, Width, StepHeight};
}

void TSFCStep::UpdateSize() {
    if (IsReading()) return;
    SetBounds({Left, Top, std::max(Width, MinWidth), std::max(0, FixedStepHeight + stepCount * StepHeight)});
}

void TSFCStep::Paint(QPainter& p) {
    const QString& caption = FixedRectCaption.trimmed().isEmpty() ? blockCaption : FixedRectCaption;
    if (isActive)
        DrawCaption(p, clGreen, TSign::Runs, caption);
    else if (wasTimedOut)
        DrawCaption(p, clYellow, TSign::Time, caption);
    else if (wasBlocked)
        DrawCaption(p, clRed, TSign::Lock, caption);
    else
        DrawCaption(p, clGray, TSign::None, caption);

    for (int step = 1; step <= stepCount; ++step) {
        const QRect row = GetStepRect(step);
        const TCondition& condition = Condition(step);
        p.fillRect(row, Qt::white);
        p.setPen(Font.Color);
        p.drawText(row.adjusted(3, 2, 0, 0), Qt::TextSingleLine, condition.Name);
        if (condition.IsPaused()) DrawGate(p, row, pauseMark);
        if (condition.Waits) DrawGate(p, row, waitMark);
    }
    DrawFrame(p);
}

void TSFCStep::PaintBlank(QPainter& p) {
    DrawCaption(p, clSilver, TSign::None, NoValueText + u' ' + FixedRectCaption);
    DrawFrame(p);
}

void TSFCStep::DrawCaption(QPainter& p, TColor color, TSign sign, const QString& text) const {
    const QRect strip = GetFixedRect();
    const int signWidth = sign == TSign::None ? 0 : strip.height();
    const QColor ink = Font.Color == clWindowText ? InkOn(color) : Font.Color.Q();
    p.fillRect(strip, color);
    p.setPen(ink);
    p.drawText(strip.adjusted(1, 1, -signWidth, 0), Qt::TextSingleLine, text);
    DrawSign(p, sign, {Width - signWidth - 1, 0, signWidth, strip.height()}, ink);
    if (waits) DrawGate(p, strip, waitMark, InkOn(color));
}

void TSFCStep::DrawFrame(QPainter& p) const {
    p.setPen(Qt::black);
    p.setBrush(Qt::NoBrush);
    p.drawRect(ClientRect().adjusted(0, 0, -1, -1));
    for (int step = 1; step <= stepCount; ++step) p.fillRect(0, GetStepRect(step).top(), Width, 1, Qt::black);
}

// ── The block behind it ─────────────────────────────────────────────────────────────────────────────────────────────

QString TDataSFCStep::ConditionField(int step, QStringView field) const {
    return FbName.Field(Format(u"Cond%.3d.%s", step, field));
}

int TDataSFCStep::ConditionsOfBlock() const {
    int count = 0;
    while (count < MaxSteps && DataSource()->Find(ConditionField(count + 1, u"WaitMan")) >= 0) ++count;
    return count;
}

void TDataSFCStep::ForgetValues() {
    TBound::ForgetValues();
    blockCaption.clear();
    memberIndex.reset();
    SetStepCount(0);
}

std::vector<TLink> TDataSFCStep::Links() {
    std::vector<TLink> links{TLink(FbName.Field(u"Active"), &isActive).Needed(),
                             {FbName.Field(u"WaitMan"), &waits},
                             {FbName.Field(u"AL_IL"), &wasBlocked},
                             {FbName.Field(u"AL_Timer"), &wasTimedOut}};
    for (int step = 1, count = ConditionsOfBlock(); step <= count; ++step) {
        links.emplace_back(ConditionField(step, u"WaitMan"), &Condition(step).Waits);
        links.emplace_back(ConditionField(step, u"GoOn"), &Condition(step).Pause);
    }
    return links;
}

void TDataSFCStep::Bind() {
    TBound::Bind();
    if (IsUnbound()) return;
    SetStepCount(ConditionsOfBlock());
    for (int step = 1; step <= StepCount(); ++step) {
        const TFieldValue own = ReadField(ConditionField(step, u"Name"));
        Condition(step).Name = CondNames.value(step - 1, own.Kind == fdtStr ? own.ToText() : QString());
    }
    if (const std::optional<TBlockFacts> block = BlockFacts(FbName.Name)) {
        blockCaption = block->Comment;
        memberIndex = block->Index;
    }
}

TMenuRow TDataSFCStep::ConditionRow(int step, quint16 code, const std::function<bool()>& isAllowed) {
    const qint32 word = qint32(quint32(code) << 16 | *memberIndex);
    const QString& name = Condition(step).Name;
    return OrderRow(name.trimmed().isEmpty() ? Format(u"Условие %d", step) : name,
                    TPlantOrder(*this).Set(FbName.Field(u"Command"), word), isAllowed);
}

// The first condition is the rollback, which no operator holds up. Of the others he may turn over only those pauses
// that the engineer has left to him.
TMenuRows TDataSFCStep::MenuRows() {
    constexpr quint16 liftPause = 0xC000, setPause = 0x8000, stepBits = 0x7FFF;
    TMenuRows rows{DetailRow(FbName.Name, ForceShowDetail), DetailFrameRow(*this)};
    for (TMenuRow& row : rows) row.IsDetail = false;  // no line of this menu carries the mark
    if (!memberIndex) return rows;
    TMenuRow lift{u"Снять паузу"_s}, set{u"Установить паузу"_s}, goOn{u"Продолжить с..."_s};
    for (int step = 2; step <= StepCount(); ++step) {
        const TFieldValue next = ReadField(ConditionField(step, u"Step"));
        const auto isPause = [this, step](TPause wanted) {
            return NumberAs<quint8>(ReadTag(ConditionField(step, u"GoOn")).Number()) == wanted;
        };
        const auto isHeld = [this, step, isKnown = next.Kind != fdtUnknown] {
            return isKnown && ReadTag(ConditionField(step, u"WaitMan")).Raw;
        };
        lift.Rows.push_back(ConditionRow(step, quint16(step | liftPause), [isPause] { return isPause(spSet); }));
        set.Rows.push_back(ConditionRow(step, quint16(step | setPause), [isPause] { return isPause(spLifted); }));
        goOn.Rows.push_back(ConditionRow(step, NumberAs<quint16>(next.Number()) & stepBits, isHeld));
    }
    rows.insert(rows.end(), {lift, set, goOn});
    return rows;
}

const TClassInfo TSFCStep::Info =
    Published<TSFCStep>("TSFCStep", TShape::Info,
                        {
                            P<&TSFCStep::FixedStepHeight, &TSFCStep::UpdateSize>("FixedStepHeight").Pixels(),
                            P<&TSFCStep::StepHeight, &TSFCStep::UpdateSize>("StepHeight").Pixels(),
                        });

const TClassInfo TDataSFCStep::Info =
    Published<TDataSFCStep>("TDataSFCStep", TSFCStep::Info,
                            {
                                P<&TDataSFCStep::FixedRectCaption>("FixedRectCaption"),
                                P<&TDataSFCStep::FbName>("FbName"),
                                P<&TDataSFCStep::DetailFramePath>("DetailFramePath"),
                                P<&TDataSFCStep::ForceShowDetail>("ForceShowDetail"),
                                P<&TDataSFCStep::CondNames>("CondNames"),
                            });
