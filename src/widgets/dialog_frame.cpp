#include "widgets/dialog_frame.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

#include "base/text.h"
#include "widgets/placement.h"

QComboBox* NewTextBox(const QString& text, QStringList history) {
    auto* box = new QComboBox;
    history.removeAll(QString());
    box->setEditable(true);
    box->setCompleter(nullptr);  // it would turn a typed "15" into an earlier "150"
    box->setInsertPolicy(QComboBox::NoInsert);
    box->setMinimumContentsLength(36);
    box->addItems(history);
    box->setEditText(text);
    return box;
}

TDialogFrame::TDialogFrame(QWidget* parent, const QString& title, const QString& ok, const QString& cancel)
    : QDialog(parent), Body(new QVBoxLayout), buttons(new QDialogButtonBox) {
    setWindowTitle(title);
    CenterOnScreen(*this);
    auto* all = new QVBoxLayout(this);
    all->setSizeConstraint(QLayout::SetFixedSize);
    all->setSpacing(14);
    all->addLayout(Body);
    all->addWidget(buttons);
    buttons->addButton(ok, QDialogButtonBox::AcceptRole)->setDefault(true);
    buttons->addButton(cancel, QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] {
        if (!OnApply || Guarded(OnApply)) accept();
    });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

void TDialogFrame::AddButton(const QString& caption, std::function<void()> run) {
    QPushButton* button = buttons->addButton(caption, QDialogButtonBox::ActionRole);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, [this, run = std::move(run)] {
        Guarded(run);
        reject();
    });
}
