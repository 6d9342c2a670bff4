#include "frames/elements/equipment/air_meter.h"

#include "frames/elements/equipment/optional_link.h"
#include "frames/elements/equipment/signs.h"
#include "frames/kernel/block_facts.h"
#include "frames/kernel/text_line.h"

TQvDrawAirMeter::TQvDrawAirMeter() {
    Width = 180, Height = 48;
    ParentFont = false;
    Font.Name = u"Courier New"_s;
}

void TQvDrawAirMeter::SetValueFormat(const TFloatFormat& format) {
    for (const TReading& r : readings) format.Check(r.Value.value_or(0), u"'%s' is not valid format value");
    ValueFormat = format;
}

QString TQvDrawAirMeter::LineText(TLine line) const {
    const QString& caption = line == amFlow ? FCaption : line == amTotal ? FtepCaption : PDCaption;
    const TReading& r = readings[line];
    if (!r.Value) return caption + NoValueText;
    return caption + ValueFormat(*r.Value) + (ShowEU ? u' ' + r.Unit : QString());
}

void TQvDrawAirMeter::Paint(QPainter& p) {
    const TColor colors[] = {NormalColor, WarningColor, AlarmColor};
    constexpr TSign signs[] = {TSign::None, TSign::Warning, TSign::Alarm};
    const int height = Height / LineCount;
    for (const TLine line : {amFlow, amTotal, amPressure}) {
        const QRect cell(0, line * height, Width, height);
        const TLevel level = readings[line].Level;
        p.fillRect(cell, colors[level]);
        DrawSign(p, signs[level], {Width - height, cell.top(), height, height}, InkOn(colors[level]));
        DrawTextInRect(p, Font, LineText(line), cell, taLeftJustify, vrtTopJustify, KeepsDigits);
    }
}

TProp TQvDrawAirMeter::GridRow(const char* name) {
    return P<&TQvDrawAirMeter::NoGrid, &TQvDrawAirMeter::SkipGrid>(name).Old();
}

// A meter names its sensor by a reference; any other block is its own sensor.
QString TDataAirMeter::SensorOfBlock() const {
    constexpr TFBKey airMeter{fkFlowMeter, 2};
    const int number = DataSource()->FbNumber(FbName.Name);
    if (!number) return {};
    const TFBKey type = DataSource()->FbType(number);
    const bool isMeter = type.Kind == airMeter.Kind && type.Type == airMeter.Type;
    return isMeter ? ReferredBlock(FbName.Name, u"APdP") : FbName.Name;
}

void TDataAirMeter::ForgetValues() {
    TBound::ForgetValues();
    blockSensor.Clear();
    for (TReading& r : readings) r = {};
}

void TDataAirMeter::Bind() {
    blockSensor.Name = SensorOfBlock();
    TBound::Bind();
    const TFieldValue unit = ReadField(FbName.Field(u"EU"));
    if (unit.Kind == fdtStr) readings[amFlow].Unit = unit.ToText();
    readings[amTotal].Unit = readings[amFlow].Unit.section(u'/', 0, 0);
    readings[amPressure].Unit = DataSource()->Unit(DataSource()->FbNumber(Sensor().Name));
}

std::vector<TLink> TDataAirMeter::Links() {
    if (FbName.IsEmpty()) return {};
    const TFbName& sensor = Sensor();
    return {OptionalLink(FbName.Field(u"XT"), readings[amFlow].Value),
            OptionalLink(FbName.Field(u"XTep"), readings[amTotal].Value),
            {Either(FbName, u"XAlBounds", u"XLHAlarms"), &flowBounds},
            {FbName.Field(u"XAlm"), &XAlm},
            {FbName.Field(u"XACalc"), &XACalc},
            OptionalLink(sensor.Field(u"XI"), readings[amPressure].Value),
            {sensor.Field(u"XAL"), &XAL},
            {sensor.Field(u"XAH"), &XAH},
            {sensor.Field(u"XALL"), &XALL},
            {sensor.Field(u"XAHH"), &XAHH}};
}

void TDataAirMeter::ValuesTaken() {
    enum { fbFarBelow = 1, fbBelow, fbAbove, fbFarAbove };
    const auto level = [](bool isAlarm, bool isWarning) {
        return isAlarm ? alAlarm : isWarning ? alWarning : alNormal;
    };
    readings[amFlow].Level = readings[amTotal].Level =
        level(flowBounds == fbFarBelow || flowBounds == fbFarAbove || XAlm || XACalc,
              flowBounds == fbBelow || flowBounds == fbAbove);
    readings[amPressure].Level = level(XALL || XAHH, XAL || XAH);
}

TMenuRows TDataAirMeter::MenuRows() {
    TMenuRow meter = DetailRow(FbName.Name, ForceShowDetail), sensor = DetailRow(Sensor().Name, ForceShowDetail);
    meter.Caption = u"Детальная информация расходомера"_s;
    sensor.Caption = u"Детальная информация датчика перепада давления"_s;
    TMenuRow frame = DetailFrameRow(*this);
    frame.Enabled = std::exchange(frame.Visible, true);
    return {meter, sensor, frame};
}

const TClassInfo TQvDrawAirMeter::Info =
    Published<TQvDrawAirMeter>("TQvDrawAirMeter", TWindowElem::Info,
                               {
                                   GridRow("BorderStyle"),
                                   GridRow("ColCount"),
                                   GridRow("ColWidths"),
                                   GridRow("DefaultColWidth"),
                                   GridRow("DefaultDrawing"),
                                   GridRow("DefaultRowHeight"),
                                   GridRow("FixedColor"),
                                   GridRow("FixedCols"),
                                   GridRow("FixedRows"),
                                   GridRow("GridLineWidth"),
                                   GridRow("Options"),
                                   GridRow("RowCount"),
                                   GridRow("RowHeights"),
                                   GridRow("ScrollBars"),
                                   P<&TQvDrawAirMeter::ShowEU>("ShowEU").Always(),
                                   P<&TQvDrawAirMeter::NormalColor>("NormalColor"),
                                   P<&TQvDrawAirMeter::AlarmColor>("AlarmColor"),
                                   P<&TQvDrawAirMeter::WarningColor>("WarningColor"),
                                   P<&TQvDrawAirMeter::FCaption>("FCaption"),
                                   P<&TQvDrawAirMeter::FtepCaption>("FtepCaption"),
                                   P<&TQvDrawAirMeter::PDCaption>("PDCaption"),
                               });

const TClassInfo TDataAirMeter::Info =
    Published<TDataAirMeter>("TDataAirMeter", TQvDrawAirMeter::Info,
                             {
                                 P<&TDataAirMeter::FbName>("FbName"),
                                 P<&TDataAirMeter::FbDPName>("FbDPName"),
                                 P<&TDataAirMeter::ValueFormat, &TDataAirMeter::SetValueFormat>("ValueFormat"),
                                 P<&TDataAirMeter::DetailFramePath>("DetailFramePath"),
                                 P<&TDataAirMeter::ForceShowDetail>("ForceShowDetail"),
                             });
