// The project image. Structure sections make every block, value sections fill them, so a reference always finds its
// target. A record that cannot be read is shown once; only the node that runs the plant then goes on without the block.
#include "engine/image.h"

#include <algorithm>

#include "base/format.h"
#include "base/log.h"
#include "engine/catalogue.h"
#include "engine/naming.h"
#include "engine/project.h"
#include "engine/registry.h"

namespace {

// Passes over a record without its block. It notes which bytes are values that change while a plant runs, and the
// numbers and names of the fields.
class TRecordSkipper {
public:
    using TSpans = std::vector<TImageLayout::TSpan>;
    using TNames = std::vector<std::pair<int, QByteArrayView>>;
    TRecordSkipper(TByteReader& file, quint32 flags, TSpans* values = nullptr, TNames* names = nullptr)
        : file(file), flags(flags), values(values), names(names) {}
    void Skip() { flags& sfValues ? SkipValues() : SkipStructure(); }

private:
    template <class Fn>
    void Value(Fn skip) {
        const qsizetype begin = file.Pos();
        skip();
        if (values && file.Pos() > begin) values->push_back({begin, file.Pos()});
    }
    void Changing(qsizetype size) {
        Value([&] { file.Skip(size); });
    }

    void SkipPreBlock() {
        if (!file.AtEnd() && TByteReader(file).U8() == 255) ReadPreBlock(file);
    }

    // Modules put theirs into another form: perhaps the channels' names, then what the kind of channel needs. Its
    // version is also its length; floats have none.
    void SkipModuleDefinitions(int type) {
        constexpr quint8 namesFollow = 254;
        const quint8 mark = !(flags & sfNames) || file.AtEnd() ? 0 : TByteReader(file).U8();
        if (mark < namesFollow) return;
        file.Skip(1);
        if (mark == namesFollow) file.SkipLongStr();
        if (type != kyRealInputs.Type && type != kyRealOutputs.Type) file.Skip(file.U16());
    }

    void SkipStructure() {
        const int kind = file.U16(), type = file.U16();
        file.Skip(4);
        Changing(2);  // flags
        const bool agr = kind == fkAggregate;
        if (agr && (flags & sfMasters)) file.Skip(2);
        if (flags & sfGlobalIds) file.SkipLongStr(), file.Skip(2);
        if (flags & sfGroups) {
            file.Skip(1);
            if (agr)
                for (int left = file.U8(); left > 0; --left) file.SkipLongStr();
        }
        if (agr && (flags & sfAgrTexts)) file.SkipLongStr();
        if (flags & sfNames) file.SkipLongStr(), file.SkipLongStr();
        if (flags & sfTrustModes) Changing(flags & sfWideModes ? 4 : 2);
        if (flags & (sfAccessMask | sfStateLevels)) Changing(flags & sfWideModes ? 2 : 1);
        if (flags & sfAccessMask) file.Skip(8);
        if (!(flags & sfRefsFirst)) return;
        if (kind == fkModule)
            SkipModuleDefinitions(type);
        else
            SkipPreBlock();
    }

    void SkipValues() {
        if (!(flags & sfRefsFirst)) SkipPreBlock();
        for (int left = file.U8(); left > 0; --left) {
            file.Skip(4);
            if (flags & sfRefNames) file.SkipLongStr();
            if (flags & sfRefTexts) file.SkipLongStr();
        }
        const int fields = file.U8();
        if (fields > 0 && !(flags & sfNames)) {
            ShowEngineMessage(u"Невозможно пропустить значения полей ФБ в файле данных нижнего уровня"_s);
            throw EAbort();
        }
        for (int left = fields; left > 0; --left) {
            const int n = file.U8();
            const QByteArrayView name = file.LongBytes();
            if (names) names->emplace_back(n, name);
            const int kind = file.U8();
            if (kind >= StorageCount)
                throw EError(u"Невозможно пропустить значения полей ФБ из-за неверного типа данных"_s);
            Value([&] { SkipFieldValue(file, TStorage(kind), flags); });
        }
        if (flags & sfNames) file.Skip(file.U8() * (flags & sfStateLevels ? 4 : 2));
        Value([&] { file.Skip(file.U16()); });
    }

