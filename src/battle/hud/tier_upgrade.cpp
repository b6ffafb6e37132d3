/*
 * Reads from the battle frame what the next tiers cost the local player and how far a running
 * upgrade has got, with UpgradeTo finding the entry on which both price and progress rest.
 */
#include "battle/hud/tier_upgrade.h"

#include "battle/widgets/battle_frame.h"
#include "platform/scene/space_math.h"
#include "simulation/economy/player_state.h"
#include "simulation/model/runtime_player.h"
#include "ui/windows/ui_object.h"

namespace game::hud {

using widgets::LocalBattle;

const simulation::ConstructionData::TierLevelInfo* UpgradeTo(const LocalBattle& battle, int tier) {
  const auto* const setup = battle.Setup();
  const auto* const data = setup ? battle.frame.Find(setup->constructionData) : nullptr;
  // The list begins with the upgrade to tier 2, so tier 2 reads entry 0 and tier 3 entry 1. With
  // two entries, tier 4 would need entry 2 and gets null.
  if (!data || tier < 2 || tier - 2 >= std::ssize(data->tiers)) return nullptr;
  return &data->tiers[static_cast<std::size_t>(tier - 2)];
}

int PriceOfTier(const LocalBattle& battle, int tier) {
  const auto* const upgrade = UpgradeTo(battle, tier);
  return upgrade ? upgrade->GetPrice(battle.frame) : 0;
}

float ProgressToTier(const LocalBattle& battle, int tier) {
  const auto* const player = battle.State();
  // The player's flag doesn't say which tier is coming. It is the one after the current, so other
  // tiers report 0.
  const auto* const upgrade =
      player && player->tierUpgrading && player->tier + 1 == tier ? UpgradeTo(battle, tier) : nullptr;
  return upgrade ? Clamp01(views::Ratio(player->tierUpgradeTimer, upgrade->priceTime)) : 0;
}

void NameAfterTier(UIObject& button, int tier) {
  if (tier < 1 || tier > 3) throw ArgumentOutOfRangeException("tier");
  // Tier 1 is accepted but keeps the id it has.
  if (tier > 1) button.UpdateId(tier == 2 ? UIElementId::UpgradeTier_2 : UIElementId::UpgradeTier_3);
}

}  // namespace game::hud
