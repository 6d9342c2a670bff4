#include "frames/elements/equipment/pid_plate.h"

#include <algorithm>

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
        order.Set(FbName.Field(u"EdVal"), entry.Value);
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
TMenuRows TDataPID::MenuRows() {
    quint32 mask = MenuMask(FbName);
    TMenuRows rows{
        DetailRow(FbName.Name, ForceShowDetail),
        {.Caption = u"Ручной режим и уставка..."_s, .Action = [this] { OpenEdit(); }, .Enabled = bool(mask & 1)}};
    for (TMenuRow& command : CommandRows(*this, FbName)) {
        mask >>= 1;
        command.Enabled = mask & 1;
        rows.push_back(std::move(command));
    }
    return rows;
}

// The operator has asked for the line, so it gets the keyboard as by a click.
void TDataPID::OpenEdit() {
    const TWindowElem* parent = WindowParent();
    if (!parent || !parent->Widget() || !TPlantOrder(*this).Check()) return;
    edit->Visible = true;
    ShowEdit();
    if (!edit->Widget()) edit->Open(parent->Widget());
    edit->Widget()->raise();
    edit->Widget()->setFocus();
}

// Below the plate, and on it where the panel or the frame ends there: the operator must see what he types.
void TDataPID::PlaceEdit() {
    constexpr int height = 20;
    const TWindowElem* parent = WindowParent();
    const int end = parent && parent->Widget() ? parent->Widget()->height() : Top + Height + height;
    edit->SetBounds({Left, std::min(Top + Height, end - height), Width, height});
    edit->Visible &= Visible;
    edit->HidesWhenDone = HideEdit;
}

const TClassInfo TDataPID::Info = Published<TDataPID>("TDataPID", TProtoMnemoElem::Info,
                                                      {
                                                          P<&TDataPID::FbName>("FbName"),
                                                          P<&TDataPID::ForceShowDetail>("ForceShowDetail"),
                                                          P<&TDataPID::HideEdit>("HideEdit"),
                                                          P<&TDataPID::Caption>("Caption").Always(),
                                                      });
