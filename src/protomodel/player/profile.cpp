/*
 * Answers questions about the own player by combining the stored profile records with the config,
 * the synchronized clock and, for contest modes, a globally registered provider. Nation, deck and
 * card questions are handed on to the inventory, while leagues are looked up in the config by the
 * total rating. Reads go through OrEmpty and writes through Set, so neither needs the record to be
 * present beforehand. Some getters are not const because looking up a nation can insert it into a
 * map.
 */
#include "protomodel/player/profile.h"

#include <algorithm>
#include <climits>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "platform/core/errors.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/events/contest_match_model.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/maps/map.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/shop/offer.h"
#include "protomodel/shop/offers.proto.h"
#include "protomodel/shop/shop.proto.h"
#include "protomodel/subscription/subscription.proto.h"

namespace protomodel::player {
namespace {

const game::LoggerOf<Profile> s_log;

const customization::AppearanceCollection& Avatars(const Profile& profile) {
  return profile.customization.OrEmpty().avatars.OrEmpty();
}

const customization::AppearanceCollection& Frames(const Profile& profile) {
  return profile.customization.OrEmpty().frames.OrEmpty();
}

bool HasNew(const customization::AppearanceCollection& appearances) {
  return std::ranges::any_of(appearances.items, [](const auto& item) { return item.second->isNew; });
}

// A linear search in which the first part with the id wins; null means that none has it. The parts
// are dereferenced unchecked, so the list must not hold null entries.
template <class T>
std::shared_ptr<T> FindById(const std::vector<Part<T>>& parts, std::string_view id) {
  const auto found = std::ranges::find_if(parts, [&](const auto& part) { return part->id == id; });
  return found == parts.end() ? nullptr : found->Hold();
}

}  // namespace

const String& Profile::Id() const { return info.OrEmpty().id; }
const String& Profile::Name() const { return info.OrEmpty().name; }
const String& Profile::Icon() const { return Avatars(*this).selected; }
const String& Profile::Frame() const { return Frames(*this).selected; }
const String& Profile::Tag() const { return info.OrEmpty().playerTag; }
const String& Profile::SimVersion() const { return info.OrEmpty().simVersion; }
std::int64_t Profile::Modified() const { return info.OrEmpty().modified; }
std::int64_t Profile::GetPreviousSession() const { return info.OrEmpty().previousSession; }
bool Profile::HasNewIcon() const { return HasNew(Avatars(*this)); }
bool Profile::HasNewFrame() const { return HasNew(Frames(*this)); }
void Profile::SetName(std::string name) { info.Set().name = name; }
void Profile::SetAvatar(std::string id) { customization.Set().avatars.Set().selected = id; }
void Profile::SetFrame(std::string id) { customization.Set().frames.Set().selected = id; }

int Profile::CurrentRating() { return RatingByNation(SelectedNation()); }
// Touches only the entry of the selected nation. ratingTotalMax stays as it is, so a new rating
// set here does not by itself open or show a battle mode.
void Profile::SetCurrentRating(int value) { rating[SelectedNation()] = value; }
int Profile::RatingByNation(cards::Nation nation) { return rating[nation]; }

int Profile::RatingTotalCurrent() const {
  // Summed in 64 bits and clamped at the end, because two ratings can already exceed an int:
  // 2147483647 + 1 gives INT_MAX instead of overflowing.
  std::int64_t total = 0;
  for (const auto& [nation, value] : rating) total += value;
  return static_cast<int>(std::clamp<std::int64_t>(total, INT_MIN, INT_MAX));
}

// Both records are checked before the map is indexed; if either is absent, an error is logged and
// the answer is 0. A nation without battles also gives 0, but without an error.
int Profile::BattlesByNation(cards::Nation nation) {
  if (!gameInfo) {
    s_log.Error("[ProfileExt::BattlesByNation] GameInfo is null");
    return 0;
  }
  if (!gameInfo->battleStatistics) {
    s_log.Error("[ProfileExt::BattlesByNation] BattleStatistics is null");
    return 0;
  }
  return gameInfo->battleStatistics->battleEndedByNation[nation];
}

// Negative counts are taken as 0, and the sum is 64-bit so that two INT_MAX counts fit. No battles
// at all gives 0 and avoids dividing by zero. The float result is cut, not rounded: 53 won and 47
// lost gives 52, since 0.53 in single precision lies just below its decimal value. Changing to
// double or reordering the product can change the percentage shown.
int Profile::WinRatePercentage() const {
  const auto& battles = gameInfo.OrEmpty();
  const std::int64_t won = std::max(battles.battlesWon, 0);
  const auto all = won + std::max(battles.battlesLost, 0);
  return all == 0 ? 0 : static_cast<int>(static_cast<float>(won) / static_cast<float>(all) * 100);
}

// The index follows the total over the nations, not the selected nation's rating. With leagues at
// 100, 1000 and 2000 points, a total of 1999 gives 1, and 50 gives -1, for which League returns
// null.
int Profile::LeagueIdx(const config::Config& config) const { return config.GetLeagueIndex(RatingTotalCurrent()); }

std::shared_ptr<const leagues::League> Profile::League(const config::Config& config) const {
  return config.GetLeague(RatingTotalCurrent());
}

cards::Nation Profile::SelectedNation() const { return inventory.OrEmpty().SelectedNation(); }
void Profile::SetSelectedNation(cards::Nation nation) { inventory.Set().SetSelectedNation(nation); }

cards::Faction Profile::ResolveFactionByNation(cards::Nation nation) {
  switch (nation) {
    case cards::Nation::Germany: return cards::Faction::Axis;
    case cards::Nation::USSR:
    case cards::Nation::USA:
    case cards::Nation::UK: return cards::Faction::Allies;
    // Nations without a faction, such as Japan, end here. SelectedFaction passes the selected
    // nation through this switch, so it can throw as well.
    default: throw game::ArgumentOutOfRangeException("nation");
  }
}

int Profile::SelectedNationLevel() const { return inventory.OrEmpty().SelectedNationLevel(); }
int Profile::LevelByNation(cards::Nation nation) const { return inventory.OrEmpty().LevelByNation(nation); }

std::int64_t Profile::ExperienceByNation(cards::Nation nation) const {
  return inventory.OrEmpty().ExperienceByNation(nation);
}

std::shared_ptr<cards::Deck> Profile::GetCurrentDeck() const { return inventory.OrEmpty().GetCurrentDeck().second; }
// Although the method is const, the reference leads to the stored cards, and writing through it
// edits the deck. It must not be kept beyond the life of the profile, which the backend replaces
// as a whole.
std::vector<String>& Profile::GetCurrentDeckCards() const { return inventory.OrEmpty().GetCurrentDeckCards(); }

std::shared_ptr<cards::General> Profile::GetCurrentGeneral() const { return inventory.OrEmpty().GetCurrentGeneral(); }

bool Profile::IsCardInInventory(std::string_view cardId) const { return inventory.OrEmpty().IsCardInInventory(cardId); }

bool Profile::IsGeneralInInventory(std::string_view generalId) const {
  return inventory.OrEmpty().IsGeneralInInventory(generalId);
}

std::int64_t Profile::GetCurrencyAmount(common::CurrencyId currencyId) const { return currencies.Get(currencyId); }

bool Profile::IsEnoughCurrency(common::CurrencyId currencyId, std::int64_t value) const {
  return GetCurrencyAmount(currencyId) >= value;
}

std::shared_ptr<shop::Item> Profile::GetDailyOfferItem(std::string_view itemId) const {
  return FindById(dailyOffers.OrEmpty().items, itemId);
}

std::shared_ptr<shop::Offer> Profile::GetOffer(std::string_view offerId) const {
  return FindById(offersCollection.OrEmpty().activeOffers, offerId);
}

// The end is exclusive: with an endTime of 100 the subscription is active at 99 and over at 100.
// Privacy is tested first, so a hidden subscription reads as inactive to callers that respect it.
bool Profile::GetSubscriptionStatus(std::int64_t now, bool respectPrivacy) const {
  if (respectPrivacy && clientInfo.OrEmpty().privateSubscriptionStatus) return false;
  return subscription && now < subscription->endTime;
}

std::int64_t Profile::GetTimeLeftMilli(std::string_view id) const {
  // An unknown timer has an end of 0, so the difference is negative and the lower bound turns it
  // into no time left.
  return std::max<std::int64_t>(GetTimeEndedMilli(id) - SynchronizedNow(), 0);
}

// The end is the start plus the duration: started at 1000 with a value of 60000 gives 61000.
std::int64_t Profile::GetTimeEndedMilli(std::string_view id) const {
  if (id.empty()) return 0;
  const auto& timer = timers.Get(id).OrEmpty();
  return EndOf(timer.started, timer.value);
}

game::TimeSpan Profile::GetAdCooldown(std::string_view eventId) const {
  const auto& timer = timers.Get(eventId);
  // An unknown event must leave here, as the timer is dereferenced below. The zero span means that
  // there is nothing to wait for.
  if (!timer) return {};
  return std::chrono::milliseconds(EndOf(timer->started, timer->value) - SynchronizedNow());
}

bool Profile::IsTutorialCompleted(int tutorialId) const {
  const auto& completed = clientInfo.OrEmpty().completedTutorials;
  return std::ranges::find(completed, tutorialId) != completed.end();
}

int Profile::CalculateEventsAttentionPointsByType(const config::Config& config,
                                                  const std::function<bool(events::InGameEventType)>& matchExpr) const {
  int points = 0;
  for (const auto& event : eventsCollection.OrEmpty().activeEvents) {
    const auto& eventConfig = config.events.Get(event->id);
    // Events that the config does not know add nothing. The predicate is tested before it is
    // called, since calling an empty std::function throws.
    if (eventConfig && (!matchExpr || matchExpr(eventConfig->type)))
      points += event->CalculateAttentionPointsCount(config, *this);
  }
  return points;
}

bool Profile::IsBattleModeVisible(requests::BattleMode battleMode, const config::Config& config) const {
  // Measured against ratingTotalMax, so a drop in the current ratings does not hide a mode. A mode
  // without unlock conditions is visible at a rating of 0.
  return ratingTotalMax >= config.battleModeUnlockConditions.Get(battleMode).OrEmpty().visibleOnRating;
}

// A mode is open if its own rule allows it or if the player has a map of that mode. Otherwise the
// rating rewards are searched for such a map, and the first hit in list order, not the one with
// the fewest points, tells where the mode opens. Without a hit the rating from the unlock
// conditions is returned.
BattleModeAvailability Profile::IsBattleModeAvailable(requests::BattleMode battleMode,
                                                      const config::Config& config) const {
  const int openingRating = config.battleModeUnlockConditions.Get(battleMode).OrEmpty().availableAtRating;
  const auto isOfMode = [&](std::string_view mapId) {
    const auto& map = config.maps.Get(mapId);
    // Ids that are not maps in the config fail here, so they can be passed in without a check.
    return map && map->battleMode == battleMode;
  };
  if (IsGameModeAvailable(battleMode, config, openingRating) || std::ranges::any_of(inventory.OrEmpty().maps, isOfMode))
    return {true, openingRating, {}};

  for (const auto& reward : config.ratingRewards)
    if (isOfMode(reward->reward)) return {false, reward->points, reward->id};
  return {false, openingRating, {}};
}

bool Profile::IsGameModeAvailable(requests::BattleMode battleMode, const config::Config& config,
                                  int battleModeRating) const {
  // The provider must be registered in the global services and must return a model for both
  // contest modes, because each result is used at once.
  const auto hasContest = [](events::ContestMode mode) {
    return game::GlobalServices::Get<events::IContestMatchModelProvider>()
        ->GetContestMatchModel(mode)
        ->IsModeAvailable();
  };
  switch (battleMode) {
    case requests::BattleMode::AiMode1X1: return ratingTotalMax >= battleModeRating;
    case requests::BattleMode::CommunityTournaments:
      return config.IsFeatureEnabled("feature_communityTournaments_enabled");
    case requests::BattleMode::RankedMatches: return hasContest(events::ContestMode::Ranked);
    case requests::BattleMode::WhatIf: return hasContest(events::ContestMode::WhatIf);
    // The remaining modes have no rule of their own; IsBattleModeAvailable opens them through the
    // player's maps.
    default: return false;
  }
}

bool Profile::IsFirstBattleModeMap(std::string_view mapName, const config::Config& config) const {
  const auto& map = config.maps.Get(mapName);
  return map && std::ranges::none_of(inventory.OrEmpty().maps, [&](std::string_view id) {
           const auto& other = config.maps.Get(id);
           // The map itself is skipped, so the answer is the same before and after it joins the
           // inventory. Owned ids that are missing from the config are ignored.
           return id != mapName && other && other->battleMode == map->battleMode;
         });
}

}  // namespace protomodel::player
