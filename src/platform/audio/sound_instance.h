#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "platform/audio/sound.h"
#include "platform/audio/sound_bank.h"

namespace game {

// The state that the handles of one sound share with the mixer.
struct SoundInstance {
  enum class State : std::uint8_t { Stopped, Playing, FadingOut };

  std::string path;
  std::shared_ptr<const SoundEvent> event;  // null when no bank has the path
  State state = State::Stopped;
  std::uint64_t run = 0;  // a new number at every start
  std::size_t pick = 0;   // the track that plays of an event that picks
  double age = 0;         // seconds into the event
  float pitch = 1;
  float volume = 1;
  float fade = 1;
  Vector3 position;
  Ref<Transform> followed;
  std::map<std::string, float, std::less<>> parameters;

  float Parameter(std::string_view name) const {
    const auto found = parameters.find(name);
    return found == parameters.end() ? 0 : found->second;
  }

  void Stop(StopMode mode) {
    if (state != State::Stopped) state = mode == StopMode::Immediate ? State::Stopped : State::FadingOut;
  }
};

}  // namespace game
