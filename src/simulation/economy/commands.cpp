/*
 * Carries out the commands that scenarios and players send about victory points, supply packages
 * and tiers. An upgrade only begins here: Process checks, takes the price and sets the flag, price
 * and timer in the player's state, and the cancel command reads the same fields to pay back. Each
 * Visit names the fields of its command for the Fields visitor.
 */
#include "simulation/economy/commands.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/economy/resource_package_systems.h"
#include "simulation/economy/resource_system.h"
#include "simulation/economy/tier_system.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/statistics.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/tags.h"

namespace game::simulation {

bool FreezeVictoryPointsCommand::CanExecute(const Frame& frame) const {
  return frame.Setup<RuntimeConfig>().IsScripted();
}

void FreezeVictoryPointsCommand::Execute(Frame& frame, PlayerRef) {
  frame.Globals<Globals>().freezeVictoryPoints = freezeVictoryPoints;
}

void FreezeVictoryPointsCommand::Visit(Fields& fields) { fields("freezeVictoryPoints", freezeVictoryPoints); }

void ActivateCustomResourcePackageSpawnPoint::Execute(Frame& frame, PlayerRef) {
  for (const auto [entity, point, transform, tag] :
       frame.Filter<CustomResourcePackageSpawnPoint, Transform3D, TutorialStringTag>()) {
    // Only the first place with this tag is used, as the loop returns after it.
    if (tag.tag != Tag) continue;
    // Of the rotation only the yaw is kept, so a tilted place still gets an upright package. A
    // negative Supply becomes 0.
    const auto package = CreateResourcePackage(
        frame, point.pointRef, {transform.position, FPQuaternion::Yaw(transform.rotation.EulerAngles().y)},
        {.balanceConfig = point.balanceConfig,
         .customConquerParams = {.CaptureSpeed = CaptureSpeed,
                                 .InvadeSpeed = InvadeSpeed,
                                 .RecoverSpeed = RecoverSpeed},
         .useCustomConquerParams = UseCustomConquerParams,
         .rewardSupply = std::max(0, Supply)});
    // The package takes over the tag of its place and can be found by it.
    frame.Set(package, tag);
    return;
  }
}

void ActivateCustomResourcePackageSpawnPoint::Visit(Fields& fields) {
  fields("Supply", Supply);
  fields("Tag", Tag);
  fields("UseCustomConquerParams", UseCustomConquerParams);
  fields("CaptureSpeed", CaptureSpeed);
  fields("RecoverSpeed", RecoverSpeed);
  fields("InvadeSpeed", InvadeSpeed);
}

void TierUpgradeCommand::Execute(Frame& frame, PlayerRef player) { Process(frame, player, false, false); }

bool TierUpgradeCommand::Process(Frame& frame, PlayerRef player, bool cheat, bool instant) {
  auto* const state = TryGetPlayerState(frame, player);
  const auto* const next = TryGetNextTier(frame, player);
  if (!state || state->tierUpgrading || !next) return false;
  const auto price = cheat ? 0 : *TryGetNextTierPrice(frame, player);
  // Paying is the last check, so a refusal leaves the state untouched.
  if (!cheat && !TrySubtractSupply(frame, price, player)) return false;
  if (auto* const statistics = TryGetStatistics(frame, player)) {
    // The tier that is being left decides where the price is booked: leaving tier 1 pays for tier
    // 2.
    if (state->tier == 1) statistics->supplySpend.tier2unlock += price;
    if (state->tier == 2) statistics->supplySpend.tier3unlock += price;
  }
  state->tierUpgrading = true;
  state->tierUpgradePrice = price;
  // An instant upgrade starts with its whole time already passed.
  state->tierUpgradeTimer = instant ? next->priceTime : 0;
  return true;
}

void TierUpgradeCancelCommand::Execute(Frame& frame, PlayerRef player) {
  auto* const state = TryGetPlayerState(frame, player);
  const auto price = TryGetNextTierPrice(frame, player);
  // Clearing tierUpgrading below makes a second cancel end here, so the price is paid back once.
  // Someone who paid 50 gets 50 back if the price is now 60, but 40 if it has fallen to 40; an
  // upgrade begun with `cheat` returns 0.
  if (!state || !state->tierUpgrading || !price) return;
  // What has become dearer since then isn't worth more.
  TryAddResource(frame, player, BattleResourceType::Supply, Min(*price, state->tierUpgradePrice), false);
  state->tierUpgrading = false;
  state->tierUpgradeTimer = 0;
}

}  // namespace game::simulation
