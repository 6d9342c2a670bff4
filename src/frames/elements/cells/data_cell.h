// The cells of a table of the plant: their common ancestor, the base of those that have a field, and the one that gives
// an order. Those that show something stand in text_cells.h and image_cells.h.
#pragma once

#include "frames/elements/cells/grid_info.h"
#include "frames/kernel/element.h"

class TCustomVOLQCellInfo : public TCustomCellInfo {
public:
    static const TClassInfo Info;
};

// Each heir publishes Field at its own place.
class TBaseVOLQCellInfo : public TBound<TCustomVOLQCellInfo> {
public:
    static const TClassInfo Info;
    explicit TBaseVOLQCellInfo(TStorage type = fdtBool) : Field("Field", quint16(1 << type)), dataType(type) {}

    TFieldIdentity Field;

    TStorage DataType() const { return dataType; }

    void ForgetValues() override;
    void CheckDesign(QStringList& problems) override;

protected:
    void SetDataType(TStorage type);  // the field that was chosen for the old type is dropped
    // The field's value as a DataType; of unknown kind while there is none, or when it cannot be had as one.
    const TFieldValue& Value() const { return value; }
    std::vector<TLink> Links() override;

private:
    TStorage dataType;
    TFieldValue value;
};

// Writes its number into the field when the operator selects it.
class TSelectorCellInfo : public TBaseVOLQCellInfo {
public:
    static const TClassInfo Info;
    TSelectorCellInfo();

    TColor BackGroundColor = clWindow;
    qint32 SelectionNumber = 0;

    void Draw(QPainter& p, const QRect& r) override { p.fillRect(r, BackGroundColor); }
    bool CanSelect() override;

protected:
    std::vector<TLink> Links() override { return {TLink(Field.FieldName.Name)}; }
};
