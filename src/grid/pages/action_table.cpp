// The shared commands of all lists: what each is called, when it shows, when it can run and what it does.
#include "grid/pages/action_module.h"
#include "grid/view/grid_export.h"

namespace {

bool Always(const TPageHelper&) {
    return true;
}
bool Marking(const TPageHelper& h) {
    return h.Grid->Options() & goMarking;
}
bool HasMarks(const TPageHelper& h) {
    return h.Grid->Items.Marks.Count() > 0;
}
bool MarkedOnly(const TPageHelper& h) {
    return h.Grid->Items.ShowMarkedOnly() || h.Grid->Items.ShowUnmarkedOnly();
}
bool Filtered(const TPageHelper& h) {
    return h.Grid->Items.IsFiltered();
}
bool Editing(const TPageHelper& h) {
    return h.Grid->Options() & goEditing;
}
bool HasStore(const TPageHelper& h) {
    return h.IniStorage.has_value();
}

template <class T>
bool AnyColumn(const TPageHelper& h, T test) {
    for (int i = 0; i < h.Grid->Items.ColumnCount(); ++i)
        if (test(h.Grid->Items.Column(i).Options)) return true;
    return false;
}
bool HasKeys(const TPageHelper& h) {
    return AnyColumn(h, [](TColumnOptions o) { return o.testFlag(coKeyColumn); });
}
bool Sortable(const TPageHelper& h) {
    return AnyColumn(h, [](TColumnOptions o) { return !o.testFlag(coDisableSort); });
}
bool TakesRows(const TPageHelper& h) {
    return HasKeys(h) || (h.Grid->Options() & goRowAdding);
}

// The owner's own order is the one without a sort, or that of the column by which the owner sorts.
bool SortedOtherwise(const TPageHelper& h) {
    const TColumnData *column = h.Grid->Items.SortColumn(), *initial = h.Grid->Items.InitialSortColumn();
    return column && !(column == initial && column->Ascending == !(column->Options & coSortDescending));
}
void CancelSort(TPageHelper& h) {
    TItemOrder& items = h.Grid->Items;
    if (TColumnData* initial = items.InitialSortColumn())
        items.SortByColumn(*initial, !(initial->Options & coSortDescending));
    else
        items.ClearSort(true);
}

}  // namespace

