// Runs a battle on the inputs that the relay decides.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "battle/online/peer_rules.h"
#include "net/relay/relay_input_source.h"
#include "platform/lockstep_view/session_runner.h"
#include "simulation/model/runtime_config.h"

namespace game::online {

struct StartParameters {
  lockstep::BattleStart start;
  std::shared_ptr<const PeerRules> rules;  // the battle's own where none are given
  std::vector<std::uint8_t> snapshot;      // where to go on; without one the battle begins
  lockstep::Simulation::Log log;
};

// The setup that the room's master has sent, without the marks of tutorials and debugging. Nullopt unless it equals the
// player's own in all but the seed, the bot and its build orders.
std::optional<simulation::RuntimeConfig> CheckMastersConfig(std::span<const std::uint8_t> bytes,
                                                            simulation::RuntimeConfig own);

// Starts the default runner on a source whose battle has started. The setup is that of the parameters.
Ref<lockstep::SessionRunner> StartOnlineRunner(std::shared_ptr<relay::RelayInputSource> source,
                                               const StartParameters& parameters);

}  // namespace game::online
