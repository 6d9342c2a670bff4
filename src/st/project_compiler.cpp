#include "st/project_compiler.h"

#include <QHash>

#include "base/format.h"
#include "base/log.h"
#include "base/scoped.h"
#include "engine/data_container.h"
#include "engine/device.h"
#include "engine/level.h"
#include "engine/name_scope.h"
#include "engine/naming.h"
#include "engine/param_vector.h"
#include "engine/project.h"
#include "engine/value_names.h"
#include "st/calc_host.h"
#include "st/front_end.h"
#include "st/language.h"
#include "st/language_messages.h"
#include "st/machine.h"
#include "st/set_element.h"

namespace {

constexpr int maxParams = 254;  // with the result

// A block vector stands for the block that its first reference names.
const TFBVectorBase* AsVector(const TFB* fb) {
    return dynamic_cast<const TFBVectorBase*>(fb);
}
bool LeadsOn(const TFB* fb) {
    const TFBVectorBase* vector = AsVector(fb);
    return vector && vector->ElemType() == fdtFB && vector->RefAt(1);
}

TSTType VectorType(TStorage elements) {
    switch (elements) {
        case fdtBool: return stBoolVector;
        case fdtInt: return stIntVector;
        case fdtFloat: return stFloatVector;
        case fdtStr: return stStringVector;
        default: return stOtherVector;
    }
}

TSTType TypeOf(const TDevice& dev, TFBAddr a) {
    TFB* fb = dev.FBByAddr(a);
    if (!fb) return stNone;
    if (a.Field) {
        constexpr TSTType types[StorageCount] = {stNone, stBoolean, stByte,   stWord, stInt,
                                                 stLong, stFloat,   stString, stNone};
        const TStorage storage = fb->FieldStorageKind(a.Field);
        return storage == fdtBool && SetElementOf(fb, a.Field) ? stSetBit : types[storage];
    }
    const TFBVectorBase* vector = AsVector(fb);
    if (!vector) return stNone;
    if (vector->ElemType() != fdtFB) return VectorType(vector->ElemType());
    const TFBAddr first = vector->RefAt(1);
    const TFBVectorBase* inner = first.Field ? nullptr : AsVector(dev.FBByAddr(first));
    switch (inner ? VectorType(inner->ElemType()) : stNone) {
        case stBoolVector: return stBoolVectors;
        case stIntVector: return stIntVectors;
        case stFloatVector: return stFloatVectors;
        case stStringVector: return stStringVectors;
        default: return stFBVector;
    }
}

bool IsConstField(const TFB* fb, TFBAddr a) {
    return fb && a.Field && HasProperty(fb->FieldDataType(a.Field), dpDesignDataSU);
}

class TProjectCompiler final : public TStParamList {
public:
    TProjectCompiler(TFB& fb, TCalcHost& host);

    TCompileResult Compile(const std::vector<TStProgram>& programs, bool checkOnly);
    void WriteRefs();

    bool OnlyNumbers() const override { return false; }
    bool Find(QStringView name, bool wantFB, int& number, QString& why) override;
    QString Text(int number) override;
    TSTType Type(int number, TSTType) override;
    bool CanWrite(int number, QString& why) override;
    std::optional<double> Constant(int number) override;
    std::optional<qint32> NamedValue(int number, QStringView name) override;
    const TStRow* FindProc(QStringView name) override;
    std::optional<TFBAddr> Address(int number, int indexes) override;
    QString CheckArg(TStCheck& check, const TStParam& param, TFBAddr a, bool ownCheck) override;
    bool FindDataField(const TStRow& row, int field, int& number, QString& why) override;

private:
    struct TParam {
        TFBAddr Addr;
        int Uses = 1;
    };

    // "%9" may be written without there being a ninth parameter: it is an empty one.
    TFBAddr AddrOf(int number) const { return size_t(number) < params.size() ? params[number].Addr : TFBAddr(); }
    QString MissingBelow(QStringView name, TFBAddr a, const TFB& target) const;
    QString Refusal(QStringView name, TFBAddr a, const TFB& target) const;
    QString RefusalOfCode(QByteArrayView code) const;
    bool Add(TFBAddr a, int& number, QString& why);
    bool AddChecked(QStringView name, TFBAddr a, int& number, QString& why);
    void Release(int number);
    TFBAddr WriteTarget(TFBAddr a) const;

