#include "widgets/date_edit.h"

#include <cmath>

#include "base/text.h"

TOrvDateEdit::TOrvDateEdit(QWidget* parent, bool withTime) : QDateTimeEdit(parent) {
    setTimeSpec(Qt::UTC);
    setCalendarPopup(true);
    setDisplayFormat(withTime ? u"dd.MM.yyyy HH:mm:ss"_s : u"dd.MM.yyyy"_s);
    SetMoment(std::floor(Now()));
}

TDateTime TOrvDateEdit::Moment() const {
    const QDate d = date();
    const QTime t = time();
    return JoinDateTime({d.year(), d.month(), d.day(), t.hour(), t.minute(), t.second(), 0});
}

void TOrvDateEdit::SetMoment(TDateTime t) {
    const TCivilTime c = SplitDateTime(t);
    setDateTime({QDate(c.Year, c.Month, c.Day), QTime(c.Hour, c.Minute, c.Second), Qt::UTC});
}
