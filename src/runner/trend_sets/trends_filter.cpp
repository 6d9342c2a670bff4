#include "runner/trend_sets/trends_filter.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QToolBar>

#include "base/format.h"
#include "engine/project.h"
#include "frames/dialogs/fb_name_dialog.h"
#include "frames/kernel/live_project.h"
#include "reports/database/data_clients.h"
#include "widgets/dialog_frame.h"

namespace {

constexpr QStringView trendSetsTitle = u"Наборы графиков", trendSetLabel = u"Наименование набора";

// What the present project makes of a curve's numbers.
struct TCurveNames {
    QString Aggregate, Block, Field;
    QString Channel = {};  // empty when it lacks the block or the field
};

QString MissingText(QStringView what, int number) {
    return Format(u"<Нет данных (%s = %d)>", what, number);
}

QString CommentAndName(const TFB& fb) {
    return Format(u"%s (%s)", fb.Comment, fb.Name());
}

QString AggregateCaption(const TFB& fb) {
    if (fb.AgrNo == TFBAddr::Controller) return u"<Контроллер>"_s;
    if (fb.Index == 0) return u"<Агрегат>"_s;
    return fb.Aggregate() ? CommentAndName(*fb.Aggregate()) : u"<Ошибка>"_s;
}

TCurveNames NamesOfCurve(const TCurveRow& curve) {
    const QString noBlock = MissingText(u"GlobalId", curve.FbId);
    TProject* project = LiveProject();
    if (!project) return {noBlock, noBlock, noBlock};
    const TProjectDataLock locked(*project);
    const TFB* fb = project->FBByGlobalId(curve.FbId);
    if (!fb) return {noBlock, noBlock, noBlock};
    const TFieldInfo* field = fb->FldInfoByIndex(curve.FieldNo);
    if (!field) return {AggregateCaption(*fb), CommentAndName(*fb), MissingText(u"FldInd", curve.FieldNo)};
    return {AggregateCaption(*fb), CommentAndName(*fb), Format(u"%s (%s)", field->Caption, field->Name),
            project->GetFullFBName(fb) + u'.' + field->Name};
}

TCurveRow CurveOfPath(const QString& path) {
    TProject* project = LiveProject();
    if (!project) throw EError(u"нет связи с сервером"_s);
    const TProjectDataLock locked(*project);
    const TFB* fb = project->FindFBByPath(path.section(u'.', 0, -2));
    const TFieldInfo* field = fb ? fb->FieldInfoByName(path.section(u'.', -1)) : nullptr;
    if (!field) throw EError(Format(u"%s не найден в проекте", path));
    return {.FbId = fb->GlobalId(), .FieldNo = field->Number};
}

// Empty when the user leaves, or types only blanks.
QString AskTrendSetName(QWidget* parent, const QString& present) {
    TDialogFrame dialog(parent, trendSetsTitle.toString(), u"ОК"_s);
    auto* edit = new QLineEdit(present);
    edit->setMinimumWidth(320);
    edit->selectAll();
    dialog.Body->addWidget(new QLabel(trendSetLabel.toString()));
    dialog.Body->addWidget(edit);
    edit->setFocus();
    return dialog.exec() == QDialog::Accepted && !edit->text().trimmed().isEmpty() ? edit->text() : QString();
}

}  // namespace

bool CheckLinkForTrends() {
    if (IsConnected()) return true;
    Ask(akWarning, u"Для просмотра графиков необходимо соединение с сервером."_s);
    return false;
}

// ── The window ──────────────────────────────────────────────────────────────────────────────────────────────────────

