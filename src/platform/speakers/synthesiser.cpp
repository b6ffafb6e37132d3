/*
 * Renders one track of a sound event into a buffer of floats at 32000 samples a second. The notes
 * of a part become chords, the layers of the part are added up to a tone for each pitch, and the
 * tones are mixed into the buffer at their steps. Then drive, room, level and fade work on the
 * whole buffer in this order, so that the level holds for what drive and room have made of it. For
 * a loop, tones and room run on from the end into the start.
 */
#include "platform/speakers/synthesiser.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <map>
#include <numbers>
#include <sstream>

#include "platform/audio/sound_bank.h"
#include "platform/core/format.h"
#include "platform/core/text.h"

namespace game {
namespace {

using Samples = std::vector<float>;

constexpr float kRate = Synthesiser::kSampleRate;
constexpr float kPi = std::numbers::pi_v<float>;

std::size_t SamplesIn(float seconds) { return static_cast<std::size_t>(std::lround(seconds * kRate)); }

// A state-variable filter with two poles, which stays stable while its corner moves.
class Filter {
 public:
  void Tune(float hz, float q) {
    // The tangent grows without bound towards half the rate, so the corner stops at 0.45 of it,
    // 14400 Hz.
    _g = std::tan(kPi * std::min(hz, 0.45f * kRate) / kRate);
    _k = 1 / q;
    _scale = 1 / (1 + _g * (_g + _k));
  }
  float Low(float input) { return Step(input).low; }
  float High(float input) { return Step(input).high; }

 private:
  struct Outputs {
    float low, high;
  };

  Outputs Step(float input) {
    const float high = (input - (_g + _k) * _first - _second) * _scale;
    const float band = _g * high + _first;
    const float low = _g * band + _second;
    _first = _g * high + band;
    _second = _g * band + low;
    return {low, high};
  }

  float _g = 0, _k = 0, _scale = 0;
  float _first = 0, _second = 0;
};

// The edge of the saw is rounded, or high notes would alias.
float Saw(float phase, float step) {
  const float plain = 2 * phase - 1;
  // Within one step of the jump a parabola bends the line towards 0, so that both sides meet
  // there: at phase 0 the result is -1 - (-1) = 0, and close to phase 1 it is nearly 1 - 1 = 0.
  if (const float after = phase / step; after < 1) return plain - (2 * after - after * after - 1);
  if (const float before = (phase - 1) / step; before > -1) return plain - (before * before + 2 * before + 1);
  return plain;
}

// Reads "D3", "Bb2" or "F#4" as a frequency. The beat "x" leaves the frequencies of its layers as they are.
float PitchOf(const std::string& name) {
  if (name == "x") return 1;
  // The place of the letter is its number of semitones above C. For D3 that is 2, so the exponent
  // is (2 - 9 - 12) / 12 and the result about 146.8 Hz.
  const auto letter = name.size() < 2 ? std::string_view::npos : std::string_view("C D EF G A B").find(name[0]);
  if (letter == std::string_view::npos || name.back() < '0' || name.back() > '9')
    throw FormatException(Format("{0} is not a note.", name));
  const int semitone = static_cast<int>(letter) + (name[1] == '#') - (name[1] == 'b');
  return 440 * std::exp2(static_cast<float>(semitone - 9 + 12 * (name.back() - '4')) / 12);
}

struct Chord {
  std::vector<float> pitches;  // empty for a rest
  int steps = 1;
};

// A word is a chord: D3+F#4:2 sounds two pitches for two steps, and -:4 rests for four. Without a
// colon it lasts one step.
std::vector<Chord> ReadNotes(const std::string& notes) {
  std::vector<Chord> chords;
  std::istringstream words(notes);
  for (std::string word; words >> word;) {
    auto& chord = chords.emplace_back();
    const auto colon = word.find(':');
    if (colon != std::string::npos) std::from_chars(word.data() + colon + 1, word.data() + word.size(), chord.steps);
    // AddPart moves on by these steps and would never reach its end with 0.
    if (chord.steps < 1) throw FormatException(Format("The note {0} has no length.", word));
    auto names = std::string_view(word).substr(0, colon);
    while (!names.empty() && names != "-") chord.pitches.push_back(PitchOf(std::string(TakePart(names, '+'))));
  }
  return chords;
}

class TrackRenderer {
 public:
  // FadeEnd turns the additional sample to 0. A loop has none, as it would lengthen each round.
  explicit TrackRenderer(const SoundEvent& event) : _event(event), _samples(SamplesIn(event.length) + !event.loops) {}

