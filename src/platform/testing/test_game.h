// A game whose systems do at random all that a frame allows, most of it while they walk. It counts in its globals what
// isn't as the engine promises.
#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <vector>

#include "platform/lockstep/bit_stream.h"
#include "platform/lockstep/culling_system.h"
#include "platform/lockstep/rules.h"
#include "platform/lockstep/simulation.h"
#include "platform/lockstep/transform.h"

namespace game::lockstep::test {

// The value steers much of what happens: MakeWalker derives the other components from it, and
// ReactionSystem decides by it what else a removal sets off.
struct Walker {
  std::int64_t value = 0;
  PlayerRef owner;
  Bool32 isAngry;
  void Visit(Fields& fields) {
    fields("value", value);
    fields("owner", owner);
    fields("isAngry", isAngry);
  }
};

struct Bag {
  ListRef<std::int64_t> items;
  DictionaryRef<std::int32_t, FP> prices;
  DictionaryRef<EntityRef, ListRef<EntityRef>> circles;
  HashSetRef<EntityRef> friends;
  PointerRef<FPVector3> home;

  // BagSystem resolves items without allocating it, so the list has to be there already; the other
  // collections are allocated where they are used.
  void Prepare(Frame& frame) { frame.Allocate(items); }
  void Visit(Fields& fields) {
    fields("items", items);
    fields("prices", prices);
    fields("circles", circles);
    fields("friends", friends);
    fields("home", home);
  }
};

struct Heavy {
  std::array<FP, 150> numbers;
  void Visit(Fields& fields) { fields("numbers", numbers); }
};

struct Mark {};

// Any fault counts a broken promise of the engine, so faults has to stay 0; the other two only add
// up what happened.
struct Globals {
  std::int32_t faults = 0;
  std::int32_t removals = 0;
  FP total;
  void Visit(Fields& fields) {
    fields("faults", faults);
    fields("removals", removals);
    fields("total", total);
  }
};

struct WalkerEvent : FrameEvent {
  EntityRef walker;
};
struct EventOnGone : WalkerEvent {};

struct ISignalOnShock : ISignal {
  virtual void OnShock(Frame& frame, EntityRef walker, FP strength) = 0;
};

// Value 45 gives owner 1, a transform at (45, 0, 8) and a bag, being odd and a multiple of 3;
// value 2 gives a walker alone. The lowest bit is 0 or 1 for negative values too, which fits the
// two players of StartWith.
inline EntityRef MakeWalker(Frame& frame, std::int64_t value) {
  const auto entity = frame.Create();
  frame.Set(entity, Walker{.value = value, .owner = PlayerRef(static_cast<std::int32_t>(value & 1))});
  if (value % 2) frame.Set(entity, Transform3D{{value % 100, 0, value % 37}, {}});
  if (value % 3 == 0) frame.Set(entity, Bag{});
  return entity;
}

class StartSystem : public System {
  void OnInit(Frame& frame) override {
    for (int i = 0; i < 200; ++i) MakeWalker(frame, i);
  }
  void Update(Frame& frame) override {
    int count = 0;
    for ([[maybe_unused]] const auto [entity, walker] : frame.Filter<Walker>()) ++count;
    for (; count < 150; ++count) MakeWalker(frame, frame.Rng().Next(0, 1000));
  }
};

// Walks while it creates, destroys, adds and removes, and writes through every pointer that it got.
class ChangeSystem : public System {
  // The list taken beforehand says what the walk should give: the same order, without walkers that
  // go meanwhile and without new ones. The pointers are kept to the end, to see whether their
  // memory still holds what was written.
  void Update(Frame& frame) override {
    auto& faults = frame.Globals<Globals>().faults;
    std::vector<EntityRef> expected;
    for (auto [entity, walker] : frame.Filter<Walker>()) expected.push_back(entity);

    struct Held {
      Walker* walker;
      std::int64_t value;
    };
    std::vector<Held> held;
    std::size_t next = 0;
    for (auto [entity, walker] : frame.Filter<Walker>()) {
      while (next < expected.size() && !(frame.IsValid(expected[next]) && frame.Has<Walker>(expected[next]))) ++next;
      // The range is tested first, so nothing is read past the list. A walker made during the walk
      // that turned up here would count as a fault.
      faults += next >= expected.size() || expected[next++] != entity;

      walker.value = frame.Rng().Next(0, 1'000'000);
      held.push_back({&walker, walker.value});
      // May be the current walker, one still to come or one already gone, so the calls below meet
      // dead references too.
      const auto other =
          expected[static_cast<std::size_t>(frame.Rng().Next(0, static_cast<std::int32_t>(expected.size())))];
      switch (frame.Rng().Next(0, 13)) {
        case 0: MakeWalker(frame, frame.Rng().Next(0, 1000)); break;
        case 1:
          // Destroying twice has to be harmless. The entity is then invalid at once but still
          // exists, with its walker at the same address.
          frame.Destroy(entity);
          frame.Destroy(entity);
          faults += frame.IsValid(entity) || !frame.Exists(entity) || frame.Get<Walker>(entity) != &walker;
          break;
        case 2:
          frame.Remove<Walker>(entity);
          faults += frame.Has<Walker>(entity);
          break;
        case 3: frame.Destroy(other); break;
        case 4: frame.Set(entity, Heavy{}); break;
        case 5: frame.Remove<Heavy>(other); break;
        case 6: frame.Set(entity, Mark{}); break;
        case 7: frame.Set(other, Bag{}); break;
        case 8: frame.Remove<Bag>(entity); break;
        case 9: frame.Signal(&ISignalOnShock::OnShock, entity, frame.Rng().Next()); break;
        case 10: frame.Destroy(MakeWalker(frame, 7)); break;
        case 11:
          for (auto [neighbour, mark, bag] : frame.Filter<Mark, Bag>(Without<Heavy>()))
            if (neighbour != entity) frame.Remove<Mark>(neighbour);
          break;
        default: break;
      }
      frame.Commit();  // does nothing here
    }
    // This also reads walkers that were removed or destroyed, so their memory may neither move nor
    // be used anew before the walk is over.
    for (const auto& [walker, value] : held) faults += walker->value != value;
  }
};

// Lifts walkers by one in each tick, unless nobody sees them.
class LiftSystem : public System {
  void Update(Frame& frame) override {
    for (auto [entity, walker, transform] : frame.Filter<Walker, Transform3D>())
      if (!CullingSystem::Of(frame).IsCulled(entity)) transform.position.y += 1;
  }
};

class BagSystem : public System {
  void Update(Frame& frame) override {
    auto& globals = frame.Globals<Globals>();
    // Empty for the first bag, which therefore gets no friend but does get a circle under the
    // empty reference.
    EntityRef last;
    for (auto [entity, bag, walker] : frame.Filter<Bag, Walker>()) {
      const auto items = frame.Resolve(bag.items);
      items.Add(walker.value);
      if (items.Count() > 20) items.Clear();
      // Backwards, so that a removal doesn't disturb what is still to be visited: of 3, 5, 6 first
      // 6 goes, then 3, and 5 stays.
      for (auto i = items.Count(); i-- > 0;)
        if (items[i] % 3 == 0) items.RemoveAt(i);

      const auto prices = frame.Allocate(bag.prices, 2);
      for (auto [key, price] : prices) {
        price += frame.Rng().Next();
        // Removes in the middle of the walk; price mustn't be used after this.
        if (price > 5) prices.Remove(key);
      }
      prices.GetOrAdd(static_cast<std::int32_t>(walker.value % 50)) += 1;
      for (auto [key, price] : prices) globals.total += price * key;

      if (last) frame.Allocate(bag.friends).Add(last);
      // A reference, because the next line stores the new list in the dictionary's own entry; with
      // a copy it would be lost.
      auto& circle = frame.Allocate(bag.circles).GetOrAdd(last);
      frame.Allocate(circle, 1).Add(entity);
      frame.Allocate(bag.home).x += 1;
      if (walker.value % 11 == 0) frame.Free(bag.prices);
      last = entity;
    }
  }
};

// Has no Update: it runs when components come and go and when a shock is signalled. Its answers
// change the frame again, so one removal can set off others.
class ReactionSystem : public System, public IOnAdded<Heavy>, public IOnRemoved<Walker>, public ISignalOnShock {
  void OnAdded(Frame& frame, EntityRef entity, Heavy& heavy) override {
    for (auto& number : heavy.numbers) number = Sqrt(frame.Rng().Next(0, 100));
    // The root of 81 is 9, so a first draw of 82 or more removes the component within its own
    // OnAdded.
    if (heavy.numbers[0] > 9) frame.Remove<Heavy>(entity);
  }
  void OnRemoved(Frame& frame, EntityRef entity, Walker& walker) override {
    ++frame.Globals<Globals>().removals;
    frame.Globals<Globals>().faults += frame.Get<Walker>(entity) != &walker;
    frame.Raise<EventOnGone>(entity);
    // Value 455 passes all three tests: it removes again what is being removed, makes a walker and
    // destroys the first one found. The new walker's value 3 passes none of them.
    if (walker.value % 5 == 0) frame.Remove<Walker>(entity);
    frame.Destroy(entity);
    if (walker.value % 7 == 0) MakeWalker(frame, 3);
    if (walker.value % 13 == 0)
      for (auto [other, victim] : frame.Filter<Walker>()) {
        frame.Destroy(other);
        break;
      }
  }
  // The walker may be gone or have no transform, as players name it in their commands. A strength
  // of 0.25 turns it by Yaw(90).
  void OnShock(Frame& frame, EntityRef walker, FP strength) override {
    if (auto* const transform = frame.Get<Transform3D>(walker))
      transform->rotation = FPQuaternion::Yaw(strength * 360) * transform->rotation;
  }
};

struct PokeCommand : Command {
  std::vector<EntityRef> walkers;
  std::string why;
  FP strength;
  void Visit(Fields& fields) override {
    fields("walkers", walkers);
    fields("why", why);
    fields("strength", strength);
  }
};

class PlayerSystem : public System, public ISignalOnPlayerDataSet, public ISignalOnPlayerDisconnected {
  void Update(Frame& frame) override {
    // The cast gives null for a player with no command or one of another type, who is then passed
    // over.
    for (int i = 0; i < frame.PlayerCount(); ++i)
      if (const auto* const poke = dynamic_cast<PokeCommand*>(frame.CommandOf(PlayerRef(i))))
        for (const auto walker : poke->walkers) frame.Signal(&ISignalOnShock::OnShock, walker, poke->strength);
    // BagSystem rests for ten ticks in fifty: it is switched off at 100 and on again at 110.
    if (frame.Number() % 50 == 0) frame.Disable<BagSystem>();
    if (frame.Number() % 50 == 10) frame.Enable<BagSystem>();
  }
  void OnPlayerDataSet(Frame& frame, PlayerRef player) override;
  void OnPlayerDisconnected(Frame& frame, PlayerRef player) override {
    for (auto [entity, walker] : frame.Filter<Walker>())
      if (walker.owner == player) frame.Destroy(entity);
  }
};

// Names the inherited seed, so that StartWith can write it to bytes and ReadSetup can read it
// back.
struct Setup : BattleSetup {
  void Visit(Fields& fields) { fields("Seed", Seed); }
};

struct Profile : PlayerSetup {
  std::string name;
  std::int32_t strength = 0;
  void Visit(Fields& fields) {
    fields("name", name);
    fields("strength", strength);
  }
};

// Stands here because it needs Profile to be complete. The player's data is read without a test
// for null, so it must be stored before the signal comes.
inline void PlayerSystem::OnPlayerDataSet(Frame& frame, PlayerRef player) {
  frame.Set(MakeWalker(frame, frame.PlayerData<Profile>(player)->strength), Mark{});
}

class TestRules : public Rules {
 public:
  TestRules() {
    components.Add<Transform3D, Bag, Heavy, Mark, Walker>();
    events = EventTypes::Of<WalkerEvent, EventOnGone>();
    commands.Add<PokeCommand>();
    SetGlobals<Globals>();
  }
  // The order counts: several systems draw from the same Rng, so moving one changes what the
  // others draw. CullingSystem stands before LiftSystem, which asks it.
  Systems CreateSystems(const BattleSetup&) const override {
    auto systems = MakeSystems<CullingSystem, PlayerConnectionSystem, StartSystem, PlayerSystem, LiftSystem>();
    systems.push_back(std::make_unique<SystemGroup>("Changes", MakeSystems<ChangeSystem, BagSystem>()));
    systems.push_back(std::make_unique<ReactionSystem>());
    return systems;
  }
  std::unique_ptr<BattleSetup> ReadSetup(std::span<const std::uint8_t> bytes) const override {
    auto setup = std::make_unique<Setup>();
    FromBytes(bytes, *setup);
    return setup;
  }
  std::unique_ptr<PlayerSetup> ReadPlayer(const Frame&, PlayerRef, std::span<const std::uint8_t> bytes) const override {
    auto profile = std::make_unique<Profile>();
    FromBytes(bytes, *profile);
    return profile;
  }
};

inline BattleStart StartWith(std::int32_t seed) {
  Setup setup;
  setup.Seed = seed;
  return {.playerCount = 2, .setup = ToBytes(setup)};
}

}  // namespace game::lockstep::test
