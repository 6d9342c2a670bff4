#include "reports/dates/calendar_dialog.h"

#include <algorithm>

#include <QBoxLayout>
#include <QCalendarWidget>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QSpinBox>

#include "base/format.h"
#include "base/text.h"
#include "widgets/placement.h"
#include "widgets/time_edit.h"

namespace {

constexpr int firstCalendarYear = 1800, lastCalendarYear = 2070;

}  // namespace

TCalendarFrm::TCalendarFrm(QWidget* parent, bool withTime, TDateTime value)
    : QDialog(parent),
      MonthBox(new QComboBox),
      YearEdit(new QSpinBox),
      TimeEdit(new TOrvTimeEdit),
      Calendar(new QCalendarWidget),
      TimeTxt(new QLabel),
      withTime(withTime) {
    setWindowTitle(u"Календарь"_s);
    MonthBox->addItems(
        u"Январь Февраль Март Апрель Май Июнь Июль Август Сентябрь Октябрь Ноябрь Декабрь"_s.split(u' '));
    YearEdit->setRange(firstCalendarYear, lastCalendarYear);
    Calendar->setLocale(QLocale::Russian);
    Calendar->setFirstDayOfWeek(Qt::Monday);
    Calendar->setNavigationBarVisible(false);
    Calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    Calendar->setDateRange({firstCalendarYear, 1, 1}, {lastCalendarYear, 12, 31});
    Arrange();

    const TCivilTime start = SplitDateTime(value == 0 ? Now() : value);
    Calendar->setSelectedDate({start.Year, start.Month, start.Day});
    TimeEdit->setTime({start.Hour, start.Minute, start.Second});
    TimeEdit->setVisible(withTime);
    ShowChoice();

    connect(MonthBox, &QComboBox::currentIndexChanged, this, &TCalendarFrm::TakeMonthAndYear);
    connect(YearEdit, &QSpinBox::valueChanged, this, &TCalendarFrm::TakeMonthAndYear);
    connect(TimeEdit, &QTimeEdit::timeChanged, this, &TCalendarFrm::ShowChoice);
    connect(Calendar, &QCalendarWidget::selectionChanged, this, &TCalendarFrm::ShowChoice);
    connect(Calendar, &QCalendarWidget::activated, this, &QDialog::accept);
    // The wheel turns the page and not the choice; the chosen day must stay in sight.
    connect(Calendar, &QCalendarWidget::currentPageChanged, this, [this](int year, int month) {
        const QDate chosen = Calendar->selectedDate();
        Calendar->setSelectedDate(chosen.addMonths((year - chosen.year()) * 12 + month - chosen.month()));
    });
}

void TCalendarFrm::Arrange() {
    auto* top = new QHBoxLayout;
    for (QWidget* field : std::initializer_list<QWidget*>{MonthBox, YearEdit, TimeEdit}) top->addWidget(field);
    auto* buttons = new QDialogButtonBox;
    buttons->addButton(u"&Выбрать"_s, QDialogButtonBox::AcceptRole)->setDefault(true);
    buttons->addButton(u"&Отмена"_s, QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* all = new QVBoxLayout(this);
    all->setSizeConstraint(QLayout::SetFixedSize);
    all->addLayout(top);
    all->addWidget(Calendar);
    all->addWidget(TimeTxt, 0, Qt::AlignHCenter);
    all->addWidget(buttons);
    CenterOnScreen(*this);
}

void TCalendarFrm::TakeMonthAndYear() {
    const QDate first(YearEdit->value(), MonthBox->currentIndex() + 1, 1);
    Calendar->setSelectedDate(first.addDays(std::min(Calendar->selectedDate().day(), first.daysInMonth()) - 1));
}

void TCalendarFrm::ShowChoice() {
    const QDate date = Calendar->selectedDate();
    const QSignalBlocker quietMonth(MonthBox), quietYear(YearEdit);
    MonthBox->setCurrentIndex(date.month() - 1);
    if (YearEdit->value() != date.year()) YearEdit->setValue(date.year());
    const QString day = Format(u"%d %s %d", date.day(), MonthBox->currentText(), date.year());
    TimeTxt->setText(withTime ? day + u' ' + TimeEdit->text() : day);
}

TDateTime TCalendarFrm::Value() const {
    const QDate date = Calendar->selectedDate();
    const QTime time = withTime ? TimeEdit->time() : QTime(0, 0);
    return JoinDateTime({date.year(), date.month(), date.day(), time.hour(), time.minute(), time.second()});
}

TDateTime ChooseDate(bool withTime, TDateTime value, QWidget* parent) {
    TCalendarFrm dialog(parent, withTime, value);
    return dialog.exec() == QDialog::Accepted ? dialog.Value() : value;
}
