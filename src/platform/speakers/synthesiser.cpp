#include "platform/speakers/synthesiser.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <sstream>

#include "platform/audio/sound_bank.h"
#include "platform/core/format.h"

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
  if (const float after = phase / step; after < 1) return plain - (2 * after - after * after - 1);
  if (const float before = (phase - 1) / step; before > -1) return plain - (before * before + 2 * before + 1);
  return plain;
}

// Reads "D3", "Bb2" or "F#4" as a frequency. The beat "x" leaves the frequencies of its layers as they are.
float PitchOf(const std::string& name) {
  if (name == "x") return 1;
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

std::vector<Chord> ReadNotes(const std::string& notes) {
  std::vector<Chord> chords;
  std::istringstream words(notes);
  for (std::string word; words >> word;) {
    auto& chord = chords.emplace_back();
    const auto colon = word.find(':');
    if (colon != std::string::npos) std::from_chars(word.data() + colon + 1, word.data() + word.size(), chord.steps);
    if (chord.steps < 1) throw FormatException(Format("The note {0} has no length.", word));
    std::istringstream names(word.substr(0, colon));
    for (std::string name; std::getline(names, name, '+') && name != "-";) chord.pitches.push_back(PitchOf(name));
  }
  return chords;
}

class TrackRenderer {
 public:
  explicit TrackRenderer(const SoundEvent& event) : _event(event), _samples(SamplesIn(event.length) + !event.loops) {}

  Samples Render(const SoundTrack& track) && {
    for (const auto& part : track.parts) AddPart(part);
    if (track.drive > 0) Saturate(track.drive);
    if (track.room > 0) AddRoom(track.room);
    const float scale = std::pow(10.f, track.peakDb / 20) / Peak();
    for (float& sample : _samples) sample *= scale;
    if (!_event.loops) FadeEnd();
    return std::move(_samples);
  }

 private:
  struct Note {
    float start, held, pitch, gain;
  };

  void AddPart(const SoundPart& part) {
    const auto chords = ReadNotes(part.notes);
    if (chords.empty()) return AddNote(part, {0, _event.length, 1, part.gain});
    const auto end = std::lround(_event.length / _event.step);
    for (long steps = 0, next = 0; steps < end; ++next) {
      const auto& chord = chords[next % chords.size()];
      for (const float pitch : chord.pitches)
        AddNote(part, {steps * _event.step, chord.steps * _event.step, pitch, part.gain});
      steps += chord.steps;
    }
  }

  void AddNote(const SoundPart& part, const Note& note) {
    for (const auto& layer : part.layers) AddLayer(layer, note);
  }

  // What passes the end of a loop comes in at its start, so that the loop has no seam.
  void AddLayer(const SoundLayer& layer, const Note& note) {
    constexpr std::size_t kSamplesPerTuning = 16;
    constexpr float kDecaysUntilSilent = 7;
    const float release = std::max(layer.attack, layer.sustains ? note.held : layer.hold);
    const float fall = std::exp(-1 / (layer.decay * kRate));
    const auto first = SamplesIn(note.start + layer.at);
    const auto count = SamplesIn(release + kDecaysUntilSilent * layer.decay);
    Filter lowpass, highpass;
    float phase = 0, step = 0, level = note.gain * layer.gain;
    for (std::size_t i = 0; i < count && (_event.loops || first + i < _samples.size()); ++i) {
      const float time = static_cast<float>(i) / kRate;
      if (i % kSamplesPerTuning == 0) {
        step = note.pitch * layer.hz.At(time) / kRate;
        lowpass.Tune(layer.lowpass.At(time), layer.q);
        highpass.Tune(layer.highpass.At(time), 0.7f);
      }
      phase += step;
      phase -= std::floor(phase);
      float sample = Oscillate(layer.wave, phase, step);
      if (layer.lowpass.from > 0) sample = lowpass.Low(sample);
      if (layer.highpass.from > 0) sample = highpass.High(sample);
      if (layer.throb > 0) sample *= 0.6f + 0.4f * std::sin(2 * kPi * layer.throb * time);
      if (time > release) level *= fall;
      _samples[(first + i) % _samples.size()] += sample * level * (time < layer.attack ? time / layer.attack : 1);
    }
  }

  float Oscillate(SoundLayer::Wave wave, float phase, float step) {
    if (wave == SoundLayer::Wave::Sine) return std::sin(2 * kPi * phase);
    if (wave == SoundLayer::Wave::Saw) return Saw(phase, step);
    _noise = _noise * 1664525 + 1013904223;
    return static_cast<float>(static_cast<std::int32_t>(_noise)) / 2147483648.f;
  }

  void Saturate(float drive) {
    const float scale = drive / Peak();
    for (float& sample : _samples) sample = std::tanh(sample * scale);
  }

  // Damped comb filters side by side. A loop is run through twice, so that its start holds the tail of its end.
  void AddRoom(float share) {
    constexpr std::array<std::size_t, 6> kDelays = {1213, 1471, 1699, 1951, 2251, 2609};
    constexpr float kFeedback = 0.78f;
    constexpr float kDamping = 0.35f;
    const auto dry = _samples;
    for (const auto delay : kDelays) {
      Samples line(delay);
      float damped = 0;
      std::size_t at = 0;
      for (int pass = _event.loops ? 0 : 1; pass < 2; ++pass) {
        for (std::size_t i = 0; i < dry.size(); ++i, at = at + 1 == delay ? 0 : at + 1) {
          if (pass == 1) _samples[i] += line[at] * share / kDelays.size();
          damped = std::lerp(line[at], damped, kDamping);
          line[at] = dry[i] + damped * kFeedback;
        }
      }
    }
  }

  void FadeEnd() {
    const auto count = std::min(SamplesIn(0.02f), _samples.size());
    for (std::size_t i = 0; i < count; ++i) _samples.rbegin()[i] *= static_cast<float>(i) / count;
  }

  float Peak() const {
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
