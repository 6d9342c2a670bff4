#include "frames/rules.h"

TEST(ElementRules, DesignStoresNoLiveState) {
    ForEachElementClass(Rules::DesignStoresNoLiveState);
}

TEST(ElementRules, DesignTakesNoKeysAndSendsNothing) {
    ForEachElementClass(Rules::DesignTakesNoKeysAndSendsNothing);
}

TEST(ElementRules, StrayKeysAreNoOrders) {
    ForEachElementClass(Rules::StrayKeysAreNoOrders);
}

TEST(ElementRules, OrdersGoWhereTheyWereMeantOrAreTold) {
    ForEachElementClass(Rules::OrdersGoWhereTheyWereMeantOrAreTold);
}

TEST(ElementRules, AnOrderNeedsTheRightWhenItGoes) {
    ForEachElementClass(Rules::AnOrderNeedsTheRightWhenItGoes);
}

TEST(ElementRules, AValueIsThePlantsOrThereIsNone) {
    ForEachElementClass(Rules::AValueIsThePlantsOrThereIsNone);
}

TEST(ElementRules, TypingSurvivesARefresh) {
    ForEachElementClass(Rules::TypingSurvivesARefresh);
}

TEST(ElementRules, APropertyTakesEffectAtOnce) {
    ForEachElementClass(Rules::APropertyTakesEffectAtOnce);
}
