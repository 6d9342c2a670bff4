#include <gtest/gtest.h>

#include "frames/kernel/registry.h"
#include "frames/stage.h"

namespace {

// What no element may fail at: it stands in a frame as the palette makes it, with a plant, without one, and in the
// designer; it is painted, offers its menu, and comes back from its file as it was.
TEST(AllElements, LiveThroughTheDaysOfAFrame) {
    for (const TClassRow& row : TClasses(RegisteredClasses())) {
        const TClassInfo* info = row.Info;
        if (!info->CanMake()) continue;
        SCOPED_TRACE(info->Name);
        for (const bool designing : {false, true}) {
            TFakePlant plant;
            QStringList problems;
            auto frame = New<TFrame>();
            ReadTree(*frame, ReadTextForm(QByteArray("object F: TForm_TechKadr object E: ") + info->Name + " end end"),
                     {designing, [&](const QString& p) { problems << p; }});
            TComponent& element = Elem<TComponent>(*frame, u"E");
            BindAll(*frame);
            RefreshAll(*frame);
            Picture(*frame);
            element.MenuRows();
            element.DesignRows();
            element.Set(u"Max", 100);  // a new pool has no scale, and says so
            element.CheckDesign(problems);
            EXPECT_EQ(problems, QStringList());

            if (!element.IsStored()) continue;
            const TNode stored = StoreTree(*frame);
            auto again = New<TFrame>();
            ReadTree(*again, ReadTextForm(WriteTextForm(stored)),
                     {designing, [&](const QString& p) { problems << p; }});
            EXPECT_EQ(WriteTextForm(StoreTree(*again)), WriteTextForm(stored));
            EXPECT_EQ(problems, QStringList());
            UnbindAll(*frame);
        }
    }
}

void SetNumbers(TComponent& element, const TClassInfo& info, bool toMax, const QString& prefix = {}) {
    for (const TProp* p : info.Props()) {
        const QString name = prefix + QLatin1StringView(p->Name);
        const TType& type = p->Type();
        if (p->Inner) SetNumbers(element, *type.Class, toMax, name + u'.');
        if (type.Kind != tkInt && type.Kind != tkFloat) continue;
        try {
            element.Set(name,
                        type.Kind == tkFloat ? TValue(toMax ? 1e300 : -1e300) : TValue(toMax ? type.Max : type.Min));
        } catch (const EError&) {  // refused
        }
    }
}

// A damaged file may hold any number.
TEST(AllElements, PaintThemselvesWhateverTheirNumbersAre) {
    for (const TClassRow& row : TClasses(RegisteredClasses())) {
        const TClassInfo* info = row.Info;
        if (!info->CanMake()) continue;
        SCOPED_TRACE(info->Name);
        for (const bool toMax : {false, true}) {
            auto frame = New<TFrame>();
            TComponent& element = frame->Add(info->New());
            SetNumbers(element, *info, toMax);
            Picture(*frame);
        }
    }
}

}  // namespace
