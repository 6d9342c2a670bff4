#include "reports/editor/template_editor.h"

#include <cmath>

#include <QCloseEvent>
#include <QFileInfo>
#include <QFontDatabase>
#include <QLabel>
#include <QMenuBar>
#include <QRegularExpression>
#include <QSplitter>
#include <QStatusBar>
#include <QSyntaxHighlighter>
#include <QTextBlock>
#include <QTimer>
#include <QToolBar>
#include <QTreeWidget>

#include "base/ask.h"
#include "base/disk_file.h"
#include "base/folders.h"
#include "base/format.h"
#include "grid/dialogs/dialogs.h"
#include "reports/database/data_clients.h"
#include "reports/dates/interval_dialog.h"
#include "reports/progress.h"
#include "reports/template/functions.h"
#include "reports/template/report_template.h"
#include "reports/windows/pages_view.h"
#include "widgets/icon.h"
#include "widgets/look.h"
#include "widgets/memo.h"

namespace {

const QString templateFiles = u"Отчеты (*.frf)"_s, templateTypeName = u"velkor-report"_s;
const QString firstTemplate =
    uR"(<report version="1" page="A4 portrait">
  <body>
    <h2>Отчет с [Date1|dd.mm.yyyy hh:nn] по [Date2|dd.mm.yyyy hh:nn]</h2>
    <table widths="30 70">
      <thead><tr><td>Время</td><td>Значение</td></tr></thead>
      <tr><td>[NOW()|hh:nn]</td><td>[COMPANYNAME()]</td></tr>
    </table>
  </body>
  <footer align="right">Страница [Page] из [TotalPages]</footer>
</report>
)"_s;

// Elements step back and fields stand out, so that what will be printed can be read.
class TTemplateColors final : public QSyntaxHighlighter {
public:
    using QSyntaxHighlighter::QSyntaxHighlighter;

    void highlightBlock(const QString& text) override {
        static const QRegularExpression marks(uR"(</?\w[^<>]*>|\[[^\[\]]*\])"_s);
        const QPalette palette;
        const QColor element = Mix(palette.color(QPalette::Base), palette.color(QPalette::Text), 0.55);
        for (const QRegularExpressionMatch& mark : marks.globalMatch(text))
            setFormat(int(mark.capturedStart()), int(mark.capturedLength()),
                      mark.capturedView().startsWith(u'<') ? element : palette.color(QPalette::Link));
    }
};

}  // namespace

TfrQvDesignerForm::TfrQvDesignerForm()
    : Text(new TMemo), Fault(new QLabel), Pages(new TReportPagesView), queries(QueryPlantDatabases) {
    Params.Set(u"Date1"_s, TReportMoment{std::floor(Now()) - 1});
    Params.Set(u"Date2"_s, TReportMoment{std::floor(Now())});
    report.PrintIfEmpty = true;
    report.OnGetValue = [this](const QString& name) { return Params.Find(name); };
    report.OnBeginDoc = [] { TechDataClient.Disconnect(); };  // each run looks anew for the database that answers

    Text->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    new TTemplateColors(Text->document());
    connect(Text, &QPlainTextEdit::modificationChanged, this, &QWidget::setWindowModified);
    connect(Text, &QPlainTextEdit::cursorPositionChanged, this,
            [this] { statusBar()->showMessage(Format(u"Строка %d", Text->textCursor().blockNumber() + 1)); });
    Fault->setTextFormat(Qt::PlainText);
    Fault->setWordWrap(true);
    Fault->setMargin(CellMargin);
    Pages->SetZoom(TReportPagesView::FitWidth);

    auto* left = new QSplitter(Qt::Vertical);
    for (QWidget* part : std::initializer_list<QWidget*>{Text, Fault, NewFunctionList()}) left->addWidget(part);
    left->setSizes({520, 40, 230});
    auto* all = new QSplitter;
    all->addWidget(left);
    all->addWidget(Pages);
    all->setSizes({700, 580});
    setCentralWidget(all);
    setContextMenuPolicy(Qt::NoContextMenu);
    resize(1280, 820);
    BuildMenus();
    BuildToolsMenu();
    Take({}, firstTemplate);
}

