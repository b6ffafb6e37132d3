/*
 * Plays single sounds with parameters and passes bus volume and muting to the mixer, which is
 * addressed by the bus's text.
 */
#include "services/audio/audio_extensions.h"

#include "platform/audio/mixer.h"
#include "platform/audio/sound.h"

namespace game {

void AudioParamRef::Visit(Fields& fields) {
  fields("Name", Name);
  fields("Value", Value);
}

void AudioExtensions::PlayOneShot(const std::string& eventPath, std::span<const AudioParamRef> parameters) {
  const Sound sound(eventPath);
  // Set before Play, so that the sound starts with these values.
  for (const auto& parameter : parameters) sound.SetParameter(parameter.Name, parameter.Value);
  sound.Play();
}

void AudioVolumeHelper::SetVolume(AudioBus bus, float value) { Mixer::SetBusVolume(ToString(bus), value); }

void AudioVolumeHelper::Mute(AudioBus bus, bool muted) { Mixer::MuteBus(ToString(bus), muted); }

}  // namespace game