    TByteReader& file;
    const quint32 flags;
    TSpans* const values;
    TNames* const names;
};

class TSectionReader {
public:
    TSectionReader(TDevice& dev, TByteReader& file) : dev(dev), file(file), flags(file.U32()) {
        Assert(!(flags & sfForeign));
    }
    void Read() {
        for (int left = file.U16(); left > 0; --left) Record();
    }

private:
    bool Values() const { return flags & sfValues; }

    void Record() {
        const qsizetype start = file.Pos();
        const int agrBefore = previousAgr;
        TFBAddr key;
        TFB* fb = nullptr;
        made = false;
        try {
            key = ReadKey();
            fb = dev.FBByAddr(key);
            if (fb && key.Agr != TFBAddr::Controller)
                Assert(fb->AgrNo == key.Agr && fb->Index == key.Index,
                       u"Wrong Ref="_s + AddressText(key) + u" FB "_s + NameWithType(*fb));
            if (Values())
                ReadValues(fb);
            else
                ReadStructure(key, fb);
        } catch (const EAbort&) {
            throw;
        } catch (const EError& e) {
            ShowEngineMessage(Format(u"На %s проходе не удалось загрузить %s из-за ошибки:\r\n<%s>.",
                                     Values() ? u"втором" : u"первом",
                                     fb ? DescribeFB(fb) : u"ФБ "_s + AddressText(key), e.Message));
            if (dev.NodeRole() != nrRunner) throw EAbort();
            if (made) Place(key, nullptr);  // half a block must not run
            file.Seek(start);
            previousAgr = agrBefore;
            ReadKey();
            TRecordSkipper(file, flags).Skip();
        }
    }

    TFBAddr ReadKey() {
        TFBAddr key = TFBAddr::FromRaw(file.U32());
        Assert(key.Field == 0, u"Неверный адрес ФБ "_s + AddressText(key));
        if (key.Agr == TFBAddr::Controller) {
            // The section says which controller it is, and some writers leave the number out.
            Assert(key.Index == 0 || key.Index == dev.Index, u"Неверный номер контроллера "_s + AddressText(key));
            previousAgr = 0;
            return key;
        }
        if (key.Agr == 0 || key.Agr == TFBAddr::SameAgr) key.Agr = quint8(previousAgr);
        Assert(key.Agr >= 1 && key.Agr <= MaxAggregates, u"Неверный номер агрегата "_s + AddressText(key));
        previousAgr = key.Agr;
        return key;
    }

