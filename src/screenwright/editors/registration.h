// Which editor serves which type of property. Each family of editors enters its own.
#pragma once

void RegisterStandardEditors();  // all of the following; a second call does nothing

void RegisterValueEditors();
void RegisterLookEditors();
void RegisterShortCutEditor();
void RegisterListEditors();
void RegisterBindingEditors();
void RegisterPictureEditors();
void RegisterImageListEditor();
void RegisterMetafileListEditor();
void RegisterGridInfoEditor();
void InstallStatePictureEditor();
