// The descriptions of a cell grid's columns, rows and cells. Each is a small component, a child of the grid infos
// (grid_infos.h), and stands in the frame file with its position.
//
// A new kind of cell is an heir of TCustomVOLQCellInfo or TBaseVOLQCellInfo (data_cell.h) and a line in classes.cpp.
// With a caption and no palette page it is offered in the editor, under that caption: its display name.
#pragma once

#include "frames/kernel/control.h"
#include "frames/kernel/registry.h"

class TCustomGridInfos;

class TGridInfo : public TComponent {
public:
    static const TClassInfo Info;

    qint32 Row = -1, Col = -1;  // set by the grid infos
    qint32 Size = 0;            // the width of a column, the height of a row

    TCustomGridInfos* GridInfos() const;  // null while it belongs to none

    // The painter is shared by a thousand cells and not saved for each: a cell stays inside its rectangle, sets the
    // pen, brush and font that it needs, and leaves all else as it was.
    virtual void Draw(QPainter& p, const QRect& r);
    // Whose MenuRows a right click offers. Null leaves it to the grid; the cell itself has none, so no menu is shown.
    virtual TComponent* ContextMenu() { return this; }
    virtual bool CanSelect() { return true; }  // asked when the operator selects it
};

class TCustomCellInfo : public TGridInfo {
public:
    static const TClassInfo Info;
    void Changed() override;

private:
    bool IsPlaced() const { return Row != -1 && Col != -1; }
};

class TCustomColInfo : public TGridInfo {
public:
    static const TClassInfo Info;
    TCustomColInfo() { Size = 100; }
    void Changed() override;

private:
    bool IsPlaced() const { return Col != -1; }
};

class TCustomRowInfo : public TGridInfo {
public:
    static const TClassInfo Info;
    TCustomRowInfo() { Size = 15; }
    void Changed() override;

private:
    bool IsPlaced() const { return Row != -1; }
};

struct TDefaultCell : TCustomCellInfo {
    static const TClassInfo Info;
};
struct TDefaultCol : TCustomColInfo {
    static const TClassInfo Info;
};
struct TDefaultRow : TCustomRowInfo {
    static const TClassInfo Info;
};

// The registered heirs of a class that have a display name (Caption), in the order of their registration.
TClasses GridInfoClasses(const TClassInfo& base = TGridInfo::Info);
QString GridInfoDisplayName(const TClassInfo& info);  // empty when it has none

// The class that new descriptions get: BaseClass, or one of its GridInfoClasses.
struct TGridInfoClassID : TObj {
    static const TClassInfo Info;
    explicit TGridInfoClassID(const TClassInfo& base) : BaseClass(&base), InfoClass(&base) {}

    const TClassInfo* BaseClass;
    const TClassInfo* InfoClass;

    QString InfoClassName() const { return QString::fromLatin1(InfoClass->Name); }
    void SetInfoClassName(const QString& name);  // blank: BaseClass; throws EValue for any other that is not offered
};
