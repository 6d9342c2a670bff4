// Projects in several threads of one process. ThreadSanitizer judges these: ./test threads.
#include <atomic>
#include <gtest/gtest.h>
#include <thread>

#include "blocks/register.h"
#include "engine/project_loader.h"
#include "exchange/tag_tree.h"
#include "plant/master.h"
#include "plant/plant_text.h"
#include "support/served_plant.h"

// The sanitizer cannot see the atomics inside the Qt library: the count of a shared string, and the lock of the event
// queue through which a queued call reaches the window thread.
extern "C" const char* __tsan_default_suppressions() {
    return "race:QString::operator=(QString const&)\n"
           "race:QObject::event\n"
           "race:QFunctorSlotObject\n"
           "race:invokeMethod\n";
}

namespace {

constexpr int rounds = 30;

// The demo plant, and a contact with a grafted field whose vector can be pointed elsewhere.
std::shared_ptr<TProject> ServerProject() {
    RegisterBlocks();
    QStringList lines = ReadLines(SourcePath(u"demo/demo.plant"_s));
    lines << u"  aggregate Extra"_s << u"    C : PFBData"_s << u"      @field On Bool"_s << u"      @field Off Bool"_s
          << u"      @field Note Str Уставка"_s << u"    Inv : PInvE"_s << u"      >1 = Extra.C.On"_s;
    const auto project = std::make_shared<TProject>();
    project->SimulateOnSU = true;
    project->SimPrj = true;
    LoadPlantText(*project, lines, u"demo"_s);
    project->NodeRole = nrServer;
    return project;
}

class TwoProjects : public testing::Test {
protected:
    TFB& Block(TProject& project, const QString& name) const {
        const TProjectDataLock locked(project);
        return *project.Dev(project.ControllerCount())->FindByPath(u"Extra."_s + name);
    }

    // One cycle of the server, and all its values with this access level.
    TFieldsDataBuff Slice(TSecureMode level) {
        server->SecurityLevel = level;
        TFB& contact = Block(*server, u"C"_s);
        contact.SetFieldValue(contact.FieldNumberByName(u"Note"), TFieldValue::Of(QString::number(++slices)));
        cycle.Step();
        served.Refresh(39522.5, [](int) {});
        TFieldsDataBuff package;
        served.Collect(package, 0);
        package.Pack();
        return package;
    }

    const std::shared_ptr<TProject> server = ServerProject();
    TPlantCycle cycle{*server};
    TTagSession served{server};
    const QByteArray image = server->Save();
    TTagSession live{LoadProjectFromMemory(image)};
    int slices = 0;
};

}  // namespace

TEST_F(TwoProjects, AnArchiveIsLoadedAndFilledBesideTheLivePlant) {
    const TFieldsDataBuff archived = Slice(smEditor);
    live.Apply(Slice(smTuning));
    std::atomic<bool> done = false;
    std::jthread reader([&] {
        for (int i = 0; i < rounds; ++i) {
            TTagSession past(LoadProjectFromMemory(image));
            past.Apply(archived);
            EXPECT_EQ(past.Project().SecurityLevel, smEditor);
        }
        done = true;
    });
    do {
        live.Apply(Slice(smTuning));
        std::this_thread::yield();
        const TProjectDataLock locked(live.Project());
        ASSERT_EQ(live.Project().SecurityLevel, smTuning);
    } while (!done);
    EXPECT_EQ(live.Value(stSecureMode).Raw, smTuning);
    EXPECT_EQ(server->NodeRole, nrServer);
}

TEST_F(TwoProjects, AWindowReadsLiveBlocksWhileValuesAndReferencesArrive) {
    TFB &contact = Block(live.Project(), u"C"_s), &inverter = Block(live.Project(), u"Inv"_s);
    const QString path = live.Project().GetFullFBName(&contact);
    const int grafted = live.Find(path + u".INV_On"_s);
    ASSERT_GE(grafted, 0);
    const auto pointAt = [&](QStringView field) {
        return TFBAddr(contact.AgrNo, contact.Index, contact.FieldNumberByName(field)).Raw();
    };
    const quint32 targets[] = {pointAt(u"On"), pointAt(u"Off")};

    std::atomic<int> looks = 0;
    std::atomic<bool> done = false;
    std::jthread connection([&](const std::stop_token& ending) {
        for (int i = 0; (i < rounds || looks < rounds || i % 2) && !ending.stop_requested(); ++i) {
            live.Apply(Slice(i % 2 ? smTuning : smOper));
            TFieldsDataBuff reference;
            reference.AddRaw(inverter.GlobalId(), 1, targets[i % 2]);
            live.Apply(reference);
        }
        done = true;
    });
    // In a thread of its own: between other calls that lock, a missing lock would seldom show.
    const std::jthread naming([&](const std::stop_token& ending) {
        while (!ending.stop_requested()) {
            EXPECT_TRUE(live.FullName(grafted).startsWith(path + u".INV_O"_s));
            std::this_thread::yield();
        }
    });
    for (; !done; ++looks) {
        // What frames do, without a lock of their own.
        EXPECT_TRUE(live.Value(live.Find(path + u".Note"_s)).Kind == fdtStr);
        EXPECT_TRUE(TItemTree(live).FindBranch(path));

        // What a form does.
        const TProjectDataLock locked(live.Project());
        for (TFB* fb : {&contact, &inverter}) {
            const TFBPtr copy = fb->MakeWorkingCopy();
            for (int n = 1; n <= fb->FieldCount(); ++n) {
                EXPECT_FALSE(fb->FieldName(n).isEmpty() || fb->FieldValueText(n) == u"<Nil>");
                fb->CanOperatorSetField(n);
            }
        }
    }
    EXPECT_EQ(live.Name(grafted), u"INV_Off"_s);
}

// The same over a real connection: its thread applies what the server answers while this one looks and gives orders.
// The server is a thread too: once Qt has started a process, the sanitizer no longer sees the starting thread's locks.
TEST(Connection, AWindowLooksAndWritesWhileTheConnectionFollowsTheServer) {
    TServeOptions options;
    options.Project = u"demo"_s;
    options.BasePort = FreePlantPort();
    const auto project = ServerProject();
    const QString path = project->Dev(project->ControllerCount())->Name() + u".Extra.C.Note"_s;
    TMasterServer server(project, options);
    TWaker stop;
    const std::jthread serving([&](const std::stop_token& ending) {
        const std::stop_callback wake(ending, [&stop] { stop.Wake(); });
        server.Run(stop);
    });
    TClientDataCache cache({.Project = options.Project, .BasePort = options.BasePort, .SearchAddress = u"127.0.0.1"_s});
    cache.Start();
    ASSERT_TRUE(Until([&] { return cache.Session() != nullptr; }));
    const auto session = cache.Session();
    const int note = session->Find(path);
    const TFB& block = *session->Project().FBByGlobalId(session->Info(note).FB);
    for (const TSecureMode level : {smTuning, smAdmin, smOper}) {
        const QString text = QString::number(level);
        cache.WriteData(stSecureMode, TFieldValue::Of(fdtByte, level));
        cache.WriteData(note, TFieldValue::Of(text));
        cache.Send();
        EXPECT_TRUE(Until([&] {
            const TProjectDataLock locked(session->Project());
            return block.SecurityLevel() == level && block.FieldValueText(session->Info(note).Field) == text;
        }));
    }
}
