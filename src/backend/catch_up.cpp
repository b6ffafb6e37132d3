#include "backend/catch_up.h"

#include <algorithm>

#include "backend/draws.h"
#include "backend/leaderboards.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/daily_offer_ops.h"
#include "meta/rules/daily_quest_ops.h"
#include "meta/rules/in_game_events_ops.h"
#include "meta/rules/lists.h"
#include "meta/rules/local_profile_manager.h"
#include "meta/rules/marathon.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/dailyrewards/dailyRewards.proto.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/marathon.proto.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "protomodel/player/inventory/horn_of_plenty.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/shop/offer.h"
#include "protomodel/shop/offers.proto.h"
#include "protomodel/shop/shop.proto.h"
#include "protomodel/skill/skill.proto.h"

namespace game {
namespace {

using protomodel::growthfund::GrowthFundType;

// An event that has run never starts again, unless it is made to come back.
bool ComesBack(std::string_view eventId, const Config& config) {
  return config.events.Get(eventId).OrEmpty().conditions.OrEmpty().lifeTime.OrEmpty().periodDays >= 1 ||
         config.eventsCollection.OrEmpty().draws.Get(eventId).OrEmpty().repeatable;
}

// One that the configuration has no longer ends at once. It may be in a later one again, and then begins anew.
void EndEvents(const Config& config, Profile& profile) {
  auto& events = profile.eventsCollection.Set();
  std::vector<protomodel::String> running;
  for (auto& event : events.activeEvents) {
    running.push_back(event->id);
    if (!config.events.Find(event->id)) InGameEventsOps::ProcessExpired(*event, profile, config);
  }
  InGameEventsOps::UpdateExpired(profile, config);
  for (const auto& id : running)
    if (!FindById(id, events.activeEvents) && config.events.Find(id) && !ComesBack(id, config))
      AddOnce(id, events.expiredEvents);
}

int ProgressOf(const protomodel::growthfund::GrowthFundConfig& fund, const Profile& profile) {
  if (fund.type == GrowthFundType::Nation) return profile.LevelByNation(fund.nationLevelCondition.OrEmpty().nation);
  int levels = 0;
  for (const auto& [id, card] : profile.inventory.OrEmpty().cards) {
    if (fund.type == GrowthFundType::Mastery) levels += card->masteryLevel;
    if (fund.type == GrowthFundType::Skill)
      for (const auto& [slot, skill] : card->skillBySlot) levels += skill->level;
  }
  return levels;
}

// Each day begins with so many tickets for ranked matches, and so many for which an ad can stand in.
void RenewFreeTickets(const Config& config, Profile& profile) {
  auto& game = profile.gameInfo.Set();
  const auto now = protomodel::SynchronizedNow();
  if (game.freeTicketsRefreshTime / protomodel::kDay == now / protomodel::kDay) return;
  game.freeTicketsRefreshTime = now;
  game.usedFreeTickets = 0;
  auto& tickets = profile.currencies[protomodel::common::CurrencyId::StandardTickets];
  tickets = std::max<std::int64_t>(tickets, config.common.OrEmpty().standardTicketsReplenishCount);
}

// A season may get more levels while it runs, or come to ask for more. Nobody loses the level that he has reached.
void FollowPassLevels(const Config& config, Profile& profile) {
  if (!profile.battlePass) return;
  auto& pass = *profile.battlePass;
  const auto& blocks = config.battlePasses.Get(pass.id).OrEmpty().blocks;
  for (const auto& [level, block] : blocks) pass.blocks[level].Set();
  pass.points = std::max(pass.points, blocks.Get(pass.level).OrEmpty().points);
}

// Begins those of the former profile's events anew that have ended and come back. Clients only do so when they log in.
void RenewEvents(const Profile& former, const Config& config, Profile& profile) {
  const auto now = protomodel::SynchronizedNow();
  bool isAnyRenewed = false;
  for (const auto& event : former.eventsCollection.OrEmpty().activeEvents) {
    const auto& eventConfig = config.events.Get(event->id);
    if (!eventConfig || !InGameEventsOps::IsSuitable(TriggerType::OnLogin, {}, now, *eventConfig, profile, config))
      continue;
    InGameEventsOps::ActivateEventById(event->id, profile, config);
    isAnyRenewed = true;
  }
  if (isAnyRenewed) FeatureItems(config, profile);
}

bool IsFuture(std::int64_t time) { return time > protomodel::SynchronizedNow() + protomodel::kDay; }

// Whoever has once played with a clock that was ahead would wait until that day for all that is renewed. But the clock
// may as well be behind now, and what ends then is over once it is right again.
void EndFuture(Profile& profile) {
  const auto end = [now = protomodel::SynchronizedNow()](auto& time) {
    if (IsFuture(time)) time = now;
  };
  if (profile.dailyQuestsSession) end(profile.dailyQuestsSession->startTime);
  if (profile.dailyOffers) end(profile.dailyOffers->refreshed);
  if (profile.dailyLootboxes) end(profile.dailyLootboxes->refreshed);
  if (profile.dailyRewardsKeeper) end(profile.dailyRewardsKeeper->generationTimestamp);
  if (profile.marathon) end(profile.marathon->generated);
  if (profile.inventory && profile.inventory->hornOfPlenty) {
    end(profile.inventory->hornOfPlenty->refreshed);
    end(profile.inventory->hornOfPlenty->refreshedSubscriptionBonus);
  }
  for (auto& event : profile.eventsCollection.Set().activeEvents) {
    end(event->startTime);
    end(event->refreshedTime);
  }
  for (auto& offer : profile.offersCollection.Set().activeOffers) end(offer->startTime);
  for (auto& [id, timer] : profile.timers) end(timer->started);
}

// Pays what was reached in a season that the configuration has no longer. Returns the pass as it is then.
protomodel::battlepass::BattlePass PayOut(const protomodel::battlepass::BattlePass& pass, const Config& config,
                                          Player& player) {
  if (player.lastSeason.id != pass.id) return pass;  // Earlier versions made no note of it.
  const auto running = player.profile.battlePass;
  player.profile.battlePass = pass;
  BattlePassOps::TakeAllAvailableBattlePassRewards(player.profile, player.lastSeason, config);
  auto paid = *player.profile.battlePass;
  player.profile.battlePass = running;
  return paid;
}

// Whether this is the player's season, which a release may have given another end while it runs.
bool IsStillHis(const protomodel::battlepass::BattlePassConfig& season, const Player& player) {
  const auto& known = player.lastSeason;
  return season.id == known.id && season.id == player.season.id && season.startTime < known.endTime &&
         known.startTime < season.endTime;
}

// Whether the season that has ended is the one that runs now. A release may have moved its end since.
bool HasComeBack(const SeasonOfPass& ended, const SeasonOfPass& season, const Config& config) {
  if (ended.end == season.end) return true;
  const auto& now = config.battlePasses.Get(ended.id).OrEmpty();
  return now.endTime == season.end && now.startTime < ended.end &&
         ended.end - now.endTime < now.endTime - now.startTime;
}

// Notes that the player's season is another one. A clock that was ahead has ended the former one too early: once it is
// right again, he has the pass back that he had bought, and what was paid out with its end stays taken. A season that
// is configured no longer goes on when it comes back, or at once if it has only got another id. Until then, or until
// another one pays what was reached in it, the pass waits.
void ChangeSeason(const SeasonOfPass& season, const Config& config, const Profile& former, Player& player) {
  if (season == player.season) return;
  auto ended = player.endedPass;
  const auto& pass = former.battlePass.OrEmpty();
  const bool isGone = !pass.id.empty() && !config.battlePasses.Find(pass.id);
  if (isGone && season.id.empty()) {
    player.profile.battlePass = pass;
    return;
  }
  const bool isAnotherSeason = season.end != player.season.end;  // A restarted pass has another id in the same one.
  if (pass.purchased || isGone) player.endedPass = {player.season, pass};
  if (isGone && isAnotherSeason) player.endedPass.pass = PayOut(pass, config, player);
  if (pass.purchased && !isGone)
    for (auto& [level, block] : player.endedPass.pass.blocks)
      if (level <= pass.level) block->rewardClaimed = block->rewardPremiumClaimed = true;
  player.season = season;
  if (isGone && !isAnotherSeason) {
    player.profile.battlePass = pass;
    player.profile.battlePass->id = season.id;
  }
  if (!isAnotherSeason || !HasComeBack(ended.season, season, config)) return;
  player.season = {ended.season.id, season.end};
  player.profile.battlePass = std::move(ended.pass);
}

// A clock that is behind makes running events begin anew. Once their first beginning has come, they end as they would
// have, with all that was reached in them.
void RestoreEventStarts(Player& player) {
  for (auto& event : player.profile.eventsCollection.Set().activeEvents)
    if (const auto start = player.eventStarts.find(event->id);
        start != player.eventStarts.end() && !IsFuture(start->second))
      event->startTime = std::max<std::int64_t>(event->startTime, start->second);
}

void NoteEventStarts(const Profile& former, Player& player) {
  const auto& running = player.profile.eventsCollection.OrEmpty().activeEvents;
  std::erase_if(player.eventStarts, [&](const auto& start) { return !FindById(start.first, running); });
  for (const auto& event : former.eventsCollection.OrEmpty().activeEvents) {
    const auto* const now = FindById(event->id, running);
    if (now && now->startTime < event->startTime && (event->progress != 0 || event->isPremium))
      player.eventStarts.try_emplace(event->id, event->startTime);
  }
}

// A clock that was ahead has ended an event too early. Once it is right again, the event that has begun since has the
// pass that was bought.
void KeepEventPasses(const Profile& former, Player& player) {
  for (const auto& event : former.eventsCollection.OrEmpty().activeEvents)
    if (event->isPremium) player.eventPasses[event->id] = protomodel::EndOf(event->startTime, event->lifetime);
  for (auto& event : player.profile.eventsCollection.Set().activeEvents)
    if (const auto pass = player.eventPasses.find(event->id); pass != player.eventPasses.end())
      event->isPremium |= protomodel::SynchronizedNow() < pass->second;
}

// A player whose nation has been switched off goes on with another one.
void ChooseNation(const Config& config, Profile& profile) {
  const auto& nations = config.common.OrEmpty().nationsEnabled;
  if (IsListed(profile.SelectedNation(), nations)) return;
  for (const auto nation : nations)
    if (profile.inventory.OrEmpty().deckSet.OrEmpty().byNation.Find(nation)) return profile.SetSelectedNation(nation);
}

// Who was there before a nation was added begins in it as newcomers do.
void BeginInNewNations(const Config& config, Profile& profile) {
  const auto nationOf = [&](std::string_view general) { return config.generalCards.Get(general).OrEmpty().nation; };
  auto& inventory = profile.inventory.Set();
  for (const auto nation : config.common.OrEmpty().nationsEnabled) {
    const auto isOfNation = [&](const auto& id) { return nationOf(id) == nation; };
    if (std::ranges::none_of(config.common->defaultGenerals, isOfNation) ||
        std::ranges::any_of(inventory.generals, isOfNation, [](const auto& one) { return one.first; }))
      continue;
    const auto newcomer = LocalProfileManager::CreateProfile(config);
    for (const auto& [id, general] : newcomer.inventory->generals)
      if (isOfNation(id)) inventory.generals[id] = general;
    for (const auto& [id, card] : newcomer.inventory->cards)
      if (config.cards.Get(id).OrEmpty().nation == nation && !inventory.cards.Find(id)) inventory.cards[id] = card;
    for (const auto& [index, deck] : newcomer.inventory->deckSet->byNation.At(nation)->byIndex)
      if (auto& own = inventory.deckSet.Set().byNation[nation].Set().byIndex[index]; own.OrEmpty().cardIds.empty())
        own = deck;
  }
}

void ForgetOldPurchases(Profile& profile) {
  const auto oldest = (protomodel::SynchronizedNow() - 30 * protomodel::kDay) / 1000;
  std::erase_if(profile.gameInfo.Set().purchasesLast30Days,
                [&](const auto& purchase) { return purchase->timestamp.OrEmpty().seconds < oldest; });
}

// Read mail goes out with every answer. The last of it stays, because the client may have ended before it was shown,
// and so does what was bought: it keeps the receipt from being used again.
void ForgetOldMail(Profile& profile) {
  constexpr std::ptrdiff_t kKept = 20;
  std::vector<std::string> read;  // in this order
  for (const auto& [id, parcel] : profile.mailbox.OrEmpty().old)
    if (!parcel->applied) read.push_back(id);
  for (std::ptrdiff_t i = 0; i < std::ssize(read) - kKept; ++i) profile.mailbox->old.Remove(read[i]);
}

}  // namespace

void CompleteDeck(protomodel::cards::Deck& deck, const Config& config, const Profile& profile) {
  for (auto* const ids : {&deck.cardIds, &deck.buildingIds})
    std::erase_if(*ids, [&](const auto& id) { return !config.cards.Find(id) || !profile.IsCardInInventory(id); });
  if (config.deckSettings && std::ssize(deck.cardIds) > config.deckSettings->maxCards)
    deck.cardIds.resize(config.deckSettings->maxCards);
  if (!profile.IsGeneralInInventory(deck.generalCardId)) deck.generalCardId = "";
  // Nobody fights without one, so that he keeps one who is gone until he has another.
  for (const auto& [id, general] : profile.inventory.OrEmpty().generals)
    if (!config.generalCards.Find(deck.generalCardId) && config.generalCards.Get(id).OrEmpty().nation == deck.nation)
      deck.generalCardId = id;
}

void CompleteDecks(const Config& config, Profile& profile) {
  if (!profile.inventory || !profile.inventory->deckSet) return;
  for (auto& [nation, presets] : profile.inventory->deckSet->byNation) {
    auto& decks = presets->byIndex;
    // A release may give everybody more of them. They begin as copies, like a newcomer's.
    for (int index = 1; index < config.deckSettings.OrEmpty().MaxDeckPresets; ++index)
      if (decks.Find(0) && !decks.Find(index)) decks.Set(index, protomodel::cards::Deck(*decks.At(0)));
    for (auto& [index, deck] : decks) CompleteDeck(*deck, config, profile);
  }
}

void UpdateFunds(const Config& config, Profile& profile) {
  for (const auto& [key, fundConfig] : config.growthFunds) {
    auto& fund = profile.growthFunds[fundConfig->id].Set();
    fund.id = fundConfig->id;
    fund.progress = ProgressOf(*fundConfig, profile);
  }
}

void CatchUp(const Config& config, Profile& profile) {
  EndFuture(profile);
  EndEvents(config, profile);
  FeatureItems(config, profile);
  BattlePassOps::Update(profile, config);
  FollowPassLevels(config, profile);
  if (DailyQuestOps::NeedToRefresh(profile, config)) DailyQuestOps::RefreshDailyQuests(profile, config);
  if (DailyOfferOps::NeedToRefresh(profile, config)) DailyOfferOps::Refresh(profile, config);
  if (DailyLootboxOps::NeedToRefresh(profile, config)) DailyLootboxOps::Refresh(profile, config, false);
  if (profile.marathon.OrEmpty().days.empty()) Quests::Marathon::Generate(profile, config);
  Quests::FollowConfig(profile, config);
  Quests::Marathon::FollowDays(profile, config);
  BattlePassOps::FollowWeeks(profile, config);
  // A day or a week that has just opened may ask for a rating that the player has already.
  Quests::Marathon::CheckProfileStateNeedEvent(profile, config);
  BattlePassOps::CheckProfileStateNeedEvent(profile, config);
  RenewFreeTickets(config, profile);
  ForgetOldPurchases(profile);
  ForgetOldMail(profile);
  ChooseNation(config, profile);
  BeginInNewNations(config, profile);
  CompleteDecks(config, profile);
  UpdateFunds(config, profile);
}

void CatchUp(const Config& config, const std::map<std::string, Player>& players, Player& player) {
  auto& profile = player.profile;
  RestoreEventStarts(player);
  const auto before = profile;
  const auto seasonOfPass = [&] { return BattlePassOps::GetConfig(config, profile.battlePass.OrEmpty().id); };
  if (const auto season = seasonOfPass();
      season && season->id == player.season.id && player.season.end <= season->startTime)
    BattlePassOps::CompleteOld(profile, *season, config);
  PayLeaderboards(player, config, players);
  CatchUp(config, profile);
  NoteEventStarts(before, player);
  RenewEvents(before, config, profile);
  KeepEventPasses(before, player);
  const auto season = seasonOfPass();
  if (season && IsStillHis(*season, player)) player.season.end = season->endTime;
  ChangeSeason(season ? SeasonOfPass{season->id, season->endTime} : SeasonOfPass(), config, before, player);
  if (season) player.lastSeason = *season;
}

}  // namespace game
