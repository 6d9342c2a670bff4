#include "engine/declare.h"

const TValueNames NoYes{{u"Нет"_s, u"Да"_s}, {}};
const TValueNames OffOn{{u"Выкл."_s, u"Вкл."_s}, {}};
const TValueNames ClosedOpen{{u"Закр."_s, u"Откр."_s}, {}};
const TValueNames ResetSet{{u"Сброс"_s, u"Установка"_s}, {}};
const TValueNames AlarmLevels{
    {u"Не определено"_s, u"Норма"_s, u"Отладка"_s, u"Информация"_s, u"Предупреждение"_s, u"Пред-авария"_s, u"Авария"_s},
    {}};

namespace {

// A row with a number of its own takes that place, any other follows the last.
template <class TRow>
void Append(std::vector<TRow>& rows, std::vector<TRow>& own) {
    for (TRow& row : own) {
        if (row.Number == 0) row.Number = quint8(rows.size() + 1);
        Assert(rows.size() < 255 && row.Number <= rows.size() + 1, u"Неверный номер строки описания "_s + row.Name);
        if (row.Number <= rows.size())
            rows[row.Number - 1u] = std::move(row);
        else
            rows.push_back(std::move(row));
    }
}

}  // namespace

TTypeInfo TTypeInfo::Join(const TTypeInfo& base, TTypeDesc desc) {
    TTypeInfo info;
    info.Key = desc.Key;
    info.Flags = desc.Flags;
    info.Fields = base.Fields;
    if (!desc.OwnRefsOnly) info.Refs = base.Refs;
    info.Commands = desc.Commands.empty() ? base.Commands : std::move(desc.Commands);
    Append(info.Fields, desc.Fields);
    Append(info.Refs, desc.Refs);
    return info;
}
