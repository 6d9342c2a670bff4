#include "forms/fields/value_table.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>

#include "base/format.h"
#include "grid/view/tab_list_grid.h"

namespace {

// The level depends on the block as a whole, and a copy has neither grafted fields nor bound references. So the block
// itself holds the value for one question: the caller has the lock, and the tags are not touched.
TCellData LevelAtValue(const TFieldPlace& field, quint32 value) {
    void* memory = field.FB->FieldAddr(field.No);
    const TStorage kind = field.FB->FieldStorageKind(field.No);
    if (!memory) return {};
    const quint32 present = ReadRaw(kind, memory);
    WriteRaw(kind, memory, value);
    const TCellData level = FieldAlarmLevelToCell(field);
    WriteRaw(kind, memory, present);
    return level;
}

}  // namespace

TValueForm::TValueForm(const TFieldPlace& field, QWidget* parent) : QDialog(parent), Grid(new TTabListGrid) {
    const TFB& fb = *field.FB;
    const TProjectDataLock locked(*fb.Project());
    const TStorage storage = fb.FieldStorageKind(field.No);
    const TFieldInfo* command = fb.CommandFieldInfo();
    const TStorage kind = command && command->Number == field.No ? fdtByte : storage;
    ReadRows(field, kind);
    AddColumns(kind, HasProperty(fb.FieldDataType(field.No), dpAlarm));

    auto* title = new QLabel(Format(u"%s  (%s, %s)", fb.Device()->RefToText(fb.AddrAs({}, field.No)),
                                    StorageNames[storage], DataTypeNames[fb.FieldDataType(field.No)]));
    QFont bold = title->font();
    bold.setBold(true);
    title->setFont(bold);
    title->setTextFormat(Qt::PlainText);
    auto* close = new QPushButton(u"Закрыть"_s);
    connect(close, &QPushButton::clicked, this, &QDialog::accept);
    auto* top = new QHBoxLayout;
    top->addWidget(title, 1);
    top->addWidget(close);
    auto* all = new QVBoxLayout(this);
    all->addLayout(top);
    all->addWidget(Grid);
    close->setDefault(true);
    close->setFocus();
    setWindowTitle(u"Свойства поля"_s);
    resize(680, 440);
}

void TValueForm::ReadRows(const TFieldPlace& field, TStorage kind) {
    const std::vector<TNamedValue> idents = FieldValueNames(field, true), texts = FieldValueNames(field, false);
    const size_t least = kind == fdtBool ? 2 : kind == fdtLong ? 32 : 0;
    const auto name = [](const std::vector<TNamedValue>& list, size_t i) {
        return i < list.size() ? list[i].Name : QString();
    };
    const bool isAlarm = HasProperty(field.FB->FieldDataType(field.No), dpAlarm);
    for (size_t i = 0; i < std::max({least, idents.size(), texts.size()}); ++i) {
        const quint32 value = kind == fdtLong ? 1u << i : quint32(i);
        rows.push_back({value, name(idents, i), name(texts, i), isAlarm ? LevelAtValue(field, value) : TCellData()});
    }
}

void TValueForm::AddColumns(TStorage kind, bool isAlarm) {
    const auto add = [this](TCellDataType type, const QString& ident, const QString& caption, int width,
                            auto TValueRow::*cell) -> TColumnData& {
        TColumnData& column = Grid->AddColumn(type, ident, caption, width);
        column.OnGetCellData = [this, cell](int item) { return TCellData(rows[size_t(item)].*cell); };
        column.OnGetCellAttr = [this](int item, TDrawState state, TCellLook& look) {
            const TCellData& level = rows[size_t(item)].Level;
            if (state.Selected || level.IsNull()) return;
            look.Text = AlarmLevelColor(int(level.Int()));
            look.Bold = true;
        };
        return column;
    };
    const TCellDataType number = kind == fdtBool ? cdtEnum : kind == fdtLong ? cdtHex : cdtInt;
    add(number, u"Value"_s, u"Число"_s, 85, &TValueRow::Value).EnumValues = {u"False"_s, u"True"_s};
    add(cdtString, u"Ident"_s, u"Имя"_s, 115, &TValueRow::Ident)
        .SetVisible(std::ranges::any_of(rows, [](const TValueRow& row) { return !row.Ident.isEmpty(); }));
    add(cdtString, u"Text"_s, u"Текст"_s, 300, &TValueRow::Text);
    TColumnData& level = add(cdtEnum, u"Level"_s, u"Уровень"_s, 130, &TValueRow::Level);
    level.EnumValues = AlarmLevelTexts();
    level.SetVisible(isAlarm);
    Grid->SetOptions({});
    Grid->SetItemCount(int(rows.size()));
}

bool HasValueTable(const TFieldPlace& field) {
    if (!field.FB) return false;
    const TProjectDataLock locked(*field.FB->Project());
    const TStorage kind = field.FB->FieldStorageKind(field.No);
    return kind == fdtBool || kind == fdtByte || kind == fdtLong;
}

void ShowValueTable(const TFieldPlace& field, QWidget* parent) {
    TValueForm(field, parent).exec();
}
