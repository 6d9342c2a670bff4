#include "base/disk_file.h"

#include <csignal>
#include <gtest/gtest.h>
#include <sys/inotify.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include "base/errors.h"
#include "base/folders.h"
#include "base/log.h"
#include "base/settings.h"
#include "base/text.h"

namespace {

struct DiskFile : testing::Test {
    QTemporaryDir dir;
    QString Path(const QString& name) const { return dir.filePath(name); }
    void Make(const QString& name) {
        QDir().mkpath(QFileInfo(Path(name)).path());
        ASSERT_TRUE(QFile(Path(name)).open(QIODevice::WriteOnly));
    }
};

TEST_F(DiskFile, KeepsTheVersionBefore) {
    for (const char* text : {"1", "2", "3"}) WriteDiskFile(Path(u"a.QXP"_s), text);
    EXPECT_EQ(QDir(dir.path()).entryList(QDir::Files), (QStringList{u"a.BAK"_s, u"a.QXP"_s}));
    EXPECT_EQ(ReadDiskFile(Path(u"A.qxp"_s)), "3");
    QFile::remove(Path(u"a.QXP"_s));
    EXPECT_EQ(ReadDiskFile(Path(u"a.QXP"_s)), "2");
}

TEST_F(DiskFile, ALinkStaysAndItsFileIsWritten) {
    Make(u"shared/a.dk"_s);
    ASSERT_TRUE(QFile::link(Path(u"shared/a.dk"_s), Path(u"a.dk"_s)));
    WriteDiskFile(Path(u"a.dk"_s), "1", u".bak"_s);
    EXPECT_TRUE(QFileInfo(Path(u"a.dk"_s)).isSymLink());
    EXPECT_EQ(ReadWholeFile(Path(u"shared/a.dk"_s)), "1");
    EXPECT_EQ(ReadWholeFile(Path(u"shared/a.bak"_s)), "");
}

TEST_F(DiskFile, WhoCouldReadItStillCan) {
    const mode_t before = umask(022);
    WriteDiskFile(Path(u"a.dk"_s), "1");
    const uint group = geteuid() == 0 ? 1 : getegid();  // only root may choose any
    ASSERT_EQ(chown(QFile::encodeName(Path(u"a.dk"_s)), uid_t(-1), group), 0);
    umask(077);
    WriteDiskFile(Path(u"a.dk"_s), "2");
    umask(before);
    EXPECT_TRUE(QFile::permissions(Path(u"a.dk"_s)) & QFile::ReadOther);
    EXPECT_EQ(QFileInfo(Path(u"a.dk"_s)).groupId(), group);
}

// A program may be killed at any moment of a save.
TEST_F(DiskFile, NeverLeavesItsName) {
    WriteDiskFile(Path(u"a.QXP"_s), "0");
    WriteDiskFile(Path(u"a.QXP"_s), "1");
    const int events = inotify_init1(IN_NONBLOCK);
    ASSERT_GE(inotify_add_watch(events, QFile::encodeName(dir.path()).constData(), IN_MOVED_FROM | IN_DELETE), 0);
    WriteDiskFile(Path(u"a.QXP"_s), "2");
    QByteArray gone(4096, '\0');
    EXPECT_GT(read(events, gone.data(), size_t(gone.size())), 0);
    close(events);
    EXPECT_TRUE(gone.contains("a.TMP"));
    EXPECT_FALSE(gone.contains("a.QXP"));
    EXPECT_FALSE(gone.contains(QByteArray("a.BAK") + '\0'));
}

TEST_F(DiskFile, AFullDiskKeepsFileAndBackupAndNoStump) {
    WriteDiskFile(Path(u"a.QXP"_s), "0");
    WriteDiskFile(Path(u"a.QXP"_s), "1");
    ASSERT_TRUE(QFile::link(u"/dev/full"_s, Path(u"a.TMP"_s)));
    EXPECT_THROW(WriteDiskFile(Path(u"a.QXP"_s), "2"), EInOutError);
    EXPECT_EQ(ReadWholeFile(Path(u"a.QXP"_s)) + ReadWholeFile(Path(u"a.BAK"_s)), "10");
    EXPECT_FALSE(QFile::exists(Path(u"a.TMP"_s)));
}

TEST_F(DiskFile, AFewBytesThatNoDiskTakesLeaveTheFileAsItWas) {
    WriteWholeFile(Path(u"a.txt"_s), "1");
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit full{0, usual.rlim_max};
    const auto onSignal = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_THROW(WriteWholeFile(Path(u"a.txt"_s), "2"), EInOutError);
    setrlimit(RLIMIT_FSIZE, &usual);
    signal(SIGXFSZ, onSignal);
    EXPECT_EQ(ReadWholeFile(Path(u"a.txt"_s)), "1");
}

TEST_F(DiskFile, FailedWriteTouchesNothing) {
    WriteDiskFile(Path(u"a.QXP"_s), "1");
    QDir(dir.path()).mkdir(u"a.TMP"_s);
    EXPECT_THROW(WriteDiskFile(Path(u"a.QXP"_s), "2"), EInOutError);
    EXPECT_EQ(ReadDiskFile(Path(u"a.QXP"_s)), "1");
}

TEST_F(DiskFile, MissingOneIsToldOnce) {
    QStringList told;
    const TMessageScope sink([&](const QString& text) { told += text; });
    EXPECT_THROW(ReadDiskFile(u"/none/a.QXP"_s), EAbort);
    EXPECT_EQ(told, QStringList{u"File /none/a.QXP not open."_s});
}

TEST_F(DiskFile, StoredPathsAreFoundHere) {
    SetSettingsFolder(dir.path());
    Make(u"Kadrs/Мельница.dk"_s);
    Make(u"archive/2008/x.HAR"_s);
    MachineSettings(u"SOFTWARE\\Velkor\\Folders").SetStr(u"\\\\SRV\\QMV", Path(u"archive"_s));
    MachineSettings(u"SOFTWARE\\Velkor\\Folders").SetStr(u"D:", dir.path());

    const QString frame = Path(u"Kadrs/Мельница.dk"_s);
    EXPECT_EQ(ResolvePath(u"KADRS\\МЕЛЬНИЦА.DK", dir.path()), frame);
    EXPECT_EQ(ResolvePath(u"..\\kadrs\\мельница.dk", Path(u"archive"_s)), frame);
    EXPECT_EQ(ResolvePath(u"d:\\kadrs\\мельница.dk"), frame);
    EXPECT_EQ(ResolvePath(u"C:"_s + QString(frame).replace(u'/', u'\\')), frame);
    EXPECT_EQ(ResolvePath(u"\\\\srv\\qmv\\2008\\X.har"), Path(u"archive/2008/x.HAR"_s));
    EXPECT_FALSE(MappedPath(u"\\\\SRV\\QMV2\\"));
    EXPECT_EQ(ResolvePath(u"kadrs\\New.dk", dir.path()), Path(u"Kadrs/New.dk"_s));

    SetDataFolder(dir.path());
    EXPECT_EQ(ResolvePath(u"kadrs\\мельница.dk"), frame);
    EXPECT_EQ(StoredPath(frame, dir.path()), u"Kadrs\\Мельница.dk"_s);
    EXPECT_EQ(StoredPath(frame, Path(u"archive"_s)), u"..\\Kadrs\\Мельница.dk"_s);
}

}  // namespace
