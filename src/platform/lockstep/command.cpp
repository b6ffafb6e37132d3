/*
 * Turns commands into bytes and back: a 16-bit number, then the fields. The number is the place in
 * _types, so peers must add the same types in the same order.
 */
#include "platform/lockstep/command.h"

#include <algorithm>

#include "platform/core/errors.h"
#include "platform/lockstep/bit_stream.h"

namespace game::lockstep {

std::vector<std::uint8_t> CommandTypes::Write(const Command& command) const {
  // Compares the exact type: a class derived from a listed one isn't found.
  const auto found =
      std::find_if(_types.begin(), _types.end(), [&](const Type& type) { return *type.type == typeid(command); });
  if (found == _types.end()) throw ArgumentException("The command isn't in the list of commands.", "command");
  std::uint64_t number = static_cast<std::uint64_t>(found - _types.begin()) + 1;
  BitStream stream;
  stream.SerializeBits(number, 16);
  stream.Serialize(const_cast<Command&>(command));  // writing doesn't change it
  return stream.Written();
}

std::unique_ptr<Command> CommandTypes::Read(std::span<const std::uint8_t> bytes) const {
  if (bytes.size() > kMostRecordBytes) return nullptr;
  try {
    BitStream stream(bytes);
    std::uint64_t number = 0;
    stream.SerializeBits(number, 16);
    // Checked before the number picks a type; 0 is never written.
    if (number == 0 || number > _types.size()) return nullptr;
    auto command = _types[number - 1].make();
    stream.Serialize(*command);
    // Up to 7 spare bits are padding; more means surplus bytes.
    return stream.RemainingBits() < 8 ? std::move(command) : nullptr;
  } catch (const FormatException&) {
    return nullptr;
  }
}

}  // namespace game::lockstep
