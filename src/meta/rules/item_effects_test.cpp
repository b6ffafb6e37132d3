/*
 * Runs reward texts through GrantItems and compares three outcomes: the list reported as granted,
 * the state left in the profile, and the log. One config built from JSON serves the grant tests,
 * and a stopped clock makes the subscription dates exact. Two further tests check that a huge
 * count still returns and that a parcel pays out a single time. Expected values are texts, so a
 * change in how items or messages are printed breaks them too.
 */
#include "meta/rules/item_effects.h"

#include <gmock/gmock.h>

#include "framework/testing/test_log.h"
#include "meta/rules/mail_ops.h"
#include "meta/testing/test_messages.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using ::testing::HasSubstr;

// The cases lean on these edges. The rarity of odd has no default level, and gone names nothing
// defined here. one_each asks for 3 drops from 2 entries, with weights so far apart (1e9 against
// 1e-9) that the order Tokens, Coins is practically certain. In chances, 1 is a sure drop and -1
// none. loop reaches itself directly and through loop_box, and hall also through its compensation.
constexpr std::string_view kItems = R"({
  "cards": {"tank": {"id": "tank", "rarity": "Common"}, "odd": {"id": "odd", "rarity": "Epic"}},
  "cardsSettings": {"byRarity": {"1": {"defaultLevel": 2}}},
  "unitSkins": {"snow": {"cardId": "tank"}, "sand": {"cardId": "tank"}},
  "profileAvatars": {"retired": {"notAvailable": true}},
  "leagues": [{"points": 0}, {"points": 100}, {"points": 200}],
  "subscriptionSettings": {"passPointsMultiplier": 1.5},
  "battlePasses": {"s": {"id": "s", "endTime": 9000, "blocks": {"1": {"points": 0}, "2": {"points": 100}}}},
  "itemsLists": {
    "both": {"items": [{"id": "Coins", "min": 5, "max": 5}, {"id": "gone"}, {"id": "Tokens#2", "min": 1, "max": 1}]},
    "one_each": {"type": "Weighted", "dropCount": 3, "items": [
      {"id": "Coins", "min": 1, "max": 1, "parameter": 1e-9}, {"id": "Tokens", "min": 1, "max": 1, "parameter": 1e9}]},
    "chances": {"type": "Independent", "items": [
      {"id": "Coins", "min": 1, "max": 1, "parameter": 1}, {"id": "Tokens", "min": 1, "max": 1, "parameter": -1}]},
    "skins": {"type": "Cosmetic", "dropCount": 1, "items": [{"id": "snow", "min": 1, "max": 1, "parameter": 1}],
              "compensationItems": [{"id": "Coins", "min": 7, "max": 7}]},
    "looks": {"type": "Cosmetic", "dropCount": 1,
              "items": [{"id": "skins", "min": 1, "max": 1}, {"id": "sand", "min": 1, "max": 1, "parameter": 1}]},
    "loop": {"items": [{"id": "Coins", "min": 1, "max": 1}, {"id": "loop", "min": 1, "max": 1},
                       {"id": "loop_box", "min": 1, "max": 1}]},
    "hall": {"id": "hall", "type": "Cosmetic", "items": [{"id": "hall"}], "compensationItems": [{"id": "hall"}]}},
  "lootboxes": {"box": {"leagueRewards": {"0": "Coins#1", "1": "Tokens#1"}}, "empty": {},
                "points_box": {"leagueRewards": {"0": "PassPoints#10"}}, "loop_box": {"leagueRewards": {"0": "loop"}}}
})";

// The pass has 2 blocks and ends at 9000, after the stopped clock's 1000. PassLevel#5 therefore
// moves level 1 only to 2, and one more PassLevel changes nothing and isn't reported.
constexpr std::string_view kProfile = R"({"battlePass": {"id": "s", "level": 1}})";
// Still running at 1000, so a day is added to its end: 2000 + 86400000 = 86402000. An end of 5 has
// passed, so there the day counts from the clock and gives 86401000.
constexpr std::string_view kSubscriber = R"({"subscription": {"endTime": 2000}})";
// With snow owned, skins has nothing new to give and pays its 7 coins, while sand still drops from
// looks.
constexpr std::string_view kWithSnow = R"({"inventory": {"unitSkins": {"tank": {"availableSkins": ["snow"]}}}})";

