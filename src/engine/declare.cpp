#include "engine/declare.h"

#include <algorithm>
#include <utility>

#include "base/bytes.h"

const TValueNames NoYes{{u"Нет"_s, u"Да"_s}, {}};
const TValueNames OffOn{{u"Выкл."_s, u"Вкл."_s}, {}};
const TValueNames ClosedOpen{{u"Закр."_s, u"Откр."_s}, {}};
const TValueNames ResetSet{{u"Сброс"_s, u"Установка"_s}, {}};
const TValueNames AlarmLevels{
    {u"Не определено"_s, u"Норма"_s, u"Отладка"_s, u"Информация"_s, u"Предупреждение"_s, u"Пред-авария"_s, u"Авария"_s},
    {}};

namespace {

template <class TRow>
void Place(std::vector<TRow>& rows, TRow row) {
    const TMemberId replaced = std::exchange(row.Replaced, 0), next = std::exchange(row.Next, 0);
    const auto rowOf = [&](TMemberId member) {
        const auto it = std::ranges::find(rows, member, &TRow::Member);
        Assert(it != rows.end(), u"Нет места для строки описания "_s + row.Name);
        return it;
    };
    // A row that has a number is a copy of another type's row.
    const auto same = std::ranges::find_if(
        rows, [&](const TRow& r) { return row.Member ? r.Member == row.Member : row.Number && r.Name == row.Name; });
    if (replaced) {
        const auto place = rowOf(replaced);
        if (!row.Member) row.Member = replaced;
        *place = std::move(row);
    } else if (next) {
        rows.insert(rowOf(next), row);
    } else if (same != rows.end()) {
        *same = std::move(row);
    } else {
        rows.push_back(std::move(row));
    }
}

template <class TRow>
void Append(std::vector<TRow>& rows, std::vector<TRow>& own) {
    for (TRow& row : own) Place(rows, std::move(row));
    Assert(rows.size() <= 255, u"Слишком много строк описания"_s);
    for (size_t i = 0; i < rows.size(); ++i) rows[i].Number = quint8(i + 1);
}

template <class TRow>
int NumberByName(const std::vector<TRow>& rows, QStringView name) {
    const auto it = std::ranges::find_if(rows, [name](const TRow& row) { return row.Name == name; });
    return DeclaredRow(it == rows.end() ? 0 : it->Number);
}

}  // namespace

int DeclaredRow(int number) {
    if (number == 0) throw EAssert(u"В описании типа нет такой строки"_s);
    return number;
}

int TTypeInfo::FieldNamed(QStringView name) const {
    return NumberByName(Fields, name);
}

int TTypeInfo::RefNamed(QStringView name) const {
    return NumberByName(Refs, name);
}

TTypeInfo TTypeInfo::Join(const TTypeInfo& base, TTypeDesc desc) {
    TTypeInfo info;
    info.Key = desc.Key;
    info.Flags = desc.Flags;
    info.OutputModule = desc.OutputModule || base.OutputModule;
    info.WholeUndo = desc.WholeUndo || base.WholeUndo;
    info.Fields = base.Fields;
    if (!desc.OwnRefsOnly) info.Refs = base.Refs;
    info.Commands = desc.Commands.empty() ? base.Commands : std::move(desc.Commands);
    Append(info.Fields, desc.Fields);
    Append(info.Refs, desc.Refs);
    const auto stored = [](const QString& name) {
        TByteWriter head;
        head.LongStr(name);
        return head.Release();
    };
    for (TFieldRow& row : info.Fields) row.Stored = stored(row.Name) + char(row.Storage);
    for (TRefRow& row : info.Refs) row.Stored = stored(row.Name);
    return info;
}

void ThrowUnassigned() {
    throw EUnassigned();
}
