#include "runner/settings_dialog.h"

#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QPointer>
#include <QPushButton>
#include <QTabWidget>

#include "base/ask.h"
#include "exchange/plant_settings.h"
#include "widgets/placement.h"

namespace {

// The default project among those that the settings name. It is shown; choosing another is the project chooser's work.
class TMainTuning final : public QWidget, public ITuningPage {
public:
    TMainTuning() {
        auto* form = new QFormLayout(this);
        form->addRow(u"Исполняемый проект"_s, &projects);
    }
    void LoadSettings() override {
        QStringList names;
        int index;
        FindDefaultProject(names, index);
        projects.clear();
        projects.addItems(names);
        projects.setCurrentIndex(index);
    }

private:
    QComboBox projects;
};

class TLookSettings final : public QDialog {
public:
    explicit TLookSettings(QWidget* parent) : QDialog(parent) {
        setAttribute(Qt::WA_DeleteOnClose);
        setWindowTitle(u"Настройки программы"_s);
        auto* pages = new QTabWidget;
        pages->addTab(new TMainTuning, u"Основные"_s);
        auto* buttons = new QDialogButtonBox;
        buttons->addButton(u"Отмена"_s, QDialogButtonBox::RejectRole);
        buttons->addButton(u"Закрыть"_s, QDialogButtonBox::AcceptRole);
        QPushButton* apply = buttons->addButton(u"Применить"_s, QDialogButtonBox::ApplyRole);
        connect(apply, &QPushButton::clicked, this, &TLookSettings::Commit);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::close);
        connect(buttons, &QDialogButtonBox::accepted, this, [this] {
            if (Commit()) close();
        });
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(pages);
        layout->addWidget(buttons);
        resize(420, 240);
        CenterOnScreen(*this);
    }
    void LoadSettings() {
        for (ITuningPage* page : Pages()) page->LoadSettings();
    }

private:
    std::vector<ITuningPage*> Pages() const {
        std::vector<ITuningPage*> pages;
        for (QWidget* child : findChildren<QWidget*>())
            if (auto* page = dynamic_cast<ITuningPage*>(child)) pages.push_back(page);
        return pages;
    }
    bool Commit() {
        return Guarded([this] {
            for (ITuningPage* page : Pages()) {
                page->SaveSettings();
                page->ApplySettings();
            }
        });
    }
};

}  // namespace

void ShowSettingsDialog(QWidget* parent) {
    static QPointer<TLookSettings> dialog;
    if (!dialog) dialog = new TLookSettings(parent);
    dialog->LoadSettings();
    dialog->show();
    dialog->raise();
    dialog->activateWindow();
}
