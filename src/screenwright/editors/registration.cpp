#include "screenwright/editors/registration.h"

#include <utility>

void RegisterStandardEditors() {
    static bool isDone = false;
    if (std::exchange(isDone, true)) return;
    RegisterValueEditors();
    RegisterLookEditors();
    RegisterShortCutEditor();
    RegisterListEditors();
    RegisterBindingEditors();
    RegisterPictureEditors();
    RegisterImageListEditor();
    RegisterMetafileListEditor();
    RegisterGridInfoEditor();
    InstallStatePictureEditor();
}
