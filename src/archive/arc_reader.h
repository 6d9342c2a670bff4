// Reads the hour archive: where it begins and ends, and the events of a span of time. A reader blocks on the disk, so
// windows use it inside a TBackgroundWork. A damaged hour is named in the log and left out.
#pragma once

#include <chrono>
#include <stop_token>

#include "archive/arc_data.h"
#include "archive/arc_numbers.h"
#include "archive/hour_file.h"
#include "archive/read_filter.h"

class EArcError : public EError {
    using EError::EError;
};

enum TArcEnd : quint8 { aeFirst, aeLast };

class TArcReader {
public:
    // After a stop request every operation ends soon, with a result that means nothing.
    explicit TArcReader(QString root, std::stop_token stop = {}) : ArcPath(std::move(root)), stop(std::move(stop)) {}

    QString ArcPath;
    QString ErrorText;  // why the last ReadData failed; empty when it asked for a time outside the archive

    // For curves: tells of the fields that the filter names which were not archived, by a look into the projects, and
    // what they were when a clock was put back.
    bool TellsUnarchived = false;

    // In its numbers the filter names fields, and the events come. Without one each hour keeps its own, which may mean
    // other fields there. What this project lacks comes only when KeepsFormer says so.
    std::shared_ptr<TProject> Project;
    bool KeepsFormer = false;

    // Linux ends a program rather than refuse it memory, so a read gives up by itself.
    size_t MaxEvents = 20'000'000;
    std::chrono::milliseconds OpenRetryDelay{3000};  // a server may hold its newest file for a moment

    // From the headers of the outermost sound files; 0 when there is none.
    TDateRange GetArcBounds() const { return {GetHourArc(aeFirst), GetHourArc(aeLast)}; }
    TDateTime GetHourArc(TArcEnd end) const;

    std::optional<THourFile> LoadHourFile(TDateTime time) const;  // none when it is missing or damaged
    // The hour at that end of the span, and its init section; 0 when the span has none.
    std::pair<TDateTime, QByteArray> InitSectionAt(TArcEnd end, TDateRange span) const;

    // Fills empty data with the events from the beginning of the hour of start until end. No filter takes them all.
    // initTime is the hour whose init section the data holds, or 0. Never throws.
    bool ReadData(TArcReadData& data, const TArcReadFilter* filter, TDateTime start, TDateTime end,
                  TDateTime& initTime);

private:
    struct THourPart;

    std::optional<THourHeader> ReadHeader(const QString& fileName, TDateTime hour, int& retries) const;
    std::optional<THourPart> ReadHour(TDateTime hour, const TArcReadFilter* filter, TDateTime end,
                                      TArcNumbers& numbers) const;
    void ReadHours(TArcReadData& data, const TArcReadFilter* filter, TDateRange span, TDateTime& initTime) const;

    const std::stop_token stop;
};

// Where windows begin to look back: the archive's end, but not that of hours from under a clock that was ahead. The
// plant's clock tells that more exactly than one that may stand in another time zone.
TDateTime EndOfPast(TDateRange bounds, TDateTime now, bool byPlantClock);

// What every window says when GetArcBounds finds nothing.
QString NoArchiveText(const QString& root);
