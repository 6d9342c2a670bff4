// The order in which Tab leads the operator through the windowed elements of a frame.
#pragma once

class QWidget;
class TComponent;

void ShowTabOrderDialog(QWidget* parent, TComponent& root);  // every move takes effect at once
