// A game of units that march across a map, rest and march on: physics, navigation and behaviour at work together.
#pragma once

#include "platform/core/fields.h"
#include "platform/lockstep/behaviour/state_machine.h"
#include "platform/lockstep/bit_stream.h"
#include "platform/lockstep/navigation/navigation_system.h"
#include "platform/lockstep/physics/physics_system.h"
#include "platform/lockstep/simulation.h"
#include "platform/lockstep/transform.h"

namespace game::lockstep::test {

// The direction holds for one tick: the navigation's signal writes it, and MarchSystem::Update
// uses and clears it. The counters only grow.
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

// It travels as bytes: StartMarch writes it and MarchRules::ReadSetup reads it back, both through
// Visit. A field that Visit doesn't name would arrive with its default.
struct MarchSetup : BattleSetup {
  std::int32_t mapSize = 64;
  std::int32_t marchers = 80;
  void Visit(Fields& fields) {
    fields("Seed", Seed);
    fields("mapSize", mapSize);
    fields("marchers", marchers);
  }
};

// Draws a point at least two units from the map's edge: with a size of 64, x and y lie between -30
// and 30. It may fall into a block or a wall, so the nearest point of the mesh in the open regions
// is taken. Each draw moves the frame's random generator on, so another order or number of draws
// changes what later callers get.
inline FPVector2 DrawPlace(Frame& frame) {
  const FP half = frame.Setup<MarchSetup>().mapSize / 2 - 2;
  FPVector2 place;
  place.x = frame.Rng().Next(-half, half);
  place.y = frame.Rng().Next(-half, half);
  const auto& navigation = NavigationSystem::Of(frame);
  return navigation.Meshes()[0].FindNearest(place, 10, navigation.OpenRegions(frame)).position;
}

// Runs on entering "Walk". It also draws the length of the rest that follows, between 0 and 2, and
// leaves it on the blackboard, where IsRested finds it.
struct ChooseTarget : AIAction {
  void Update(Frame& frame, EntityRef entity) const override {
    const auto mesh = NavigationSystem::Of(frame).FindMesh("Human");
    frame.Get<PathFinder>(entity)->SetTarget(FPVector3::FromXZ(DrawPlace(frame)), mesh);
    Blackboard::Set(frame, entity, "Rest", frame.Rng().Next(FP(0), FP(2)));
  }
  void Visit(Fields&) {}
};

struct IsRested : AIDecision {
  // Resolved for each entity: the asset names the blackboard's "Rest" as its source, so one shared
  // decision serves marchers with different rests.
  AIParam<FP> time;
  bool Decide(Frame& frame, EntityRef entity) const override {
    return frame.Get<StateMachineAgent>(entity)->time >= time.Resolve(frame, entity);
  }
  void Visit(Fields& fields) { fields("time", time); }
};

// Moves the marchers and turns what navigation and physics report into counts and events. The
// navigation signals a desired direction, Update takes one step that way on the mesh, and an
// arrival or a failed search sends the state machine from "Walk" to "Rest".
class MarchSystem : public System,
                    public ISignalOnNavMeshMoveAgent,
                    public ISignalOnNavMeshWaypointReached,
                    public ISignalOnNavMeshSearchFailed,
                    public ISignalOnTriggerEnter3D,
                    public ISignalOnTrigger3D,
                    public ISignalOnTriggerExit3D {
  void OnInit(Frame& frame) override {
    for (int i = 0; i < frame.Setup<MarchSetup>().marchers; ++i) {
      const auto entity = frame.Create();
      frame.Set(entity, Transform3D{.position = FPVector3::FromXZ(DrawPlace(frame))});
      frame.Set(entity, Collider3D{.shape = Shape3D::Box({0.4_fp, 1, 0.4_fp})});
      frame.Set(entity, PathFinder());
      frame.Set(entity, Steering{.maxSpeed = 4});
      frame.Set(entity, Marcher());
      frame.Set(entity, Blackboard::From(frame, {}));
      frame.Set(entity, StateMachineAgent());
      // Comes after the other components, because the actions of the state machine use the
      // PathFinder and the Blackboard.
      StateMachine::SetUp(frame, entity, AssetRef<StateMachine>::Parse("March"));
    }
    // Three zones of radius 5 along the line of the wall; they don't overlap, and the middle one
    // lies within the gate, which reaches from -8 to 8.
    for (const int x : {-15, 0, 15}) {
      const auto zone = frame.Create();
      frame.Set(zone, Transform3D{.position = {x, 0, 0}});
      frame.Set(zone, Collider3D{.shape = Shape3D::Sphere(5), .isTrigger = true});
    }
  }

  void Update(Frame& frame) override {
    const auto& navigation = NavigationSystem::Of(frame);
    // Until this tick the wall has no opening in the navigation; from then on ways may lead
    // through the gate.
    if (frame.Number() == 300) navigation.OpenRegion(frame, "gate");
    for (auto [entity, marcher, finder, steering, transform] :
         frame.Filter<Marcher, PathFinder, Steering, Transform3D>()) {
      const auto step = steering.maxSpeed * frame.DeltaTime();
      const auto from = transform.position.XZ();
      const auto length = marcher.direction.Length();
      // A direction no longer than the step is taken whole, so the marcher doesn't overshoot; a
      // longer one is cut to the step. A direction of zero takes the first branch too and is never
      // normalized.
      const auto wanted = from + (length <= step ? marcher.direction : marcher.direction.Normalized() * step);
      const auto to = navigation.MeshAt(0).MoveInto(from, wanted, 1, navigation.RegionsOf(frame, finder));
      transform.position = FPVector3::FromXZ(to);
      // The way really made, which the mesh may have shortened. It is a distance for each tick,
      // not for each second.
      steering.velocity = to - from;
      // A waypoint counts as reached within the length of the last step, so that a marcher doesn't
      // jump back and forth across it.
      finder.waypointDetectionDistanceSquared = steering.velocity.SquaredLength();
      // A marcher that gets no signal before the next update stands still instead of going on in
      // an old direction.
      marcher.direction = {};
      StateMachine::Update(frame, entity, frame.DeltaTime());
    }
  }

  void OnNavMeshMoveAgent(Frame& frame, EntityRef entity, FPVector2 desiredDirection) override {
    frame.Get<Marcher>(entity)->direction = desiredDirection;
  }
  void OnNavMeshWaypointReached(Frame& frame, EntityRef entity, FPVector3, WaypointFlags flags, bool) override {
    // Waypoints on the way are passed without a stop; only the target ends the walk.
    if (flags != WaypointFlags::Target) return;
    ++frame.Get<Marcher>(entity)->arrivals;
    StateMachine::Trigger(frame, entity, "Arrived");
  }
  void OnNavMeshSearchFailed(Frame& frame, EntityRef entity, bool) override {
    ++frame.Get<Marcher>(entity)->failures;
    // A failure counts as an arrival for the state machine. "Walk" has no other way out, so the
    // marcher would otherwise stay there without a target; now it rests and chooses anew.
    StateMachine::Trigger(frame, entity, "Arrived");
  }
  // In the three trigger signals the first entity is the zone and the other the marcher, whose
  // component is changed without a check.
  void OnTriggerEnter3D(Frame& frame, EntityRef, EntityRef other) override { ++frame.Get<Marcher>(other)->entered; }
  void OnTrigger3D(Frame& frame, EntityRef, EntityRef other) override { ++frame.Get<Marcher>(other)->ticksInZones; }
  void OnTriggerExit3D(Frame& frame, EntityRef, EntityRef other) override { ++frame.Get<Marcher>(other)->left; }
};

// Puts the game together: its components, its assets, its map and its systems. The map comes from
// a function, so that a test can bring another one.
class MarchRules : public Rules {
 public:
  using MakeMap = MapGeometry (*)(std::int32_t size);

