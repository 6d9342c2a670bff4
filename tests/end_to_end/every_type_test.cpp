// One block of every type goes the whole way: into a master server, over the wire, into the hour archive and back.
#include "support/every_type.h"

#include <map>
#include <set>

#include "archive/arc_reader.h"
#include "archive/archive_project.h"
#include "base/log.h"
#include "end_to_end/desktop.h"
#include "engine/naming.h"
#include "forms/support.h"

namespace {

using TValuesByTag = std::map<int, TFieldValue>;
using THistories = QHash<int, QList<TFieldValue>>;  // by tag

QByteArray ImageOfEveryType() {
    RegisterBlocks();
    TProject project;
    const TProjectScope bound(&project);
    BuildEverything(project);
    return project.Save();
}

QStringList TypesMissingFrom(TProject& project) {
    const TProjectDataLock locked(project);
    std::vector<TFBKey> held;
    project.ForEachFB([&](TFB& fb) { held.push_back(fb.Key()); });
    QStringList missing;
    for (const TCatalogueEntry* entry : Catalogue())
        if (std::ranges::find(held, entry->Key) == held.end()) missing << entry->Name.toString();
    return missing;
}

TFieldValue AnotherValue(const TFieldValue& value) {
    if (value.Kind == fdtStr) return TFieldValue::Of(value.Text.isEmpty() ? u"Ёж"_s : QString());
    return TFieldValue::Of(value.Kind, value.Kind == fdtFloat ? value.Number() + 0.25 : value.Number() == 1 ? 0 : 1);
}

// The value at the start of the hour, and every change.
THistories HistoriesIn(const TArcReadData& data, const TTagSession& tags) {
    THistories histories;
    QHash<std::pair<int, int>, int> tagOfField;
    TFieldsDataBuff slice;
    slice.Unpack(TInitSection::Read(data.InitSection).Slice);
    for (int i = 0; i < slice.Count(); ++i) {
        const TTagAddr at = slice.Item(i).Addr;
        histories[at.Tag] << slice.Value(i, tags.Info(at.Tag).Kind);
        tagOfField.insert({at.FB, at.Field}, at.Tag);
    }
    for (const TArcEvent& event : data.Events) {
        const int tag = tagOfField.value({event.GlobalId, event.FieldIndex});
        histories[tag] << TFieldValue::FromBytes(tags.Info(tag).Kind, data.Value(event));
    }
    return histories;
}

class EveryType : public testing::Test {
protected:
    const TTagSession& Tags() const { return *stand.Cache->Session(); }

    // The answer to a write comes at once, its effect with the values of the next cycle.
    void SendAndSeeTheEffect() { stand.SetLevel(stand.Access->Level() == smSimulate ? smAdmin : smSimulate); }
    bool IsArchivedTuning(int tag) const {
        const TTagInfo& info = Tags().Info(tag);
        return info.FB && info.Flags & tfArchived &&
               std::set{dtTuning, dtTuningSU, dtSetPoint, dtSetPointSU}.contains(info.DataType);
    }
    void ChangeEveryTuning() {
        TValuesByTag written;
        for (int tag = 0; tag < Tags().Count(); ++tag)
            if (IsArchivedTuning(tag)) stand.Cache->WriteData(tag, written[tag] = AnotherValue(Tags().Value(tag)));
        SendAndSeeTheEffect();
        const size_t offered = written.size();
        std::erase_if(written, [this](const auto& tuning) { return Tags().Value(tuning.first) != tuning.second; });
        EXPECT_GT(written.size(), offered * 9 / 10) << "few blocks refuse or mend such a value";
    }

    TArcReadData EndTheServerAndReadItsArchive() {
        stand.Served->Server.terminate();
        EXPECT_TRUE(stand.Served->Server.waitForFinished(-1));
        EXPECT_TRUE(stand.Served->Server.exitStatus() == QProcess::NormalExit && stand.Served->Server.exitCode() == 0)
            << stand.Served->Server.readAllStandardError().constData();
        TArcReader reader(archive.path() + u'/');
        const TDateRange bounds = reader.GetArcBounds();
        TArcReadData data;
        TDateTime initTime = 0;
        EXPECT_TRUE(reader.ReadData(data, nullptr, bounds.From, Now(), initTime)) << reader.ErrorText;
        return data;
    }

    const TLogScope quietLog{[](const QString&, quint8) {}};
    const TMutedMessages quiet;  // blocks without references complain when they start
    const QTemporaryDir archive;
    TFormStand stand{nrClient, ImageOfEveryType(), u"Motor.QXP"_s, {u"--archive"_s, archive.path()}};
};

}  // namespace

TEST_F(EveryType, IsServedReceivedArchivedAndReadBack) {
    const auto received = stand.Cache->Session();
    EXPECT_EQ(TypesMissingFrom(received->Project()), QStringList());
    // The archive begins when the plant has settled.
    ASSERT_TRUE(Until([this] { return TArcReader(archive.path() + u'/').GetArcBounds().From != 0; }));
    ChangeEveryTuning();
    TValuesByTag seen;
    for (int tag = 0; tag < Tags().Count(); ++tag)
        if (Tags().Info(tag).Flags & tfArchived) seen[tag] = Tags().Value(tag);
    ASSERT_EQ(stand.Cache->Session(), received) << "the connection was lost";

    const TArcReadData data = EndTheServerAndReadItsArchive();
    const auto project = LoadProjectFromArchive(data.InitSection);
    ASSERT_TRUE(project);
    EXPECT_EQ(TypesMissingFrom(*project), QStringList());
    const TTagSession archived(project);
    ASSERT_TRUE(archived.SameShape(*received));
    const THistories histories = HistoriesIn(data, archived);
    for (const auto& [tag, value] : seen)
        EXPECT_TRUE(histories[tag].contains(value)) << archived.FullName(tag) << " = " << value.ToText();
}

// As the workstation opens it, whatever kind of window the type has.
TEST_F(EveryType, OpensItsWindowOnTheReceivedProject) {
    stand.SetLevel(smSimulate);  // the list of messages opens at no other level
    std::vector<TFB*> blocks;
    stand.Project().ForEachFB([&](TFB& fb) { blocks.push_back(&fb); });
    int shown = 0;
    const auto closeWhatIsShown = [&shown] {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->isVisible()) ++shown, window->close();
    };
    for (TFB* fb : blocks) {
        SCOPED_TRACE(FBTypeText(fb->Key()).toStdString());
        shown = 0;
        QTimer closer;  // for a modal one
        QObject::connect(&closer, &QTimer::timeout, closeWhatIsShown);
        closer.start(0);
        ShowDetail(stand.Access, *fb);
        closeWhatIsShown();
        EXPECT_EQ(shown, 1);
        EXPECT_EQ(stand.TakeTold(), QString());
    }
    CloseMonitorForms();
    EXPECT_FALSE(stand.Access->IsLost());
}
