/*
 * Runs the orders of bots. On each update that is not predicted, a bot's timers advance; once it
 * is due, its current order is selected and walked from the top, with a tier upgrade tried ahead
 * of each entry that is ready. What succeeds sets the timers that hold back the next walk. The
 * manager carries all this between ticks, so it has to be set up when the component is added.
 * Separately, a building's death is noted on its owner's bot by capture point.
 */
#include "simulation/bot/building_order_systems.h"

#include "platform/lockstep/frame.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_builder.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/bot/building_order_choice.h"
#include "simulation/bot/building_order_data.h"
#include "simulation/buildings/building_data.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/economy/commands.h"
#include "simulation/economy/resource_system.h"
#include "simulation/economy/tier_system.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/need_checker.h"

namespace game::simulation {
namespace {

constexpr FP kDefaultUpdateRate = 3;

// Whether the bot looks at its order in this tick.
bool IsDue(Frame& frame, EntityBuildingManager& manager) {
  for (auto [entry, seconds] : frame.Resolve(manager.buildingTimers)) seconds -= frame.DeltaTime();
  manager.delay -= frame.DeltaTime();
  manager.updateRateTimer += frame.DeltaTime();
  // The rate timer also rises while the delay runs, so the two waits overlap. With a rate of 0 and
  // a delay of 5, the bot is due after 5 seconds, not 8.
  if (manager.delay > 0 || manager.updateRateTimer < (manager.updateRate > 0 ? manager.updateRate : kDefaultUpdateRate))
    return false;
  manager.updateRateTimer = 0;
  return true;
}

// What was drawn for the variant before the battle, or else its own.
AssetRef<BuildingOrderData> GetDrawnOrder(const Frame& frame,
                                          const BuildingOrderVariantsConfig::BuildingOrderRandomVariant& variant,
                                          std::size_t variantIndex) {
  const auto& drawn = frame.Setup<RuntimeConfig>().chosenBotBuildingOrderIndexes;
  // Without a draw the index is -1, which GetOrderData turns into a huge unsigned number beyond
  // the entries, so it gives the variant's own reference.
  const auto order = variant.GetOrderData(variantIndex < drawn.size() ? drawn[variantIndex] : -1);
  // Covers a drawn entry whose own reference is empty.
  return order ? order : variant.buildingsOrderRef;
}

// Returns the order of the first variant that applies now, or else the default order.
const BuildingOrderData* GetBuildingOrderData(const Frame& frame, EntityBuildingManager& manager, const Bot& bot,
                                              PlayerRef player) {
  const auto* config = bot.isReplacingPlayer ? frame.Find(manager.playerReplacingBuildingOrder) : nullptr;
  if (!config) config = frame.Find(manager.buildingOrderVariants);
  // Without variants buildingOrderData is the fixed order; with them the loop below overwrites it
  // with the chosen one.
  if (!manager.useVariants || !config) return frame.Find(manager.buildingOrderData);

  for (std::size_t i = 0; i < config->buildingOrderVariants.size(); ++i) {
    const auto& variant = config->buildingOrderVariants[i];
    if (!CheckNeed(frame, variant.conditions, NeedMode::All, player)) continue;
    // The order is replaced only when another variant takes over, so a variant that keeps applying
    // costs no new lookup of the draw.
    if (const auto index = static_cast<std::int32_t>(i); manager.currentVariantIndex != index) {
      manager.currentVariantIndex = index;
      manager.buildingOrderData = GetDrawnOrder(frame, variant, i);
    }
    if (const auto* const order = frame.Find(manager.buildingOrderData)) return order;
    // A variant that applies but has no order to find leads to the default, not to later variants.
    break;
  }
  const auto& otherwise = config->defaultBuildingOrder;
  if (const auto* const order = frame.Find(otherwise.buildingsOrderRef)) return order;
  return otherwise.buildingsOrder.buildingsOrder.empty() ? nullptr : &otherwise.buildingsOrder;
}

// Says whether everything else has to wait.
bool UpgradeTierAndInterruptQueueIfNecessary(Frame& frame, PlayerRef player, EntityBuildingManager& manager,
                                             bool cheatTier) {
  const auto* const state = TryGetPlayerState(frame, player);
  // Without a player state, or while an upgrade is running, the walk stops, so nothing is spent
  // meanwhile.
  if (!state || state->tierUpgrading) return true;
  const auto price = TryGetNextTierPrice(frame, player);
  if (!price) return false;
  const bool canPay = HasBattleResource(frame, player, *price, BattleResourceType::Supply);
  // A player who can pay upgrades even if no entry asked for it. One who can't needs both a
  // flagged entry and an order with cheatTier; only then is !canPay true in the command below.
  if (!canPay && !(manager.needIncreaseTier && cheatTier)) return false;
  if (!TierUpgradeCommand::Process(frame, player, !canPay, false)) return false;
  manager.needIncreaseTier = false;
  return true;
}

void WalkOrder(Frame& frame, EntityRef bot, PlayerRef player, EntityBuildingManager& manager,
               const BuildingOrderData& order) {
  const auto timers = frame.Resolve(manager.buildingTimers);
  for (std::int32_t i = 0; i < std::ssize(order.buildingsOrder); ++i) {
    const auto& entry = order.buildingsOrder[static_cast<std::size_t>(i)];
    // Timers are keyed by the entry's index, so they carry over by position when another variant's
    // order takes over.
    const auto* const timer = timers.Find(i);
    if ((timer && *timer > 0) || !CheckNeed(frame, entry.needsOr, NeedMode::Any, player)) continue;
    // Asked again for each ready entry because the one before may have set needIncreaseTier or
    // spent supply.
    if (UpgradeTierAndInterruptQueueIfNecessary(frame, player, manager, order.cheatTier)) return;
    const auto asset = GetEntityByParameters(frame, player, entry, manager);
    if (asset == 0) continue;
    const auto result = TryBuildEntityByAssetRef(frame, bot, order, i, asset);
    if (result.success) {
      if (entry.selfDelay > 0) timers.Set(i, entry.selfDelay);
      // Holds back the next walk, not the rest of this one; a later success here replaces it.
      manager.delay = entry.delay;
    }
    // Checked after failures too, so an entry that could not be built can still keep later ones
    // from being tried.
    if (result.interruptIteration) return;
  }
}

}  // namespace

void EntityBuildingManagementSystemAdd::OnAdded(Frame& frame, EntityRef, EntityBuildingManager& manager) {
  // IsDue and WalkOrder resolve this dictionary without checking that it exists.
  frame.Allocate(manager.buildingTimers);
  manager.useVariants = static_cast<bool>(manager.buildingOrderVariants);
  // No variant has this index, so even variant 0 counts as a change the first time and its order
  // gets loaded.
  manager.currentVariantIndex = -1;
}

void EntityBuildingManagementSystem::Update(Frame& frame) {
  if (frame.IsPredicted() || frame.Globals<Globals>().freezeBotLogic) return;
  for (auto [entity, manager, bot, owner] : frame.Filter<EntityBuildingManager, Bot, PlayerComponent>()) {
    // IsDue advances the timers, so its place after isBot means they stand still while the entity
    // is not run as a bot.
    if (!bot.isBot || !IsDue(frame, manager)) continue;
    const auto* const order = GetBuildingOrderData(frame, manager, bot, owner.value);
    manager.debug_buildingOrder = {order ? order->Id() : 0};
    if (order)
      WalkOrder(frame, entity, owner.value, manager, *order);
    else
      frame.Log(Severity::Error, "Bot missing building order");
  }
}

// Bots don't build at once again where they have just lost a building.
void EntityBuildingManagementSystem::OnDead(Frame& frame, EntityRef entity) {
  // Each lookup depends on those before it, so a bot that is found proves that data, site and
  // owner are there too, and the code below uses them unchecked.
  const auto* const building = frame.Get<Building>(entity);
  const auto* const data = building ? frame.Find(building->assetConf) : nullptr;
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  const auto* const site = data ? frame.Get<ConstructionPoint>(TryGetBuildingSpot(frame, entity)) : nullptr;
  const auto* const bot = site && owner ? frame.Get<Bot>(TryGetBotRef(frame, owner->value)) : nullptr;
  if (!bot) return;
  // What is stored is the time of the loss, not a remaining wait, under the capture point's id.
  // Other building types leave no mark.
  if (data->buildingType == ConstructionType::Infrastructure)
    frame.Resolve(bot->watchtowerDestroyedInPointCooldown)
        .Set(static_cast<std::int32_t>(site->capturePointId), frame.GameTime());
  else if (HasAny(data->buildingType, ConstructionType::Fortification | ConstructionType::HQFortification))
    frame.Resolve(bot->pillboxDestroyedInPointCooldown)
        .Set(static_cast<std::int32_t>(site->capturePointId), frame.GameTime());
}

}  // namespace game::simulation
