// A small game, written as games are written on this engine: soldiers walk, mines wait for them.
#include <gmock/gmock.h>

#include "platform/lockstep/bit_stream.h"
#include "platform/lockstep/simulation.h"
#include "platform/lockstep/transform.h"

namespace game::lockstep {
namespace {

// --- Components: plain records that list their fields

struct Soldier {
  PlayerRef owner;
  std::int32_t health = 100;
  FPVector2 target;
  ListRef<EntityRef> minesMet;  // goes with the component

  void Visit(Fields& fields) {
    fields("owner", owner);
    fields("health", health);
    fields("target", target);
    fields("minesMet", minesMet);
  }
};

// A mine sleeps while its fuse is negative, burns down once a soldier is near, and is destroyed
// when it goes off.
struct Mine {
  FP radius;
  FP fuse = -1;  // seconds until it goes off; negative while it sleeps
  void Visit(Fields& fields) {
    fields("radius", radius);
    fields("fuse", fuse);
  }
};

struct Selectable {};  // a mark has no fields

struct Score {  // the game's own record in each frame
  std::int32_t explosions = 0;
  std::int32_t losses = 0;
  void Visit(Fields& fields) {
    fields("explosions", explosions);
    fields("losses", losses);
  }
};

// --- Events for views, signals between systems

struct SoldierEvent : FrameEvent {
  EntityRef soldier;
};
struct EventOnSoldierHurt : SoldierEvent {
  std::int32_t health = 0;
  std::int32_t reserved = 0;  // fills the gap
};
struct EventOnSoldierLost : SoldierEvent {
  static constexpr bool kVerifiedOnly = true;
};

struct ISignalOnExplosion : ISignal {
  virtual void OnExplosion(Frame& frame, FPVector3 place, FP radius) = 0;
};

// --- Systems

class WalkSystem : public System {
  void Update(Frame& frame) override {
    const auto step = 4 * frame.DeltaTime();
    for (auto [entity, soldier, transform] : frame.Filter<Soldier, Transform3D>()) {
      // The last step goes exactly to the target instead of past it. A soldier already there has a
      // way of zero, which takes this branch too and so is never normalized.
      const auto way = soldier.target - transform.position.XZ();
      transform.position += FPVector3::FromXZ(way.SquaredLength() <= step * step ? way : way.Normalized() * step);
    }
  }
};

class MineSystem : public System {
  void Update(Frame& frame) override {
    for (auto [entity, mine, transform] : frame.Filter<Mine, Transform3D>()) {
      // A mine that wakes begins to count down in the same tick, as the code goes on to the
      // subtraction below.
      if (mine.fuse < 0 && IsSoldierNear(frame, entity, transform.position, mine.radius)) mine.fuse = 0.1_fp;
      if (mine.fuse < 0) continue;
      mine.fuse -= frame.DeltaTime();
      if (mine.fuse > 0) continue;
      frame.Destroy(entity);
      ++frame.Globals<Score>().explosions;
      frame.Signal(&ISignalOnExplosion::OnExplosion, transform.position, mine.radius);
    }
  }

  // Also notes the mine in the list of the soldier it finds. It stops at the first one in range,
  // so others nearby get no entry.
  static bool IsSoldierNear(Frame& frame, EntityRef mine, FPVector3 place, FP radius) {
    for (auto [entity, soldier, transform] : frame.Filter<Soldier, Transform3D>()) {
      if (Distance(transform.position, place) > radius) continue;
      frame.Allocate(soldier.minesMet).Add(mine);
      return true;
    }
    return false;
  }
};

// Only reacts: to explosions, and to the end of soldiers.
class DamageSystem : public System, public ISignalOnExplosion, public IOnRemoved<Soldier> {
  void OnExplosion(Frame& frame, FPVector3 place, FP radius) override {
    for (auto [entity, soldier, transform] : frame.Filter<Soldier, Transform3D>()) {
      if (Distance(transform.position, place) > radius) continue;
      // From 100 health the first explosion leaves 40 and the second -20, so two are needed to
      // lose a soldier.
      soldier.health -= 60;
      // Raised before the entity is destroyed, so views hear of the hurt before the loss.
      frame.Raise<EventOnSoldierHurt>(entity, soldier.health);
      if (soldier.health <= 0) frame.Destroy(entity);
    }
  }

