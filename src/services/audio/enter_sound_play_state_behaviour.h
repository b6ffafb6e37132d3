#pragma once

#include <string>
#include <vector>

#include "platform/animation/animator.h"
#include "services/audio/audio_extensions.h"

namespace game {

// Plays a sound each time that its animator enters the state.
class EnterSoundPlayStateBehaviour final : public AnimatorBehaviour {
 public:
  explicit EnterSoundPlayStateBehaviour(std::string soundRef, std::vector<AudioParamRef> parameters = {})
      : _soundRef(std::move(soundRef)), _parameters(std::move(parameters)) {}

  void OnStateEnter(Animator& /*animator*/) override { AudioExtensions::PlayOneShot(_soundRef, _parameters); }

 private:
  const std::string _soundRef;
  const std::vector<AudioParamRef> _parameters;
};

}  // namespace game
