// The hour archive of a plant, while it runs or made in advance.
#pragma once

#include <QStringList>

#include "archive/hour_writer.h"
#include "exchange/tag_session.h"

class TPlantArchive {
public:
    // The tags are those that stand there when an hour begins.
    TPlantArchive(const QString& root, const std::unique_ptr<TTagSession>& tags);

    void GoOn(TDateTime time);  // with an hour that an earlier run of the server began
    void Note(int tag, TDateTime time);
    bool Save(TDateTime time);  // false when the disk refuses; said once
    qsizetype Size() const { return writer.Size(); }

private:
    const QString root;
    const std::unique_ptr<TTagSession>& tags;
    THourWriter writer;
    bool failed = false;
};

// plant history: lets a plant run through the hours until now, as fast as it can, for trends and reports to look at.
int History(const QStringList& args);
