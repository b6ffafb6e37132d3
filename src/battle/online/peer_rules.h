#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/battle_profile_holder.h"
#include "simulation/flow/battle_rules.h"

namespace game::online {

// The battle's rules among people. Each record has to be the one that follows from the profile of that player, or on a
// bot's seat of a participant who has no other, and from the configuration. Every device comes to the same decision. A
// refused player doesn't take part, and so the launch fails and the others fight bots.
class PeerRules : public simulation::BattleRules {
 public:
  // The record that belongs on a seat, for whoever has gone without having sent it. Empty without a profile for it.
  virtual std::vector<std::uint8_t> RecordFor(lockstep::PlayerRef player) const = 0;

 protected:
  explicit PeerRules(const BattleRules& rules) : BattleRules(rules) {}
};

// `players` says who sits where, with empty ids for bots.
std::shared_ptr<const PeerRules> MakePeerRules(std::vector<std::string> players,
                                               std::shared_ptr<const battle::BattleProfileHolder> participants,
                                               std::shared_ptr<const battle::IBattleModeProvider> mode);

}  // namespace game::online
