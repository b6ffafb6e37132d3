/*
 * Plays one event at a time and fades between events frame by frame. Play puts the new sound into
 * _eventInstance and hands the old one to FadeOutAndStop, while FadeIn raises its sound only as
 * long as that is still the current one. Operations without a token use the player's own, which
 * Dispose cancels.
 */
#include "services/audio/music_player.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"

namespace game {

Task<> MusicPlayer::LoadBanks(Ref<AudioBankRefContainer> container, CancellationToken token) {
  // The container is noted before its banks are there, so a second call during the load returns at
  // once and does not wait.
  if (std::ranges::count(_containers, container) > 0) return CompletedTask();
  _containers.push_back(container);
  return _bankLoader->LoadBanks(container, std::move(token));
}

Task<> MusicPlayer::LoadBanks(AssetReference<AudioBankRefContainer> reference, CancellationToken token) {
  token = OrOwn(token);
  const auto container = co_await _bankLoader->LoadBanks(std::move(reference), token);
  // Asked after the wait, since another call may have added the same container meanwhile.
  if (container && !token.IsCancelled() && std::ranges::count(_containers, container) == 0)
    _containers.push_back(container);
}

void MusicPlayer::Unload(const std::string& containerName) {
  const auto found = std::ranges::find_if(_containers, [&](const auto& it) { return it && it->Name == containerName; });
  if (!containerName.empty() && found != _containers.end()) Unload(*found);
}

// The argument must not be _containers itself, from which the loop erases. UnloadAll passes a copy
// for this reason.
void MusicPlayer::Unload(const std::vector<Ref<AudioBankRefContainer>>& containers) {
  _bankLoader->UnloadBanks(containers);
  for (const auto& container : containers) std::erase(_containers, container);
}

Task<> MusicPlayer::Play(std::string eventReference, AudioParamPtr param, CancellationToken token) {
  // The parameter is compared by pointer: an equal value in another object starts the music again.
  if (eventReference == _currentEventReference && param == _currentParameterRef) return CompletedTask();
  if (!Sound::Exists(eventReference)) {
    LoggerOf<MusicPlayer>().Error("Event not found: {0}", eventReference);
    return CompletedTask();
  }
  const auto previous = std::exchange(_eventInstance, Sound(eventReference));
  _currentEventReference = std::move(eventReference);
  _currentParameterRef = param;
  _eventInstance.SetVolume(0);
  if (param) _eventInstance.SetParameter(param->Name, param->Value);
  _eventInstance.Play();
  return WhenAll(FadeOutAndStop(previous, OrOwn(token)), FadeIn(_eventInstance, OrOwn(token)));
}

Task<> MusicPlayer::ChangeParameter(AudioParamPtr param, CancellationToken token) {
  if (param == _currentParameterRef) return CompletedTask();
  if (AllowPlaybackCrossFade()) return CrossFadeWithTimelineSave(_eventInstance, param, OrOwn({}));
  if (param) _eventInstance.SetParameter(param->Name, param->Value);
  _currentParameterRef = std::move(param);
  _eventInstance.SetVolume(0);
  _eventInstance.Play();
  return FadeIn(_eventInstance, OrOwn(token));
}

// The player is idle from the start of the fade on, so that music which begins meanwhile is left alone.
Task<> MusicPlayer::Stop(CancellationToken token) {
  // Otherwise Play would take the same piece for one that is still playing, and ignore it.
  _currentEventReference.clear();
  _currentParameterRef = nullptr;
  return FadeOutAndStop(std::exchange(_eventInstance, {}), OrOwn(token));
}

void MusicPlayer::Dispose() {
  _cancellationTokenSource.Cancel();
  _eventInstance.Stop();
}

Task<> MusicPlayer::CrossFadeWithTimelineSave(Sound, AudioParamPtr, CancellationToken) { return CompletedTask(); }

float MusicPlayer::FadeStep() const {
  // With a fade of 1 s and frames of 20 ms the step is 0.02, which makes 50 frames.
  const float seconds = _musicConfig->MusicCrossFade();
  return seconds > 0 ? GameTime::Delta() / seconds : 1;
}

Task<> MusicPlayer::FadeIn(Sound music, CancellationToken token) {
  while (music && music == _eventInstance && music.Volume() < 1 && !token.IsCancelled()) {
    music.SetVolume(std::min(1.f, music.Volume() + FadeStep()));
    co_await NextFrame();
  }
}

Task<> MusicPlayer::FadeOutAndStop(Sound music, CancellationToken token) {
  while (music.Volume() > 0 && !token.IsCancelled()) {
    music.SetVolume(std::max(0.f, music.Volume() - FadeStep()));
    co_await NextFrame();
  }
  // Reached at volume 0 and on cancellation alike, so the old sound never plays on.
  music.Stop(StopMode::Immediate);
}

CancellationToken MusicPlayer::OrOwn(const CancellationToken& token) const {
  return token.CanBeCancelled() ? token : _cancellationTokenSource.Token();
}

}  // namespace game
