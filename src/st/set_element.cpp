#include "st/set_element.h"

#include "engine/data_container.h"
#include "engine/device.h"

TFB* SetElementOf(TFB* fb, int field) {
    for (int depth = 0; fb && depth < 9; ++depth) {
        if (fb->Is(kyControlTimer)) return field == fb->TypeInfo().FieldNamed(u"XT") ? fb : nullptr;
        const auto* data = dynamic_cast<const TFBData*>(fb);
        if (!data || !data->LinksFields() || !data->Device()) return nullptr;
        const TFBAddr target = data->RefAt(data->MapDataField(field));
        fb = data->Device()->FBByAddr(target);
        field = target.Field;
    }
    return nullptr;
}
