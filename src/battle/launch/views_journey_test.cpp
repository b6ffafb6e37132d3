// What the views show of a player's doings in a launched battle.
#include <gmock/gmock.h>

#include <set>

#include "battle/camera/home_camera_controller.h"
#include "battle/contracts/map_settings_holder.h"
#include "battle/effects/precipitation_manager.h"
#include "battle/views/construction_visuals.h"
#include "battle/views/skill_aim.h"
#include "battle/views/unit_path.h"
#include "battle/views/view_helpers.h"
#include "client/testing/battle_journey.h"
#include "meta/server/meta_server.h"
#include "platform/assets/assets.h"
#include "platform/core/id_hash.h"
#include "platform/graphics/sprite.h"
#include "platform/input/mouse.h"
#include "platform/lockstep/transform.h"
#include "platform/scene/scenes.h"
#include "platform/ui/screen.h"
#include "platform/world/model.h"
#include "protomodel/all_messages.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/commands.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/recruitment.h"

namespace game::views {
namespace {

using namespace simulation;
using namespace std::chrono_literals;
using ::testing::Contains;
using ::testing::IsSupersetOf;
using ::testing::Not;

// Fixture for tests that look at views in a running battle. They change the simulation through
// Stage(), read it through Frame(), and then wait until the views have followed. Begin gives a
// battle whose bots give no orders; a test that needs just the scenery can call StartBattle alone.
class ViewsJourney : public BattleJourney {
 protected:
  static PlayerRef Me() { return Game().LocalPlayers().front(); }

  // Puts a squad on the field directly, with no recruitment and no cost. The height of `position`
  // is dropped, and the destination equals the place, so the squad has nowhere to march and stays
  // in the picture.
  static EntityRef AddSquad(const std::string& card, const Vector3& position) {
    const FPVector3 place{ToFP(position.x), 0, ToFP(position.z)};
    return InstantiateUnitSquad(Stage(), {AssetIdOf("Battle/Units/" + card + "/Squad")},
                                {.player = Me(), .position = place, .destination = place});
  }

  void Begin() {
    StartBattle();
    // The globals are changed after the battle has got going, not while it is still being set up.
    Until([] { return Frame().Globals<Globals>().gameState == GameState::Battle; });
    // An order from a bot could move or fight the squads that a test has placed.
    Stage().Globals<Globals>().freezeBotLogic = true;
  }

