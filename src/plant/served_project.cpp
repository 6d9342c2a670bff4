#include "plant/served_project.h"

#include "base/log.h"
#include "engine/project_loader.h"

namespace {

// The cycle waits while a package is carried out. A form sends one block: at most 255 fields and as many references.
constexpr int maxItems = 4096, maxReferences = 255;

void LogRefusal(const QString& why) {
    LogMessage(u"Запись не выполнена: "_s + why, llWarning);
}

TLogLevel LogLevelOf(const TMsgInfo& message) {
    constexpr quint8 warning = 4;  // among the AlarmLevels
    return message.Kind < warning ? llInfo : message.Kind == warning ? llWarning : llError;
}

bool SameTags(const TTagSession& a, const TTagSession& b) {
    return a.SameShape(b) && a.SameGrafts(b);
}

// The project as a workstation would have it.
std::shared_ptr<TProject> SavedAndLoaded(TProject& project) {
    const auto copy = LoadProjectFromMemory(project.Save());
    if (!copy) throw EError(u"проект не загружается"_s);
    return copy;
}

}  // namespace

TServedProject::TServedProject(std::shared_ptr<TProject> prj, TDateTime now)
    : project(std::move(prj)),
      plant(*project),
      tags(std::make_unique<TTagSession>(project, now)),
      time(now),
      layout(project->LayoutChanges) {
    project->RefEditMode = true;
    Image();
}

void TServedProject::LogAnnouncements() {
    project->OnFieldChange = [&blocks = *project](int globalId, int number) {
        const TFB* fb = blocks.FBByGlobalId(globalId);
        if (const auto info = fb ? fb->MessageInfo(number) : std::nullopt)
            LogMessage(Format(u"%s: %s", blocks.GetFullFBName(fb), info->Text.simplified()), LogLevelOf(*info));
    };
}

void TServedProject::Step(TDateTime now) {
    time = now;
    imageFresh = false;
    plant.Step();
    FollowLayout();
}

void TServedProject::FollowLayout() {
    if (layout != project->LayoutChanges || project->RefsChanged()) Rebind();
}

void TServedProject::Rebind() {
    const TProjectScope bound(project.get());
    project->Regraft();
    layout = project->LayoutChanges;
    auto numbered = std::make_unique<TTagSession>(project, time);
    if (SameTags(*numbered, *tags)) return tags->Bind();
    numbered->TakeTimes(*tags);
    tags = std::move(numbered);
    ++numbering;
    image.clear();
    if (OnRenumbered) OnRenumbered();
}

const QByteArray& TServedProject::Image() {
    if (imageFresh) return image;
    // Flags, command lists and the kinds of some fields decide about tags too, and change without notice.
    if (!tags->IsPresent()) Rebind();
    try {
        image = project->Save();
        unsavable = false;
    } catch (const EError& e) {
        if (!std::exchange(unsavable, true)) LogMessage(u"Проект не может быть сохранён: "_s + e.Message, llError);
    }
    imageFresh = true;
    return image;
}

// References cannot be taken back once an extender has dropped an element. Throws when the project with them could not
// be saved, or would load to other tags.
void TServedProject::TryOnCopy(const std::vector<TFieldItem>& references) {
    if (references.size() > maxReferences) throw EError(u"слишком много ссылок в пакете"_s);
    const TQuietLog quiet(llFatal);  // what fails in the copy's blocks has been told of the project's own
    const auto copy = SavedAndLoaded(*project);
    const TProjectScope bound(copy.get());
    if (const QString why = SetReferences(*copy, references); !why.isEmpty()) throw EError(why);
    copy->Regraft();
    const TTagSession changed(copy), loaded(SavedAndLoaded(*copy));
    if (!SameTags(changed, loaded)) throw EError(u"с такими ссылками проект загружается с другими полями"_s);
}

TFieldsDataBuff TServedProject::Execute(const TFieldsDataBuff& package) {
    if (package.Count() > maxItems) throw EError(Format(u"Слишком много записей в пакете (%d).", package.Count()));
    const TProjectScope bound(project.get());
    imageFresh = false;
    std::vector<TFieldItem> references;
    for (const QString& why : tags->Execute(package, references)) LogRefusal(why);
    try {
        if (!references.empty()) {
            TryOnCopy(references);
            if (const QString why = SetReferences(*project, references); !why.isEmpty()) LogRefusal(why);
        }
    } catch (const EError& e) {
        LogRefusal(e.Message);
        references.clear();
    }
    const quint32 before = numbering;
    FollowLayout();

    TFieldsDataBuff taken;
    if (numbering != before) return taken;  // everybody loads the project anew
    for (const TFieldItem& item : references)
        if (const TFB* fb = project->FBByGlobalId(item.Addr.FB);
            fb && item.Addr.Field >= 1 && item.Addr.Field <= fb->RefCount())
            taken.AddRaw(item.Addr.FB, item.Addr.Field, fb->RefAt(item.Addr.Field).Raw());
    return taken;
}
