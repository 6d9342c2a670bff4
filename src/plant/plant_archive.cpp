#include "plant/plant_archive.h"

#include <cmath>

#include "archive/arc_data.h"
#include "archive/archive_project.h"
#include "base/log.h"
#include "base/pattern.h"
#include "engine/image.h"
#include "engine/same_blocks.h"

namespace {

constexpr TDateTime asidePause =
    1.0 / 24 / 60;  // a program that resizes a vector in every cycle must not fill the disk

// An hour that was written under another project, in the terms of the present tags.
class TEarlierHour {
public:
    TEarlierHour(QByteArrayView initSection, const TTagSession& tags) : tags(tags) {
        const auto project = LoadProjectFromArchive(initSection);
        if (!project) return;
        numbers = TFieldNumbersThen(TInitSection::Read(initSection).Project, *project);
        const TTagSession before(project);
        const TSameBlocks same(NamesOfBlocks(*project), NamesOfBlocks(tags.Project()));
        for (int old = 0; old < before.Count(); ++old) {
            const TTagInfo& info = before.Info(old);
            const int tag = info.FB == 0 ? old : TagNow(before, old, tags.Project().FBByGlobalId(same.Now(info.FB)));
            byTag.push_back(tag >= 0 && tags.Info(tag).Kind == info.Kind ? tag : -1);
            if (info.Field != 0) byField.insert({info.FB, info.Field}, byTag.back());
        }
        try {
            slice.Unpack(TInitSection::Read(initSection).Slice);
        } catch (const EError&) {  // the hour begins without values
        }
    }

    int TagOf(const TArcRecord& r) const { return TagOf(r.GlobalId, r.FieldIndex); }  // -1: it is gone

    // The values at the start of the hour, by tag. A new field had none.
    std::vector<std::optional<std::pair<TFieldValue, TDateTime>>> StartValues() const {
        std::vector<std::optional<std::pair<TFieldValue, TDateTime>>> values(size_t(tags.Count()));
        for (int i = 0; i < slice.Count(); ++i) {
            const TFieldItem item = slice.Item(i);
            // A type may have got fields since then, which changes the numbers of all later tags.
            const int tag = item.Addr.Field                        ? TagOf(item.Addr.FB, item.Addr.Field)
                            : size_t(item.Addr.Tag) < byTag.size() ? byTag[size_t(item.Addr.Tag)]
                                                                   : -1;
            if (tag < 0 || (tags.Info(tag).Kind == fdtStr && !slice.HasLine(item.Value))) continue;
            values[size_t(tag)] = {slice.Value(i, tags.Info(tag).Kind), item.Time};
        }
        return values;
    }

    bool LosesRecords(QByteArrayView stream) const {
        try {
            TArcRecords records(stream);
            for (TArcRecord r; records.Next(r);)
                if (!r.IsBreak() && TagOf(r) < 0) return true;
            return false;
        } catch (const EError&) {
            return true;
        }
    }

private:
    int TagOf(int id, int field) const { return byField.value({id, numbers.Now(id, field)}, -1); }
    int TagNow(const TTagSession& before, int old, const TFB* fb) const {
        if (!fb) return -1;
        const TTagInfo& info = before.Info(old);
        if (info.Field != 0) return tags.TagOf(*fb, SameField(*fb, before.Name(old), info.Field));
        const auto [first, count] = tags.TagsOf(*fb);
        for (int tag = first; tag < first + count; ++tag)
            if (tags.Info(tag).Field == 0 && tags.Info(tag).Part == info.Part) return tag;
        return -1;
    }

    const TTagSession& tags;
    TFieldNumbersThen numbers;
    std::vector<int> byTag;
    QHash<std::pair<int, int>, int> byField;
    TFieldsDataBuff slice;
};

}  // namespace

TPlantArchive::TPlantArchive(const QString& root, TServedProject& served)
    : served(served), writer(root, [this] {
          TFieldsDataBuff slice;
          this->served.Tags().Collect(slice, 0);
          return InitSection(slice);
      }) {
    served.Project().FieldChangeNotifier = [&served](const TFB& fb, int field) { served.Tags().Touch(fb, field); };
}

QByteArray TPlantArchive::InitSection(TFieldsDataBuff& slice) const {
    const QByteArray& image = served.Image();
    return image.isEmpty() ? QByteArray() : TInitSection{image, slice.Pack()}.Write();
}

void TPlantArchive::Enter(TDateTime time) {
    const TDateTime before = std::exchange(followed, time);
    if (SplitDateTime(time).Minute != SplitDateTime(before).Minute || !writer.InHour(time)) NoteFigures(before);
    if (writer.InHour(time)) {
        if (time - before > TArcStretch::Slack) writer.AddBreak(before, time);  // this server hung
        return;
    }
    served.Image();  // may renumber the tags and thereby enter the hour; from here on they stand
    const bool isFirst = !std::exchange(hasBegun, true);
    // The tags were made before the first cycle, and hold zeros that the plant never had.
    if (isFirst) served.Tags().Refresh(time, [](int) {});
    if (writer.InHour(time)) return;
    if (writer.OpenHour(time))
        FitHour(time, true);
    else if (isFirst)
        NoteStandingAlarms(time);
}

