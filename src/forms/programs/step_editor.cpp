#include "forms/programs/step_editor.h"

#include <QEvent>
#include <QGridLayout>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QSplitter>

#include "base/ask.h"
#include "base/format.h"
#include "forms/core/button.h"
#include "forms/fields/ref_picker.h"
#include "forms/programs/calc_frame.h"
#include "forms/programs/condition_dialog.h"
#include "forms/programs/reference_box.h"
#include "grid/pages/page_helper.h"
#include "grid/view/tab_list_grid.h"

namespace {

int StepManagerRef() {
    return TFBSfc::StaticInfo().RefNamed(u"Blk");
}

QGroupBox* Framed(const QString& title, QWidget* inner) {
    auto* group = new QGroupBox(title);
    (new QVBoxLayout(group))->addWidget(inner);
    return group;
}

// False when a rule of the conditions has refused the change.
bool ChangeOrWarn(const std::function<void()>& change) {
    try {
        change();
        return true;
    } catch (const EError& e) {
        Ask(akWarning, e.Message);
        return false;
    }
}

// The order of the conditions is their priority, so the list keeps it.
TColumnData& AddConditionColumn(TTabListGrid& grid, TCellDataType type, const QString& ident, const QString& caption,
                                int width) {
    TColumnData& column = grid.AddColumn(type, ident, caption, width);
    column.Options |= coEditEnable | coDisableSort | coDisableFilter;
    return column;
}

}  // namespace

TSFCForm::TSFCForm(TPlantAccess& plant, TFBDraft& edited) : TProgramEditor(plant, edited), grid(new TTabListGrid) {
    frame->HideFlags();
    BuildGrid();
    auto* halves = new QSplitter(Qt::Vertical);
    halves->setChildrenCollapsible(false);
    halves->addWidget(Framed(u"Действия, выполняемые на шаге"_s, frame));
    halves->addWidget(Framed(u"Список условий"_s, grid));
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->addWidget(halves, 1);
    all->addLayout(NewFooter());
}

bool TSFCForm::MayRestructure() const {
    return access.RunsPlant() && access.Level() > smOper && !access.Project().OnlineMode;
}

bool TSFCForm::EditsAllowed() const {
    return TProgramEditor::EditsAllowed() && (!conditions.IsEdited() || MayRestructure());
}

void TSFCForm::Load() {
    grid->CloseEditor(false);
    conditions.Load(Step());
    if (grid->ItemCount() != conditions.Count()) grid->SetItemCount(conditions.Count());
    grid->viewport()->update();
    TProgramEditor::Load();
}

void TSFCForm::UpdateState() {
    TProgramEditor::UpdateState();
    TGridOptions options = goMarking | goMarkColumn | goEditDblClick;
    if (MayRestructure()) options |= goEditing | goRowAdding | goRowDeleting;
    if (grid->Options() != options) grid->SetOptions(options);
    for (QWidget* control : haltedOnly) control->setEnabled(MayRestructure());
    for (const auto& [ref, box] : managers) box->SetText(Step().Device()->RefToText(draft.EditFB().RefAt(ref)));
}

void TSFCForm::WriteTo(TFB& fb) const {
    TProgramEditor::WriteTo(fb);
    conditions.WriteTo(dynamic_cast<TFBSfc&>(fb));
}

// ── The conditions ──────────────────────────────────────────────────────────────────────────────────────────────────

void TSFCForm::BuildGrid() {
    new TPageHelper(this, grid);
    AddStepColumn();
    AddSettingColumns();
    AddTextColumn();
    grid->viewport()->installEventFilter(this);
    grid->OnAddRow = [this] {
        return ChangeOrWarn([this] {
            conditions.Add(Step());
            StructureChanged();
        });
    };
    grid->OnCanDelete = [this](const std::vector<int>& rows) {
        return ChangeOrWarn([&] { conditions.CheckDelete(int(rows.size())); }) ? cdrAsk : cdrNo;
    };
    grid->OnDelete = [this](const std::vector<int>& rows) {
        conditions.Delete(rows);
        StructureChanged();
    };
}

// The text of a condition takes the width that the other columns leave.
bool TSFCForm::eventFilter(QObject*, QEvent* e) {
    if (e->type() != QEvent::Resize) return false;
    constexpr int narrowest = 150, margin = 7;
    TColumnData& text = *grid->FindColumn(u"Calc");
    const int others = grid->horizontalHeader()->length() - text.Width();
    text.SetWidth(std::max(narrowest, grid->viewport()->width() - others - margin));
    return false;
}

void TSFCForm::AddStepColumn() {
    TColumnData& column = AddConditionColumn(*grid, cdtString, u"Step"_s, u"На шаг"_s, 130);
    column.CaptionHint = u"Имя шага, на который переходим по условию или таймеру"_s;
    column.EditStyle = cesEllipsis;
    column.Options.setFlag(coEditAutoOpen, false);
    column.OnGetCellData = [this](int row) { return TCellData(StepName(Step(), conditions[row].Step)); };
    column.OnSetEditText = [this](int row, const QString& text) {
        const QString name = text.trimmed();
        const bool none = name.isEmpty() || name == StepName(Step(), 0);
        const int member = none ? 0 : Step().Aggregate()->MemberIndexByName(name);
        if (!none && !member) throw ERangeError(Format(u"В агрегате нет шага %s", name));
        conditions[row].Step = member;
    };
    column.OnEditButtonClick = [this](int row) {
        Guarded([&] {
            if (const auto member = ChooseStep(this, Step(), conditions[row].Step)) conditions[row].Step = *member;
        });
    };
}

