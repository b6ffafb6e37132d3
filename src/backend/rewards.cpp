/*
 * Adds rewards to a profile, takes prices from it and credits watched ads. Grant ties the first
 * part together: a Gains notes what the player owns, the rules add the items, the quests hear of
 * the lootboxes, and Report then credits what is left and drops what was no gain. Gains keeps a
 * reference to the profile that the rules change, so the order of these steps decides what the
 * response lists.
 */
#include "backend/rewards.h"

#include <algorithm>
#include <utility>

#include "backend/store_purchases.h"
#include "meta/items/item_parser.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/item_effects.h"
#include "meta/rules/lists.h"
#include "meta/rules/server_need_sender.h"
#include "protomodel/config/config.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using protomodel::common::CurrencyId;
using protomodel::quest::NeedType;

// True only for an active event that wasn't premium yet, so a second pass for it isn't reported.
bool AddEventPass(const EventPassItem& pass, Profile& profile) {
  auto* const event = FindById(pass.EventId(), profile.eventsCollection.Set().activeEvents);
  return event && !std::exchange(event->isPremium, true);
}

// They go to the first running sprint that is a season and has room for them.
bool AddSeasonPoints(std::int64_t points, Profile& profile, const Config& config) {
  for (auto& event : profile.eventsCollection.Set().activeEvents) {
    const auto& sprint = config.sprintEvents.Get(event->id).OrEmpty();
    if (!sprint.isSeason || event->progress >= sprint.maxProgress || points <= 0) continue;
    // With 95 of 100 reached, 10 points add 5, and the other 5 are lost rather than passed on to a
    // later sprint. The minimum is at most the room left, so it fits an int.
    event->progress += static_cast<int>(std::min<std::int64_t>(points, sprint.maxProgress - event->progress));
    return true;
  }
  return false;
}

}  // namespace

Gains::Gains(Profile& profile, const Config& config) : _profile(profile), _config(config) {
  for (const auto& id : profile.inventory.OrEmpty().maps) _owned.insert(id);
  const auto& looks = profile.customization.OrEmpty();
  for (const auto& [id, avatar] : looks.avatars.OrEmpty().items) _owned.insert(id);
  for (const auto& [id, frame] : looks.frames.OrEmpty().items) _owned.insert(id);
}

// Call it once for each grant: Settle credits season points, and a second call would add them
// again.
ItemTokens Gains::Report(const Items& granted) {
  ItemTokens tokens;
  for (const auto& item : granted)
    if (Settle(*item)) tokens.emplace_back(item->ToString());
  return tokens;
}

bool Gains::Settle(const Item& item) {
  if (const auto* const pass = item.As<EventPassItem>()) return AddEventPass(*pass, _profile);
  if (item.As<SeasonPointItem>()) return AddSeasonPoints(item.Amount, _profile, _config);
  if (item.As<PassPointsItem>())
    return item.Amount > 0 && BattlePassOps::IsActive(_config, _profile.battlePass.OrEmpty().id);
  // The insert also remembers the id, so a map that comes twice in one reward is reported once.
  if (item.As<MapItem>() || item.As<ProfileAvatarItem>() || item.As<ProfileFrameItem>())
    return _owned.insert(item.Id).second;
  return true;
}

ItemTokens Grant(std::string_view reward, const Config& config, Profile& profile) {
  Gains gains(profile, config);
  const auto granted = GrantItems(reward, profile, config);
  CountLootboxes(reward, config, profile);
  return gains.Report(granted);
}

void CountLootboxes(std::string_view reward, const Config& config, Profile& profile) {
  for (const auto& item : ItemParser::Parse(reward, config))
    if (item->As<LootboxItem>())
      ServerNeedSender::SendNeedEvent(NeedType::LootboxOpened, item->Amount, profile, config);
}

bool Pay(CurrencyId currency, std::int64_t price, const Config& config, Profile& profile) {
  // A negative price is refused, as subtracting it would add to the balance.
  if (price < 0 || !profile.IsEnoughCurrency(currency, price)) return false;
  profile.currencies[currency] -= price;
  if (currency == CurrencyId::Coins)
    ServerNeedSender::SendNeedEvent(NeedType::SoftMoneySpent, static_cast<std::int32_t>(price), profile, config);
  return true;
}

void CreditAd(std::string_view itemId, const Config& config, Profile& profile) {
  if (config.quests.Find(itemId)) return ServerNeedSender::SendNeedEvent(NeedType::AdsWatched, {}, profile, config);
  if (const auto end = itemId.find('|'); end != std::string_view::npos)
    return CreditOfferAd(itemId.substr(0, end), itemId.substr(end + 1), config, profile);
  const auto& sprint = config.sprintEvents.Get(itemId).OrEmpty();
  auto* const event = FindById(itemId, profile.eventsCollection.Set().activeEvents);
  // With 95 of 100 and 10 for an ad, progress becomes 100. The outer maximum keeps progress that
  // is already above the limit, say 120, from falling to 100.
  if (event && !sprint.adId.empty())
    event->progress = std::max(event->progress, std::min(event->progress + sprint.pointsForAd, sprint.maxProgress));
}

}  // namespace game
