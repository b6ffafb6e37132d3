/*
 * Acts out the days of an invented player on an account of his own. LiveADay drives it all: it
 * stops the clock at the hour of a visit, then lets him fight, take rewards, spend and take
 * rewards again, and the last visit closes the day. Decisions are read from the profile and the
 * rules that the account owns, while his actions go through Account::Ask with a label that says
 * what they were for. As a call may change the profile, loops over it that go on after a call walk
 * over copies and look entries up afresh.
 */
#include "tools/economy/player_life.h"

#include <algorithm>
#include <cmath>

#include "battle/content/bot_strength.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/general_collection.h"
#include "meta/rules/lists.h"
#include "meta/rules/unit_skills.h"
#include "net/calls/collection_calls.h"
#include "net/calls/event_calls.h"
#include "net/calls/match_calls.h"
#include "net/calls/quest_calls.h"
#include "net/calls/shop_calls.h"
#include "platform/core/id_hash.h"
#include "platform/core/random.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/events/contest_match_model.h"
#include "protomodel/events/contest_match_provider.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/events/marathon.proto.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/shop/shop.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace game::economy {
namespace {

using protomodel::kDay;
using protomodel::cards::CardKind;
using protomodel::cards::Nation;
using protomodel::cards::Rarity;
using protomodel::cards::UpgradeAction;
using protomodel::common::CurrencyId;
using protomodel::requests::BattleMode;

// Both the cap when a deck is filled and the divisor of its average level, so a short deck counts
// as weaker.
constexpr std::size_t kDeckSize = 8;
constexpr int kPointsForANewSkill = 20;  // with fewer he improves the ones that he has
constexpr auto kUnitDraws = "draw_units";
constexpr auto kSupplyDrops = "gacha_supplies";

// For calls, which replace the maps that one walks through.
template <class K, class V>
std::vector<K> KeysOf(const protomodel::Map<K, V>& map) {
  std::vector<K> keys;
  for (const auto& [key, value] : map) keys.push_back(key);
  return keys;
}

// For services, which hold what they ask about.
template <class T>
std::shared_ptr<T> Lend(T& object) {
  // With an empty owner the pointer counts no references and deletes nothing, so the object must
  // outlive whoever holds the pointer.
  return {std::shared_ptr<void>(), &object};
}

// Keeps what stands before the first '#': "ab#3" gives "ab". Without one, find returns npos and
// the whole token comes back.
std::string IdOf(const std::string& token) { return token.substr(0, token.find('#')); }

}  // namespace

// _profile and _config refer into _account, so the class must declare _account before them, as
// members are initialised in the order of declaration.
PlayerLife::PlayerLife(Habits habits)
    : _habits(habits), _start(protomodel::DeviceNow()), _profile(_account.Own()), _config(_account.Rules()) {}

std::int64_t PlayerLife::Has(CurrencyId currency) const { return _profile.GetCurrencyAmount(currency); }

void PlayerLife::LiveADay() {
  const int visits = _habits.battles > 3 ? 2 : 1;  // The rear support fills between them.
  for (int visit = 0; visit < visits; ++visit) {
    // The visits fall 8 and 19 hours after the start of the day. _past.days may only grow once the
    // last visit is over, or the second would land a day late.
    const protomodel::StoppedClock clock(_start + _past.days * kDay + (8 + 11 * visit) * kDay / 24);
    _account.LogIn();
    if (_habits.buysPass && !_profile.battlePass->purchased && _profile.battlePass->reloadAmount == 0)
      _account.Give("money", "PassPremium");
    // The shares add up to the full count whatever the rounding: of 5 battles the first visit
    // fights numbers 0 and 1, the second 2, 3 and 4.
    for (int battles = _habits.battles * visit / visits; battles < _habits.battles * (visit + 1) / visits; ++battles)
      Fight();
    // The first round brings in what he can spend, and the second picks up whatever the spending
    // has completed.
    TakeRewards();
    Spend();
    TakeRewards();
    if (visit == visits - 1) NoteDay();
  }
}

