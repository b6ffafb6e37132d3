/*
 * Gives game code handles and components through which it starts, steers and stops sounds. A Sound
 * shares one SoundInstance with its copies and with the mixer, so setters write straight into what
 * the mixer reads at the end of the frame. SoundEmitter builds such handles for its object, and
 * SoundListener tells the mixer where to hear from.
 */
#include "platform/audio/sound.h"

#include "platform/audio/mixer.h"
#include "platform/audio/sound_instance.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/transform.h"
#include "platform/tasks/frame_loop.h"

namespace game {

Sound::Sound(std::string path) : _instance(std::make_shared<SoundInstance>()) {
  // Lets Loops answer before the first Play; Mixer::Start looks the event up again.
  _instance->event = Mixer::FindEvent(path);
  _instance->path = std::move(path);
}

bool Sound::Exists(std::string_view path) { return Mixer::FindEvent(path) != nullptr; }

// The handle is gone on return, so a loop started this way fades out at once, while other sounds
// play to their end.
void Sound::PlayOneShot(const std::string& path, const Vector3& position) {
  const Sound sound(path);
  sound.SetPosition(position);
  sound.Play();
}

Event<const std::string&, const Vector3&>& Sound::Starts() {
  static Event<const std::string&, const Vector3&> event;
  return event;
}

void Sound::Play() const {
  if (!_instance || _instance->path.empty()) return;
  Mixer::Start(_instance);
  // Raised even when the mixer has refused the start because of a rest or the limit.
  Starts().Raise(_instance->path, _instance->position);
}

void Sound::Stop(StopMode mode) const {
  if (_instance) _instance->Stop(mode);
}

bool Sound::IsPlaying() const { return _instance && _instance->state == SoundInstance::State::Playing; }

bool Sound::Loops() const { return _instance && _instance->event && _instance->event->loops; }

float Sound::Volume() const { return _instance ? _instance->volume : 0; }

void Sound::SetVolume(float volume) const {
  if (_instance) _instance->volume = volume;
}

float Sound::Parameter(std::string_view name) const { return _instance ? _instance->Parameter(name) : 0; }

void Sound::SetParameter(std::string_view name, float value) const {
  if (_instance) _instance->parameters.insert_or_assign(std::string(name), value);
}

void Sound::SetPosition(const Vector3& position) const {
  if (_instance) _instance->position = position;
}

void Sound::Follow(Ref<Transform> transform) const {
  if (_instance) _instance->followed = transform;
}

void SoundEmitter::Play() {
  if (_event.empty() || (_sound.Loops() && _sound.IsPlaying())) return;
  // A fresh instance leaves the one before to play out. Parameters set on that one don't carry
  // over.
  _sound = Sound(_event);
  _sound.SetPosition(GetTransform()->Position());
  // Other sounds stay where they began, because a pooled object may be used somewhere else before they end.
  if (_sound.Loops()) _sound.Follow(GetTransform());
  _sound.Play();
}

void SoundEmitter::Visit(Fields& fields) {
  fields("event", _event);
  fields("playOnEnable", _playOnEnable);
}

void SoundEmitter::OnEnable() {
  // The flag keeps a second enabling during the wait from starting a second task.
  if (_playOnEnable && !std::exchange(_playsSoon, true)) PlayInPlace().Forget();
}

// A new instance is often switched off again, put where it belongs and switched on within the same frame.
Task<> SoundEmitter::PlayInPlace() {
  co_await Yield(FramePhase::PostLateUpdate, DestroyToken());
  _playsSoon = false;
  // The object may have been switched off again during the wait.
  if (IsActiveAndEnabled()) Play();
}

void SoundEmitter::OnDisable() {
  if (!_sound.Loops()) return;
  Stop();
  _sound.Follow(nullptr);  // A pooled object may be somewhere else before it has faded out.
}

void SoundParameterTrigger::Trigger() const {
  if (!_emitter) return;
  for (const auto& [name, value] : _parameters) _emitter->SetParameter(name, value);
}

void SoundParameterTrigger::Visit(Fields& fields) {
  fields("emitter", _emitter);
  fields("parameters", _parameters);
}

// Enabling again puts a listener at the end of the mixer's list, and so in use.
void SoundListener::OnEnable() { Mixer::AddListener(GetTransform()); }

void SoundListener::OnDisable() { Mixer::RemoveListener(GetTransform()); }

void RegisterSoundClasses() { ComponentClasses::Register<SoundEmitter, SoundParameterTrigger, SoundListener>(); }

}  // namespace game
