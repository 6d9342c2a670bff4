#include "trends/dialogs/archive_dates_dialog.h"

#include <bit>

#include <QButtonGroup>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>
#include <QRegularExpression>
#include <QToolButton>

#include "archive/arc_reader.h"
#include "base/format.h"
#include "base/recent.h"
#include "frames/kernel/live_project.h"
#include "widgets/dialog_frame.h"
#include "widgets/icon.h"
#include "widgets/screen_locale.h"
#include "widgets/time_span_edit.h"

namespace {

constexpr TDateTime oneSecond = 1.0 / 86400;
constexpr QStringView datesHistoryKey = u"Software\\Brindex\\ArchiveDatesForm";
constexpr int anyLength = 0;
constexpr struct {
    const char16_t* Caption;
    int Hours;
} offeredLengths[] = {{u"1 час", 1},     {u"3 часа", 3},   {u"6 часов", 6},
                      {u"12 часов", 12}, {u"24 часа", 24}, {u"Любой", anyLength}};

// The history keeps the bits of both moments as hexadecimal digits.
QString HistoryEntry(TDateRange span) {
    const auto digits = [](TDateTime t) {
        return QString::number(std::bit_cast<quint64>(t), 16).rightJustified(16, u'0');
    };
    return (digits(span.From) + digits(span.To)).toUpper();
}

std::optional<TDateRange> SpanOfEntry(const QString& entry) {
    static const QRegularExpression form(u"\\A[0-9A-Fa-f]{32}\\z"_s);
    if (!form.match(entry).hasMatch()) return {};
    const auto moment = [&](int at) { return std::bit_cast<TDateTime>(entry.mid(at, 16).toULongLong(nullptr, 16)); };
    if (!std::isfinite(moment(0)) || !std::isfinite(moment(16))) return {};
    return TDateRange{moment(0), moment(16)};
}

class TArchiveDatesForm final : public TDialogFrame {
public:
    TArchiveDatesForm(QWidget* parent, TDateRange bounds, std::function<void(TDateRange)> chosen)
        : TDialogFrame(parent, Format(u"Просмотр архива (%s - %s)", DayText(bounds.From), DayText(bounds.To)), u"OK"_s),
          bounds(bounds) {
        AddSpan();
        AddLengths();
        AddHistory();
        edit->SetMoment(seTo, EndOfPast(bounds, PlantNow(), IsConnected()));
        ShowChoice();
        OnApply = [this, chosen = std::move(chosen)] { chosen(Confirm()); };
    }

private:
    static QString DayText(TDateTime day) { return FormatDateTime(u"d MMM yyyy", day, ScreenLocale); }
    TSpanEnd LeadingEnd() const { return fromLeads->isChecked() ? seFrom : seTo; }

