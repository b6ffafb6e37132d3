// Commands, with which players tell the battle what to do.
//
//   struct SurrenderCommand : Command { ... };
//   struct MoveCommand : Command {
//     std::vector<EntityRef> units;
//     FPVector3 target;
//     void Visit(Fields& fields) override { fields("units", units); fields("target", target); }
//   };
//
// Commands come from peers: every field can hold anything that its type can.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <typeinfo>
#include <vector>

namespace game {
class Fields;
}

namespace game::lockstep {

class Command {
 public:
  virtual ~Command() = default;
  virtual void Visit(Fields&) {}
};

// A command is sent as its number, its place in this list counted from 1, in 16 bits, and its fields.
class CommandTypes {
 public:
  template <class... T>
  CommandTypes& Add() {
    (_types.push_back({&typeid(T), [] { return std::unique_ptr<Command>(std::make_unique<T>()); }}), ...);
    return *this;
  }

  std::int32_t Count() const { return static_cast<std::int32_t>(_types.size()); }  // the highest number

  std::vector<std::uint8_t> Write(const Command& command) const;
  // Null when the bytes are no command.
  std::unique_ptr<Command> Read(std::span<const std::uint8_t> bytes) const;

 private:
  struct Type {
    const std::type_info* type;
    std::unique_ptr<Command> (*make)();
  };
  std::vector<Type> _types;
};

}  // namespace game::lockstep
