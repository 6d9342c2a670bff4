#include "widgets/popup_menu.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QKeyEvent>

#include "base/text.h"

TEST(PopupMenu, EachItemHasItsOwnLetterWhileTheMenuIsOpen) {
    TOrvPopupMenu menu;
    QString chosen;
    for (const QString& caption : {u"Поиск...\tCtrl+F"_s, u"Показать"_s, u"Эх&о"_s, u"Ёж"_s, u"ы\tF3"_s})
        menu.addAction(caption, [&chosen, caption] { chosen = caption; });
    menu.addMenu(u"Пустое"_s)->addSeparator();
    const auto captions = [&] {
        QStringList texts;
        for (const QAction* item : menu.actions())
            if (item->isVisible()) texts << item->text();
        return texts.join(u'|');
    };
    menu.popup({});
    EXPECT_EQ(captions(), u"&Поиск...\tCtrl+F|По&казать|Эх&о|Ё&ж|ы\tF3"_s);
    QKeyEvent key(QEvent::KeyPress, 0x41A, Qt::NoModifier, u"к"_s);
    QApplication::sendEvent(&menu, &key);
    EXPECT_EQ(chosen, u"Показать"_s);
    EXPECT_EQ(captions(), u"Поиск...\tCtrl+F|Показать|Эх&о|Ёж|ы\tF3"_s);
}
