#include <QScopeGuard>

#include "st/parser.h"

bool TSTParser::Program(const QString& text) {
    source = text;
    source.detach();
    errStart = errEnd = 0;
    loops.clear();
    cases = 0;
    return Statements(source);
}

bool TSTParser::Ranged(QStringView part, bool ok) {
    if (ok || errStart) return ok;
    if (const QStringView trimmed = TrimST(part); !trimmed.isEmpty()) part = trimmed;
    errStart = int(part.data() - source.constData()) + 1;
    errEnd = errStart + std::max(int(part.size()), 1) - 1;
    return false;
}

bool TSTParser::Statements(QStringView list) {
    while (!list.isEmpty()) {
        QStringView statement;
        QString fault;
        if (!CutStatement(list, statement, fault)) return false;
        if (TrimST(statement).isEmpty()) continue;
        if (!Statement(statement)) {
            held.Text = JoinLines(fault, held.Text);
            return false;
        }
    }
    return true;
}

// Cuts the list behind its first ";" outside of literals, comments and blocks. Comments become control characters, so
// that positions stay and nobody reads them again. "fault" gets the message about a stray "}", which is put in
// front of the message that the statement itself will fail with.
bool TSTParser::CutStatement(QStringView& rest, QStringView& statement, QString& fault) {
    QChar* const s = const_cast<QChar*>(rest.data());
    const qsizetype size = rest.size();
    constexpr QChar removed(1);
    int blocks = 0;
    qsizetype i = 0;
    const auto refuse = [&](QStringView pattern, qsizetype from, qsizetype to) {
        to = std::min(to, size);
        Fail(pattern, rest.sliced(from, to - from));
        return Ranged(rest.first(to), false);
    };
    for (; i < size; ++i) {
        const QChar c = s[i];
        if (c == u'\'') {
            qsizetype end = i + 1;
            while (end < size && s[end] != u'\'' && s[end] != u'\r' && s[end] != u'\n') ++end;
            if (end == size || s[end] != u'\'') return refuse(StMsg::OpenStr, i, end);
            i = end;
        } else if (c == u'/' && i + 1 < size && s[i + 1] == u'/') {
            for (; i < size && s[i] != u'\r' && s[i] != u'\n'; ++i) s[i] = removed;
        } else if (c == u'{') {
            int depth = 0;
            qsizetype end = i;
            do {
                if (end == size) return refuse(StMsg::OpenBrace, i, size);
                depth += s[end] == u'{' ? 1 : s[end] == u'}' ? -1 : 0;
                ++end;
            } while (depth);
            std::fill(s + i, s + end, removed);
            i = end - 1;
        } else if (c == u'}') {
            if (!errStart) fault = Format(StMsg::ExtraBrace, rest.first(i + 1));
            Ranged(rest.first(i + 1), false);
        } else if (c == u'[') {
            ++blocks;
        } else if (c == u']') {
            if (--blocks < 0) return refuse(StMsg::ExtraSquare, 0, i + 1);
        } else if (c == u';' && !blocks) {
            break;
        }
    }
    statement = rest.first(std::min(i, size));
    if (blocks) {
        Fail(StMsg::OpenSquare, blocks, TrimST(statement).first(std::min<qsizetype>(TrimST(statement).size(), 200)));
        return Ranged(statement, false);
    }
    rest = i < size ? rest.sliced(i + 1) : QStringView();
    return true;
}

bool TSTParser::Statement(QStringView text) {
    TAttempt attempt(*this);
    text = TrimST(text);
    lastName.clear();
    if (!Ranged(text, StatementForms(text))) return held.Any ? false : Fail(StMsg::BadStatement, text);
    code.Op(icFreeTempStrs);
    return attempt.Keep();
}

