// Units that march across a map, rest and march on: physics, navigation and behaviour at work together.
#include <gmock/gmock.h>

#include "platform/core/fields.h"
#include "platform/lockstep/behaviour/state_machine.h"
#include "platform/lockstep/bit_stream.h"
#include "platform/lockstep/navigation/navigation_system.h"
#include "platform/lockstep/physics/physics_system.h"
#include "platform/lockstep/simulation.h"
#include "platform/lockstep/transform.h"

namespace game::lockstep {
namespace {

constexpr int kMapSize = 64;

struct Marcher {
  FPVector2 direction;
  std::int32_t arrivals = 0;
  std::int32_t failures = 0;
  std::int32_t entered = 0;  // zones
  std::int32_t left = 0;
  std::int32_t ticksInZones = 0;
  std::int32_t reserved = 0;
  void Visit(Fields& fields) {
    fields("direction", direction);
    fields("arrivals", arrivals);
    fields("failures", failures);
    fields("entered", entered);
    fields("left", left);
    fields("ticksInZones", ticksInZones);
  }
};

struct ChooseTarget : AIAction {
  void Update(Frame& frame, EntityRef entity) const override {
    FPVector3 target;
    target.x = frame.Rng().Next(FP(-30), FP(30));
    target.z = frame.Rng().Next(FP(-30), FP(30));
    const auto& navigation = NavigationSystem::Of(frame);
    const auto mesh = navigation.FindMesh("Human");
    const auto nearest = navigation.MeshAt(mesh).FindNearest(target.XZ(), 10, navigation.OpenRegions(frame));
    frame.Get<PathFinder>(entity)->SetTarget(FPVector3::FromXZ(nearest.position), mesh);
    Blackboard::Set(frame, entity, "Rest", frame.Rng().Next(FP(0), FP(2)));
  }
  void Visit(Fields&) {}
};

struct IsRested : AIDecision {
  AIParam<FP> time;
  bool Decide(Frame& frame, EntityRef entity) const override {
    return frame.Get<StateMachineAgent>(entity)->time >= time.Resolve(frame, entity);
  }
  void Visit(Fields& fields) { fields("time", time); }
};

class MarchSystem : public System,
                    public ISignalOnNavMeshMoveAgent,
                    public ISignalOnNavMeshWaypointReached,
                    public ISignalOnNavMeshSearchFailed,
                    public ISignalOnTriggerEnter3D,
                    public ISignalOnTrigger3D,
                    public ISignalOnTriggerExit3D {
  void OnInit(Frame& frame) override {
    for (int i = 0; i < 80; ++i) {
      const auto entity = frame.Create();
      const auto x = frame.Rng().Next(FP(-30), FP(30));
      const auto place = NavigationSystem::Of(frame).MeshAt(0).FindNearest({x, i % 2 ? -30 : 30}, 10, {});
      frame.Set(entity, Transform3D{.position = FPVector3::FromXZ(place.position)});
      frame.Set(entity, Collider3D{.shape = Shape3D::Box({0.4_fp, 1, 0.4_fp})});
      frame.Set(entity, PathFinder());
      frame.Set(entity, Steering{.maxSpeed = 4});
      frame.Set(entity, Marcher());
      frame.Set(entity, Blackboard::From(frame, {}));
      frame.Set(entity, StateMachineAgent());
      StateMachine::SetUp(frame, entity, AssetRef<StateMachine>::Parse("March"));
    }
    for (const int x : {-15, 0, 15}) {
      const auto zone = frame.Create();
      frame.Set(zone, Transform3D{.position = {x, 0, 0}});
      frame.Set(zone, Collider3D{.shape = Shape3D::Sphere(5), .isTrigger = true});
    }
  }

  void Update(Frame& frame) override {
    const auto& navigation = NavigationSystem::Of(frame);
    if (frame.Number() == 300) navigation.OpenRegion(frame, "gate");
    for (auto [entity, marcher, finder, steering, transform] :
         frame.Filter<Marcher, PathFinder, Steering, Transform3D>()) {
      const auto step = steering.maxSpeed * frame.DeltaTime();
      const auto from = transform.position.XZ();
      const auto length = marcher.direction.Length();
      const auto wanted = from + (length <= step ? marcher.direction : marcher.direction.Normalized() * step);
      const auto to = navigation.MeshAt(0).MoveInto(from, wanted, 1, navigation.RegionsOf(frame, finder));
      transform.position = FPVector3::FromXZ(to);
      steering.velocity = to - from;
      finder.waypointDetectionDistanceSquared = steering.velocity.SquaredLength();
      marcher.direction = {};
      StateMachine::Update(frame, entity, frame.DeltaTime());
    }
  }

  void OnNavMeshMoveAgent(Frame& frame, EntityRef entity, FPVector2 desiredDirection) override {
    frame.Get<Marcher>(entity)->direction = desiredDirection;
  }
  void OnNavMeshWaypointReached(Frame& frame, EntityRef entity, FPVector3, WaypointFlags flags, bool) override {
    if (flags != WaypointFlags::Target) return;
    ++frame.Get<Marcher>(entity)->arrivals;
    StateMachine::Trigger(frame, entity, "Arrived");
  }
  void OnNavMeshSearchFailed(Frame& frame, EntityRef entity, bool) override {
    ++frame.Get<Marcher>(entity)->failures;
    StateMachine::Trigger(frame, entity, "Arrived");
  }
  void OnTriggerEnter3D(Frame& frame, EntityRef, EntityRef other) override { ++frame.Get<Marcher>(other)->entered; }
  void OnTrigger3D(Frame& frame, EntityRef, EntityRef other) override { ++frame.Get<Marcher>(other)->ticksInZones; }
  void OnTriggerExit3D(Frame& frame, EntityRef, EntityRef other) override { ++frame.Get<Marcher>(other)->left; }
};

class MarchRules : public Rules {
 public:
  MarchRules() {
    components.Add<Transform3D, Collider3D, PathFinder, Steering, AvoidanceObstacle, NavigationState, Blackboard,
                   StateMachineAgent, Marcher>();
    const auto database = std::make_shared<AssetDatabase>();
    database->AddType<StateMachine>("StateMachine");
    database->AddType<ChooseTarget>("ChooseTarget");
    database->AddType<IsRested>("IsRested");
    database->Load("AI/ChooseTarget", R"({"type": "ChooseTarget"})");
    database->Load("AI/IsRested", R"({"type": "IsRested", "time": {"blackboard": "Rest"}})");
    database->Load("March", R"({"type": "StateMachine", "states": [
      {"name": "Walk", "onEnter": ["AI/ChooseTarget"], "transitions": [{"event": "Arrived", "target": "Rest"}]},
      {"name": "Rest", "transitions": [{"if": [{"decision": "AI/IsRested"}], "target": "Walk"}]}]})");
    assets = database;
  }

