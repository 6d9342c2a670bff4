#include "reports/progress.h"

#include <QApplication>
#include <QDialog>
#include <QEventLoop>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>
#include <QWindow>

#include "base/errors.h"
#include "base/format.h"
#include "base/text.h"
#include "widgets/placement.h"

namespace {

constexpr int sliceMs = 50, windowAfterMs = 300;
constexpr QStringView phaseTexts[] = {u"Запрос к базе данных...", u"Формирование отчета: строка %d",
                                      u"Разбивка на страницы: строка %d", u"Печать: страница %d", u"Запись файла..."};

}  // namespace

TReportProgress* TReportProgress::running = nullptr;

// Not Qt's progress dialog, which serves events by itself and shows itself by a timer of its own.
class TReportProgressWindow final : public QDialog {
public:
    TReportProgressWindow() {
        setWindowTitle(u"Отчет"_s);
        setAttribute(Qt::WA_QuitOnClose, false);  // a program whose last window has closed ends all the same
        setWindowFlag(Qt::WindowStaysOnTopHint);  // or it would lie below the frames in which somebody works
        auto* cancel = new QPushButton(u"Отмена"_s);
        cancel->setAutoDefault(false);
        connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
        Bar->setMinimumWidth(320);
        auto* all = new QVBoxLayout(this);
        all->setSizeConstraint(QLayout::SetFixedSize);
        all->addWidget(Text);
        all->addWidget(Bar);
        all->addWidget(Wait);
        Wait->hide();
        all->addWidget(cancel, 0, Qt::AlignRight);
        CenterOnScreen(*this);
        // A dialog out of which the report is made lets through what stands on it.
        winId();
        if (const QWidget* dialog = QApplication::activeModalWidget())
            windowHandle()->setTransientParent(dialog->windowHandle());
    }

    QLabel* const Text = new QLabel;
    QLabel* const Wait = new QLabel(u"Другой отчет можно начать, когда этот закончен или отменен."_s);
    QProgressBar* const Bar = new QProgressBar;
};

TReportProgress::TReportProgress(bool isShown, const std::shared_ptr<bool>& owner)
    : outer(std::exchange(running, this)), isShown(isShown), hasOwner(owner != nullptr), owner(owner) {
    sinceStart.start();
    slice.start();
}

TReportProgress::~TReportProgress() {
    running = outer;
}

bool TReportProgress::IsRunning() {
    return running;
}

// Not in a box, which would hold the work up until somebody closes it.
bool TReportProgress::MustWait() {
    if (running && running->window) {
        running->window->Wait->show();
        running->window->raise();
        running->window->activateWindow();
        QApplication::beep();
    }
    return running;
}

void TReportProgress::CancelWork() {
    if (running) running->isCancelled = true;
}

void TReportProgress::Step(TReportPhase phase, qint64 done, qint64 total) {
    if (slice.hasExpired(sliceMs)) ServeEvents(phase, done, total);
    Check();
}

void TReportProgress::Wait(TReportPhase phase) {
    ServeEvents(phase, 0, 0);
    Check();
}

void TReportProgress::Check() const {
    if (isCancelled || (hasOwner && owner.expired())) throw EAbort();
}

void TReportProgress::ServeEvents(TReportPhase phase, qint64 done, qint64 total) {
    if (isShown && sinceStart.hasExpired(windowAfterMs)) ShowState(phase, done, total);
    // A loop of its own, because only a loop learns that the program ends: it then leaves with another code.
    constexpr int served = 0x5E;
    QEventLoop loop;
    QTimer::singleShot(0, &loop, [&] { loop.exit(served); });
    // Until the window stands, clicks and keys wait.
    if (loop.exec(window ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents) != served) isCancelled = true;
    slice.restart();
}

void TReportProgress::ShowState(TReportPhase phase, qint64 done, qint64 total) {
    if (!window) {
        window = std::make_unique<TReportProgressWindow>();
        QObject::connect(window.get(), &QDialog::rejected, [this] { isCancelled = true; });
    }
    window->Text->setText(Format(phaseTexts[phase], done));
    window->Bar->setRange(0, int(total));
    window->Bar->setValue(int(done));
    if (!isCancelled) window->show();
}