    void AddSpan() {
        auto* toLeads = new QRadioButton(u"до"_s);
        edit = new TTimeSpanEdit(fromLeads, toLeads);
        toLeads->setChecked(true);
        connect(fromLeads, &QRadioButton::toggled, this, [this] { ShowChoice(); });
        edit->OnEdit = [this](TSpanEnd end) { Follow(end); };
        for (const TSpanEnd end : {seFrom, seTo}) {
            auto* jump = new QToolButton;
            jump->setIcon(NamedIcon(end == seFrom ? "to_start" : "to_end"));
            jump->setToolTip(end == seFrom ? u"В начало архива"_s : u"В конец архива"_s);
            connect(jump, &QToolButton::clicked, this, [this, end] {
                edit->SetMoment(end, end == seFrom ? bounds.From : bounds.To);
                Follow(end);
            });
            edit->AddButton(end, jump);
        }
        auto* box = new QGroupBox(u"Укажите диапазон дат"_s);
        (new QVBoxLayout(box))->addWidget(edit);
        Body->addWidget(box);
    }
    void AddLengths() {
        auto* box = new QGroupBox(u"Укажите интервал"_s);
        auto* grid = new QGridLayout(box);
        for (int i = 0; const auto& length : offeredLengths) {
            auto* button = new QRadioButton(QString::fromUtf16(length.Caption));
            button->setChecked(i == 0);
            lengths.addButton(button, length.Hours);
            grid->addWidget(button, i % 2, i / 2);
            ++i;
        }
        connect(&lengths, &QButtonGroup::idClicked, this, [this] { ShowChoice(); });
        Body->addWidget(box);
    }
    void AddHistory() {
        TOrvMRUManager stored;
        stored.Capacity = history.Capacity = 20;
        stored.Load(UserSettings(datesHistoryKey));
        auto* list = new QComboBox;
        for (auto entry = stored.Texts().rbegin(); entry != stored.Texts().rend(); ++entry)
            if (const auto span = SpanOfEntry(*entry)) {
                history.Add(*entry);
                constexpr QStringView pattern = u"hh:nn:ss  dd mmm yyyy";
                list->insertItem(0, Format(u"От  %s   до  %s   (%s)", FormatDateTime(pattern, span->From, ScreenLocale),
                                           FormatDateTime(pattern, span->To, ScreenLocale), SpanLengthText(*span)));
            }
        list->setCurrentIndex(-1);
        list->setMinimumWidth(420);
        connect(list, &QComboBox::activated, this, [this](int index) {
            lengths.button(anyLength)->setChecked(true);
            edit->SetSpan(*SpanOfEntry(history.Texts()[index]));
            ShowChoice();
        });
        Body->addWidget(new QLabel(u"История введенных интервалов просмотра"_s));
        Body->addWidget(list);
    }

    // With a fixed length the other end follows the one that was set.
    void Follow(TSpanEnd set) {
        if (lengths.checkedId() == anyLength) return;
        const TDateTime length = lengths.checkedId() / 24.0;
        edit->SetMoment(set == seFrom ? seTo : seFrom, edit->Moment(set) + (set == seFrom ? length : -length));
    }
    void ShowChoice() {
        Follow(LeadingEnd());
        for (const TSpanEnd end : {seFrom, seTo})
            edit->SetEndEnabled(end, end == LeadingEnd() || lengths.checkedId() == anyLength);
    }

    TDateRange Confirm() {
        TDateRange span = edit->Span();
        if (span.To < span.From) throw EError(u"Дата ДО меньше, чем дата ОТ"_s);
        if (span.To < bounds.From) throw EError(u"Дата ДО меньше, чем начало архива"_s);
        if (span.From > bounds.To) throw EError(u"Дата ОТ больше, чем конец архива"_s);
        span.From = std::max(span.From, bounds.From);
        span.To = std::max(std::min(span.To, bounds.To), span.From + oneSecond);
        history.Add(HistoryEntry(span));
        TSettings settings = UserSettings(datesHistoryKey);
        history.Save(settings);
        return {span.From, span.To + oneSecond};  // the last second belongs to it
    }

    const TDateRange bounds;
    QRadioButton* const fromLeads = new QRadioButton(u"от"_s);
    TTimeSpanEdit* edit = nullptr;
    QButtonGroup lengths;  // a button's number is its hours
    TOrvMRUManager history;
};

}  // namespace

QString SpanLengthText(TDateRange span) {
    const double seconds = std::clamp(std::round((span.To - span.From) / oneSecond), 0.0, 1e12);
    const auto days = qint64(seconds / 86400);
    return (days > 0 ? Format(u"%d суток  ", days) : QString()) +
           FormatDateTime(u"hh:nn:ss", std::fmod(seconds, 86400) * oneSecond);
}

QDialog* ChooseArchiveWindow(QWidget* parent, const QString& folder, TDateRange bounds,
                             std::function<void(TDateRange)> chosen) {
    if (bounds.From <= 0 || bounds.To <= 0) throw EArcError(Format(u"Архив %s не найден или пуст.", folder));
    auto* form = new TArchiveDatesForm(parent, bounds, std::move(chosen));
    form->setAttribute(Qt::WA_DeleteOnClose);
    form->open();
    return form;
}
