// A project in plain words, for engineers, tests and the demo plant: docs/plant.md is the manual.
//
// Everything is set in the order in which it can be: definitions, references, then the fields as an editor sets them,
// so that values which hang together follow each other and no command runs. Ports, dispatchers and modules go first.
#pragma once

#include <functional>

#include <QStringList>

#include "engine/project.h"

// Names the file and the line.
class EPlantText : public EError {
    using EError::EError;
};

// The line on which each block is named, by its GlobalId, so that a fault that is found later can still be shown there.
using TBlockLines = QHash<int, int>;

class TFormerNumbers;

// Returns the name on the "project" line, or an empty one.
QString BuildPlant(TProject& project, const QStringList& lines, const QString& fileName, TBlockLines* places = nullptr,
                   const TFormerNumbers* former = nullptr);

// Loads an image, or builds plant text and loads what its image holds, so that both forms give the same project.
// Returns the name of the project: that on its "project" line, else that of its file.
QString LoadPlant(TProject& project, const QString& fileName, TBlockLines* places = nullptr);
QString LoadPlantText(TProject& project, const QStringList& lines, const QString& fileName,
                      TBlockLines* places = nullptr,
                      const TFormerNumbers* former = nullptr);  // returns as BuildPlant
// Loads it as a workstation would, then makes this node its server. simulate: the permission SimPrj. lowerLevel: real
// controllers stand behind the links; otherwise all are simulated here.
QString LoadPlantToServe(TProject& project, const QString& fileName, bool simulate, bool lowerLevel = false,
                         TBlockLines* places = nullptr);

bool TakesReference(TFB& fb, int n);  // gives it as many references if its type may have them

QStringList ReadLines(const QString& fileName);
QString WithoutComment(const QString& line);
QString Quoted(QString text);  // say "yes" becomes "say ""yes"""
QString Unquoted(QString text);

// Reads the written form of a field's value: a number, True, False, a quoted text, the name of a value, the path of a
// block.
TFieldValue FieldValueOf(const TFB& fb, int n, const QString& text);
inline void SetFieldFromText(TFB& fb, int n, const QString& text) {
    fb.SetFieldValue(n, FieldValueOf(fb, n, text));
}
// A number, True or False, or the name of a value, if nameOf knows it; throws when the storage kind cannot hold it.
qint64 WholeNumber(const QString& text, TStorage storage, const std::function<QString(qint32)>& nameOf = {});
