/*
 * Finds a voice line in a package or along its chain of bases, and checks a loaded package for
 * repeated lines.
 */
#include "battle/sound/voice_package.h"

#include <algorithm>

#include "platform/core/errors.h"
#include "platform/core/format.h"

namespace game::sound {

const VoicePackage::VoiceEventData* VoicePackage::GetVoiceEvent(Voice voice) const {
  const auto own = std::ranges::find(_events, voice, &VoiceEventData::Id);
  // The pointer leads into _events, so it holds until that vector changes.
  if (own != _events.end()) return &*own;
  return _basePackage ? _basePackage->GetVoiceEvent(voice) : nullptr;
}

void VoicePackage::OnLoaded() const {
  // The base's lines aren't compared, as a package may replace them with its own.
  for (const auto& event : _events)
    if (std::ranges::count(_events, event.Id, &VoiceEventData::Id) > 1)
      throw FormatException(Format("The voice line {0} is listed twice.", event.Id));
}

void VoicePackage::VoiceEventData::Visit(Fields& fields) {
  fields("Id", Id);
  fields("Event", Event);
  fields("Tips", Tips);
  fields("Params", Params);
}

void VoicePackage::Visit(Fields& fields) {
  fields("_basePackage", _basePackage);
  fields("_events", _events);
}

}  // namespace game::sound
