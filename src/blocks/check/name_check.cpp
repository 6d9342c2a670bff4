#include "blocks/check/checks.h"
#include "engine/naming.h"

namespace {

// The hash of a text without regard to case; that of two texts joined follows from theirs.
struct TNameHash {
    quint64 Value = 0, Weight = 1;

    TNameHash& operator+=(QStringView text) {
        constexpr quint64 base = 0x100000001B3;
        for (const QChar c : text) {
            Value = Value * base + c.toCaseFolded().unicode();
            Weight *= base;
        }
        return *this;
    }
    quint64 After(quint64 head) const { return head * Weight + Value; }
};

bool IsNameChar(QChar c) {
    return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || (c >= u'0' && c <= u'9') || c == u'_' ||
           (c >= u'А' && c <= u'я');
}

// Empty when all are allowed.
QString FirstForbiddenChar(const QString& name, bool dotAllowed) {
    for (const QChar c : name)
        if (!IsNameChar(c) && !(dotAllowed && c == u'.')) return c;
    return {};
}

// The fields, then the channels of a module.
template <class Fn>
void ForEachNamedField(const TFB& fb, Fn&& fn) {
    ForEachCheckedField(fb, fn);
    for (int n = 255; n > std::max(fb.FieldLimit(), fb.FieldCount()) && fb.FieldAddr(n); --n) fn(fb, n);
}

}  // namespace

QString TNameCheck::TOwner::Name() const {
    const QString block = Form == nfFull       ? FB->Project()->GetFullFBName(FB)
                          : Form == nfRelative ? FB->Device()->FBName(FB)
                                               : FB->Name();
    return Field ? QString(block + u'.' + FB->FieldName(Field)) : block;
}

QString TNameCheck::TOwner::Describe() const {
    return Field ? QString(u"поля "_s + Name()) : DescribeFB(FB);
}

// Members of two aggregates may have the same name, and so may aggregates of two controllers.
void TNameCheck::ForgetBelow(const TFB& fb) {
    if (fb.Kind == fkController)
        std::erase_if(lasting, [](const auto& name) { return name.second.FB->Kind != fkController; });
    names = {lasting.begin(), lasting.end()};
    constexpr qsizetype usualNamesOfBlock = 80;
    names.reserve(names.size() + fb.ChildCount() * usualNamesOfBlock);
}

bool TNameCheck::Register(quint64 hash, const TOwner& owner, TFindings& findings) {
    for (auto met = names.constFind(hash); met != names.cend(); met = names.constFind(++hash)) {
        if (!SameText(met->Name(), owner.Name())) continue;
        if (&OriginalOf(*met->FB) == &OriginalOf(*owner.FB) && met->Field && owner.Field)
            findings.Add(u"В %s есть два поля с именем %s", DescribeFB(owner.FB), owner.FB->FieldName(owner.Field));
        else
            findings.Add(u"Имя %s совпадает с именем %s", owner.Describe(), met->Describe());
        return false;
    }
    names.insert(hash, owner);
    if (owner.FB->Kind == fkController || owner.FB->Kind == fkAggregate) lasting.emplace_back(hash, owner);
    return true;
}

void TNameCheck::operator()(TFB& fb, TFindings& findings) {
    if (fb.Kind == fkController || fb.Kind == fkAggregate) ForgetBelow(fb);
    if (const QString bad = FirstForbiddenChar(fb.Name(), false); !bad.isEmpty())
        findings.Add(u"В имени %s найден запрещенный символ <%s>", DescribeFB(&fb), bad);

    // A controller has one name, an aggregate two.
    const int forms = fb.Kind == fkController ? 1 : fb.Index == 0 ? 2 : 3;
    quint64 heads[3] = {};
    bool unique = true;
    for (int form = 0; form < forms && unique; ++form) {
        const TOwner owner{&fb, 0, TForm(form)};
        TNameHash hash;
        unique = Register((hash += owner.Name()).Value, owner, findings);
        heads[form] = (hash += u".").Value;
    }
    ForEachNamedField(fb, [&](const TFB& holder, int n) {
        const QString name = holder.FieldName(n);
        if (const QString bad = FirstForbiddenChar(name, true); !bad.isEmpty())
            findings.Add(u"В %s в имени поля %s найден запрещенный символ <%s>", DescribeFB(&fb), name, bad);
        if (!unique) return;
        TNameHash tail;
        tail += name;
        for (int form = 0; form < forms; ++form)
            if (!Register(tail.After(heads[form]), {&holder, quint8(n), TForm(form)}, findings)) break;
    });
}
