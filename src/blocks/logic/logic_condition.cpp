#include "blocks/logic/logic_condition.h"

#include <QRegularExpression>
#include <QStringList>

#include "engine/device.h"
#include "engine/image.h"

TTypeDesc TLogicCond::Describe() {
    return {{},
            fbLink,
            {F<&TLogicCond::State>(u"State"_s, u"Состояние"_s, dtStatus),
             F<&TLogicCond::BitStates>(u"BitStates"_s, u"Маска состояний условий"_s, dtStatus)}};
}

void TLogicCond::SetNRefs(int n) {
    Assert(n >= 0 && n <= 255, u"Слишком много условий"_s);
    Refs.resize(size_t(n));
    conditions.resize(size_t(n));
}

const TRefInfo* TLogicCond::RefInfo(int n) const {
    static const TRefInfo condition{rkBool, {}, u"Логическое условие"_s, 0, 0, acRequired};
    return n >= 1 && n <= RefCount() ? &condition : nullptr;
}

void TLogicCond::InitRefs() {
    for (int n = 1; n <= RefCount(); ++n) conditions[size_t(n - 1)].Value.Bind(RefTarget(n));
}

void TLogicCond::LoadExtra(TByteReader& block, quint32 flags) {
    if (block.AtEnd()) return;
    for (TCondition& c : conditions) {
        c.Inverse = block.U8();
        if (flags & sfNames) c.Name = block.LongStr();
    }
    TFB::LoadExtra(block, flags);
}

void TLogicCond::SaveExtra(TByteWriter& block, quint32 flags) {
    for (const TCondition& c : conditions) {
        block.U8(c.Inverse);
        if (flags & sfNames) block.LongStr(c.Name);
    }
}

// @condition NUMBER [inverted] ["NAME"]; of a group of units: @condition NUMBER [on] ["NAME"].
void TLogicCond::Define(const QString& what, const QString& text) {
    static const QRegularExpression form(u"^(\\d+)\\s*(inverted|on)?\\s*(?:\"(.*)\")?$"_s);
    const auto m = form.match(text);
    if (what != u"condition" || !m.hasMatch()) return TFB::Define(what, text);
    const int n = m.captured(1).toInt();
    if (n > RefCount()) SetNRefs(n);
    TCondition& c = conditions.at(size_t(n - 1));
    c.Inverse = !m.captured(2).isEmpty();
    c.Name = m.captured(3);
}

QString TLogicCond::GetExtraText() const {
    QString text;
    for (int n = 1; n <= RefCount(); ++n) {
        const TCondition& c = conditions[size_t(n - 1)];
        AddLine(text, Device()->RefToText(RefAt(n)) + (c.Inverse ? u", Inv"_s : QString()) +
                          (c.Name.isEmpty() ? QString() : u" ("_s + QuotedStr(c.Name) + u')'));
    }
    return text;
}

QString TLogicCond::BitNames(quint32 bits) const {
    if (bits == 0) return u"<Empty>"_s;
    QStringList names;
    for (size_t i = 0; i < std::min<size_t>(conditions.size(), 32); ++i)
        if (bits & BitOf(i))
            names << (conditions[i].Name.isEmpty() ? Device()->RefToText(Refs[i]) : conditions[i].Name);
    return names.join(u", "_s);
}

QString TLogicCond::ValueName(int n, const TFieldValue& value) const {
    return IsField<&TLogicCond::BitStates>(n) ? BitNames(value.Raw) : TFB::ValueName(n, value);
}

// The result is written only with a change of the mask: between changes others may write it.
void TOR::Serve() {
    quint32 bits = 0;
    for (size_t i = 0; i < conditions.size(); ++i)
        if (const TCondition& c = conditions[i]; c.Value && (*c.Value).Byte != c.Inverse) bits |= BitOf(i);
    if (bits == BitStates) return;
    State = bits != 0;
    BitStates = bits;
}

void TAND::Serve() {
    quint32 bits = 0;
    bool all = true;
    for (size_t i = 0; i < conditions.size(); ++i)
        if (const TCondition& c = conditions[i]; c.Value && (*c.Value).Byte != c.Inverse)
            bits |= BitOf(i);
        else
            all = false;
    if (bits == BitStates) return;
    State = all;
    BitStates = bits;
}
