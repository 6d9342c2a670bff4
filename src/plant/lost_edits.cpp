#include "plant/lost_edits.h"

#include <QFile>

#include "base/disk_file.h"
#include "base/format.h"
#include "base/log.h"
#include "base/text.h"
#include "engine/naming.h"
#include "engine/project_loader.h"
#include "engine/same_blocks.h"
#include "plant/listing.h"

namespace {

// Not what operators enter, which goes on into the next build by itself, nor what a block derives from a tuning.
bool IsOnlyInTheProject(const TFieldInfo* info) {
    return info && HasProperty(info->DataType, dpStoredSU) && HasProperty(info->DataType, dpDesignerEdits) &&
           !HasProperty(info->DataType, dpFastWrite);
}

// Several may have one name; then the same place counts.
int RefNamed(const TFB& fb, const QString& name, int place) {
    if (place <= fb.RefCount() && GetRefName(fb, place) == name) return place;
    for (int n = 1; n <= fb.RefCount(); ++n)
        if (GetRefName(fb, n) == name) return n;
    return 0;
}

}  // namespace

QString BuiltImageName(const QString& imageName) {
    return imageName.chopped(4) + u".built"_s;
}

QStringList LostEdits(TProject& built, TProject& saved, TProject& next) {
    const std::vector<TBlockName> names = NamesOfBlocks(saved);
    const TSameBlocks ofBuilt(NamesOfBlocks(built), names), ofNext(names, NamesOfBlocks(next));
    QStringList lost;
    saved.ForEachFB([&](TFB& fb) {
        const TFB* was = built.FBByGlobalId(ofBuilt.Before(fb.GlobalId()));
        const TFB* will = next.FBByGlobalId(ofNext.Now(fb.GlobalId()));
        if (!was || !will) return;
        const auto compare = [&](const QString& what, const QString& before, const QString& now, const QString& then) {
            if (now != before && now != then)
                lost << Format(u"%s.%s: в проекте %s, в тексте %s", saved.GetFullFBName(&fb), what, now, then);
        };
        for (int n = 1; n <= fb.FieldCount(); ++n) {
            const TFieldInfo* info = fb.FldInfoByIndex(n);
            if (!IsOnlyInTheProject(info)) continue;
            const int before = SameField(*was, info->Name, n), then = SameField(*will, info->Name, n);
            if (before && then)
                compare(info->Name, FieldInText(*was, before), FieldInText(fb, n), FieldInText(*will, then));
        }
        for (int n = 1; n <= fb.RefCount(); ++n) {
            const QString name = GetRefName(fb, n);
            const int before = RefNamed(*was, name, n), then = RefNamed(*will, name, n);
            if (before && then) compare(name, RefInText(*was, before), RefInText(fb, n), RefInText(*will, then));
        }
        const QString text = fb.GetExtraText();
        if (text != was->GetExtraText() && text != will->GetExtraText())
            lost << Format(u"%s: программы и условия в проекте другие, чем в тексте", saved.GetFullFBName(&fb));
    });
    return lost;
}

QStringList TakenNumbers(TProject& before, TProject& next) {
    QSet<QString> names;
    for (const TBlockName& fb : NamesOfBlocks(next)) names << fb.Name.toCaseFolded();
    QStringList taken, onlyInSets;  // frames still find what has kept its name
    before.ForEachFB([&](const TFB& was) {
        const TFB* fb = next.FBByGlobalId(was.GlobalId());
        if (!fb) return;
        const QString name = next.GetFullFBName(fb), former = before.GetFullFBName(&was);
        // With the same last part only its aggregate has another name.
        const bool isRenamed =
            !names.contains(former.toCaseFolded()) && SameText(name.section(u'.', -1), former.section(u'.', -1));
        if (!isRenamed && !SameText(name, former)) {
            (names.contains(former.toCaseFolded()) ? onlyInSets : taken)
                << Format(u"%s получает номер %d, который был у %s", name, was.GlobalId(), former);
            return;
        }
        for (int n = 1; fb->Key() == was.Key() && n <= std::min(was.FieldCount(), fb->FieldCount()); ++n) {
            const TFieldInfo *field = was.FldInfoByIndex(n), *now = fb->FldInfoByIndex(n);
            if (field && now && !SameText(field->Name, now->Name))
                onlyInSets << Format(u"%s.%s получает номер поля %d, который был у %s", name, now->Name, n,
                                     field->Name);
        }
    });
    return taken + onlyInSets;
}

void TellLostEdits(const QString& imageName, const QByteArray& next) {
    const QString builtName = BuiltImageName(imageName);
    if (!QFile::exists(imageName)) return;
    const QByteArray saved = ReadWholeFile(imageName);
    const QByteArray built = QFile::exists(builtName) ? ReadWholeFile(builtName) : QByteArray();
    if (saved == next) return;
    QStringList lost, taken;
    {
        const TQuietLog quiet(llFatal);  // what fails in such a project was told when it was served
        const auto before = LoadProjectFromMemory(saved), now = LoadProjectFromMemory(next);
        if (before && now) taken = TakenNumbers(*before, *now);
        const auto former = built.isEmpty() ? nullptr : LoadProjectFromMemory(built);
        if (before && now && saved != built)
            lost = former ? LostEdits(*former, *before, *now) : LostEdits(*now, *before, *now);
    }
    constexpr int mostLines = 10;
    for (const QString& line : taken.first(std::min<qsizetype>(taken.size(), mostLines))) ShowEngineMessage(line);
    if (taken.size() > mostLines) ShowEngineMessage(Format(u"и ещё %d", taken.size() - mostLines));
    if (!taken.isEmpty())
        ShowEngineMessage(Format(
            u"Наборы графиков идут по номерам, кадры тоже, если прежнего имени больше нет. Если это другие "
            u"машины, дайте им в тексте номера, которых ещё не было, а прежним их собственные (plant show %s.BAK)",
            imageName.chopped(4)));
    if (lost.isEmpty()) return;
    const QString kept = NameAside(imageName);
    if (!QFile::copy(imageName, kept)) throw EInOutError(Format(u"Файл %s не записан", kept));
    ShowEngineMessage(Format(built.isEmpty() ? u"Прежний проект не такой, как текст, и остаётся в %s"
                                             : u"Сохранено на рабочих станциях, но в тексте этого нет. Прежний проект "
                                               u"остаётся в %s",
                             kept));
    for (const QString& line : lost) ShowEngineMessage(line);
}