    void ReadStructure(TFBAddr key, TFB*& fb) {
        const TFBKey type{file.U16(), file.U16(), file.U16()};
        const int children = file.U16();
        const quint16 stored = file.U16();
        const quint16 master = type.Kind == fkAggregate && (flags & sfMasters) ? file.U16() : 0;

        if (fb && fb->Key() != type) {
            Assert(fb != &dev, u"Неверный тип контроллера "_s + TypeKeyText(type));
            ReportFixedMember(key, *fb, type);
            fb = nullptr;
        }
        if (!fb) fb = Create(key, type);

        fb->Flags = MergeFBFlags(fb->Flags, stored);
        if (children != fb->ChildCount()) fb->SetChildCount(children);
        quint16 id = 0;
        if (flags & sfGlobalIds) {
            file.SkipLongStr();
            id = file.U16();
        }
        fb->SetGlobalId(id);
        const bool fresh = fb->States.empty();
        if (fresh && last.Suit(*fb)) fb->States = last.States;
        fb->InitFields();
        if (fresh) last.Keep(*fb);

        TAgr* agr = type.Kind == fkAggregate ? static_cast<TAgr*>(fb) : nullptr;
        if (agr && (flags & sfMasters)) agr->MasterId = master;
        if (flags & sfGroups) {
            fb->Group = file.U8();
            if (agr) ReadGroupNames(*agr);
        }
        if (agr && (flags & sfAgrTexts))
            if (const QString text = file.LongStr(); !text.isEmpty()) agr->AgrTexts = text.split(u"\r\n"_s);
        if (flags & sfNames) {
            fb->SetName(file.LongStr());
            fb->Comment = file.LongStr();
        } else {
            fb->SetName(DefaultFBName(*fb));
        }
        if (flags & sfTrustModes) fb->RefModes = flags & sfWideModes ? file.U32() : file.U16();
        if (flags & (sfAccessMask | sfStateLevels)) fb->RefLockMask = flags & sfWideModes ? file.U16() : file.U8();
        if (flags & sfAccessMask) {
            const quint64 mask = file.Get<quint64>();
            for (int n = 1; n <= std::min(fb->FieldCount(), 64); ++n)
                fb->States[size_t(n - 1)].Level =
                    mask >> (n - 1) & 1 ? smEditor : AccessLevelForType(fb->FieldDataType(n));
        }
        if (flags & sfRefsFirst) fb->BeforeLoadFields(file, flags);
    }

    void ReportFixedMember(TFBAddr key, const TFB& fb, TFBKey stored) const {
        const TAgr* agr = key.Index ? dev.Agr(key.Agr) : nullptr;
        if (!agr || agr->FixedMemberCount() < int(key.Index)) return;
        ShowEngineMessage(
            Format(u"Неверный тип ФБ %s (%s) в табличном агрегате %s.\r\nДолжен быть тип %s, а в проекте "
                   u"записан тип %s\r\nНе забудьте реконструировать ФБ!",
                   dev.Name() + u'.' + fb.Name(), AddressText(key), dev.Name() + u'.' + agr->Name(),
                   FBTypeText(fb.Key()), FBTypeText(stored)));
    }

    TFB* Create(TFBAddr key, TFBKey type) {
        const TAgr* owner = key.Index ? dev.Agr(key.Agr) : nullptr;
        Assert(key.Agr != TFBAddr::Controller && (key.Index == 0 || (owner && int(key.Index) <= owner->ChildCount())),
               u"Нет места для ФБ "_s + AddressText(key));
        TFBPtr block = CreateRegisteredFB(dev, key, type);
        TFB* fb = block.get();
        Place(key, std::move(block));
        made = true;
        return fb;
    }

    void Place(TFBAddr key, TFBPtr fb) {
        if (key.Index)
            dev.Agr(key.Agr)->SetMember(key.Index, std::move(fb));
        else
            dev.SetAgr(key.Agr, TFBOwner<TAgr>(static_cast<TAgr*>(fb.release())));
    }

    // The first group is always there; older files hold it among the names.
    void ReadGroupNames(TAgr& agr) {
        agr.GroupNames.resize(1);
        for (int left = file.U8(), i = 0; left > 0; --left, ++i) {
            const QString name = file.LongStr();
            if (i > 0 || name != agr.GroupNames[0]) agr.GroupNames << name;
        }
    }

    void ReadValues(TFB* fb) {
        if (!fb) return TRecordSkipper(file, flags).Skip();
        if (!(flags & sfRefsFirst)) fb->BeforeLoadFields(file, flags);
        LoadFBFields(file, *fb, flags, &last);
        if (fb->Kind == fkAggregate && (flags & sfMasters)) {
            TAgr& agr = static_cast<TAgr&>(*fb);
            agr.SetMasterAgr(agr.MasterId);
        }
        if (!fb->TypeInfo().BoundByRows) fb->InitRefs();  // the others are bound once, when all are read
        LoadExtraBlock(file, *fb, flags);
    }

