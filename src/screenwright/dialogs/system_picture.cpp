#include "screenwright/dialogs/system_picture.h"

#include <QBoxLayout>
#include <QListWidget>
#include <QPushButton>

#include "base/text.h"
#include "widgets/dialog_frame.h"
#include "widgets/system_pictures.h"

bool PickImageIndex(QWidget* parent, int& index) {
    TDialogFrame dialog(parent, u"Выбор рисунка"_s, u"OK"_s);
    auto* list = new QListWidget;
    list->setViewMode(QListView::IconMode);
    list->setMovement(QListView::Static);
    list->setIconSize({32, 32});
    list->setGridSize({56, 60});
    list->setMinimumSize(370, 260);
    for (int i = 0; i < SystemPictureCount(SystemMain); ++i)
        new QListWidgetItem(SystemPicture(SystemMain, i), QString::number(i), list);
    list->setCurrentRow(index);

    auto* none = new QPushButton(u"Не выбирать"_s);
    none->setAutoDefault(false);
    QObject::connect(none, &QPushButton::clicked, list, &QListWidget::clearSelection);
    QObject::connect(list, &QListWidget::itemDoubleClicked, &dialog, &QDialog::accept);
    dialog.Body->addWidget(list);
    dialog.Body->addWidget(none, 0, Qt::AlignLeft);
    list->setFocus();
    if (dialog.exec() != QDialog::Accepted) return false;
    index = list->row(list->selectedItems().value(0));
    return true;
}
