// The chooser among the pictures that a menu line can carry.
#pragma once

class QWidget;

bool PickImageIndex(QWidget* parent, int& index);  // -1 for none; false, and the index as it was, when he cancels
