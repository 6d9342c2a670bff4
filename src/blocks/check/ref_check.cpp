// Where references lead, and who reads and writes the channels of the modules.
#include "blocks/calc/declarator.h"
#include "blocks/check/checks.h"
#include "blocks/check/mirrors.h"
#include "engine/level.h"
#include "engine/naming.h"
#include "engine/registry.h"

namespace {

// The block under check may be a working copy, while references lead to the live one.
bool IsSameBlock(const TFB* a, const TFB* b) {
    return a && b && a->GlobalId() == b->GlobalId();
}

// What a reference leads to.
struct TRefEnd : TTarget {
    int Field = 0;

    TRefEnd(const TFB& from, int n) : TTarget(from.RefTarget(n)), Field(from.RefAt(n).Field) {}
    TRefEnd Behind() const { return {*FB, RefBehind(*FB, Field)}; }  // without a Value where nothing is
    bool IsChannel() const { return Value && FB->Kind == fkModule && Field > FB->FieldCount(); }
    bool IsReadOnly() const {
        return Info && !HasProperty(Info->DataType, dpSetByUpperLevel) && !HasProperty(Info->DataType, dpSetByOthers);
    }
};

// One reference that is not empty.
class TRefCheck {
public:
    TRefCheck(TFB& fb, int n, TFindings& findings)
        : fb(fb), n(n), info(*fb.RefInfo(n)), end(fb, n), findings(findings) {}

    void Run() {
        const bool sentDown = !FBOnlyOnUpperLevel(&fb) && !IsUpperLevelRef(info.Access);
        if (sentDown && fb.RefAt(n).Agr == TFBAddr::Global && (!end.FB || end.FB->Device() != fb.Device()))
            Tell(u"В %s ссылается на ФБ %s в другом контроллере, что недопустимо на НУ");
        if (!end.FB || (NamesField() && !end.Value)) {
            CheckLostTarget();
            return Tell(u"%s назначена НЕКОРРЕКТНАЯ ссылка на %s");
        }

        const bool storageFits = !NamesField() || CheckStorage();
        if (NamesField() && IsWritingRef(info.Access)) CheckWritable();
        if (CheckBlockType() && storageFits) CheckOwnRule();
        if (sentDown) CheckOnLowerLevel();
        const bool runsOnSU = !fb.HasFlag(fbLowerOnly) && !(fb.Aggregate() && fb.Aggregate()->HasFlag(fbLowerOnly));
        if (runsOnSU && info.Access != acOptionalNoValue && info.Access != acRequiredNoValue) CheckOnUpperLevel();
    }

private:
    // Every message begins with the reference and its text.
    template <class... T>
    void Tell(QStringView pattern, const T&... more) {
        findings.Add(pattern, DescribeFBRef(fb, n), Text(), more...);
    }
    QString Text() const { return fb.Device()->RefToText(fb.RefAt(n)); }
    bool NamesField() const {
        return info.Kind != rkFB && (end.Field != 0 || (info.Kind != rkFBCalc && info.Kind != rkAny));
    }

    bool CheckStorage() {
        if (RefKindAdmits(info.Kind, end.Storage)) return true;
        // An alarm that is only named is a Boolean as often as a byte.
        if (info.Access == acRequiredNoValue && info.Kind == rkByte && end.Storage == fdtBool) return true;
        const TRefEnd behind = end.Behind();
        if (behind.Value && RefKindAdmits(info.Kind, behind.Storage)) return true;
        findings.Add(u"%s типа \"%s\" ссылается на поле %s неподходящего типа \"%s\"", DescribeFBRef(fb, n),
                     QString::fromUtf16(RefKindNames[info.Kind]), Text(),
                     QString::fromUtf16(StorageNames[behind.Value ? behind.Storage : end.Storage]));
        return false;
    }

    // A program may write whatever belongs to its own block, and an instance what belongs to its template.
    bool WritesItsOwn() const {
        if (!IsMirror(fb)) return IsSameBlock(end.FB, &fb) && fb.GetCalc();
        return (n > fb.OwnFieldCount && IsSameBlock(end.FB, &fb)) ||
               (fb.Is(kyCalcInstance) && IsSameBlock(end.FB, fb.RefTarget(TDataClass::ClassSlot).FB));
    }

    void CheckWritable() {
        if (!end.IsReadOnly() || WritesItsOwn()) return;
        if (const TRefEnd behind = end.Behind(); behind.Value && !behind.IsReadOnly()) return;
        Tell(
            u"%s ссылается на поле только для чтения %s (доступ \"%s\"), а должна указывать на поле, в которое "
            u"разрешена запись",
            QString::fromUtf16(DataTypeNames[end.Info->DataType]));
    }

    bool CheckBlockType() {
        if (info.Kind != rkFB && info.Kind != rkFBCalc) return true;
        if (FBMatchesKindType(*end.FB, info.TargetKind, info.TargetType)) return true;
        Tell(u"%s ссылается на ФБ неверного типа или подтипа %s");
        return false;
    }

