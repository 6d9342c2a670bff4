#include "frames/elements/equipment/pid_plate.h"

#include "frames/kernel/block_facts.h"

std::vector<int> TPidPlate::Shown() const {
    enum { ppGreen, ppYellow, ppBlue };
    if (RS) return {ppGreen};
    if (Mode == 0 || Mode == 4) return {ppBlue};
    return {F_Auto || HighAbs || LowAbs || HighDV || LowDV || HighDZ || LowDZ ? ppYellow : ppGreen};
}

void TPidPlate::Paint(QPainter& p) {
    constexpr QPoint plate[] = {{0, 50}, {10, 37}, {50, 37}, {59, 50}, {50, 63}, {9, 63}}, captionAt{10, 45};
    PaintPictures(p);
    p.setPen(Qt::black);
    p.setBrush(Qt::NoBrush);
    p.drawPolygon(plate, int(std::size(plate)));
    p.drawText(captionAt + QPoint(0, p.fontMetrics().ascent()), Caption);
}

// An entry also puts the regulator into manual mode, as its line of the menu says.
TDataPID::TDataPID() {
    edit->ValueFormat = u"0.00"_s;
    edit->Fill = [this](TPlantOrder& order, const TSetPoint& entry) {
        constexpr int toManual = 1;
        if (const QString command = FbName.Field(u"Command"); DataSource()->Find(command) >= 0)
            order.Set(command, toManual);
        order.Set(FbName.Field(u"EdVal"), entry.Value).While([this] { return TakesSetPoint(); });
    };
}

std::vector<TLink> TDataPID::Links() {
    RequireBlock(FbName, u"Функиональный блок %s не найджен в проекте");
    return {TLink(FbName.Field(u"Mode"), &Mode).Needed(),
            {FbName.Field(u"F_Auto"), &F_Auto},
            {FbName.Field(u"HighAbs"), &HighAbs},
            {FbName.Field(u"LowAbs"), &LowAbs},
            {FbName.Field(u"HighDV"), &HighDV},
            {FbName.Field(u"LowDV"), &LowDV},
            {FbName.Field(u"HighDZ"), &HighDZ},
            {FbName.Field(u"LowDZ"), &LowDZ},
            {FbName.Field(u"RS"), &RS}};
}

// In a regulator's menu mask the lowest bit allows the set point, and the commands follow it.
bool TDataPID::TakesSetPoint() const {
    return MenuMask(FbName) & 1;
}

TMenuRows TDataPID::MenuRows() {
    TMenuRows rows = CommandRows(*this, FbName, 1);
    rows.insert(
        rows.begin(),
        {DetailRow(FbName.Name, ForceShowDetail),
         {.Caption = u"Ручной режим и уставка..."_s, .Action = [this] { OpenEdit(); }, .Enabled = TakesSetPoint()}});
    return rows;
}

const TClassInfo TDataPID::Info = Published<TDataPID>("TDataPID", TProtoMnemoElem::Info,
                                                      {
                                                          P<&TDataPID::FbName>("FbName"),
                                                          P<&TDataPID::ForceShowDetail>("ForceShowDetail"),
                                                          P<&TDataPID::HideEdit>("HideEdit"),
                                                          P<&TDataPID::Caption>("Caption").Always(),
                                                      });
