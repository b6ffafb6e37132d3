/*
 * Tests the maths of space, parallel jobs and the world's components. Most scenes are built from
 * short JSON templates, then Frames moves time on by a given number of steps of a given length,
 * and the state is checked. The fixture registers the world's classes before a test and clears the
 * scenes after it, so that objects of one test don't reach the next. No graphics card is needed,
 * since the last test looks at the lists of a WorldPicture.
 */
#include <gmock/gmock.h>

#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/tasks/parallel_job.h"
#include "platform/testing/frames.h"
#include "platform/ui/screen.h"
#include "platform/world/collider.h"
#include "platform/world/line_renderer.h"
#include "platform/world/model.h"
#include "platform/world/particle_system.h"
#include "platform/world/world_classes.h"
#include "platform/world/world_picture.h"

namespace game {

// GoogleTest finds this through the namespace of its argument, so it has to stand outside the
// unnamed one.
void PrintTo(const Vector3& v, std::ostream* out) { *out << v.x << " " << v.y << " " << v.z; }

namespace {

using namespace std::chrono_literals;
using ::testing::SizeIs;

auto IsNear(const Vector3& expected) {
  return ::testing::Truly([expected](const Vector3& actual) { return Distance(actual, expected) < 0.01f; });
}

class WorldTest : public ::testing::Test {
 protected:
  WorldTest() { RegisterWorldClasses(); }
  ~WorldTest() override { Scenes::Clear(); }

  // Searches the children too, because a model's renderers may sit on its parts and not on the
  // object itself.
  template <class T>
  static Ref<T> Make(std::string_view json) {
    return Instantiate(LoadTemplate("Thing", json))->GetComponentInChildren<T>();
  }
};

// The angles include a look straight down, where turning and rolling share an axis, and values
// close to a full turn.
TEST(SpaceMathTest, AnglesAndLookRotationsLeadBackToTheirRotation) {
  for (const Vector3 angles : {Vector3{48, 24, 0}, {350, 204, 30}, {0, 180, 0}, {10, 359, 270}, {90, 40, 0}}) {
    const auto rotation = Quaternion::FromAngles(angles);
    EXPECT_THAT(AnglesOf(rotation), IsNear(angles));
    EXPECT_LT(Angle(LookRotation(rotation * kVectorForward, rotation * kVectorUp), rotation), 0.05f);
    EXPECT_THAT(FromToRotation(kVectorForward, rotation * kVectorForward) * kVectorForward,
                IsNear(rotation * kVectorForward));
  }
  // From 350 to 10 the short way is 20 degrees. One and a half times that is 30, which leads past
  // 10 to 20.
  EXPECT_THAT(AnglesOf(Slerp(Quaternion::FromAngles({0, 350, 0}), Quaternion::FromAngles({0, 10, 0}), 1.5f)),
              IsNear({0, 20, 0}));
}

// A velocity of 500 would carry the value far past 10 if nothing held it back. A step of 0 must
// leave it at 0 and not divide by the step.
TEST(SpaceMathTest, DampingNeverPassesItsTargetWhateverTheStep) {
  for (const auto step : {0.0f, 0.016f, 0.2f, 5.0f}) {
    float value = 0;
    float velocity = 500;
    for (int i = 0; i < 200; ++i) ASSERT_LE(value = SmoothDamp(value, 10, velocity, 0.2f, step), 10) << step;
    EXPECT_NEAR(value, step > 0 ? 10 : 0, 0.001f);
  }
}

TEST(ParallelJobTest, EachIndexIsDoneOnceInEachRun) {
  std::vector<int> runs(1000);
  ParallelJob job([&](int index) { ++runs[static_cast<std::size_t>(index)]; });
  // No run is awaited before the next is scheduled. The counters are plain numbers, so runs that
  // overlapped on an index could lose a count.
  for (int run = 0; run < 50; ++run) job.Schedule(1000, 7);
  job.Complete();
  EXPECT_THAT(runs, ::testing::Each(50));
}

// Writes down the order of its calls. The last word has no space after it, so the text for one
// frame ends cleanly.
class Stepper final : public Component {
 public:
  std::string calls;

