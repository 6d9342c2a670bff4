// What programs may call: the list of procedures, and the description of one. Called without the project's lock.
#pragma once

#include "engine/project.h"
#include "st/procedures.h"

class QWidget;

void ShowSTHelp(QWidget* parent, TProject& project);
void ShowSTProcDesc(QWidget* parent, const TStRow& proc);
QString STProcDeclaration(const TStRow& proc);  // "Function F(In X: Float): Float;"
