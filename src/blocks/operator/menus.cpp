#include "blocks/operator/menus.h"

#include "engine/original.h"

namespace {

const QString chosenCaption = u"Индекс выбранной строки"_s;

}  // namespace

TTypeDesc TFBMenuSt::Describe() {
    return {{fkOperator, 2}, fbUpperOnly, {F<&TFBMenuSt::Chs>(u"Chs"_s, chosenCaption, dtSetPoint)}};
}

void TFBMenuSt::Start() {
    TInterf::Start();
    Chs = 0;
}

TTypeDesc TFBMenuDin::Describe() {
    return {kyDynamicMenu,
            fbUpperOnly,
            {F<&TFBMenuDin::Chs>(u"Chs"_s, chosenCaption, dtSetPoint),
             F<&TFBMenuDin::Items>(u"Items"_s, u"Пункты меню"_s, dtStatus),
             F<&TFBMenuDin::ItemsPrj>(u"ItemsPrj"_s, u"Проектируемые пункты меню"_s, dtTuning),
             F<&TFBMenuDin::SelectedItem>(u"SelectedItem"_s, u"Выбранный пункт меню"_s, dtComputed)},
            {R<&TFBMenuDin::Table>(rkFB, u"Items"_s, u"Табличный агрегат"_s, acRequired)}};
}

void TFBMenuDin::Serve() {
    const bool first = !Ok;
    TInterf::Serve();
    if (first) Items = Table ? Table->RowNames() : ItemsPrj;
    if (first || Edited) SelectedItem = Chs ? Items.section(u'/', Chs - 1, Chs - 1) : QString();
    if (Edited && Table) Table->iRow = Chs;
}

std::optional<QStringList> TFBMenuDin::ChoiceRows(int n) const {
    if (!IsField<&TFBMenuDin::Chs>(n)) return {};
    return Table ? Table->RowPaths() : ItemsPrj.split(u'/');
}

QString TFBMenuDin::CheckConfig() {
    const bool givenByOwner = !OriginalOf(*this).RefAt(RefNo<&TFBMenuDin::Table>()) && OriginalOf(*this).Table;
    if (!Table && !givenByOwner && ItemsPrj.isEmpty())
        return u"Необходимо запроектировать пункты меню либо задать ссылку на табличный агрегат."_s;
    return ItemsPrj.contains(u"//"_s) ? u"Заданы пустые пункты меню."_s : QString();
}

TTypeDesc TFBStrMenu::Describe() {
    return {{fkOperator, 7},
            fbUpperOnly,
            {F<&TFBStrMenu::Chs>(u"Chs"_s, chosenCaption, dtSetPoint),
             F<&TFBStrMenu::Items>(u"Items"_s, u"Строка со списком пунктов меню"_s, dtTuning),
             F<&TFBStrMenu::Permit>(u"Permit"_s, u"Слово блокировок пунктов меню"_s, dtStatus)},
            {R<&TFBStrMenu::ItemsIn>(rkAny, u"Items"_s, u"Ссылка на строку со списком пунктов меню"_s, acOptional),
             R<&TFBStrMenu::PermitIn>(rkAny, u"Permit"_s, u"Ссылка на слово блокировок пунктов меню"_s, acOptional)},
            {},
            true};
}

void TFBStrMenu::Start() {
    TInterf::Start();
    Chs = 0;
}

void TFBStrMenu::Serve() {
    TInterf::Serve();
    if (ItemsIn) Items = *ItemsIn;
    if (PermitIn) Permit = *PermitIn;
}

std::optional<QStringList> TFBStrMenu::ChoiceRows(int n) const {
    if (!IsField<&TFBStrMenu::Chs>(n)) return {};
    return (ItemsIn ? *ItemsIn : Items).split(u';');
}

// ── Common menu ─────────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TCommonMenu::Describe() {
    return {{fkOperator, 9},
            fbNoFlags,
            {F<&TCommonMenu::DropIndex>(u"DropIndex"_s, u"Сбрасывать состояние пункта меню на сл. скане"_s, dtEditor),
             F<&TCommonMenu::ItemID>(u"ItemID"_s, u"Идентификатор пункта меню"_s, dtSetPoint),
             F<&TCommonMenu::Edited>(u"Edited"_s, u"Данные изменены(Отредактированы)"_s, dtStatus),
             F<&TCommonMenu::Items>(u"Items"_s, u"Строковое представление "_s, dtStatus)}};
}

void TCommonMenu::SetLines(const QStringList& list) {
    lines = list;
    Items = CommandList(cmdCaptions);
}

void TCommonMenu::Define(const QString& what, const QString& text) {
    if (what != u"item") return TFBObj::Define(what, text);
    SetLines(lines + QStringList{text});
}

void TCommonMenu::Start() {
    Items = CommandList(cmdCaptions);
}

void TCommonMenu::Serve() {
    constexpr quint8 noItem = 255;
    if (!Ok) {
        Ok = true;
        Edited = false;
        ItemID = previousItem = noItem;
    }
    if (Edited) {
        if (DropIndex) ItemID = noItem;
        previousItem = ItemID;
    }
    Edited = previousItem != ItemID;
}

void TCommonMenu::LoadExtra(TByteReader& block, quint32) {
    if (block.AtEnd()) return SetLines({});
    block.U16();  // the number of this format
    QString text = From1251(block.Rest());
    if (text.endsWith(u"\r\n")) text.chop(2);
    SetLines(text.isEmpty() ? QStringList() : text.split(u"\r\n"_s));
}

// Frames and peers take 256 characters of a command list; what would not fit is not kept.
void TCommonMenu::SaveExtra(TByteWriter& block, quint32) {
    QStringList kept = lines;
    while (kept.join(u';').size() > 256) kept.removeLast();
    if (kept != lines) SetLines(kept);
    block.U16(1);
    block.Bytes(To1251(lines.join(u"\r\n"_s)));
}
