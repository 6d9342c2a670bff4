#include "runner/message_grid.h"

#include "grid/view/cell_delegate.h"
#include "widgets/look.h"
#include "widgets/screen_locale.h"

namespace {

// Text and background differ by 4.5 : 1 at least, so that both can also be swapped.
struct TLevelLook {
    QRgb Text, Back;
};
constexpr TLevelLook levelLooks[MessLevelCount] = {
    {qRgb(0, 0, 0), qRgb(255, 255, 255)},      // not set
    {qRgb(0, 108, 0), qRgb(192, 220, 192)},    // normal
    {qRgb(0, 0, 0), qRgb(218, 218, 218)},      // debug
    {qRgb(0, 0, 255), qRgb(166, 202, 240)},    // information
    {qRgb(120, 120, 0), qRgb(255, 255, 200)},  // warning
    {qRgb(143, 72, 0), qRgb(255, 200, 150)},   // error
    {qRgb(189, 0, 0), qRgb(255, 200, 200)},    // fatal
};

TCellData Moment(TDateTime t) {
    return t == 0 ? TCellData::Empty(cdtDateTime) : TCellData(t);
}

}  // namespace

TMessGrid::TMessGrid(quint8 showMask) {
    MessList.ShowMask = showMask;
    struct TRow {
        TCellDataType Type;
        QString Ident, Caption;
        int Width;
        TCellData (*Get)(const TMessInfo&);
    };
    const TRow rows[] = {
        {cdtDateTime, u"StartTime"_s, u"Возникновение"_s, 110, [](const TMessInfo& m) { return Moment(m.StartTime); }},
        {cdtDateTime, u"EndTime"_s, u"Устранение"_s, 110, [](const TMessInfo& m) { return Moment(m.EndTime); }},
        {cdtString, u"AgrName"_s, u"Агрегат"_s, 101, [](const TMessInfo& m) { return TCellData(m.AgrName); }},
        {cdtString, u"FbName"_s, u"Блок"_s, 123, [](const TMessInfo& m) { return TCellData(m.FBName); }},
        {cdtString, u"MsgText"_s, u"Сообщение"_s, 129, [](const TMessInfo& m) { return TCellData(m.Text); }},
        {cdtEnum, u"Level"_s, u"Уровень"_s, 64, [](const TMessInfo& m) { return TCellData(m.Level); }},
    };
    QFont small = font();
    small.setPixelSize(13);
    setFont(small);
    small.setBold(true);
    // The widths suit letters of which a moment takes 110 pixels.
    const double wider = (QFontMetrics(small).horizontalAdvance(u"00.00.00 00:00:00"_s) + 3 * CellMargin) / 110.0;
    for (const TRow& row : rows) {
        TColumnData& column = AddColumn(row.Type, row.Ident, row.Caption, int(row.Width * wider));
        column.DateFormat = u"dd.mm.yy hh:nn:ss"_s;
        column.Options |= coDisableSort;
        column.OnGetCellData = [this, get = row.Get](int i) { return get(*MessList[i]); };
        column.OnGetCellAttr = [this](int i, TDrawState state, TCellLook& look) {
            Look(*MessList[i], state.Selected, look);
        };
        if (row.Type != cdtEnum) column.Options |= coDisableFilter;
    }
    FindColumn(u"StartTime")->Options |= coKeyColumn;
    TColumnData& level = *FindColumn(u"Level");
    for (const char16_t* name : MessLevelNames) level.EnumValues << QString::fromUtf16(name);
    level.SetVisible(false);

    SetOptions(goRowSelect);
    SetDefaultRowHeight(20);
    OnItemHint = [this](int i, int column, int) { return Items.Column(column).GetDisplayText(i, ScreenLocale); };
    OnItemSelect = [this](int i, int, int) {
        MessList.Current = i;
        current = MessList[i];
        sinceCurrent.StartAt(timeToRead);  // what somebody selects he has read
        return true;
    };
    connect(&blinkTimer, &QTimer::timeout, this, [this] {
        blinkPhase = !blinkPhase;
        viewport()->update();
    });
}

void TMessGrid::Look(const TMessInfo& m, bool selected, TCellLook& look) const {
    const TLevelLook& level = levelLooks[m.Level < MessLevelCount ? m.Level : 0];
    const bool calls = m.Active() && !m.Acknowledged && blinkPhase;
    look = {level.Text, level.Back, m.Active(), m.Acknowledged};
    if (selected != calls) std::swap(look.Text, look.Back);
}

void TMessGrid::resizeEvent(QResizeEvent* e) {
    TTabListGrid::resizeEvent(e);
    ShareWidth();
}

void TMessGrid::showEvent(QShowEvent* e) {
    TTabListGrid::showEvent(e);
    ShareWidth();
}

// The width that the columns leave goes first to names that are cut, and then to the text of the message.
void TMessGrid::ShareWidth() {
    constexpr int leastText = 200, newest = 100;
    const auto needed = [this](const TColumnData& column) {
        int width = 0;
        for (int i = std::max(0, ItemCount() - newest); i < ItemCount(); ++i)
            width = std::max(width, CellTextWidth(*this, column, i, column.GetDisplayText(i, ScreenLocale)));
        return width;
    };
    ReturnWidth();
    TColumnData& text = *FindColumn(u"MsgText");
    int left = viewport()->width();
    for (const TColumnData* column : ShownColumns())
        if (column != &text) left -= column->Width();
    int spare = left - std::max(leastText, needed(text));
    for (const auto* ident : {u"FbName", u"AgrName"}) {
        TColumnData& name = *FindColumn(ident);
        const int lacking = std::clamp(needed(name) - name.Width(), 0, std::max(0, spare));
        if (lacking == 0 || !name.Visible()) continue;
        name.SetWidth(name.Width() + lacking);
        lent[&name] = lacking;
        spare -= lacking;
        left -= lacking;
    }
    text.SetWidth(std::max(leastText, left));
}

void TMessGrid::ReturnWidth() {
    for (const auto& [column, width] : std::exchange(lent, {})) column->SetWidth(column->Width() - width);
}

void TMessGrid::ShowMessages() {
    SetItemCount(MessList.Count());
    ShareWidth();
    // An operator who has scrolled away from the current message is not pulled back to it.
    if (GetCurrentItem() != MessList.Current) GotoMessage(MessList.Current);
    NoteCurrent();
}

void TMessGrid::NoteCurrent() {
    const TMessageLog::TMessPtr now = MessList.Current < 0 ? nullptr : MessList[MessList.Current];
    if (now != current.lock()) sinceCurrent.Start();
    current = now;
}

void TMessGrid::GotoMessage(int i) {
    const std::pair before(current, sinceCurrent);
    if (i >= 0 && i < ItemCount()) GotoItem(i);
    std::tie(current, sinceCurrent) = before;
    NoteCurrent();
}

void TMessGrid::SetBlink(bool on) {
    blinkPhase = on;
    on ? blinkTimer.start() : blinkTimer.stop();
    viewport()->update();
}