// They came before the archive began, and would else have no event in it.
void TPlantArchive::NoteStandingAlarms(TDateTime time) {
    const TTagSession& tags = served.Tags();
    for (int tag = 0; tag < tags.Count(); ++tag)
        if (tags.Info(tag).IsAlarm() && tags.Value(tag).Raw != 0) Note(tag, time);
}

void TPlantArchive::Renumbered(TDateTime time) {
    NoteFigures(followed);
    if (writer.InHour(time))
        FitHour(time, false);
    else
        Enter(time);
}

// A file has one init section, so the hour is written anew under the present project, and each record follows its
// field.
void TPlantArchive::FitHour(TDateTime time, bool isRestart) {
    const TTagSession& tags = served.Tags();
    const QByteArray stream = writer.Records();
    const TEarlierHour earlier(writer.InitSection(), tags);
    if (earlier.LosesRecords(stream)) PutAside(time);

    TFieldsDataBuff slice;
    std::vector<QByteArray> last;  // by tag: the value that a reader has at the end of the records
    for (const auto& start : earlier.StartValues()) {
        if (start) slice.AddField(tags.Addr(int(last.size())), start->first, start->second);
        last.push_back(start ? start->first.ToBytes() : QByteArray());
    }
    TDateTime lived = 0;  // of the last record
    bool wasPutBack = false;
    const TDateTime latest = writer.LastTime();
    writer.Restart(InitSection(slice));
    try {
        TArcRecords records(stream);
        for (TArcRecord r; records.Next(r);) {
            if (!writer.InHour(r.Time)) continue;
            wasPutBack = wasPutBack || r.Time < lived - TArcStretch::Slack;
            lived = r.Time;
            if (r.IsBreak()) {
                writer.Add(r.Time, r.GlobalId, r.FieldIndex, r.EventType, r.Value);
            } else if (const int tag = earlier.TagOf(r); tag >= 0) {
                writer.Add(r.Time, tags.Info(tag).FB, tags.Info(tag).Field, r.EventType, r.Value);
                last[size_t(tag)] = r.Value.toByteArray();
            }
        }
    } catch (const EInOutError&) {  // a record that is cut short ends the stream
    }
    // The latest time of an hour in which the clock was put back may be from before that.
    if (!wasPutBack && latest < time) lived = std::max(lived, latest);
    if (isRestart && lived != 0 && time - lived > TArcStretch::Slack) writer.AddBreak(lived, time);
    for (int tag = 0; tag < tags.Count(); ++tag)
        if (last[size_t(tag)] != tags.Value(tag).ToBytes()) Note(tag, time);
}

void TPlantArchive::PutAside(TDateTime time) {
    if (std::abs(time - lastAside) < asidePause) return;
    lastAside = time;
    const QString name = writer.PutAside(FormatDateTime(u"'.'hhnnss"_s, time));
    LogMessage(Format(u"В архиве этого часа есть записи полей, которых нет в проекте. Прежний архив отложен: %s", name),
               llWarning);
}

void TPlantArchive::Note(int tag, TDateTime time) {
    const TTagInfo& info = served.Tags().Info(tag);
    if (!(info.Flags & tfArchived)) return;
    const TFieldValue value = served.Tags().Value(tag);
    if (info.DataType == dtTEP) {
        TFigure& figure = figures[{info.FB, info.Field}];
        const double before = figure.Value.Number();
        const bool creeps = std::abs(value.Number() - before) < std::abs(before) / 2;
        // When it begins anew, its last value tells of the whole interval.
        if (!creeps && figure.Waits) writer.Add(time, info.FB, info.Field, info.Category, figure.Value.ToBytes());
        figure = {value, creeps};
        if (creeps) return;
    }
    writer.Add(time, info.FB, info.Field, info.Category, value.ToBytes());
}

void TPlantArchive::NoteFigures(TDateTime time) {
    std::erase_if(figures, [](const auto& item) { return !item.second.Waits; });
    for (auto& [field, figure] : figures) {
        const quint8 category = FieldAccessCategory(dtTEP, figure.Value.Kind);
        writer.Add(time, field.first, field.second, category, figure.Value.ToBytes());
        figure.Waits = false;
    }
}

// ── Saving ──────────────────────────────────────────────────────────────────────────────────────────────────────────

void TPlantArchive::Failed(const EError& e) {
    if (!std::exchange(failed, true)) LogMessage(u"Архив не записан: "_s + e.Message, llError);
}

bool TPlantArchive::Save(TDateTime time) {
    Enter(time);
    NoteFigures(time);
    try {
        writer.Save(time);
        failed = false;
    } catch (const EError& e) {
        Failed(e);
    }
    return !failed;
}

void TPlantArchive::BeginSave(TDateTime time) {
    Enter(time);
    writer.BeginSave(time);
}

void TPlantArchive::CheckSave() {
    try {
        if (writer.SaveEnded()) failed = false;
    } catch (const EError& e) {
        Failed(e);
    }
}
