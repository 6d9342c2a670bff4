#include "forms/cement/slurry_form.h"

void TSlurryProps::Build() {
    AddCommandPage();
    Page(pgTunings).ShownIf = [this] { return Level() >= smTuning; };
    for (const TPropsPageId id : {pgControl, pgRefs})
        Page(id).ShownIf = [this, usually = Page(id).ShownIf] { return Level() >= smAdmin && usually(); };
}

void TSlurryProps::CommitPages(bool checking) {
    try {
        TFbProps::CommitPages(checking);
    } catch (const EBadInput& e) {
        throw EBadInput(refusal + u"\n\n"_s + e.Message, e.Control);
    }
}
