#include "engine/field_undo.h"

TFieldUndo::TFieldUndo(TFB& fb, int first, int last) : fb(fb) {
    if (fb.NodeRole() == nrClient) return;
    for (int n = first; n <= last; ++n)
        if (const TTarget field = fb.Field(n); field.Value && field.Storage != fdtFB)
            kept.emplace_back(n, TFieldValue::Read(field.Storage, field.Value));
}

TFieldUndo::~TFieldUndo() {
    if (std::uncaught_exceptions() == exceptions) return;
    // The fields are looked up again, because a command may have moved them.
    for (const auto& [n, value] : kept)
        if (const TTarget field = fb.Field(n); field.Value && field.Storage == value.Kind) value.Write(field.Value);
}