  Samples Render(const SoundTrack& track) && {
    for (const auto& part : track.parts) AddPart(part);
    if (track.drive > 0) Saturate(track.drive);
    if (track.room > 0) AddRoom(track.room);
    // Divides by the loudest sample, then sets the level: -6 dB is a factor of about 0.5.
    const float scale = std::pow(10.f, track.peakDb / 20) / Peak();
    for (float& sample : _samples) sample *= scale;
    if (!_event.loops) FadeEnd();
    return std::move(_samples);
  }

 private:
  void AddPart(const SoundPart& part) {
    const auto chords = ReadNotes(part.notes);
    if (chords.empty()) return Mix(MakeTone(part.layers, 1, _event.length), 0, part.gain);
    // A tune repeats most of its tones, which are made once. Noise that repeats would be heard as such.
    const bool isNoisy = std::ranges::count(part.layers, SoundLayer::Wave::Noise, &SoundLayer::wave) > 0;
    std::map<std::pair<float, int>, Samples> tones;
    const auto end = std::lround(_event.length / _event.step);
    for (long steps = 0, next = 0; steps < end; ++next) {
      const auto& chord = chords[next % chords.size()];
      for (const float pitch : chord.pitches) {
        auto& tone = tones[{pitch, chord.steps}];
        if (isNoisy || tone.empty()) tone = MakeTone(part.layers, pitch, static_cast<float>(chord.steps) * _event.step);
        // The place comes from the whole number of steps, not from adding up rounded lengths, so
        // the tones don't drift away from the beat.
        Mix(tone, SamplesIn(static_cast<float>(steps) * _event.step), part.gain);
      }
      steps += chord.steps;
    }
  }

  Samples MakeTone(const std::vector<SoundLayer>& layers, float pitch, float held) {
    Samples tone;
    for (const auto& layer : layers) AddLayer(layer, pitch, held, tone);
    return tone;
  }

  void AddLayer(const SoundLayer& layer, float pitch, float held, Samples& tone) {
    constexpr std::size_t kSamplesPerTuning = 16;
    // After seven decays a level has fallen to e^-7, below a thousandth.
    constexpr float kDecaysUntilSilent = 7;
    const float release = std::max(layer.attack, layer.sustains ? held : layer.hold);
    const float fall = std::exp(-1 / (layer.decay * kRate));
    const auto first = SamplesIn(layer.at);
    auto end = first + SamplesIn(release + kDecaysUntilSilent * layer.decay);
    if (!_event.loops) end = std::min(end, _samples.size());
    if (tone.size() < end) tone.resize(end);
    Filter lowpass, highpass;
    float phase = 0, step = 0, level = layer.gain;
    for (std::size_t i = 0; first + i < end; ++i) {
      const float time = static_cast<float>(i) / kRate;
      if (i % kSamplesPerTuning == 0) {
        step = pitch * layer.hz.At(time) / kRate;
        lowpass.Tune(layer.lowpass.At(time), layer.q);
        highpass.Tune(layer.highpass.At(time), 0.7f);
      }
      // Adding up steps keeps the wave whole while its pitch slides; a phase worked out from the
      // time would jump.
      phase += step;
      phase -= std::floor(phase);
      float sample = Oscillate(layer.wave, phase, step);
      if (layer.lowpass.from > 0) sample = lowpass.Low(sample);
      if (layer.highpass.from > 0) sample = highpass.High(sample);
      if (layer.throb > 0) sample *= 0.6f + 0.4f * std::sin(2 * kPi * layer.throb * time);
      if (time > release) level *= fall;
      // Without an attack the condition is false, so nothing is divided by 0.
      tone[first + i] += sample * level * (time < layer.attack ? time / layer.attack : 1);
    }
  }

