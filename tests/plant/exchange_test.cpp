#include <gtest/gtest.h>

#include <QProcess>

#include "base/scoped.h"
#include "blocks/register.h"
#include "engine/registry.h"
#include "exchange/tag_session.h"
#include "plant/cycle.h"
#include "support/paths.h"

// Programs of others speak the same protocol: a script that shares no code with ours plays both ends against them.
TEST(Exchange, AStrangerUnderstandsBothEnds) {
    QProcess peer;
    peer.setProcessChannelMode(QProcess::MergedChannels);
    peer.start(u"python3"_s, {SourcePath(u"tests/plant/peer.py"_s), ProgramPath(u"plant"_s)});
    ASSERT_TRUE(peer.waitForFinished(120'000));
    EXPECT_EQ(peer.exitCode(), 0) << peer.readAll().constData();
}

namespace {

// A plant with a block of every type there is.
void BuildEverything(TProject& project) {
    TDevice& dev = project.AddDevice(1);
    TAgr* agr = nullptr;
    const auto addAggregate = [&](TFBKey key) {
        TFBPtr made = CreateRegisteredFB(dev, {dev.ChildCount() + 1, 0}, key);
        agr = static_cast<TAgr*>(made.release());
        dev.SetAgr(agr->AgrNo, TFBOwner<TAgr>(agr));
        agr->InitFields();
        agr->SetName(u"A%1"_s.arg(agr->AgrNo));
    };
    for (const TFBTypeReg* reg : AllFBTypes())
        if (reg->Key.Kind == fkAggregate) addAggregate(reg->Key);
    addAggregate({fkAggregate, 1});
    for (const TFBTypeReg* reg : AllFBTypes()) {
        if (reg->Key.Kind == fkAggregate || reg->Key.Kind == fkController) continue;
        TFB* fb = agr->AddMember(CreateRegisteredFB(dev, {agr->AgrNo, agr->ChildCount() + 1}, reg->Key));
        fb->InitFields();
        fb->SetName(u"B%1"_s.arg(fb->Index));
    }
}

}  // namespace

// Nobody sends the numbers of the tags: the server has them from the project that it runs, a workstation from its
// image.
TEST(Exchange, BothEndsNumberTheTagsOfEveryBlockAlike) {
    RegisterBlocks();
    const auto served = std::make_shared<TProject>(), loaded = std::make_shared<TProject>();
    BuildEverything(*served);
    const TScoped simulated(SimulateOnSU, true);
    {
        const TScoped role(NodeRole, quint8(nrServer));
        TPlantCycle plant(*served);
        for (int i = 0; i < 3; ++i) plant.Step();
    }
    const TScoped role(NodeRole, quint8(nrClient));
    const TProjectScope bound(loaded.get());
    loaded->Load(served->Save());
    loaded->Start();
    const TTagSession server(served), workstation(loaded);
    ASSERT_EQ(server.Count(), workstation.Count());
    for (int tag = 0; tag < server.Count(); ++tag) {
        ASSERT_TRUE(server.Info(tag).SameShape(workstation.Info(tag))) << server.FullName(tag).toStdString();
        ASSERT_EQ(workstation.Find(workstation.FullName(tag)), tag) << server.FullName(tag).toStdString();
    }
}