void PlayerLife::NoteDay() {
  // Counted before the records below are made, so the first day is 1 and endOfRoad can use 0 for
  // "not yet".
  ++_past.days;
  const auto& season = *_config.battlePasses.At(_profile.battlePass->id);
  const bool isTopped = _profile.battlePass->level >= std::ssize(season.blocks);
  // The start tells one season from the next, so each is noted once even if he stays at the top
  // for days. Days count from 1: 20 and a half days after the start is day 21.
  if (isTopped && season.startTime != _toppedSeason) {
    _toppedSeason = season.startTime;
    _past.topsOfPass.push_back(static_cast<int>((protomodel::DeviceNow() - season.startTime) / kDay) + 1);
  }
  // Comes after the note above, so the record does not depend on what the refresh does to the
  // level.
  if (isTopped && _profile.battlePass->purchased) _account.Ask("season pass", calls::RefreshBattlePass);
  if (_past.endOfRoad == 0 && _profile.leagues->collectedRatingRewards.size() == _config.ratingRewards.size())
    _past.endOfRoad = _past.days;
}

// Every fifth battle is one of teams. Others are ranked as long as there are tickets.
BattleMode PlayerLife::ChooseMode() {
  using namespace protomodel::events;
  const auto profile = [this] { return Lend(_account.Own()); };
  const auto config = [this] { return Lend(_account.Rules()); };
  const auto contests = New<ContestMatchProvider>(config);
  // The opponents are bots, so the 2x2 and ranked modes are chosen only where bots play them at
  // his rating; 1x1 is what remains.
  const auto meetsSomebody = [&](BattleMode mode) {
    return _config.IsPlayWithBotEnabled(static_cast<float>(_profile.rating.Get(_profile.SelectedNation())), mode);
  };
  // Counted from 0, battles 4, 9 and 14 qualify. If the mode is closed to him, the choice goes on
  // to ranked and then to 1x1.
  if (_past.battles % 5 == 4 && meetsSomebody(BattleMode::PvpMode2X2) &&
      _profile.IsBattleModeAvailable(BattleMode::PvpMode2X2, _config))
    return BattleMode::PvpMode2X2;
  const auto ranked = New<RankedMatchModel>(profile, config, contests);
  // The size of the current deck matters here, so Fight has to fill it before it chooses the mode.
  if (ranked->IsModeAvailable() && contests->HasReadyToPlay(ContestMode::Ranked) && ranked->IsEnoughTicketsForPlay() &&
      std::ssize(_profile.GetCurrentDeckCards()) >= ranked->RequiredCardsInDeckCount() &&
      meetsSomebody(BattleMode::RankedMatches))
    return BattleMode::RankedMatches;
  return BattleMode::PvpMode1X1;
}

// The order of steps matters: the deck and the rating are those of the selected nation, the mode
// depends on the deck, and the id of the match is read after BeginMatch.
void PlayerLife::Fight() {
  // Two battles for the USA, then one for Germany: numbers 2, 5 and 8, counted from 0.
  _account.Ask("battles", calls::SetNation, _past.battles % 3 == 2 ? Nation::Germany : Nation::USA);
  const auto deck = FillDeck();
  protomodel::requests::MatchState state;
  state.battleMode = ChooseMode();
  state.opponentRating = _profile.rating.Get(_profile.SelectedNation());
  state.opponentNation = Nation::Germany;
  _account.Ask("battles", calls::BeginMatch, state);
  state.matchId = _profile.gameInfo->lastBattle->matchId;

  protomodel::requests::MatchStatistics statistics;
  // He wins when the number drawn lies below his chance, so 0.7 wins on 0.69 and loses on 0.71. A
  // draw added or moved here shifts the later random numbers of a run with the same seed.
  statistics.won = Random::Between(0.f, 1.f) < ChanceToWin(deck);
  statistics.createdUnitsAmount = Random::Between(14, 27);
  statistics.killedUnitsAmount = Random::Between(10, 25);
  statistics.createdBuildingAmount = Random::Between(1, 5);
  statistics.skillActivatedCount = Random::Between(2, 6);
  statistics.strategicPointsCapturedAmount = Random::Between(3, 7);
  // Each card of the deck is reported as played twice, independently of the total drawn above.
  for (const auto& id : deck) statistics.createdUnitsById[IdHash(id)] = 2;
  if (statistics.won)
    _account.Ask("battles", calls::WinMatch, statistics, state.matchId, state);
  else
    _account.Ask("battles", calls::LoseMatch, statistics, state.matchId, state);
  // The counter moves only now, since the nation and the mode are chosen by the number of battles
  // before this one.
  ++_past.battles;
  _past.victories += statistics.won;
  _past.rankedBattles += state.battleMode == BattleMode::RankedMatches;
}

