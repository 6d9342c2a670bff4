// The parser behind the compiler. Every construct is found by searching the text for its words and signs, and every
// alternative is tried by compiling it: an attempt that fails takes its code back and leaves only its message, of which
// the most deeply nested one survives, and before all others one about a name that leads nowhere. Programs in the
// plants rely on the order of these attempts: it decides what an ambiguous text means and which number a name gets.
#pragma once

#include <unordered_map>

#include <QHash>

#include "base/format.h"
#include "st/front_end.h"
#include "st/language.h"
#include "st/language_messages.h"

struct TSTGrammar;
struct TSTLevel;

// Nested beyond what any program needs, and beyond what the stack bears.
class ETooDeep : public EError {
    using EError::EError;
};

class TSTParser {
public:
    TSTParser(TICode& code, TStParamList& params, quint8 targets) : code(code), params(params), targets(targets) {}

    // An expression of stFloat, stBoolean, stInt or stString.
    bool Value(TSTType type, QStringView text, bool compress = true);
    bool Program(const QString& text);  // a list of statements, with comments
    bool RelayList(QStringView text);

    const QString& Message() const { return held.Text; }
    // The part of a Program that a fault concerns, from 1; 0 when the whole text is meant.
    int ErrStart() const { return errStart; }
    int ErrEnd() const { return errEnd; }

private:
    // The message that survives so far: the last one of the deepest attempt.
    struct THeld {
        QString Text;
        int Depth = 0;
        bool Any = false;

        void Merge(const THeld& later) {
            if (later.Any && (!Any || later.Depth >= Depth)) *this = later;
        }
    };

    // One alternative. Unless it is kept, its end takes back the code; a kept one forgets what was said on the way.
    class TAttempt {
    public:
        explicit TAttempt(TSTParser& parser, int deeper = 1);
        ~TAttempt();
        TAttempt(const TAttempt&) = delete;
        bool Keep() { return kept = true; }

    private:
        TSTParser& parser;
        THeld before;
        const int start, depth;
        bool kept = false;
    };

    // An expression is read without its blanks, and its parts are views into that text. After very many attempts the
    // results for the parts are remembered, since a single misspelt name in a long sum doubles the attempts with every
    // term.
    struct TResult {
        bool Ok = false;
        QByteArray Code;
        THeld Held;
        std::optional<QString> NameAfter;  // the last name, when the part has named any
    };
    struct TPart {
        TSTType Type;
        const QChar* Start;
        qsizetype Size;
        std::optional<QString> NameBefore = {};  // only for a part whose "!Name" belongs to a field named before it
        bool operator==(const TPart&) const = default;
    };
    struct TPartHash {
        size_t operator()(const TPart& p) const {
            return qHashMulti(0, p.Type, p.Start, p.Size, p.NameBefore.value_or(QString()));
        }
    };
    struct TFlat {
        QStringView Text;
        std::unordered_map<TPart, TResult, TPartHash> Known = {};
        int Attempts = 0;
        struct EGaveUp {};  // after so many that only a refusal can follow
    };

    // What a text designates. An element's index is already compiled.
    struct TVar {
        TSTType Type = stNone;
        int Number = 0;
        quint8 Operand = 0;  // Number, or PushedVector for an element of an inner vector
        bool Element = false;
    };
    enum TUse { vuPlain, vuLoad, vuStore, vuLook, vuArg };

    template <class... T>
    bool FailAt(int rank, QStringView pattern, const T&... args) {
        if (!held.Any || rank >= held.Depth) held = {Format(pattern, args...), rank, true};
        return false;
    }
    template <class... T>
    bool Fail(QStringView pattern, const T&... args) {
        return FailAt(depth, pattern, args...);
    }
    // A name that nothing has fails in every reading of the text. What else went wrong in them is then no fault of the
    // innocent fields beside it.
    static constexpr int nameRank = 1 << 20;  // above any depth
    template <class... T>
    bool FailName(QStringView pattern, const T&... args) {
        return FailAt(depth + nameRank, pattern, args...);
    }
    bool FailUnknown(QStringView pattern, QStringView name);

