// Buttons that open a detail frame of their own frame, alone or in a row on a panel.
#pragma once

#include "frames/elements/library/panel.h"
#include "frames/elements/library/speed_button.h"
#include "frames/kernel/names.h"

class TQvDrawFrameButton : public TSpeedButton {
public:
    static const TClassInfo Info;

    TDetailPath FramePath;

    QString DetailFrame() const override { return FramePath; }
    bool IsStored() const override;  // those of a panel stand in its property

protected:
    void Click() override;
};

class TQvDrawFrameButtons : public TPanel {
public:
    static const TClassInfo Info;

    qint32 ButtonsWidth = 20, ButtonsHeight = 20;

    void Loaded() override { ArrangeButtons(); }
    TMenuRows DesignRows() override;

private:
    TValue StoredButtons() const;
    void ReadButtons(const TValue& v);
    void ArrangeButtons();
};