  // What passes the end of a loop comes in at its start, so that the loop has no seam.
  void Mix(const Samples& tone, std::size_t at, float gain) {
    for (std::size_t i = 0; i < tone.size(); ++i, ++at) {
      if (at == _samples.size()) {
        if (!_event.loops) return;
        at = 0;
      }
      _samples[at] += tone[i] * gain;
    }
  }

  float Oscillate(SoundLayer::Wave wave, float phase, float step) {
    if (wave == SoundLayer::Wave::Sine) return std::sin(2 * kPi * phase);
    if (wave == SoundLayer::Wave::Saw) return Saw(phase, step);
    // Wraps round at 32 bits. As it begins at 1 in each renderer, the same recipe gives the same
    // noise.
    _noise = _noise * 1664525 + 1013904223;
    return static_cast<float>(static_cast<std::int32_t>(_noise)) / 2147483648.f;
  }

  void Saturate(float drive) {
    // Brings the peak to the drive before the curve bends it: with a drive of 2 the loudest sample
    // becomes 0.96 and one half as loud 0.76.
    const float scale = drive / Peak();
    for (float& sample : _samples) sample = std::tanh(sample * scale);
  }

  // Damped comb filters side by side. A loop begins with the tail of its end.
  void AddRoom(float share) {
    constexpr std::array<std::size_t, 6> kDelays = {1213, 1471, 1699, 1951, 2251, 2609};
    constexpr float kFeedback = 0.78f;
    constexpr float kDamping = 0.35f;
    constexpr float kLongestTail = 2;
    struct Comb {
      Samples line;
      std::size_t at = 0;
      float damped = 0;
    };
    std::array<Comb, kDelays.size()> combs;
    for (std::size_t i = 0; i < combs.size(); ++i) combs[i].line.resize(kDelays[i]);
    const auto echo = [&](float dry) {
      float sum = 0;
      for (auto& [line, at, damped] : combs) {
        sum += line[at];
        // Part of the last value is kept, which dulls an echo more with each round. With a
        // feedback below 1 the echoes die away.
        damped = line[at] + (damped - line[at]) * kDamping;
        line[at] = dry + damped * kFeedback;
        if (++at == line.size()) at = 0;
      }
      return sum;
    };
    const auto tail = _event.loops ? std::min(SamplesIn(kLongestTail), _samples.size()) : 0;
    // Only fills the delay lines; the echoes are thrown away and the samples stay as they are.
    for (auto i = _samples.size() - tail; i < _samples.size(); ++i) echo(_samples[i]);
    for (float& sample : _samples) sample += echo(sample) * share / kDelays.size();
  }

  void FadeEnd() {
    // At most 640 samples, with factors that fall evenly to 0 for the last one.
    const auto count = std::min(SamplesIn(0.02f), _samples.size());
    for (std::size_t i = 1; i <= count; ++i)
      _samples[_samples.size() - i] *= static_cast<float>(i - 1) / static_cast<float>(count);
  }

  float Peak() const {
    // Above 0, so that a silent track can be divided by its peak.
    float peak = 1e-9f;
    for (const float sample : _samples) peak = std::max(peak, std::abs(sample));
    return peak;
  }

  const SoundEvent& _event;
  Samples _samples;
  std::uint32_t _noise = 1;
};

}  // namespace

std::vector<float> Synthesiser::Render(const SoundEvent& event, const SoundTrack& track) {
  return TrackRenderer(event).Render(track);
}

}  // namespace game
