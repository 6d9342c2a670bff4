// Asks for a folder, and begins the next time where the last choice was.
#pragma once

#include <QCoreApplication>
#include <QFileDialog>

struct TDirDialog {
    QString Directory = QCoreApplication::applicationDirPath();

    bool Execute(QWidget* parent) {
        const QString chosen =
            QFileDialog::getExistingDirectory(parent, QStringLiteral("Выберите необходимую папку"), Directory);
        if (!chosen.isEmpty()) Directory = chosen;
        return !chosen.isEmpty();
    }
};
