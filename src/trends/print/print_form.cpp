#include "trends/print/print_form.h"

#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScopeGuard>
#include <QSpinBox>

#include "base/ask.h"
#include "base/errors.h"
#include "base/format.h"
#include "base/settings.h"
#include "base/text.h"
#include "widgets/chart/chart.h"
#include "widgets/look.h"

namespace {

bool LeavesRoom(QMargins m) {
    const auto pair = [](int a, int b) { return a >= 0 && b >= 0 && a < 100 - b; };
    return pair(m.left(), m.right()) && pair(m.top(), m.bottom());
}

TSettings MarginSettings(const QString& key, QPageLayout::Orientation orientation) {
    return UserSettings(key).Sub(orientation == QPageLayout::Portrait ? u"Portrait" : u"Landscape");
}

}  // namespace

TGraphPrintForm::TGraphPrintForm(QWidget* parent, const QString& title, QPageLayout::Orientation orientation,
                                 const QString& settingsKey)
    : QDialog(parent), settingsKey(settingsKey) {
    setWindowTitle(title);
    if (!settingsKey.isEmpty()) {
        orientation = UserSettings(settingsKey).GetBool(u"Orientation", orientation) ? QPageLayout::Landscape
                                                                                     : QPageLayout::Portrait;
        LoadMargins(QPageLayout::Portrait);
        LoadMargins(QPageLayout::Landscape);
    }
    Chosen.Printer().setPageOrientation(orientation);

    auto* all = new QVBoxLayout(this);
    all->addLayout(MakeTop());
    all->addLayout(Middle = new QHBoxLayout, 1);
    all->addWidget(written = new QLabel);
    written->setTextFormat(Qt::PlainText);
    written->setWordWrap(true);
    Middle->addLayout(Side = new QVBoxLayout);
    Side->addWidget(MakeOrientation());
    Side->addWidget(MakeMargins());
    ShowPage();
}

QPushButton* TGraphPrintForm::AddButton(QBoxLayout& to, const QString& caption, const QString& hint,
                                        std::function<void()> run) {
    auto* button = new QPushButton(caption);
    button->setToolTip(hint);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, [run = std::move(run)] { Guarded(run); });
    to.addWidget(button);
    return button;
}

QLayout* TGraphPrintForm::MakeTop() {
    auto* top = new QHBoxLayout;
    top->addWidget(new QLabel(u"Принтер:"_s));
    top->addWidget(printers = new QComboBox, 1);
    printers->addItems(PrinterNames());
    connect(printers, &QComboBox::textActivated, this, [this](const QString& name) {
        const QPageLayout::Orientation orientation = Orientation();
        if (Guarded([&] { Chosen.Choose(name); })) Chosen.Printer().setPageOrientation(orientation);
        ShowPage();
    });
    AddButton(*top, u"Настройка принтера"_s, {}, [this] {
        const auto show = qScopeGuard([this] { ShowPage(); });
        Chosen.Setup(this);
    });
    PrintButton = AddButton(*top, u"Печать"_s, {}, [this] { Print(); });
    AddButton(*top, u"Закрыть"_s, {}, [this] { reject(); });
    return top;
}

QWidget* TGraphPrintForm::MakeOrientation() {
    auto* box = new QGroupBox(u"Ориентация:"_s);
    auto* column = new QVBoxLayout(box);
    for (const auto orientation : {QPageLayout::Portrait, QPageLayout::Landscape}) {
        auto* button = new QRadioButton(orientation == QPageLayout::Portrait ? u"Книжная"_s : u"Альбомная"_s);
        column->addWidget(orientations[orientation] = button);
        connect(button, &QRadioButton::clicked, this, [this, orientation] {
            Chosen.Printer().setPageOrientation(orientation);
            ShowPage();
        });
    }
    return box;
}

