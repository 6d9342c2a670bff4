// The folders of a program. Every program takes "--settings DIR" and "--data DIR"; without them the settings
// stand where the desktop keeps them and the data (Lib, Kadrs, Sound, Plugins, Gen.Ini) beside the programs.
//
// Frames, projects and settings name files as the plant's old machines did, "Kadrs\Mill.DK" or "\\SRV\QMV\", in any
// letter case; ResolvePath finds what they mean here, StoredPath writes such a name.
#pragma once

#include <optional>

#include <QStringList>

void TakeFolderOptions(QStringList& arguments);  // removes both options; throws when one lacks its folder

QString SettingsFolder();
void SetSettingsFolder(const QString& folder);
QStringList DataFolders();  // the one given first, then the system's own
void SetDataFolder(const QString& folder);

// The file or folder as it is really spelled; what does not exist keeps the spelling given.
QString FindFile(const QString& path);

// A relative name counts from the folder given; without one, from the first data folder that has it.
QString ResolvePath(QStringView stored, const QString& folder = {});
QString StoredPath(const QString& path, const QString& folder);

bool NamesDriveOrShare(QStringView stored);

// Drives and shares stand for folders by the machine's settings: below "SOFTWARE\Velkor\Folders" a value "\\SRV\QMV" or
// "D:" names one. Nothing when no value fits the beginning of the path.
std::optional<QString> MappedPath(QStringView stored);
