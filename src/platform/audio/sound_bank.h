// Sounds as data. A bank holds events, and an event is a recipe from which its samples are made:
//
//   "event:/UI/Click": {"length": 0.08, "tracks": [{"peakDb": -18, "parts": [{"layers": [
//     {"wave": "Sine", "hz": [1500, 900, 0.01], "decay": 0.01}]}]}]}
//
// Times are in seconds. content/Audio/README.md explains how to write one.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace game {

class Fields;

// A value that starts at `from` and approaches `to`. Without `seconds` it stays at `from`.
struct Glide {
  float from = 0;
  float to = 0;
  float seconds = 0;

  float At(float time) const;
  void Visit(Fields& fields);
};

// One oscillator with its filters and its envelope.
struct SoundLayer {
  enum class Wave : std::uint8_t { Noise, Sine, Saw };

  Wave wave = Wave::Noise;
  Glide hz{1};    // a multiple of the note's pitch where a note is played
  Glide lowpass;  // 0 switches a filter off
  Glide highpass;
  float q = 0.7f;  // the resonance of the low-pass filter
  float at = 0;    // the delay after the start of the note
  float attack = 0.001f;
  float hold = 0;
  bool sustains = false;  // holds for as long as the note does
  float decay = 0.1f;
  float throb = 0;  // the frequency of a tremolo
  float gain = 1;

  void Visit(Fields& fields);
};

// An instrument that plays once, or note by note.
struct SoundPart {
  std::string instrument;  // a name for the layers, from this bank or from one that was loaded before it
  std::vector<SoundLayer> layers;
  std::string notes;  // "D3+F3:4 -:2 x" is a chord of four steps, a rest of two and a beat without pitch; they repeat
  float gain = 1;

  void Visit(Fields& fields);
};

// Maps a parameter's values from 0 to 1 onto a factor.
struct ParameterRange {
  std::string parameter;
  float from = 1;
  float to = 1;

  void Visit(Fields& fields);
};

// The tracks of an event start together, and parameters blend them. Of an event that picks, one plays, by chance.
struct SoundTrack {
  std::vector<SoundPart> parts;
  std::string file;  // the address of an Ogg Opus recording that is played in place of parts
  std::shared_ptr<const std::string> recording;  // what the file holds
  float peakDb = -12;
  float drive = 0;  // saturation
  float room = 0;   // the share of reverberation
  ParameterRange gainBy;
  ParameterRange pitchBy;

  void Visit(Fields& fields);
};

struct SoundEvent {
  // The distances at which a sound begins to fade and at which it is silent. Without them it has no place.
  struct Range {
    float near = 0;
    float far = 0;
    void Visit(Fields& fields);
  };

  std::string bus = "VFX";
  float length = 1;
  float step = 1;  // the length of a note of one step
  bool loops = false;
  int most = 4;    // instances at a time; the oldest gives way, of loops with a place the farthest
  float rest = 0;  // seconds after a start in which another one is silent
  bool picks = false;
  float hush = 0;  // decibels by which the music is softer meanwhile
  float pitch = 1;
  float vary = 0;  // how far chance moves the pitch, as a fraction
  Range range;
  std::vector<SoundTrack> tracks;

  void Visit(Fields& fields);
};

struct SoundBank {
  std::map<std::string, std::vector<SoundLayer>> instruments;
  std::map<std::string, SoundEvent> events;

  // Raises a FormatException that names the place of a mistake.
  static SoundBank FromText(std::string_view json);
  void Visit(Fields& fields);
};

}  // namespace game
