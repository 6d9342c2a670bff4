// A new build of a plant replaces the file in which a server may have saved what people have changed at workstations:
// tunings, references, programs. The text does not know them, so whoever builds is told what it takes away.
#pragma once

#include <QStringList>

class TProject;

// The image as "plant build" left it lies beside the one that the server saves to, so that the two can be compared.
QString BuiltImageName(const QString& imageName);
// What somebody has saved since the build, and the next build does not have: a line each.
QStringList LostEdits(TProject& built, TProject& saved, TProject& next);
// Sets of trends go by numbers, and so do frames for a block whose name is gone. The text may have given a number to
// another machine: a line each, first those that frames would show.
QStringList TakenNumbers(TProject& before, TProject& next);
// Tells both of the image that the next one is about to replace, and keeps that file.
void TellLostEdits(const QString& imageName, const QByteArray& next);
