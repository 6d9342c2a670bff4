#include <memory>

#include "base/text.h"
#include "engine/param_vector.h"
#include "st/judges.h"
#include "st/machine.h"
#include "st/test_vector.h"

namespace {

// The world as fields and vector blocks.
class TNativeWorld {
public:
    explicit TNativeWorld(const TWorld& world) : numbers(world.size()), texts(world.size()) {
        for (size_t p = 0; p < world.size(); ++p) {
            if (p >= vFloats) {
                Params.push_back({.FB = Vector(world[p], VarKinds[p], InnerKind(int(p)))});
                continue;
            }
            texts[p] = From1251(world[p].Str);
            const quint32 number =
                VarKinds[p] == fdtFloat ? std::bit_cast<quint32>(float(world[p].Float)) : quint32(world[p].Int);
            // Not a byte more than the value has, so that the sanitizers see whoever goes beyond.
            numbers[p].reset(new quint8[size_t(StorageSize[VarKinds[p]])]);
            std::memcpy(numbers[p].get(), &number, size_t(StorageSize[VarKinds[p]]));
            Params.push_back({.Value = numbers[p].get(), .Storage = VarKinds[p]});
            if (VarKinds[p] == fdtStr) Params[p].Value = &texts[p];
        }
    }

    void Back(TWorld& world) const {
        size_t next = 0;
        for (size_t p = 0; p < world.size(); ++p)
            if (p >= vFloats)
                VectorBack(world[p], next);
            else
                Value(world[p], Params[p].Storage, Params[p].Value);
    }

    std::vector<TTarget> Params;

private:
    TFB* Vector(const TTestParam& from, TStorage kind, TStorage inner) {
        vectors.push_back(std::make_unique<TTestVector>(kind, int(from.Items.size())));
        TTestVector& v = *vectors.back();
        for (size_t i = 0; i < from.Items.size(); ++i) {
            const TTestParam& item = from.Items[i];
            const int n = int(i) + 1;
            switch (kind) {
                case fdtBool: v.At<TBool>(n) = item.Int != 0; break;
                case fdtInt: v.At<qint16>(n) = qint16(item.Int); break;
                case fdtFloat: v.At<float>(n) = float(item.Float); break;
                case fdtStr: v.At<QString>(n) = From1251(item.Str); break;
                default: v.At<TFB*>(n) = Vector(item, inner, fdtUnknown);
            }
        }
        return &v;
    }
    void VectorBack(TTestParam& to, size_t& next) const {
        TTestVector& v = *vectors[next++];
        for (size_t i = 0; i < to.Items.size(); ++i)
            if (v.ElemType() == fdtFB)
                VectorBack(to.Items[i], next);
            else
                Value(to.Items[i], v.ElemType(), v.Element(int(i) + 1));
    }
    static void Value(TTestParam& to, TStorage kind, const void* from) {
        if (kind == fdtStr)
            to.Str = To1251(*static_cast<const QString*>(from));
        else if (kind == fdtFloat)
            to.Float = *static_cast<const float*>(from);
        else
            to.Int = qint32(IntegerValue(from, kind));
    }

    std::vector<std::unique_ptr<quint8[]>> numbers;
    std::vector<QString> texts;
    std::vector<std::unique_ptr<TTestVector>> vectors;
};

}  // namespace

void RunOnMachine(const TMachineCode& code, TSTType kind, bool relative, TWorld& world) {
    TNativeWorld native(world);
    quint8 result = 0;
    if (kind == stBoolean) native.Params[vResult] = {.Value = &result, .Storage = fdtBool};
    const quint32 eax = RunProgram(*TLinkedCode::Link(code.Code, code.Links, relative), native.Params);
    native.Back(world);
    if (kind == stBoolean) world[vResult].Int = result;
    if (kind == stRelayList) world[vResult].Int = eax & 0xFF;
}
