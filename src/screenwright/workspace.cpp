#include "screenwright/workspace.h"

#include <algorithm>

#include <QDir>

#include "base/ask.h"
#include "base/folders.h"
#include "frames/window/frame_files.h"
#include "screenwright/questions.h"

void TWorkspace::DiscardAll() {
    for (TForm_ProtoTechKadr* window : std::exchange(windows, {})) delete window;
    for (const auto& window : std::exchange(closed, {})) delete window;
}

void TWorkspace::Changed() const {
    if (OnChange) OnChange();
}

// ── The project ─────────────────────────────────────────────────────────────────────────────────────────────────────

void TWorkspace::TakeProject(std::unique_ptr<TKadrsProject> taken) {
    project = std::move(taken);
    if (project) project->OnChange = [this] { Changed(); };
    Changed();
}

bool TWorkspace::NewProject() {
    if (!CloseProject()) return false;
    const QDir folder(DataFolders().value(0, QDir::currentPath()));
    TakeProject(std::make_unique<TKadrsProject>(folder.filePath(NewProjectName.toString() + u".kpr"_s), true));
    return true;
}

// The file is tried before the old project goes, and read again afterwards, since closing may have saved to it.
bool TWorkspace::OpenProject(const QString& file) {
    return Guarded([&] { TKadrsProject(file, false); }) && CloseProject() &&
           Guarded([&] { TakeProject(std::make_unique<TKadrsProject>(file, false)); });
}

bool TWorkspace::SaveProject() {
    const QString file = project->FileName();
    return Guarded([&] {
               if (!project->IsFileOfOthers()) return;
               if (!(project->IsNew() ? MayReplaceFile(file) : MayReplaceFileOfOthers(file))) throw EAbort();
           }) &&
           SaveProjectAs(file);
}

bool TWorkspace::SaveProjectAs(const QString& file) {
    return Guarded([&] { project->SaveAs(file); });
}

bool TWorkspace::CloseProject() {
    if (!project) return true;
    while (!windows.empty()) {
        TForm_ProtoTechKadr& window = *windows.back();
        Designer::CommitTyping();
        const bool isModified = window.Document().IsModified();
        if (isModified) window.ToFront();  // the question doesn't name it
        if ((isModified &&
             !OfferToSave(akConfirm, u"Сохранить технологический кадр?"_s, [&] { return SaveFrame(window); })) ||
            !CloseFrame(window))
            return false;
    }
    if (project->Modified() &&
        !OfferToSave(akWarning, u"Проект был изменен. Сохранить проект?"_s, [&] { return SaveProject(); }))
        return false;
    TakeProject(nullptr);
    return true;
}

// ── Its frames ──────────────────────────────────────────────────────────────────────────────────────────────────────

TForm_ProtoTechKadr* TWorkspace::Current() const {
    const auto found = std::ranges::find(windows, Designer::Root(), [](auto* w) { return &w->Frame(); });
    return found == windows.end() ? nullptr : *found;
}

std::vector<TDesignFrame*> TWorkspace::Frames() const {
    std::vector<TDesignFrame*> frames;
    for (TForm_ProtoTechKadr* window : windows) frames.push_back(&window->Document());
    return frames;
}

TForm_ProtoTechKadr* TWorkspace::WindowOf(const QString& file) const {
    const auto found = std::ranges::find_if(windows, [&](auto* w) { return SameText(w->Document().FileName(), file); });
    return found == windows.end() ? nullptr : *found;
}

// A linked folder gives a frame a second path; changed in two windows, it would lose the work of one.
TForm_ProtoTechKadr* TWorkspace::WindowOfSameFile(const QString& file) const {
    if (TForm_ProtoTechKadr* open = WindowOf(file)) return open;
    const auto real = [](const QString& path) { return QFileInfo(FindFile(path)).canonicalFilePath(); };
    const QString wanted = real(file);
    const auto found = std::ranges::find(windows, wanted, [&](auto* w) { return real(w->Document().FileName()); });
    return wanted.isEmpty() || found == windows.end() ? nullptr : *found;
}

TForm_ProtoTechKadr& TWorkspace::Show(std::unique_ptr<TDesignFrame> document) {
    auto* window = new TForm_ProtoTechKadr(std::move(document), findRoom);
    windows.push_back(window);
    window->OnCloseRequest = [this, window] {
        if (std::ranges::count(windows, window)) CloseFrame(*window);
    };
    if (OnFrameOpened) OnFrameOpened(*window);
    window->ToFront();
    Changed();
    return *window;
}