void TSFCForm::AddSettingColumns() {
    TColumnData& kind = AddConditionColumn(*grid, cdtEnum, u"Mode"_s, u"Тип"_s, 100);
    kind.CaptionHint = u"Тип условия"_s;
    kind.EnumValues = ConditionKindNames;
    kind.OnGetCellData = [this](int row) { return TCellData(int(conditions[row].Kind)); };
    kind.OnEditShow = [this](int row) { return row == 0 || conditions.IsLast(row); };
    kind.OnSetEditValue = [this](int row, const TCellData& cell) {
        ChangeOrWarn([&] { conditions[row].SetKind(TSFCCondKind(cell.Int()), row == 0, conditions.IsLast(row)); });
        grid->viewport()->update();  // its pause and its text may have changed with it
    };

    TColumnData& delay = AddConditionColumn(*grid, cdtInt, u"Ctm"_s, u"Таймер"_s, 70);
    delay.CaptionHint = u"Уставка таймера или 0"_s;
    delay.OnGetCellData = [this](int row) { return TCellData(conditions[row].Delay); };
    delay.OnSetEditValue = [this](int row, const TCellData& cell) {
        conditions[row].Delay = cell.IsNull() ? 0 : quint32(cell.Int());
    };

    TColumnData& goOn = AddConditionColumn(*grid, cdtEnum, u"GoOn"_s, u"Приостановка"_s, 145);
    goOn.EnumValues = ConditionGoOnNames;
    goOn.OnGetCellData = [this](int row) { return TCellData(conditions[row].GoOn); };
    goOn.OnEditShow = [this](int row) { return conditions[row].MayPause(); };
    goOn.OnSetEditValue = [this](int row, const TCellData& cell) { conditions[row].GoOn = quint8(cell.Int()); };
}

void TSFCForm::AddTextColumn() {
    TColumnData& column = AddConditionColumn(*grid, cdtLongString, u"Calc"_s, u"Условие перехода"_s, 200);
    column.EditStyle = cesEllipsis;
    column.Options.setFlag(coEditAutoOpen, false);
    column.OnGetCellData = [this](int row) { return TCellData(conditions[row].Text); };
    column.OnItemHint = [this](int row) { return conditions[row].Text; };
    column.OnSetEditText = [this](int row, const QString& text) { conditions[row].Text = text; };
    column.OnEditButtonClick = [this](int row) { Guarded([&] { EditCondition(row); }); };
}

void TSFCForm::EditCondition(int row) {
    TOneStepForm window(this, access, Step(), conditions[row], row == 0, conditions.IsLast(row));
    window.exec();
    conditions[row] = window.Condition();
    grid->viewport()->update();
}

// ── The managers ────────────────────────────────────────────────────────────────────────────────────────────────────

QLayout* TSFCForm::NewFooter() {
    auto* footer = new QGridLayout;
    footer->setColumnStretch(1, 1);
    const auto addLine = [&](int line, const QString& caption, int ref, QPushButton* button) {
        auto* box = new TReferenceBox([this, ref] { ChooseManager(ref); }, [this, ref] { SetManager(ref, {}); });
        footer->addWidget(new QLabel(caption), line, 0);
        footer->addWidget(managers[ref] = box, line, 1);
        footer->addWidget(button, line, 2);
        haltedOnly.insert(haltedOnly.end(), {box, button});
    };
    const auto check = [this] {
        grid->CloseEditor(true);  // the button's shortcut leaves the keyboard in the cell
        Compile();
    };
    addLine(0, u"SFC-менеджер"_s, StepManagerRef(), NewFormButton(u"&Проверить"_s, check));
    addLine(1, u"Менеджер подчинённой\nSFC-последовательности"_s, TFBSfc::StaticInfo().RefNamed(u"SubMgr"),
            NewFormButton(u"&Сжать выражение"_s, [this] { frame->Compress(); }));
    return footer;
}

void TSFCForm::ChooseManager(int ref) {
    const auto chosen = ChooseReference(this, Step(), draft.EditFB().RefAt(ref), *Step().RefInfo(ref));
    if (!chosen) return;
    if (ref == StepManagerRef() && chosen->Agr != Step().AgrNo)
        throw EError(u"Можно выбрать SFC-менеджер только в своём агрегате."_s);
    SetManager(ref, *chosen);
}

// A step without a manager belongs to its aggregate, where that is a sequence itself.
void TSFCForm::SetManager(int ref, TFBAddr manager) {
    const auto locked = access.Lock();
    if (!manager && ref == StepManagerRef() && dynamic_cast<TSFCOwner*>(Step().Aggregate()))
        manager = {Step().AgrNo, 0};
    draft.SetRef(ref, manager);
    UpdateState();
}
