// What units say, and when.
#include <gmock/gmock.h>

#include "battle/content/engine_db.h"
#include "battle/sound/voice_manager.h"
#include "battle/views/squad_view.h"
#include "battle/views/testing/watched_battle.h"
#include "battle/views/unit_view.h"
#include "battle/views/view_helpers.h"
#include "framework/testing/test_log.h"
#include "platform/audio/mixer.h"
#include "platform/audio/sound.h"
#include "platform/core/format.h"
#include "platform/scene/template.h"
#include "platform/testing/frames.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/flow/players.h"
#include "simulation/model/markers.h"
#include "simulation/squads/events.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/hits.h"

namespace game::views {
namespace {

using namespace simulation;
using namespace std::chrono_literals;
using sound::Voice;
using ::testing::ElementsAre;

// Plays nothing and keeps only the number of voices in the latest Play call, so a test can see
// when the mixer has fallen silent.
struct Output final : ISoundOutput {
  void Prepare(std::shared_ptr<const SoundEvent>) override {}
  bool IsReady(const SoundEvent&) const override { return true; }
  void Discard(const SoundEvent&) override {}
  void Play(std::span<const game::Voice> voices) override { count = voices.size(); }

  std::size_t count = 0;
};

class VoicesTest : public ::testing::Test {
 protected:
  VoicesTest() {
    TestLog::Install().Clear();
    Instantiate(LoadTemplate("Voices", R"({"VoiceManager": {"_emitterContainer": "."}})"));
    _battle.RunUntil([&] { return IsInBattleState(_battle.State()); });
    // With the bots frozen, squads don't act on their own and only the moments a test brings about
    // should be heard.
    _battle.Stage().Globals<Globals>().freezeBotLogic = true;
  }

  // Player 0 stands at z = -45 and other players at z = 45. The second that runs before the list
  // is cleared keeps the lines of the squad's arrival out of the test.
  Ref<SquadView> Add(const std::string& card, int player = 0) {
    const auto squad = _battle.AddSquad(card, player, {30, 0, player == 0 ? -45.f : 45.f});
    _battle.RunFor(1);
    _heard.clear();
    return _battle.Updater().GetView<SquadView>(squad);
  }

  void Hit(EntityRef unit, int damage) const {
    CreateHitEntity(_battle.Stage(), {.victimRef = unit, .initialDamage = damage, .penetration = 9000});
  }

  // Raises an event of the battle.
  template <class E>
  void Tell(E event) const {
    const auto& types = battle::EngineDB::Rules()->events;
    // The id is searched for from 0 upwards until the table gives E for it, so E has to be
    // registered in the rules' events.
    event.id = 0;
    event.session = &_battle.Game();
    while (types.TypeOf(event.id) != Type::Of<E>()) ++event.id;
    lockstep::SessionRunner::Events()->Dispatch(event, types);
  }

  // The voice lines that have been asked for.
  std::vector<std::string> Heard() {
    // Half a second passes first, so that lines which start a few frames after their cause are
    // counted. Taking the list empties it, and each call returns only what is new since the last
    // one.
    _battle.RunFor(0.5f);
    return std::exchange(_heard, {});
  }

  WatchedBattle _battle{{}};