// With the strongest cards.
std::vector<std::string> PlayerLife::FillDeck() {
  // Levels are negated so that the ascending sort puts the strongest first; equal levels fall back
  // to the order of the ids, which keeps the choice stable.
  std::vector<std::pair<int, std::string>> cards;
  for (const auto& [id, card] : _profile.inventory->cards)
    if (_config.cards.At(id)->nation == _profile.SelectedNation() && !CardCollection::IsBuilding(id, _config))
      cards.emplace_back(-card->level, id);
  std::ranges::sort(cards);
  // The minimum keeps resize from padding a short list with empty entries: 6 cards stay 6.
  cards.resize(std::min(cards.size(), kDeckSize));
  std::vector<std::string> ids;
  for (const auto& [level, id] : cards) ids.push_back(id);
  // A copy is changed and sent, so the profile itself is left to the call.
  auto deck = *_profile.GetCurrentDeck();
  deck.cardIds.assign(ids.begin(), ids.end());
  _account.Ask("battles", calls::SetDeck, deck, 0);
  return ids;
}

// Against a bot of his rating. What a level is worth was measured with game_battle.
double PlayerLife::ChanceToWin(const std::vector<std::string>& deck) const {
  // A share fixed in the habits overrides the strength of the deck: 55 gives 0.55.
  if (_habits.victories) return *_habits.victories / 100.0;
  constexpr double kForALevel = 1.5;  // of all cards: 80 to 85 % of victories for one more
  constexpr double kForBeingHuman = 0.25;
  constexpr double kMissingCard = 0.5;  // counts as one of this level
  // With 6 cards the two gaps add 2 * 0.5 = 1 to the sum.
  double levels = kMissingCard * static_cast<double>(kDeckSize - deck.size());
  for (const auto& id : deck) {
    const auto& card = *_profile.inventory->cards.At(id);
    // Each subLevel counts as a third of a level: level 5 with subLevel 2 is about 5.67.
    levels += card.level + static_cast<double>(card.subLevel) / 3;
  }
  const auto bot = battle::BotStrength::For(_profile.rating.Get(_profile.SelectedNation()), _config);
  const double ahead = levels / kDeckSize - std::max(1.0, bot.level);
  // A logistic curve over the lead in average level: level with the bot he wins about 56 % of the
  // time, one level ahead about 85 %, one behind about 22 %.
  return 1 / (1 + std::exp(-(kForALevel * ahead + kForBeingHuman)));
}

void PlayerLife::TakeRewards() {
  _account.Ask("daily reward", calls::CollectDailyReward);
  _account.Ask("rear support", calls::EmptyTheHornOfPlenty, false);
  // Quests come before the season pass, so that anything they add to it can be collected in the
  // same round.
  TakeRewardsOfQuests();
  _account.Ask("season pass", calls::TakeAllBattlePassRewards);
  for (const auto& [id, sprint] : _config.sprintEvents)
    if (FindById(id, _profile.eventsCollection->activeEvents)) _account.Ask("sprints", calls::TakeAllSprintRewards, id);
  for (const auto& id : KeysOf(_profile.mailbox->new_)) _account.Ask("leaderboards", calls::MarkMailAsRead, id);
  // This runs twice in a visit, so rewards already listed as collected are passed over.
  for (const auto& reward : _config.ratingRewards)
    if (reward->points <= _profile.ratingTotalMax && !IsListed(reward->id, _profile.leagues->collectedRatingRewards))
      _account.Ask("road", calls::CollectRatingReward, reward->id);
  for (const auto& [id, fund] : _config.growthFunds) _account.Ask("funds", calls::CollectAllGrowthFundRewards, id);
  for (const auto& [id, reward] : _config.oneTimeRewards)
    if (!IsListed(id, _profile.collectedOneTimeRewards) && id != "subscription_trial")
      _account.Ask("gifts that come once", calls::OneTimeReward, id);
  // The list is copied because a purchase may replace it. Offers with a price are left to
  // BuyDailyOffers.
  for (const auto& offer : std::vector(_profile.dailyOffers.OrEmpty().items))
    if (offer->enabled && offer->priceAmount == 0) _account.Ask("free offers", calls::Purchase, offer->id, "", 1, {});
}

