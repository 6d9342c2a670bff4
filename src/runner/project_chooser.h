#pragma once

class QWidget;

// Lets the operator choose another project for this run; the settings keep their default. True when one was chosen.
bool ChooseProject(QWidget* parent);
