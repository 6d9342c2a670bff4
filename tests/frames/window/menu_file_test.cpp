#include "frames/window/menu_file.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QFile>
#include <QKeyEvent>
#include <QTemporaryDir>

#include "base/format.h"
#include "frames/kernel/streaming.h"

namespace {

TEST(MenuFile, KeepsWhatItsLinesDo) {
    const QByteArray text =
        "object TMenuItem\r\n"
        "  object Item1: TStoredItem\r\n"
        "    Caption = 'Помол'\r\n"
        "    object Item2: TStoredItem\r\n"
        "      Caption = 'Мельница №2'\r\n"
        "      ImageIndex = 18\r\n"
        "      ShortCut = 16433\r\n"
        "      Comment = 'главный кадр'\r\n"
        "      ProcIndex = 0\r\n"
        "      HasButton = True\r\n"
        "      PluginName = 'Mills'\r\n"
        "      KadrName = 'Mill2.dk'\r\n"
        "    end\r\n"
        "    object Item3: TStoredItem\r\n"
        "      Caption = '-'\r\n"
        "    end\r\n"
        "  end\r\n"
        "end\r\n";
    QTemporaryDir dir;
    TFileMainMenu menu;
    menu.FileName = dir.filePath(u"main.mnu"_s);
    menu.LoadFromFile();  // not there yet
    EXPECT_TRUE(menu.Items().Children().empty());

    const auto write = [&](const QByteArray& bytes) {
        QFile file(menu.FileName);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(bytes);
    };
    write(To1251(QString::fromUtf8(text)));
    menu.LoadFromFile();
    menu.SaveToFile();
    QFile file(menu.FileName);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(From1251(file.readAll()), QString::fromUtf8(text));

    QStringList clicks;
    menu.OnItemClick = [&](TStoredItem& item) { clicks << item.KadrName; };
    QObject owner;
    QAction* mills = menu.MakeAction(static_cast<TMenuItem&>(*menu.Items().Children()[0]), &owner);
    ASSERT_EQ(mills->menu()->actions().size(), 2);
    QAction* mill = mills->menu()->actions()[0];
    EXPECT_EQ(mill->shortcut(), QKeySequence(u"Ctrl+1"_s));
    EXPECT_TRUE(mills->menu()->actions()[1]->isSeparator());
    mill->trigger();
    EXPECT_EQ(clicks, QStringList{u"Mill2.dk"_s});

    write("object TMenuItem object X: TUnknown end end");
    EXPECT_THROW(menu.LoadFromFile(), EError);
    EXPECT_EQ(menu.Items().Children().size(), 1u);
}

TEST(MenuFile, ABreakBeginsAColumn) {
    TFileMainMenu file;
    auto& top = Add<TStoredItem>(file.Items());
    for (const TMenuBreak kind : {mbBreak, mbNone, mbBarBreak, mbNone, mbNone, mbBreak}) {
        auto& line = Add<TStoredItem>(top);
        line.Caption = u"Мельница"_s;
        line.Break = kind;
    }
    QObject owner;
    QMenu& menu = *file.MakeAction(top, &owner)->menu();
    for (int opening = 0; opening < 2; ++opening) {
        menu.popup({20, 50});
        EXPECT_EQ(menu.pos(), QPoint(20, 50));
        std::vector<QRect> lines;
        for (int i = 0; i < 6; ++i) {
            QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier);
            QApplication::sendEvent(&menu, &down);
            lines.push_back(menu.actionGeometry(menu.activeAction()));
        }
        QString places;
        for (const QRect& r : lines) places += Format(u"%d%d ", r.x() / r.width(), r.y() / r.height());
        EXPECT_EQ(places, u"00 01 10 11 12 20 "_s);
        EXPECT_EQ(menu.height() / lines[0].height(), 3);
        menu.close();
    }
}

TEST(MenuFile, LinesGetLettersUnlessAMenuAboveForbidsIt) {
    for (const auto& [flag, caption] : {std::pair{maParent, u"&Помол"_s}, {maManual, u"Помол"_s}}) {
        TFileMainMenu file;
        file.Items().AutoHotkeys = flag;
        auto& top = Add<TStoredItem>(file.Items());
        Add<TStoredItem>(top).Caption = u"Помол"_s;
        QObject owner;
        QMenu& menu = *file.MakeAction(top, &owner)->menu();
        menu.popup({});
        EXPECT_EQ(menu.actions()[0]->text(), caption);
        menu.close();
    }
}

TEST(MenuFile, RadioItemsOfAGroupReleaseEachOther) {
    TFileMainMenu menu;
    QObject owner;
    std::vector<QAction*> lines;
    for (const int group : {1, 1, 2}) {
        auto& item = Add<TStoredItem>(menu.Items());
        item.RadioItem = item.AutoCheck = true;
        item.GroupIndex = quint8(group);
        lines.push_back(menu.MakeAction(item, &owner));
    }
    for (const int line : {0, 2, 1, 1}) lines[size_t(line)]->trigger();
    EXPECT_TRUE(!lines[0]->isChecked() && lines[1]->isChecked() && lines[2]->isChecked());
}

}  // namespace
