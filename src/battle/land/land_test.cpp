// The pictures that these tests take lie in build/player-data/pictures, to be looked at.
#include <gmock/gmock.h>

#include <fstream>
#include <nlohmann/json.hpp>

#include "battle/content/testing/all_maps.h"
#include "battle/effects/effect_projectile_controller.h"
#include "battle/effects/ignition.h"
#include "battle/effects/precipitation_manager.h"
#include "battle/land/land_layout.h"
#include "battle/land/testing/stage.h"
#include "platform/assets/drawn_pictures.h"
#include "platform/core/json_document.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/picture/window.h"
#include "platform/storage/files.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/screen.h"
#include "platform/world/collider.h"
#include "platform/world/ground_mark.h"
#include "platform/world/models.h"

namespace game::land {
namespace {

using namespace std::chrono_literals;

// Makes the folder when needed and replaces an older picture of the same name. Binary mode keeps
// the PNG's bytes from being altered as line ends.
void Save(const Texture& picture, const std::string& name) {
  const auto folder = Application::PersistentDataFolder() / "pictures";
  create_directories(folder);
  std::ofstream(folder / (name + ".png"), std::ios::binary) << picture.ToPng();
}

// Works through the main camera, which must still look as it did when the picture was taken, and
// the point must be in view. Screen points count y from the bottom and pictures count rows from
// the top, hence the flip: y 0 is row 719 of 720.
Color32 PixelAt(const Texture& picture, const Vector3& point) {
  const auto pixel = Camera::Main()->WorldToScreenPoint(point);
  return picture.Pixels()[picture.IndexOf(static_cast<int>(pixel.x), picture.Height() - 1 - static_cast<int>(pixel.y))];
}

int Brightness(Color32 color) { return color.r + color.g + color.b; }

class WorldPictureTest : public ::testing::Test {
 protected:
  // The window is a member, so it is open before this body runs and outlives the Scenes::Clear in
  // the destructor.
  WorldPictureTest() { Screen::SetSize({1280, 720}); }
  ~WorldPictureTest() override { Scenes::Clear(); }

  static std::shared_ptr<Texture> Take(const std::string& name, WorldQuality quality = WorldQuality::High) {
    WorldSettings::SetQuality(quality);
    Frames(1);
    auto picture = Screen::Capture();
    Save(*picture, name + (quality == WorldQuality::High ? "" : "_" + ToLower(ToString(quality))));
    return picture;
  }

