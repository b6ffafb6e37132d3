/*
 * Decodes an Ogg Opus file in memory to one channel. The header decides how many decoded samples
 * are skipped between two kept ones; blocks are then read until the wanted seconds are full, the
 * file ends or an error comes.
 */
#include "platform/speakers/recording.h"

#include <opusfile.h>

#include <algorithm>
#include <array>
#include <memory>
#include <utility>

namespace game {
namespace {

constexpr int kOpusRate = 48000;

// Opus comes out at its full rate. What was recorded at a lower one has nothing to lose by going back to it.
int StepsBetweenSamples(const OggOpusFile& file) {
  constexpr std::uint32_t kLowestRate = 8000;
  const auto recordedAt = op_head(&file, 0)->input_sample_rate;
  // 16000 gives 3, so every third sample is kept. 44100 gives 1, and so does 96000, where the
  // division yields 0.
  return recordedAt < kLowestRate ? 1 : std::max(kOpusRate / static_cast<int>(recordedAt), 1);
}

}  // namespace

Recording Recording::Read(std::string_view bytes, float seconds) {
  const std::unique_ptr<OggOpusFile, decltype(&op_free)> file(
      op_open_memory(reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(), nullptr), &op_free);
  if (!file) return {.rate = kOpusRate, .isDamaged = true};
  const int step = StepsBetweenSamples(*file);
  Recording recording{.rate = kOpusRate / step, .isDamaged = false};
  std::array<float, 2 * kOpusRate / 50> stereo;
  const auto end = static_cast<std::size_t>(seconds * kOpusRate);
  for (std::size_t at = 0; at < end;) {
    const int count = op_read_float_stereo(file.get(), stereo.data(), stereo.size());
    // A negative count is an error, and what came before it is kept.
    recording.isDamaged = count < 0;
    if (count <= 0) break;
    for (std::size_t i = 0; std::cmp_less(i, count) && at < end; ++i, ++at)
      if (at % step == 0) recording.samples.push_back((stereo[2 * i] + stereo[2 * i + 1]) / 2);
  }
  return recording;
}

}  // namespace game
