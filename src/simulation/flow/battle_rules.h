// The rules of this game's battles, for the engine.
//
//   auto assets = MakeAssetDatabase();   // then load configuration and maps into it
//   Session session(std::make_shared<BattleRules>(assets), source, dispatcher, options);
#pragma once

#include "platform/lockstep/rules.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// An empty database that can read all types of the battle's configuration.
std::shared_ptr<AssetDatabase> MakeAssetDatabase();

class BattleRules : public Rules {
 public:
  explicit BattleRules(std::shared_ptr<const AssetDatabase> database);

  Systems CreateSystems(const BattleSetup& setup) const override;
  std::unique_ptr<BattleSetup> ReadSetup(std::span<const std::uint8_t> bytes) const override;
  std::unique_ptr<PlayerSetup> ReadPlayer(const Frame& frame, PlayerRef player,
                                          std::span<const std::uint8_t> bytes) const override;
};

// In the order that numbers them.
CommandTypes MakeCommandTypes();

}  // namespace game::simulation
