#include "forms/cement/tech_card_form.h"

#include <QApplication>

#include "blocks/cement/basins/tech_card.h"
#include "forms/cement/small_lists.h"
#include "grid/pages/page_helper.h"
#include "widgets/screen_locale.h"

namespace {

struct TCardLine {
    int Field;
    QString Text;
};

const std::vector<TCardLine>& CardLines() {
    using T = TBCTechCard;
    static const std::vector<TCardLine> lines{
        {FieldNo<&T::CaLB>(), u"Нижняя граница содержания оксида кальция"_s},
        {FieldNo<&T::CaHB>(), u"Верхняя граница содержания оксида кальция"_s},
        {FieldNo<&T::SiLb>(), u"Нижняя граница содержания оксида кремния "_s},
        {FieldNo<&T::SiHB>(), u"Верхняя граница содержания оксида кремния"_s},
        {FieldNo<&T::AlLB>(), u"Нижняя граница содержания оксида алюминия"_s},
        {FieldNo<&T::AlHB>(), u"Верхняя граница содержания оксида алюминия"_s},
        {FieldNo<&T::MgLB>(), u"Нижняя граница содержания оксида магния"_s},
        {FieldNo<&T::MgHB>(), u"Верхняя граница содержания оксида магния"_s},
        {FieldNo<&T::KLB>(), u"Нижняя граница содержания оксида калия"_s},
        {FieldNo<&T::KHB>(), u"Верхняя граница содержания оксида калия"_s},
        {FieldNo<&T::SLB>(), u"Нижняя граница содержания оксида серы"_s},
        {FieldNo<&T::SHB>(), u"Верхняя граница содержания оксида серы"_s},
        {FieldNo<&T::FeLB>(), u"Нижняя граница содержания оксида железа"_s},
        {FieldNo<&T::FeHB>(), u"Верхняя граница содержания оксида железа"_s},
        {FieldNo<&T::prKH>(), u"Модуль KH"_s},
        {FieldNo<&T::prP>(), u"Модуль P"_s},
        {FieldNo<&T::prN>(), u"Модуль N"_s},
        {FieldNo<&T::DevKH>(), u"Отклонение модуля KH"_s},
        {FieldNo<&T::DevP>(), u"Отклонение модуля P"_s},
        {FieldNo<&T::DevNN>(), u"Отклонение модуля N"_s},
    };
    return lines;
}

int CardField(int item) {
    return CardLines().at(size_t(item)).Field;
}

bool IsNumberSign(QChar c) {
    return c == ScreenLocale.Decimal || QStringView(u"0123456789-Ee").contains(c);
}

}  // namespace

void TTechCardProps::Build() {
    Page(pgFlags).Hide();
    const int count = int(CardLines().size());
    grid = new TWholeGrid(count);
    new TPageHelper(Page(pgTunings).Control, grid);
    grid->SetOptions(goEditing | goEditDblClick);
    TColumnData& name = grid->AddColumn(cdtString, u"Name"_s, u"Наименование"_s, 330);
    name.Options |= coDisableSort;
    name.OnGetCellData = [](int item) { return TCellData(CardLines().at(size_t(item)).Text); };
    AddValueColumn();
    grid->SetItemCount(count);
    grid->GotoCell(0, 1);
    Page(pgTunings).Add(grid, true).OnRefresh([this, seen = std::vector<TCellData>()]() mutable {
        std::vector<TCellData> now;
        for (int item = 0; item < grid->ItemCount(); ++item)
            now.push_back(grid->FindColumn(u"Value")->GetCellData(item));
        if (std::exchange(seen, now) != now) grid->RefreshVisible();
    });
}

void TTechCardProps::AddValueColumn() {
    TColumnData& value = grid->AddColumn(cdtDouble, u"Value"_s, u"Значение"_s, 82);
    value.Options |= coDisableSort | coEditEnable;
    value.EditStyle = cesString;
    value.OnGetCellData = [this](int item) {
        const auto locked = Lock();
        return FB().KnowsField(CardField(item)) ? TCellData(Draft().Value(CardField(item)).Number()) : TCellData();
    };
    value.OnDataToString = [](const TCellData& cell, const TLocale& locale) {
        return cell.IsNull() ? UnknownValue : FormatFloat(u"0.000", cell.Float(), locale);
    };
    value.OnEditShow = [this](int item) {
        const auto locked = Lock();
        return FB().CanOperatorSetField(CardField(item));
    };
    value.OnSetEditText = [this](int item, const QString& text) { StoreTyped(CardField(item), text); };
}

void TTechCardProps::StoreTyped(int field, const QString& text) {
    if (!std::ranges::all_of(text, IsNumberSign)) return QApplication::beep();
    const auto locked = Lock();
    Draft().Store(field, FittedValue(TypedNumber(text), fdtFloat));
}
