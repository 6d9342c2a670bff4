// The X-ray spectrometer of the laboratory. It prints a report of every sample on a line; this block reads the reports,
// puts the oxides into a vector and announces each analysis for one cycle.
#pragma once

#include <deque>

#include "blocks/cement/laboratory/line_assembler.h"
#include "engine/param_vector.h"
#include "ports/port.h"

constexpr TFBKey kySpectrometer{fkService, 2};

struct TLabXRes {
    QString Sample, Calibr;
    qint32 Index = 0;  // of the sample among those known, from 1; 0: it is not among them
};

// The latest results, oldest first.
class TLabXResList {
public:
    static constexpr size_t MaxCount = 100;

    struct TEntry {
        TLabXRes Result;
        TDateTime Arrival = 0;
    };

    TEntry& Add(const TLabXRes& result, TDateTime arrival);
    void Clear() { entries.clear(); }
    const std::deque<TEntry>& Entries() const { return entries; }

private:
    std::deque<TEntry> entries;
};

class TFBLabX final : public TFBType<TFBLabX, TFB> {
public:
    enum TModel : quint8 { lab3500, arl };
    // What the next line of a report in several lines should be.
    enum TStatus : quint8 { awaitsAnything, awaitsHeader, awaitsCalibration, awaitsSample, awaitsRule, readsOxides };

    TModel Model = lab3500;
    TStatus Status = awaitsAnything;
    TBool OnAnalysArrived;
    TLabXRes Result;
    TBool Simulate;
    quint16 RecvPause = 0;  // ticks
    TFBPort *LabX = nullptr, *Log = nullptr, *Copy = nullptr;
    TFBVectorBase *Samples = nullptr, *Data = nullptr;

    static TTypeDesc Describe();
    void InitRefs() override;
    void Start() override;
    void Serve() override;

    void PublishAnalysis();
    void SimulateSample(const QString& sample);  // the next cycle publishes it

private:
    void Listen();
    std::optional<TLineAssembler::TLine> ReadLine();
    void DropReport();
    void WriteLog(const QString& text);
    QString RandomSample();

    // ── spectrometer_reports.cpp
    void ParseLab3500(const QString& line);
    void ParseLab3500Oxide(const QString& line);
    void ParseArl(const QString& line);
    void SetOxideValue(const QString& oxide, const QString& text);
    void ResetAnalysis();
    void FindSample();

    TLineAssembler lines;
    TTickTimer idle;  // since the last line
    bool publishPending = false;
};
