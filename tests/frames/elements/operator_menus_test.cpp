#include <gtest/gtest.h>

#include <QComboBox>

#include "frames/elements/operator/menus.h"
#include "frames/stage.h"

namespace {

struct OperatorMenu : testing::Test {
    TFakePlant plant;
    std::unique_ptr<TFrame> frame;

    void SetUp() override {
        plant.Set(u"K1.A.M.Ilock"_s, 0, fdtBool);
        plant.Set(u"K1.A.M.Chs"_s, 0, fdtWord);
        plant.Set(u"K1.A.M.Command"_s, 0, fdtLong);
    }
    TComboBox& Open(const QByteArray& element) {
        frame = ReadFrame("object F: TForm_TechKadr object M: " + element + " FbName = 'K1.A.M 5' end end");
        frame->Open(nullptr);
        return Elem<TComboBox>(*frame, u"M");
    }
    QString Pick(TComboBox& menu, int line) {
        plant.Writes.clear();
        emit static_cast<QComboBox*>(menu.Widget())->activated(line);
        return plant.Writes.join(u"; "_s).remove(u"K1.A.M."_s);
    }
};

TEST_F(OperatorMenu, TheFrameKeepsTheLinesAndTheBlockTheChoice) {
    auto& menu = Open("TDataMenuSt Items.Strings = ('Стоп' 'Пуск' 'Авто')");
    EXPECT_EQ(menu.ItemIndex, -1);
    EXPECT_EQ(Pick(menu, 0), u"Chs = 1 …; Command = 1");
    plant.Writes.clear();
    plant.Set(u"K1.A.M.Chs"_s, 3, fdtWord);
    plant.Set(u"K1.A.M.Ilock"_s, 1, fdtBool);
    RefreshAll(*frame);
    EXPECT_EQ(static_cast<QComboBox*>(menu.Widget())->currentIndex(), 2);
    EXPECT_FALSE(menu.Widget()->isEnabled());
    EXPECT_TRUE(plant.Writes.isEmpty());  // what the plant chose is no order
}

TEST_F(OperatorMenu, AClosedListChoosesNothing) {
    auto& menu = Open("TDataMenuSt Items.Strings = ('Stop' 'Run' 'Auto')");
    for (const int key : {Qt::Key_Down, Qt::Key_End, Qt::Key_PageDown, Qt::Key_Up, Qt::Key_Home, Qt::Key_R}) {
        QKeyEvent e(QEvent::KeyPress, key, {}, key == Qt::Key_R ? u"R"_s : QString());
        QCoreApplication::sendEvent(menu.Widget(), &e);
    }
    EXPECT_EQ(plant.Writes, QStringList());
    plant.Connect(*frame, false);
    EXPECT_EQ(Pick(menu, 1), u"");
    EXPECT_EQ(menu.ItemIndex, -1) << "a choice that was not sent is not shown";
}

TEST_F(OperatorMenu, OnlyPermittedLinesAreOffered) {
    plant.Set(u"K1.A.M.Items"_s, u"Стоп;;Пуск;Авто;"_s);
    plant.Set(u"K1.A.M.Permit"_s, 14, fdtLong);
    auto& menu = Open("TDataStrMenu Sorted = True");  // which would send the number of another line
    EXPECT_EQ(menu.Items, (QStringList{u""_s, u"Пуск"_s, u"Авто"_s}));
    EXPECT_EQ(Pick(menu, 1), u"Chs = 3 …; Command = 1");
    plant.Set(u"K1.A.M.Permit"_s, 12, fdtLong);
    RefreshAll(*frame);
    EXPECT_EQ(menu.Items, (QStringList{u"Пуск"_s, u"Авто"_s}));
    EXPECT_EQ(menu.Items.value(menu.ItemIndex), u"Пуск") << "the choice still stands";
    QStringList told;
    const TAskScope ask([&](TAskKind, const QString& text, int) { return told << text, anOk; });
    plant.Set(u"K1.A.M.Permit"_s, 1, fdtLong);
    EXPECT_EQ(Pick(menu, 1), u"") << "forbidden since the last refresh";
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(menu.Items, QStringList{u"Стоп"_s});
    plant.Set(u"K1.A.M.Items"_s, u"Да;Нет"_s);
    RefreshAll(*frame);
    EXPECT_EQ(menu.Items, QStringList{u"Да"_s});
}

TEST_F(OperatorMenu, LinesOfADynamicMenuEndWithTheirSign) {
    plant.Blocks[5] = {.Name = u"K1.A.M"_s, .Type = {16, 3}};
    plant.Set(u"K1.A.M.Items"_s, u"один/два/три"_s);
    plant.Set(u"K1.A.M.Chs"_s, 2, fdtWord);
    auto& menu = Open("TDataMenuDin Sorted = True");
    EXPECT_EQ(menu.Items, (QStringList{u"один"_s, u"два"_s}));
    EXPECT_EQ(menu.ItemIndex, 1);
    EXPECT_EQ(Pick(menu, 0), u"Chs = 1 …; Command = 1");
    EXPECT_EQ(StoreFile(*frame).Kids[0].Find(u"Items.Strings"), nullptr);

    plant.Blocks[5].Type = {16, 2};
    BindAll(*frame);
    EXPECT_TRUE(menu.Items.isEmpty());
}

}  // namespace
