#include "blocks/datalink/simulation_tags.h"

#include "base/format.h"
#include "blocks/datalink/imitation_port.h"
#include "blocks/modules/channel_sets.h"
#include "blocks/modules/dispatcher.h"
#include "engine/naming.h"
#include "engine/project.h"

namespace {

struct TSimTag : TDTag {
    const TFB* Owner;
    int Field;
};

// One character for a number; many numbers share one.
char TagChar(int x) {
    if (x >= 0 && x <= 9) return char('0' + x);
    const auto code = quint8((x >> 8 & 255) + (x & 255) + 'A' - 10);
    return char(code <= ' ' ? code + ' ' : code);
}

QByteArray TagChars(std::initializer_list<int> numbers) {
    QByteArray chars;
    for (const int x : numbers) chars += TagChar(x);
    return chars;
}

void AddModuleTags(std::vector<TSimTag>& tags, TFBIO& module) {
    const TFBDisp* bus = module.Dispatcher;
    const QByteArray stem = TagChars({bus ? bus->DispType() : 0, bus ? bus->DispSubtype() : 0, module.UnitNo,
                                      module.UnitType, module.Speed, module.Prop1, module.Prop2});
    if (auto* discrete = dynamic_cast<TFBIOBool*>(&module)) {
        const int word = module.TypeInfo().FindField<&TFBIOBool::Word>();
        tags.push_back({{{stem + TagChar(word), fdtWord}, &discrete->RawWord}, &module, word});
        return;
    }
    for (int i = 1; i <= module.ChannelCount(); ++i)
        tags.push_back({{{stem + TagChar(i), module.ChannelStorageKind()}, module.ChannelValueAddr(i)},
                        &module,
                        TFBIO::ChanNoToFieldNo(i)});
}

// What one side sends the other receives, so both fields go by the name of the first.
void AddPortTag(std::vector<TSimTag>& tags, TImitPort& port, TSimDirection direction) {
    const int send = FieldNo<&TImitPort::Send>(), field = direction == sdWrite ? send : FieldNo<&TImitPort::Recv>();
    const QByteArray name = TagChars({port.PortType, port.Kind, port.Type, port.COMPort, port.Speed}) +
                            To1251(port.Format).leftJustified(2, '_', true) + TagChar(send);
    tags.push_back({{{name, fdtStr}, port.FieldAddr(field)}, &port, field});
}

void CheckDistinct(const std::vector<TSimTag>& tags, const TDevice& dev, TSimDirection direction, TSimLevel level) {
    QHash<QByteArray, const TSimTag*> named;
    for (const TSimTag& tag : tags) {
        const TSimTag* earlier = std::exchange(named[tag.Name], &tag);
        if (!earlier) continue;
        throw ESameSimTags(Format(
            u"При создании DataLink для внешней имитации проекта %s (%s поля %s ФБ %s на %s в контроллере %s) нашлись "
            u"одинаковые имена (%s=%s) тэгов c полем %s ФБ %s",
            dev.Project()->GetName(), direction == sdRead ? u"чтения"_s : u"записи"_s, tag.Owner->FieldName(tag.Field),
            dev.FBName(tag.Owner), SimLevelName(level), dev.Name(), From1251(tag.Name), From1251(earlier->Name),
            earlier->Owner->FieldName(earlier->Field), dev.FBName(earlier->Owner)));
    }
}

// A name without Latin letters has no case, so a letter tells its level.
QString CaseName(QString name, TSimLevel level) {
    bool hasCase = false;
    for (QChar& c : name) {
        if (c.unicode() > 'z' || !c.isLetter()) continue;
        c = level == slUpper ? c.toUpper() : c.toLower();
        hasCase = true;
    }
    if (hasCase) return name;
    name = name.leftJustified(2, u'_');
    name[name[0] == u'_' ? 1 : 0] = level == slUpper ? u'H' : u'L';
    return name;
}

}  // namespace

// Not FBOnlyOnUpperLevel: the level becomes part of the tags' names on the wire, where a controller that is wholly
// upper counts for nothing.
TSimLevel SimLevelOf(const TFB& fb) {
    const TAgr* agr = fb.Aggregate();
    return fb.DevNo() == 0 || fb.HasFlag(fbUpperOnly) || (agr && agr->HasFlag(fbUpperOnly)) ? slUpper : slLower;
}

QString SimLevelName(TSimLevel level) {
    return level == slUpper ? u"СУ"_s : u"НУ"_s;
}

QString SimLinkName(const QString& controller, TSimDirection direction, TSimLevel level) {
    QString name = ToggleUnderscorePrefix(controller.left(DLinkNameLength)).left(DLinkNameLength);
    if (direction == sdWrite) name = ToggleUnderscorePrefix(name).left(DLinkNameLength);
    return CaseName(name, level);
}

std::vector<TDTag> BuildTagList(TDevice& dev, TSimDirection direction, TSimLevel level) {
    std::vector<TSimTag> tags;
    dev.ForEachFB([&](TFB& fb) {
        if (SimLevelOf(fb) != level) return;
        if (auto* module = dynamic_cast<TFBIO*>(&fb); module && module->IsOutputModule() == (direction == sdWrite))
            AddModuleTags(tags, *module);
        if (auto* port = dynamic_cast<TImitPort*>(&fb)) AddPortTag(tags, *port, direction);
    });
    CheckDistinct(tags, dev, direction, level);
    return {tags.begin(), tags.end()};
}
