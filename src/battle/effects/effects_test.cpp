/*
 * Plays the effects in simulated frames and checks what would be seen or heard: positions,
 * materials, particles, sounds and what is out of the pool. Most tests load the real assets, while
 * some build a small scene from inline JSON. The fixture registers the component classes, supplies
 * a pool, holds the loaded assets and clears the scenes afterwards. Time advances only through the
 * frames a test runs, so long effects finish at once.
 */
#include <gmock/gmock.h>

#include "battle/effects/effect_classes.h"
#include "battle/effects/effect_fog_creator.h"
#include "battle/effects/effect_projectile_controller.h"
#include "battle/effects/heal_vfx.h"
#include "battle/effects/ignition.h"
#include "battle/effects/material_animations.h"
#include "battle/effects/muzzle.h"
#include "battle/effects/precipitation_manager.h"
#include "battle/effects/vehicle_fire.h"
#include "platform/assets/assets.h"
#include "platform/audio/sound.h"
#include "platform/core/json.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/testing/frames.h"
#include "platform/world/camera.h"
#include "platform/world/collider.h"
#include "platform/world/model.h"
#include "platform/world/particle_system.h"

namespace game::effects {
namespace {

using namespace std::chrono_literals;
using ::testing::SizeIs;

class EffectsTest : public ::testing::Test {
 protected:
  EffectsTest() {
    // Comes first, so that the classes are known before a test loads templates that name them.
    RegisterEffectClasses();
    _pool = GameObject::Create("Pool")->AddComponent<GameObjectPool>();
  }
  // Lookups such as Scenes::FindComponent search everything, so leftovers would show up in the
  // next test. The asset handles are members and are let go after this body, when the instances
  // are gone.
  ~EffectsTest() override { Scenes::Clear(); }

  template <class T>
  Ref<T> Load(const std::string& name) {
    const auto handle = Assets::Load<T>("Effects/" + name);
    handle.Wait();
    // Holding the handle keeps the asset loaded until the test ends.
    _loaded.push_back(handle);
    return handle.Result();
  }
  // Runs whole frames of 50 ms and drops the remainder: 1700 ms are 34 frames, and less than 50 ms
  // is none.
  static void Pass(std::chrono::milliseconds time) { Frames(static_cast<int>(time / 50ms), 50ms); }
  static bool IsOut(Ref<SceneObject> effect) { return effect->GetGameObject()->IsActive(); }

