// A plant at any role with forms on it, and the hands of whoever sits in front of them.
#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QTemporaryDir>

#include "base/ask.h"
#include "base/folders.h"
#include "base/scoped.h"
#include "blocks/register.h"
#include "forms/check/check_form.h"
#include "forms/detail.h"
#include "grid/view/tab_list_grid.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"
#include "support/served_plant.h"

// Closes the windows in which a check shows its findings.
struct TFindingsCloser {
    TFindingsCloser() {
        QObject::connect(&timer, &QTimer::timeout, [this] {
            if (auto* window = dynamic_cast<TCheckForm*>(QApplication::activeModalWidget())) ++Count, window->reject();
        });
        timer.start(1);
    }
    int Count = 0;
    QTimer timer;
};

class TFormStand {
public:
    // At nrClient a "plant serve" of its own has the plant. An image is known by the name that it is given.
    TFormStand(TNodeRole role, const QByteArray& plant, const QString& fileName = u"Motor.plant"_s,
               const QStringList& serverOptions = {}) {
        RegisterBlocks();
        SetSettingsFolder(folder.path());
        if (role == nrClient) {
            Connect(plant, fileName, serverOptions);
        } else {
            QFile file(folder.filePath(fileName));
            EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(plant) > 0 && file.flush());
            Access = std::make_shared<TPlantAccess>(std::make_shared<TProject>());
            BindThreadToProject(&Project());
            LoadPlantToServe(Project(), file.fileName(), true);
            Project().NodeRole = role;
            Cycle.emplace(Project());
        }
        SetLevel(smTuning);
    }
    ~TFormStand() {
        Form.reset();
        BindThreadToProject(nullptr);
    }

    TProject& Project() const { return Access->Project(); }
    template <class T = TFB>
    T& Block(const QString& path) const {
        const auto locked = Access->Lock();
        TFB* fb = Project().FindFBByPath(path);
        Assert(fb, path);
        return dynamic_cast<T&>(*fb);
    }
    QString Text(const QString& block, const QString& field) const {  // of the live block
        const auto locked = Access->Lock();
        return Block(block).FieldValueText(Block(block).FieldNumberByName(field));
    }
    void SetLevel(int level) {
        if (!Cache) return void(Project().SecurityLevel = quint8(level));
        Cache->WriteData(stSecureMode, TFieldValue::Of(fdtByte, level));
        Cache->Send();
        EXPECT_TRUE(Until([&] { return Access->Level() == level; }));
    }

    // ── The form
    TFbProps& Open(TFB& fb) {
        Form.reset();
        Form = CreateDetailForm(Access, fb);
        Form->show();
        return *Form;
    }
    TFbProps& Open(const QString& path) { return Open(Block(path)); }
    QTabWidget& Tabs() const { return *Form->findChild<QTabWidget*>(QString(), Qt::FindDirectChildrenOnly); }
    QString Pages() const {  // "Настройки [Состояние] Ссылки"
        QStringList titles;
        for (int i = 0; i < Tabs().count(); ++i)
            if (Tabs().isTabVisible(i))
                titles << (i == Tabs().currentIndex() ? u'[' + Tabs().tabText(i) + u']' : Tabs().tabText(i));
        return titles.join(u' ');
    }
    QWidget& GoTo(const QString& title) {
        for (int i = 0; i < Tabs().count(); ++i)
            if (Tabs().isTabVisible(i) && Tabs().tabText(i) == title) Tabs().setCurrentIndex(i);
        return *Tabs().currentWidget();
    }
    template <class T>
    T& Control(const QString& field) const {  // rows are named after their fields
        T* control = Form->findChild<T*>(field);
        Assert(control, field);
        return *control;
    }
    void Type(const QString& field, const QString& text) {
        QLineEdit& line = Control<QLineEdit>(field);
        line.selectAll();
        for (const QChar c : text) {
            QKeyEvent key(QEvent::KeyPress, 0, Qt::NoModifier, c);
            QApplication::sendEvent(&line, &key);
        }
    }
    void Choose(QComboBox& box, int index) {
        box.setCurrentIndex(index);
        emit box.activated(index);
    }
    // What is typed into the cell of the row whose first cell reads so.
    void TypeCell(const QString& page, const QString& row, QStringView ident, const QString& text) {
        TTabListGrid& grid = *GoTo(page).findChild<TTabListGrid*>();
        for (const int item : grid.Items.VisibleItems())
            if (grid.Items.Column(0).GetDisplayText(item, {}) == row) {
                EXPECT_TRUE(grid.FindColumn(ident)->CanEdit(item)) << row.toStdString();
                Guarded([&] { grid.FindColumn(ident)->SetEditText(item, text, {}); });
                return;
            }
        ADD_FAILURE() << "no row " << row.toStdString();
    }
    void Apply(bool save = false) {  // and waits for the server
        save ? Form->SaveClick() : Form->ApplyClick();
        EXPECT_TRUE(Until([this] { return !Form->IsWaiting(); }));
    }
    QString TakeTold() { return std::exchange(Told, {}).join(u'|'); }

    std::optional<TServedPlant> Served;
    std::optional<TClientDataCache> Cache;
    TPlantAccessPtr Access;
    std::optional<TPlantCycle> Cycle;  // at the roles that run the plant; the test steps it
    std::unique_ptr<TFbProps> Form;
    QStringList Told;
    int Agrees = anOk | anYes;  // what is answered where it is offered

private:
    void Connect(const QByteArray& plant, const QString& fileName, const QStringList& options) {
        Served.emplace(plant, fileName, options);
        Cache.emplace(Served->Client());
        Cache->OnSession = [this](const auto&) {
            if (Access) Access->Lose();
        };
        Cache->Start();
        Assert(Until([this] { return Cache->Session() != nullptr; }));
        Access = std::make_shared<TPlantAccess>(*Cache);
    }

    QTemporaryDir folder;
    const TAskScope asks{[this](TAskKind, const QString& text, int buttons) {
        Told << text;
        const int agreed = buttons & Agrees;
        return agreed ? TAnswer(agreed & -agreed) : CarefulAnswer(buttons);
    }};
};
