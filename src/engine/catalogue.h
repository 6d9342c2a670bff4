// The named catalogue: what engineers can put into a project, in the order in which lists show it. Plain data joined to
// the registry by the key, so it also names types that this program cannot make.
#pragma once

#include <span>

#include "engine/field_types.h"

// The shelf on which a chooser of types shows an entry.
enum TCatalogueGroup : qint8 {
    cgNone = -1,
    cgUnitTunings = 1,
    cgRunningTime = 5,
    cgCalculators = 8,
    cgShifts = 11,
    cgData = 13,
    cgDataLink = 14,
    cgDiagnostics = 19,
    cgMenus = 21,
    cgMiscellaneous = 22,
    cgTarvik = 101,
    cgOstrel = 102,
    cgDemo = 103,
    cgSlurryTransport = 105,
    cgMicroPC = 106,
    cgMasterSlave = 107,
    cgOld = 108,
    cgUnused = 109,
    cgLatest = 110,
};

// Where the number of a block's references comes from, and which of them people may point elsewhere.
enum TRefMode : quint8 {
    rmFixed,          // the type's; all
    rmFirstEditable,  // the project's; the first RefLimit
    rmLocked,         // the project's; none
};

struct TCatalogueEntry {
    TFBKey Key = {};
    QStringView Name;  // "P" and the type's name: PMotor
    QStringView Caption;
    QStringView UnitSpec = {};  // the modules that implement it: upper level / Micro PC / ICP DAS
    TCatalogueGroup CatalogueGroup = cgNone;
    bool ForLowerLevel = true;
    quint8 RefLimit = 0;
    TRefMode RefMode = rmFixed;
    QStringView PropsForm = {};  // the window layer knows the form by this name
};

void RegisterCatalogue(std::span<const TCatalogueEntry> entries);  // must outlive the program
const std::vector<const TCatalogueEntry*>& Catalogue();
void TruncateCatalogue(size_t count);  // keeps the first entries

const TCatalogueEntry* FindFBRegistrationByKey(TFBKey key);
const TCatalogueEntry* FindFBRegistrationByName(QStringView factory);  // without regard to case
const TCatalogueEntry* FindFBRegistration(const TFB& fb);              // its own version, else version 0
QString RegistrationCaption(const TCatalogueEntry* entry);
QString StripTypeName(QStringView factory);  // "PFBBtn" gives "Btn"
QString DefaultFBName(const TFB& fb);
TRefMode FBRegistrationRefMode(const TFB& fb);
inline bool RefCountFromProject(const TFB& fb) {
    return FBRegistrationRefMode(fb) != rmFixed;
}
QString FBPropsForm(const TFB& fb);
bool IsForLowerLevel(const TFB& fb);
QString FormatFBPlatforms(QStringView unitSpec);
