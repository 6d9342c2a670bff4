// Asks for a folder, and begins the next time where the last choice was.
#pragma once

#include <QFileDialog>

#include "base/folders.h"

struct TDirDialog {
    QString Directory = DataFolders().value(0);

    bool Execute(QWidget* parent) {
        const QString chosen =
            QFileDialog::getExistingDirectory(parent, QStringLiteral("Выберите необходимую папку"), Directory);
        if (!chosen.isEmpty()) Directory = chosen;
        return !chosen.isEmpty();
    }
};
