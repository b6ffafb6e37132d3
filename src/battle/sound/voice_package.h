// Voice packages, one for each kind of unit.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "platform/scene/ref.h"

namespace game::sound {

enum class Voice : std::int32_t {
  Created = 1,
  Select,
  Move,
  Stop,
  Attack,
  UnderAttack,
  RankUp,
  Specialization,
  Disband,
  Retreat,
  CoverIn,
  CoverOut,
  Healed,
  Death,
  StartedDefaultToDeployed,
  StartedDeployedToDefault,
  FinishedDefaultToDeployed,
  FinishedDeployedToDefault,
  ActivateSkill,
  CarrierCollectUnits,
  CarrierFreeUnits,
};
inline constexpr Voice kLastVoice = Voice::CarrierFreeUnits;

// The voice lines of one kind of unit, and the sound events that play them. An asset:
//   {"_basePackage": "Voices/usa_infantry", "_events": [{"Id": "Select", "Event": "event:/VOICE/usa_gunner/Select"}]}
class VoicePackage {
 public:
  struct VoiceEventData {
    Voice Id{};
    std::string Event;
    std::string Tips;  // notes for content editors
    std::map<std::string, float> Params;
    void Visit(Fields& fields);
  };

  // The package's own line, or else its base's; null when neither has it.
  const VoiceEventData* GetVoiceEvent(Voice voice) const;

  void Visit(Fields& fields);
  void OnLoaded() const;  // refuses a line that is listed twice

 private:
  Ref<VoicePackage> _basePackage;
  std::vector<VoiceEventData> _events;
};

}  // namespace game::sound
