// Relay lists: chains of Boolean operations, each a sign and its operand. "-" begins with the operand, "*" and "+"
// combine with it, "=" and "!" store into it.
#include "st/parser.h"

namespace {

bool IsSign(QChar c) {
    return QStringView(u"!*+-=").contains(c);
}

}  // namespace

bool TSTParser::RelayList(QStringView text) {
    QString chain;
    while (!text.isEmpty()) {
        const qsizetype end = text.indexOf(u';');
        if (end < 0) return Fail(StMsg::RelayTail, text);
        const QStringView item = text.first(end);
        const qsizetype comment = item.indexOf(u' ');
        chain += comment < 0 ? item : item.first(comment);
        text = text.sliced(end + 1);
    }
    qsizetype open = -1;
    int depth = 0;
    for (qsizetype i = 0; i < chain.size(); ++i) {
        if (chain[i] == u'(' && !depth++) open = i;
        if (chain[i] == u')' && --depth < 0) return Fail(StMsg::ExtraRound, chain);
    }
    return depth ? Fail(StMsg::OpenRound, chain.sliced(open)) : RelayChain(chain);
}

bool TSTParser::RelayChain(QStringView chain) {
    TAttempt attempt(*this);
    if (chain.isEmpty() || !IsSign(chain.front())) return Fail(StMsg::NoRelaySign, chain);
    // A chain has no value before its first operand.
    if (chain.front() != u'-') return Fail(StMsg::BadRelay, chain);
    while (!chain.isEmpty()) {
        const QStringView rest = chain.sliced(1);
        const qsizetype next = FindSTSign(rest, [&](qsizetype i) { return IsSign(rest[i]); });
        const QStringView operand = next < 0 ? rest : rest.first(next);
        if (operand.isEmpty()) return Fail(StMsg::BadRelay, chain.first(1));
        if (!RelayOperation(chain.front(), operand)) return false;
        chain = next < 0 ? QStringView() : rest.sliced(next);
    }
    return attempt.Keep();
}

bool TSTParser::RelayOperation(QChar sign, QStringView operand) {
    if (sign == u'=' || sign == u'!') return Store(stBoolean, operand, true, operand);
    const bool invert = operand.startsWith(u'/');
    if (invert) operand = operand.sliced(1);
    if (operand.isEmpty()) return Fail(StMsg::NoRelayName);
    if (operand.startsWith(u'(') && operand.endsWith(u')')) {
        if (sign != u'-') code.Op(icOpenSlot);
        if (!RelayChain(operand.sliced(1).chopped(1))) return false;
    } else if (!Load(stBoolean, operand, sign == u'-')) {
        return held.Any ? false : Fail(StMsg::BadBoolVar, operand);
    }
    if (invert) code.Op(icNot);
    if (sign == u'*') code.Op(icAnd);
    if (sign == u'+') code.Op(icOr);
    return true;
}
