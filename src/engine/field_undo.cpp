#include "engine/field_undo.h"

TFieldUndo::TFieldUndo(TFB& fb, int first, int last) : fb(fb) {
    if (fb.NodeRole() == nrClient) return;
    for (int n = first; n <= last; ++n) {
        const TTarget field = fb.Field(n);
        if (!field.Value || field.Storage < fdtBool || field.Storage > fdtFloat) continue;
        kept.push_back({n, field.Storage, 0});
        CopyFieldValue(field.Value, &kept.back().Bytes, field.Storage);
    }
}

TFieldUndo::~TFieldUndo() {
    if (std::uncaught_exceptions() == exceptions) return;
    // The fields are looked up again, because a command may have moved them.
    for (const TKept& k : kept)
        if (const TTarget field = fb.Field(k.Field); field.Value && field.Storage == k.Storage)
            CopyFieldValue(&k.Bytes, field.Value, k.Storage);
}
