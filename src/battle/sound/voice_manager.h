// Plays the voice lines of units, one at a time.
#pragma once

#include <map>
#include <set>
#include <string>
#include <utility>

#include "battle/sound/voice_package.h"
#include "platform/scene/component.h"

namespace game {
class SoundEmitter;
}

namespace game::sound {

class VoiceManager final : public Component {
 public:
  static Ref<VoiceManager> Instance();  // the one that woke last; null outside battles

  // A line is dropped while another one is spoken, and the answer is false. One with a position is heard from there,
  // and holds up no other.
  static bool PlayVoice(Ref<VoicePackage> package, Voice voice, Ref<Transform> position = {});

  // Emitters are made ahead of the battle: a package's at once, or those of all listed packages together.
  void WarmUp(Ref<VoicePackage> package);
  void AddToWarmupList(Ref<VoicePackage> package) { _warmupPacks.insert(package); }
  void WarmUpAll();
  void CleanUpWarmupList();

  // Lines with the same event and parameters share one. Null for no line.
  Ref<SoundEmitter> GetVoiceEmitter(const VoicePackage::VoiceEventData* data);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  using EmitterKey = std::pair<std::string, std::map<std::string, float>>;

  bool Play(Ref<VoicePackage> package, Voice voice, Ref<Transform> position);

  Ref<GameObject> _emitterContainer;
  std::set<Ref<VoicePackage>> _warmupPacks;
  std::map<EmitterKey, Ref<SoundEmitter>> _emitters;
  Ref<SoundEmitter> _currentPlayingEmitter;
};

// Makes the manager and the packages known to templates.
void RegisterVoiceClasses();

}  // namespace game::sound
