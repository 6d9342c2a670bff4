#include "forms/fields/trust_modes.h"

#include <QAbstractItemView>

#include "base/ask.h"
#include "forms/fields/edit_rules.h"

TTrustRefFrame::TTrustRefFrame(TPlantAccess& access, TFB& fb, int ref) : access(access), fb(fb), ref(ref) {
    setToolTip(u"Признак доверия"_s);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(9);
    connect(this, &QComboBox::activated, this, [this] {
        Guarded([this] {
            const auto locked = this->access.Lock();
            if (CanEditRefTrust(this->fb, this->ref)) this->fb.SetRefTrustMode(this->ref, currentData().toInt());
        });
    });
}

// What a reference is may depend on the block's tunings, so all is asked anew.
void TTrustRefFrame::Refresh() {
    const auto locked = access.Lock();
    const bool exists = HasTrustMode(fb.RefInfo(ref)) && access.Role() != nrClient;  // nobody tells a workstation
    setVisible(exists);
    if (!exists || view()->isVisible()) return;
    if (const auto modes = FillTrustModeNames(*fb.RefInfo(ref)); int(modes.size()) != count()) {
        clear();
        for (const auto& [name, mode] : modes) addItem(name, int(mode));
    }
    setEnabled(CanEditRefTrust(fb, ref));
    const int index = findData(fb.RefTrustMode(ref));
    // A mode that is not offered is put right, but not by filling a page that nobody has opened.
    if (index < 0 && access.RunsPlant() && isVisible()) fb.SetRefTrustMode(ref, tmFalse);
    setCurrentIndex(index < 0 ? findData(int(tmFalse)) : index);
}
