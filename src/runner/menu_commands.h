// What the menu lines with a command code do. A code is one row in menu_commands.cpp, and its window a file of its own.
#pragma once

#include <vector>

class TProto_RunTime;

// A code without a row does nothing: the designer's menu editor offers some that the workstation does not serve.
void RunMenuCommand(int code, TProto_RunTime& strip);
std::vector<int> ServedMenuCodes();
