// The reports of the two models of spectrometer.
#include <cmath>

#include "base/format.h"
#include "base/pattern.h"
#include "blocks/cement/laboratory/spectrometer.h"

namespace {

// What follows the heading, if the line begins with it.
std::optional<QString> AfterHeading(const QString& line, QStringView heading) {
    if (!line.startsWith(heading, Qt::CaseInsensitive)) return {};
    return line.mid(heading.size()).trimmed();
}

// The places in an ARL record, from 1. Each oxide takes three: its name, a mark of quality, its value.
enum TArlField { arlKind = 1, arlCalibration = 8, arlSample = 15, arlOxideCount = 25, arlFirstOxide };
constexpr int arlFieldsPerOxide = 3;

}  // namespace

void TFBLabX::ParseLab3500(const QString& line) {
    if (AfterHeading(line, u"ANALYSIS REPORT")) {
        Status = awaitsCalibration;
        ResetAnalysis();
    }
    const bool rule = AfterHeading(line, u"*****************").has_value();
    switch (Status) {
        case awaitsAnything: Status = awaitsHeader; break;
        case awaitsHeader: break;
        case awaitsCalibration:
            if (const auto title = AfterHeading(line, u"Calibration title: ")) {
                Result.Calibr = *title;
                Status = awaitsSample;
            }
            break;
        case awaitsSample:
            if (const auto sample = AfterHeading(line, u"Sample: ")) {
                Result.Sample = *sample;
                Status = awaitsRule;
            }
            break;
        case awaitsRule:
            if (rule) Status = readsOxides;
            break;
        case readsOxides:
            if (!rule) return ParseLab3500Oxide(line);
            Status = awaitsHeader;
            FindSample();
            PublishAnalysis();
    }
}

// "Ca conc. = 65.31 % CaO"
void TFBLabX::ParseLab3500Oxide(const QString& line) {
    const QString result = line.section(u'=', 1);
    const QString oxide = result.section(u'%', 1).trimmed();
    if (!oxide.isEmpty()) SetOxideValue(oxide, result.section(u'%', 0, 0).trimmed());
}

void TFBLabX::ParseArl(const QString& line) {
    Status = awaitsHeader;
    const QStringList fields = line.split(u',');
    const auto field = [&](qint64 n) { return fields.value(n - 1).trimmed(); };
    if (const QString& kind = fields[arlKind - 1]; kind != u"NI" && kind != u"NA" && kind != u"AV") return;

    ResetAnalysis();
    Result.Calibr = field(arlCalibration);
    Result.Sample = field(arlSample);
    FindSample();
    const qint64 announced = field(arlOxideCount).toInt();
    if (announced < 1)
        return WriteLog(Format(u"Invalid Oxyd Count= %s FiledCount=%d", field(arlOxideCount), fields.size()));

    const qint64 count = std::min<qint64>(announced, (fields.size() - arlFirstOxide) / arlFieldsPerOxide);
    for (qint64 i = 0; i < count; ++i) {
        const qint64 first = arlFirstOxide + arlFieldsPerOxide * i;
        const QString oxide = field(first), quality = field(first + 1), value = field(first + 2);
        if (oxide.isEmpty()) continue;
        if (quality.isEmpty() || quality == u"#")
            SetOxideValue(oxide, value);
        else
            WriteLog(Format(u"Invalid Oxid %s Value %s Quality=%s", oxide, value, quality));
    }
    PublishAnalysis();
}

void TFBLabX::SetOxideValue(const QString& oxide, const QString& text) {
    if (!Data) return;
    const std::optional<double> value = ParseFloat(text);
    if (!value || !std::isfinite(float(*value))) return WriteLog(Format(u"Invalid Oxid %s Value: %s", oxide, text));
    const int n = Data->FieldNumberByName(oxide);
    if (n == 0 || n > Data->ChildCount()) return WriteLog(u"Invalid Oxid Name "_s + oxide);
    Data->At<float>(n) = float(*value);
}

void TFBLabX::ResetAnalysis() {
    constexpr float notMeasured = -1;
    Result = {};
    for (int n = 1; Data && n <= Data->ChildCount(); ++n) Data->At<float>(n) = notMeasured;
    OnAnalysArrived = false;
}

void TFBLabX::FindSample() {
    Result.Index = 0;
    for (int n = 1; Samples && n <= Samples->ChildCount() && Result.Index == 0; ++n)
        if (SameText(Samples->At<QString>(n), Result.Sample)) Result.Index = n;
}
