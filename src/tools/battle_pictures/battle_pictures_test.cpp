// The pictures are for people to look at, in build/player-data/pictures. The tests only see to it that they are made.
#include <gmock/gmock.h>

#include <fstream>
#include <nlohmann/json.hpp>

#include "battle/content/testing/all_maps.h"
#include "battle/land/map_land.h"
#include "battle/views/squad_view.h"
#include "battle/views/testing/watched_battle.h"
#include "battle/views/unit_view.h"
#include "battle/views/view_helpers.h"
#include "framework/testing/test_log.h"
#include "platform/core/json_document.h"
#include "platform/device/application.h"
#include "platform/picture/window.h"
#include "platform/scene/template.h"
#include "platform/storage/files.h"
#include "platform/ui/screen.h"
#include "platform/world/camera.h"
#include "simulation/buildings/building.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/players.h"
#include "simulation/skills/commands.h"
#include "simulation/skills/general.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/weapon.h"

namespace game::views {
namespace {

using namespace simulation;
using namespace std::chrono_literals;

constexpr auto kSmoothFrame = 33ms;

// Holds a hidden window, one battle at a time and the camera in it. Start has to come first, as
// the other methods go through _battle and _camera unchecked, and a second Start replaces the
// battle of the first. A test also fails if anything is left in the log at its end.
class BattlePictures : public ::testing::Test {
 protected:
  BattlePictures() {
    TestLog::Install().Clear();
    Screen::SetSize({1280, 720});
  }
  void TearDown() override { EXPECT_EQ(TestLog::Install().Text(), ""); }

  WatchedBattle& Start(const Matchup& matchup) {
    _battle.reset();
    _battle.emplace(WatchedBattle::Options{.matchup = matchup});
    land::RegisterLandClasses();
    _camera = GameObject::Create("Camera")->AddComponent<Camera>();
    const auto land = GameObject::Create("Land")->AddComponent<land::MapLand>(matchup.map);
    // The battle stands still while the land is painted, so that none of it is missed, however
    // many frames the painting takes. Only then does it run on to the battle state.
    _battle->Game().SetPaused(true);
    _battle->RunUntil([&] { return land->IsPainted(); }, 1ms);
    _battle->Game().SetPaused(false);
    _battle->RunUntil([&] { return IsInBattleState(_battle->State()); });
    return *_battle;
  }

  void Take(const std::string& name, const Vector3& target, float distance = 100,
            WorldQuality quality = WorldQuality::High) {
    const auto eye = _camera->GetTransform();
    // The angles come first, because Forward depends on them: the eye then backs off from the
    // target along its own line of sight, which puts the target in the middle. Close pictures,
    // below 80, are taken at a flatter angle.
    eye->SetAngles({distance < 80 ? 40.0f : 48.0f, 24, 0});
    eye->SetPosition(Vector3{target.x, 0, target.z} - eye->Forward() * distance);
    // The quality is shared by all pictures, so each sets its own, or one after a "_low" would be
    // low as well. The short frame lets camera and quality take effect before the capture.
    WorldSettings::SetQuality(quality);
    _battle->RunFrame(1ms);
    const auto folder = Application::PersistentDataFolder() / "pictures";
    std::filesystem::create_directories(folder);
    std::ofstream(folder / (name + ".png"), std::ios::binary) << Screen::Capture()->ToPng();
  }

  // The seen unit around which most weapons have just fired, and their number.
  std::pair<Vector3, int> BiggestFight() const {
    const auto& frame = _battle->State();
    std::vector<Vector3> shooters;
    for (const auto [entity, weapon] : frame.Filter<Weapon>()) {
      // Counts a weapon that has fired at some time and whose target still exists, so a unit with
      // two such weapons is in the list twice.
      const auto unit = _battle->Updater().GetView<UnitView>(weapon.owner);
      if (unit && unit->IsVisibleOnMap() && weapon.lastFireTime > 0 && frame.IsValid(weapon.target))
        shooters.push_back(unit->GetTransform()->Position());
    }
    std::pair<Vector3, int> best;
    // Each shooter is tried as the centre, and he counts himself. With shooters at 0, 20 and 40 on
    // a line the one at 20 has all three within 32 and wins with 3 and the mean place 20; the one
    // at 0 has only two. The first of equals stays, and without shooters the number is 0.
    for (const auto& center : shooters) {
      std::pair<Vector3, int> near;
      for (const auto& other : shooters)
        if (Distance(center, other) < 32) near = {near.first + other, near.second + 1};
      if (near.second > best.second) best = {near.first / static_cast<float>(near.second), near.second};
    }
    return best;
  }

  Vector3 OwnHeadquarters() const {
    const auto headquarters = _battle->State().Globals<Globals>().teams[0].state.headquartersRef;
    return _battle->Updater().GetView(headquarters)->GetTransform()->Position();
  }

