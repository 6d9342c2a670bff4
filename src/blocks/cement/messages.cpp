#include "blocks/cement/messages.h"

#include <algorithm>

#include <QRegularExpression>

namespace {

// Takes entry n out of a word that holds so many bits for each of the first references.
quint32 WithoutEntry(quint32 word, int n, int bits) {
    const int first = (n - 1) * bits;
    if (first >= std::numeric_limits<quint32>::digits) return word;
    const quint32 before = (1u << first) - 1;
    return (word & before) | (word >> bits & ~before);
}

}  // namespace

void TFbMessages::SetNRefs(int n) {
    Assert(n >= 0 && n <= MaxMessages, u"Слишком много сообщений"_s);
    for (int gone = n + 1; gone <= RefCount(); ++gone) Message(gone).Value = {};
    Refs.resize(size_t(n));
}

void TFbMessages::DeleteMessage(int n) {
    Assert(n >= 1 && n <= RefCount());
    std::shift_left(watches.begin() + (n - 1), watches.begin() + RefCount(), 1);
    std::fill(watches.begin() + (RefCount() - 1), watches.end(), TWatch());
    Refs.erase(Refs.begin() + (n - 1));
    RefModes = WithoutEntry(RefModes, n, 2);
    RefLockMask = quint16(WithoutEntry(RefLockMask, n, 1));
}

const TRefInfo* TFbMessages::RefInfo(int n) const {
    static const TRefInfo watched{rkBool, {}, {}, 0, 0, acOptional};
    return n > 0 && n <= RefCount() ? &watched : nullptr;
}

void TFbMessages::InitRefs() {
    for (int n = 1; n <= RefCount(); ++n) Message(n).Value.Bind(RefTarget(n));
}

void TFbMessages::Serve() {
    const bool first = !std::exchange(Ok, true);
    for (int n = 1; n <= RefCount(); ++n) {
        TWatch& watch = Message(n);
        if (!watch.Value) continue;
        const bool now = *watch.Value;
        if (first) watch.Last = now;
        if (watch.Kind == 0 || std::exchange(watch.Last, now) == now) continue;
        Assert(watch.Edge <= whenReset, u"Неверный тип установки сообщения"_s);
        if (now == (watch.Edge == whenSet)) FieldChangeHook(n);
    }
}

std::optional<TMsgInfo> TFbMessages::MessageInfo(int n) const {
    if (n < 1 || n > RefCount()) return {};
    return TMsgInfo{Message(n).Kind, Message(n).Text};
}

void TFbMessages::LoadExtra(TByteReader& block, quint32) {
    block.U16();  // the number of this format
    for (int n = 1; n <= RefCount(); ++n) {
        TWatch& watch = Message(n);
        watch.Text = block.LongStr();
        watch.Kind = block.U8();
        watch.Edge = TEdge(block.U8());
    }
}

void TFbMessages::SaveExtra(TByteWriter& block, quint32) {
    block.U16(1);
    for (int n = 1; n <= RefCount(); ++n) {
        const TWatch& watch = Message(n);
        block.LongStr(watch.Text);
        block.U8(watch.Kind);
        block.U8(watch.Edge);
    }
}

void TFbMessages::Define(const QString& what, const QString& text) {
    static const QRegularExpression form(u"^(\\d)\\s+(set|reset)\\s+(.*)$"_s);
    const auto m = form.match(text);
    if (what != u"message" || !m.hasMatch()) return TFB::Define(what, text);
    SetNRefs(RefCount() + 1);
    TWatch& watch = Message(RefCount());
    watch.Kind = quint8(m.captured(1).toUInt());
    watch.Edge = m.captured(2) == u"set" ? whenSet : whenReset;
    watch.Text = m.captured(3);
}
