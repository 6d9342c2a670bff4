#include "frames/elements/equipment/drive_plate.h"

#include <algorithm>

#include "frames/elements/equipment/optional_link.h"
#include "frames/elements/equipment/unit_menu.h"
#include "frames/kernel/block_facts.h"
#include "frames/kernel/text_line.h"

namespace {

constexpr int plateLine = 20, plateWordWidth = 3 * plateLine, plateLeastWidth = 180;
constexpr TColor plateOrange = 0x4080FF;

void DrawPlateText(QPainter& p, const QRect& cell, TColor color, const QString& text, int indent = 3) {
    p.setPen(color);
    DrawTextLine(p, cell, cell.adjusted(indent, 3, 0, 0), KeepsDigits, text);
}

}  // namespace

TDrivePlate::TDrivePlate() {
    Width = plateLeastWidth, Height = 2 * plateLine;
    ShowHint = true, ParentShowHint = false;
}

void TDrivePlate::SetFBValueFormat(const TFloatFormat& format) {
    format.Check(Total.value_or(0), u"'%s' неверное значение формата");
    FBValueFormat = format;
}

void TDrivePlate::Resized() {
    SetBounds({Left, Top, std::max(Width, plateLeastWidth), 2 * plateLine});
}

QRect TDrivePlate::Cell(TColumn column, TLine line) const {
    const int edges[] = {0, Width - plateLine - plateWordWidth, Width - plateLine, Width};
    return {edges[column], line * plateLine, edges[column + 1] - edges[column], plateLine};
}

QString TDrivePlate::ValueText(const std::optional<double>& value) const {
    if (!value) return NoValueText;
    return FBValueFormat.trimmed().isEmpty() ? FormatFloat(u"0.000", *value, ScreenLocale) : FBValueFormat(*value);
}

void TDrivePlate::Paint(QPainter& p) {
    static const QStringList units{u"кг/ч"_s, u"т/ч"_s};
    QFont bold = p.font();
    bold.setBold(true);
    p.setFont(bold);
    p.fillRect(ClientRect(), Color);
    DrawOutput(p);
    DrawPlateText(p, Cell(dcWord, dlOutput), clBlack, Unit ? units.value(*Unit) : QString());
    DrawPlateText(p, Cell(dcValue, dlTotal), Total ? clGreen : clGray, ValueText(Total));
    if (IsManual) DrawPlateText(p, Cell(dcWord, dlTotal), clBlue, *IsManual ? u"ПУЛЬТ"_s : u"ЭВМ"_s, 11);

    if (AL_STOP)
        DrawAlarm(p, dlOutput, clRed, TSign::Stop);
    else if (AL_IL)
        DrawAlarm(p, dlOutput, plateOrange, TSign::Lock);
    if (AL_IOFAIL)
        DrawAlarm(p, dlTotal, clYellow, TSign::Warning);
    else if (AL_ESC)
        DrawAlarm(p, dlTotal, clRed, TSign::Cross);
    DrawGrid(p);
}

// Yellow figures cannot be read on the grey of a frame, so those of a sleeping drive get a dark ground.
void TDrivePlate::DrawOutput(QPainter& p) const {
    const QRect cell = Cell(dcValue, dlOutput);
    const TColor ink = AL_IOFAIL || !Output ? clGray : AL_SLEEP ? clYellow : clGreen;
    if (ink == clYellow) p.fillRect(cell, cl3DDkShadow);
    DrawPlateText(p, cell, ink, ValueText(Output));
}

void TDrivePlate::DrawAlarm(QPainter& p, TLine line, TColor color, TSign sign) const {
    const QRect cell = Cell(dcAlarm, line);
    p.fillRect(cell, color);
    DrawSign(p, sign, cell.adjusted(1, 1, -1, -1), InkOn(color));
}

void TDrivePlate::DrawGrid(QPainter& p) const {
    for (const int y : {0, plateLine, Height}) p.fillRect(0, y - 1, Width, 2, Qt::black);
    for (const int x : {0, Cell(dcWord, dlOutput).left(), Cell(dcAlarm, dlOutput).left(), Width})
        p.fillRect(x - 1, 0, 2, Height, Qt::black);
}

QString TDrivePlate::ShownHint() const {
    if ((Cell(dcValue, dlOutput) | Cell(dcWord, dlOutput)).contains(pointer)) return u"Производительность"_s;
    if (Cell(dcValue, dlTotal).contains(pointer)) return u"Наработка"_s;
    if (Cell(dcAlarm, dlTotal).contains(pointer)) return u"Аварии"_s;
    return Cell(dcAlarm, dlOutput).contains(pointer) ? QString() : Hint;
}

std::vector<TLink> TDataAEDriver::Links() {
    RequireBlock(FbName, u"Функциональный блок %s не найден в проекте");
    return {OptionalLink(FbName.Field(u"FB"), Output), OptionalLink(FbName.Field(u"FBIntegr"), Total),
            OptionalLink(FbName.Field(u"EU"), Unit),   OptionalLink(FbName.Field(u"ManualMode"), IsManual),
            {FbName.Field(u"AL_IOFAIL"), &AL_IOFAIL},  {FbName.Field(u"AL_SLEEP"), &AL_SLEEP},
            {FbName.Field(u"AL_IL"), &AL_IL},          {FbName.Field(u"AL_STOP"), &AL_STOP},
            {FbName.Field(u"AL_ESC"), &AL_ESC},        TLink(FbName.Field(u"Command"))};
}

TMenuRows TDataAEDriver::MenuRows() {
    return UnitMenu(*this, FbName, ForceShowDetail);
}

const TClassInfo TDataAEDriver::Info =
    Published<TDataAEDriver>("TDataAEDriver", TShape::Info,
                             {
                                 P<&TDataAEDriver::FbName>("FbName"),
                                 P<&TDataAEDriver::FBValueFormat, &TDataAEDriver::SetFBValueFormat>("FBValueFormat"),
                                 P<&TDataAEDriver::DetailFrameName>("DetailFrameName"),
                                 P<&TDataAEDriver::ForceShowDetail>("ForceShowDetail"),
                             });