// Each edit stands on the side of the page that it means.
QWidget* TGraphPrintForm::MakeMargins() {
    auto* box = new QGroupBox(u"Поля (%)"_s);
    auto* column = new QVBoxLayout(box);
    auto* grid = new QGridLayout;
    column->addLayout(grid);
    const auto add = [&](const QString& name, int row, int place) {
        auto* edit = new QSpinBox;
        edit->setObjectName(name);
        edit->setRange(0, 100);
        edit->findChild<QLineEdit*>()->setReadOnly(true);
        grid->addWidget(edit, row, place, 1, 2);
        connect(edit, &QSpinBox::valueChanged, this, [this] {
            SetMargins({leftEdit->value(), topEdit->value(), rightEdit->value(), bottomEdit->value()});
        });
        return edit;
    };
    topEdit = add(u"SETopMa"_s, 0, 1);
    leftEdit = add(u"SELeftMa"_s, 1, 0);
    rightEdit = add(u"SERightMa"_s, 1, 2);
    bottomEdit = add(u"SEBotMa"_s, 2, 1);
    AddButton(*column, u"Сохранить"_s, u"Сохранить поля и\nориентацию страницы"_s, [this] {
        Save();
    })->setEnabled(!settingsKey.isEmpty());
    AddButton(*column, u"Восстановить"_s, u"Восстановить поля и\nориентацию страницы"_s, [this] {
        LoadMargins(Orientation());
        ShowPage();
    })->setEnabled(!settingsKey.isEmpty());
    return box;
}

void TGraphPrintForm::ShowPage() {
    if (printers->findText(Chosen.Name()) < 0) printers->addItem(Chosen.Name());  // since the form has opened
    printers->setCurrentText(Chosen.Name());
    orientations[Orientation()]->setChecked(true);
    const QMargins m = Margins();
    for (const auto& [edit, value] :
         {std::pair(leftEdit, m.left()), {topEdit, m.top()}, {rightEdit, m.right()}, {bottomEdit, m.bottom()}}) {
        const QSignalBlocker quiet(edit);
        edit->setValue(value);
    }
    PageChanged();
}

void TGraphPrintForm::SetMargins(QMargins percent) {
    if (LeavesRoom(percent)) margins[Orientation()] = percent;
    ShowPage();
}

void TGraphPrintForm::LoadMargins(QPageLayout::Orientation orientation) {
    const TSettings from = MarginSettings(settingsKey, orientation);
    QMargins& m = margins[orientation];
    const QMargins stored(from.GetInt(u"Left", m.left()), from.GetInt(u"Top", m.top()),
                          from.GetInt(u"Right", m.right()), from.GetInt(u"Bottom", m.bottom()));
    if (LeavesRoom(stored)) m = stored;
}

void TGraphPrintForm::Save() {
    TSettings to = MarginSettings(settingsKey, Orientation());
    UserSettings(settingsKey).SetInt(u"Orientation", Orientation());
    to.SetInt(u"Top", Margins().top());
    to.SetInt(u"Left", Margins().left());
    to.SetInt(u"Right", Margins().right());
    to.SetInt(u"Bottom", Margins().bottom());
    to.Save();
}

void TGraphPrintForm::DrawOn(TChartPainter& painter, QSize page) const {
    const double paperInches = Chosen.Printer().pageLayout().paintRect(QPageLayout::Inch).width();
    const QRect area = PrintArea(page, Margins());
    DrawPage(painter, area, paperInches * area.width() / page.width());
}

void TGraphPrintForm::Print() {
    if (Chosen.IsPaused()) return;
    const TShownCursor hourglass(Qt::WaitCursor);
    written->clear();
    const QString fileName = Chosen.Print(DocumentTitle(), [this](const std::shared_ptr<QPrinter>& printer) {
        auto painter = std::make_shared<TChartPainter>(*printer);
        if (!painter->Painter().isActive()) throw EInOutError(Format(u"Печать не удалась: %s", Chosen.Name()));
        DrawOn(*painter, {printer->width(), printer->height()});
        EndPrintJob(printer, std::move(painter));
    });
    if (!fileName.isEmpty()) written->setText(Format(u"Записан файл %s", fileName));
}