    TFB& fb;
    TCalcHost& host;
    TDevice& dev;
    const bool lowerLevel;
    quint8 areaMode = 0;

    std::vector<TParam> params;  // entry 0 is the result
    int ownCount = 0;            // the first of them belong to the block, whatever its programs name
    std::bitset<256> written;
    // By folded name: a parameter; ~k for one that was taken back, whose address is released[k].
    QHash<QString, int> names;
    std::vector<TFBAddr> released;
    QHash<QString, QString> refused;  // names that lead nowhere, with the reason
};

TProjectCompiler::TProjectCompiler(TFB& fb, TCalcHost& host)
    : fb(fb),
      host(host),
      dev(*fb.Device()),
      // A library's declarator never runs on a controller.
      lowerLevel(!FBOnlyOnUpperLevel(&fb) && !fb.Is(kyDeclarator)) {
    for (const TFBAddr a : host.OwnParams()) params.push_back({a});
    ownCount = int(params.size());
    written[0] = bool(params.at(0).Addr);
    for (int n = int(params.size()) - 1; n >= 0; --n) {
        const TFBAddr a = params[n].Addr;
        if (a && (!a.Field || dev.FieldInfoByRef(a))) names[dev.RefBytesToText(a).toCaseFolded()] = n;
    }
}

bool TProjectCompiler::Find(QStringView name, bool, int& number, QString& why) {
    const QString key = name.toString().toCaseFolded();
    const auto known = names.constFind(key);
    if (known != names.cend()) {
        if (*known >= 0) {
            number = *known;
            ++params[number].Uses;
            return true;
        }
        if (!Add(released[~*known], number, why)) return false;
    } else {
        if (const auto bad = refused.constFind(key); bad != refused.cend()) {
            why = *bad;
            return false;
        }
        if (!AddChecked(name, ResolveFieldRefText(fb, name.toString()), number, why)) {
            refused.insert(key, why);
            return false;
        }
    }
    names[key] = number;
    return true;
}

bool TProjectCompiler::AddChecked(QStringView name, TFBAddr a, int& number, QString& why) {
    const TFB* target = dev.FBByAddr(a);
    if (!a || !target) return false;
    why = Refusal(name, a, *target);
    return why.isEmpty() && Add(a, number, why);
}

// Why a program that also runs on a controller cannot use this there.
QString TProjectCompiler::MissingBelow(QStringView name, TFBAddr a, const TFB& target) const {
    if (!lowerLevel) return {};
    if (FBOnlyOnUpperLevel(&target)) return Format(StMsg::FBNotOnLower, fb.Project()->GetFullFBName(&target));
    if (a.Field && HasProperty(target.FieldDataType(a.Field), dpNotOnNU)) return Format(StMsg::FieldNotOnLower, name);
    return {};
}

QString TProjectCompiler::Refusal(QStringView name, TFBAddr a, const TFB& target) const {
    if (!IsConstField(&target, a))  // its value is compiled in
        if (const QString missing = MissingBelow(name, a, target); !missing.isEmpty()) return missing;
    if (areaMode == 0 || &target == &dev || target.GlobalId() == fb.GlobalId()) return {};  // fb may be a copy
    if (areaMode == 2) return Format(StMsg::OutsideBlock, name);
    if (target.Aggregate() != fb.Aggregate())
        return Format(StMsg::OutsideAggregate, fb.Project()->GetFullFBName(&target));
    return {};
}

// Not every use of a constant takes its value alone: a bit of it, an argument by reference and a loop variable need its
// address, which a controller may not have.
QString TProjectCompiler::RefusalOfCode(QByteArrayView code) const {
    for (int pos = 0; pos < code.size();) {
        const TICInstr i = ReadICInstr(code, pos);
        pos = i.End;
        if (i.Op != icArgElemAddr && ICOperands[i.Op] != ioParam) continue;
        const TFBAddr a = AddrOf(i.Op == icArgElemAddr ? i.B : i.A);
        const TFB* target = dev.FBByAddr(a);
        const QString missing = target ? MissingBelow(dev.RefToText(a), a, *target) : QString();
        if (!missing.isEmpty()) return missing;
    }
    return {};
}

// One parameter for each address, whatever it is called.
bool TProjectCompiler::Add(TFBAddr a, int& number, QString& why) {
    for (number = 0; number < int(params.size()); ++number)
        if (params[number].Addr == a) {
            ++params[number].Uses;
            return true;
        }
    if (params.size() >= maxParams) {
        why = StMsg::TooManyParams.toString();
        return false;
    }
    params.push_back({a});
    return true;
}

// The name turned out to be a constant, which needs no parameter.
void TProjectCompiler::Release(int number) {
    if (number < ownCount || params[number].Uses > 1 || number != int(params.size()) - 1) {
        --params[number].Uses;
        return;
    }
    for (int& n : names)
        if (n == number) n = ~int(released.size());
    released.push_back(params[number].Addr);
    params.pop_back();
}

QString TProjectCompiler::Text(int number) {
    if (number == 0) return dev.FBName(&fb);
    const TFBAddr a = AddrOf(number);
    return a ? dev.RefToText(a) : QString();
}

TSTType TProjectCompiler::Type(int number, TSTType) {
    return number ? TypeOf(dev, AddrOf(number)) : host.ResultType();
}

TFBAddr TProjectCompiler::WriteTarget(TFBAddr a) const {
    if (a.Field) return a;
    for (int depth = 0; depth < 9 && LeadsOn(dev.FBByAddr(a)); ++depth) a = dev.FBByAddr(a)->RefAt(1);
    if (!a.Field && AsVector(dev.FBByAddr(a))) a.Field = 1;
    return a;
}

bool TProjectCompiler::CanWrite(int number, QString& why) {
    const TFBAddr a = WriteTarget(AddrOf(number));
    const TFB* found = dev.FBByAddr(a);
    if (!a.Field || !found) return true;  // the parser refuses it later, for its type
    const TFB& target = *found;
    const TDataType type = target.FieldDataType(a.Field);
    const auto has = [&](int bit) { return HasProperty(type, bit); };
    const bool onLower = !FBOnlyOnUpperLevel(&target);
    const auto refuse = [&](QStringView pattern) {
        why = Format(pattern, Text(number), QString::fromUtf16(DataTypeNames[type]));
    };
    if (lowerLevel) {
        if (!onLower)
            why = Format(StMsg::WriteNoFB, Text(number), dev.FBName(&target));
        else if (has(dpNotOnNU))
            refuse(StMsg::WriteNoField);
        else if (has(dpSetPointChannel) || has(dpValueChannel))
            refuse(StMsg::WriteFromUpper);
    } else if (onLower && (has(dpStatusChannel) || has(dpAlarmChannel))) {
        refuse(StMsg::WriteFromLower);
    }
    if (!why.isEmpty()) return false;
    written[number] = true;
    return true;
}

std::optional<double> TProjectCompiler::Constant(int number) {
    const TFBAddr a = AddrOf(number);
    TFB* target = dev.FBByAddr(a);
    if (!IsConstField(target, a)) return {};
    const TTarget field = target->Field(a.Field);
    Release(number);
    return NumberValue(field.Value, field.Storage);
}

std::optional<qint32> TProjectCompiler::NamedValue(int number, QStringView name) {
    std::optional<qint32> value;
    for (const TNamedValue& v : FillRefValueNames(dev, AddrOf(number), true))
        if (!value && v.Name == name) value = qint32(v.Value);
    Release(number);
    return value;
}

// Data procedures are called inside one controller, those of the upper level from everywhere there.
const TStRow* TProjectCompiler::FindProc(QStringView name) {
    return FindStProc(name, FBOnlyOnUpperLevel(&fb) ? 0 : dev.DevNo());
}

std::optional<TFBAddr> TProjectCompiler::Address(int number, int indexes) {
    TFBAddr a = AddrOf(number);
    for (; indexes > 0; --indexes) {
        const TFB* vector = dev.FBByAddr(a);
        Assert(vector && !a.Field);
        if (LeadsOn(vector))
            a = vector->RefAt(1);
        else
            a.Field = 1;
    }
    return a;
}

QString TProjectCompiler::CheckArg(TStCheck& check, const TStParam& param, TFBAddr a, bool ownCheck) {
    check.Device = &dev;
    return ownCheck ? CheckStParam(check, param, a) : ValidateStParam(check, param, a);
}

bool TProjectCompiler::FindDataField(const TStRow& row, int field, int& number, QString& why) {
    const TFB& data = *row.DataFB;
    const TFBAddr a = data.Device() == &dev ? TFBAddr(data.AgrNo, data.Index, field)
                                            : TFBAddr(TFBAddr::Global, data.GlobalId(), field);
    return AddChecked(field ? data.Name() + u'.' + data.FieldName(field) : data.Name(), a, number, why);
}

TCompileResult TProjectCompiler::Compile(const std::vector<TStProgram>& programs, bool checkOnly) {
    TCompileResult result;
    TQXComp comp(*this);
    comp.Targets = lowerLevel ? ttUpper | ttLower : ttUpper;
    comp.Real48 = dev.Real48;
    for (const TStProgram& program : programs) {
        TCalc scratch;
        if (checkOnly) scratch.Text = program.Calc->Text, scratch.Flags = program.Calc->Flags;
        TCalc& calc = checkOnly ? scratch : *program.Calc;
        calc.ClearCode();
        comp.RelativeRefs = calc.Flags & cfRelativeRefs;
        areaMode = program.Calc->AreaMode;
        refused.clear();
        QString error;
        if (comp.Compile(calc.Text, program.Kind)) error = RefusalOfCode(comp.Code.Bytes());
        if (comp.Compiled && error.isEmpty()) {
            try {
                calc.Store(calc.Text, program.Kind, comp.Code32, comp.Code16);
                if (!checkOnly && calc.Flags & cfOnline) fb.Flags |= fbInternalChanged;
                continue;
            } catch (const EError& e) {  // too long to be stored
                error = e.Message;
            }
        } else if (!comp.Compiled) {
            error = comp.Msg;
        }
        if (program.MayBeEmpty && TrimST(calc.Text).isEmpty()) continue;
        if (result.Errors.isEmpty()) result.Program = int(&program - programs.data());
        AddLine(result.Errors, program.Fault + error);
        if (&program != &programs.front()) continue;
        result.ErrStart = comp.ErrStart;
        result.ErrEnd = comp.ErrEnd;
    }
    return result;
}

void TProjectCompiler::WriteRefs() {
    const int count = int(params.size()) - 1;
    if (fb.RefCount() != count) fb.SetNRefs(count);
    for (int n = 1; n <= count; ++n) fb.Refs[size_t(n - 1)] = params[n].Addr;
    host.Programs().front().Calc->ParamKinds = written;
    host.Recompiled();
    host.Bound.clear();
    fb.InitRefs();
}

TCalcHost& HostOf(TFB& fb) {
    auto* host = dynamic_cast<TCalcHost*>(&fb);
    Assert(host && fb.Device() && fb.Aggregate());
    return *host;
}

TCompileResult Run(TFB& fb, const std::vector<TStProgram>& programs, bool checkOnly) {
    TProjectCompiler compiler(fb, HostOf(fb));
    TCompileResult result;
    const auto guarded = [&](auto step) {
        try {
            step();
        } catch (...) {
            FBExceptionReport(u"TQXPrjCompiler.CompileFB", &fb);
            AddLine(result.Errors, StMsg::Internal.toString());
        }
    };
    guarded([&] { result = compiler.Compile(programs, checkOnly); });
    if (!checkOnly) guarded([&] { compiler.WriteRefs(); });
    return result;
}

}  // namespace

