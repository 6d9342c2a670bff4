#include "frames/elements/indicators/clock_label.h"

#include "base/datetime.h"
#include "base/pattern.h"

void TQvDateTimeLabel::Loaded() {
    if (IsDesigning()) {
        Caption = Name;  // a clock that stands still
        return;
    }
    timer = std::make_unique<QTimer>();
    timer->setSingleShot(true);
    timer->setTimerType(Qt::PreciseTimer);
    timer->callOnTimeout([this] { Tick(); });
    Tick();
}

void TQvDateTimeLabel::Tick() {
    const TDateTime now = Now();
    SetCaption(FormatDateTime(u"dd.mm.yyyy hh:nn:ss", now));
    timer->start(1000 - SplitDateTime(now).Msec);  // with the second, so that none is left out
}

const TClassInfo TQvDateTimeLabel::Info =
    Published<TQvDateTimeLabel>("TQvDateTimeLabel", TLabel::Info,
                                {Hide("Alignment"), Hide("AutoSize"), Hide("Caption"), Hide("Layout"),
                                 Hide("ShowAccelChar"), Hide("Transparent"), Hide("WordWrap")});