bool TSTParser::StatementForms(QStringView text) {
    if (StartsWithSTWord(text, u"if")) return If(text);
    if (StartsWithSTWord(text, u"for")) return For(text);
    if (IsSTWord(text, u"exit")) {
        DropCases(0);
        code.Op(icExit);
        return true;
    }
    if (StartsWithSTWord(text, u"break")) return Leave(text.sliced(5), u"Break", icBreak);
    if (StartsWithSTWord(text, u"continue")) return Leave(text.sliced(8), u"Continue", icContinue);
    if (StartsWithSTWord(text, u"case")) return Case(text);
    if (text.startsWith(u'['))
        return text.endsWith(u']') ? Statements(text.sliced(1).chopped(1)) : Fail(StMsg::BadBlock, text);
    if (IsSTCall(text)) return Call(text, rkNone);
    const qsizetype sign = FindSTSign(text, [&](qsizetype i) { return text.sliced(i).startsWith(u":="); });
    return sign < 0 ? Fail(StMsg::UnknownStatement, text) : Assignment(text, sign);
}

bool TSTParser::Assignment(QStringView text, qsizetype sign) {
    const QStringView target = TrimST(text.first(sign));
    TVar var;
    if (!Resolve(target, vuLook, stNone, var)) return false;
    const TSTType type = STValueType(var.Type);
    if (type == stNone) return Fail(StMsg::BadTarget, target);
    return Value(type, text.sliced(sign + 2)) && Store(type, target, false, target);
}

bool TSTParser::Branch(QStringView text, QStringView empty) {
    return TrimST(text).isEmpty() ? Fail(empty) : Statement(text);
}

// The first ELSE outside of blocks belongs to the outermost IF.
bool TSTParser::If(QStringView text) {
    QStringView rest = text.sliced(2);
    const qsizetype then = FindSTWord(rest, u"then");
    if (then < 0) return Fail(StMsg::NoThen, text);
    if (!Ranged(rest.first(then), Value(stBoolean, rest.first(then)))) return false;
    const int skip = code.Jump(icJumpIfFalse);
    rest = rest.sliced(then + 4);
    const qsizetype other = FindSTWord(rest, u"else", true);
    if (other < 0) {
        if (!Branch(rest, StMsg::EmptyThen)) return false;
        code.Op(icLabel);
        return code.Land(skip) || Fail(StMsg::LongThen);
    }
    if (!Branch(rest.first(other), StMsg::EmptyThenElse)) return false;
    const int end = code.Jump(icJump);
    if (!code.Land(skip)) return Fail(StMsg::LongThenElse);
    if (!Branch(rest.sliced(other + 4), StMsg::EmptyElse)) return false;
    code.Op(icLabel);
    return code.Land(end) || Fail(StMsg::LongElse);
}

bool TSTParser::For(QStringView text) {
    QStringView rest = text.sliced(3);
    const qsizetype to = FindSTWord(rest, u"to");
    if (to < 0) return Fail(StMsg::NoTo, text);
    const QStringView head = rest.first(to);
    const qsizetype sign = head.indexOf(u":=");
    if (sign < 0) return Fail(StMsg::NoForAssign, text);

    const QStringView name = TrimST(head.first(sign)), start = head.sliced(sign + 2);
    TVar var;
    if (!Ranged(name, Resolve(name, vuPlain, stInt, var))) return held.Any ? false : Fail(StMsg::BadForVar, name);
    if (var.Type != stInt) return Ranged(name, Fail(StMsg::ForVarNotInt, ParamText(var.Number)));
    for (const TLoop& loop : loops)
        if (loop.Var == var.Operand) return Ranged(name, Fail(StMsg::ForVarUsed, ParamText(var.Number)));
    if (!Ranged(start, Value(stInt, start))) return false;
    code.Op(icStoreInt, var.Operand);
    code.Op(icLoopBegin);

    rest = rest.sliced(to + 2);
    const qsizetype body = FindSTWord(rest, u"do");
    if (body < 0) return Fail(StMsg::NoDo, text);
    const int top = code.Pos();
    if (!Ranged(rest.first(body), Value(stInt, rest.first(body)))) return false;
    code.Op(icILe);
    const int end = code.Jump(icJumpIfFalse);
    loops.push_back({var.Operand, cases});
    const auto close = qScopeGuard([&] { loops.pop_back(); });
    if (!Statement(rest.sliced(body + 2))) return false;
    code.Op(icLoopStep, var.Operand);
    if (!code.JumpBack(top)) return Fail(StMsg::LongForBody);
    code.Op(icDrop, 1, 0);
    code.Op(icLabel);
    if (!code.Land(end)) return Fail(StMsg::LongForExit);
    code.Op(icLoopEnd);
    return true;
}

