#include "st/program_fixture.h"

#include <QStringList>

#include "base/text.h"

namespace {

TTestParam Int(qint32 v) {
    return {.Int = v};
}
TTestParam Flt(float v) {
    return {.Float = v};
}
TTestParam Str(const char* v) {
    return {.Str = v};
}
TTestParam Items(std::vector<TTestParam> items) {
    return {.Items = std::move(items)};
}

// What the programs under test may call; Pulse is a data procedure with the fields A, B and Sum.
enum { slTwice = 46, slHalf, slSwap, slJoin, slBlock };

const TStRow* FindTestProc(QStringView name) {
    static const auto run = [](TStCall&) {};
    static const std::vector<TStRow> native = {
        {slTwice, u"Twice"_s, u"QXTest"_s, {}, rkInt, {{rkInt, u"Value"_s, {}, pmValue}}, run},
        {slHalf, u"Half"_s, u"QXTest"_s, {}, rkFloat, {{rkFloat, u"Value"_s, {}, pmValue}}, run},
        {slSwap, u"Swap"_s, u"QXTest"_s, {}, rkNone, {{rkInt, u"A"_s}, {rkInt, u"B"_s}}, run},
        {slJoin, u"Join"_s, u"QXTest/"_s, {}, rkStr, {{rkStr, u"A"_s, {}, pmValue}, {rkStr, u"B"_s}}, run},
        {slBlock, u"Block"_s, u"QXTest/"_s, {}, rkFB, {{rkInt, u"N"_s, {}, pmValue}}, run},
        {slData, u"ExecProc"_s, u"QXFBPSCV"_s, {}, rkNone, {{rkFB, u"DataProc"_s}}, run},
    };
    static const TStRow pulse = {
        .Slot = slData,
        .Name = u"Pulse"_s,
        .Module = u"QXFBPSCV"_s,
        .Result = rkInt,
        .Params = {{.Kind = rkInt, .Mode = pmValue, .Field = 1}, {.Kind = rkInt, .Mode = pmBoth, .Field = 2}},
        .DataFB = reinterpret_cast<TFB*>(0x10),
        .ResultField = 3};
    static const bool registered = (RegisterSt(native), true);
    return registered && SameText(name, pulse.Name) ? &pulse : FindStProc(name);
}

TICEvaluator::TResult Call(int slot, std::vector<TICEvaluator::TArg>& args) {
    switch (slot) {
        case slTwice: return {rkInt, args[0].Int * 2};
        case slHalf: return {rkFloat, 0, args[0].Float / 2};
        case slSwap: std::swap(args[0].Ref->Int, args[1].Ref->Int); return {};
        case slJoin: return {rkStr, 0, 0, args[0].Str + args[1].Ref->Str};
        case slBlock: return {rkFB, args[0].Int / 10};
        case slData: {
            TTestParam* fields = args[0].Ref;
            fields[3].Int = fields[1].Int + fields[2].Int;
            fields[2].Int = -fields[2].Int;
            return {};
        }
        default: throw EAssert(u"unexpected call"_s);
    }
}

}  // namespace

