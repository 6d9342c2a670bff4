#include "ports/file_port.h"

#include <QDir>

#include "base/folders.h"
#include "base/format.h"
#include "engine/project.h"

namespace {

QStringList FilesOfMask(const QString& stored) {
    const QFileInfo path(ResolvePath(stored));
    const QString mask = path.fileName() == u"*.*" ? u"*"_s : path.fileName();
    QStringList files;
    for (const QFileInfo& file : path.dir().entryInfoList({mask}, QDir::Files, QDir::Name | QDir::IgnoreCase))
        files << file.filePath();
    return files;
}

[[noreturn]] void ThrowFileFault(const QFile& file) {
    throw EInOutError(Format(u"Ошибка файла %s: %s", file.fileName(), file.errorString()));
}

void OpenPortFile(QFile& file, const QString& name, QIODevice::OpenMode mode) {
    file.setFileName(name);
    if (!file.open(mode | QIODevice::Unbuffered)) ThrowFileFault(file);
}

}  // namespace

TTypeDesc TFilePort::Describe() {
    return {{fkPort, 3},
            fbUpperOnly,
            {F<&TFilePort::InputFiles>(u"InputFiles"_s, u"Входные файлы"_s, dtEditor),
             F<&TFilePort::OutputFile>(u"OutputFile"_s, u"Выходной файл"_s, dtEditor),
             F<&TFilePort::FilePause>(u"FilePause"_s, u"Пауза при переходе между входными файлами"_s, dtEditor)}};
}

void TFilePort::Open() {
    if (!SettingsChanged()) return;
    StoreAppliedSettings();
    Close();
    if (!InputFiles.isEmpty()) {
        unplayed = FilesOfMask(InputFiles);
        if (unplayed.isEmpty()) return;
        OpenPortFile(input, unplayed.takeFirst(), QIODevice::ReadOnly);
    }
    const bool isTrial = InProject() && Project()->IsTrial;  // it would empty the file of the plant's own server
    if (!OutputFile.isEmpty())
        OpenPortFile(output, isTrial ? u"/dev/null"_s : ResolvePath(OutputFile), QIODevice::WriteOnly);
    Connected = psConnected;
}

void TFilePort::Close() {
    unplayed.clear();
    input.close();
    output.close();
    Connected = psClosed;
}

int TFilePort::Write(QByteArrayView bytes) {
    if (!output.isOpen()) throw EInOutError(u"Выходной файл порта не открыт"_s);
    const qint64 count = output.write(bytes.data(), bytes.size());
    if (count < 0) ThrowFileFault(output);
    return int(count);
}

QByteArray TFilePort::Read(int max) {
    if (max <= 0) return {};
    if (!input.isOpen()) {
        if (!unplayed.isEmpty() && qint64(pause.Elapsed()) > FilePause)
            OpenPortFile(input, unplayed.takeFirst(), QIODevice::ReadOnly);
        return {};
    }
    const QByteArray bytes = input.read(max);
    if (input.error() != QFile::NoError) ThrowFileFault(input);
    if (bytes.isEmpty()) {
        input.close();
        pause.Start();
    }
    return bytes;
}
