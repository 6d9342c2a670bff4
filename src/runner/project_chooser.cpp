#include "runner/project_chooser.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

#include "exchange/plant_settings.h"
#include "widgets/placement.h"

bool ChooseProject(QWidget* parent) {
    QStringList names;
    int index;
    FindDefaultProject(names, index);
    const TSettings projects = MachineSettings(ProjectsKey);

    QDialog dialog(parent);
    dialog.setWindowTitle(u"Выбор проекта"_s);
    QListWidget list;
    for (const QString& name : names) {
        QString line = name;
        if (SameText(name, PlantSettings.Project)) line += u"( ТЕКУЩИЙ )"_s;
        if (projects.Sub(name).GetBool(u"DefaultPrj", false)) line += u"( ПО УМОЛЧАНИЮ )"_s;
        list.addItem(line);
    }
    QDialogButtonBox buttons;
    buttons.addButton(u"OK"_s, QDialogButtonBox::AcceptRole);
    buttons.addButton(u"Отменить"_s, QDialogButtonBox::RejectRole);
    QVBoxLayout layout(&dialog);
    layout.addWidget(&list);
    layout.addWidget(&buttons);
    QObject::connect(&buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(&buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    QObject::connect(&list, &QListWidget::itemDoubleClicked, &dialog, &QDialog::accept);
    dialog.resize(360, 280);
    CenterOnScreen(dialog);

    // Not the current row: the first becomes that, unseen, as soon as the list gets the keyboard.
    if (dialog.exec() != QDialog::Accepted || list.selectedItems().isEmpty()) return false;
    ChooseProjectForThisRun(names[list.row(list.selectedItems().first())]);
    return true;
}
