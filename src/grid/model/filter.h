// The condition that a person put on a column; items that fail it are hidden. The kind follows from the column's type:
// a choice of enumeration texts, ranges of numbers, a piece of text, or an interval of time. The dialogs
// (grid/dialogs/dialogs.h) only collect Apply's arguments; tests and settings work without them.
#pragma once

#include <map>

#include "base/settings.h"
#include "grid/model/column.h"

class TGridFilter {
public:
    static std::unique_ptr<TGridFilter> ByType(TColumnData& column);  // nothing for the owner's own type

    explicit TGridFilter(TColumnData& column) : Column(column) {}
    virtual ~TGridFilter() = default;
    TGridFilter(const TGridFilter&) = delete;

    TColumnData& Column;
    bool ShowEmpty = true;  // empty cells pass

    bool Active() const { return active; }
    void SetActive(bool on);
    bool Test(const TCellData& cell) const { return cell.IsNull() ? ShowEmpty : Passes(cell); }
    virtual QString GetText(const TLocale& locale) const = 0;  // "1-5,7 и пустые"; nothing while it is off

    virtual void Load(const TSettings& from);
    virtual void Save(TSettings& to) const;

    // Load and save the condition in the owner's store, if there is one (TItemOrder::OnGetHistoryIni).
    // Reading it again leaves the condition of an active filter alone.
    void LoadSettings();
    void SaveSettings() const;

protected:
    virtual void LoadHistory(const TSettings&) {}
    virtual bool Passes(const TCellData& cell) const = 0;
    void SwitchOn(bool changed);  // a filter that is on already is applied again if its condition has changed

private:
    bool active = false;
};

// Remembers the last ten conditions as texts; the first is the present one.
class TGridHistoryFilter : public TGridFilter {
public:
    using TGridFilter::TGridFilter;
    QStringList History;

    QString GetText(const TLocale& locale) const override;
    void Load(const TSettings& from) override;
    void Save(TSettings& to) const override;

protected:
    void LoadHistory(const TSettings& from) override;
};

class TGridEnumFilter final : public TGridHistoryFilter {
public:
    using TGridHistoryFilter::TGridHistoryFilter;
    std::vector<int> Values;  // what passes

    // The owner may change the two lists of the dialog before they show: texts by their values.
    std::function<void(std::map<int, QString>& shown, std::map<int, QString>& hidden)> OnFillLists;

    // nothingHidden: every text of the enumeration is among the values, so with empty cells the filter filters nothing.
    void Apply(const std::vector<int>& values, bool nothingHidden, bool showEmpty);
    QString GetText(const TLocale& locale) const override;
    void Load(const TSettings& from) override;
    void Save(TSettings& to) const override;

protected:
    bool Passes(const TCellData& cell) const override;

private:
    QStringList Texts() const;
};

class TGridRangeFilter final : public TGridHistoryFilter {
public:
    using TGridHistoryFilter::TGridHistoryFilter;
    struct TRange {
        TCellData Low, High;
    };
    std::vector<TRange> Ranges;
    bool InvertFilter = false;

    std::vector<TRange> ParseRanges(const QString& text) const;  // "1,3-5,20-46"; throws EGridError
    QString RangesToText() const;
    QString ExampleText() const;
    void Apply(const QString& text, bool showEmpty, bool invert);
    void Load(const TSettings& from) override;
    void Save(TSettings& to) const override;

protected:
    bool Passes(const TCellData& cell) const override;
};

class TGridStringFilter final : public TGridHistoryFilter {
public:
    explicit TGridStringFilter(TColumnData& column)
        : TGridHistoryFilter(column), anywhere(column.DataType == cdtLongString) {}
    QString Text;
    bool ShowAllNotEmpty = false;

    QString HelpText() const;
    void Apply(const QString& text, bool showEmpty, bool showAllNotEmpty);
    void Load(const TSettings& from) override;
    void Save(TSettings& to) const override;

protected:
    bool Passes(const TCellData& cell) const override;

private:
    const bool anywhere;  // the text may stand anywhere in a cell, not only at its beginning
};

class TGridDateTimeFilter final : public TGridFilter {
public:
    using TGridFilter::TGridFilter;
    struct TInterval {
        bool HaveDateFrom = false, HaveDateTo = false;
        TDateTime DateFrom = 0, DateTo = 99999999;  // the second that begins at DateTo still passes
        bool operator==(const TInterval&) const = default;
    } Interval;

    void Apply(const TInterval& interval, bool showEmpty);
    QString GetText(const TLocale& locale) const override;
    void Load(const TSettings& from) override;
    void Save(TSettings& to) const override;

protected:
    bool Passes(const TCellData& cell) const override;
};
