// The frame of a small dialog: a body, a button that applies it, and one that leaves everything as it was.
#pragma once

#include <functional>

#include <QDialog>

#include "base/ask.h"

class QComboBox;
class QDialogButtonBox;
class QVBoxLayout;

class TDialogFrame : public QDialog {
public:
    TDialogFrame(QWidget* parent, const QString& title, const QString& ok,
                 const QString& cancel = QStringLiteral("Отмена"));
    void AddButton(const QString& caption, std::function<void()> run);  // runs and closes

    QVBoxLayout* const Body;
    std::function<void()> OnApply;  // what it throws is shown, and the dialog stays open

private:
    QDialogButtonBox* const buttons;
};

QComboBox* NewTextBox(const QString& text, QStringList history);  // an edit line with a list of earlier entries