 protected:
  void OnFixedFrame() override { calls += "fixed "; }
  void OnFrame() override { calls += "frame "; }
  void OnAnimationFrame() override { calls += "animation "; }
  void OnLateFrame() override { calls += "late"; }
};

// The object is due to go after 50 ms. The first frame ends at 40 ms, so it still runs in full,
// with two fixed steps; the second ends at 80 ms, and by then the object is gone and its token
// cancelled.
TEST_F(WorldTest, AComponentStepsInOrderUntilItsDelayedEnd) {
  const auto stepper = GameObject::Create("Stepper")->AddComponent<Stepper>();
  const auto token = stepper->DisableToken();
  Destroy(stepper->GetGameObject(), 0.05f);
  Frames(1, 40ms);
  EXPECT_EQ(stepper->calls, "fixed fixed frame animation late");
  EXPECT_FALSE(token.IsCancelled());
  Frames(1, 40ms);
  EXPECT_FALSE(stepper);
  EXPECT_TRUE(token.IsCancelled());
}

TEST_F(WorldTest, ACamerasRaysPointsAndMatricesAgree) {
  Screen::SetSize({1920, 1080});
  for (const bool isOrthographic : {false, true}) {
    const auto camera = Make<Camera>(R"({"position": [3, 70, -60], "rotation": [48, 24, 0], "Camera": {}})");
    camera->IsOrthographic = isOrthographic;
    // Nothing destroys the camera of the first round, so in the second round the later one is
    // expected to be the main camera.
    EXPECT_EQ(Camera::Main(), camera);
    const auto ray = camera->ScreenPointToRay({480, 810});
    const auto ground = ray.GetPoint(*Plane().Raycast(ray));
    const auto screen = camera->WorldToScreenPoint(ground);
    EXPECT_LT(Distance(Vector2{screen.x, screen.y}, {480, 810}), 0.1f);
    const auto clip = camera->Projection().TransformPoint(camera->WorldToCamera().TransformPoint(ground));
    // The point (480, 810) lies at a quarter of the width and three quarters of the height, which
    // is -0.5 and 0.5 in clip space. With perspective the result must first be divided by the
    // depth.
    EXPECT_THAT(Scaled(clip, {1, 1, 0}) / (isOrthographic ? 1 : screen.z), IsNear({-0.5f, 0.5f, 0}));
  }
}

// The ground's top is at 0, the tank's at 2 and the ball's at 7. Scaled by 2 and turned by 90
// degrees, the tank reaches 3 along x and 1 along z, so a ray at x = 2.9 hits it and one at z =
// 1.1 passes by. The disabled box at 8 must never show up.
TEST_F(WorldTest, RaysHitTheNearestCollidersOnTheirLayers) {
  Instantiate(LoadTemplate("Things", R"({"children": {
    "Ground": {"layer": 13, "BoxCollider": {"center": [0, -1, 0], "size": [100, 2, 100]}},
    "Tank": {"layer": 14, "rotation": [0, 90, 0], "scale": [2, 2, 2], "BoxCollider": {"size": [1, 2, 3]}},
    "Ball": {"position": [0, 6, 0], "BoxCollider": {"size": [2, 2, 2]}},
    "Off": {"position": [0, 8, 0], "BoxCollider": {"enabled": false}}}})"));
  const struct {
    Vector3 from;
    LayerMask mask;
    float reach;
    std::string hits;
  } cases[] = {
      {{0, 10, 0}, Layers::kAll, 99, "Ball 7, Tank 2, "},  // the buffer holds two
      {{2.9f, 10, 0}, Layers::kAll, 99, "Tank 2, Ground 0, "},
      {{0, 10, 1.1f}, Layers::kAll, 99, "Ground 0, "},
      {{0, 10, 0}, Layers::GetMask({"Terrain", "Unknown"}), 99, "Ground 0, "},
      {{0, 10, 0}, Layers::kAll, 5, "Ball 7, "},
      {{0, 1, 0}, Layers::kAll, 99, "Ground 0, "},  // from within the tank
  };
  for (const auto& [from, mask, reach, expected] : cases) {
    RaycastHit buffer[2];
    std::string hits;
    // Hits come nearest first. In the first case the ground lies under the ray as well, but finds
    // no more room.
    for (const auto& hit : Raycasts::All({from, -kVectorUp}, buffer, mask, reach))
      hits += hit.object->Name() + " " + std::to_string(std::lround(hit.point.y)) + ", ";
    EXPECT_EQ(hits, expected);
  }
}

// The burst gives 5 particles, and half a second at 10 a second gives 5 more. Each lives for one
// second.
TEST_F(WorldTest, ParticlesFollowActivationPausesAndStops) {
  const auto system = Make<ParticleSystem>(R"({
    "ParticleSystem": {"loop": true, "duration": 10, "bursts": [[0, 5]], "rate": 10, "lifetime": "1..1"},
    "children": {"Inner": {"ParticleSystem": {"playOnActivation": false}}}})");
  const auto inner = system->GetTransform()->GetChild(0)->GetComponent<ParticleSystem>();
  int stops = 0;
  const auto subscription = system->Stopped.Subscribe([&] { ++stops; });
  Frames(2, 250ms);
  EXPECT_THAT(system->Particles(), SizeIs(10));
  EXPECT_FALSE(inner->IsPlaying());

