// Where a program finds its things. Every program takes "--settings DIR" and "--data DIR"; without them the settings
// stand where the desktop keeps them and the data (pictures, frames, sounds, plug-ins) beside the programs.
#pragma once

#include <QStringList>

void TakeFolderOptions(QStringList& arguments);  // takes both out of the arguments; one without its folder throws

QString SettingsFolder();
void SetSettingsFolder(const QString& folder);
QStringList DataFolders();  // the one given first, then the system's own
void SetDataFolder(const QString& folder);
