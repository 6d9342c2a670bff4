#include "frames/dialogs/fb_name_dialog.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QPushButton>
#include <QTimer>
#include <QTreeWidget>

#include "frames/dialogs/tag_sets_panel.h"
#include "frames/elements/library/label.h"
#include "frames/small_project.h"
#include "frames/stage.h"

namespace {

// Once the dialog is up: chooses the row of this tag if there is one, presses OK, and tells what was listed.
void Choose(const QString& tag, QStringList& listed) {
    QTimer::singleShot(0, [tag, &listed] {
        auto* dialog = static_cast<QDialog*>(QApplication::activeModalWidget());
        auto* tags = dialog->findChild<QTreeWidget*>("dgFieldList");
        listed.clear();
        for (int i = 0; i < tags->topLevelItemCount(); ++i) {
            QTreeWidgetItem* row = tags->topLevelItem(i);
            listed << row->text(0) + u':' + row->text(1);
            if (row->text(0) == tag) tags->setCurrentItem(row);
        }
        dialog->findChild<QDialogButtonBox*>()->buttons()[0]->click();
        if (dialog->isVisible()) dialog->reject();
    });
}

TEST(NameDialog, GivesANodeOrATagOfTheWantedKind) {
    const TSmallProject plant;
    QStringList listed;
    QString name = u"k1.mill.level"_s;
    Choose(u"XT"_s, listed);
    EXPECT_FALSE(EditFieldPath(name, fpArchived));
    EXPECT_EQ(listed.join(u' '), u"XI:Аналоговый(4б)");
    Choose(u"XT"_s, listed);
    EXPECT_TRUE(EditFieldPath(name, fpTransferred));
    EXPECT_EQ(listed.join(u' '), u"Note:Строка XI:Аналоговый(4б) XT:Аналоговый(4б)");
    EXPECT_EQ(name, u"K1.Mill.Level.XT");
    name = u"K1.Mill.Flow"_s;
    Choose({}, listed);
    EXPECT_TRUE(EditNodeName(name));
    EXPECT_EQ(name, u"K1.Mill.Flow");
}

TEST(NameDialog, FollowsTheConnectionAndKeepsItsName) {
    TSmallProject plant;
    TFbNameEditDlg dialog;
    const auto* tree = dialog.findChild<QTreeWidget*>("tvFbTree");
    dialog.SetNodeName(u"K1.Mill.Flow.XI"_s);
    plant.Connect(false);
    EXPECT_EQ(tree->topLevelItemCount(), 0);
    plant.Connect(true);
    EXPECT_EQ(tree->currentItem()->text(0), u"Flow");
    EXPECT_EQ(dialog.NodeName(), u"K1.Mill.Flow.XI");
}

TEST(NameDialog, ASetHoldsFiveNumbers) {
    QStringList asked;
    const TAskScope ask([&](TAskKind, const QString& text, int) { return asked << text, anOk; });
    TTagSetsPanel sets;
    sets.AddTag(u"text"_s, fdtStr);
    for (const QChar name : u"aabcdef"_s) sets.AddTag(name, fdtFloat);
    EXPECT_EQ(sets.Sets().join(u'|'), u"a b c d e|f");
    EXPECT_EQ(asked.size(), 2);
    static_cast<QListWidget*>(sets.widget(1))->setCurrentRow(0);
    sets.DeleteTag();
    EXPECT_EQ(sets.Sets().join(u'|'), u"a b c d e");
}

TEST(FieldWithoutTag, IsReadFromItsBlock) {
    TSmallProject plant;
    auto frame = ReadFrame(
        "object F: TForm_TechKadr object E: TDataAnalogField FieldIdentity.FieldName = 'K1.Mill.Level.Inner' end end");
    auto& label = Elem<TLabel>(*frame, u"E");
    plant.Level.Inner = 2.5;
    RefreshAll(*frame);
    EXPECT_EQ(label.Caption, u" 2.50 ");
    QStringList problems;
    label.CheckDesign(problems);
    EXPECT_EQ(problems, QStringList{u"Поле K1.Mill.Level.Inner  не передается на верхний уровень."_s});
}

}  // namespace