  void TearDown() override {
    // The pointer leaves while the battle still exists, so no hover or press is left for the next
    // test.
    Mouse::Leave();
    BattleJourney::TearDown();
  }
};

// Selects two squads with a dragged frame, gives them one order with the secondary button, and
// waits for the lines to come and go.
TEST_F(ViewsJourney, AnOrderDrawsALineFromEachSelectedSquadForAWhile) {
  Start({.player = "veteran"});
  // Changed before Begin, since the battle is started from the profile as it then is.
  MetaServer::Profile()->inventory->cards.At("usa_tank")->skin = "usa_tank_winter";
  Begin();
  const Vector3 field{24, 0, -34};
  camera::HomeCameraController::Instance()->LookAt(field, true, true);
  // The squads stand 8 units to either side of the point the camera looks at, so a frame around
  // the middle of the screen takes in both.
  AddSquad("usa_infantry", field + Vector3{-8, 0, 0});
  AddSquad("usa_tank", field + Vector3{8, 0, 0});
  Wait(2s);

  const auto middle = Screen::Size() * 0.5f;
  // The drag starts at a quarter of the screen and ends at three quarters. On 1920 by 1080 that is
  // from (480, 270) to (1440, 810).
  Mouse::Move(middle * 0.5f);
  Mouse::Press();
  // The pointer moves in steps with time between them, so that frames see a drag under way and not
  // a single jump.
  for (const float part : {0.6f, 1.0f, 1.5f}) {
    Wait(80ms);
    Mouse::Move(middle * part);
  }
  Wait(80ms);
  Mouse::Release();
  Wait(400ms);
  // The order goes to where the drag ended, as the pointer hasn't moved since.
  Mouse::Press(PointerButton::Secondary);
  Mouse::Release(PointerButton::Secondary);
  // Two lines also prove that the frame caught both squads.
  Until([] { return Scenes::FindComponents<UnitPath>().size() == 2; }, "two lines");
  Picture("views_order");
  Until([] { return Scenes::FindComponents<UnitPath>().empty(); }, "the lines to go");
}

// Sends a real recruit command, since AddSquad would skip the landing that the mark belongs to.
TEST_F(ViewsJourney, ALandingIsMarkedUntilTheSquadIsDown) {
  Start({.player = "veteran"});
  Begin();
  const Vector3 field{24, 0, -34};
  camera::HomeCameraController::Instance()->LookAt(field, true, true);
  // Enough supply that the price doesn't hold up the recruitment.
  TryGetPlayerState(Stage(), Me())->supply = 1000;
  TargetedRecruitSquadCommand command;
  command.creatorRef = TryGetRecruiterRef(Frame(), Me());
  command.squadHash = IdHash("usa_machine_gun");
  command.target = {ToFP(field.x), 0, ToFP(field.z)};
  Game().SendCommand(command);
  // The mark is awaited before its end is: without this, the last wait would pass at once if no
  // mark ever came.
  Until([] { return !!Scenes::FindComponent<SkillAim>(); }, "the mark");
  Wait(1500ms);
  Picture("views_landing");
  Until([] { return !Scenes::FindComponent<SkillAim>(); }, "the mark to go");
}

// Builds on a free construction point and checks that the scaffolding lasts until the building is
// finished.
TEST_F(ViewsJourney, ABuildingGrowsInItsScaffolding) {
  Begin();
  EntityRef site;
  // Tries the free points in turn until one accepts the building. A refused point leaves `site`
  // empty, so the loop goes on; once it is set, the rest are passed over.
  for (const auto [entity, point] : Frame().Filter<ConstructionPoint>())
    if (!site && !Frame().IsValid(point.construction)) {
      // The point becomes the player's before the command is processed in that player's name.
      Stage().Set(entity, PlayerComponent{Me()});
      if (ConstructBuildingByIdCommand::Process(Stage(), Me(), entity, IdHash("usa_pillbox"), true)) site = entity;
    }
  // Everything below reads components of the site, so the test stops here if no point accepted.
  ASSERT_TRUE(site);
  const auto place = ToVector3(Frame().Get<Transform3D>(site)->position);
  camera::HomeCameraController::Instance()->LookAt(place, true, true);
  AddSquad("usa_anti_tank_gun", place + Vector3{-10, 0, -6});
  AddSquad("usa_carrier", place + Vector3{10, 0, -6});
  Until([] { return !!Scenes::FindComponent<ScaffoldingPoolObject>(); }, "the scaffolding");
  Wait(5s);
  Picture("views_construction");
  Until([] { return !Scenes::FindComponent<ScaffoldingPoolObject>(); }, "the scaffolding to go");
  // Scaffolding could also vanish with a lost building; this tells the two apart.
  EXPECT_TRUE(Frame().Get<Building>(Frame().Get<ConstructionPoint>(site)->construction)->isBuilt);
}

// Checks the winter look in models, minimap, scene and snowfall, and that the winter scene leaves
// with the battle.
TEST_F(ViewsJourney, WhoeverReturnsFindsTheMapsInWinter) {
  Start({.player = "returning"});
  StartBattle();
  // Gathers the names in a set, so a model that stands on the map many times counts once.
  const auto namesOf = [](const auto& components) {
    std::set<std::string> names;
    for (const auto& component : components) names.insert(component->ModelName());
    return names;
  };
  const auto models = namesOf(Scenes::FindComponents<Model>());
  EXPECT_THAT(models, IsSupersetOf({"house+under_snow", "usa_headquarters+under_snow", "gull+crow", "usa_soldier"}));
  // Whole names are compared: "house+under_snow" doesn't count as "house", so this fails if a
  // single house kept its summer model.
  EXPECT_THAT(models, Not(Contains("house")));
  EXPECT_EQ(BattleServices::Get<battle::IMapSettingsHolder>()->MinimapBackground(),
            Assets::Load<Sprite>("minimap:Coastlane+Winter").Result());
  EXPECT_TRUE(Scenes::Find("Winter"));
  EXPECT_TRUE(Scenes::FindComponent<effects::PrecipitationManager>());
  Picture("views_winter");
  LeaveBattle();
  EXPECT_FALSE(Scenes::Find("Winter"));
}

}  // namespace
}  // namespace game::views