 private:
  std::vector<std::string> _heard;
  // Declared after the list it writes to, so it is destroyed before that list. As a member it also
  // listens before the constructor's body creates the voice manager.
  Subscription _starts = Sound::Starts().Subscribe([this](const std::string& path, const Vector3&) {
    // The prefix is 13 characters long: "event:/VOICE/usa_infantry/Select" is kept as
    // "usa_infantry/Select".
    if (path.starts_with("event:/VOICE/")) _heard.push_back(path.substr(13));
  });
};

TEST_F(VoicesTest, EverySquadSaysWhatHappensToItWithTheVoiceOfItsKind) {
  // Pairs a card with the speaker expected in the path. The American tank and the carrier share
  // one crew voice.
  const std::pair<const char*, const char*> squads[] = {
      {"usa_infantry", "usa_infantry"}, {"usa_tank", "usa_crew"},
      {"usa_anti_tank_gun", "usa_gun"}, {"germany_infantry", "germany_infantry"},
      {"germany_tank", "germany_crew"}, {"germany_anti_tank_gun", "germany_gun"},
      {"usa_carrier", "usa_crew"}};
  for (const auto& [card, speaker] : squads) {
    const auto view = Add(card);
    const auto& squad = *view;
    const auto entity = squad.Entity();
    const auto leader = squad.TryGetSquadLeader()->Entity();
    // The names double as the last part of the expected path. All moments happen to the same squad
    // one after another, so the leader's death has to stay last. The lambdas capture this
    // iteration's locals by reference and must run within it.
    const std::pair<const char*, std::function<void()>> moments[] = {
        {"Created", [&] { Tell(EventOnSquadRecruited{{}, PlayerRef(0), entity}); }},
        {"Select", [&] { view->TrySelect(false); }},
        {"Move", [&] { squad.OnMove(); }},
        {"Stop", [&] { squad.OnStopByCommand(); }},
        {"Attack", [&] { squad.OnAttack(); }},
        {"UnderAttack", [&] { Hit(leader, 5); }},
        {"RankUp", [&] { Tell(EventOnRankUp{{{}, entity}, 1}); }},
        {"Disband", [&] { squad.OnDisbandByCommand(); }},
        {"Retreat", [&] { squad.OnRetreatByCommand(); }},
        {"CoverIn", [&] { Tell(EventOnSquadCoverIn{{{{}, entity}, {}}}); }},
        {"CoverOut", [&] { Tell(EventOnSquadCoverOut{{{{}, entity}, {}}}); }},
        {"Healed", [&] { Tell(EventOnSquadHealed{{{}, entity}}); }},
        {"StartedDefaultToDeployed", [&] { Tell(EventUnitDeploymentModeSwitchStarted{{}, leader, 1}); }},
        {"FinishedDefaultToDeployed", [&] { Tell(EventUnitDeploymentModeSwitchFinished{{}, leader, 1}); }},
        {"StartedDeployedToDefault", [&] { Tell(EventUnitDeploymentModeSwitchStarted{{}, leader, 0}); }},
        {"FinishedDeployedToDefault", [&] { Tell(EventUnitDeploymentModeSwitchFinished{{}, leader, 0}); }},
        {"CarrierCollectUnits", [&] { squad.ActivateLeaderVoice(Voice::CarrierCollectUnits); }},
        {"CarrierFreeUnits", [&] { squad.ActivateLeaderVoice(Voice::CarrierFreeUnits); }},
        {"ActivateSkill", [&] { squad.ActivateLeaderVoice(Voice::ActivateSkill); }},
        {"Death", [&] { Tell(EventOnUnitDeath{{{}, leader}}); }},
    };
    for (const auto& [name, happens] : moments) {
      const std::string line = name;
      // The two endings cover all four deployment lines. They are skipped for a leader that can't
      // deploy, since it has no UnitDeployment.
      if (line.ends_with("Deployed") || line.ends_with("ToDefault"))
        if (!_battle.State().Has<UnitDeployment>(leader)) continue;
      // The card is a plain character pointer, and the std::string makes this compare text instead
      // of addresses.
      if (line.starts_with("Carrier") && card != std::string("usa_carrier")) continue;
      happens();
      // Exactly one line may be heard, so both silence and a second line fail the test.
      EXPECT_THAT(Heard(), ElementsAre(Format("{0}/{1}", speaker, line)));
    }
  }
}

// The first squad is shot at while the other one speaks. Its warning has to wait for that line to
// end, must not be repeated while the attack lasts, and comes again after a pause.
TEST_F(VoicesTest, ASquadWarnsOnceInAnAttackAsSoonAsNobodyElseIsSpeaking) {
  // The length of 1.5 seconds keeps the Select line playing throughout the first second of
  // shooting.
  Mixer::LoadBank("Voices", R"({"events": {
      "event:/VOICE/usa_infantry/Select": {"length": 1.5, "tracks": [{}]},
      "event:/VOICE/usa_infantry/UnderAttack": {"tracks": [{}]}}})");
  const auto squad = Add("usa_infantry");
  const auto other = Add("usa_infantry");
  // Heard runs half a second, so there are two hits per second: shootFor(20) deals 40 hits and
  // still expects a single warning.
  const auto shootFor = [&](int seconds) {
    std::vector<std::string> all;
    for (int i = 0; i < 2 * seconds; ++i) {
      Hit(squad->TryGetSquadLeader()->Entity(), 5);
      for (const auto& line : Heard()) all.push_back(line);
    }
    return all;
  };
  other->TrySelect(false);
  // Select was asked for before the first hit and is collected here. The warning is still held
  // back when this second is over.
  EXPECT_THAT(shootFor(1), ElementsAre("usa_infantry/Select"));
  EXPECT_THAT(shootFor(20), ElementsAre("usa_infantry/UnderAttack"));
  // These 16 seconds without a hit are long enough for the next one to count as a new attack.
  _battle.RunFor(16);
  EXPECT_THAT(shootFor(2), ElementsAre("usa_infantry/UnderAttack"));
  Mixer::UnloadBank("Voices");
}

TEST_F(VoicesTest, NobodySpeaksOnAfterTheBattle) {
  // A line of 60 seconds can't end by itself within the test, so only the unloading of the battle
  // can silence it.
  Mixer::LoadBank("Voices", R"({"events": {"event:/VOICE/usa_infantry/Select": {"length": 60, "tracks": [{}]}}})");
  Output output;
  // Must be kept in a variable for the whole test, and is destroyed before the output it refers
  // to.
  const auto connection = Mixer::Connect(output);
  Add("usa_infantry")->TrySelect(false);
  _battle.RunFor(1);
  EXPECT_EQ(output.count, 1);
  _battle.Unload();
  // Half a second of frames lets the mixer report its voices again after the unloading. Without a
  // new Play call the count would keep its old value.
  Frames(5, 100ms);
  EXPECT_EQ(output.count, 0);
  Mixer::UnloadBank("Voices");
}

}  // namespace
}  // namespace game::views