  // Two seconds pass during the pause, twice a particle's life, yet neither the particles nor the
  // time may change. Play also starts the inner system, which didn't start by itself.
  system->Pause();
  Frames(8, 250ms);
  system->Play();
  EXPECT_THAT(system->Particles(), SizeIs(10));
  EXPECT_FLOAT_EQ(system->Time(), 0.5f);
  EXPECT_TRUE(inner->IsPlaying());

  // Stop ends the supply but lets living particles finish. The event comes once, though many
  // frames follow.
  system->Stop();
  Frames(2, 250ms);
  EXPECT_THAT(system->Particles(), SizeIs(10));
  Frames(4, 250ms);
  EXPECT_THAT(system->Particles(), SizeIs(0));
  EXPECT_EQ(stops, 1);

  // Activation begins anew with the burst. In 50 ms the rate adds only half a particle, so there
  // are 5.
  system->GetGameObject()->SetActive(false);
  system->GetGameObject()->SetActive(true);
  Frames(1, 50ms);
  EXPECT_THAT(system->Particles(), SizeIs(5));
}

TEST_F(WorldTest, ATrailOutlivesItsMotionAndThenItsObjectGoes) {
  const auto trail = Make<TrailRenderer>(R"({"TrailRenderer": {"time": 1, "autoDestruct": true}})");
  for (const auto x : {0.0f, 0.1f, 1.0f, 2.0f}) {
    trail->GetTransform()->SetPosition({x, 0, 0});
    Frames(1, 100ms);
  }
  EXPECT_EQ(trail->PositionCount(), 3);
  Frames(11, 100ms);
  EXPECT_FALSE(trail);
}

// The template's muzzle must become the model's own part, so that what hangs on it follows the
// turret.
TEST_F(WorldTest, AModelTakesInThePartsThatItsTemplateNames) {
  const auto original = LoadTemplate("Tank", R"({"Model": {"name": "usa_tank"},
    "Camera": {"subject": "Muzzle"}, "children": {"Muzzle": {"children": {"Flash": {"position": [0, 0, 1]}}}}})");
  const auto model = Instantiate(original)->GetComponent<Model>();
  const auto muzzle = model->GetComponent<Camera>()->Subject;
  const auto atRest = muzzle->GetChild(0)->Position();
  // A quarter turn about the vertical axis swings the flash from far ahead along z to far out
  // along x.
  model->FindPart("Turret")->SetLocalAngles({0, 90, 0});
  EXPECT_GT(atRest.z, 4);
  EXPECT_GT(muzzle->GetChild(0)->Position().x, 4);
  EXPECT_THAT(model->GetComponentsInChildren<MeshRenderer>(), SizeIs(model->Renderers().size()));

  // Another model keeps the same muzzle, so references to it stay valid. The track's object also
  // remains, but without a mesh.
  model->SetModel("usa_scout_car");
  EXPECT_EQ(model->FindPart("Muzzle"), muzzle);
  EXPECT_FALSE(model->GetTransform()->Find("Body/Track")->GetComponent<MeshRenderer>()->GetMesh());
}

// Changing the damage of one crate must not split the batch, because the value travels with the
// instance and not with the material.
TEST_F(WorldTest, OwnMaterialsChangeOneRendererAndKeepTheBatchWhole) {
  const auto camera = Make<Camera>(R"({"position": [0, 0, -50], "Camera": {}})");
  const auto shared = New<Material>("Lit");
  const PropertyId damage("_DamageFactor");
  std::vector<Ref<MeshRenderer>> crates;
  // The third crate stands so far to the side that the camera can't see it.
  for (const auto x : {0.0f, 5.0f, 500.0f}) {
    crates.push_back(Make<MeshRenderer>(R"({"Model": {"name": "crate"}})"));
    crates.back()->SetSharedMaterial(shared.get());
    crates.back()->GetTransform()->SetPosition({x, 0, 0});
  }
  crates[1]->OwnMaterial().Set(damage, 1.0f);
  // Asking again must give the same own material, not a fresh copy that has lost the value.
  EXPECT_EQ(crates[1]->OwnMaterial().Get<float>(damage), 1);

  WorldPicture picture;
  picture.Compose(*camera, WorldQuality::High);
  ASSERT_THAT(picture.Batches(), SizeIs(1));
  std::vector<int> damages;
  for (const auto& instance : picture.Batches()[0].instances) damages.push_back(instance.look.team.a);
  // Full damage of 1 is stored as 255 in the team colour's alpha. Only two instances are there,
  // since the third crate was left out.
  EXPECT_THAT(damages, ::testing::UnorderedElementsAre(0, 255));
  EXPECT_TRUE(crates[0]->IsVisible());
  EXPECT_FALSE(crates[2]->IsVisible());
}

}  // namespace
}  // namespace game
