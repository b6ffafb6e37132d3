/*
 * Runs the backend's answers directly on a veteran's profile and checks what they take and bring.
 * ChangeOf compares the holdings before and after a call and writes the differences as one line of
 * text; other tests look into the profile itself. Within a test the calls build on each other,
 * because they all work on the same player and configuration of the fixture.
 */
#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <string>

#include "backend/answers.h"
#include "backend/catch_up.h"
#include "backend/game_content.h"
#include "backend/rewards.h"
#include "backend/starting_player.h"
#include "meta/rules/daily_quest_ops.h"
#include "meta/rules/in_game_events_ops.h"
#include "net/calls/collection_calls.h"
#include "net/calls/event_calls.h"
#include "net/calls/match_calls.h"
#include "net/calls/quest_calls.h"
#include "net/calls/shop_calls.h"
#include "platform/core/text.h"
#include "platform/testing/temporary_folder.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/clock.h"
#include "protomodel/events/marathon.proto.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/inventory/horn_of_plenty.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/quest/quest_step_progression.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/subscription/subscription.proto.h"

namespace game {
namespace {

using protomodel::cards::UpgradeAction;
using ::testing::HasSubstr;
using ::testing::Not;

// A veteran's account and the backend's answers, without a server.
class PricesTest : public ::testing::Test {
 protected:
  PricesTest() {
    AddMatchAnswers(config, answers);
    AddCollectionAnswers(config, answers);
    AddSkillAnswers(config, answers);
    AddJokerAnswers(config, answers);
    AddShopAnswers(config, answers);
    AddQuestAnswers(config, answers);
    AddEventAnswers(config, players, answers);
    player.isDeleted = true;  // so that nothing is written
  }

  // Puts everything that can be counted into one map, by name. A card's shards and its mastery
  // points share the card's id, so the points get the prefix "mp_"; without it they would
  // overwrite the shards.
  std::map<std::string, std::int64_t> Holdings() const {
    std::map<std::string, std::int64_t> all;
    for (const auto& [value, name] : EnumeratorsOf(protomodel::common::CurrencyId()))
      all[std::string(name)] = profile.currencies.Get(static_cast<protomodel::common::CurrencyId>(value));
    for (const auto& [id, card] : profile.inventory->cards) all[id] = card->shards;
    for (const auto& [id, points] : profile.inventory->masteryPointsByCard) all["mp_" + id] = points->amount;
    for (const auto& [id, quest] : profile.dailyQuestsSession->quests)
      for (const auto& [step, progress] : quest->steps) all[step] = progress->param;
    return all;
  }

  // What a call takes and brings.
  template <class Request, class Response, auto... Fields>
  std::string ChangeOf(const ServiceCall<Request, Response, Fields...>& call, FieldValue<Fields>... values) {
    // The method must be one that the constructor has added, since the result of Find is used
    // unchecked. The call changes the same profile that Holdings reads.
    const auto before = Holdings();
    (*answers.Find(call.method))(player, protomodel::Serialize(call.Message(std::move(values)...)));
    // Only names that exist after the call are compared. A new one counts from 0, and one that has
    // vanished, such as a step of a removed quest, isn't listed. A loss brings its own minus sign:
    // from 20 to 12 gives "-8", from 0 to 5 gives "+5".
    std::vector<std::string> changes;
    for (const auto& [name, amount] : Holdings())
      if (const auto former = before.contains(name) ? before.at(name) : 0; amount != former)
        changes.push_back(Format("{0}{1}{2}", name, amount > former ? "+" : "", amount - former));
    return Join(changes, " ");
  }

