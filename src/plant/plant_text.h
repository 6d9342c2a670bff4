// A project in plain words, for engineers, tests and the demo plant:
//
//     project Demo                         # the name that workstations look for
//     controller K1
//       aggregate Mill                     # ": TYPE" names another aggregate type
//         Level : PIAPoint                 # factory name or kind/type; "upper" or "lower" after it: only on that level
//           .XBL = 10                      # a field
//           @unarchived XI                 # the changes of this field stay out of the archive
//           @transferred fHist             # this field gets a tag, so that frames can follow it
//         M1 : PMotor (7) "Главный привод" # its number; the comment, shown instead of the name
//           >S1 = Mill.Relay.XI            # a reference by name or number
//           >RS = !True                    # its trust mode: !None, !False, !True; a target may stand before it
//         Calc : PFBDataCalc
//           @field Sum Float               # what only this type understands (TFB::Define)
//           @program                       # lines indented deeper belong to it, as they stand
//             Sum := A + B;
//         Out : PFBIOFltOut                # a module; other blocks name its channels: Mill.Out.AO1
//           >Disp = Mill.Bus
//           @model 7024                    # gives it the model's channels, unless .Channels says otherwise
//           .Prop1 = "4-20 ma"             # a value as people read it
//
// Frames, trend sets and archives store the numbers of blocks. A block without a number in brackets gets the next one
// above all that are written, which changes when a block is inserted: so a plant in use numbers every controller,
// aggregate and block ("plant show" prints the numbers), and never gives the number of a removed block to another.
//
// A member that its aggregate makes by itself is named like any other, with its type, to set something on it.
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

// Returns the name on the "project" line, or an empty one.
QString BuildPlant(TProject& project, const QStringList& lines, const QString& fileName);

// Loads an image, or builds plant text and loads what its image holds, so that both forms give the same project.
// Returns the name of the project: that on its "project" line, else that of its file.
QString LoadPlant(TProject& project, const QString& fileName);
QString LoadPlantText(TProject& project, const QStringList& lines, const QString& fileName);  // returns as BuildPlant
// Loads it as a workstation would, then makes this node its server. simulate: the permission SimPrj. lowerLevel: real
// controllers stand behind the links; otherwise all are simulated here.
QString LoadPlantToServe(TProject& project, const QString& fileName, bool simulate, bool lowerLevel = false);

QStringList ReadLines(const QString& fileName);
QString WithoutComment(const QString& line);
QString Quoted(QString text);  // say "yes" becomes "say ""yes"""
QString Unquoted(QString text);

// Sets a field from its written form: a number, True, False, a quoted text, the name of a value, the path of a block.
void SetFieldFromText(TFB& fb, int n, const QString& text);
// A number, True or False, or the name of a value, if nameOf knows it; throws when the storage kind cannot hold it.
qint64 WholeNumber(const QString& text, TStorage storage, const std::function<QString(qint32)>& nameOf = {});