TEST(ItemEffectsTest, ReportsWhatItGrants) {
  const struct {
    std::string reward;
    std::string_view player;
    // Cases expect an empty value where nothing has been stored under the path.
    std::string reported, path, value;
    // An empty text is found in any log, so a case that leaves this out doesn't check that the log
    // is silent.
    std::string logged = {};
  } cases[] = {
      {"tank#3,Tank#4", "{}", "tank#3,tank#4", "/inventory/cards/tank", R"({"id":"tank","level":2,"shards":7})"},
      {"odd#3", "{}", "", "/inventory/cards", "", "Default card level for rarity Epic not found"},
      {"tank#2147483647,tank", "{}", "tank#2147483647,tank#1", "/inventory/cards/tank/shards", "-2147483648"},
      {"tank,snow,sand,snow", "{}", "tank#1,snow#1,sand#1", "/inventory/cards/tank/skin", "snow"},
      {"retired", "{}", "", "/customization/avatars/items", "", "not available customization"},
      {"GrowthFund,GrowthFund", "{}", "GrowthFund#1", "/leagues/growthFund/activated", "true"},
      {"SubsDay#1", kSubscriber, "SubsDay#1", "/subscription/endTime", "86402000"},
      {"SubsDay#1", R"({"subscription": {"endTime": 5}})", "SubsDay#1", "/subscription/endTime", "86401000"},
      {"PassLevel#5,PassLevel", "{}", "PassLevel#5", "/battlePass/level", "2"},
      {"points_box#3", kSubscriber, "PassPoints#15,PassPoints#15,PassPoints#15", "/battlePass/points", "45"},
      {"both#3", "{}", "Coins#15,Tokens#6", "/currencies/1", "6"},
      {"one_each", "{}", "Tokens#1,Coins#1", "/currencies/1", "1"},
      {"chances", "{}", "Coins#1", "/currencies/1", ""},
      {"skins,skins#2", "{}", "snow#1,Coins#14", "/currencies/0", "14"},
      {"looks", kWithSnow, "Coins#7,sand#1", "/inventory/unitSkins/tank/availableSkins", R"(["snow","sand"])"},
      {"box,empty", "{}", "Coins#1", "/currencies/0", "1"},
      {"box", R"({"rating": {"1": 250}})", "Tokens#1", "/currencies/1", "1"},
      {"loop", "{}", "Coins#1", "/currencies/0", "1", "contains itself"},
      {"hall", "{}", "", "/currencies", "", "contains itself"},
  };
  const protomodel::StoppedClock clock(1000);
  const auto config = MessageFrom<Config>(kItems);
  for (const auto& [reward, player, reported, path, value, logged] : cases) {
    SCOPED_TRACE(reward);
    // Otherwise a message from an earlier case could satisfy a later one: loop and hall expect the
    // same text.
    TestLog::Install().Clear();
    auto profile = MessageFrom<Profile>(kProfile, player);
    EXPECT_EQ(TokensOf(GrantItems(reward, profile, config)), reported);
    EXPECT_EQ(ValueAt(path, profile), value);
    EXPECT_THAT(TestLog::Install().Text(), HasSubstr(logged));
  }
}

TEST(ItemEffectsTest, EndlessOpeningsEnd) {
  TestLog::Install();
  Profile profile;
  // The count fits into 64 bits but is far too large to open box by box. The test asks only that
  // the call returns with some content, not for an amount.
  EXPECT_FALSE(GrantItems("box#9000000000000000000", profile, MessageFrom<Config>(kItems)).empty());
}

TEST(ItemEffectsTest, AParcelIsReadOnce) {
  using Result = protomodel::rpc::MarkMailAsReadResponse::Result;
  TestLog::Install();
  auto profile = MessageFrom<Profile>(R"({"mailbox": {"old": {"b": {"id": "b"}},
    "new": {"a": {"id": "a", "items": "Coins#5"}, "b": {"id": "b", "items": "Coins#70"}}}})");
  // The order matters, as the second reading of a must meet the first. b lies in both old and new
  // and counts as read, so its 70 coins aren't paid: the balance ends at 5, not 75.
  const std::pair<const char*, Result> readings[] = {
      {"a", Result::Success}, {"a", Result::AlreadyRead}, {"b", Result::AlreadyRead}, {"c", Result::NoSuchParcel}};
  for (const auto& [id, result] : readings) EXPECT_EQ(MailOps::MarkAsRead(id, profile, {}).result, result) << id;
  EXPECT_EQ(ValueAt("/currencies/0", profile), "5");
  EXPECT_EQ(ValueAt("/mailbox/new", profile), "");
}

}  // namespace
}  // namespace game
