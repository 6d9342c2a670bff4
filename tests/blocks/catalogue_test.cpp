// The catalogue names its types by key, apart from the families that make them.
#include "engine/catalogue.h"

#include <gtest/gtest.h>

#include "base/crc32.h"
#include "base/format.h"
#include "blocks/register.h"
#include "engine/registry.h"

TEST(Catalogue, EveryTypeThatItNamesCanBeMade) {
    RegisterBlocks();
    EXPECT_FALSE(Catalogue().empty());
    for (const TCatalogueEntry* entry : Catalogue())
        EXPECT_TRUE(FindFBType(entry->Key)) << entry->Name.toUtf8().constData();
}

// The records of a controller hold nothing but values, in the order of these rows. With another one no controller of a
// plant talks to this version any more, so a field that such a type gets later is one "СУ".
TEST(Catalogue, ControllersKnowTheRows) {
    constexpr quint32 sent = 1u << dpSetPointChannel | 1u << dpCommandChannel | 1u << dpValueChannel |
                             1u << dpStatusChannel | 1u << dpAlarmChannel;
    RegisterBlocks();
    QString rows;
    for (const TFBTypeReg* type : AllFBTypes())
        for (const TFieldRow& row : type->Info->Fields)
            if (const quint32 channels = DataTypeProperties[row.DataType] & sent;
                channels && type->Info->Flags & fbLink)
                rows += Format(u"%s %d %d %d\n", TypeKeyText(type->Key), row.Number, int(row.Storage), channels);
    EXPECT_EQ(CalcCRC32(rows.toUtf8()), 4227623083u);
}
