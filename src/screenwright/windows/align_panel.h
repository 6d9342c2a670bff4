// Eight buttons that line up what the engineer has selected with Ctrl.
#pragma once

#include <QWidget>

#include "screenwright/document/edits.h"

class TForm_AlignPanel : public QWidget {
public:
    explicit TForm_AlignPanel(const std::function<void(TAlignOperation)>& align);
};
