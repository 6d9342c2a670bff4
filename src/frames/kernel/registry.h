// The classes that frame files may name, and the palette from which the designer places them.
#pragma once

#include "frames/kernel/properties.h"

// The pages of the palette that the system's own classes stand on. A plug-in may name another.
namespace PalettePage {
inline constexpr QStringView Invisible = u"Невизуальные", Common = u"Общие", Plant = u"Технолог. эл-ты",
                             Plant2 = u"Технолог. эл-ты 2", Operator = u"Интерфейсные эл-ты",
                             DataAccess = u"Доступ к данным", InOut = u"Ввод/Вывод", Obsolete = u"Устаревшие",
                             Test = u"Тест", Units = u"Компоненты ВОКЛ";
}

// A class, and its button in the palette: {TDataLabel::Info, PalettePage::Plant, u"Аналоговая точка"}. One without a
// page is only read from files: {TQvDrawLabel::Info}.
struct TClassRow {
    TClassRow(const TClassInfo& info, QStringView page = {}, QStringView caption = {}, bool isSelectable = true)
        : Info(&info), Page(page.toString()), Caption(caption.toString()), IsSelectable(isSelectable) {}

    const TClassInfo* Info;
    QString Page, Caption;
    bool IsSelectable;  // the data source is listed, but is no element to select
};
using TClasses = std::vector<TClassRow>;

TClasses ElementClasses();                 // those of elements/, which are registered from the start
void RegisterClass(const TClassRow& row);  // of another room or of a plug-in
void UnregisterClass(const TClassInfo& info);

const TClassInfo* FindClass(QStringView name);  // null when none of that name is registered
const TClasses& RegisteredClasses();            // in the order of their registration
TClasses Palette();                             // the classes that have a page, in the order of their buttons
