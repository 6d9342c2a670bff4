// A pipe, a conveyor or a signal line: a polyline through its points, which shows by its colour whether something
// flows.
#pragma once

#include <optional>

#include "frames/elements/library/shape.h"
#include "frames/kernel/element.h"

class TBrokenLine : public TShape {
public:
    static const TClassInfo Info;
    TBrokenLine() { Width = Height = 200; }

    static constexpr int MaxPoints = 101;
    std::vector<QPoint> Points{{100, 100}, {110, 110}, {120, 120}};
    TColor LineColor = clBlue, FillColor = clBlack;
    qint32 LineWidth = 5;
    bool LockedIn = false;  // closed back to the first point
    bool Filled = false;    // only a closed line can be

    void Paint(QPainter& p) override { PaintLine(p, LineColor, FillColor); }
    void PaintBlank(QPainter& p) override { PaintLine(p, clBtnShadow, clBtnFace, Qt::DotLine); }

    // In the designer the engineer drags the points, adds and deletes them, until he clicks beside them.
    TMenuRows DesignRows() override;
    bool WantsDesignMouse() const override { return isEditing; }
    void MouseDown(const TMouse& m) override;
    void MouseMove(const TMouse& m) override;
    void MouseUp(const TMouse& m) override;

private:
    void PaintNodes(QPainter& p) const;
    void AddNode();
    void DeleteNode();
    void SetEditing(bool on);
    void MoveNode(QPoint to);
    void PaintLine(QPainter& p, TColor line, TColor fill, Qt::PenStyle style = Qt::SolidLine) const;
    // The stored points begin with colour and width once more; these hold over the properties.
    QByteArray StoredPoints() const;
    void ReadPoints(const QByteArray& block);
    void LockedInSet() { Filled &= LockedIn; }
    void SetFilled(bool on) { Filled = on && LockedIn; }

    size_t current = 0;  // the point that is edited
    bool isEditing = false;
    std::optional<QPoint> draggedFrom;  // where it was when the drag began
    QPoint grip;                        // of the pointer on it
};

// Follows XT of a block or any field: one colour for True, one for False.
class TDataBrokenLine : public TBound<TBrokenLine> {
public:
    static const TClassInfo Info;
    TDataBrokenLine() { FbName.IsNumbered = FieldName.IsNumbered = false; }

    TFbName FbName;
    TFieldName FieldName;
    bool BindToField = false;
    TColor OnColor = clRed, OffColor = clBlack;
    TDetailPath DetailFramePath;
    bool ForceShowDetail = false;

    // A line that names nothing is a drawing.
    bool IsBlank() const override { return TBound::IsBlank() && !(FbName.IsEmpty() && FieldName.IsEmpty()); }
    TMenuRows MenuRows() override { return {DetailRow(FbName.Name, ForceShowDetail)}; }
    QString DetailFrame() const override { return DetailFramePath; }
    QStringList LostBindings() override;  // a number gives it no colour to show
    void CheckDesign(QStringList& problems) override { problems << LostBindings(); }

protected:
    std::vector<TLink> Links() override;

private:
    QString Path() const { return BindToField ? FieldName.Name : FbName.Field(u"XT"); }
    void SetFbName(const TFbName& name);
    void SetFieldName(const TFieldName& name);
};