void PlayerLife::TakeRewardsOfQuests() {
  const auto& daily = _profile.dailyQuestsSession;
  for (const auto& id : KeysOf(daily->quests))
    if (daily->IsQuestReadyToTakeReward(id, _profile, _config))
      _account.Ask("daily quests", calls::TakeDailyQuestReward, id);
  // Each step is asked for by its index without a check here, so it is left to the call to decide
  // whether it is due.
  for (int i = 0; i < std::ssize(_config.dailyQuestSessionReward); ++i)
    _account.Ask("daily quests", calls::TakeDailyQuestLootbox, i);
  for (const auto day : KeysOf(_profile.marathon->days)) {
    // The path from the profile is walked anew for each quest, since a reference kept from before
    // a call could point into a map that has been replaced.
    for (const auto& id : KeysOf(_profile.marathon->days.At(day)->quests))
      if (_profile.marathon->days.At(day)->quests.At(id)->isComplete)
        _account.Ask("first days", calls::TakeMarathonQuestReward, day, id);
    _account.Ask("first days", calls::TakeMarathonDayReward, day);
  }
  for (const auto week : KeysOf(_profile.battlePass->weeks))
    for (const auto& id : KeysOf(_profile.battlePass->weeks.At(week)->quests))
      if (_profile.battlePass->weeks.At(week)->quests.At(id)->isComplete)
        _account.Ask("season quests", calls::TakeWeeklyQuestReward, week, id);
}

// First what makes his troops stronger, then what brings more cards.
void PlayerLife::Spend() {
  UseJokers();
  RaiseGenerals();
  ImproveSkills();
  // Mastery gets the coins before training does, and is tried again afterwards because a level
  // gained in training can meet its unitLevel.
  Master();
  while (Train()) continue;
  Master();
  BuyDailyOffers();
  // The coins and the missing cards are checked before each purchase, and the bound of 10 ends the
  // loop even if they stay as they were. Even turns prefer the supply drops while these are
  // active.
  for (int i = 0; i < 10 && Has(CurrencyId::Coins) >= 4000 && !HasAllCards(); ++i)
    if (i % 2 == 0 && FindById(kSupplyDrops, _profile.eventsCollection->activeEvents))
      _account.Ask("supply drops", calls::BuyGacha, kSupplyDrops, 1);
    else
      _account.Ask("small crates", calls::Purchase, "box_small", "", 1, {});
  if (Has(CurrencyId::Tokens) >= 100 && !HasAllCards()) {
    for (int i = 0; i < 2; ++i) _account.Ask("large crates", calls::Purchase, "box_large", "", 1, {});
    if (Has(CurrencyId::Tokens) >= 100) _account.Ask("contracts", calls::Purchase, "tickets_4", "", 1, {});
  }
  // Comes after the contracts are bought, so a draw that costs them can use them in the same
  // visit. Coats wait until no card is missing.
  Draw();
  if (HasAllCards()) BuyCoats();
}