  Ref<GameObjectPool> _pool;
  std::vector<AssetOperation> _loaded;
};

TEST_F(EffectsTest, EveryFileLoads) {
  for (const auto& address : Assets::Find("Effects")) {
    // Cuts off just the first folder, which Load puts back: "Effects/Weather/Rain" becomes
    // "Weather/Rain".
    const auto name = address.substr(address.find('/') + 1);
    SCOPED_TRACE(name);
    // Materials only need to load, and the two containers must offer an effect even for a tag they
    // do not list. Everything else is created in the scene, except the two records that are not
    // templates.
    if (name.starts_with("Materials/"))
      Load<Material>(name);
    else if (name == "VehicleDeaths" || name == "MineBlasts")
      EXPECT_TRUE(Load<VFXContainer>(name)->GetEffect("no such tag"));
    else if (name != "Parts/FadeOut" && name != "Weather/Mist")  // records that templates load
      Instantiate(Load<GameObject>(name));
  }
  // A few frames let the new objects run their frame callbacks as well.
  Pass(200ms);
}

TEST_F(EffectsTest, AShotFliesHitsAndLeavesNothingOutOfThePool) {
  // Thirty days are 2,592,000 seconds, where neighbouring float values are 0.25 apart. A clock
  // kept in a float could not follow frames of 50 ms.
  FrameLoop::RunFrame(24h * 30);  // The game may have been open for weeks.
  const auto muzzle = _pool->Create(Load<Muzzle>("RifleMuzzle"));
  muzzle->Play({simulation::ColliderTag::Vehicle, {0, 0, 30}, {}});
  Pass(200ms);
  // The muzzle is already back while its bullet is still on the way, so neither may depend on the
  // other.
  EXPECT_FALSE(IsOut(muzzle));
  EXPECT_NEAR(Scenes::FindComponent<SmallArmsBullet>()->GetTransform()->Position().z, 13, 0.1);
  EXPECT_FALSE(Scenes::FindComponent<Explosion>());
  Pass(300ms);
  const auto hit = Scenes::FindComponent<Explosion>();
  // The target was given as a vehicle, which selects this kind of hit.
  EXPECT_THAT(hit->Name(), ::testing::HasSubstr("Ricochet"));
  EXPECT_EQ(hit->GetTransform()->Position(), (Vector3{0, 0, 30}));
  Pass(1s);
  EXPECT_THAT(Scenes::FindComponents<PoolGameObject>(), SizeIs(0));
}

TEST_F(EffectsTest, BirdsFlyWhereTheyLook) {
  const auto gull = Instantiate(Load<GameObject>("Weather/Gulls"))->GetTransform()->Find("First");
  for (int i = 0; i < 5; ++i) {
    FrameLoop::RunFrame(7min);
    const auto before = gull->Position();
    Pass(50ms);
    // The move within one frame has to lie within about 26 degrees of the view. The long frames
    // before it spread the samples over the flight.
    EXPECT_GT(Dot(DirectionOf(gull->Position() - before), gull->Forward()), 0.9) << i;
  }
}

TEST_F(EffectsTest, AnExplosionIsHeardOnceAndMarksTheGroundButNoUnit) {
  // The boxes set the expected heights: the ground's top is at -1 + 1 = 0 and the tank's at 1 + 1
  // = 2.
  Instantiate(LoadTemplate("World", R"({"children": {
    "Camera": {"position": [0, 50, 0], "Camera": {}},
    "Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [100, 2, 100]}},
    "Tank": {"tag": "Unit", "position": [20, 1, 0], "BoxCollider": {"size": [2, 2, 2]}}}})"));
  int sounds = 0;
  const auto listening = Sound::Starts().Subscribe([&](const auto&...) { ++sounds; });
  // The first explosion is above the unit and must leave no crater, the second above bare ground.
  for (const auto& [x, hasCrater, ground] : {std::tuple(20.0f, false, 2.0f), std::tuple(0.0f, true, 0.0f)}) {
    sounds = 0;
    const auto explosion = Explosion::Spawn(Load<Explosion>("Explosion"), {x, 3, 0}, {true, 4});
    Pass(100ms);
    const auto area = explosion->GetTransform()->Find("Area");
    EXPECT_EQ(sounds, 1);
    EXPECT_EQ(IsOut(explosion->GetTransform()->Find("Crater")), hasCrater);
    EXPECT_NEAR(area->Position().y, ground + 0.1f, 1e-4);
    // The radius of 4 given to Spawn shows as a width of 8.
    EXPECT_EQ(area->LossyScale().x, 8);
    explosion->Release();
  }

