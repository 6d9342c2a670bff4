// A list of a few plant items, and somebody who answers the questions.
#pragma once

#include <gtest/gtest.h>

#include "base/ask.h"
#include "base/format.h"
#include "grid/model/filter.h"
#include "grid/model/item_order.h"

inline const TLocale russian{u',', u';', u"dd.mm.yyyy"_s};

// Answers in turn and remembers what was said.
class TScript {
public:
    explicit TScript(std::vector<TAnswer> answers = {})
        : answers(std::move(answers)), scope([this](TAskKind, const QString& text, int buttons) {
              Said += text;
              if (this->answers.empty()) return CarefulAnswer(buttons);
              const TAnswer a = this->answers.front();
              this->answers.erase(this->answers.begin());
              return a;
          }) {}
    QStringList Said;

private:
    std::vector<TAnswer> answers;
    TAskScope scope;
};

struct TItem {
    QString Name;
    int Level = 0;
    double Value = 0;
    TIntPair Version;
};

// Name (key), Level (an enumeration), Value and Version, all editable.
struct TItems : TItemOrder {
    std::vector<TItem> Data;

    TItems(std::vector<TItem> data) : Data(std::move(data)) { Declare(*this, Data), SetItemCount(int(Data.size())); }

    static void Declare(TItemOrder& order, std::vector<TItem>& data) {
        TColumnData& name = order.AddColumn(cdtString, u"Name"_s, u"Имя"_s);
        name.Options |= coKeyColumn;
        name.OnGetCellData = [&](int i) { return TCellData(data[i].Name); };
        name.OnSetEditValue = [&](int i, const TCellData& v) { data[i].Name = v.IsNull() ? QString() : v.Text(); };
        TColumnData& level = order.AddColumn(cdtEnum, u"Level"_s, u"Уровень"_s);
        level.EnumValues = {u"Норма"_s, u"Предупреждение"_s, u"Авария"_s};
        level.OnGetCellData = [&](int i) { return TCellData(data[i].Level); };
        level.OnSetEditValue = [&](int i, const TCellData& v) { data[i].Level = int(v.Int()); };
        TColumnData& value = order.AddColumn(cdtDouble, u"Value"_s, u"Значение"_s);
        value.OnGetCellData = [&](int i) { return TCellData(data[i].Value); };
        value.OnSetEditValue = [&](int i, const TCellData& v) { data[i].Value = v.IsNull() ? 0 : v.Float(); };
        TColumnData& version = order.AddColumn(cdtIntPair, u"Version"_s, u"Версия"_s);
        version.OnGetCellData = [&](int i) { return TCellData(data[i].Version); };
        version.OnSetEditValue = [&](int i, const TCellData& v) { data[i].Version = v.Pair(); };
        for (int i = 0; i < order.ColumnCount(); ++i) order.Column(i).Options |= coEditEnable;
    }

    // What a column shows, top to bottom.
    QString Shown(int column = 0) const {
        QStringList texts;
        for (int item : VisibleItems()) texts += Column(column).GetDisplayText(item, {});
        return texts.join(u' ');
    }
};
