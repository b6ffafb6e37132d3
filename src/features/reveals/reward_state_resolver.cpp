/*
 * Turns a batch of gained rewards into the instruction for the state that shows them, and hands it
 * to the state switcher. Show filters out batches with nothing to reveal, then CreateReveal looks
 * at one deciding item and picks the lootbox, skin, map, mode, scene or popup state. A new general
 * adds a second instruction beside that one. The items are merged and sorted once here, so the
 * states get them ready for display.
 */
#include "features/reveals/reward_state_resolver.h"

#include <algorithm>
#include <tuple>

#include "features/reveals/map_states.h"
#include "features/reveals/reward_states.h"
#include "framework/utils/stable_sort.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "meta/server/profile_observer.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/maps/map.proto.h"
#include "protomodel/player/inventory/items.proto.h"
#include "ui/items/item_facts.h"
#include "ui/routes/legacy_state_switcher.h"

namespace game::reveals {
namespace {

// The pointer belongs to an item in the list, so it is valid only while that item lives.
template <class Kind>
const Kind* FirstOfKind(const Items& items) {
  for (const auto& item : items)
    if (item && item->As<Kind>()) return item->As<Kind>();
  return nullptr;
}

// The item whose kind decides the reveal; it may be null.
std::shared_ptr<Item> GetFirstItem(const GainedRewards& rewards, const Config& config) {
  // With no reward string, one added item decides the reveal by its kind. Two or more give null,
  // so they end up in the plain popup or scene.
  if (rewards.reward.empty()) return rewards.addedItems.size() == 1 ? rewards.addedItems.front() : nullptr;
  const auto named = ItemParser::Parse(rewards.reward, config);
  return named.empty() ? nullptr : named.front();
}

}  // namespace

Items CompositeAddedItems(const Items& items, const Config& config) {
  Items merged;
  for (const auto& item : items) {
    if (!item) continue;
    // An item keeps the place of its first appearance: A×2, B×1, A×3 becomes A×5, B×1.
    const auto earlier = std::ranges::find(merged, item->Id, &Item::Id);
    if (earlier == merged.end())
      merged.push_back(item);
    else  // The sum is a new item, because events and callers hold the given ones.
      *earlier = ItemParser::CreateItem(item->Id, (*earlier)->Amount + item->Amount, config);
  }
  // Tuples compare from left to right and false sorts before true. Other items thus come before
  // shards, a higher rarity gives a smaller number and so comes earlier, and items of another
  // nation follow their equals. Ties keep the order of gaining.
  StableSortBy(merged, [&](const std::shared_ptr<Item>& item) {
    const bool isShard = item->As<CardShardItem>() != nullptr;
    return std::tuple(isShard, isShard ? -static_cast<int>(config.cards.At(item->Id)->rarity) : 0,
                      IsOfOtherNation(*item));
  });
  return merged;
}

InstructionPtr RewardStateResolver::Show(const GainedRewards& rewards) {
  // The backend may refuse a reward, or give one that this client doesn't know.
  if (rewards.addedItems.empty()) return StateMachineInstruction::None;
  // This drops the whole batch, whatever else is in it, and leaves new generals remembered.
  if (FirstOfKind<BattlePassPremiumItem>(rewards.addedItems)) return StateMachineInstruction::None;
  const auto general = TryCreateGeneralState(rewards.addedItems);
  // Must follow TryCreateGeneralState, which asks whether the general is still new.
  ProfileObserver::ForgetNewGenerals();
  const auto reveal = CreateReveal(rewards);
  return general ? StateMachineInstruction::GoToMany({reveal, general}) : reveal;
}

InstructionPtr RewardStateResolver::TryCreateGeneralState(const Items& addedItems) const {
  const auto* const general = FirstOfKind<GeneralItem>(addedItems);
  if (!general || !ProfileObserver::IsNewGeneral(general->Id)) return nullptr;
  WasClosedForTakeReward = true;
  return GoTo<INewGeneralState>(_objectResolver, {general->Id, NewGeneralViewStage::NewGeneral});
}

InstructionPtr RewardStateResolver::CreateReveal(const GainedRewards& rewards) const {
  const auto config = MetaServer::Config();
  RewardScreenData data{.items = CompositeAddedItems(rewards.addedItems, *config),
                        .obtainSource = rewards.obtainSource,
                        .showMode = rewards.showMode.value_or(ShowMode::Popup),
                        .sourceWidget = rewards.sourceWidget,
                        .sourceOfRewardToShow = rewards.sourceOfReward,
                        .animated = rewards.animated};
  if (const auto item = GetFirstItem(rewards, *config)) {
    if (item->As<LootboxItem>()) {
      // A lootbox is opened in its scene even if the caller asked for a popup. Only this branch
      // passes on the special ids, so no other reveal marks special rewards.
      data.showMode = ShowMode::Scene;
      data.lootBoxId = item->Id;
      data.lootBoxLevel = config->lootboxes.At(item->Id)->level;
      data.specialRewardIds = rewards.specialRewardIds;
      return GoTo<LootboxRewardState>(_objectResolver, {data})->IgnoreInHistory();
    }
    if (item->As<UnitSkinItem>()) {
      WasClosedForTakeReward = true;
      return GoTo<INewUnitSkinState>(_objectResolver, {.SkinId = item->Id})->IgnoreInHistory();
    }
    if (item->As<MapItem>()) return CreateMapOrModeState(*item->As<MapItem>());
  }
  if (data.showMode == ShowMode::Popup) return GoTo<PopupRewardState>(_objectResolver, {data})->IgnoreInHistory();
  return GoTo<LootboxRewardState>(_objectResolver, {data})->IgnoreInHistory();
}

InstructionPtr RewardStateResolver::CreateMapOrModeState(const MapItem& map) const {
  const auto config = MetaServer::Config();
  const auto& mapConfig = *config->maps.At(map.Id);
  using BattleMode = decltype(mapConfig.battleMode);
  // The first map of the 2x2 mode introduces the mode instead of the map.
  if (mapConfig.battleMode == BattleMode::PvpMode2X2 &&
      MetaServer::Profile()->IsFirstBattleModeMap(mapConfig.id, *config))
    return GoTo<INewGameModeState>(_objectResolver, {mapConfig.sceneName})->IgnoreInHistory();
  return GoTo<INewMapState>(_objectResolver, {mapConfig.sceneName});
}

void RewardsDisplayer::Show(const GainedRewards& rewards, bool runAsChildState) {
  const auto reveal = _rewardStateResolver->Show(rewards);
  // None means there is nothing to show, so the current screen stays untouched.
  if (reveal == StateMachineInstruction::None) return;
  if (runAsChildState)
    _stateSwitcher->GoToRevealRunAsChild(reveal);
  else
    _stateSwitcher->GoToReveal(reveal);
}

}  // namespace game::reveals