TTrendsFilter::TTrendsFilter(QWidget* parent, const TGraphObj& last)
    : TDbDialog(parent, trendSetsTitle.toString()),
      cmbTrendGroups(new QComboBox),
      history(new QRadioButton(u"Исторический архив"_s)),
      notify([this](bool) { Curves->RefreshVisible(); }) {
    const auto addColumn = [this](const QString& ident, const QString& caption, int width, QString TCurveNames::*text) {
        Curves->AddField(cdtLongString, ident, caption, width,
                         [text](const TCurveRow& curve) { return NamesOfCurve(curve).*text; });
    };
    // A field's name stands behind its caption, which may be long, and tells equal captions apart.
    addColumn(u"AGRCAPTION"_s, u"Агрегат"_s, 130, &TCurveNames::Aggregate);
    addColumn(u"FBCAPTION"_s, u"Функциональный блок"_s, 260, &TCurveNames::Block);
    addColumn(u"FLDCAPTION"_s, u"Параметр"_s, 400, &TCurveNames::Field);
    Curves->AutoSave = true;
    Curves->SetPopupMenuInternal(false);
    Curves->Loaded(u"TTrendsFilter"_s);
    body->addLayout(NewSetRow());
    body->addLayout(NewCurveRow());
    body->addWidget(Curves, 1);
    if (last.IsHistory) history->setChecked(true);

    QPushButton* choice = AddButton(u"Выбрать"_s, [this] {
        if (CheckLinkForTrends()) accept();
    });
    choice->setObjectName(u"btn_Choice"_s);
    choice->setDefault(true);
    choice->setEnabled(false);
    connect(Curves, &TListGrid::StateChange, choice, [=, this] { choice->setEnabled(!Curves->Rows().empty()); });
    AddButton(u"&Отмена"_s, [this] { reject(); });
    KeepPlacement(u"TTrendsFilter"_s, {820, 440});
}

QLayout* TTrendsFilter::NewSetRow() {
    const auto withName = [this](const QString& present, void (TTrendsFilter::*store)(const QString&)) {
        if (const QString name = AskTrendSetName(this, present); !name.isEmpty()) (this->*store)(name);
    };
    QToolBar* bar = NewCommandBar();
    AddCommand(*bar, {"Action_AddGraph", "set_add", u"Добавить набор"_s, u"Добавить набор графиков"_s},
               [=] { withName({}, &TTrendsFilter::AddSet); });
    setActions << AddCommand(
        *bar, {"Action_EditGraph", "set_rename", u"Переименовать набор"_s, u"Переименовать набор графиков"_s},
        [=, this] { withName(cmbTrendGroups->currentText(), &TTrendsFilter::RenameSet); });
    setActions << AddCommand(*bar, {"Action_DelGraph", "set_delete", u"Удалить набор"_s, u"Удалить набор графиков"_s},
                             [this] { DeleteSet(); });
    connect(cmbTrendGroups, &QComboBox::activated, this, &TTrendsFilter::FollowSet, Qt::QueuedConnection);
    cmbTrendGroups->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);

    auto* row = new QHBoxLayout;
    row->addWidget(new QLabel(trendSetLabel.toString()));
    row->addWidget(cmbTrendGroups, 1);
    row->addWidget(bar);
    return row;
}

QLayout* TTrendsFilter::NewCurveRow() {
    const auto withField = [this](void (TTrendsFilter::*store)(const QString&)) {
        if (const QString path = ChooseField(); !path.isEmpty()) (this->*store)(path);
    };
    QToolBar* bar = NewCommandBar();
    AddNavigator(*bar, *Curves,
                 {u"Первая кривая"_s, u"Предыдущая кривая"_s, u"Следующая кривая"_s, u"Последняя кривая"_s});
    bar->addSeparator();
    QAction* insert =
        AddCommand(*bar, {"nbInsert", "add", u"Добавить кривую"_s}, [=] { withField(&TTrendsFilter::InsertTrend); });
    QAction* remove = AddCommand(*bar, {"nbDelete", "remove", u"Удалить кривую"_s}, [this] { DeleteTrend(); });
    Curves->EnableWithRow(AddCommand(*bar, {"nbEdit", "sliders", u"Изменить параметры кривой"_s},
                                     [=] { withField(&TTrendsFilter::EditTrend); }));
    setActions << insert;
    Curves->EnableWithRow(remove);
    SetGridKey(*Curves, insert, Qt::Key_Insert);
    SetGridKey(*Curves, remove, Qt::CTRL | Qt::Key_Delete);

    auto* live = new QRadioButton(u"Текущие графики"_s);
    live->setChecked(true);
    auto* row = new QHBoxLayout;
    row->addWidget(bar, 1);
    row->addWidget(live);
    row->addWidget(history);
    return row;
}

TGraphObj TTrendsFilter::Chosen() const {
    TGraphObj graph{.Name = cmbTrendGroups->currentText(), .IsHistory = history->isChecked()};
    for (const TCurveRow& curve : Curves->Rows()) graph.Items << NamesOfCurve(curve).Channel;
    graph.Items.removeAll(QString());
    return graph;
}

// ── Sets ────────────────────────────────────────────────────────────────────────────────────────────────────────────