TCompileResult CompileFB(TFB& fb) {
    return Run(fb, HostOf(fb).Programs(), false);
}

namespace {

std::vector<TCalcHost::TBound> BoundRefs(TFB& fb) {
    std::vector<TCalcHost::TBound> bound;
    const std::vector<TTarget>& params = fb.GetCalc()->Params;
    for (size_t n = 0; n < fb.Refs.size(); ++n)
        bound.push_back({TypeOf(*fb.Device(), fb.Refs[n]), n + 1 < params.size() && HasAddress(params[n + 1])});
    return bound;
}

bool RunsOnlyHere(const TFB& fb) {
    return fb.SimulateOnSU() || FBOnlyOnUpperLevel(&fb);
}

bool IsSwitchedOff(const TStProgram& program) {
    return program.Calc->State == 0 && !program.Calc->RanAway && !TrimST(program.Calc->Text).isEmpty();
}

bool HasSwitchedOff(TFB& fb) {
    return std::ranges::any_of(HostOf(fb).Programs(), IsSwitchedOff);
}

// False when it can't be compiled here.
bool CompiledSwitchedOff(TFB& fb) {
    TCalcHost& host = HostOf(fb);
    // A controller would be sent the new code, whatever somebody has loaded into it.
    const auto runsElsewhere = [&](TFB* instance) {
        return instance->GetCalc() == fb.GetCalc() && !RunsOnlyHere(*instance);
    };
    if (!RunsOnlyHere(fb) || std::ranges::any_of(fb.Project()->CalcInstances, runsElsewhere)) return false;
    // Compiling takes the references from the text again, also one that somebody has cleared.
    const std::vector<TCalcHost::TBound> bound = BoundRefs(fb);
    for (size_t n = host.OwnParams().size(); n <= bound.size(); ++n)
        if (!bound[n - 1].Leads) return false;
    if (const QString errors = CheckProgramsOf(fb); !errors.isEmpty()) {
        ShowEngineMessage(errors);
        return false;
    }
    const std::vector<TFBAddr> refs = fb.Refs;
    CompileFB(fb);
    if (fb.Refs != refs && BoundRefs(fb) == bound) {  // somebody had pointed one elsewhere than the text does
        fb.Refs = refs;
        fb.InitRefs();
    }
    return true;
}

}  // namespace

