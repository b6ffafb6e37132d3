// Bots: entities that play in place of a player.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct AIPData;
struct BotGeneralSkillsUsageData;

// Percent of its health at which a squad retreats: drawn between these.
struct BotRetreatSettings {
  std::int32_t retreatMaxHealth = 0;
  std::int32_t retreatMinHealth = 0;
  void Visit(Fields& fields);
};

struct Bot {
  AssetRef<AIPData> aipData;  // its personality

  // Factors on what belongs to its player
  FP battlePointsIncomeScale;
  FP buildingHealthScale;  // 0 for none
  FP damageScale;
  FP healthScale;

  FP activateTimer;  // seconds until it takes over; 0 when it isn't about to
  // When buildings beside a capture point were last destroyed, by the point's id
  DictionaryRef<std::int32_t, FP> pillboxDestroyedInPointCooldown;
  DictionaryRef<std::int32_t, FP> watchtowerDestroyedInPointCooldown;

  BotRetreatSettings retreatSettings;
  std::int32_t deckSize = 0;
  Bool32 isBot;              // it plays
  Bool32 isReplacingPlayer;  // who has left
  Bool32 debugAIP;
  Bool32 debugBuildingOrder;
  Bool32 debugTroopAllocation;
  void Prepare(Frame& frame);
  void Visit(Fields& fields);
};

struct BotGeneralSkillsUser {
  AssetRef<BotGeneralSkillsUsageData> generalSkillsUsageData;
  FP lastCheckAttemptSeconds;  // the battle's clock
  void Visit(Fields& fields);
};

// On a squad of a bot: the share of its health at which it retreats.
struct BotSquadRetreatHealth {
  FP value;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
