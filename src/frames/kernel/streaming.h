// Between a value tree and living components. Reading makes every component first and sets the properties then, so that
// one may refer to another that stands further down in the file.
#pragma once

#include "frames/kernel/component.h"

struct TReading {
    bool IsDesigning = false;
    // The designer collects problems, shows them and goes on, and keeps what it could not take for the next save:
    // objects of unknown classes (unknown_elem.h), refused values and references that lead nowhere. Without this, a bad
    // property is logged and keeps its default, and an unknown class refuses the whole frame.
    std::function<void(const QString&)> Problem = {};
};

class EUnknownClass : public EError {
    using EError::EError;
};

// Fills a fresh root; its class need not be the one that the file names.
void ReadTree(TComponent& root, const TNode& tree, const TReading& how = {});
// Makes a component and what is below it under a parent in a living frame (paste, clone). When it returns, the
// component is loaded and, as far as its parent is, designing, shown and bound.
TComponent& ReadInto(TComponent& parent, const TNode& tree, const TReading& how = {});

TNode StoreTree(const TComponent& root);
TNode StoreFile(const TComponent& root);   // names of function blocks carry their numbers (names.h)
TNode StoreGiven(const TComponent& root);  // names as the engineer gave them: the same whatever the plant does

enum TNameForm : quint8 { sfPresent, sfNumbered, sfGiven };
TNameForm StoredNameForm();  // which of these three is at work