  explicit MarchRules(MakeMap makeMap = &MapWithGate) : _makeMap(makeMap) {
    components.Add<Transform3D, Collider3D, PathFinder, Steering, AvoidanceObstacle, NavigationState, Blackboard,
                   StateMachineAgent, Marcher>();
    const auto database = std::make_shared<AssetDatabase>();
    database->AddType<StateMachine>("StateMachine");
    database->AddType<ChooseTarget>("ChooseTarget");
    database->AddType<IsRested>("IsRested");
    // The path given here is the name by which "March" below refers to the action, as with the
    // decision after it.
    database->Load("AI/ChooseTarget", R"({"type": "ChooseTarget"})");
    database->Load("AI/IsRested", R"({"type": "IsRested", "time": {"blackboard": "Rest"}})");
    database->Load("March", R"({"type": "StateMachine", "states": [
      {"name": "Walk", "onEnter": ["AI/ChooseTarget"], "transitions": [{"event": "Arrived", "target": "Rest"}]},
      {"name": "Rest", "transitions": [{"if": [{"decision": "AI/IsRested"}], "target": "Walk"}]}]})");
    assets = database;
  }

  // A wall with a gate across the map, and blocks on both sides of it.
  static MapGeometry MapWithGate(std::int32_t size) {
    // The region has the same name as the middle piece of the wall, and it is the name that
    // MarchSystem opens.
    MapGeometry map{.size = size, .regions = {"gate"}, .navMeshes = {{.name = "Human"}}};
    const FP half = size / 2;
    const auto addWall = [&](std::string name, FP from, FP to) {
      // The box takes half extents around its middle: with a size of 64 the first wall goes from
      // -32 to -8, so it has a half length of 12 and its middle at -20.
      map.colliders.push_back({.name = std::move(name),
                               .shape = Shape3D::Box({(to - from) / 2, 2, 0.5_fp}),
                               .position = {(from + to) / 2, 1, 0}});
    };
    addWall("", -half, -8);
    addWall("gate", -8, 8);
    addWall("", 8, half);
    // A fixed seed, apart from that of the battle, gives the same blocks for a size each time.
    Random random(3);
    // The number of blocks grows with the area: 64 * 64 / 150 makes 27.
    for (int i = 0; i < size * size / 150; ++i) {
      auto& block = map.colliders.emplace_back();
      block.position.x = random.Next(-half, half);
      block.position.z = random.Next(-half, half);
      block.rotation.y = random.Next(0, 90);
      block.shape = Shape3D::Box({1.5_fp, 1, 1});
    }
    return map;
  }

  Systems CreateSystems(const BattleSetup& setup) const override {
    // The setup must be a MarchSetup, as ReadSetup makes it; the cast doesn't check. Physics and
    // navigation get the same map, so their obstacles agree.
    const auto map = _makeMap(static_cast<const MarchSetup&>(setup).mapSize);
    Systems systems;
    systems.push_back(std::make_unique<PhysicsSystem>(map.colliders, PhysicsSettings()));
    systems.push_back(std::make_unique<NavigationSystem>(map));
    systems.push_back(std::make_unique<MarchSystem>());
    return systems;
  }
  std::unique_ptr<BattleSetup> ReadSetup(std::span<const std::uint8_t> bytes) const override {
    auto setup = std::make_unique<MarchSetup>();
    FromBytes(bytes, *setup);
    return setup;
  }
  std::unique_ptr<PlayerSetup> ReadPlayer(const Frame&, PlayerRef, std::span<const std::uint8_t>) const override {
    return nullptr;
  }

 private:
  const MakeMap _makeMap;
};

// The mesh and the blocks depend on the size alone, while the seed goes into the battle's setup.
inline BattleStart StartMarch(std::int32_t seed, std::int32_t mapSize = 64, std::int32_t marchers = 80) {
  MarchSetup setup;
  setup.Seed = seed;
  setup.mapSize = mapSize;
  setup.marchers = marchers;
  return {.playerCount = 1, .setup = ToBytes(setup)};
}

}  // namespace game::lockstep::test
