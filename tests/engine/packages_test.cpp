#include "engine/packages.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include "base/disk_file.h"
#include "base/log.h"
#include "engine/registry.h"
#include "support/paths.h"

TEST(Packages, AddTypesAndAFailedOneLeavesNone) {
    const TRegistryGuard forThisTest;
    const QTemporaryDir folder;
    const QString good = ProgramPath(u"tests/doubler_package.so"_s);
    ASSERT_TRUE(QFile::link(ProgramPath(u"tests/failing_package.so"_s), folder.filePath(u"a.refuses.so"_s)));
    WriteDiskFile(folder.filePath(u"b_junk.so"_s), "no program at all");
    ASSERT_TRUE(QFile::link(good, folder.filePath(u"c_good.so"_s)));
    ASSERT_TRUE(QFile::link(good, folder.filePath(u"d_good_again.so"_s)));

    QStringList told;
    const TMessageScope messages([&](const QString& text) { told += text; });
    LoadPackagesFromFolder(folder.path());

    ASSERT_EQ(told.size(), 2);
    EXPECT_EQ(told[0], u"Пакет a.refuses не загружен из-за ошибки - нет ключа защиты"_s);
    EXPECT_TRUE(told[1].startsWith(u"Пакет b_junk не загружен"));
    EXPECT_FALSE(FindFBType({200, 2}));
    EXPECT_FALSE(FindFBRegistrationByName(u"PHalfMade"));
    EXPECT_FALSE(FindFBRegistrationByKey({200, 2}));

    const TCatalogueEntry* entry = FindFBRegistrationByName(u"PDoubler");
    ASSERT_TRUE(entry);
    const TFBPtr doubler = MakeSampleFB(*FindFBType(entry->Key));
    *static_cast<float*>(doubler->FieldAddr(doubler->FieldNumberByName(u"In"))) = 21;
    doubler->Serve();
    EXPECT_EQ(*static_cast<float*>(doubler->FieldAddr(doubler->FieldNumberByName(u"Out"))), 42);
    EXPECT_TRUE(FBInTypeGroup(*doubler, 201));
    EXPECT_FALSE(FBInTypeGroup(*doubler, 202));
}

TEST(Packages, OneThatIsCutShortOrOfAnotherVersionIsRefusedBeforeItRuns) {
    const TRegistryGuard forThisTest;
    const QTemporaryDir folder;
    QByteArray built = ReadWholeFile(ProgramPath(u"tests/doubler_package.so"_s));
    ASSERT_GE(built.indexOf(RoomVersion), 0);
    WriteWholeFile(folder.filePath(u"cut.so"_s), built.first(built.size() / 4));
    WriteWholeFile(folder.filePath(u"old.so"_s), built.replace(RoomVersion, "cement_of_yesterday____"));
    QStringList told;
    const TMessageScope messages([&](const QString& text) { told += text; });
    LoadPackagesFromFolder(folder.path());
    const QStringList expected{
        u"Пакет cut не загружен из-за ошибки - файл неполный, скопируйте его заново"_s,
        u"Пакет old не загружен из-за ошибки - он собран для другой версии программ, соберите его заново"_s};
    EXPECT_EQ(told, expected);
}

TEST(Packages, EachChangeOfAHeaderIsAnotherVersion) {
    const QTemporaryDir folder;
    const auto version = [&](const QByteArray& header) {
        WriteWholeFile(folder.filePath(u"a.h"_s), header);
        const QString to = folder.filePath(u"made"_s);
        QProcess::execute(u"cmake"_s, {u"-DOUTPUT="_s + to, u"-DSOURCE="_s + folder.path(), u"-P"_s,
                                       SourcePath(u"cmake/room_version.cmake"_s)});
        return ReadWholeFile(to + u".map"_s);
    };
    const QByteArray before = version("int A;");
    EXPECT_NE(version("long A;"), before);
    EXPECT_EQ(version("int A;"), before);
}

TEST(Packages, OneWithAKeyThatIsTakenIsRefusedAndTheProgramGoesOn) {
    struct THolder final : TFBType<THolder, TFB> {
        static TTypeDesc Describe() { return {{200, 2}}; }
    };
    const TRegistryGuard forThisTest;
    RegisterFBType<THolder>({.Name = u"PHolder", .Caption = u"Владелец"});
    RegisterFBAlias<THolder>({200, 3, 1});
    const QTemporaryDir folder;
    // A copy is another module, whose entry no earlier test has started.
    ASSERT_TRUE(QFile::copy(ProgramPath(u"tests/failing_package.so"_s), folder.filePath(u"twin.so"_s)));

    QString told;
    const TMessageScope messages([&](const QString& text) { told += text; });
    LoadPackagesFromFolder(folder.path());

    EXPECT_TRUE(
        told.startsWith(u"Пакет twin не загружен из-за ошибки - ФБ 200.2.0 пытается зарегистрироваться второй раз. "
                        u"Ключ занимает PHolder, свободен 200.4"))
        << told.toStdString();
    EXPECT_TRUE(FindFBType({200, 2}));
}

TEST(Packages, ATypeThatLinksBothLevelsCannotBeForTheUpperOneAlone) {
    struct TLinked final : TFBType<TLinked, TFB> {
        static TTypeDesc Describe() { return {{200, 3}, fbLink}; }
    };
    const TRegistryGuard forThisTest;
    QStringList told;
    const TMessageScope messages([&](const QString& text) { told += text; });
    RegisterFBType<TLinked>({.Name = u"PLinked", .Caption = u"Связанный", .ForLowerLevel = false});
    EXPECT_EQ(told.size(), 1);
    EXPECT_FALSE(FindFBRegistrationByName(u"PLinked"));
}
