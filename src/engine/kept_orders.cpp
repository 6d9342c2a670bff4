#include "engine/kept_orders.h"

#include <algorithm>

#include "engine/naming.h"
#include "engine/project.h"

void TKeptOrders::Keep(TPlace place, bool keep) {
    if (keep == Has(place)) return;
    if (keep)
        places.push_back(place);
    else
        std::erase(places, place);
}

bool TKeptOrders::Has(TPlace place) const {
    return std::ranges::find(places, place) != places.end();
}

QByteArray TKeptOrders::Write(const TProject& project) const {
    TByteWriter file;
    for (const auto& [id, field, ref] : places) {
        const TFB* fb = project.FBByGlobalId(id);
        const TFieldValue value = !fb   ? TFieldValue()
                                  : ref ? TFieldValue{fdtByte, fb->PlantRefModes() >> (2 * ref - 2) & 3}
                                        : fb->FieldValue(field);
        if (value.Kind == fdtUnknown) continue;
        file.LongStr(project.GetFullFBName(fb));
        file.U8(ref != 0);
        file.LongStr(ref ? GetRefName(*fb, ref) : fb->FieldName(field));
        file.U8(value.Kind);
        file.U32(value.Raw);
        file.LongStr(value.Text);
    }
    return file.Release();
}

void TKeptOrders::Read(TProject& project, TByteReader file, QStringList& leftOut) {
    while (!file.AtEnd()) {
        TFB* fb = project.FindFBByPath(file.LongStr());
        const bool isTrust = file.U8();
        const QString name = file.LongStr();
        TFieldValue value{TStorage(file.U8()), file.U32(), file.LongStr()};
        if (!fb) continue;
        if (isTrust) {
            int ref = 1;
            while (ref <= fb->RefCount() && GetRefName(*fb, ref) != name) ++ref;
            if (ref <= std::min(fb->RefCount(), 16)) fb->SetKeptTrustMode(ref, int(value.Raw & 3));
            continue;
        }
        const int n = fb->FieldNumberByName(name);
        void* field = fb->FieldAddr(n);
        if (!field || fb->FieldStorageKind(n) != value.Kind) continue;
        if (project.StoodLong && fb->SetsGoing(n, value)) {
            leftOut << project.GetFullFBName(fb) + u'.' + name;
            continue;
        }
        value.Write(field);
        fb->KeepField(n);
    }
}
