#include "base/recent.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "base/text.h"

TEST(Recent, MovesUpAndReturnsFromSettings) {
    TOrvMRUManager texts, files;
    texts.Capacity = 3;
    for (const QString& s : {u"а"_s, u"б"_s, u"в"_s, u"Б"_s, u"г"_s}) texts.Add(s, int(s.size()));
    EXPECT_EQ(texts.Texts(), (QStringList{u"г"_s, u"б"_s, u"в"_s}));

    files.ForFileNames = true;
    for (const QString& s : {u"Один.flt"_s, u"два.flt"_s, u"один.flt"_s}) files.Add(s);
    EXPECT_EQ(files.Texts(),
              (QStringList{QDir::current().filePath(u"один.flt"_s), QDir::current().filePath(u"два.flt"_s)}));

    QTemporaryDir dir;
    TSettings store = IniFile(dir.filePath(u"a.ini"_s), u"Files");
    files.Save(store);
    EXPECT_EQ(store.GetStr(u"Item_0"), u"один.flt");
    TOrvMRUManager again;
    again.ForFileNames = true;
    again.Load(store);
    EXPECT_EQ(again.Texts(), files.Texts());
}
