#include "blocks/data/containers.h"

#include <QRegularExpression>

#include "base/color_names.h"
#include "base/format.h"

// ── Table row ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBTabStr::FieldCountChanging(int n) {
    Assert(n <= 50, u"В строке таблицы может быть до 50 столбцов"_s);
    columns.resize(size_t(n));
    Renumber();
}

void TFBTabStr::Renumber() {
    for (size_t i = 0; i < columns.size(); ++i) columns[i].Field = quint8(i + 1);
}

void TFBTabStr::DeleteField(int n) {
    TFBData::DeleteField(n);
    columns.erase(columns.begin() + (n - 1));
    columns.emplace_back();
    Renumber();
}

void TFBTabStr::InsertField(int n) {
    TFBData::InsertField(n);
    columns.pop_back();
    columns.emplace(columns.begin() + (n - 1));
    Renumber();
}

void TFBTabStr::SaveFieldExtra(TByteWriter& file, int n) {
    const TTableColumn& c = columns[size_t(n - 1)];
    file.LongStr(c.Caption);
    file.LongStr(c.Unit);
    file.U32(c.Color);
}

void TFBTabStr::LoadFieldExtra(TByteReader& file, int n) {
    const QString name = file.LongStr(), unit = file.LongStr();
    columns[size_t(n - 1)] = {quint8(n), name.left(10), unit.left(10), file.U32()};
}

QString TFBTabStr::GetExtraText() const {
    QString text;
    for (int n = 1; n <= OwnFieldCount; ++n) {
        const TTableColumn& c = columns[size_t(n - 1)];
        AddLine(text, FieldText(n) + Format(u" ClmnName=%s ClmnUnit=%s Color=%s", QuotedStr(c.Caption),
                                            QuotedStr(c.Unit), ColorToString(c.Color)));
    }
    return text;
}

// @column NUMBER "HEADING" ["UNIT"] [COLOUR]: @column 2 "Dens" "кг/м3" FF0000
void TFBTabStr::Define(const QString& what, const QString& text) {
    static const QRegularExpression form(
        u"^(\\d+)\\s+\"([^\"]{0,10})\"(?:\\s+\"([^\"]{0,10})\")?(?:\\s+([0-9A-Fa-f]{6}))?$"_s);
    const auto m = form.match(text);
    if (what != u"column" || !m.hasMatch()) return TFBData::Define(what, text);
    const int n = m.captured(1).toInt();
    if (n < 1 || n > OwnFieldCount) throw EError(u"Нет такого столбца: "_s + text);
    columns[size_t(n - 1)] = {quint8(n), m.captured(2), m.captured(3), m.captured(4).toUInt(nullptr, 16)};
}

// ── Commutator ──────────────────────────────────────────────────────────────────────────────────────────────────────

const TRefInfo* TFBDataRef::RefInfo(int n) const {
    static thread_local TRefInfo info;
    if (n < 1 || n > OwnFieldCount) return nullptr;
    const TDataType d = FieldDataType(n);
    info = LinkedRefInfo(n, HasProperty(d, dpSetByUpperLevel) || HasProperty(d, dpSetByOthers));
    return &info;
}
