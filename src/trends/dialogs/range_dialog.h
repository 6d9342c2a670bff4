// The limits of a chart's channels, for the operator to change.
#pragma once

#include "trends/channel.h"
#include "widgets/dialog_frame.h"

class TSetRangeForm final : public TDialogFrame {
public:
    // apply gets the limits of every channel as they were typed; when one is no number, the dialog stays open.
    TSetRangeForm(QWidget* parent, const std::vector<TGraphDataList>& channels,
                  std::function<void(const std::vector<TValueSpan>&)> apply);
};