  const std::unique_ptr<Window> _window = Window::OpenHidden();
};

TEST(LandLayoutTest, NothingTallStandsWhereUnitsWalk) {
  for (const auto& map : battle::AllMaps()) {
    const auto land = LandLayout::Of(map);
    for (const auto& prop : land.scenery) {
      const Vector2 point{prop.position.x, prop.position.z};
      // True within 1 of a collider that isn't terrain. The slack leaves room for plants that the
      // jitter has moved past their collider's edge.
      const auto holds = [&](const auto& one) {
        return one.layer != Layers::kTerrain && one.area.DistanceTo(point) < 1;
      };
      const bool isLow = prop.model == "deck" || prop.model == "parapet" || prop.model == "rails";
      EXPECT_TRUE(isLow || land.DistanceOutside(point) > 0 || std::ranges::any_of(land.obstacles, holds))
          << map << ": " << prop.model << " at " << point.x << ", " << point.y;
    }
  }
}

TEST(LandLayoutTest, NoHouseHasLeftItsMarkWhereAScenarioHasNone) {
  const auto countHouses = [](const LandLayout& land) {
    return std::ranges::count_if(land.places, [](const Prop& place) { return place.model.starts_with("house"); });
  };
  const auto map = LandLayout::Of("Coastlane");
  const auto scenario = LandLayout::Of("Coastlane", "Chapter1");
  EXPECT_EQ(countHouses(scenario), 0);
  // Each house accounts for one area in the walls, so the scenario must have fewer by just the
  // number of the map's houses. An area left over would darken the ground where no house stands.
  EXPECT_EQ(scenario.walls.size() + static_cast<std::size_t>(countHouses(map)), map.walls.size());
}

TEST(LandLayoutTest, EveryBattleBeginsAtTheOwnHeadquarters) {
  const auto looks = ParseJson(ReadFile(Application::ContentFolder() / "VisualConfig/Maps.json")).at("_resources");
  for (const auto& map : battle::AllMaps()) {
    const auto land = LandLayout::Of(map);
    for (const auto& seat : looks.at(map).at("_mapViewSettingsEntries")) {
      const auto& view = seat.at("_mapViewData").at("_cameraViewData").at("_position");
      // The headquarters must belong to the seat's team and stand within 25 of the camera,
      // measured in space and so with the camera's height included.
      const auto isNear = [&](const Prop& place) {
        return place.model == "headquarters" && place.team == seat.at("_teamIndex") &&
               Distance(place.position, {view.at(0), view.at(1), view.at(2)}) < 25;
      };
      EXPECT_TRUE(std::ranges::any_of(land.places, isNear)) << map << ": " << seat;
    }
  }
}

TEST(LandLayoutTest, GapsInARiverAreBridgesWhicheverWayItRuns) {
  for (const auto* const map : {"ThreeBridges", "RiverPort"}) {
    const auto land = LandLayout::Of(map);
    // The river's pieces must have been joined into one water, with a bridge for each of its three
    // gaps.
    EXPECT_EQ(land.waters.size(), 1u) << map;
    ASSERT_EQ(land.bridges.size(), 3u) << map;
    for (const auto& bridge : land.bridges) {
      // The bed runs on below the deck, while 0.1 past the deck's end the ground is exactly 0, the
      // level that units walk on.
      EXPECT_LT(land.HeightAt(bridge.center), LandLayout::kWaterLevel) << map;
      EXPECT_EQ(land.HeightAt(bridge.PointAt({0, bridge.half.y + 0.1f})), 0) << map;
    }
  }
}

TEST(MapLandTest, WithoutAScreenRaysFindTheGroundAndFencesCanBeKnockedOver) {
  GameObject::Create("Land")->AddComponent<MapLand>("ThreeBridges");
  const auto hit = Raycasts::Nearest({{5, 50, -30}, -kVectorUp}, Layers::GetMask({"Terrain"}));
  ASSERT_TRUE(hit);
  EXPECT_NEAR(hit->point.y, 0, 1e-4);
  EXPECT_EQ(hit->object->Tag, "Ground");
  const auto fence = MapLand::ColliderObject(7);
  EXPECT_EQ(fence->Tag, "DamageableProp");
  EXPECT_THAT(fence->GetComponentsInChildren<MeshRenderer>(), ::testing::SizeIs(10));
  // The lookup found an object for 7 until now. Once the scene is cleared it must come back empty.
  Scenes::Clear();
  EXPECT_FALSE(MapLand::ColliderObject(7));
}

// Positions and frame counts matter here: the test below reads pixels at fixed points, and the
// effects are caught at certain ages.
void StageFight(Stage& stage) {
  for (const auto& place : LandLayout::Of("ThreeBridges").places)
    stage.Put(place.model, {place.position.x, place.position.z}, place.yaw)->SetProperty(PropertyId("_Letter"), 1);
  const auto squad = [&](const std::string& nation, Vector2 at, float yaw) {
    // std::exchange hands out the old x and steps it on, so the four stand at -2.7, -0.9, 0.9 and
    // 2.7, centred on the squad's point.
    for (float x = -2.7f; const auto* const member : {"_soldier", "_gunner", "_soldier", "_bazookaman"})
      stage.Put(nation + member, at + Vector2{std::exchange(x, x + 1.8f), 0}, yaw);
  };
  squad("usa", {-2, -18}, 0);
  squad("usa", {-3, -4}, 5);
  squad("germany", {2, 18}, 180);
  squad("germany", {-18, 11}, 170);
  stage.Put("usa_heavy_tank", {8, -26}, 5);
  stage.Put("usa_artillery", {-12, -29}, 60);
  stage.Put("usa_scout_car", {-23, -10}, 20);
  stage.Put("germany_super_heavy_tank", {-7, 24}, 175);
  stage.Put("germany_tank", {13, 13}, 215)->SetDamage(1);
  stage.Effect("Fire", {13, 2.2f, 13});
  stage.Effect("Explosion", {-8, 0, -24});
  const auto ring = GameObject::Create("Ring")->AddComponent<GroundMark>();
  ring->Size = {18.5f, 18.5f};
  ring->BandWidth = 0.8f;
  ring->BaseColor = Stage::kBlue;
  ring->Properties.Set(PropertyId("_fill"), 0.7f);
  stage.Fog({-2, -14}, 48);
  // The fire and the fog get time to develop, and the later effects start afterwards so as to be
  // caught young: at the end the second explosion is 18 frames old and the muzzle flash 4.
  Frames(180);
  stage.Effect("Explosion", {-12, 0, 15});
  Frames(14);
  stage.Effect("CannonMuzzle", {}, stage.Put("usa_tank", {5, -11}, -15)->FindPart("Muzzle"));
  stage.Effect("SmallExplosion", {-16, 0, -10});
  Frames(4);
}

TEST_F(WorldPictureTest, AllQualitiesShowTeamsShadowsAndFog) {
  Stage stage("ThreeBridges");
  StageFight(stage);
  for (const auto quality : {WorldQuality::High, WorldQuality::Medium, WorldQuality::Low}) {
    stage.Look({2, -4.5f}, 47, 30, 36);
    Take("fight_close", quality);
    stage.Look({-6, -3}, 98);
    const auto picture = Take("fight", quality);

    // Both points lie 9.25 from the origin, half the ring's size. The first is at the bottom, 0.5
    // of the way round clockwise and within the fill of 0.7; the second is at the upper left,
    // 0.875 of the way round and so unfilled.
    const auto onRing = PixelAt(*picture, {0, 0.12f, -9.25f});
    const auto inGap = PixelAt(*picture, {-6.54f, 0.12f, 6.54f});
    EXPECT_GT(onRing.b, onRing.r + 100) << "the ring is filled clockwise from the top";
    EXPECT_LT(inGap.b, inGap.r + 20);
    const auto water = PixelAt(*picture, {-25, -0.7f, 0});
    EXPECT_GT(water.b, water.r + 60);
    // Shadow and fog are tested as ratios to brighter ground in the same picture, so that one
    // limit can serve all three qualities. The fogged yard lies 49 from the point given to Fog
    // with 48, the sunny one 14.
    const auto sunnyYard = Brightness(PixelAt(*picture, {12, 0, -13}));
    EXPECT_LT(Brightness(PixelAt(*picture, {-21, 0, -19})), Brightness(PixelAt(*picture, {-21, 0, -14.5f})) * 4 / 5)
        << "the mill's shadow on a field";
    EXPECT_LT(Brightness(PixelAt(*picture, {-12, 0, 34})), sunnyYard * 3 / 4) << "a yard in the fog";
  }
}

TEST_F(WorldPictureTest, TheLandFillsThePictureAtEveryMapsEdge) {
  for (const auto& map : battle::AllMaps()) {
    Stage stage(map);
    stage.Effect("Weather/Clouds", {});
    auto& camera = stage.Look({80, 85}, 150);
    // Magenta is taken as a colour that the land doesn't have, so a single such pixel means that
    // the camera saw past the ground.
    camera.Background = {1, 0, 1, 1};
    EXPECT_EQ(std::ranges::count(Take(map + "_corner", WorldQuality::Low)->Pixels(), Color32{255, 0, 255, 255}), 0)
        << map;
    stage.Look({-35, -15}, 150);
    Take(map);
    Save(*New<Texture>(map, PictureSchemes::Draw("map:" + map)), map + "_preview");
    Save(*New<Texture>(map, PictureSchemes::Draw("minimap:" + map)), map + "_minimap");
  }
}

TEST_F(WorldPictureTest, EveryEffectShowsSomething) {
  Stage stage("Coastlane");
  auto& camera = stage.Look({}, 30);
  camera.Subject = GameObject::Create("Subject")->GetTransform();
  camera.Background = {0.45f, 0.58f, 0.32f, 1};
  const auto picture = camera.RenderToTexture(200, 200);
  // Eight columns and four rows of 200 pixels have room for 32 effects; the list has 30.
  const auto sheet = New<Texture>("Effects", 1600, 800);
  // The number is how many frames run before the capture, so one effect can be shown at several
  // ages, as Explosion is at 6, 20 and 45.
  const std::pair<const char*, int> effects[] = {
      {"SmallExplosion", 14},   {"Explosion", 6},    {"Explosion", 20}, {"Explosion", 45},
      {"BigExplosion", 18},     {"ArmourHit", 10},   {"Ricochet", 5},   {"Dust", 14},
      {"CannonMuzzle", 4},      {"RocketMuzzle", 5}, {"Fire", 200},     {"Exhaust", 90},
      {"BuildingCollapse", 30}, {"Splinters", 20},   {"Heal", 70},      {"RankUp", 28},
      {"ClickMove", 14},        {"ClickAttack", 14}, {"Radiowave", 8},  {"BuffUp", 70},
      {"BuffDown", 70},         {"BuffShield", 80},  {"Stunned", 70},   {"Sparks", 12},
      {"GroundFire", 150},      {"GasCloud", 5},     {"Sparkles", 90},  {"Flames", 150},
      {"SignalSmoke", 150},     {"Flare", 70}};
  for (int index = 0; const auto& [name, frames] : effects) {
    const auto effect = stage.Effect(name, {}, camera.Subject);
    // These are GroundFire, GasCloud, Sparkles and Flames, spread over the ground. The indices
    // follow the list's order, so an entry inserted before them shifts the range.
    if (index >= 24 && index < 28) effect->GetTransform()->SetLocalScale({10, 1, 10});
    Frames(frames);
    camera.Capture();
    const auto pixels = picture->Pixels();
    EXPECT_LT(std::ranges::count(pixels, Color32::From(camera.Background)), std::ssize(pixels) - 10) << name;
    // The rows are copied one by one, because the sheet is wider than a picture. Index 9 goes to
    // column 1 of row 1, at (200, 200).
    for (int row = 0; row < 200; ++row)
      std::ranges::copy(pixels.subspan(picture->IndexOf(0, row), 200),
                        &sheet->Edit()[sheet->IndexOf(index % 8 * 200, index / 8 * 200 + row)]);
    // Otherwise this effect could still show in the next one's picture.
    Destroy(effect);
    ++index;
  }
  Save(*sheet, "effects");
}

void AddWeather(Stage& stage, const std::string& name, const Camera& camera) {
  const auto eye = camera.GetTransform()->Position();
  // Cells are 24 wide. The floor matters below zero: -30 lies in cell -2, where a cast alone would
  // give -1.
  const auto cell = [](float coordinate) { return static_cast<int>(std::floor(coordinate / 24)); };
  // The change of cell is raised by hand for the camera's position. An effect without a
  // GridHandler is only placed.
  if (const auto grid = stage.Effect(name, {})->GetComponent<effects::GridHandler>())
    grid->onPlayerGridChange.Raise({cell(eye.x), cell(eye.y), cell(eye.z)});
}

TEST_F(WorldPictureTest, WeatherGlowsRibbonsAndZonesEachChangeThePicture) {
  Stage stage("RiverPort");
  const auto& camera = stage.Look({-20, 0}, 60);
  const auto tank = stage.Put("usa_tank", {-20, 0}, 120);
  // The additions run one by one in the loop below and stay in the scene. As the picture before is
  // taken anew each time, an earlier addition can't pass for the newest one.
  const std::pair<const char*, std::function<void()>> additions[] = {
      {"coat", [&] { tank->SetProperty(PropertyId("_CoatColor"), Color{0.8f, 0.7f, 0.45f, 1}); }},
      {"ribbon",
       [&] {
         stage.Effect("FlyingSpark", {-26, 1, 10})
             ->GetComponentInChildren<effects::EffectProjectileController>()
             ->PlayAnimation({}, {});
       }},
      {"glow",
       [&] {
         const auto glow = stage.Effect("Ignition", {})->GetComponent<effects::Ignition>();
         glow->SetTarget(stage.Put("germany_tank", {-28, 6})->GetTransform());
         glow->Play();
       }},
      {"zone and path",
       [&] {
         Instantiate(LoadTemplate("Signs", R"({"position": [-30, 0, -4], "rotation": [0, 30, 0],
           "GroundMark": {"shape": "Rectangle", "size": [6, 12], "color": [1, 0.3, 0.2], "insideAlpha": 0.2},
           "LineRenderer": {"positions": [[-18, 0.2, -3], [-12, 0.2, -8], [-4, 0.2, -2]], "flat": true, "dashLength": 1.5}})"));
       }},
      {"rain", [&] { AddWeather(stage, "Weather/Rain", camera); }},
      {"snow", [&] { AddWeather(stage, "Weather/Snow", camera); }}};
  for (const auto& [name, add] : additions) {
    const auto before = Take("additions");
    add();
    Frames(1, std::chrono::milliseconds(200));
    Frames(1, std::chrono::milliseconds(1));
    const auto after = Take("additions");
    // Brightness runs from 0 to 765, and a pixel counts when it changed by more than 110. More
    // than 100 of the 921600 pixels must do so.
    int changed = 0;
    for (std::size_t i = 0; i < after->Pixels().size(); ++i)
      changed += std::abs(Brightness(after->Pixels()[i]) - Brightness(before->Pixels()[i])) > 110;
    EXPECT_GT(changed, 100) << name;
  }
}

// The shaders' clock starts anew after a while.
TEST_F(WorldPictureTest, WaterCloudsAndWeatherNeverJump) {
  Stage stage("RiverPort");
  const auto& camera = stage.Look({-30, 100}, 110, 20, -10);
  // Captures 2 ms before and 2 ms after the given time and sums up the differences. The first
  // frame spans all the time since the last call, so the times must rise from call to call.
  const auto changeAt = [](std::chrono::nanoseconds time) {
    FrameLoop::RunFrame(time - GameTime::SinceStart() - 2ms);
    const auto before = Screen::Capture();
    FrameLoop::RunFrame(4ms);
    const auto after = Screen::Capture();
    int change = 0;
    for (std::size_t i = 0; i < after->Pixels().size(); ++i)
      change += std::abs(Brightness(after->Pixels()[i]) - Brightness(before->Pixels()[i]));
    return change;
  };
  for (int run = 1; const auto* const name : {"", "Weather/Clouds", "Weather/Rain", "Weather/Snow"}) {
    if (*name) AddWeather(stage, name, camera);
    // 2^20 seconds are about 291.3 hours, so the first run tests hour 290 and then 291.3. Counting
    // the runs up puts each name's times after those of the name before.
    const auto end = run++ * std::chrono::seconds(1 << 20);
    const auto hour = std::chrono::floor<std::chrono::hours>(end - 1h);
    // Ten minutes before the hour, the ordinary change over 4 ms is taken as the measure. It must
    // be above 0, or the limit of four times as much would be 0 too.
    const auto usual = changeAt(hour - 10min);
    EXPECT_GT(usual, 0) << name;
    for (const std::chrono::nanoseconds time : {std::chrono::nanoseconds(hour), std::chrono::nanoseconds(end)})
      EXPECT_LT(changeAt(time), 4 * usual) << name << " after " << time / 1h << " h";
  }
}

TEST_F(WorldPictureTest, EveryModelHasAPictureWithAClearGroundAroundIt) {
  RegisterLandClasses();
  constexpr int kColumns = 10;
  constexpr int kCell = 192;
  const auto names = Models::Names();
  // The division rounds down, hence the extra row: 43 names need 5. For a multiple of 10 the last
  // row stays empty.
  const auto sheet = New<Texture>("Models", kColumns * kCell, (static_cast<int>(names.size()) / kColumns + 1) * kCell);
  for (int index = 0; const auto& name : names) {
    const auto picture = New<Texture>(name, PictureSchemes::Draw("model:" + name));
    const auto pixels = picture->Pixels();
    // A transparent corner shows that nothing is drawn behind the model, and more than 500 opaque
    // pixels show that there is a model at all.
    EXPECT_EQ(pixels.front().a, 0) << name;
    EXPECT_TRUE(name == "letters" || std::ranges::count(pixels, 255, &Color32::a) > 500) << name;
    EXPECT_NE(Models::Shape(name).bounds, (Bounds{{0, 0.5f, 0}, {0.5f, 0.5f, 0.5f}})) << name << " is the stand-in";
    // Takes every second pixel both ways, so a cell of 192 shows the first 384 by 384 pixels of
    // the picture.
    for (int i = 0; i < kCell * kCell; ++i) {
      const auto [r, g, b, a] = pixels[picture->IndexOf(i % kCell * 2, i / kCell * 2)];
      // Lays the pixel over a plain colour by its alpha: 200 over 84 at an alpha of 51 gives 107.
      const auto over = [a](int top, int under) {
        return static_cast<std::uint8_t>((top * a + under * (255 - a)) / 255);
      };
      sheet->Edit()[sheet->IndexOf(index % kColumns * kCell + i % kCell, index / kColumns * kCell + i / kCell)] = {
          over(r, 84), over(g, 104), over(b, 128), 255};
    }
    ++index;
    Frames(1);
  }
  Save(*sheet, "models");
}

TEST_F(WorldPictureTest, TheInterfaceShowsWhatACameraDrawsIntoItsTextureTheRightWayUp) {
  Stage stage("Coastlane");
  stage.Put("hangar_floor", {});
  stage.Put("hangar_props", {});
  stage.Put("usa_heavy_tank", {}, 215);
  auto& camera = stage.Look({0, -1}, 30, 14, 0);
  // With the land gone, whatever the hangar's models leave free shows the red background.
  Destroy(Scenes::FindComponent<MapLand>()->GetGameObject());
  camera.Background = {1, 0, 0, 1};
  const auto canvas = GameObject::Create("Canvas")->AddComponent<Canvas>();
  const auto image = GameObject::Create("Hangar", canvas->GetTransform())->AddComponent<RawImage>();
  image->GetRect()->SetSizeDelta({1920, 1080});
  image->SetTexture(camera.RenderToTexture(1280, 720));

  const auto picture = Take("hangar");
  // Near the top the red background must show, and near the bottom the floor, whose green the
  // background lacks. A flipped texture would swap the two.
  EXPECT_EQ(picture->Pixels()[picture->IndexOf(640, 5)], (Color32{255, 0, 0, 255}));
  EXPECT_GT(picture->Pixels()[picture->IndexOf(640, 715)].g, 50);
}

}  // namespace
}  // namespace game::land