void TfrQvDesignerForm::BuildMenus() {
    QToolBar* bar = addToolBar(QString());
    bar->setMovable(false);
    bar->setIconSize({16, 16});
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    QMenu* menu = menuBar()->addMenu(u"&Файл"_s);
    const auto add = [&](const char* icon, const QString& caption, const QKeySequence& key, std::function<void()> run) {
        QAction* action = menu->addAction(caption, key, this, [run] { GuardedReport(run); });
        if (!icon) return;
        action->setIcon(NamedIcon(icon));
        bar->addAction(action);
    };
    add(nullptr, u"Новый"_s, QKeySequence::New, [this] {
        if (MayDropText()) Take({}, firstTemplate);
    });
    add("open", u"Открыть..."_s, QKeySequence::Open, [this] { Open(); });
    add("save", u"Сохранить"_s, QKeySequence::Save, [this] { Save(); });
    add(nullptr, u"Сохранить как..."_s, QKeySequence::SaveAs, [this] { SaveAs(); });
    add(nullptr, u"Выход"_s, QKeySequence::Quit, [this] { close(); });

    menu = menuBar()->addMenu(u"&Отчет"_s);
    add("read_again", u"Обновить"_s, Qt::Key_F9, [this] { Refresh(); });
    add("sliders", u"Период..."_s, {}, [this] { ChoosePeriod(); });
    add("system/print", u"Просмотр и печать"_s, QKeySequence::Print, [this] {
        report.LoadTemplate(Text->toPlainText().toUtf8());
        report.Show();
    });
}

void TfrQvDesignerForm::BuildToolsMenu() {
    QMenu* menu = menuBar()->addMenu(u"&Инструменты"_s);
    menu->addAction(u"Список подключаемых модулей"_s);
    QAction* associate = menu->addAction(u"Ассоциировать с frf-файлами"_s);
    associate->setCheckable(true);
    associate->setChecked(IsFileTypeRegistered(templateTypeName));
    connect(associate, &QAction::triggered, this, [associate](bool isOn) {
        if (isOn)
            associate->setChecked(Guarded([] { RegisterFileType(u".frf"_s, templateTypeName, u"Файлы отчетов"_s); }));
    });
}

// A double click writes the call into the text.
QWidget* TfrQvDesignerForm::NewFunctionList() {
    auto* list = new QTreeWidget;
    list->setHeaderLabels({u"Функция"_s, u"Описание"_s});
    auto* group = new QTreeWidgetItem(list, {ReportFunctionGroup.toString()});
    for (const TReportFunction& function : ReportFunctions()) {
        const QString text = function.Description.toString();
        auto* item = new QTreeWidgetItem(group, {text.section(u'/', 0, 0), text.section(u'/', 1).trimmed()});
        item->setToolTip(1, item->text(1));
        item->setData(0, Qt::UserRole, function.Name.toString());
    }
    list->expandAll();
    list->resizeColumnToContents(0);
    connect(list, &QTreeWidget::itemActivated, this, [this](const QTreeWidgetItem* item) {
        if (!item->parent()) return;
        Text->insertPlainText(Format(u"[%s()]", item->data(0, Qt::UserRole).toString()));
        for (int i = 0; i < 2; ++i) Text->moveCursor(QTextCursor::Left);  // between the brackets
        Text->setFocus();
    });
    return list;
}

// A file that is named at the program's start may be a new one.
void TfrQvDesignerForm::BeginFile(const QString& name) {
    QFile::exists(name) ? OpenFile(name) : Take(name, firstTemplate);
}

void TfrQvDesignerForm::Take(const QString& name, const QString& text) {
    ++textsTaken;
    Text->setPlainText(text);
    SetFileName(name);
    Pages->ShowReport(nullptr);
    report.Cancel();
    RefreshWhenIdle();
}

void TfrQvDesignerForm::RefreshWhenIdle() {
    if (!TReportProgress::IsRunning()) return Refresh();
    QTimer::singleShot(50, this, &TfrQvDesignerForm::RefreshWhenIdle);
}

