#include "frames/elements/cells/grid_info.h"

#include <algorithm>

#include "frames/elements/cells/grid_infos.h"

TCustomGridInfos* TGridInfo::GridInfos() const {
    return As<TCustomGridInfos>(Parent());
}

void TGridInfo::Draw(QPainter& p, const QRect& r) {
    p.fillRect(r, clGray);
}

void TCustomCellInfo::Changed() {
    if (TCustomGridInfos* infos = GridInfos(); infos && !IsReading()) infos->CellChanged(Row, Col);
}

void TCustomColInfo::Changed() {
    if (TCustomGridInfos* infos = GridInfos()) infos->LayoutChanged();
}

void TCustomRowInfo::Changed() {
    if (TCustomGridInfos* infos = GridInfos()) infos->LayoutChanged();
}

TClasses GridInfoClasses(const TClassInfo& base) {
    TClasses offered = RegisteredClasses();
    std::erase_if(offered, [&](const TClassRow& row) { return row.Caption.isEmpty() || !row.Info->Is(base); });
    return offered;
}

QString GridInfoDisplayName(const TClassInfo& info) {
    const TClasses& all = RegisteredClasses();
    const auto row = std::ranges::find(all, &info, &TClassRow::Info);
    return row == all.end() ? QString() : row->Caption;
}

void TGridInfoClassID::SetInfoClassName(const QString& name) {
    if (SameText(name, InfoClassName())) return;
    const TClassInfo* wanted = name.trimmed().isEmpty() ? BaseClass : FindClass(name);
    if (!wanted || (wanted != BaseClass && GridInfoDisplayName(*wanted).isEmpty()))
        throw EValue(Format(u"Class %s not found", name));
    if (!wanted->Is(*BaseClass)) throw EValue(u"Неверное значение свойства"_s);
    InfoClass = wanted;
}

const TClassInfo TGridInfo::Info = Published<TGridInfo>("TGridInfo", TComponent::Info, {});

const TClassInfo TCustomCellInfo::Info =
    Published<TCustomCellInfo>("TCustomCellInfo", TGridInfo::Info,
                               {
                                   P<&TGridInfo::Col>("Col").Last().When<&TCustomCellInfo::IsPlaced>(),
                                   P<&TGridInfo::Row>("Row").Last().When<&TCustomCellInfo::IsPlaced>(),
                               });

const TClassInfo TCustomColInfo::Info = Published<TCustomColInfo>(
    "TCustomColInfo", TGridInfo::Info,
    {
        P<&TGridInfo::Size>("Width").Pixels().Never(),
        P<&TGridInfo::Col>("Col").Last(),
        P<&TGridInfo::Size>("Size").Pixels().Always().Last().When<&TCustomColInfo::IsPlaced>(),
    });

const TClassInfo TCustomRowInfo::Info = Published<TCustomRowInfo>(
    "TCustomRowInfo", TGridInfo::Info,
    {
        P<&TGridInfo::Size>("Height").Pixels().Never(),
        P<&TGridInfo::Row>("Row").Last(),
        P<&TGridInfo::Size>("Size").Pixels().Always().Last().When<&TCustomRowInfo::IsPlaced>(),
    });

const TClassInfo TDefaultCell::Info = Published<TDefaultCell>("TDefaultCell", TCustomCellInfo::Info, {});
const TClassInfo TDefaultCol::Info = Published<TDefaultCol>("TDefaultCol", TCustomColInfo::Info, {});
const TClassInfo TDefaultRow::Info = Published<TDefaultRow>("TDefaultRow", TCustomRowInfo::Info, {});

const TClassInfo TGridInfoClassID::Info = PublishedObject(
    "TGridInfoClassID",
    {
        P<&TGridInfoClassID::InfoClassName, &TGridInfoClassID::SetInfoClassName>("InfoClassName").Always(),
    });
