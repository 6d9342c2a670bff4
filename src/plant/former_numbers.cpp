#include "plant/former_numbers.h"

#include <ranges>

#include <QFile>

#include "base/disk_file.h"
#include "base/format.h"
#include "base/log.h"
#include "engine/project_loader.h"
#include "plant/lost_edits.h"

namespace {

using TBlocks = std::vector<const TFB*>;

const TFB* OwnerOf(const TFB& fb) {
    if (fb.Kind == fkController) return nullptr;
    return fb.Kind == fkAggregate ? static_cast<const TFB*>(fb.Device()) : fb.Aggregate();
}

QHash<const TFB*, TBlocks> ByOwner(TProject& project) {
    QHash<const TFB*, TBlocks> parts;
    project.ForEachFB([&parts](const TFB& fb) { parts[OwnerOf(fb)].push_back(&fb); });
    return parts;
}

QString NameOf(const TFB* fb) {
    return fb->Name().toCaseFolded();
}

// Pairs the blocks of one owner: those of one name, and a renamed one with that in whose place it stands, if the place
// is the same whether one counts from the known neighbour before it or from the one behind it.
void Pair(const TBlocks& before, const TBlocks& now, auto isRenamed, QHash<const TFB*, const TFB*>& formerOf) {
    QHash<QString, int> left;  // places, from 1
    for (int place = 0; const TFB* fb : before) left.insert(NameOf(fb), ++place);
    std::vector<int> known;
    for (const TFB* fb : now) known.push_back(left.take(NameOf(fb)));
    std::vector<int> fromBehind = known;
    for (int next = int(before.size()) + 1; int& place : fromBehind | std::views::reverse)
        next = place = place ? place : next - 1;
    int place = 0;
    for (size_t i = 0; i < now.size(); ++i) {
        place = known[i] ? known[i] : place + 1;
        if (place != fromBehind[i]) continue;
        const TFB* was = before[size_t(place) - 1];
        if (known[i] || (left.contains(NameOf(was)) && isRenamed(*now[i], *was))) formerOf.insert(now[i], was);
    }
}

}  // namespace

TFormerNumbers::TFormerNumbers(const QString& imageName) : listName(imageName.chopped(4) + u".numbers"_s) {
    const TQuietLog quiet(llFatal);  // what fails in such a project was told when it was served
    // Where the image has been cleared away or is damaged, there is still the one that was built.
    for (const QString& name : {imageName, BuiltImageName(imageName)})
        if (!former && QFile::exists(name)) former = LoadProjectFromMemory(ReadWholeFile(name));
    if (!former || !QFile::exists(listName)) return;
    for (const QString& line : QString::fromUtf8(ReadWholeFile(listName)).split(u'\n', Qt::SkipEmptyParts)) {
        const int number = line.section(u' ', 0, 0).toInt();
        if (number == 0) {
            for (const QString& written : line.split(u' ')) stoodInText.insert(written.toInt());
            continue;
        }
        // An image that was built elsewhere and copied here may have given it to another block.
        if (!former->FBByGlobalId(number)) gone.insert(line.section(u' ', 1), number);
    }
}

void TFormerNumbers::GiveTo(TProject& next, const std::set<int>& written, const TWorksAs& worksAs) const {
    inText = written;
    if (!former) return;
    const auto numberOfGone = [&](const TFB& fb) { return gone.value(next.GetFullFBName(&fb).toCaseFolded()); };
    const auto isRenamed = [&](const TFB& fb, const TFB& was) {
        if (was.Kind != fb.Kind || was.Type != fb.Type) return false;
        if (written.contains(fb.GlobalId())) return was.GlobalId() == fb.GlobalId();
        // On the same output there is the same machine. For all else: who renames a block leaves its number beside it,
        // so one that stood in the text has gone with its block. But who begins with a numbered example may take the
        // numbers out, that of the aggregate too.
        const TFB* owner = OwnerOf(fb);
        const bool hasGone = stoodInText.contains(was.GlobalId()) && owner && written.contains(owner->GlobalId());
        return !numberOfGone(fb) && worksAs(fb, was).value_or(!hasGone);
    };
    const auto before = ByOwner(*former), now = ByOwner(next);
    QHash<const TFB*, const TFB*> formerOf;
    Pair(before.value(nullptr), now.value(nullptr), isRenamed, formerOf);
    next.ForEachFB([&](const TFB& owner) {
        if (const TFB* was = formerOf.value(&owner)) Pair(before.value(was), now.value(&owner), isRenamed, formerOf);
    });

    std::set<int> taken = written;
    int highest = std::max(written.empty() ? 0 : *written.rbegin(), former->MaxGlobalId());
    for (const int number : gone) highest = std::max(highest, number);
    next.ForEachFB([&](TFB& fb) {
        if (!written.contains(fb.GlobalId())) {
            const TFB* was = formerOf.value(&fb);
            int number = was ? was->GlobalId() : numberOfGone(fb);
            if (!number || !taken.insert(number).second) number = highest < 65535 ? ++highest : 0;  // 0: any, if left
            fb.SetGlobalId(quint16(number));
        }
        if (fb.Kind == fkAggregate) static_cast<TAgr&>(fb).MasterId = fb.Device()->GlobalId();
    });
}

void TFormerNumbers::NoteGone(const TProject& next) {
    const auto note = [this](const TFB& fb) { gone.insert(former->GetFullFBName(&fb).toCaseFolded(), fb.GlobalId()); };
    if (former) former->ForEachFB(note);
    QStringList lines(u"0"_s);  // what stands in the text, and then who has gone
    for (const int number : inText) lines[0] += Format(u" %d", number);
    for (const auto& [name, number] : gone.asKeyValueRange())
        if (!next.FBByGlobalId(number)) lines << Format(u"%d %s", number, name);
    WriteWholeFile(listName, lines.join(u'\n').toUtf8());
}
