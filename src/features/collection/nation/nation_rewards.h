#pragma once

#include <string>

#include "protomodel/cards/common.proto.h"

namespace game::collection {

// How many rewards of the nation's growth funds wait to be taken.
int ReadyNationRewards(protomodel::cards::Nation nation);
std::string FirstNationFund(protomodel::cards::Nation nation);  // its id; empty without one

}  // namespace game::collection