    TDevice& dev;
    TByteReader& file;
    const quint32 flags;
    int previousAgr = 0;
    TLastStates last;
    bool made = false;  // by the record that is being read
};

// Packages and archives name a block by its GlobalId alone: with one taken twice, a value would land in another block.
void CheckGlobalIds(TProject& project) {
    project.ForEachFB([&project](const TFB& fb) {
        const TFB* holder = project.FBByGlobalId(fb.GlobalId());
        if (holder == &fb) return;
        throw EError(
            Format(u"У %s и %s один GlobalId = %u. ОБЯЗАТЕЛЬНО выполните переустановку GlobalId, а затем "
                   u"исправьте структуру агрегатов",
                   project.GetFullFBName(&fb), project.GetFullFBName(holder), fb.GlobalId()));
    });
}

// ── Writing ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void WriteStructure(TByteWriter& file, TFB& fb) {
    file.U16(fb.Kind);
    file.U16(fb.Type);
    file.U16(fb.Version);
    file.U16(quint16(fb.ChildCount()));
    file.U16(fb.Flags & (TypeFBFlags | StoredFBFlags));
    const TAgr* agr = fb.Kind == fkAggregate ? static_cast<const TAgr*>(&fb) : nullptr;
    if (agr) file.U16(agr->MasterId);
    file.U16(0);
    file.U16(fb.GlobalId());
    file.U8(fb.Group);
    if (agr) {
        file.U8(quint8(agr->GroupNames.size() - 1));
        for (const QString& name : agr->GroupNames.mid(1)) file.LongStr(name);
        file.LongStr(agr->AgrTexts.join(u"\r\n"_s));
    }
    file.LongStr(fb.Name());
    file.LongStr(fb.Comment);
    file.U32(fb.RefModes);
    file.U16(fb.RefLockMask);
    fb.BeforeSaveFields(file, sfProject);
}

void WriteSection(TByteWriter& file, TDevice& dev, quint32 flags) {
    file.U32(flags);
    const qsizetype countAt = file.Pos();
    file.U16(0);
    int count = 0;
    dev.ForEachFB([&](TFB& fb) {
        // A member names its aggregate only through the record before it.
        const bool member = fb.Kind != fkController && fb.Index != 0;
        file.U32(TFBAddr(member ? 0 : fb.AgrNo, fb.Index).Raw());
        if (flags & sfValues) {
            SaveFBFields(file, fb, flags);
            SaveExtraBlock(file, fb, flags);
        } else {
            WriteStructure(file, fb);
        }
        ++count;
    });
    Assert(count <= 0xFFFF, u"Слишком много ФБ в контроллере "_s + dev.Name());
    file.PutAt<quint16>(countAt, quint16(count));
}

}  // namespace

void ReadProjectImage(TProject& project, TByteReader& file) {
    if (file.Left() < 4 || file.U32() != ImageMagic) {
        ShowEngineMessage(u"Неверный формат QXP-файла"_s);
        throw EAbort();
    }
    const int count = file.U8();
    Assert(count >= 1 && count <= MaxControllers, Format(u"Неверное количество контроллеров: %d", count));
    // All at once, so that none needs a GlobalId beyond those of the file.
    for (int i = 1; i <= count; ++i) project.AddDevice(i);
    for (int i = 1; i <= count; ++i) TSectionReader(*project.Dev(i), file).Read();
    CheckGlobalIds(project);
    for (int i = 1; i <= count; ++i) TSectionReader(*project.Dev(i), file).Read();
}

QByteArray WriteProjectImage(TProject& project) {
    TByteWriter file;
    file.U32(ImageMagic);
    const int count = project.ControllerCount();
    file.U8(quint8(count));
    for (int i = 1; i <= count; ++i) WriteSection(file, *project.Dev(i), sfProject);
    for (int i = 1; i <= count; ++i) WriteSection(file, *project.Dev(i), sfProject | sfValues);
    return file.Release();
}