bool RecompiledForNewRefs(TFB& fb) {
    if (!fb.Device()) return false;
    const std::vector<TCalcHost::TBound> bound = BoundRefs(fb),
                                         before = std::exchange(dynamic_cast<TCalcHost&>(fb).Bound, bound);
    if (!fb.NodeRunsPlant() || before.size() != bound.size()) return false;
    const auto cameBack = [](const auto& was, const auto& is) { return !was.Leads && is.Leads; };
    if (!std::ranges::equal(before, bound, std::not_fn(cameBack)) && HasSwitchedOff(fb) && CompiledSwitchedOff(fb))
        return true;
    const auto sameOrNew = [](const auto& was, const auto& is) {
        return was.Type == is.Type || was.Type == stNone || is.Type == stNone;
    };
    if (std::ranges::equal(before, bound, sameOrNew)) return false;
    fb.Device()->SUChanged = true;
    if (!FBOnlyOnUpperLevel(&fb)) fb.Device()->NUChanged = true;
    const QString errors = CompileFB(fb).Errors;
    if (!errors.isEmpty()) ShowEngineMessage(Format(StMsg::CheckFailedIn, DescribeFB(&fb), errors));
    return true;
}

int CompileSwitchedOff(TProject& project, int from, int most) {
    const TProjectScope bound(&project);
    for (int id = from; id <= project.MaxGlobalId(); ++id) {
        TFB* fb = project.FBByGlobalId(id);
        // An instance runs its template's program.
        if (!dynamic_cast<TCalcHost*>(fb) || fb->Is(kyCalcInstance) || !HasSwitchedOff(*fb)) continue;
        Guarded(u"CompileSwitchedOff", fb, [&] { CompiledSwitchedOff(*fb); });
        if (--most == 0) return id + 1;
    }
    return 0;
}

TCompileResult CheckProgram(TFB& fb, const QString& text, TSTType kind) {
    TCalc calc;
    calc.Text = text;
    if (const TCalc* own = fb.GetCalc()) calc.Flags = own->Flags, calc.AreaMode = own->AreaMode;
    return Run(fb, {{&calc, kind}}, true);
}

TCompileResult CheckProgramsOfCopy(TFB& fb, TFB& copy) {
    return Run(fb, HostOf(copy).Programs(), true);
}

QString CheckProgramsOf(TFB& fb) {
    const QString errors = Run(fb, HostOf(fb).Programs(), true).Errors;
    return errors.isEmpty() ? QString() : Format(StMsg::CheckFailedIn, DescribeFB(&fb), errors);
}