    void CheckOwnRule() {
        QString reason;
        if (info.Check && !info.Check(*end.FB, reason) && !reason.isEmpty()) Tell(u"%s ссылается на %s - %s", reason);
    }

    // The own rule of a reference judges a block; a declarator also says what should have been there.
    void CheckLostTarget() {
        const auto* library = dynamic_cast<const TDeclare*>(&fb);
        const QString reason = library && !end.FB ? library->RefusalOf(n, fb.RefAt(n)) : QString();
        if (!reason.isEmpty()) Tell(u"%s ссылается на %s - %s", reason);
    }

    void CheckOnLowerLevel() {
        if (FBOnlyOnUpperLevel(end.FB))
            Tell(u"%s ссылается на ФБ %s, отсутствующий на НУ");
        else if (end.Info && HasProperty(end.Info->DataType, dpNotOnNU))
            Tell(u"%s ссылается на поле %s, отсутствующее на НУ");
    }

    void CheckOnUpperLevel() {
        if (!NamesField()) {
            if (!FBServedOnSU(*end.FB)) Tell(u"%s ссылается на ФБ %s, не выполняющийся на CУ");
        } else if (!FBOnlyOnUpperLevel(end.FB) && !ValueReachesSU(*end.FB, end.Field)) {
            if (const TRefEnd behind = end.Behind(); !behind.Value || !ValueReachesSU(*behind.FB, behind.Field))
                Tell(u"%s ссылается на поле %s, которое не получает значения на СУ");
        }
    }

    TFB& fb;
    const int n;
    const TRefInfo info;
    const TRefEnd end;
    TFindings& findings;
};

QString ChannelText(const std::pair<const TFB*, int>& channel) {
    const auto& [module, field] = channel;
    return module->Device()->Name() + u'.' + module->Device()->RefBytesToText(module->AddrAs({}, field));
}

}  // namespace

void CheckReferences(TFB& fb, TFindings& findings) {
    for (int n = 1; n <= fb.RefCount(); ++n) {
        const TRefInfo* info = fb.RefInfo(n);
        if (!info) continue;
        if (fb.RefAt(n))
            TRefCheck(fb, n, findings).Run();
        else if (IsRequiredRef(info->Access) && !IsBuiltInMember(fb))
            findings.Add(u"НЕ назначена обязательная ссылка для %s", DescribeFBRef(fb, n));
    }
}

// ── Channels ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TChannelCheck::operator()(TFB& fb, TFindings& findings) {
    for (int n = 1; fb.Kind != fkMonitor && n <= fb.RefCount(); ++n) {
        const TRefInfo* info = fb.RefAt(n) ? fb.RefInfo(n) : nullptr;
        if (!info) continue;
        const bool writes = IsWritingRef(info->Access);
        const TRefEnd end(fb, n);
        if (!end.Value) continue;
        if (const TChannel channel{end.FB, end.Field}; end.IsChannel()) {
            if (writes)
                AddWriter(channel, {&fb, n}, findings);
            else if (const auto [first, isNew] = readers.insert({channel, {&fb, n}}); !isNew)
                findings.Add(
                    u"%s ссылается на канал %s, на который уже ссылается %s. Если нужно ссылаться несколько раз, "
                    u"используйте коммутатор данных.",
                    DescribeFBRef(fb, n), ChannelText(channel), DescribeFBRef(*first->second.FB, first->second.Ref));
        } else if (const TRefEnd behind = end.Behind(); writes && behind.IsChannel()) {
            AddWriter({behind.FB, behind.Field}, {&fb, n, end.FB, end.Field}, findings);
        }
    }
}

bool TChannelCheck::TUser::WritesThrough(const TUser& other) const {
    return IsSameBlock(Container, other.FB) && RefBehind(*Container, Field) == other.Ref;
}

// A container and whoever writes its field are one writer, unless the upper level sends that field down as well.
void TChannelCheck::AddWriter(const TChannel& channel, const TUser& writer, TFindings& findings) {
    const auto [place, isNew] = writers.insert({channel, writer});
    if (isNew) return;
    const TUser& first = place->second;
    const auto tell = [&](QStringView pattern) {
        findings.Add(pattern, DescribeFBRef(*writer.FB, writer.Ref), ChannelText(channel),
                     DescribeFBRef(*first.FB, first.Ref));
    };
    const TUser* through = writer.WritesThrough(first) ? &writer : first.WritesThrough(writer) ? &first : nullptr;
    if (!through) return tell(u"%s ПЕРЕЗАПИСЫВАЕТ канал %s в который уже пишет %s");
    const TDataType type = through->Container->FieldDataType(through->Field);
    const bool sentDown = HasProperty(type, dpSetPointChannel) || HasProperty(type, dpCommandChannel) ||
                          HasProperty(type, dpValueChannel);
    if (sentDown && !FBOnlyOnUpperLevel(writer.FB) && !FBOnlyOnUpperLevel(first.FB))
        tell(u"%s ПЕРЕЗАПИСЫВАЕТ на НУ канал %s в который на СУ уже пишет %s");
}
