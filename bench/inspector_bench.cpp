// The inspector on a frame of a thousand elements, and the pickers on a project of 60,000 blocks.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QDialog>
#include <QTimer>

#include "bench_application.h"
#include "frames/dialogs/fb_name_dialog.h"
#include "frames/plant_source.h"
#include "plant/plant_text.h"
#include "screenwright/editors/picker.h"
#include "screenwright/inspector/inspector.h"
#include "startup/program.h"

namespace {

const QString lastBlock = u"K.Line60.P1000"_s;

std::shared_ptr<TTagSession> LargePlant() {
    QStringList text{u"project Works"_s, u"controller K upper"_s};
    for (int a = 1; a <= 60; ++a) {
        text << Format(u"  aggregate Line%d", a);
        for (int m = 1; m <= 1000; ++m) text << Format(u"    P%d : PIAPoint", m);
    }
    auto project = std::make_shared<TProject>();
    const TProjectScope bound(project.get());
    LoadPlantText(*project, text, u"works"_s);
    return std::make_shared<TTagSession>(project);
}

void FillTheInspector(benchmark::State& state) {
    const auto frame = New<TFrame>();
    frame->SetDesigning(true);
    for (int i = 0; i < 1000; ++i)
        ReadInto(*frame, {i % 2 ? u"TDataLabel"_s : u"TDataAlarmViewer"_s, Format(u"E%d", i)}, {.IsDesigning = true});
    TQvObjectInspector inspector;
    inspector.resize(270, 700);
    inspector.show();
    Designer::SetRoot(frame.get());
    for (size_t i = 0; auto _ : state) {
        Designer::Select(frame->Children()[i++ % 1000].get());
        QCoreApplication::processEvents();  // paints
    }
    Designer::Deleting(*frame);
}
BENCHMARK(FillTheInspector)->Unit(benchmark::kMillisecond);

// Until the window has been painted, and is closed again.
void OpenPicker(benchmark::State& state, void (*open)()) {
    for (auto _ : state) {
        QTimer::singleShot(0, [] {
            auto* dialog = static_cast<QDialog*>(QApplication::activeModalWidget());
            dialog->grab();
            dialog->reject();
        });
        open();
    }
}

void Block() {
    TFbIdentity binding("Block", {DataSource()->FbType(DataSource()->FbNumber(lastBlock))});
    binding.FbName.Read(lastBlock);
    PickFbName(binding);
}
void Field() {
    TFieldIdentity binding("Field", 1 << fdtFloat);
    binding.FieldName.Read(lastBlock + u".XT"_s);
    PickFieldName(binding);
}
void Tag() {
    PickDataPath(fdtFloat);
}
void Node() {
    QString name = lastBlock;
    EditNodeName(name);
}
BENCHMARK_CAPTURE(OpenPicker, Block, Block)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OpenPicker, Field, Field)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OpenPicker, Tag, Tag)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OpenPicker, Node, Node)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    const QApplication app = BenchApplication(argc, argv);
    RegisterStandardClasses();
    const auto session = LargePlant();
    TPlantSource source(session);
    const TDataSourceScope scope(&source);
    benchmark::RunSpecifiedBenchmarks();
}
