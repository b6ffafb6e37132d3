#pragma once

#include <vector>

namespace game {

struct SoundEvent;
struct SoundTrack;

// Makes the samples of a recipe, the same ones every time. Usable on any thread.
class Synthesiser {
 public:
  static constexpr int kSampleRate = 32000;

  // One channel, as long as the event. Raises a FormatException for a note that can't be read.
  static std::vector<float> Render(const SoundEvent& event, const SoundTrack& track);
};

}  // namespace game
