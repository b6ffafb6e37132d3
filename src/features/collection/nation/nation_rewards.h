#pragma once

#include <string>

#include "meta/items/item.h"
#include "protomodel/cards/common.proto.h"

namespace game::collection {

// How many rewards of the nation's growth funds wait to be taken.
int ReadyNationRewards(protomodel::cards::Nation nation);
Items NextNationRewards(protomodel::cards::Nation nation);      // of the next step of each fund
std::string FirstNationFund(protomodel::cards::Nation nation);  // its id; empty without one

}  // namespace game::collection