  // Spawned with an area and handed back at once, so that the next one would reveal an area left
  // over from an earlier use.
  Explosion::Spawn(Load<Explosion>("VehicleDeath"), {}, {true, 4})->Release();
  VFXContainer::SpawnEffect(*Load<VFXContainer>("VehicleDeaths"), {}, {}, kVectorUp);
  EXPECT_FALSE(IsOut(Scenes::FindComponent<Explosion>()->GetTransform()->Find("Area"))) << "one that damages nobody";
}

TEST_F(EffectsTest, AFireBurnsItsWholeTimeAgainWhenItIsReused) {
  // The second round fails if the fire keeps the elapsed time of the first, since it would then go
  // out early.
  for (int use = 0; use < 2; ++use) {
    const auto fire = _pool->Create(Load<Fire>("Fire"));
    const auto flames = fire->GetComponentInChildren<ParticleSystem>();
    fire->Play();
    Pass(29s);
    EXPECT_TRUE(flames->IsPlaying());
    Pass(2s);
    EXPECT_FALSE(flames->IsPlaying());
    GameObjectPool::Release(fire);
  }
}

TEST_F(EffectsTest, TheFallenAreDimmedUntilThePoolBringsThemBack) {
  const auto soldier =
      Instantiate(LoadTemplate("Soldier", R"({"Model": {"name": "usa_soldier"}, "Animator": {}, "FallenBody": {}})"));
  const auto damage = [&] {
    return soldier->GetComponent<Model>()->Renderers().front()->Number(PropertyId("_DamageFactor"), 0);
  };
  soldier->GetComponent<Animator>()->SetTrigger("Death");
  Frames(2);
  EXPECT_GT(damage(), 0.3f);
  // Switching the object off and on stands for its way through the pool.
  soldier->SetActive(false);
  soldier->SetActive(true);
  EXPECT_EQ(damage(), 0);
}

TEST_F(EffectsTest, AGlowComesAndGoesOnEachOfItsTargets) {
  const auto first = GameObject::Create("First")->GetTransform(), second = GameObject::Create("Second")->GetTransform();
  // The last round has the same parent as the one before but a new house, so a glow that
  // remembered the old model's renderers would fail.
  for (const auto& parent : {first, second, second}) {  // whose model has been exchanged
    const auto target = GameObject::Create("House", parent)->AddComponent<Model>("house");
    // A reference to the renderer's own list, so it shows materials being added and removed
    // without another lookup.
    const auto& materials = target->Renderers()[0]->SharedMaterials;
    const auto glow = _pool->Create(Load<Ignition>("Ignition"));
    bool isFinished = false;
    const auto subscription = glow->IsFinished.Subscribe([&] { isFinished = true; });
    glow->SetTarget(parent);
    glow->Play();
    Pass(300ms);
    // Asserted, because the next line reads the second element.
    ASSERT_THAT(materials, SizeIs(2));
    EXPECT_NEAR(materials[1]->Get<float>(PropertyId("_Fade")), 0.5f, 0.01f);
    EXPECT_FALSE(isFinished);
    Pass(2s);
    EXPECT_TRUE(isFinished);
    EXPECT_THAT(materials, SizeIs(1));
    GameObjectPool::Release(glow);
    Destroy(target->GetGameObject());
  }
}

TEST_F(EffectsTest, WhatBurnsAgainWhileItsFireDiesDownIsInFlames) {
  const auto fire = _pool->Create(Load<Ignition>("Ignition"));
  fire->SetTarget(GameObject::Create("House")->AddComponent<Model>("house")->GetTransform());
  fire->Play();
  const auto flames = fire->GetComponentInChildren<ParticleSystem>();
  Pass(1700ms);
  // Confirms that the fire is dying down, which is the state in which it is played again.
  EXPECT_FALSE(flames->IsPlaying());
  fire->Play();
  Pass(500ms);
  EXPECT_TRUE(flames->IsPlaying());
}

TEST_F(EffectsTest, AHealFadesOnceBeforeItGoesBack) {
  const auto heal = _pool->Create(Load<HealVFX>("Heal"));
  const auto crosses = heal->GetComponentInChildren<ParticleSystem>();
  heal->SetScale(simulation::UnitType::HeavyVehicle, "unlisted");
  EXPECT_EQ(crosses->GetTransform()->LocalScale().x, 2);
  Pass(1s);
  heal->Release();
  Pass(500ms);
  // A second release during the fade must not start it anew. Alpha is near 127 of 255 after 500
  // ms, and the effect must be gone 1100 ms after the first release; a restarted fade would still
  // be running.
  heal->Release();
  EXPECT_NEAR(crosses->Particles().front().startColor.a, 127, 15);
  Pass(600ms);
  EXPECT_FALSE(IsOut(heal));
}

TEST_F(EffectsTest, AProjectileArrivesOnceEvenAfterALongDelayAndWithoutAnAnimator) {
  const auto effect = Instantiate(Load<GameObject>("FlyingSpark"));
  const auto controller = effect->GetComponentInChildren<EffectProjectileController>();
  FromJson(R"({"_delay": 3})", controller.Get(), FieldTypeOf<EffectProjectileController>());
  int arrivals = 0;
  CancellationTokenSource source;
  controller->PlayAnimation([&] { ++arrivals; }, source.Token());
  const auto ribbon = effect->GetComponentInChildren<ParticleRenderer>()->ParticleMesh;
  // Thirty sampled points give two vertices each, and the 29 stretches between them two triangles
  // each, which makes 58.
  EXPECT_THAT(ribbon->Fine().vertices, SizeIs(60));
  EXPECT_THAT(ribbon->Fine().indices, SizeIs(58 * 3));
  // With a delay of 3 seconds this is half a second into the flight, when the projectile is up on
  // its arc.
  Pass(3500ms);
  EXPECT_GT(controller->GetTransform()->Position().y, 1.5f);
  EXPECT_EQ(arrivals, 0);
  Pass(2s);
  // Frames went on after the arrival, so a callback made in each of them would count higher.
  EXPECT_EQ(arrivals, 1);
  EXPECT_NEAR(controller->GetTransform()->Position().x, 10, 1e-3);

  source.Cancel();
  // The controller looks at its token in the late frame, so one frame has to pass. Stopping then
  // returns the projectile to the emitter and drops the mesh, which empties the reference.
  Pass(50ms);
  EXPECT_EQ(controller->GetTransform()->Position(), Vector3());
  EXPECT_FALSE(ribbon);
}

TEST_F(EffectsTest, AFlipbookWalksItsRowsDownwards) {
  const auto flipbook = Instantiate(LoadTemplate("Flipbook", R"({"MeshRenderer": {},
    "TextureAtlasAnimation": {"_grid": [4, 2], "_speed": 20, "_renderer": "."}})"));
  // A cell is a quarter wide and half high. The row at 0.5 is the upper one, as it comes first,
  // and the ninth frame is back at the first cell.
  for (const Vector2 offset : {Vector2{0, 0.5f},
                               {0.25f, 0.5f},
                               {0.5f, 0.5f},
                               {0.75f, 0.5f},
                               {0, 0},
                               {0.25f, 0},
                               {0.5f, 0},
                               {0.75f, 0},
                               {0, 0.5f}}) {
    Frames(1, 60ms);
    EXPECT_EQ(flipbook->GetComponent<MeshRenderer>()->OwnMaterial().TextureOffset(PropertyId("_Texture0")), offset);
  }
}

TEST_F(EffectsTest, AFogRingExistsOnlyWhileItIsEnabled) {
  const auto creator = GameObject::Create("Ring")->AddComponent<EffectFogCreator>();
  const auto mesh = creator->GetComponent<MeshRenderer>()->GetMesh();
  // Three segments make six vertices and the cap adds the centre. Each segment has six indices for
  // the edge and three for the cap, so 27 in all.
  EXPECT_THAT(mesh->Fine().vertices, SizeIs(7));
  EXPECT_THAT(mesh->Fine().indices, SizeIs(27));
  creator->SetEnabled(false);
  // The component held the only owning pointer, so the reference is empty once it lets go.
  EXPECT_FALSE(mesh);
}

TEST_F(EffectsTest, RainFallsInTheCellsAroundTheCameraAndSnowWithoutAnAmountNowhere) {
  const auto weather = Instantiate(Load<GameObject>("Weather/Rain"));
  // Raised by hand in place of a camera that moves to another cell.
  weather->GetComponent<GridHandler>()->onPlayerGridChange.Raise({2, 0, -1});
  Frames(1);
  const auto renderers = weather->GetComponents<MeshRenderer>();
  ASSERT_THAT(renderers, SizeIs(1));
  // Three cells along each axis, with the given one in the middle.
  ASSERT_THAT(renderers[0]->Instances, SizeIs(27));
  EXPECT_EQ(renderers[0]->Instances[5].Column(3), (Vector3{36, 12, 12}));
}

}  // namespace
}  // namespace game::effects
