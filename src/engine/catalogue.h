// The named catalogue: what engineers can put into a project, in the order in which lists show it. Plain data joined to
// the registry by the key, so it also names types that this program cannot make.
#pragma once

#include <span>

#include "engine/field_types.h"

struct TCatalogueEntry {
    TFBKey Key;
    QStringView Name;  // "P" and the type's name: PMotor
    QStringView Caption;
    QStringView UnitSpec;  // the modules that implement it: upper level / Micro PC / ICP DAS
    int CatalogueGroup = -1;
    bool ForLowerLevel = true;
    quint8 RefLimit = 0;
    quint8 RefMode = 0;          // 0 references fixed by the type; 1, 2 their number is the project's
    QStringView PropsForm = {};  // the window layer knows the form by this name
};

void RegisterCatalogue(std::span<const TCatalogueEntry> entries);  // must outlive the program
const std::vector<const TCatalogueEntry*>& Catalogue();

const TCatalogueEntry* FindFBRegistrationByKey(TFBKey key);
const TCatalogueEntry* FindFBRegistrationByName(QStringView factory);  // without regard to case
const TCatalogueEntry* FindFBRegistration(const TFB& fb);              // its own version, else version 0
QString RegistrationCaption(const TCatalogueEntry* entry);
QString StripTypeName(QStringView factory);  // "PFBBtn" gives "Btn"
QString DefaultFBName(const TFB& fb);
int FBRegistrationRefMode(const TFB& fb);
inline bool RefCountFromProject(const TFB& fb) {
    return FBRegistrationRefMode(fb) != 0;
}
QString FBPropsForm(const TFB& fb);
bool IsForLowerLevel(const TFB& fb);
QString FormatFBPlatforms(QStringView unitSpec);
