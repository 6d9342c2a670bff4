// What Firebird needs beside Qt's driver. For a local file its engine runs inside the program, and nothing has to be
// started or set up.
#pragma once

#include <QStringView>

struct TSqlTarget;

constexpr QStringView FirebirdDriver = u"QIBASE";
constexpr QStringView FirebirdOwner = u"SYSDBA";  // the one name that the embedded engine lets do everything

// Gives the embedded engine a folder of the user's own for its locks: the usual one belongs to whoever came first. It
// also lets Firebird read Russian file names under any locale. It sets variables of the environment, so a program calls
// it before its first thread starts.
void PrepareFirebirdEnvironment();

// For workers.
void StartFirebirdClient();
bool IsFirebirdFileBusy(const QString& errorText);     // another process has it open
void MakeSystemDbIfMissing(const TSqlTarget& target);  // never makes a folder, never replaces a file
