// The tool window of the project: its name, the frame that opens by itself, and the list from which frames are opened.
#pragma once

#include <QWidget>

#include "screenwright/workspace.h"

class QComboBox;
class QLineEdit;
class QListWidget;

class TForm_PrjManager : public QWidget, private TDesignObserver {
public:
    explicit TForm_PrjManager(TWorkspace& workspace);

    void ShowProject();  // as the workspace has it now

private:
    void RootChanged(TFrame* root) override;
    bool eventFilter(QObject* watched, QEvent* e) override;
    QWidget* MakeToolBar();
    QString SelectedFrame() const;  // empty when there is none
    void OpenSelected(Qt::KeyboardModifiers keys);
    void ViewSelected();
    void AddFiles();

    TWorkspace& workspace;
    QLineEdit* const nameEdit;
    QComboBox* const autoForm;
    QListWidget* const frames;
};
