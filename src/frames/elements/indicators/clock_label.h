// The date and the time of day.
#pragma once

#include <memory>

#include <QTimer>

#include "frames/elements/library/label.h"

class TQvDateTimeLabel : public TLabel {
public:
    static const TClassInfo Info;
    TQvDateTimeLabel() { AutoSize = false, Width = 200; }

    void Loaded() override;

private:
    void Tick();

    std::unique_ptr<QTimer> timer;
};
