// The questions that keep the engineer from losing work.
#pragma once

#include "base/ask.h"

// Yes, No or Cancel. False when the closing must stop: he has cancelled it, or the save that he wanted has failed.
bool OfferToSave(TAskKind kind, const QString& question, const std::function<bool()>& save);
bool MayReplaceFile(const QString& file);
bool MayReplaceFileOfOthers(const QString& file);
bool MayReplaceIfProtected(const QString& file);  // asks only about a file that nobody may write
