/*
 * Checks the battle content in ContentFolder, and the loader's messages. All tests but the one on
 * mistakes share one set of assets, loaded on first use; that one writes broken files into a
 * temporary folder instead. The battle tests make participants from the collection and advance a
 * LocalBattle until it is over or a limit is reached, while the fixture gathers logged errors, of
 * which there may be none.
 */
#include "battle/battle_content.h"

#include <gmock/gmock.h>

#include <fstream>

#include "battle/local_battle.h"
#include "platform/core/errors.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/bit_stream.h"
#include "simulation/combat/building_data.h"
#include "simulation/skills/skill_data.h"
#include "simulation/squads/recruit_config.h"

namespace game::simulation {
namespace {

using ::testing::HasSubstr;
using ::testing::IsEmpty;

// The static loads the content once per run of the program; a load that throws is tried again by
// the next caller.
const std::shared_ptr<AssetDatabase>& Assets() {
  static const auto assets = LoadBattleContent();
  return assets;
}

TEST(BattleContentTest, KnowsWhatTheBackendOffers) {
  const Collection collection(ContentFolder());
  for (const auto* const nation : {"usa", "germany"})
    for (const auto& general : collection.GeneralsOf(nation)) {
      SCOPED_TRACE(general);
      const auto player = collection.MakePlayer(*Assets(), nation, general, 1);
      std::vector<std::int32_t> known;
      for (const auto squad : Assets()->Find(player.recruiterConfig)->info.squads)
        known.push_back(Assets()->Find(squad)->info.idHashcode);
      for (const auto building : Assets()->Find(player.constructionData)->availableBuildings)
        known.push_back(Assets()->Find(building)->id.idHashcode);
      for (const auto& card : player.cards) EXPECT_THAT(known, ::testing::Contains(card.idHash));
      // Contains alone would miss a squad or building without a card. With 9 known and 8 cards
      // each card is found, but the sizes differ.
      EXPECT_EQ(known.size(), player.cards.size());

      const auto& skills = *Assets()->Find(BattleSettings::Of(*Assets()).config.skillsContainer);
      // Generic, since active and passive skills lie in lists of their own. An entry counts only
      // if its reference leads to skill data, so an id with nothing behind it fails.
      const auto has = [](const auto& all, std::int32_t id) {
        return std::ranges::any_of(all, [&](const auto& skill) {
          return skill.skillConnector.idHashcode == id && Assets()->Find(skill.refSkillData);
        });
      };
      for (const auto id : player.general.skillIds) EXPECT_TRUE(has(skills.info, id));
      for (const auto& passive : player.general.passiveSkills)
        EXPECT_TRUE(has(skills.passiveSkillInfo, passive.idHashcode));
    }
}

TEST(BattleContentTest, NamesAllMistakes) {
  const auto folder = std::filesystem::path(::testing::TempDir()) / "content";
  std::filesystem::create_directories(folder / "Battle" / "Units");
  // Four kinds of mistake: gun names an asset that isn't there, better_gun misspells a field that
  // it takes over, circle's two assets are each other's base, and torn stops in mid-value.
  const std::pair<const char*, const char*> files[] = {
      {"Battle/Units/gun.json", R"({"Gun": {"type": "RifleData", "Damage": 5}, "Old": {"type": "RifleData"},
          "Squad": {"type": "SquadData", "Units": ["./Nobody"]}})"},
      {"Battle/Units/better_gun.json",
       R"({"base": "Battle/Units/gun", "Gun": {"Damege": 6}, "Old": null, "Squad": null})"},
      {"Battle/Units/circle.json", R"({"A": {"base": "./B"}, "B": {"base": "./A"}})"},
      {"Battle/torn.json", R"({"type": )"},
  };
  for (const auto& [path, json] : files) std::ofstream(folder / path) << json;
  try {
    LoadBattleContent(folder);
    FAIL();
  } catch (const FormatException& error) {
    for (const auto* const mistake :
         {"Battle/Units/gun/Squad: There is no asset \"Battle/Units/gun/Nobody\".",
          "Battle/Units/better_gun/Gun: There is no field Damege.", "takes itself over", "Battle/torn: "})
      EXPECT_THAT(error.what(), HasSubstr(mistake));
    // Taking Old out with null is allowed and mustn't be reported.
    EXPECT_THAT(error.what(), ::testing::Not(HasSubstr("better_gun/Old")));
  }
  std::filesystem::remove_all(folder);
}

// Nations in turn.
std::vector<Participant> MakeParticipants(std::int32_t count, std::int32_t drills) {
  const Collection collection(ContentFolder());
  std::vector<Participant> participants;
  for (std::int32_t i = 0; i < count; ++i) {
    const char* const nation = i % 2 ? "usa" : "germany";
    auto& participant = participants.emplace_back();
    participant.setup = collection.MakePlayer(*Assets(), nation, collection.GeneralsOf(nation).back(),
                                              static_cast<std::uint8_t>(i % 2 + 1));
    // The first seats are drills, the rest bots: with 4 seats and 2 drills, seats 0 and 1 are
    // drills, one on each team.
    participant.isDrill = i < drills;
    participant.setup.activateBot = !participant.isDrill;
  }
  return participants;
}

// Each test gets a fixture of its own, so errors starts empty. Within one test it adds up, so an
// error on one map also fails the maps after it.
struct LocalBattleTest : ::testing::Test {
  std::vector<std::string> errors;
  const Simulation::Log log = [this](Severity severity, const std::string& text) {
    if (severity == Severity::Error) errors.push_back(text);
  };
  const std::shared_ptr<const BattleRules> rules = std::make_shared<const BattleRules>(Assets());
};

TEST_F(LocalBattleTest, IsTheSameTwice) {
  for (const auto& [map, info] : BattleSettings::Of(*Assets()).maps) {
    SCOPED_TRACE(map);
    LocalBattle battle(rules, BattleSettings::Of(*Assets()).MakeConfig(map, 5),
                       MakeParticipants(info.players, info.players / 2), log);
    while (battle.State().Number() < 2000 && battle.Advance()) continue;
    // Made from the recording, without participants or config, so whatever the first battle was
    // given must be in there.
    LocalBattle replay(rules, battle.Record(), log);
    while (replay.Advance()) continue;
    EXPECT_EQ(replay.State().CalculateChecksum(), battle.State().CalculateChecksum());
    // Equal numbers show that the replay stopped at the tick where the recording did, even if that
    // was the limit of 2000.
    EXPECT_EQ(replay.State().Number(), battle.State().Number());
    EXPECT_THAT(errors, IsEmpty());
  }
}

TEST_F(LocalBattleTest, DrillsSendAllCommands) {
  auto config = BattleSettings::Of(*Assets()).MakeConfig("Coastlane", 1);
  config.isNewTutorial = true;
  Coverage coverage;
  LocalBattle battle(rules, config, MakeParticipants(2, 2), log);
  battle.NoteIn(coverage);
  while (battle.Advance()) ASSERT_LT(battle.State().GameTime(), 30 * 60);
  EXPECT_EQ(battle.Reason(), DefeatReason::Surrender);
  // Missing lists kinds that were never used; none that starts with Command may be left.
  EXPECT_THAT(coverage.Missing(), ::testing::Not(::testing::Contains(::testing::StartsWith("Command"))));
  EXPECT_THAT(coverage.Missing(), ::testing::Not(::testing::Contains("Unit appearing")));
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(LocalBattleTest, BotsFightToTheEnd) {
  LocalBattle battle(rules, BattleSettings::Of(*Assets()).MakeConfig("Coastlane", 1), MakeParticipants(2, 0), log);
  while (battle.Advance()) ASSERT_LT(battle.State().GameTime(), 20 * 60);
  // 0 means that neither team has lost, so a battle that stops undecided fails.
  EXPECT_NE(battle.Loser(), 0);
  EXPECT_THAT(errors, IsEmpty());
}

}  // namespace
}  // namespace game::simulation