 private:
  // Declared before the battle, so that it is destroyed after it.
  const std::unique_ptr<Window> _window = Window::OpenHidden();
  std::optional<WatchedBattle> _battle;
  Ref<Camera> _camera;
};

class MapPictures : public BattlePictures, public ::testing::WithParamInterface<std::string> {};

TEST_P(MapPictures, ShowOpeningFightAndEnd) {
  const auto& map = GetParam();
  auto& battle = Start({.map = map, .seed = 4});
  const auto take = [&](const std::string& moment, const Vector3& target) {
    Take(map + "_" + moment, target);
    Take(map + "_" + moment + "_low", target, 100, WorldQuality::Low);
  };
  battle.RunFor(10);
  const auto home = OwnHeadquarters() * 0.8f;
  take("opening", home);

  auto lastFight = home;
  // Each round waits for a bigger fight: 10 weapons, then 15, then 20. The loop ends when RunUntil
  // gives up on the next number. The pictures have the same names in each round, so those of the
  // last and biggest fight remain.
  for (int wanted = 10; battle.RunUntil([&] { return BiggestFight().second >= wanted; }, 300ms); wanted += 5) {
    lastFight = BiggestFight().first;
    battle.RunFor(2, kSmoothFrame);
    take("fight", lastFight);
    Take(map + "_close", lastFight, 55);
  }
  // Still equal if no fight of ten weapons has come about, and then the test fails.
  EXPECT_NE(lastFight, home);
  take("end", lastFight);
}

// The map's name becomes part of the test's name, where GoogleTest takes only letters, digits and
// underscores.
INSTANTIATE_TEST_SUITE_P(Maps, MapPictures, ::testing::ValuesIn(battle::AllMaps()),
                         [](const auto& info) { return info.param; });

TEST_F(BattlePictures, ShowEverySkill) {
  const Vector3 target{0, 0, 0};
  for (const auto* const general : {"usa_general_scout", "usa_general_supply", "usa_general_air",
                                    "germany_general_assault", "germany_general_defence", "germany_general_sky"}) {
    auto& battle = Start({.generals = {general}});
    auto& frame = battle.Stage();
    frame.Globals<Globals>().freezeBotLogic = true;
    frame.Globals<Globals>().freezeVictoryPoints = true;
    const PlayerRef player(0);
    SkillInput input{.direction = {0, 1}};
    for (const auto [entity, point] : frame.Filter<CapturePoint>())
      if (point.idForFirstPlayer == CapturePointId::strategyB) input.targetRef = entity;

    const auto skills = frame.Get<SkillStates>(TryGetPlayerAvatarRef(frame, player))->skillStates;
    // The ids are copied out first, because the battle runs on inside the next loop and may change
    // the list in the frame.
    std::vector<std::int32_t> ids;
    for (const auto [id, state] : frame.Resolve(skills)) ids.push_back(id);
    for (const auto id : ids) {
      battle.AddSquad("usa_infantry", 0, {-3, 0, -5});
      battle.AddSquad("usa_carrier", 0, {5, 0, -9});
      battle.RunFor(25, 250ms);
      // Filled up for each skill, so that the price of the one before doesn't matter.
      TryGetPlayerState(frame, player)->battlePoints = 100;
      ActivateSkillCommand command;
      command.skillHashCode = id;
      command.skillInput = input;
      command.Execute(frame, player);
      battle.RunFor(3.4f, kSmoothFrame);
      Take(GetSkillDataByHashcode(frame, id)->id.id, target, 90);
    }
  }
}

std::vector<std::string> SquadsOf(const std::string& nation) {
  const auto json = ParseJson(ReadFile(Application::ContentFolder() / "Battle/Units" / (nation + ".json")));
  std::vector<std::string> squads;
  // The parent of the address is "Battle/Units/usa_tank", and its last part is the squad's name,
  // "usa_tank".
  for (const std::string address : json["Recruits"]["info"]["squads"])  // "Battle/Units/usa_tank/Recruit"
    squads.push_back(std::filesystem::path(address).parent_path().filename());
  return squads;
}

TEST_F(BattlePictures, ShowEveryUnit) {
  auto& battle = Start({});
  battle.Stage().Globals<Globals>().freezeBotLogic = true;
  for (const auto& [player, nation] : {std::pair{0, "usa"}, {1, "germany"}}) {
    const auto squads = SquadsOf(nation);
    for (std::size_t i = 0; i < squads.size(); ++i) {
      // Spreads the squads evenly from -28 on: six of them stand at -28, -18, -8, 2, 12 and 22, so
      // 32 is never reached.
      const float x = -28 + 60 * static_cast<float>(i) / static_cast<float>(squads.size());
      battle.AddSquad(squads[i], player, {x, 0, player == 0 ? -11.0f : 11.0f});
    }
  }
  for (int moment = 1; moment <= 4; ++moment) {
    // The waits grow, so the pictures show the battle after 2.5, 7.5, 15 and 25 seconds.
    battle.RunFor(2.5f * static_cast<float>(moment), kSmoothFrame);
    Take(Format("units_{0}", moment), {}, 85);
    Take(Format("units_{0}_close", moment), {-20, 0, 0}, 55);
  }
}

}  // namespace
}  // namespace game::views
