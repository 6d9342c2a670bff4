#include "forms/cement/messages_window.h"

#include <QApplication>
#include <QLabel>
#include <QLayout>
#include <QRegularExpression>

#include "base/ask.h"
#include "forms/cement/small_lists.h"
#include "forms/fields/field_cells.h"
#include "forms/fields/ref_picker.h"

namespace {

// A cell has one line, so "||" stands for the end of a line. One at the very end begins no further line.
QString WithLineEnds(const QString& text, const QRegularExpression& from, const QString& to) {
    QStringList lines = text.split(from);
    if (lines.last().isEmpty()) lines.removeLast();
    return lines.join(to);
}

QString MessageToCell(const QString& text) {
    static const QRegularExpression lineEnd(u"\r\n|\r|\n"_s);
    return WithLineEnds(text, lineEnd, u"||"_s);
}

QString CellToMessage(const QString& cell) {
    static const QRegularExpression bars(u"\\|\\|"_s);
    return WithLineEnds(cell, bars, u"\r\n"_s);
}

}  // namespace

TMessagesProps::TMessagesProps(TPlantAccessPtr access, TFB& fb)
    : TListWindow(std::move(access), fb, 16, 300), messages(dynamic_cast<TFbMessages&>(fb)) {
    const auto locked = Access->Lock();
    Assert(Access->Level() >= smSimulate);
    setMinimumSize(SmallestLongList);
    AddRefColumn();
    AddTextColumn();
    AddChoiceColumn<&TFbMessages::TWatch::Kind>(u"ColMessType"_s, u"Тип сообщения"_s, 135, AlarmLevelTexts());
    AddChoiceColumn<&TFbMessages::TWatch::Edge>(u"ColSetType"_s, u"Тип установки"_s, 125,
                                                {u"При установке"_s, u"При сбросе"_s});
    Grid->OnAddRow = [this] { return AddMessage(); };
    Grid->OnDelete = [this](const std::vector<int>& items) { DeleteMessages(items); };
    Grid->SetItemCount(messages.RefCount());
    Footer->layout()->addWidget(NewKeysHint());
    Refresh();
}

void TMessagesProps::Refresh() {
    AllowChanges(*Grid, MayChange());
    Footer->setHidden(!MayChange());
}

// ── Columns ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TMessagesProps::AddRefColumn() {
    const auto watched = [this](int item) {
        const auto locked = Access->Lock();
        return messages.RefAt(item + 1);
    };
    TColumnData& ref =
        AddColumn(cdtString, u"ColRef"_s, u"Ссылка на условие показа сообщения"_s, 265,
                  [this, watched](int item) { return RefToCell(messages.Device(), watched(item), &messages); });
    ref.Options = coEditEnable | coDisableSort;
    ref.EditStyle = cesEllipsis;
    ref.OnItemHint = [this, watched](int item) {
        return GetFieldHint(FieldPlaceOf(*messages.Device(), watched(item)));
    };
    ref.OnSetEditText = [this](int item, const QString& text) {
        if (const auto target = RefFromCell(messages, text, rkBool)) SetRef(item, *target);
    };
    ref.OnEditButtonClick = [this, watched](int item) {
        Guarded([&] {
            const TRefInfo info = *messages.RefInfo(item + 1);
            if (const auto target = ChooseReference(this, messages, watched(item), info)) SetRef(item, *target);
        });
    };
}

void TMessagesProps::AddTextColumn() {
    TColumnData& text = AddColumn(cdtString, u"ColMessage"_s, u"Сообщение"_s, 300, [this](int item) {
        return TCellData(MessageToCell(messages.Message(item + 1).Text));
    });
    text.Options |= coEditEnable | coDisableSort;
    text.OnSetEditText = [this](int item, const QString& typed) {
        if (const QString why = TFieldValue::Of(typed).WhyUnwritable(); !why.isEmpty()) throw ERangeError(why);
        Change([&] {
            QString& stored = messages.Message(item + 1).Text;
            if (typed != MessageToCell(stored)) stored = CellToMessage(typed);
        });
    };
}

template <auto M>
void TMessagesProps::AddChoiceColumn(const QString& ident, const QString& caption, int width,
                                     const QStringList& texts) {
    TColumnData& column = AddColumn(cdtEnum, ident, caption, width,
                                    [this](int item) { return TCellData(int(messages.Message(item + 1).*M)); });
    column.Options |= coEditEnable;
    column.EnumValues = texts;
    column.OnSetEditValue = [this](int item, const TCellData& cell) {
        Change([&] { messages.Message(item + 1).*M = typename TMemberOf<decltype(M)>::Value(cell.Int()); });
    };
}

// ── Changes ─────────────────────────────────────────────────────────────────────────────────────────────────────────

// The level may have dropped while a cell, the picker or a question stood open.
void TMessagesProps::Change(const std::function<void()>& change) {
    Access->CheckNotLost();
    const auto locked = Access->Lock();
    if (!MayChange()) throw EError(u"Текущий уровень доступа не позволяет изменять сообщения."_s);
    change();
    messages.Device()->SUChanged = true;
}

void TMessagesProps::SetRef(int item, TFBAddr target) {
    Change([&] {
        messages.Refs.at(size_t(item)) = target;
        Access->Project().RefChanged(messages, item + 1);
    });
}

bool TMessagesProps::AddMessage() {
    if (Grid->ItemCount() >= TFbMessages::MaxMessages) {
        QApplication::beep();
        return false;
    }
    return Guarded([this] {
        Change([this] {
            messages.SetNRefs(messages.RefCount() + 1);
            messages.Message(messages.RefCount()) = {};
        });
    });
}

void TMessagesProps::DeleteMessages(const std::vector<int>& items) {
    Change([&] {
        for (auto item = items.rbegin(); item != items.rend(); ++item) messages.DeleteMessage(*item + 1);
        Access->Project().RefChanged(messages, items.front() + 1);
    });
}
