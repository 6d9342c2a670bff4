// The shared commands of all lists: what each is called, when it shows, when it can run and what it does.
#include "grid/action_module.h"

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
        {ActClosePage, "M4,4 12,12 M12,4 4,12", u"Закрыть страницу"_s,
         u"Закрыть текущую страницу."_s, Qt::SHIFT | Qt::Key_F4,
         [](const TPageHelper& h) { return bool(h.OnClosePage); }, Always,
         [](TPageHelper& h) { h.OnClosePage(); }},
        {ActClonePage, "M2,5 2,14 9,14 9,5 Z M6,5 6,2 14,2 14,11 9,11", u"Копировать страницу"_s,
         u"Создать новую страницу\nс тем же содержимым,\nчто и текущая страница."_s, {},
         [](const TPageHelper& h) { return bool(h.OnClonePage); }, Always,
         [](TPageHelper& h) { h.OnClonePage(); }},
        {ActCopyVisibleRows, "M2,4 2,14 10,14 10,4 Z M5,4 5,2 14,2 14,11 10,11 M4,7 8,7 M4,10 8,10", u"Cкопировать в клипбоард"_s,
         u"Cкопировать в клипбоард\nвсе видимые строки"_s, {},
         Always, Always,
         [](TPageHelper& h) { CopyGridRows(*h.Grid); }},
        {ActCopyVisibleRowsToFile, "M3,2 3,14 13,14 13,5 10,2 Z M5,2 5,6 9,6 9,2 M5,14 5,9 11,9 11,14", u"Cкопировать в файл"_s,
         u"Cкопировать в файл (CSV/TSV)\nвсе видимые строки"_s, {},
         Always, Always,
         [](TPageHelper& h) { ExportGridToFile(*h.Grid); }},
        {ActPasteAllCells, "M3,3 3,14 13,14 13,3 Z M6,2 6,4 10,4 10,2 F M5,7 11,7 M5,10 11,10", u"Вставить из клипбоарда"_s,
         u"Вставить из клипбоарда"_s, {},
         TakesRows, Editing,
         [](TPageHelper& h) { PasteGridRows(*h.Grid); }},
        {ActPasteFromFile, "M2,13 2,3 6,3 7,5 13,5 13,7 M2,13 4,7 15,7 13,13 Z", u"Вставить из файла"_s,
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
         Always, Always,
         [](TPageHelper& h) { h.LoadFilters(); }},
        {ActSaveFilters, nullptr, u"Сохранить фильтр..."_s,
         u"Сохранить условия фильтрации в файле"_s, {},
         Always, Filtered,
         [](TPageHelper& h) { h.SaveFilters(); }},
        {ActCancelFilters, "M2,3 12,3 8,8 8,13 6,12 6,8 Z M11,10 15,14 M15,10 11,14", u"Показать все"_s,
         u"Отменить филтрацию\n по всем колонкам."_s, Qt::CTRL | Qt::SHIFT | Qt::Key_R,
         Always, Filtered,
         [](TPageHelper& h) { h.Grid->Items.ClearAllFilters(); }},
        {ActCancelSort, nullptr, u"Отменить сортировку"_s,
         u"Вернуться к изначальной сортировке."_s, Qt::CTRL | Qt::SHIFT | Qt::Key_S,
         Sortable, SortedOtherwise,
         CancelSort},
        {ActUndo, "M6,3 2,7 6,11 M2,7 10,7 13,9 13,12 12,14", u"Отменить"_s,
         u""_s, Qt::CTRL | Qt::Key_Z,
         Always, [](const TPageHelper& h) { return h.Grid->UndoStorage.CanUndo(); },
         [](TPageHelper& h) { h.Grid->Undo(); }},
        {ActRedo, "M10,3 14,7 10,11 M14,7 6,7 3,9 3,12 4,14", u"Повторить"_s,
         u""_s, Qt::CTRL | Qt::SHIFT | Qt::Key_Z,
         Always, [](const TPageHelper& h) { return h.Grid->UndoStorage.CanRedo(); },
         [](TPageHelper& h) { h.Grid->Redo(); }},
        {ActMarkVisible, "M2,3 7,7 2,11 F M9,4 14,4 M9,7 14,7 M9,10 14,10", u"Маркировать видимые"_s,
         u"Поставить маркировку\nво всех отфилтрованых строках."_s, Qt::CTRL | Qt::Key_A,
         Marking, Always,
         [](TPageHelper& h) { h.Grid->MarkVisible(); }},
        {ActUnmarkVisible, "M2,3 7,7 2,11 Z M9,4 14,4 M9,7 14,7 M9,10 14,10", u"Снять маркировку с видимых"_s,
         u"Сбросить маркировку\nво всех отфилтрованых строках."_s, Qt::CTRL | Qt::SHIFT | Qt::Key_A,
         Marking, HasMarks,
         [](TPageHelper& h) { h.Grid->UnmarkVisible(); }},
        {ActClearMarks, "M2,3 7,7 2,11 Z M9,5 14,10 M14,5 9,10", u"Сбросить &всю маркировку"_s,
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
        {ActShowMarked, "M2,5 6,8 2,11 F O10.5,8 4", u"Показать маркированные"_s,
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
