#include "widgets/system_pictures.h"

#include <span>

#include "base/text.h"
#include "widgets/icon.h"

namespace {

// The names of the files in icons/system.
constexpr const char* mainPictures[] = {"detail",  "frame", "trend",   "reports",  "report_list", "print",
                                        "archive", "about", "project", "settings", "close",       "process",
                                        "bell",    "table", "person",  "search",   "motor",       "valve",
                                        "mill",    "kiln",  "silo",    "fan",      "pump",        "belt"};
constexpr const char* checkBoxPictures[] = {"box", "box_set", "box_mixed"};
constexpr const char* filterPictures[] = {"filter_off", "filter_on"};
constexpr const char* userRightPictures[] = {"operator", "adjuster", "administrator", "simulator", "designer"};
constexpr std::span<const char* const> pictureLists[] = {mainPictures, checkBoxPictures, filterPictures,
                                                         userRightPictures};

}  // namespace

int SystemPictureCount(TSystemPictures list) {
    return int(pictureLists[list].size());
}

QIcon SystemPicture(TSystemPictures list, int index) {
    if (index < 0 || index >= SystemPictureCount(list)) return {};
    return NamedIcon(u"system/"_s + QLatin1StringView(pictureLists[list][size_t(index)]));
}
