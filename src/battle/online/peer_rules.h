#pragma once

#include <memory>

#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/battle_profile_holder.h"
#include "platform/lockstep/rules.h"

namespace game::online {

// The battle's rules among people: the record that a player sends has to be the one that follows from his profile in
// the room and from the configuration. Every device comes to the same decision. A refused player doesn't take part, and
// so the launch fails and the others fight bots.
std::shared_ptr<const lockstep::Rules> MakePeerRules(std::shared_ptr<const battle::BattleProfileHolder> participants,
                                                     std::shared_ptr<const battle::IBattleModeProvider> mode);

}  // namespace game::online
