#include "trends/chart_plan.h"

#include "base/text.h"

namespace {

QStringList ChannelNames(const QString& entry) {
    return SplitWords(entry, u"\t ,;");
}

}  // namespace

QStringList RegroupNames(TProject* project, const QStringList& names) {
    struct TGroup {
        TChannelKind Kind;
        QStringList Names = {};
    };
    QStringList regrouped;
    for (const QString& entry : names) {
        std::vector<TGroup> groups;
        for (const QString& name : ChannelNames(entry)) {
            const TChannelKind kind = ClassifyChannel(project, name);
            if (kind == chUnsupported) continue;
            auto group = std::ranges::find_if(groups, [kind](const TGroup& g) {
                const bool fits = g.Kind == kind || g.Kind == chMissing || kind == chMissing;
                return fits && SharesAxis(kind) && SharesAxis(g.Kind) && g.Names.size() < ChannelsInChart;
            });
            if (group == groups.end()) group = groups.insert(group, {kind});
            if (group->Kind == chMissing) group->Kind = kind;
            group->Names << name;
        }
        if (groups.empty()) regrouped << entry;
        for (const TGroup& group : groups) regrouped << group.Names.join(u' ');
    }
    return regrouped;
}

TTrendPlan PlanCharts(TProject* project, const QStringList& regroupedNames, const QStringList& captions) {
    TTrendPlan plan;
    plan.Entries = regroupedNames.size();
    bool isComplete = true;
    for (qsizetype entry = 0, counted = 0; entry < plan.Entries; ++entry) {
        TChartPlan chart{entry, counted};
        for (const QString& name : ChannelNames(regroupedNames[entry]).mid(0, ChannelsInChart)) {
            TGraphDataList& channel = chart.Channels.emplace_back(project, name);
            isComplete = isComplete && channel.Kind != chMissing;
            ++counted;
        }
        if (!chart.Channels.empty()) plan.Charts.push_back(std::move(chart));
    }
    // The captions are counted in the order of the charts. That hangs on the kinds of the fields, and a name that the
    // project lacks has none: a caption could stand at another curve.
    for (TChartPlan& chart : plan.Charts)
        for (qsizetype i = 0; i < std::ssize(chart.Channels) && isComplete; ++i)
            if (const QString caption = captions.value(chart.FirstCaption + i); !caption.isEmpty())
                chart.Channels[size_t(i)].Caption = caption;
    return plan;
}