  // These members are built from top to bottom and depend on that order: players needs the folder,
  // answers needs players, the player is created from config, and profile refers into the player.
  const protomodel::StoppedClock clock{protomodel::DeviceNow()};
  Config config = LoadGameContent();
  const TemporaryFolder folder;
  Players players{folder.Path()};
  Answers answers{players, [this](Profile& changed) { UpdateFunds(config, changed); }};
  Player player{.profile = StartingPlayer(GameContentFolder(), "veteran").CreateProfile(config)};
  Profile& profile = player.profile;
};

TEST_F(PricesTest, ACallTakesAndBringsWhatTheScreensSay) {
  profile.inventory->cards.At("usa_tank")->subLevel = 2;
  // Exactly what the mastery costs below. The entry stays at 0 afterwards, so the change can be
  // seen as -10.
  profile.inventory->masteryPointsByCard["usa_infantry"].Set().amount = 10;
  DailyQuestOps::AddDailyQuest(profile, config, "daily_coins");
  profile.subscription.Set().endTime = protomodel::DeviceNow() + protomodel::kDay;
  protomodel::requests::MatchState ranked;
  ranked.battleMode = protomodel::requests::BattleMode::RankedMatches;
  // The cases are functions, so each runs only in the loop below, on the profile that those before
  // it have left. Changes come in the order of the map, in which capitals precede small letters:
  // Coins, then mp_usa_infantry, then spend_coins_500. That last one is a quest's step, which the
  // 500 coins spent move on by 500.
  const std::pair<std::function<std::string()>, std::string> cases[] = {
      {[&] { return ChangeOf(calls::BatchLevelUpCard, "usa_tank", {UpgradeAction::LevelUpCard}); }, "usa_tank-8"},
      {[&] { return ChangeOf(calls::LevelUpMastery, "usa_infantry", 1); },
       "Coins-500 mp_usa_infantry-10 spend_coins_500+500"},
      {[&] { return ChangeOf(calls::BeginMatch, ranked); }, "StandardTickets-1"},
      {[&] { return ChangeOf(calls::CompleteTutorialBattle, protomodel::tutorial::TutorialBattle(1), {}); },
       "Coins+100"},
      {[&] {
         // Both times are set a day back just before the call, so the result doesn't depend on
         // when the account's horn was last refreshed.
         auto& horn = profile.inventory->hornOfPlenty.Set();
         horn.refreshed = horn.refreshedSubscriptionBonus = protomodel::DeviceNow() - protomodel::kDay;
         return ChangeOf(calls::EmptyTheHornOfPlenty, false);
       },
       "Coins+200 Tokens+10"},
  };
  for (const auto& [change, expected] : cases) EXPECT_EQ(change(), expected);

  const auto quests = profile.dailyQuestsSession->quests.size();
  // The text is ignored here, because the steps of the quests themselves come and go.
  ChangeOf(calls::SkipDailyQuest, "daily_coins");
  EXPECT_FALSE(profile.dailyQuestsSession->quests.Find("daily_coins"));
  EXPECT_EQ(profile.dailyQuestsSession->quests.size(), quests) << "Another one takes its place.";

  InGameEventsOps::ActivateEventById("draw_units", profile, config);
  // A price would show as a change of Contracts. Whatever else the draw brings isn't checked.
  EXPECT_THAT(ChangeOf(calls::BuyDraw, "draw_units", 1, true), Not(HasSubstr("Contracts"))) << "An ad has paid for it.";
}

// The game may have ended before he chose between the two.
TEST_F(PricesTest, ARandomSkillWaitsWhileAnotherPlaceGetsOne) {
  profile.currencies[protomodel::common::CurrencyId::SkillPoints] = 1'000'000;
  profile.inventory->cards.At("usa_infantry")->level = 10;
  // An empty id asks for a random skill. The first one fills place 0; the second finds it taken
  // and waits as the temporary skill until it is applied.
  for (int i = 0; i < 2; ++i) ChangeOf(calls::SetSkill, "usa_infantry", "", 0);
  const std::string paid = profile.inventory->temporarySkill.OrEmpty().skill.OrEmpty().id;
  ASSERT_FALSE(paid.empty());
  // This draw is for the other place, and must neither replace nor drop the skill that waits for
  // place 0.
  ChangeOf(calls::SetSkill, "usa_infantry", "", 1);
  ASSERT_EQ(profile.inventory->cards.At("usa_infantry")->skillBySlot.size(), 2);
  ChangeOf(calls::ApplyTemporarySkill);
  EXPECT_EQ(profile.inventory->cards.At("usa_infantry")->skillBySlot.At(0)->id, paid);

  // Now the waiting skill is put into place 1 by name before it is applied. Applying it must then
  // leave place 0 with its former skill, or the card would have the same one twice.
  ChangeOf(calls::SetSkill, "usa_infantry", "", 0);
  const std::string drawn = profile.inventory->temporarySkill.OrEmpty().skill.OrEmpty().id;
  ChangeOf(calls::SetSkill, "usa_infantry", drawn, 1);  // on another device
  ChangeOf(calls::ApplyTemporarySkill);
  EXPECT_EQ(profile.inventory->cards.At("usa_infantry")->skillBySlot.At(1)->id, drawn);
  EXPECT_EQ(profile.inventory->cards.At("usa_infantry")->skillBySlot.At(0)->id, paid) << "A card has each skill once.";
}

// A release may lose it by mistake while somebody looks at it.
TEST_F(PricesTest, ADaysRewardWaitsWhileThereIsNoMarathon) {
  // A copy loses the marathon, so the fixture's own answers still have it.
  auto without = config;
  without.marathonDays.Clear();
  Answers others{players, [](Profile&) {}};
  AddQuestAnswers(without, others);
  // Returns a reference, without which the changes below would be made to a copy, and looks the
  // day up anew each time.
  const auto day = [this]() -> auto& { return *profile.marathon->days.At(1); };
  // With all its quests rewarded, only the reward of the day itself is left to take.
  for (const auto& [id, quest] : day().quests) day().rewardedQuests.push_back(id);
  // The answers without a marathon must come first: they have to leave the day open, so that the
  // second ones can complete it.
  for (const auto* const current : {&others, &answers}) {
    const auto& take = *current->Find(calls::TakeMarathonDayReward.method);
    take(player, protomodel::Serialize(calls::TakeMarathonDayReward.Message(1)));
    EXPECT_EQ(day().completed, current == &answers);
  }
}

TEST_F(PricesTest, APassGoesOnWhenItsSeasonGetsAnotherEndAndTheFormerOneBack) {
  // Brings the profile to the running season first, whose id the lines below use.
  CatchUp(config, players.All(), player);
  profile.battlePass->purchased = true;
  auto& end = config.battlePasses.At(profile.battlePass->id)->endTime;
  // The end moves a day later and then back to where it was. Points are added before each step, so
  // a pass that began anew would show by losing them.
  for (const auto change : {protomodel::kDay, -protomodel::kDay}) {
    end += change;
    profile.battlePass->points += 7;
    const auto points = profile.battlePass->points;
    CatchUp(config, players.All(), player);
    EXPECT_EQ(profile.battlePass->points, points);
  }

  // It may also be over for a while, and then end on another day than before.
  const auto pass = *profile.battlePass;
  const auto family = config.battlePasses.At(pass.id)->family;
  // At first the seasons of the pass's family ended yesterday and the others began yesterday, so
  // another pass takes over. Then the family's end tomorrow and the others only begin tomorrow, so
  // the former pass has to return.
  for (const auto boundary : {-protomodel::kDay, protomodel::kDay}) {
    for (auto& [id, season] : config.battlePasses) {
      auto& changed = season->family == family ? season->endTime : season->startTime;
      changed = protomodel::DeviceNow() + boundary;
      // A start that was moved may lie behind the old end. Each season therefore lasts at least a
      // day.
      season->endTime = std::max(season->endTime, season->startTime + protomodel::kDay);
    }
    CatchUp(config, players.All(), player);
    EXPECT_EQ(profile.battlePass->id == pass.id, boundary > 0);
  }
  // What was bought and earned before the break is there again, not just a pass with the same id.
  EXPECT_TRUE(profile.battlePass->purchased);
  EXPECT_EQ(profile.battlePass->points, pass.points);
}

TEST_F(PricesTest, JokersBecomeACardThatPlayersSee) {
  config.common->nationsEnabled = {protomodel::cards::Nation::Germany};
  config.cards.At("germany_tank")->availabilityParameters->endTime = 0;
  auto& inventory = *profile.inventory;
  // Taken out before the inventory is cleared, to be put back as the only card. Its nation isn't
  // among the enabled ones, so the jokers mustn't go to it although the player owns it.
  const auto unseen = inventory.cards.At("usa_tank");
  inventory.cards.Clear();
  inventory.cards.Set("usa_tank", unseen);
  (inventory.jokers.Set() = {}).byRarity[protomodel::cards::Rarity::Epic] = 5;
  // Holdings doesn't count jokers, so only the card shows: five Epic jokers become five shards of
  // a card that the player didn't have, counted from 0.
  EXPECT_EQ(ChangeOf(calls::ConsumeAndGetAvailableJokers), "germany_heavy_tank+5");
}

}  // namespace
}  // namespace game
