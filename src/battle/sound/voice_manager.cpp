/*
 * Plays voice lines through emitters that are cached by event and parameters. A request passes
 * from the static entry to the current manager, which refuses it while the last remembered emitter
 * plays, and otherwise takes the line from the package and its emitter from the cache. Warming up
 * fills the same cache beforehand, and after a clean-up emitters are made anew on demand.
 */
#include "battle/sound/voice_manager.h"

#include "framework/logging/log_manager.h"
#include "platform/assets/asset_types.h"
#include "platform/audio/sound.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/game_object.h"

namespace game::sound {
namespace {

const LoggerOf<VoiceManager> s_log;

Ref<VoiceManager> s_instance;

}  // namespace

Ref<VoiceManager> VoiceManager::Instance() { return s_instance; }

void VoiceManager::OnWake() {
  s_instance = this;
  GetGameObject()->SetName("VoiceManager");
}

bool VoiceManager::PlayVoice(Ref<VoicePackage> package, Voice voice, Ref<Transform> position) {
  // False means that another line is being spoken. No manager, like a line that the package lacks,
  // gives true.
  return !s_instance || s_instance->Play(package, voice, position);
}

bool VoiceManager::Play(Ref<VoicePackage> package, Voice voice, Ref<Transform> position) {
  if (_currentPlayingEmitter && _currentPlayingEmitter->IsPlaying()) return false;
  const auto* const data = package ? package->GetVoiceEvent(voice) : nullptr;
  const auto emitter = GetVoiceEmitter(data);
  if (!emitter) return true;

  _currentPlayingEmitter = emitter;
  if (position) {
    // The one-shot doesn't start the remembered emitter, so the next request doesn't find it
    // playing.
    Sound::PlayOneShot(data->Event, position->Position());
    return true;
  }
  emitter->Play();
  for (const auto& [name, value] : data->Params) emitter->SetParameter(name, value);
  return true;
}

Ref<SoundEmitter> VoiceManager::GetVoiceEmitter(const VoicePackage::VoiceEventData* data) {
  if (!data) return nullptr;
  // A new key gets a null entry, which is filled below. The same event with other parameters is
  // another key.
  const auto [entry, isNew] = _emitters.try_emplace({data->Event, data->Params});
  if (isNew) {
    entry->second = _emitterContainer->AddComponent<SoundEmitter>();
    entry->second->SetEvent(data->Event);
  }
  return entry->second;
}

void VoiceManager::WarmUp(Ref<VoicePackage> package) {
  AddToWarmupList(package);
  // The loop needs voices numbered from 1 without gaps, and kLastVoice has to move when one is
  // added at the end.
  for (int voice = 1; voice <= static_cast<int>(kLastVoice); ++voice)
    GetVoiceEmitter(package->GetVoiceEvent(Voice{voice}));
}

void VoiceManager::WarmUpAll() {
  for (const auto& package : _warmupPacks) {
    if (!package) return s_log.Error("voicePackage is null");
    // WarmUp inserts the package into the set that is iterated here, which changes nothing, as it
    // is already in it.
    WarmUp(package);
  }
}

void VoiceManager::CleanUpWarmupList() {
  for (const auto& [key, emitter] : _emitters) {
    if (emitter) emitter->Stop();
    Destroy(emitter);
  }
  _emitters.clear();
  _warmupPacks.clear();
  // Otherwise the next request would ask a destroyed emitter whether it plays.
  _currentPlayingEmitter = nullptr;
}

void VoiceManager::Visit(Fields& fields) { fields("_emitterContainer", _emitterContainer); }

void RegisterVoiceClasses() {
  ComponentClasses::Register<VoiceManager>();
  AssetTypes::Register<VoicePackage>();
}

}  // namespace game::sound