  // A wall with a gate across the map, and blocks on both sides of it.
  Systems CreateSystems(const BattleSetup&) const override {
    std::vector<StaticCollider> colliders;
    for (const int x : {-20, 20}) colliders.push_back({.shape = Shape3D::Box({12, 2, 0.5_fp}), .position = {x, 1, 0}});
    colliders.push_back({.name = "gate", .shape = Shape3D::Box({8, 2, 0.5_fp}), .position = {0, 1, 0}});
    Random random(3);
    for (int i = 0; i < 40; ++i) {
      auto& block = colliders.emplace_back();
      block.position.x = random.Next(FP(-28), FP(28));
      block.position.z = random.Next(FP(-28), FP(28));
      block.rotation.y = random.Next(0, 90);
      block.shape = Shape3D::Box({1.5_fp, 1, 1});
    }
    const std::vector<std::string> regions{"gate"};
    std::vector<NavMesh> meshes;
    meshes.emplace_back(NavMeshSettings{"Human", 0.5_fp, ~0U}, kMapSize, colliders, regions);
    Systems systems;
    systems.push_back(std::make_unique<PhysicsSystem>(colliders, PhysicsSettings()));
    systems.push_back(std::make_unique<NavigationSystem>(std::move(meshes), regions));
    systems.push_back(std::make_unique<MarchSystem>());
    return systems;
  }
  std::unique_ptr<BattleSetup> ReadSetup(std::span<const std::uint8_t>) const override {
    return std::make_unique<BattleSetup>();
  }
  std::unique_ptr<PlayerSetup> ReadPlayer(const Frame&, PlayerRef, std::span<const std::uint8_t>) const override {
    return nullptr;
  }
};

// Of all that the march has come to, but not of how the frame keeps it.
std::uint64_t DigestOf(Frame& frame) {
  std::uint64_t digest = 0;
  const auto add = [&](std::int64_t value) { digest = (digest ^ static_cast<std::uint64_t>(value)) * 0x100000001B3; };
  for (auto [entity, marcher, transform] : frame.Filter<Marcher, Transform3D>())
    for (const std::int64_t value : {transform.position.x.raw, transform.position.z.raw, std::int64_t{marcher.arrivals},
                                     std::int64_t{marcher.ticksInZones}})
      add(value);
  return digest;
}

TEST(MarchTest, EveryDeviceSeesTheSameMarch) {
  std::string log;
  const auto write = [&](Severity, const std::string& text) { log += text + "\n"; };
  const auto rules = std::make_shared<MarchRules>();
  Simulation simulation(rules, {.playerCount = 1}, write);
  Frame frame(simulation);
  const auto crossings = [&] {
    int count = 0;
    for (auto [entity, marcher] : frame.Filter<Marcher>()) count += marcher.entered;
    return count;
  };
  while (frame.Number() < 300) simulation.Advance(frame);
  const auto saved = simulation.Save(frame);
  while (frame.Number() < 1000) simulation.Advance(frame);
  EXPECT_EQ(log, "");

  int arrivals = 0;
  for (auto [entity, marcher, collider] : frame.Filter<Marcher, Collider3D>()) {
    arrivals += marcher.arrivals;
    EXPECT_GE(marcher.ticksInZones, marcher.entered);
    const auto inside = marcher.entered - marcher.left;
    EXPECT_TRUE(inside >= 0 && inside <= 2) << inside;
  }
  EXPECT_GT(arrivals, 200);
  EXPECT_GT(crossings(), 50);

  // Another device goes on from a snapshot.
  Simulation other(rules, {.playerCount = 1}, write);
  Frame restored(other);
  other.Load(restored, saved);
  while (restored.Number() < 1000) other.Advance(restored);
  EXPECT_EQ(restored.Checksum(), frame.Checksum());

  EXPECT_EQ(DigestOf(frame), 7630257563045889308U)
      << "compilers must agree; a new number is fine when the rules have changed";
}

}  // namespace
}  // namespace game::lockstep
