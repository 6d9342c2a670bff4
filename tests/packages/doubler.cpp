// A package as a plant would write it: one type of block. Built a second time with FAILS, it registers another type and
// then refuses to start.
#include "engine/registry.h"

namespace {

#ifdef FAILS
constexpr TFBKey key{200, 2};
constexpr QStringView name = u"PHalfMade";
#else
constexpr TFBKey key{200, 1};
constexpr QStringView name = u"PDoubler";
#endif

class TDoubler final : public TFBType<TDoubler, TFBObj> {
public:
    float In = 0, Out = 0;

    static TTypeDesc Describe() {
        return {key,
                fbNoFlags,
                {F<&TDoubler::In>(u"In"_s, u"Вход"_s, dtTuning), F<&TDoubler::Out>(u"Out"_s, u"Выход"_s, dtStatus)}};
    }
    void Serve() override { Out = 2 * In; }
};

}  // namespace

extern "C" void InitPackage() {
    RegisterFBType<TDoubler>({.Name = name, .Caption = u"Удвоитель"});
    AddFBTypeToGroup(key.Kind, 0, 200 + key.Type);
#ifdef FAILS
    throw EError(u"нет ключа защиты"_s);
#endif
}
