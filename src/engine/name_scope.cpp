#include "engine/name_scope.h"

#include "base/format.h"
#include "engine/data_container.h"
#include "engine/level.h"
#include "engine/naming.h"
#include "engine/project.h"

TFBAddr FindFieldInVectors(const TFB& fb, QStringView name, QString* text) {
    const TDevice& dev = *fb.Device();
    for (const TFBData* data : dev.VectorList) {
        const int k = data->FieldNumberByName(name);
        if (k == 0) continue;
        TFBAddr a(data->AgrNo, data->Index, k);
        if (text) *text = dev.RefToText(a);
        // A container of the upper level is no help to a block of the lower one: it takes the field behind the copy.
        const TFBAddr behind = data->LinksFields() ? data->RefAt(data->MapDataField(k)) : TFBAddr();
        const TFB* source = behind.Field ? dev.FBByAddr(behind) : nullptr;
        if (source && source->Device() == &dev && FBOnlyOnUpperLevel(data) && !FBOnlyOnUpperLevel(&fb) &&
            !FBOnlyOnUpperLevel(source))
            a = {source->AgrNo, source->Index, int(behind.Field)};
        return a;
    }
    return {};
}

namespace {

// Tries one reading after the other and keeps the text of the last.
struct TReadings {
    QString Tried;
    TFBAddr Found;

    template <class Parse>
    bool Field(const QString& text, Parse&& parse) {
        Tried = text;
        Found = parse(text);
        return Found.Field != 0;
    }
};

}  // namespace

TFBAddr ResolveFieldRefText(const TFB& fb, const QString& text, QString* resolved) {
    TDevice& dev = *fb.Device();
    const TAgr* agr = fb.Aggregate();
    const TProject& project = *fb.Project();
    const auto local = [&](const QString& t) { return dev.ParseFieldRef(t); };
    const auto anywhere = [&](const QString& t) { return project.TextToFieldRef(&dev, t); };
    const auto block = [&](const QString& t) { return project.TextToFBRef(&dev, t); };
    const QString inAggregate = agr ? agr->Name() + u'.' + text : text;

    TReadings r;
    const auto bareName = [&] {
        if (r.Field(dev.FBName(&fb) + u'.' + text, local)) return;
        if (r.Field(text, [&](const QString& t) { return FindFieldInVectors(fb, t, &r.Tried); })) return;
        for (int m = 1; agr && m <= agr->ChildCount(); ++m) {
            const auto* data = dynamic_cast<const TFBData*>(agr->Member(m));
            if (data && data->DataFlagA && r.Field(dev.FBName(data) + u'.' + text, local)) return;
        }
        if (r.Field(text, local) || r.Field(text, block) || r.Found) return;
        r.Field(inAggregate, [&](const QString& t) { return dev.ParseFBRef(t); });
    };
    switch (text.count(u'.')) {
        case 0: bareName(); break;
        case 1:
            if (!r.Field(text, local) && !r.Field(text, anywhere) && !r.Field(inAggregate, local)) r.Field(text, block);
            break;
        case 2:
            if (!r.Field(text, local) && !r.Found) r.Field(text, anywhere);
            break;
        default: r.Field(text, anywhere);
    }
    // The name of a field may hold a dot itself, as "Cond003.GoOn" of a step does.
    if (!r.Found && text.contains(u'.')) {
        TReadings dotted;
        if (dotted.Field(dev.FBName(&fb) + u'.' + text, local) || dotted.Field(inAggregate, local)) r = dotted;
    }
    if (resolved) *resolved = r.Tried;
    return r.Found;
}

TFBAddr ResolveFBRefText(const TFB& fb, const QString& text) {
    const TAgr* agr = fb.Aggregate();
    const TFBAddr found = fb.Project()->TextToFBRef(fb.Device(), text);
    return found || !agr || text.contains(u'.') ? found : fb.Device()->ParseFBRef(agr->Name() + u'.' + text);
}

QString ListDuplicateFieldNames(const std::vector<const TFB*>& blocks) {
    struct TPlace {
        const TFB* FB;
        int Field;
    };
    QString messages;
    QHash<QString, TPlace> names;
    for (const TFB* fb : blocks)
        for (int i = 1; i <= fb->FieldCount(); ++i) {
            const QString name = fb->FieldName(i), key = name.toCaseFolded();
            if (const auto it = names.constFind(key); it == names.cend())
                names.insert(key, {fb, i});
            else
                AddLine(messages, Format(u"Имя поля %d (%s) в %s совпадает с именем поля %d (%s) в %s", i, name,
                                         DescribeFB(fb), it->Field, it->FB->FieldName(it->Field), DescribeFB(it->FB)));
        }
    return messages;
}

QString FindFieldNameClashes(const TFB& fb) {
    const TDevice* dev = fb.Device();
    const TAgr* agr = fb.Aggregate();
    Assert(dev && agr && fb.GlobalId());
    const auto other = [&](const TFB* f) { return f->GlobalId() != fb.GlobalId(); };
    std::vector<const TFB*> blocks;
    for (const TFBData* data : dev->VectorList)
        if (other(data)) blocks.push_back(data);
    blocks.push_back(dev);
    for (int m = 1; m <= agr->ChildCount(); ++m)
        if (const auto* data = dynamic_cast<const TFBData*>(agr->Member(m));
            data && data->DataFlagA && !data->InVectorList() && other(data))
            blocks.push_back(data);
    // The last, so that each clash names a field of the block itself and what it hides.
    blocks.push_back(&fb);
    return ListDuplicateFieldNames(blocks);
}
