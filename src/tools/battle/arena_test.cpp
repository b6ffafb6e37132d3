/*
 * Fights whole battles on the game's content and checks what comes of them: that they end and
 * repeat exactly, that maps are complete, and that bots, game modes and skills have their effect.
 * Each test starts its battles on the arena of the fixture, advances them tick by tick and reads
 * the frame, or changes it through Stage() to force a situation. The log of the fixture collects
 * errors, so a test also fails when a battle merely logs one.
 */
#include "tools/battle/arena.h"

#include <gmock/gmock.h>

#include "battle/content/runtime_config_container.h"
#include "platform/core/format.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/void_zone.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/teams.h"
#include "simulation/skills/skill_effects.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/recruitment.h"
#include "tools/battle/ladder.h"

namespace game::simulation {
namespace {

using ::testing::IsEmpty;

struct ArenaTest : ::testing::Test {
  // Runs after the body of each test, so that an error logged during the last tick still fails it.
  ~ArenaTest() override { EXPECT_THAT(errors, IsEmpty()); }

  const Arena arena;
  std::vector<std::string> errors;
  const Simulation::Log log = [this](Severity severity, const std::string& text) {
    if (severity == Severity::Error) errors.push_back(text);
  };
};

TEST_F(ArenaTest, BotsFightToTheEndAndTheSameWayTwice) {
  for (const auto& entry : battle::RuntimeConfigContainerAsset::Of(arena.Assets()).maps) {
    const auto map = entry.SceneName(arena.Assets());
    SCOPED_TRACE(map);
    // The limit of 20 minutes turns a battle that never ends into a failure instead of a test that
    // hangs.
    auto battle = arena.Start({.map = map}, log);
    while (battle.Advance()) ASSERT_LT(battle.State().GameTime(), 20 * 60);
    EXPECT_GT(battle.State().GameTime(), 5 * 60);
    EXPECT_NE(battle.Winner(), 0);

    // The recording alone has to lead to the same last state. Anything else that influenced the
    // first battle would show as another checksum.
    auto again = arena.Repeat(battle.Record(), log);
    while (again.Advance()) continue;
    EXPECT_EQ(again.State().CalculateChecksum(), battle.State().CalculateChecksum());
  }
}

template <class T>
bool Owns(const Frame& frame, PlayerRef player) {
  for (const auto [entity, point, owner] : frame.Filter<T, PlayerComponent>())
    if (owner.value == player) return true;
  return false;
}

TEST_F(ArenaTest, EveryMapHasWhatEachSeatNeeds) {
  for (const auto& map : battle::RuntimeConfigContainerAsset::Of(arena.Assets()).maps) {
    auto battle = arena.Start({.map = map.SceneName(arena.Assets())}, log);
    // The reference follows the battle: each Advance changes what it shows, which the loop below
    // relies on.
    const auto& frame = battle.State();
    while (frame.Globals<Globals>().gameState < GameState::Battle) battle.Advance();
    EXPECT_EQ(frame.PlayerCount(), map.MaxPlayers);
    for (std::int32_t i = 0; i < frame.PlayerCount(); ++i) {
      const PlayerRef player(i);
      SCOPED_TRACE(Format("{0}, seat {1}", map.SceneName(arena.Assets()), i));
      EXPECT_TRUE(frame.Has<Building>(GetPlayerTeam(frame, player).state.headquartersRef));
      EXPECT_TRUE(Owns<RetreatPoint>(frame, player));
      EXPECT_TRUE(Owns<RespawnPoint>(frame, player));
      // The reference is tested before it is used, so a map without such a point fails the check
      // instead of looking up nothing.
      const auto pillbox = TryGetSpawnPoint(frame, player, SpawnPointType::DefaultPillbox);
      EXPECT_TRUE(pillbox && frame.Get<SpawnPoint>(pillbox)->wasSpawned);
    }
  }
}

TEST_F(ArenaTest, NewcomersBeatTheFirstBotAndLoseToTheLast) {
  const auto& bots =
      battle::RuntimeConfigContainerAsset::Of(arena.Assets()).botComplexityConfigurationData.dynamicComplexityBots;
  // Bounds instead of exact counts leave room for battles that go the other way: at most 1 of 8
  // here, at least 5 of 8 below.
  EXPECT_LE(CountWins(arena, {}, 8, {bots.front().bot}, log), 1);
  EXPECT_GE(CountWins(arena, {}, 8, {bots.back().bot}, log), 5);
}

TEST_F(ArenaTest, BotsMarchOnHeadquartersInSiegesOnly) {
  for (const auto* const mode : {"", "Siege"}) {
    auto battle = arena.Start({.gameMode = mode}, log);
    const auto& frame = battle.State();
    while (frame.GameTime() < 250) ASSERT_TRUE(battle.Advance());
    // *mode is the first character of the name, which is 0 for the empty one. So "Siege" expects a
    // value above 0, and the default mode expects none.
    for (const auto [entity, bot, owner] : frame.Filter<Bot, PlayerComponent>())
      EXPECT_EQ(GetCurrentPersonality(frame, bot, owner.value).buildingStrategicValue > 0, *mode != 0) << mode;
  }
}

// Two bots and two drills under all generals in turn; a few battles are enough.
TEST_F(ArenaTest, BattlesUseAllThatTheRulesKnow) {
  const Collection collection(ContentFolder());
  const auto usa = collection.GeneralsOf("usa");
  const auto germany = collection.GeneralsOf("germany");
  Coverage coverage;
  for (std::size_t i = 0; i < 12 && !coverage.Missing().empty(); ++i) {
    // Seats join the teams in turn and the first two are bots, so each side has one bot, one drill
    // and one general of each nation. As i moves on, so do the generals and the seed; battles 2,
    // 5, 8 and 11 are scripted.
    auto battle = arena.Start({.map = "ThreeBridges",
                               .bots = 2,
                               .generals = {usa[(i + 1) % usa.size()], germany[(i + 1) % germany.size()],
                                            germany[i % germany.size()], usa[i % usa.size()]},
                               .seed = static_cast<std::int32_t>(i),
                               .isScripted = i % 3 == 2},
                              log);
    // The same coverage goes to each battle, before its first tick, so what they use adds up.
    battle.NoteIn(coverage);
    while (battle.Advance() && battle.State().GameTime() < 15 * 60) continue;
  }
  EXPECT_THAT(coverage.Missing(), IsEmpty());
}

TEST_F(ArenaTest, GameModesShortenWaits) {
  const PlayerRef player(0);
  const auto longestWait = [&](const char* mode) {  // for another squad of the first kind that a bot calls
    auto battle = arena.Start({.gameMode = mode}, log);
    const auto& frame = battle.State();
    FP longest;
    // Ends with the first tick that has a cooldown above 0, when hardly any of it has run down
    // yet.
    while (longest == 0) {
      battle.Advance();
      for (const auto [hash, cooldown] :
           frame.Resolve(frame.Get<Recruiter>(TryGetRecruiterRef(frame, player))->recruitCooldowns))
        longest = Max(longest, cooldown);
    }
    return longest;
  };
  // Blitz has to halve the wait: if it is 10 by default, 5 * 2 - 10 leaves 0. The tolerance
  // absorbs small differences of timing and rounding.
  EXPECT_LT(Abs(longestWait("Blitz") * 2 - longestWait("")), 0.1_fp);

  const auto secondsUntilReady = [&](const char* mode) {
    auto battle = arena.Start({.gameMode = mode, .generals = {"usa_general_scout"}}, log);
    auto& frame = battle.Stage();
    while (frame.GameTime() < 5) battle.Advance();
    // From here on, the bots don't interfere with the skill that the test activates itself.
    frame.Globals<Globals>().freezeBotLogic = true;
    const auto skill = frame.PlayerData<RuntimePlayer>(player)->general.skillIds.front();
    TryGetPlayerState(frame, player)->battlePoints = 100;
    EXPECT_TRUE(TryActivateSkill(frame, player, {}, skill, {}));
    const auto start = frame.GameTime();
    // One tick passes before the first question, so a skill that doesn't count as active right
    // after its activation can't end the wait at once.
    do battle.Advance();
    while (IsSkillActive(frame, player, skill) || IsSkillOnCooldown(frame, player, skill));
    return frame.GameTime() - start;
  };
  EXPECT_LT(secondsUntilReady("HourOfGenerals") * 2, secondsUntilReady(""));
}

// A peer can aim anywhere. Nothing that comes of it may stay.
TEST_F(ArenaTest, SkillsAimedAtNothingLeaveNothing) {
  const Collection collection(ContentFolder());
  // Positions and directions at both ends of the number range, made-up targets, and points far
  // below or beside the map.
  const SkillInput inputs[] = {
      {.position = {FP::kMax, FP::kMax, FP::kMax}, .direction = {FP::kMax, FP::kMin}, .targetRef = {1, 1}},
      {.position = {FP::kMin, FP::kMin, FP::kMin}, .direction = {FP::kMin, FP::kMin}, .targetRef = {1 << 30, -1}},
      {.position = {0, 0, FP::kMin}},
      {.position = {500, -5, -5000}, .direction = {0, 1}},
  };
  for (const auto* const nation : {"usa", "germany"})
    for (const auto& general : collection.GeneralsOf(nation))
      for (const auto& input : inputs) {
        SCOPED_TRACE(general + " at " + ToString(input.position));
        auto battle = arena.Start({.generals = {general}}, log);
        auto& frame = battle.Stage();
        while (frame.GameTime() < 5) battle.Advance();
        frame.Globals<Globals>().freezeBotLogic = true;
        const PlayerRef player(0);
        for (const auto skill : frame.PlayerData<RuntimePlayer>(player)->general.skillIds) {
          // Set anew for each skill to just what it costs, so that an earlier one can't leave too
          // little for the next.
          TryGetPlayerState(frame, player)->battlePoints = GetSkillDataByHashcode(frame, skill)->cost;
          EXPECT_TRUE(TryActivateSkill(frame, player, {}, skill, input));
        }
        while (frame.GameTime() < 140) battle.Advance();
        // The skills were activated at about 5 seconds, so at 140 their projectiles and zones have
        // had some 135 seconds to go away.
        EXPECT_FALSE(frame.Singleton<Projectile>());
        EXPECT_FALSE(frame.Singleton<VoidZone>());
      }
}

}  // namespace
}  // namespace game::simulation
