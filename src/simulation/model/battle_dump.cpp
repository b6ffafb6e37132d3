/*
 * Builds the text of a battle in a fixed order: a heading, the configurations, the players, then
 * the globals and entities. Each flag takes something out, but none removes the last two sections.
 */
#include "simulation/model/battle_dump.h"

#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/lockstep/dump.h"
#include "platform/lockstep/frame.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/model/simulation_config.h"

namespace game::simulation {

std::string DumpBattle(const Frame& frame, DumpFlags flags) {
  const auto& setup = frame.Setup<RuntimeConfig>();
  // Without IsVerified, the headings of a verified and an unverified frame with the same number
  // are equal.
  auto text = HasAny(flags, DumpFlags::NoIsVerified)
                  ? Format("#### FRAME DUMP FOR {0} ####\n", frame.Number())
                  : Format("#### FRAME DUMP FOR {0} IsVerified={1} ####\n", frame.Number(), frame.IsVerified());
  const auto* const settings = frame.Find(setup.SimulationConfig);
  if (settings && !HasAny(flags, DumpFlags::NoSimulationConfig))
    text += "\n# SimulationConfig\n" + ToJson(*settings) + "\n";
  if (!HasAny(flags, DumpFlags::NoRuntimeConfig)) text += "\n# RuntimeConfig\n" + ToJson(setup) + "\n";
  if (!HasAny(flags, DumpFlags::NoRuntimePlayers)) {
    text += "\n# PLAYERS\n";
    // Players whose data is absent are skipped but keep their numbers: if only player 1 has data,
    // the list holds just [1].
    for (std::int32_t i = 0; i < frame.PlayerCount(); ++i)
      if (const auto* const player = frame.PlayerData<RuntimePlayer>(PlayerRef(i)))
        text += Format("[{0}]\n", i) + ToJson(*player) + "\n";
  }
  return text + "\n# GLOBALS\n" + DumpGlobals(frame) + "\n# ENTITIES\n" + DumpEntities(frame);
}

}  // namespace game::simulation