void TTrendsFilter::RefreshGroupList(const QString& name, int id) {
    const auto read = [&] {
        const std::vector<TNamedRow> sets = DbTrendSets();
        cmbTrendGroups->clear();
        for (const TNamedRow& row : sets) cmbTrendGroups->addItem(row.Name, row.Id);
        if (const int place = cmbTrendGroups->findData(id); place >= 0)
            cmbTrendGroups->setCurrentIndex(place);
        else if (!name.isEmpty())
            cmbTrendGroups->setCurrentIndex(cmbTrendGroups->findText(name));
    };
    TryDb({u"Ошибка чтения списка наборов графиков '%s'.", u"TTrendsFilter.RefreshGroupList"}, read);
    FollowSet();
}

// The curves of the set before go first: should the reading fail, they would pass for this set's.
void TTrendsFilter::FollowSet() {
    const QVariant id = cmbTrendGroups->currentData();
    const std::optional<int> before = std::exchange(set, id.isValid() ? std::optional(id.toInt()) : std::nullopt);
    for (QAction* action : std::as_const(setActions)) action->setEnabled(set.has_value());
    Curves->setEnabled(set.has_value());
    if (set != before) Curves->ShowRows({});
    LoadCurves();
}

void TTrendsFilter::AddSet(const QString& name) {
    int id = set.value_or(0);
    const auto add = [&] { id = DbAddTrendSet(name); };
    ChangeDb({u"Ошибка добавления набора графиков '%s'."}, add, [&] { RefreshGroupList({}, id); });
}

void TTrendsFilter::RenameSet(const QString& name) {
    const int id = set.value();
    const auto rename = [&] { DbRenameTrendSet(id, name); };
    ChangeDb({u"Ошибка переименования набора графиков '%s'."}, rename, [&] { RefreshGroupList({}, id); });
}

void TTrendsFilter::DeleteSet() {
    const int id = set.value();
    if (Ask(akConfirm, u"Удалить набор графиков?"_s, anYes | anNo) != anYes) return;
    const auto remove = [id] { DbDeleteTrendSet(id); };
    ChangeDb({u"Ошибка удаления набора графиков '%s'."}, remove, [this] { RefreshGroupList({}); });
}

// ── Curves ──────────────────────────────────────────────────────────────────────────────────────────────────────────

void TTrendsFilter::LoadCurves() {
    if (!set) return;
    TryDb({u"Ошибка чтения графиков текущего набора '%s'.", u"TTrendsFilter.GetTrendListByGroupId"},
          [this] { Curves->ShowRows(DbCurves(*set)); });
}

QString TTrendsFilter::ChooseField() {
    QString path;
    return EditFieldPath(path, history->isChecked() ? fpArchived : fpTransferred, this) ? path : QString();
}

// A refusal may mean that the set itself is gone, so the sets are read anew with the curves.
void TTrendsFilter::ChangeCurves(const TDbFailure& failure, const std::function<void()>& change) {
    ChangeDb(failure, change, [this] { RefreshGroupList({}, set.value()); });
}

void TTrendsFilter::InsertTrend(const QString& fieldPath) {
    int id = 0;
    ChangeCurves({u"Ошибка добавления графика в набор '%s'.", u"TTrendsFilter.InsertTrend"},
                 [&] { id = DbAddCurve(set.value(), CurveOfPath(fieldPath)); });
    Curves->GotoId(id);
}

void TTrendsFilter::EditTrend(const QString& fieldPath) {
    ChangeCurves({u"Ошибка редактирования графика в наборе '%s'.", u"TTrendsFilter.EditTrend"}, [&] {
        TCurveRow curve = CurveOfPath(fieldPath);
        curve.Id = Curves->Current().value().Id;
        DbChangeCurve(set.value(), curve);
    });
}

void TTrendsFilter::DeleteTrend() {
    const int id = Curves->Current().value().Id;
    if (Ask(akConfirm, u"Удалить график из набора?"_s, anYes | anNo) != anYes) return;
    ChangeCurves({u"Ошибка удаления графика из набора '%s'.", u"TTrendsFilter.DeleteTrend"},
                 [&] { DbDeleteCurve(set.value(), id); });
}

bool Edit_GraphList(TGraphObj& graph, QWidget* parent) {
    if (!SystemDataClient.Connect()) return false;
    TTrendsFilter dialog(parent, graph);
    dialog.RefreshGroupList(graph.Name);
    if (dialog.exec() != QDialog::Accepted) return false;
    graph = dialog.Chosen();
    return true;
}
