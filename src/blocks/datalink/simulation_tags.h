// What a simulated controller and the one that simulates it exchange, and under which names. The two projects share no
// list: a name is made of the settings that tell one piece of hardware from another, so each side derives the same.
#pragma once

#include "blocks/datalink/link.h"

class TDevice;

enum TSimDirection : quint8 { sdRead, sdWrite };
enum TSimLevel : quint8 { slUpper, slLower };

TSimLevel SimLevelOf(const TFB& fb);
QString SimLevelName(TSimLevel level);  // "СУ", "НУ"

// "Dev1" reads "_DEV1" and writes "DEV1", "_Dev1" the reverse; the lower level's links are in lower case.
QString SimLinkName(const QString& controller, TSimDirection direction, TSimLevel level);

// The tags of the controller's modules and imitation ports. Throws ESameSimTags when two have one name.
std::vector<TDTag> BuildTagList(TDevice& dev, TSimDirection direction, TSimLevel level);

class ESameSimTags : public EError {
    using EError::EError;
};
