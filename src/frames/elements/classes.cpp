#include "frames/elements/classes.h"

TClasses ElementClasses() {
    TClasses all;
    for (const TClasses& folder : {LibraryClasses(), IndicatorClasses(), PictureClasses(), EquipmentClasses(),
                                   OperatorClasses(), FieldClasses(), NavigationClasses(), CellClasses()})
        all.insert(all.end(), folder.begin(), folder.end());
    return all;
}
