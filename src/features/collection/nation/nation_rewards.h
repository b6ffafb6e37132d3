#pragma once

#include "protomodel/cards/common.proto.h"

namespace game::collection {

// How many rewards of the nation's growth funds wait to be taken.
int ReadyNationRewards(protomodel::cards::Nation nation);

}  // namespace game::collection