void PlayerLife::UseJokers() {
  // Of equals the first wins. The result is dereferenced, so a target must list at least one card.
  const auto missesMost = [this](const auto& ids) {
    return *std::ranges::max_element(ids, {}, [this](const auto& id) { return MissingCards(id); });
  };
  for (const auto& target : _account.Ask("jokers", calls::ConsumeAndGetAvailableJokers).jokersTargets)
    _account.Ask("jokers", calls::ConvertJokersToCards, target->rarity,
                 target->rarity == Rarity::Generals ? CardKind::GeneralCard : CardKind::UnitCard,
                 missesMost(target->cardIds));
  for (const auto& target : _account.Ask("jokers", calls::ConsumeAndGetAvailableMasteryJokers).masteryJokersTargets)
    _account.Ask("jokers", calls::ConvertMasteryJokers, target->rarity, target->cardIds.front());
}

void PlayerLife::RaiseGenerals() {
  using Result = protomodel::rpc::BatchLevelUpGeneralResponse::Result;
  for (const auto& id : KeysOf(_profile.inventory->generals)) {
    // Looks the general up on each try, because a raise changes his level, his shards and the next
    // cost. His level stays at or below that of his nation: 4 can rise to 5 if the nation has 5.
    // The loop below also stops at the first answer that is not Success.
    const auto canRise = [&] {
      const auto& general = *_profile.inventory->generals.At(id);
      return general.level < _profile.LevelByNation(_config.generalCards.At(id)->nation) &&
             general.shards >= _config.generalsSettings->upCostByLevel.Get(general.level);
    };
    while (canRise() && _account.Ask("generals", calls::BatchLevelUpGeneral, id, 1).result == Result::Success) continue;
  }
}

void PlayerLife::ImproveSkills() {
  using Action = UnitSkills::UpgradeAction;
  using Result = UnitSkills::UpgradeResult;
  for (const auto& id : KeysOf(_profile.inventory->cards))
    for (int slot = 0; slot < UnitSkills::OpenSlots(*_profile.inventory->cards.At(id), _config); ++slot) {
      const auto skillOf = [&] { return _profile.inventory->cards.At(id)->skillBySlot.Get(slot); };
      // An empty slot is at most filled in this pass; its upgrades wait for the next one.
      if (!skillOf()) {
        if (Has(CurrencyId::SkillPoints) >= kPointsForANewSkill) _account.Ask("skills", calls::SetSkill, id, "", slot);
        continue;
      }
      for (const auto action : {Action::SkillLevelUp, Action::SkillRarityUp}) {
        // The step is tried on a copy, which yields its result and cost without touching the
        // profile. It is asked for only if it works and he can pay.
        auto skill = *skillOf();
        const auto step = UnitSkills::Upgrade(skill, action, _config);
        if (step.result == Result::Success && step.cost <= Has(CurrencyId::SkillPoints))
          _account.Ask("skills", calls::BatchSkillUpgrade, id, slot, {action});
      }
    }
}

void PlayerLife::Master() {
  for (const auto& id : KeysOf(_profile.inventory->cards)) {
    // These references are used only before the call below, which may replace what they point to.
    const auto& card = *_profile.inventory->cards.At(id);
    const auto& next = _config.masterySettings->masteryConfigByMasteryLevel.Get(card.masteryLevel + 1);
    // Without an entry for the next level there is nothing to buy, and this has to be tested
    // before next is read.
    if (!next || card.level < next->unitLevel || CardCollection::IsBuilding(id, _config)) continue;
    const auto& price = *next->masteryPriceByRarity.At(_config.cards.At(id)->rarity);
    if (_profile.inventory->GetMasteryPoints(id) >= price.masteryPoints && Has(CurrencyId::Coins) >= price.coins)
      _account.Ask("mastery", calls::LevelUpMastery, id, 1);
  }
}

