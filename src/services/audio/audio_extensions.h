// Parameters and buses of sounds, as the game's data and settings name them.
#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace game {

class Fields;

struct AudioParamRef {
  std::string Name;
  float Value = 0;

  void Visit(Fields& fields);
};

enum class AudioOutput : std::int32_t { Music, Ambient, SFX, UI, Voice };

class AudioExtensions {
 public:
  static void PlayOneShot(const std::string& eventPath, std::span<const AudioParamRef> parameters);
};

enum class AudioBus : std::uint8_t { Music = 1, VFX = 2 };

class AudioVolumeHelper {
 public:
  static void SetVolume(AudioBus bus, float value);
  static void Mute(AudioBus bus, bool muted);
};

}  // namespace game
