#include "exchange/messages.h"

#include <algorithm>

const char16_t* const MessLevelNames[MessLevelCount] = {
    u"Не задан", u"Норма", u"Отладочный", u"Информационный", u"Предупредительный", u"Предаварийный", u"Аварийный",
};

int TMessList::ActiveCount() const {
    return int(std::count_if(begin(), end(), [](const TMessInfo& m) { return m.Active(); }));
}