// ── The layout of an image ──────────────────────────────────────────────────────────────────────────────────────────

TImageLayout::TImageLayout(const QByteArray& bytes) : image(bytes) {
    TByteReader file(image);
    if (file.U32() != ImageMagic) throw EError(u"Неверный формат QXP-файла"_s);
    for (int left = 2 * file.U8(); left > 0; --left) {
        const quint32 flags = file.U32();
        for (int records = file.U16(); records > 0; --records) {
            file.Skip(4);
            TRecordSkipper(file, flags, &values).Skip();
        }
    }
    qsizetype from = 0;
    for (const auto& [begin, end] : values) {
        sum = qHashBits(image.constData() + from, size_t(begin - from), sum);
        from = end;
    }
    sum = qHashBits(image.constData() + from, size_t(image.size() - from), sum);
}

bool TImageLayout::Fits(QByteArrayView other) const {
    if (other.size() != image.size()) return false;
    auto value = values.begin();
    for (const char *a = image.constData(), *b = other.data(), *end = a + image.size(), *p = a;;) {
        p = std::mismatch(p, end, b + (p - a)).first;
        if (p == end) return true;
        value = std::lower_bound(value, values.end(), p - a,
                                 [](const TSpan& span, qsizetype at) { return span.End <= at; });
        if (value == values.end() || value->Begin > p - a) return false;
        p = a + value->End;
    }
}

// ── Types that have grown

namespace {

// By the number then, from 1; empty when nothing has moved.
std::vector<quint8> FieldsNow(const TFB& fb, const TRecordSkipper::TNames& stored) {
    std::vector<quint8> now{0};
    int other = 0;  // the last of those that an image does not hold
    const auto nextOther = [&] {
        do ++other;
        while (other <= fb.OwnFieldCount && HasProperty(fb.FieldDataType(other), dpStoredSU));
        return other <= fb.FieldCount() ? other : 0;
    };
    bool moved = false;
    constexpr size_t mostFields = 255;  // a damaged image may name them in any order
    for (auto named = stored.begin(); now.size() <= mostFields + 1;) {
        const int then = int(now.size());
        int n = 0;
        if (named != stored.end() && named->first == then) {
            const QByteArrayView name = (named++)->second;
            const TFieldInfo* info = then <= fb.FieldCount() ? fb.FldInfoByIndex(then) : nullptr;
            n = info && Equals1251(info->Name, name) ? then : fb.FieldNumberByName(From1251(name));
        } else if (n = nextOther(); n == 0 && named == stored.end()) {
            return moved ? now : std::vector<quint8>();
        }
        now.push_back(quint8(n));
        moved = moved || n != then;
    }
    return {};
}

}  // namespace

TFieldNumbersThen::TFieldNumbersThen(QByteArrayView image, const TProject& project) try {
    TByteReader file(image);
    if (file.U32() != ImageMagic) return;
    const int count = file.U8();
    for (int section = 0; section < 2 * count; ++section) {
        const TDevice* dev = project.Dev(section % count + 1);
        const quint32 flags = file.U32();
        int agr = 0;
        for (int records = file.U16(); records > 0; --records) {
            TFBAddr key = TFBAddr::FromRaw(file.U32());
            if (key.Agr == 0 || key.Agr == TFBAddr::SameAgr) key.Agr = quint8(agr);
            agr = int(key.Agr);
            TRecordSkipper::TNames names;
            TRecordSkipper(file, flags, nullptr, &names).Skip();
            const TFB* fb = flags & sfValues && dev ? dev->FBByAddr(key) : nullptr;
            if (!fb) continue;
            if (std::vector<quint8> now = FieldsNow(*fb, names); !now.empty())
                moved.emplace(fb->GlobalId(), std::move(now));
        }
    }
} catch (const EError&) {  // a package's type may have a form that nobody else can pass over
}
