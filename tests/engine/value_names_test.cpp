#include "engine/value_names.h"

#include <gtest/gtest.h>

#include "engine/device.h"
#include "engine/project.h"

TEST(ValueNames, ListWhatAFieldCanBe) {
    TProject project;
    TDevice& dev = project.AddDevice(1);
    const auto names = [&](const QString& field, bool idents = false) {
        QString text;
        for (const TNamedValue& v : FillRefValueNames(dev, dev.ParseFieldRef(field), idents))
            text += u'%' + v.Name + u'=' + QString::number(v.Value);
        return text;
    };
    EXPECT_EQ(names(u"Real48"_s), u"%False=0%True=1"_s);
    EXPECT_EQ(names(u"CanImit"_s), u"%Запрещена=0%Разрешена=1"_s);
    EXPECT_EQ(names(u"DevCmd"_s).count(u'%'), 5);
    EXPECT_EQ(names(u"MaxSaveDelay"_s), QString());
    EXPECT_EQ(names(u"TurnedOff"_s, true), u"%On=0%OnlyPreServe=1%Off=2"_s);
}
