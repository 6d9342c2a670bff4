// From a trend's lists of names and captions to its charts. An entry of the names is one chart; its words are channels.
#pragma once

#include "trends/channel.h"

constexpr int ChannelsInChart = 5;

// Splits every entry into entries that one chart can show: channels that share an axis by fives, each other alone. A
// name that the project lacks stays among its neighbours, for the captions count it too. Throws without a project.
QStringList RegroupNames(TProject* project, const QStringList& names);

struct TChartPlan {
    qsizetype Entry = 0;         // of the names
    qsizetype FirstCaption = 0;  // the captions count through all charts
    std::vector<TGraphDataList> Channels = {};
};

struct TTrendPlan {
    std::vector<TChartPlan> Charts;
    qsizetype Entries = 0;
    QString Problem;  // why there are no charts
};

TTrendPlan PlanCharts(TProject* project, const QStringList& regroupedNames, const QStringList& captions);
