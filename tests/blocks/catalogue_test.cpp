// The catalogue names its types by key, apart from the families that make them.
#include "engine/catalogue.h"

#include <gtest/gtest.h>

#include "blocks/register.h"
#include "engine/registry.h"

TEST(Catalogue, EveryTypeThatItNamesCanBeMade) {
    RegisterBlocks();
    EXPECT_FALSE(Catalogue().empty());
    for (const TCatalogueEntry* entry : Catalogue())
        EXPECT_TRUE(FindFBType(entry->Key)) << entry->Name.toUtf8().constData();
}
