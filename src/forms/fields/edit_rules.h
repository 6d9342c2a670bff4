// Who may change which field, reference and trust mode, and in what words the others are refused. Whoever calls holds
// the project's lock.
#pragma once

#include "engine/fb.h"
#include "engine/value_names.h"

extern const QStringList AccessLevelNames;  // "оператор" … "проектировщик"

// ── Fields
QString FieldRefusal(const TFB& fb, int n);  // empty when the operator may set the field
QString LevelRefusal(const TFB& fb, int n);  // the same where a form asks for a higher level than the field does
bool MayOverrideRefusal(const TFB& fb);      // the simulator may, after a question, where the plant runs
bool CanEditField(const TFB* fb, int n);     // an editor may open

// ── References
bool HasTrustMode(const TRefInfo* info);
bool RefTrustAllowed(const TFB& fb, int n);
bool CanEditRefLink(const TFB& fb, int n);
bool CanEditRefTrust(const TFB& fb, int n);
bool CanEditRefAccess(const TFB& fb, int n);
std::vector<TNamedValue> FillTrustModeNames(const TRefInfo& info);
int TrustModeByName(const QString& name);  // of any kind of reference; -1: none is called so

// What a text typed for a reference of fb means; only an empty one means nothing. Throws when it names nothing, or a
// field of the wrong kind.
TFBAddr RefFromText(const TFB& fb, const QString& text, TRefKind kind = rkAny);
// Moves the other references to the front and tells each number, the highest first; the caller shortens the list.
void DeleteRefs(TFB& fb, std::vector<int> numbers, const std::function<void(int)>& deleted = {});