  void OnRemoved(Frame& frame, EntityRef entity, Soldier&) override {
    ++frame.Globals<Score>().losses;
    frame.Raise<EventOnSoldierLost>(entity);
  }
};

// --- Commands: what players send

struct MoveCommand : Command {
  EntityRef soldier;
  FPVector2 target;
  void Visit(Fields& fields) override {
    fields("soldier", soldier);
    fields("target", target);
  }
};

class CommandSystem : public System {
  void Update(Frame& frame) override {
    for (std::int32_t i = 0; i < frame.PlayerCount(); ++i) {
      // Null when the player sent nothing or another kind of command; the soldier then stays null
      // too and keeps his old target.
      const auto* const move = dynamic_cast<MoveCommand*>(frame.CommandOf(PlayerRef(i)));
      auto* const soldier = move ? frame.Get<Soldier>(move->soldier) : nullptr;
      // The reference comes from a player, so it may name a soldier that is gone or belongs to
      // someone else. Only the owner's own soldier takes the new target.
      if (soldier && soldier->owner == PlayerRef(i)) soldier->target = move->target;
    }
  }
};

// --- All of it together

struct MinefieldSetup : BattleSetup {
  std::int32_t mineCount = 0;
  void Visit(Fields& fields) {
    fields("Seed", Seed);
    fields("mineCount", mineCount);
  }
};

class StartSystem : public System {
  void OnInit(Frame& frame) override {
    for (std::int32_t i = 0; i < frame.PlayerCount(); ++i) {
      const auto entity = frame.Create();
      frame.Set(entity, Transform3D{{0, 0, 10 * i}, {}});
      // The target is the place where he stands, with z as its second number, so he doesn't walk
      // before a command comes. Player 1 starts at x 0, z 10 and has the target {0, 10}.
      frame.Set(entity, Soldier{.owner = PlayerRef(i), .target = {0, 10 * i}});
      frame.Set(entity, Selectable{});
    }
    for (std::int32_t i = 0; i < frame.Setup<MinefieldSetup>().mineCount; ++i) {
      const auto entity = frame.Create();
      // Three mines lie at x 10, 20 and 30 on z 0. With a radius of 2 they are out of reach for
      // player 1, who waits at z 10.
      frame.Set(entity, Transform3D{{10 + 10 * i, 0, 0}, {}});
      frame.Set(entity, Mine{.radius = 2});
    }
  }
};

class MinefieldRules : public Rules {
 public:
  MinefieldRules() {
    components.Add<Transform3D, Mine, Selectable, Soldier>();
    // The base comes first, so that each derived event finds it as its parent.
    events = EventTypes::Of<SoldierEvent, EventOnSoldierHurt, EventOnSoldierLost>();
    commands.Add<MoveCommand>();
    SetGlobals<Score>();
  }

  Systems CreateSystems(const BattleSetup&) const override {
    return MakeSystems<StartSystem, CommandSystem, WalkSystem, MineSystem, DamageSystem>();
  }
  std::unique_ptr<BattleSetup> ReadSetup(std::span<const std::uint8_t> bytes) const override {
    auto setup = std::make_unique<MinefieldSetup>();
    FromBytes(bytes, *setup);
    return setup;
  }
  // Players bring no data of their own in this game.
  std::unique_ptr<PlayerSetup> ReadPlayer(const Frame&, PlayerRef, std::span<const std::uint8_t>) const override {
    return nullptr;
  }
};

// Plays a whole small battle. Player 0's soldier walks along x through the first two mines and is
// lost at the second, so the third never goes off. Mines lie 10 apart and he covers 4 a second,
// which puts the explosions 2.5 seconds apart, here the 50 ticks between 42 and 92.
TEST(ExampleTest, ASoldierWalksIntoTwoMines) {
  MinefieldSetup setup;
  setup.mineCount = 3;
  const auto rules = std::make_shared<MinefieldRules>();
  Simulation simulation(rules, {.playerCount = 2, .setup = ToBytes(setup)});
  Frame frame(simulation);
  simulation.Advance(frame);

  // The command must name the soldier by his reference, so he is looked up in the frame first.
  EntityRef first;
  for (auto [entity, soldier, mark] : frame.Filter<Soldier, Selectable>(Without<Mine>()))
    if (soldier.owner == PlayerRef(0)) first = entity;
  MoveCommand move;
  move.soldier = first;
  move.target = {100, 0};
  const Input input{.player = PlayerRef(0), .bytes = rules->commands.Write(move)};
  // One tick with the command is enough: the target stays in the soldier, and the ticks below go
  // on without inputs.
  simulation.Advance(frame, {&input, 1});

  std::vector<std::string> heard;
  while (frame.Number() < 200) {
    simulation.Advance(frame);
    // Read after each tick, as the list holds the events of one tick only.
    simulation.ForEachEvent([&](const FrameEvent& event) {
      heard.push_back(rules->events.TypeOf(event.id).Name() + " " + std::to_string(event.tick));
    });
  }
  EXPECT_FALSE(frame.Exists(first));
  EXPECT_EQ(frame.Get<Soldier>(first), nullptr);
  EXPECT_EQ(frame.Globals<Score>().explosions, 2);
  EXPECT_EQ(frame.Globals<Score>().losses, 1);
  EXPECT_THAT(heard, ::testing::ElementsAre("EventOnSoldierHurt 42", "EventOnSoldierHurt 92", "EventOnSoldierLost 92"));
}

}  // namespace
}  // namespace game::lockstep