// A jump out of CASE statements takes their selectors off the stack.
void TSTParser::DropCases(int from) {
    if (cases > from) code.Op(icDrop, quint8(cases - from), 1);
}

bool TSTParser::Leave(QStringView text, QStringView word, TICOp op) {
    if (loops.empty()) return Fail(StMsg::OutsideLoop, word);
    size_t level = loops.size() - 1;
    if (const QStringView name = TrimST(text); !name.isEmpty()) {
        TVar var;
        if (!Ranged(name, Resolve(name, vuPlain, stInt, var))) return false;
        level = 0;
        while (level < loops.size() && loops[level].Var != var.Operand) ++level;
        if (level == loops.size()) return Ranged(name, Fail(StMsg::NotLoopVar, ParamText(var.Number), word));
    }
    DropCases(loops[level].Cases);
    code.Op(op, quint8(level));
    return true;
}

bool TSTParser::Case(QStringView text) {
    const QStringView rest = text.sliced(4);
    const qsizetype of = FindSTWord(rest, u"of");
    if (of < 0) return Fail(StMsg::NoOf, text);
    if (!Ranged(rest.first(of), Value(stInt, rest.first(of)))) return false;
    code.Op(icHide);
    const QString selector = lastName;

    QStringView list = TrimST(rest.sliced(of + 2));
    const auto refuse = [&](QStringView pattern) { return Ranged(list, Fail(pattern, text)); };
    if (!list.startsWith(u'[')) return refuse(StMsg::CaseNoOpen);
    if (!list.endsWith(u']')) return refuse(StMsg::CaseNoClose);
    list = list.sliced(1).chopped(1);
    if (TrimST(list).isEmpty()) return refuse(StMsg::CaseNoBranches);

    ++cases;
    const auto close = qScopeGuard([&] { --cases; });
    std::vector<int> exits;
    bool first = true, otherwise = false;
    while (!list.isEmpty()) {
        QStringView branch;
        QString fault;
        if (!CutStatement(list, branch, fault)) return false;
        branch = TrimST(branch);
        if (branch.isEmpty()) continue;
        const auto refuseBranch = [&](QStringView pattern) { return Ranged(branch, Fail(pattern, branch)); };
        if (StartsWithSTWord(branch, u"else")) {
            if (first) return refuseBranch(StMsg::CaseElseFirst);
            if (std::exchange(otherwise, true)) return refuseBranch(StMsg::CaseElseTwice);
            if (!Statement(branch.sliced(4))) return false;
        } else {
            if (otherwise) return refuseBranch(StMsg::CaseAfterElse);
            lastName = selector;
            if (!Ranged(branch, CaseBranch(branch, first, exits))) return false;
        }
        first = false;
    }
    for (; !exits.empty(); exits.pop_back()) {
        code.Op(icLabel);
        if (!code.Land(exits.back())) return Fail(StMsg::CaseLongBranches);
    }
    code.Op(icDropHidden);
    return true;
}

// [comparison] value: statement. Blanks inside the value count here, unlike anywhere else.
bool TSTParser::CaseBranch(QStringView text, bool first, std::vector<int>& exits) {
    int length = 0, sign = STComparisonAt(text, 0, length);
    if (sign < 0) sign = length = 0;
    const qsizetype colon = text.indexOf(u':');
    if (colon < 0) return Fail(StMsg::CaseNoColon, text);
    const QStringView value = colon < length ? QStringView() : TrimST(text.sliced(length, colon - length));
    if (value.isEmpty()) return Fail(StMsg::CaseNoValue, text);
    code.Op(icPeekHidden, first);
    if (!Value(stInt, value, false)) return false;
    code.Op(TICOp(icIEq + sign));
    const int next = code.Jump(icJumpIfFalse);
    if (!Statement(text.sliced(colon + 1))) return false;
    exits.push_back(code.Jump(icJump));
    return code.Land(next) || Fail(StMsg::CaseLongBranch, text);
}