const std::vector<TSharedAction>& SharedActions() {
    // clang-format off
    static const std::vector<TSharedAction> actions{
        {ActClosePage, "close_page", u"Закрыть страницу"_s,
         u"Закрыть текущую страницу."_s, Qt::SHIFT | Qt::Key_F4,
         [](const TPageHelper& h) { return bool(h.OnClosePage); }, Always,
         [](TPageHelper& h) { h.OnClosePage(); }},
        {ActClonePage, "clone_page", u"Копировать страницу"_s,
         u"Создать новую страницу\nс тем же содержимым,\nчто и текущая страница."_s, {},
         [](const TPageHelper& h) { return bool(h.OnClonePage); }, Always,
         [](TPageHelper& h) { h.OnClonePage(); }},
        {ActCopyVisibleRows, "copy", u"Cкопировать в клипбоард"_s,
         u"Cкопировать в клипбоард\nвсе видимые строки"_s, {},
         Always, Always,
         [](TPageHelper& h) { CopyGridRows(*h.Grid); }},
        {ActCopyVisibleRowsToFile, "save", u"Cкопировать в файл"_s,
         u"Cкопировать в файл (CSV/TSV)\nвсе видимые строки"_s, {},
         Always, Always,
         [](TPageHelper& h) { ExportGridToFile(*h.Grid); }},
        {ActCopyVisibleRowsToExcel, nullptr, u"Cкопировать в Excel"_s,
         u"Cкопировать в Excel\nвсе видимые строки"_s, {},
         Always, Always,
         [](TPageHelper& h) { ExportShownRows(*h.Grid, efSheet); }},
        {ActPasteAllCells, "paste", u"Вставить из клипбоарда"_s,
         u"Вставить из клипбоарда"_s, {},
         TakesRows, Editing,
         [](TPageHelper& h) { PasteGridRows(*h.Grid); }},
        {ActPasteFromFile, "open", u"Вставить из файла"_s,
         u"Вставить из файла"_s, {},
         TakesRows, Editing,
         [](TPageHelper& h) { ImportGridFromFile(*h.Grid); }},
        {ActSaveSettings, nullptr, u"Сохранить настройки страницы"_s,
         u"Сохранить настройки текущей страницы"_s, {},
         HasStore, Always,
         [](TPageHelper& h) { h.SaveGridSettings(); }},
        {ActLoadSettings, nullptr, u"Восстановить настройки страницы"_s,
         u"Восстановить настройки текущей страницы"_s, {},
         HasStore, [](const TPageHelper& h) { return h.HasSettings(); },
         [](TPageHelper& h) { h.LoadGridSettings(); }},
        {ActClearSettings, nullptr, u"Стереть настройки страницы"_s,
         u"Стересь настройки текущей страницы"_s, {},
         HasStore, [](const TPageHelper& h) { return h.HasSettings(); },
         [](TPageHelper& h) { h.ResetGridSettings(); }},
        {ActLoadFilters, nullptr, u"Загрузить фильтр..."_s,
         u"Загрузить условия фильтрации из файла"_s, Qt::CTRL | Qt::SHIFT | Qt::Key_F,
         HasStore, Always,
         [](TPageHelper& h) { h.LoadFilters(); }},
        {ActSaveFilters, nullptr, u"Сохранить фильтр..."_s,
         u"Сохранить условия фильтрации в файле"_s, {},
         HasStore, Filtered,
         [](TPageHelper& h) { h.SaveFilters(); }},
        {ActCancelFilters, "cancel_filters", u"Показать все"_s,
         u"Отменить филтрацию\n по всем колонкам."_s, Qt::CTRL | Qt::SHIFT | Qt::Key_R,
         Always, Filtered,
         [](TPageHelper& h) { h.Grid->Items.ClearAllFilters(); }},
        {ActCancelSort, nullptr, u"Отменить сортировку"_s,
         u"Вернуться к изначальной сортировке."_s, Qt::CTRL | Qt::SHIFT | Qt::Key_S,
         Sortable, SortedOtherwise,
         CancelSort},
        {ActUndo, "undo", u"Отменить"_s,
         u""_s, Qt::CTRL | Qt::Key_Z,
         Always, [](const TPageHelper& h) { return Editing(h) && h.Grid->UndoStorage.CanUndo(); },
         [](TPageHelper& h) { h.Grid->Undo(); }},
        {ActRedo, "redo", u"Повторить"_s,
         u""_s, Qt::CTRL | Qt::SHIFT | Qt::Key_Z,
         Always, [](const TPageHelper& h) { return Editing(h) && h.Grid->UndoStorage.CanRedo(); },
         [](TPageHelper& h) { h.Grid->Redo(); }},
        {ActMarkVisible, "mark", u"Маркировать видимые"_s,
         u"Поставить маркировку\nво всех отфилтрованых строках."_s, Qt::CTRL | Qt::Key_A,
         Marking, Always,
         [](TPageHelper& h) { h.Grid->MarkVisible(); }},
        {ActUnmarkVisible, "unmark", u"Снять маркировку с видимых"_s,
         u"Сбросить маркировку\nво всех отфилтрованых строках."_s, Qt::CTRL | Qt::SHIFT | Qt::Key_A,
         Marking, HasMarks,
         [](TPageHelper& h) { h.Grid->UnmarkVisible(); }},
        {ActClearMarks, "clear_marks", u"Сбросить &всю маркировку"_s,
         u"Сбросить маркировку\nво всех строквх."_s, Qt::CTRL | Qt::Key_U,
         Marking, HasMarks,
         [](TPageHelper& h) { h.Grid->ClearMarks(); }},
        {ActInvertMarked, nullptr, u"Инвертировать маркированные"_s,
         u""_s, Qt::CTRL | Qt::ALT | Qt::Key_Q,
         Marking, Always,
         [](TPageHelper& h) { h.Grid->InvertMarks(); }},
        {ActGotoNextMark, nullptr, u"К следующему маркированному"_s,
         u"Перейти к следующему маркированному."_s, Qt::Key_F6,
         Marking, HasMarks,
         [](TPageHelper& h) { h.Grid->GotoNextMark(); }},
        {ActShowMarked, "show_marked", u"Показать маркированные"_s,
         u"Показать все маркированные строки. \nи спрятать все НЕ маркированные."_s, Qt::CTRL | Qt::Key_Q,
         Marking, HasMarks,
         [](TPageHelper& h) { h.Grid->ShowMarkedItems(true); }},
        {ActHideMarked, nullptr, u"Скрыть маркированные"_s,
         u"Показать все НЕ маркированные строки. \nи спрятать все маркированные."_s, Qt::CTRL | Qt::SHIFT | Qt::Key_Q,
         Marking, HasMarks,
         [](TPageHelper& h) { h.Grid->ShowMarkedItems(false); }},
        {ActCancelMarkFilter, nullptr, u"Снять фильтр по маркированным"_s,
         u"Снять фильтр по маркированным"_s, Qt::ALT | Qt::SHIFT | Qt::Key_Q,
         Marking, MarkedOnly,
         [](TPageHelper& h) { h.Grid->Items.ShowAll(); }},
        {ActLoadMarked, nullptr, u"Прочитать маркированные..."_s,
         u"Прочитать список маркированных."_s, {},
         Marking, Always,
         [](TPageHelper& h) { h.LoadMarks(); }},
        {ActSaveMarked, nullptr, u"Записать маркированные..."_s,
         u"Сохранить список маркированых."_s, {},
         [](const TPageHelper& h) { return Marking(h) && HasKeys(h); }, HasMarks,
         [](TPageHelper& h) { h.SaveMarks(); }},
    };
    // clang-format on
    return actions;
}