// A new level if there is one, otherwise the cheapest training. Buildings can wait.
bool PlayerLife::Train() {
  std::string cheapest;
  int lowestPrice = 0;
  for (const auto& [id, card] : _profile.inventory->cards) {
    const auto settings = CardCollection::GetCardsSettings(id, _config);
    if (card->level >= settings->maxLevel) continue;
    // A card with all its subLevels either rises now or is passed over until it has the shards; it
    // is no candidate for training.
    if (card->subLevel == settings->subLevels) {
      if (card->shards < CardCollection::CardLevelUpCost(*card, _config)) continue;
      // The id is copied because it belongs to the map that the call may change, and returning at
      // once keeps the loop from going on in that map.
      _account.Ask("card levels", calls::BatchLevelUpCard, std::string(id), {UpgradeAction::LevelUpCard});
      return true;
    }
    // Buildings are compared at three times their price: one for 100 counts as 300 and loses to a
    // unit for 250. The factor serves the choice alone; the check before paying uses the real
    // price.
    const int price =
        CardCollection::CardSubLevelUpCost(*card, _config) * (CardCollection::IsBuilding(id, _config) ? 3 : 1);
    if (cheapest.empty() || price < lowestPrice) cheapest = id, lowestPrice = price;
  }
  if (cheapest.empty() ||
      Has(CurrencyId::Coins) < CardCollection::CardSubLevelUpCost(*_profile.inventory->cards.At(cheapest), _config))
    return false;
  _account.Ask("training", calls::BatchLevelUpCard, cheapest, {UpgradeAction::SubLevelUpCard});
  return true;
}

void PlayerLife::BuyDailyOffers() {
  for (const auto& offer : std::vector(_profile.dailyOffers.OrEmpty().items)) {
    // He pays only if this much is left: an offer for 1000 coins needs 3500, one for 50 of another
    // currency needs 350.
    const int reserve = offer->priceCurrency == CurrencyId::Coins ? 2500 : 300;
    const auto id = IdOf(offer->reward);
    // Rewards that are not among the cards count as useful; a card does only while he lacks some
    // of it.
    const bool isUseful = !_config.cards.Find(id) || MissingCards(id) > 0;
    if (offer->enabled && offer->priceAmount > 0 && isUseful &&
        Has(offer->priceCurrency) >= offer->priceAmount + reserve)
      _account.Ask("daily offers", calls::Purchase, offer->id, "", 1, {});
  }
}

void PlayerLife::Draw() {
  for (const auto& [id, draw] : _config.eventsCollection->draws) {
    // Looked up at each use, as buying a draw may change the event or end it.
    const auto event = [&] { return FindById(id, _profile.eventsCollection->activeEvents); };
    const bool hasUnits = id == kUnitDraws;
    while (event() && Has(draw->currencyId) >= draw->priceAmount && !(hasUnits && HasAllCards())) {
      // If nothing is featured yet, the first item on offer is chosen before the draw is bought,
      // by its id without the part from '#'.
      if (hasUnits && event()->selectedFeaturedItem.empty())
        if (const auto items = _account.Ask("draws", calls::GetSelectableFeaturedItems, id).items; !items.empty())
          _account.Ask("draws", calls::SelectFeaturedItem, id, IdOf(items.front()));
      _account.Ask("draws", calls::BuyDraw, id, 1, false);
      _past.unitDraws += hasUnits;
    }
  }
}

void PlayerLife::BuyCoats() {
  // Walks in the order of the rules and checks what he has left before each coat, so earlier ones
  // get the money first.
  for (const auto& [id, skin] : _config.unitSkins)
    if (skin->priceAmount > 0 && Has(skin->currencyId) >= skin->priceAmount)
      _account.Ask("coats", calls::BuyUnitSkin, id);
}

// Adds up the shards for each level still ahead and takes off those in hand, so a negative result
// means spare ones. At level 3 of 5, with costs of 10 and 20 and 12 shards, 18 are missing. A card
// that he does not own starts at its defaultLevel, and an id that is not among the cards needs
// none.
int PlayerLife::MissingCards(const std::string& id) const {
  if (!_config.cards.Find(id)) return 0;
  const auto& card = _profile.inventory->cards.Get(id).OrEmpty();
  const auto settings = CardCollection::GetCardsSettings(id, _config);
  int missing = -card.shards;
  for (int level = std::max(card.level, settings->defaultLevel); level < settings->maxLevel; ++level)
    missing += settings->upCostByLevel.Get(level);
  return missing;
}

bool PlayerLife::HasAllCards() const {
  // Shards in hand are enough; the levels need not have been raised yet.
  return std::ranges::all_of(_config.cards, [this](const auto& card) { return MissingCards(card.first) <= 0; });
}

}  // namespace game::economy