    // Expressions.
    bool Expression(TSTType type, QStringView text);
    const TResult* Remembered(TPart part);
    bool Forms(const TSTGrammar& grammar, QStringView text);
    bool AssignmentValue(const TSTGrammar& grammar, QStringView text);
    bool Conditional(const TSTGrammar& grammar, QStringView text);
    bool Operators(const TSTGrammar& grammar, const TSTLevel& level, QStringView text);
    bool Comparison(QStringView text);
    bool Compare(QStringView left, int sign, QStringView right);
    bool Operand(const TSTGrammar& grammar, QStringView text);
    bool Literal(TSTType type, QStringView text);
    bool NamedValue(QStringView text);

    // Variables.
    bool Resolve(QStringView text, TUse use, TSTType wanted, TVar& var, bool wantFB = false);
    bool Element(QStringView text, TUse use, TSTType wanted, TVar& var);
    bool Index(QStringView& text);  // compiles the last index and leaves the name before it
    bool FindNumber(QStringView text, bool wantFB, int& number);
    QString ParamText(int number);
    bool Load(TSTType type, QStringView text, bool into = false);
    bool LoadVar(TSTType type, const TVar& var, bool into = false);
    bool Store(TSTType type, QStringView text, bool keep, QStringView whole);
    bool StoreVar(TSTType type, const TVar& var, bool keep);

    // Calls.
    bool Call(QStringView text, TRefKind wanted);
    bool CheckUse(const TStRow& row, TRefKind wanted);
    bool SplitArgs(const TStRow& row, QStringView text, std::vector<QStringView>& args);
    bool NativeCall(const TStRow& row, const std::vector<QStringView>& args);
    bool RefArg(const TStRow& row, int i, QStringView text, TStCheck& check);
    bool DataCall(const TStRow& row, const std::vector<QStringView>& args);
    bool WriteArgs(const TStRow& row, const std::vector<QStringView>& args, bool together, int& firstWritten);
    bool DataField(const TStRow& row, int field, TUse use, TVar& var);

    // Statements.
    bool Statements(QStringView list);
    bool CutStatement(QStringView& rest, QStringView& statement, QString& fault);
    bool Statement(QStringView text);
    bool StatementForms(QStringView text);
    bool Branch(QStringView text, QStringView empty);
    bool If(QStringView text);
    bool For(QStringView text);
    bool Case(QStringView text);
    bool CaseBranch(QStringView text, bool first, std::vector<int>& exits);
    bool Leave(QStringView text, QStringView word, TICOp op);
    bool Assignment(QStringView text, qsizetype sign);
    void DropCases(int from);
    bool Ranged(QStringView part, bool ok);  // a fault so far concerns this part, unless a narrower one is known

    // Relay lists.
    bool RelayChain(QStringView chain);
    bool RelayOperation(QChar sign, QStringView operand);

    TICode& code;
    TStParamList& params;
    const quint8 targets;

    THeld held;
    int depth = 0, nesting = 0, attempts = 0;
    TFlat flat;
    QString lastName;  // the field that "!Name" belongs to
    // Each new last name gets the next number, so a part can tell whether it has used a name from outside itself.
    int lastNameNo = 0, oldestNameUsed = 0;

    QString source;  // of a Program; removed comments are control characters
    int errStart = 0, errEnd = 0;
    struct TLoop {
        quint8 Var;
        int Cases;  // open when it started
    };
    std::vector<TLoop> loops;
    int cases = 0;
};

bool IsSTCall(QStringView text);  // name(...)
// =, <>, >, >=, <, <= as 0 .. 5, in the order of their instructions; -1 for no comparison.
int STComparisonAt(QStringView text, qsizetype at, int& length);
// The expression that a variable of this type takes: stFloat, stBoolean, stInt, stString, or stNone.
TSTType STValueType(TSTType variable);
