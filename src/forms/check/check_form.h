// The window with the findings of a check. Called without the project's lock.
#pragma once

#include <QDialog>

#include "engine/project.h"

class TCheckForm final : public QDialog {
public:
    TCheckForm(QWidget* parent, const QString& caption, const QStringList& messages);
    void done(int result) override;
};

// Checks the block, or without one the whole project; true when nothing was found.
bool CheckAndShow(QWidget* parent, TProject& project, TFB* fb, bool showAlways);