void TfrQvDesignerForm::SetFileName(const QString& name) {
    fileName = name;
    setWindowTitle(Format(u"%s[*] - Редактор отчетов", name.isEmpty() ? u"Без имени"_s : QFileInfo(name).fileName()));
    Text->document()->setModified(false);
}

void TfrQvDesignerForm::OpenFile(const QString& name) {
    const QByteArray bytes = ReadWholeFile(name);
    RefuseBinaryTemplate(bytes);
    // Letters that were read wrongly would be saved as damage.
    if (!bytes.isValidUtf8()) throw EError(Format(u"файл %s записан не в кодировке UTF-8", name));
    Take(name, QString::fromUtf8(bytes));
}

void TfrQvDesignerForm::SaveFile(const QString& name) {
    WriteWholeFile(name, Text->toPlainText().toUtf8());
    SetFileName(name);
}

// After a fault the pages of the last sound text stay. A query may take its time: another text has nothing to do with
// its result, and who types meanwhile keeps his place.
void TfrQvDesignerForm::Refresh() {
    ShowFault({}, 0);
    const int text = textsTaken, revision = Text->document()->revision();
    const auto fail = [&](const QString& fault, int line) {
        if (text == textsTaken) ShowFault(fault, revision == Text->document()->revision() ? line : 0);
    };
    try {
        report.LoadTemplate(Text->toPlainText().toUtf8());
        const TReport::TPrepared prepared = report.Prepare();
        if (prepared && text == textsTaken) Pages->ShowReport(prepared);
    } catch (const EReportTemplate& e) {
        fail(e.Message, e.Line);
    } catch (const EError& e) {
        fail(e.Message, 0);
    }
}

void TfrQvDesignerForm::ShowFault(const QString& text, int line) {
    Fault->setText(text);
    Fault->setVisible(!text.isEmpty());
    const QTextBlock block = Text->document()->findBlockByNumber(line - 1);
    if (!block.isValid()) return Text->setExtraSelections({});
    QTextEdit::ExtraSelection mark{QTextCursor(block), {}};
    mark.format.setBackground(Mix(palette().color(QPalette::Base), Qt::red, 0.2));
    mark.format.setProperty(QTextFormat::FullWidthSelection, true);
    Text->setExtraSelections({mark});
    Text->setTextCursor(mark.cursor);
}

bool TfrQvDesignerForm::MayDropText() {
    if (!Text->document()->isModified()) return true;
    const TAnswer answer = Ask(akConfirm, u"Шаблон изменен. Сохранить?"_s, anYes | anNo | anCancel);
    return answer == anYes ? Save() : answer == anNo;
}

bool TfrQvDesignerForm::Save() {
    return fileName.isEmpty() ? SaveAs() : Guarded([this] { SaveFile(fileName); });
}

QString TfrQvDesignerForm::PlaceToAsk() const {
    return fileName.isEmpty() ? DataFolders().value(0) : fileName;
}

bool TfrQvDesignerForm::SaveAs() {
    const QString name = AskToSave(this, u"Сохранить шаблон"_s, PlaceToAsk(), {templateFiles}).Name;
    return !name.isEmpty() && Guarded([&] { SaveFile(name); });
}

void TfrQvDesignerForm::Open() {
    if (!MayDropText()) return;
    const QString name = AskToOpen(this, u"Выбор файла отчета"_s, PlaceToAsk(), {templateFiles}).Name;
    if (!name.isEmpty()) OpenFile(name);
}

void TfrQvDesignerForm::ChoosePeriod() {
    TDateTime start = ReportValueNumber(*Params.Find(u"Date1")), end = ReportValueNumber(*Params.Find(u"Date2"));
    if (!ChooseInterval(true, start, end)) return;
    Params.Set(u"Date1"_s, TReportMoment{start});
    Params.Set(u"Date2"_s, TReportMoment{end});
    Refresh();
}

void TfrQvDesignerForm::closeEvent(QCloseEvent* e) {
    e->setAccepted(MayDropText());
    if (e->isAccepted()) report.Cancel();
}
