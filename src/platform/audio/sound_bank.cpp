/*
 * Reads sound banks from JSON and rejects events that could not be played. Each Visit names the
 * fields of its type, FromText fills a bank through them, and its check upholds what the mixer
 * later relies on without testing.
 */
#include "platform/audio/sound_bank.h"

#include <cmath>
#include <nlohmann/json.hpp>

#include "platform/core/format.h"
#include "platform/core/json_document.h"

namespace game {

// From 1500 to 900 with 0.01 seconds, the value after 0.01 seconds is 900 + 600 * 0.37, about
// 1121. The target is approached but not reached at a set time.
float Glide::At(float time) const { return seconds > 0 ? to + (from - to) * std::exp(-time / seconds) : from; }

void Glide::Visit(Fields& fields) {
  fields("from", from);
  fields("to", to);
  fields("seconds", seconds);
}

void SoundLayer::Visit(Fields& fields) {
  fields("wave", wave);
  fields("hz", hz);
  fields("lowpass", lowpass);
  fields("highpass", highpass);
  fields("q", q);
  fields("at", at);
  fields("attack", attack);
  fields("hold", hold);
  fields("sustains", sustains);
  fields("decay", decay);
  fields("throb", throb);
  fields("gain", gain);
}

void SoundPart::Visit(Fields& fields) {
  fields("instrument", instrument);
  fields("layers", layers);
  fields("notes", notes);
  fields("gain", gain);
}

void ParameterRange::Visit(Fields& fields) {
  fields("parameter", parameter);
  fields("from", from);
  fields("to", to);
}

// The recording is not read from the text; it has to be filled in before the bank goes to the
// mixer.
void SoundTrack::Visit(Fields& fields) {
  fields("parts", parts);
  fields("file", file);
  fields("peakDb", peakDb);
  fields("drive", drive);
  fields("room", room);
  fields("gainBy", gainBy);
  fields("pitchBy", pitchBy);
}

void SoundEvent::Range::Visit(Fields& fields) {
  fields("near", near);
  fields("far", far);
}

void SoundEvent::Visit(Fields& fields) {
  fields("bus", bus);
  fields("length", length);
  fields("step", step);
  fields("loops", loops);
  fields("most", most);
  fields("rest", rest);
  fields("picks", picks);
  fields("hush", hush);
  fields("pitch", pitch);
  fields("vary", vary);
  fields("range", range);
  fields("tracks", tracks);
}

void SoundBank::Visit(Fields& fields) {
  fields("instruments", instruments);
  fields("events", events);
}

SoundBank SoundBank::FromText(std::string_view json) {
  SoundBank bank;
  ReadFields(ParseJson(json), &bank, FieldTypeOf<SoundBank>(), [](const auto&, void*, const FieldType&) {});
  // One bad event rejects the whole bank. The pitch must exceed vary because chance may subtract
  // all of it: at 0 a sound would never age. PickTrack needs a track to choose from.
  for (const auto& [path, event] : bank.events)
    if (event.length <= 0 || event.step <= 0 || event.pitch <= event.vary || event.most < 1 || event.tracks.empty())
      throw FormatException(Format("{0} needs a track, and a length, step, pitch and limit above 0.", path));
  return bank;
}

}  // namespace game
