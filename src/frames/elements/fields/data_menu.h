// A right-click menu whose lines come from the plant. A control offers it by naming it as its PopupMenu.
#pragma once

#include <optional>

#include "frames/kernel/element.h"

class TCommonDataMenu : public TBound<TPopupMenu> {
public:
    static const TClassInfo Info;
    static constexpr quint16 WholeKinds = 1 << fdtByte | 1 << fdtWord | 1 << fdtInt | 1 << fdtLong;

    TFieldIdentity MenuItems{"ItemsField", 1 << fdtStr};   // the captions, with ";" between them
    TFieldIdentity CommandIdent{"Command", 1 << fdtByte};  // gets the number of the chosen line, from 0
    TFieldIdentity EnabledMask{"EnabledMask", WholeKinds}, CheckedMask{"CheckedMask", WholeKinds};

    void ForgetValues() override;
    TMenuRows MenuRows() override;
    void CheckDesign(QStringList& problems) override;

protected:
    std::vector<TLink> Links() override;

private:
    QString captions;
    std::optional<quint32> enabled;  // none: all lines are
    quint32 checked = 0;
};
