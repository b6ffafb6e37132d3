// The rules of a game: everything that is the same in each of its battles.
//
//   class MyRules : public Rules {
//     MyRules() {
//       components.Add<Transform3D, Mine, Unit>();
//       events = EventTypes::Of<EventOnExplosion>();
//       commands.Add<PlaceMineCommand>();
//       SetGlobals<MyGlobals>();
//     }
//     ...
//   };
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "platform/lockstep/asset.h"
#include "platform/lockstep/command.h"
#include "platform/lockstep/component_types.h"
#include "platform/lockstep/event_types.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/math/fp.h"

namespace game::lockstep {

using Systems = std::vector<std::unique_ptr<System>>;

// Systems that are switched on and off as one.
class SystemGroup : public System {
 public:
  SystemGroup(std::string name, Systems members) : _name(std::move(name)), _members(std::move(members)) {}
  const std::string& Name() const { return _name; }
  const Systems& Members() const { return _members; }

 private:
  std::string _name;
  Systems _members;
};

template <class... T>
Systems MakeSystems() {
  Systems systems;
  (systems.push_back(std::make_unique<T>()), ...);
  return systems;
}

// The setup with which every client of a battle starts; a game derives its own record.
class BattleSetup {
 public:
  virtual ~BattleSetup() = default;

  std::int32_t Seed = 0;
};

// A player's record about itself.
class PlayerSetup {
 public:
  virtual ~PlayerSetup() = default;
};

class Rules {
 public:
  virtual ~Rules() = default;

  ComponentTypes components;
  EventTypes events;
  CommandTypes commands;
  std::shared_ptr<const AssetDatabase> assets = std::make_shared<AssetDatabase>();
  FP deltaTime = 0.05_fp;
  std::int32_t mostPlayers = kMostPlayers;

  // A record of the game's own in each frame. Without this call there is none.
  template <class T>
  void SetGlobals() {
    static_assert(Plain<T>, "a frame holds plain values only; see Plain");
    globals = {detail::kTypeIndex<T>, sizeof(T), &FieldTypeOf<T>};
  }
  struct {
    std::uint32_t typeIndex;
    std::size_t size;
    const FieldType& (*fields)();
  } globals{};

  virtual Systems CreateSystems(const BattleSetup& setup) const = 0;

  // Both read what peers sent, and raise a FormatException when it can't be right. A player's record that is refused
  // changes nothing.
  virtual std::unique_ptr<BattleSetup> ReadSetup(std::span<const std::uint8_t> bytes) const = 0;
  virtual std::unique_ptr<PlayerSetup> ReadPlayer(const Frame& frame, PlayerRef player,
                                                  std::span<const std::uint8_t> bytes) const = 0;
};

}  // namespace game::lockstep
