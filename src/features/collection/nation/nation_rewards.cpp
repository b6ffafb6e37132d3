#include "features/collection/nation/nation_rewards.h"

namespace game::collection {

int ReadyNationRewards(protomodel::cards::Nation /*nation*/) { return 0; }
std::string FirstNationFund(protomodel::cards::Nation /*nation*/) { return ""; }

}  // namespace game::collection
