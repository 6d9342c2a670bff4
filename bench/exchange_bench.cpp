// A workstation and its master server on one machine, with 100,000 values: how long a connection takes, how soon a
// change is seen, what an idle link costs, and how many changes a second one core on each side can move.
#include <csignal>
#include <cstdio>
#include <ctime>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QCoreApplication>

#include "engine/registry.h"
#include "exchange/data_cache.h"
#include "plant/master.h"

using namespace std::chrono_literals;

namespace {

constexpr int basePort = 23020, aggregates = 2, members = 5000, fields = 10;

bool flooding = false;

qint32 Now01Ms() {
    return qint32(Moment().time_since_epoch() / 100us & 0x7FFFFFFF);
}

// Ten measured values, all of which change in each cycle when the link is to be flooded.
class TPoints final : public TFBType<TPoints, TFB> {
public:
    std::array<float, fields> Values{};

    template <int... I>
    static std::vector<TFieldRow> Rows(std::integer_sequence<int, I...>) {
        return {FieldAt(u"V%1"_s.arg(I), u"Значение"_s, dtStatusSU, fdtFloat,
                        [](TFB& fb) -> void* { return &static_cast<TPoints&>(fb).Values[I]; })...};
    }
    static TTypeDesc Describe() { return {{250, 1}, fbUpperOnly, Rows(std::make_integer_sequence<int, fields>())}; }
    void Serve() override {
        if (flooding)
            for (float& v : Values) v += 1;
    }
};

// Tells when it changed: twenty times, in every third cycle.
class TStamp final : public TFBType<TStamp, TFB> {
public:
    qint32 Changed = 0;
    int Cycles = 0;

    static TTypeDesc Describe() {
        return {{250, 2}, fbUpperOnly, {F<&TStamp::Changed>(u"Changed"_s, u"Изменено"_s, dtStatusSU)}};
    }
    void Serve() override {
        if (++Cycles % 3 == 0 && Cycles <= 150) Changed = Now01Ms();
    }
};

std::shared_ptr<TProject> BuildPlant() {
    auto project = std::make_shared<TProject>();
    project->NodeRole = nrServer;
    project->SimulateOnSU = true;
    TDevice& dev = project->AddDevice(1);
    const auto add = [&](TAgr& agr, quint16 type) {
        TFB* fb = agr.AddMember(CreateRegisteredFB(dev, {agr.AgrNo, agr.ChildCount() + 1}, {250, type}));
        fb->Flags = fbUpperOnly;
        fb->InitFields();
        fb->SetName(u"Block%1"_s.arg(fb->Index));
    };
    for (int a = 1; a <= aggregates; ++a) {
        auto* agr = static_cast<TAgr*>(CreateRegisteredFB(dev, {a, 0}, {fkAggregate, 1}).release());
        dev.SetAgr(a, TFBOwner<TAgr>(agr));
        agr->Flags = fbUpperOnly;
        agr->InitFields();
        agr->SetName(u"Line%1"_s.arg(a));
        for (int m = 1; m <= members; ++m) add(*agr, 1);
    }
    add(*dev.Agr(1), 2);
    return project;
}

// The server is a process of its own, as in a plant.
class TServerProcess {
public:
    explicit TServerProcess(bool flood) {
        pid = fork();
        if (pid != 0) return;
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        flooding = flood;
        TServeOptions options{u"Bench"_s, basePort, {}, 100ms, 2};
        if (flood) options.Cycle = 0ms, options.CyclesPerPush = 1;
        TWaker never;
        TMasterServer(BuildPlant(), options).Run(never);
        _exit(0);
    }
    ~TServerProcess() {
        kill(pid, SIGKILL);
        waitpid(pid, nullptr, 0);
    }

private:
    pid_t pid;
};

double Seconds(TMoment from) {
    return std::chrono::duration<double>(Moment() - from).count();
}

double ProcessorSeconds() {
    timespec used;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &used);
    return double(used.tv_sec) + double(used.tv_nsec) / 1e9;
}

std::shared_ptr<TTagSession> Connected(TClientDataCache& cache) {
    while (!cache.Session()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return cache.Session();
}

void FollowQuietly() {
    const TServerProcess server(false);
    std::this_thread::sleep_for(2s);
    TClientDataCache cache({.Project = u"Bench"_s, .BasePort = basePort, .SearchAddress = u"127.0.0.1"_s});
    const TMoment start = Moment();
    cache.Start();
    const auto session = Connected(cache);
    std::printf("%d values, connected and complete: %.0f ms\n", session->Count(), Seconds(start) * 1000);

    const int tag = session->Find(u"Dev1.Line1.Block%1.Changed"_s.arg(members + 1));
    double worst = 0, sum = 0;
    constexpr int changes = 20;
    for (int i = 0; i < changes; ++i) {
        const quint32 seen = session->Version(tag);
        while (session->Version(tag) == seen) std::this_thread::yield();
        const double late = (Now01Ms() - session->Value(tag).Number()) / 10;
        worst = std::max(worst, late);
        sum += late;
    }
    std::printf("a change is seen after: %.1f ms on average, %.1f ms at most (pushed every 200 ms)\n", sum / changes,
                worst);

    std::this_thread::sleep_for(10s);
    const double before = ProcessorSeconds();
    std::this_thread::sleep_for(10s);
    std::printf("idle link: %.4f %% of a core\n", (ProcessorSeconds() - before) * 10);
}

void FollowFlood() {
    const TServerProcess server(true);
    std::this_thread::sleep_for(2s);
    TClientDataCache cache({.Project = u"Bench"_s, .BasePort = basePort, .SearchAddress = u"127.0.0.1"_s});
    cache.Start();
    const auto session = Connected(cache);
    const auto changes = [&] {
        quint64 sum = 0;
        for (int tag = 0; tag < session->Count(); ++tag) sum += session->Version(tag);
        return sum;
    };
    for (int round = 0; round < 5; ++round) {
        const quint64 from = changes();
        const double used = ProcessorSeconds();
        const TMoment start = Moment();
        std::this_thread::sleep_for(1s);
        const double count = double(changes() - from);
        std::printf("%.1f million changes a second received, %.1f ns of processor time each\n",
                    count / Seconds(start) / 1e6, (ProcessorSeconds() - used) * 1e9 / count);
    }
}

}  // namespace

int main(int argc, char** argv) {
    QCoreApplication app(argc, argv);
    RegisterFBType<TAgr>();
    RegisterFBType<TPoints>();
    RegisterFBType<TStamp>();
    FollowQuietly();
    FollowFlood();
}
