// How soon a form and the picker of references stand on the screen in a project of 60,000 blocks, what an open form
// costs, and how long the check of that project takes.
#include <ctime>

#include <QApplication>
#include <QTabWidget>

#include "base/format.h"
#include "bench_application.h"
#include "blocks/check/project_check.h"
#include "blocks/register.h"
#include "forms/detail.h"
#include "forms/fields/ref_picker.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"

namespace {

constexpr int aggregates = 10, members = 6000;
const QStringList busyForms{u"PPID"_s, u"PIVC"_s, u"PIvcI"_s, u"PSCV"_s};  // charts, many rows, a program

QStringList LargePlant() {
    const QString types[] = {u"PMotor"_s, u"PVLV2"_s, u"PIAPoint"_s, u"PDPoint"_s};
    QStringList lines{u"controller K1"_s};
    for (int a = 1; a <= aggregates; ++a) {
        lines << Format(u"  aggregate A%d", a);
        for (int m = 0; m < members; ++m) lines << Format(u"    B%d : %s", m, types[m % 4]);
    }
    lines << u"  aggregate Loop"_s;
    for (const QString& type : busyForms) lines << Format(u"    My%s : %s", type, type);
    return lines;
}

double ProcessorMs(const std::function<void()>& work) {
    const std::clock_t start = std::clock();
    work();
    return 1000.0 * double(std::clock() - start) / CLOCKS_PER_SEC;
}

void Present(QWidget& window) {
    window.show();
    QApplication::processEvents();
    window.repaint();
}

void Idle(int ms) {
    QEventLoop idle;
    QTimer::singleShot(ms, &idle, &QEventLoop::quit);
    idle.exec();
}

void MeasureForm(const TPlantAccessPtr& access, const QString& path) {
    std::unique_ptr<TFbProps> form;
    const double opening =
        ProcessorMs([&] { Present(*(form = CreateDetailForm(access, *access->Project().FindFBByPath(path)))); });
    std::printf("form of %s opens: %.1f ms\n", qPrintable(path), opening);
    auto* tabs = form->findChild<QTabWidget*>(QString(), Qt::FindDirectChildrenOnly);
    for (int i = 0; i < tabs->count(); ++i) {
        if (!tabs->isTabVisible(i)) continue;
        tabs->setCurrentIndex(i);
        Present(*form);
        constexpr int settlingMs = 400, watchedMs = 3000;
        Idle(settlingMs);  // the page is still being laid out and painted
        std::printf("    %s: %.2f %% of a core\n", qPrintable(tabs->tabText(i)),
                    ProcessorMs([] { Idle(watchedMs); }) * 100 / watchedMs);
    }
}

}  // namespace

int main(int argc, char** argv) {
    const QApplication app = BenchApplication(argc, argv);
    RegisterBlocks();
    const auto project = std::make_shared<TProject>();
    const TProjectScope bound(project.get());
    LoadPlantText(*project, LargePlant(), u"large.plant"_s);
    project->NodeRole = nrServer;
    project->SimulateOnSU = true;
    project->SecurityLevel = smSimulate;
    const TPlantCycle started(*project);
    const auto access = std::make_shared<TPlantAccess>(project);
    for (const auto* path : {u"K1.A5.B3000", u"K1.A5.B3002", u"K1"}) MeasureForm(access, QString::fromUtf16(path));

    for (const QString& type : busyForms) MeasureForm(access, u"K1.Loop.My"_s + type);

    const TFB& from = *project->FindFBByPath(u"K1.A5.B3000");
    for (const TRefKind kind : {rkAny, rkFB, rkStr}) {
        const double opening = ProcessorMs([&] {
            TTreeViewForm picker(nullptr, from, u"A7.B4001.CTm"_s, {kind, {}, {}});
            Present(picker);
        });
        std::printf("picker of \"%s\" opens: %.1f ms\n", qPrintable(QString::fromUtf16(RefKindNames[kind])), opening);
    }

    QStringList findings;
    const double checking = ProcessorMs([&] { CheckProject(*project, findings); });
    std::printf("project check: %.0f ms, %d lines\n", checking, int(findings.size()));
}
