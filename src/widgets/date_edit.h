// A date, or a moment, to be typed or picked from a calendar; today unless told otherwise. It counts in the plant's own
// calendar, without clock changes.
#pragma once

#include <QDateTimeEdit>

#include "base/datetime.h"

class TOrvDateEdit : public QDateTimeEdit {
    Q_OBJECT
public:
    explicit TOrvDateEdit(QWidget* parent = nullptr, bool withTime = false);
    TDateTime Moment() const;  // whole seconds
    void SetMoment(TDateTime t);
};
