#include "runner/trend_sets/look_graph.h"

#include <QEvent>
#include <QLabel>
#include <QStatusBar>
#include <QToolBar>

#include "base/log.h"
#include "exchange/plant_settings.h"
#include "forms/core/window_place.h"
#include "frames/kernel/binding.h"
#include "frames/window/frame_window.h"
#include "trends/archive_trend.h"
#include "trends/dialogs/archive_dates_dialog.h"
#include "trends/live_trend.h"
#include "widgets/screen_locale.h"

namespace {

QPointer<TForm_LookGraph> openGraphWindow;

TSettings GraphWindowPlace() {
    return DbWindowSettings(u"TForm_LookGraph"_s);
}

}  // namespace

TForm_LookGraph::TForm_LookGraph()
    : status(new QLabel), notify([this](bool connected) {
          if (frame) (connected ? BindAll : UnbindAll)(*frame);
      }) {
    new TEndAboveList(*this);  // over the legend or the axis of time, it would hide what led to the alarm
    setContextMenuPolicy(Qt::NoContextMenu);  // Qt's own would offer to hide the tool bar
    setCentralWidget(new QWidget);
    centralWidget()->installEventFilter(this);
    statusBar()->addWidget(status, 1);
    QToolBar* bar = NewCommandBar(Qt::ToolButtonTextBesideIcon);
    addToolBar(bar);
    readAgain = AddCommand(*bar, {"Action_ChangeGraph", "read_again", u"Перечитать архив"_s}, [this] {
        if (auto* past = As<THistTrend>(trend)) past->LoadArchive();
    });
    AddCommand(*bar, {"Action_Print", "system/print", u"Печать"_s, u"Печать страницы"_s}, [this] {
        if (trend) trend->PrintPage();
    });
    AddCommand(*bar, {"btn_Close", "system/close", u"Закрыть"_s, u"Закрыть окно"_s}, [this] { close(); });
}

TForm_LookGraph::~TForm_LookGraph() {
    centralWidget()->removeEventFilter(this);
    hide();
    SavePlacement(*this, GraphWindowPlace());
    if (frame) frame->Close();
}

bool TForm_LookGraph::eventFilter(QObject*, QEvent* e) {
    if (e->type() == QEvent::Resize && frame) frame->SetBounds(centralWidget()->rect());
    return false;
}

TTrend& TForm_LookGraph::AddArchiveTrend() {
    if (shownTime.From == 0 || shownTime.To == 0) shownTime = THistTrend::LastHalfDay();
    auto& past = Add<THistTrend>(*frame);
    past.SetArcPath(PlantSettings.ArcPath);
    past.OnChangeTime = [this] { UpdateCaption(); };
    past.Window = shownTime;
    past.AutoCreate = true;
    return past;
}

TTrend& TForm_LookGraph::AddLiveTrend() {
    auto& live = Add<TRTTrend>(*frame);
    live.TimerResolution = 10'000;
    live.BandWidth = 60;
    return live;
}

void TForm_LookGraph::RefreshGraph() {
    readAgain->setEnabled(Graph.IsHistory);
    if (frame) frame->Close();
    frame = New<TFrame>();
    trend = Graph.IsHistory ? &AddArchiveTrend() : &AddLiveTrend();
    trend->Align = alClient;
    frame->Open(centralWidget());
    frame->SetBounds(centralWidget()->rect());
    frame->Widget()->show();
    try {
        trend->SetNamesList({Graph.Items.join(u' ')});
        if (IsConnected()) BindAll(*frame);
    } catch (const EError& e) {
        LogMessageFmt(llError, u"TForm_LookGraph.RefreshGraph: %s (ArchRootPath = %s).", e.Message,
                      PlantSettings.ArcPath);
    }
    UpdateCaption();
}

void TForm_LookGraph::UpdateCaption() {
    const auto* past = As<THistTrend>(trend);
    if (past) shownTime = past->Window;
    status->setText(past ? Format(u"Прочитано событий: %d", past->EventCount()) : QString());
    setWindowTitle(past ? ArchiveGraphCaption(Graph.Name, shownTime) : Format(u"Текущие графики  [%s]", Graph.Name));
}

QString ArchiveGraphCaption(const QString& name, TDateRange window) {
    const auto moment = [](TDateTime t) { return FormatDateTime(u"dd mmm yyyy hh:nn:ss ", t, ScreenLocale); };
    return Format(u"Исторические графики  [%s]: от  %s до  %s (%s)", name, moment(window.From), moment(window.To),
                  SpanLengthText(window));
}

void LookGraphics(QWidget* parent) {
    if (!CheckLinkForTrends()) return;
    try {
        TGraphObj graph = openGraphWindow ? openGraphWindow->Graph : TGraphObj();
        if (!Edit_GraphList(graph, parent)) return CloseLookGraphics();
        bool hasPlace = true;
        if (!openGraphWindow) {
            openGraphWindow = new TForm_LookGraph;
            openGraphWindow->setAttribute(Qt::WA_DeleteOnClose);
            hasPlace = RestorePlacement(*openGraphWindow, GraphWindowPlace());
        }
        openGraphWindow->Graph = graph;
        openGraphWindow->RefreshGraph();
        openGraphWindow->showNormal();
        if (!hasPlace) ArrangeTechKadr(*openGraphWindow, parent);
        openGraphWindow->raise();
        openGraphWindow->activateWindow();
    } catch (const EError& e) {
        LogMessage(u"LookGraphics: "_s + e.Message, llError);
    }
}

void CloseLookGraphics() {
    delete openGraphWindow;
}
