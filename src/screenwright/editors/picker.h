// The window in which the engineer picks the block, the field or the tag for a binding. It holds names and no pointer
// into the project, follows the connection, and makes the children of a node when that is first opened.
#pragma once

#include "frames/kernel/names.h"

// Nothing when he has picked nothing; without a project no window opens.
std::optional<QString> PickFbName(const TFbIdentity& binding);
std::optional<QString> PickFieldName(const TFieldIdentity& binding);
std::optional<QString> PickDataPath(TStorage kind);

// All that the binding allows, in the order of the project. Fields that the workstations don't get are among them.
QStringList ListFbNames(const TFbIdentity& binding);
QStringList ListFieldNames(const TFieldIdentity& binding);
