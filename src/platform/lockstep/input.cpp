/*
 * Assigns inputs to ticks and finds them again. LocalInputSource keeps what Send brings until
 * InputsOf asks for a newer tick, then stamps it and moves it to the recording; ReplayInputSource
 * only reads a finished recording.
 */
#include "platform/lockstep/input.h"

#include <algorithm>

#include "platform/core/fields.h"

namespace game::lockstep {
namespace {

// Both searches are binary and need inputs by rising tick. Of the ticks 1, 3, 3, 5, asking for 3
// gives the middle two, and asking for 4 an empty span.
std::span<const Input> InputsIn(const Recording& recording, std::int32_t tick) {
  const auto begin = std::partition_point(recording.inputs.begin(), recording.inputs.end(),
                                          [&](const Input& input) { return input.tick < tick; });
  const auto end =
      std::partition_point(begin, recording.inputs.end(), [&](const Input& input) { return input.tick == tick; });
  return {begin, end};
}

}  // namespace

void Input::Visit(Fields& fields) {
  fields("tick", tick);
  fields("player", player);
  fields("kind", kind);
  fields("actor", actor);
  fields("bytes", bytes);
}

void BattleStart::Visit(Fields& fields) {
  fields("playerCount", playerCount);
  fields("setup", setup);
}

void Recording::Visit(Fields& fields) {
  fields("start", start);
  fields("lastTick", lastTick);
  fields("inputs", inputs);
}

std::optional<std::span<const Input>> LocalInputSource::InputsOf(std::int32_t tick) {
  // Asking for 7 after 4 stamps the inputs with 7; 5 and 6 then stay empty for good.
  if (tick > _recording.lastTick) {
    _recording.lastTick = tick;
    std::vector<Input> later;
    std::uint64_t commanded = 0;
    for (auto& input : _waiting) {
      const auto player = std::uint64_t{1} << (input.player.Index() & 63);
      const bool isCommand = input.kind == InputKind::Command;
      // A player's second command waits for the next tick to be decided, in its old order; other
      // kinds all enter now.
      if (isCommand && (commanded & player)) {
        later.push_back(std::move(input));
        continue;
      }
      if (isCommand) commanded |= player;
      input.tick = tick;
      _recording.inputs.push_back(std::move(input));
    }
    _waiting = std::move(later);
  }
  return InputsIn(_recording, tick);
}

void LocalInputSource::Send(Input input) {
  input.actor = 1;
  _waiting.push_back(std::move(input));
}

std::optional<std::span<const Input>> ReplayInputSource::InputsOf(std::int32_t tick) {
  // No value means that the recording is over; a quiet tick gives an empty span instead.
  if (tick > _recording.lastTick) return std::nullopt;
  return InputsIn(_recording, tick);
}

}  // namespace game::lockstep