TForm_ProtoTechKadr* TWorkspace::NewFrame() {
    if (!project) return nullptr;
    const QString file = project->NewFrameName();
    project->AddFrame(file);
    QRect bounds(0, 0, 550, 396);
    bounds.moveTopLeft(findRoom(bounds).Free.topLeft());
    return &Show(TDesignFrame::Empty(file, bounds));
}

TForm_ProtoTechKadr* TWorkspace::OpenFrame(const QString& file) {
    if (TForm_ProtoTechKadr* open = WindowOfSameFile(file)) {
        open->ToFront();
        return open;
    }
    AddToSearchPath(QFileInfo(file).path());
    if (!FrameFileExists(file)) {
        if (Ask(akWarning, Format(u"Файл %s не найден, создать новый кадр?", file), anYes | anNo) != anYes)
            return nullptr;
        const TDeskRoom room = findRoom({0, 0, QWIDGETSIZE_MAX, QWIDGETSIZE_MAX});
        return &Show(TDesignFrame::Empty(file, {room.Free.topLeft(), room.Free.size().shrunkBy(room.Border)}));
    }
    std::unique_ptr<TDesignFrame> document;
    try {
        document = TDesignFrame::Load(file);
    } catch (const std::exception& e) {
        Ask(akWarning, Format(u"Ошибка загрузки формы %s ( %s )", file, QString::fromUtf8(e.what())));
        return nullptr;
    }
    return &Show(std::move(document));
}

bool TWorkspace::SaveFrame(TForm_ProtoTechKadr& window) {
    const QString file = window.Document().FileName();
    return Guarded([&] {
               if (window.Document().IsFileOfOthers() && !MayReplaceFileOfOthers(file)) throw EAbort();
           }) &&
           SaveFrameAs(window, file);
}

bool TWorkspace::SaveFrameAs(TForm_ProtoTechKadr& window, const QString& file) {
    return Guarded([&] {
        if (const auto* other = WindowOfSameFile(file); other && other != &window)
            throw EError(Format(u"Кадр %s открыт в другом окне. Сначала закройте его.", file));
        if (!MayReplaceIfProtected(file)) throw EAbort();
        Designer::CommitTyping();
        const QString before = window.Document().FileName();
        window.Document().SaveAs(file);
        if (project) project->FrameSaved(before, window.Document().FileName());
    });
}

bool TWorkspace::CloseFrame(TForm_ProtoTechKadr& window) {
    Designer::CommitTyping();
    if (window.Document().IsModified()) {
        window.ToFront();
        const QString question = Format(u"Сохранить технологический кадр %s ?", window.Document().FileName());
        if (!OfferToSave(akConfirm, question, [&] { return SaveFrame(window); })) return false;
    }
    Discard(window);
    return true;
}

// The window may be in the middle of one of its own events, so it is only hidden now.
void TWorkspace::Discard(TForm_ProtoTechKadr& window) {
    const QString file = window.Document().FileName();
    std::erase(windows, &window);
    window.hide();
    Designer::Deleting(window.Frame());
    window.deleteLater();
    std::erase(closed, nullptr);
    closed.emplace_back(&window);

    if (project && !FrameFileExists(file)) project->RemoveFrame(file);
    for (const QString& frame : project ? project->Frames() : QStringList())
        if (TForm_ProtoTechKadr* next = WindowOf(frame)) {
            next->isMinimized() ? Designer::SetRoot(&next->Frame()) : next->ToFront();
            break;
        }
    Changed();
}

bool TWorkspace::CloseFrames() {
    while (!windows.empty())
        if (!CloseFrame(*windows.back())) return false;
    return true;
}

// An open frame is only closed, and stays in the project if it has a file.
void TWorkspace::RemoveFrame(const QString& file) {
    if (Ask(akConfirm, u"Удалить кадр из проекта?"_s, anYes | anNo) != anYes) return;
    TForm_ProtoTechKadr* open = WindowOf(file);
    if (!open) return project->RemoveFrame(file);
    if (!CloseFrame(*open)) return;
    if (SameText(project->AutoCreatedForm(), file)) project->SetAutoForm({});
    project->SetModified();
}
