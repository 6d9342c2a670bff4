#include "screenwright/document/frame_project.h"

#include <algorithm>

#include <QFileInfo>

#include "base/disk_file.h"
#include "base/errors.h"
#include "base/folders.h"
#include "base/format.h"
#include "base/ini.h"
#include "base/settings.h"
#include "base/text.h"
#include "base/text_stream.h"

namespace {

constexpr QStringView mainSection = u"MAIN", framesSection = u"KADRS", projectNameKey = u"PRJNAME",
                      autoFormKey = u"AUTOCREATEDFORM";

}  // namespace

bool FrameFileExists(const QString& path) {
    return QFileInfo::exists(FindFile(path));
}

TKadrsProject::TKadrsProject(const QString& file, bool isNew)
    : fileName(FindFile(QFileInfo(file).absoluteFilePath())), name(NewProjectName.toString()), isNew(isNew) {
    if (!isNew && QFileInfo::exists(fileName)) LoadFromFile();
}

void TKadrsProject::LoadFromFile() {
    onDisk = ReadWholeFile(fileName);
    TTextStream stream(onDisk);
    QStringList lines;
    for (QString line; stream.ReadLn(line);) lines += line;
    TIniText text(lines);
    const auto has = [&](QStringView section) { return text.Sections().contains(section, Qt::CaseInsensitive); };
    if (!has(mainSection) && !has(framesSection) && !onDisk.trimmed().isEmpty())
        throw EInOutError(Format(u"Файл %s не является файлом проекта.", fileName));

    name = text.Value(mainSection, projectNameKey).value_or(name);
    // The keys mean nothing, and in a file that was edited by hand two may be the same.
    for (const QString& key : text.Names(framesSection)) {
        const QString stored = text.Value(framesSection, key).value_or(QString());
        text.Remove(framesSection, key);
        if (!stored.isEmpty()) frames += Resolved(stored);
    }
    if (const QString stored = text.Value(mainSection, autoFormKey).value_or(QString()); !stored.isEmpty())
        autoForm = Resolved(stored);
}

QString TKadrsProject::Resolved(const QString& stored) {
    const QString path = ResolvePath(stored, Folder());
    if (NamesDriveOrShare(stored)) remote.insert(path, stored);
    return path;
}

void TKadrsProject::SaveAs(const QString& file) {
    const QFileInfo target(FindFile(file));
    const auto nameOf = [&](const QString& frame) {
        const QString stored = remote.contains(frame) && !FrameFileExists(frame)
                                   ? remote[frame]
                                   : StoredPath(frame, target.absolutePath());
        if (From1251(To1251(stored)) != stored)
            throw EError(
                Format(u"Проект не сохранён: в имени кадра %s есть буквы, которых его файл не знает.\n"
                       u"Сохраните кадр под другим именем.",
                       frame));
        return stored;
    };
    QStringList names, missing;
    for (const QString& frame : std::as_const(frames))
        if (FrameFileExists(frame) || remote.contains(frame))
            names += nameOf(frame);
        else
            missing += frame;
    const QString mainFrame = autoForm.isEmpty() ? QString() : nameOf(autoForm);

    TSettings ini = IniFile(target.absoluteFilePath());
    TSettings main = ini.Sub(mainSection), list = ini.Sub(framesSection);
    main.SetStr(projectNameKey, name);
    list.Erase();
    for (int n = 1; const QString& frame : std::as_const(names)) list.SetStr(Format(u"KADR%d", n++), frame);
    main.SetStr(autoFormKey, mainFrame);
    ini.Save();

    fileName = target.absoluteFilePath();
    onDisk = ReadWholeFile(fileName);
    skipped = missing;
    isModified = isNew = false;
}

bool TKadrsProject::IsFileOfOthers() const {
    return QFileInfo::exists(fileName) && onDisk != ReadWholeFile(fileName);
}

QString TKadrsProject::Folder() const {
    return QFileInfo(fileName).absolutePath();
}

qsizetype TKadrsProject::IndexOfFrame(const QString& path) const {
    const auto found = std::ranges::find_if(frames, [&](const QString& frame) { return SameText(frame, path); });
    return found == frames.end() ? -1 : found - frames.begin();
}

bool TKadrsProject::HasFrame(const QString& path) const {
    return IndexOfFrame(path) >= 0;
}

void TKadrsProject::Changed() {
    isModified = true;
    if (OnChange) OnChange();
}

void TKadrsProject::SetName(const QString& to) {
    isModified |= std::exchange(name, to) != to;
}

void TKadrsProject::SetAutoForm(const QString& path) {
    if (std::exchange(autoForm, path) != path) Changed();
}

void TKadrsProject::AddFrame(const QString& path) {
    if (!HasFrame(path)) frames += path;
    Changed();
}

void TKadrsProject::RemoveFrame(const QString& path) {
    const qsizetype at = IndexOfFrame(path);
    if (at < 0) return;
    if (SameText(autoForm, path)) autoForm.clear();
    frames.removeAt(at);
    Changed();
}

void TKadrsProject::FrameSaved(const QString& oldPath, const QString& path) {
    const qsizetype at = IndexOfFrame(oldPath);
    const bool wasSkipped = skipped.removeAll(oldPath) > 0;
    if (at < 0 || (oldPath == path && !wasSkipped)) return;
    if (SameText(autoForm, oldPath)) autoForm = path;
    if (const qsizetype other = IndexOfFrame(path); other >= 0 && other != at)
        frames.removeAt(at);
    else
        frames[at] = path;
    Changed();
}

QString TKadrsProject::NewFrameName() const {
    for (int n = 1;; ++n) {
        const QString path = Format(u"%s/Новый кадр %d.dk", Folder(), n);
        if (!FrameFileExists(path) && !HasFrame(path)) return path;
    }
}
