// The forms of each family of blocks: a folder, and in it the list forms.cpp.
#pragma once

void RegisterCementForms();
void RegisterDriveForms();
void RegisterMonitorForms();
void RegisterPointForms();
void RegisterProgramForms();
void RegisterRegulationForms();