TTestNames::TTestNames() {
    Rows = {
        {{}, stFB, {}},
        {u"a"_s, stInt, Int(5)},
        {u"b"_s, stInt, Int(7)},
        {u"c"_s, stInt, Int(2)},
        {u"n"_s, stLong, Int(0x10005)},
        {u"w"_s, stWord, Int(40000)},
        {u"Mode"_s, stByte, Int(2)},
        {u"x"_s, stFloat, Flt(1.5)},
        {u"y"_s, stFloat, Flt(4)},
        {u"p"_s, stBoolean, Int(1)},
        {u"q"_s, stBoolean, Int(0)},
        {u"r"_s, stSetBit, Int(0x101)},
        {u"s"_s, stString, Str("abc")},
        {u"t"_s, stString, Str("xy")},
        {u"iv"_s, stIntVector, Items({Int(10), Int(20), Int(30)})},
        {u"fv"_s, stFloatVector, Items({Flt(1.5), Flt(2.5)})},
        {u"bv"_s, stBoolVector, Items({Int(0), Int(1), Int(1)})},
        {u"sv"_s, stStringVector, Items({Str("1"), Str("2")})},
        {u"fvv"_s, stFloatVectors, Items({Items({Flt(1), Flt(2)}), Items({Flt(3), Flt(4)})})},
        {u"ov"_s, stOtherVector, {}},
        {u"Мельница.Ток"_s, stFloat, Flt(100)},
        {u"ro"_s, stInt, Int(1)},
        {u"Five"_s, stInt, Int(5)},
        {u"Yes"_s, stBoolean, Int(1)},
        {u"block"_s, stNone, {}},
        {u"Pulse"_s, stNone, {}},
        {u"Pulse.A"_s, stInt, {}},
        {u"Pulse.B"_s, stInt, {}},
        {u"Pulse.Sum"_s, stInt, {}},
    };
}

bool TTestNames::Find(QStringView name, bool, int& number, QString&) {
    for (number = 1; number < int(Rows.size()); ++number)
        if (SameText(Rows[number].Name, name)) return true;
    return false;
}

bool TTestNames::CanWrite(int number, QString& why) {
    if (Rows[number].Name == u"ro") why = u"ro is read-only"_s;
    return why.isEmpty();
}

std::optional<double> TTestNames::Constant(int number) {
    if (Rows[number].Name == u"Five") return 5;
    if (Rows[number].Name == u"Yes") return 1;
    return {};
}

std::optional<qint32> TTestNames::NamedValue(int, QStringView name) {
    if (name == u"Auto") return 2;
    if (name == u"Hand") return 3;
    return {};
}

std::optional<TFBAddr> TTestNames::Address(int number, int) {
    return TFBAddr{1, quint16(number), 1};
}

bool TTestNames::FindDataField(const TStRow&, int field, int& number, QString& why) {
    Find(u"Pulse", true, number, why);
    number += field;
    return true;
}

const TStRow* TTestNames::FindProc(QStringView name) {
    return FindTestProc(name);
}

std::string TProgram::Show(const std::vector<TTestParam>& before) const {
    QStringList out;
    const auto show = [&](const QString& name, const TTestParam& now, const TTestParam& was) {
        if (now.Int != was.Int) out += u"%1=%2"_s.arg(name).arg(now.Int);
        if (now.Float != was.Float) out += u"%1=%2"_s.arg(name).arg(now.Float);
        if (now.Str != was.Str) out += u"%1='%2'"_s.arg(name, From1251(now.Str));
    };
    for (size_t i = 0; i < Params.size(); ++i) {
        const QString name = i ? Names.Rows[i].Name : u"="_s;
        show(name, Params[i], before[i]);
        for (size_t k = 0; k < Params[i].Items.size(); ++k) {
            const TTestParam &now = Params[i].Items[k], &was = before[i].Items[k];
            show(u"%1[%2]"_s.arg(name).arg(k + 1), now, was);
            for (size_t j = 0; j < now.Items.size(); ++j)
                show(u"%1[%2][%3]"_s.arg(name).arg(k + 1).arg(j + 1), now.Items[j], was.Items[j]);
        }
    }
    return out.join(u' ').toStdString();
}

std::string TProgram::Run(const char* text, TSTType kind) {
    Names.Rows[0].Type = kind;
    if (!Comp.Compile(QString::fromUtf8(text), kind)) return Comp.Msg.toStdString();
    Params.clear();
    for (const auto& row : Names.Rows) Params.push_back(row.Value);
    const std::vector<TTestParam> before = Params;
    TICEvaluator machine(Params, Call);
    machine.Run(Comp.Code.Bytes(), kind);
    if (kind == stRelayList) Params[0].Int = machine.I.back();
    return Show(before);
}
