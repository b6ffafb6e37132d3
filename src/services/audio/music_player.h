// Plays one piece of music at a time:
//
//   if (const auto music = _musicConfig->TryResolveNationMusicData(nation))
//     _musicPlayer->Play(music->eventRef, music->paramRef).Forget();
#pragma once

#include <string>
#include <vector>

#include "platform/audio/sound.h"
#include "services/audio/music_config.h"

namespace game {

// A cancelled fade ends quietly where it stands. Without a token an operation ends with the player.
class IMusicPlayer : public virtual Object {
 public:
  // The player remembers the containers that it has loaded.
  virtual Task<> LoadBanks(Ref<AudioBankRefContainer> container, CancellationToken token = {}) = 0;
  virtual Task<> LoadBanks(AssetReference<AudioBankRefContainer> reference, CancellationToken token = {}) = 0;
  virtual void Unload(const std::string& containerName) = 0;
  virtual void Unload(const std::vector<Ref<AudioBankRefContainer>>& containers) = 0;
  void Unload(Ref<AudioBankRefContainer> container) { Unload(std::vector{container}); }
  virtual void UnloadAll() = 0;

  // Each ends when its fades have ended.
  virtual Task<> Play(std::string eventReference, AudioParamPtr param = nullptr, CancellationToken token = {}) = 0;
  virtual Task<> ChangeParameter(AudioParamPtr param, CancellationToken token = {}) = 0;
  virtual Task<> Stop(CancellationToken token = {}) = 0;
};

// The player of the battle's music, which follows the fighting by itself.
class IBattleMusicPlayer : public virtual IMusicPlayer {};

class MusicPlayer : public Implements<IMusicPlayer, IDisposable> {
 public:
  MusicPlayer(std::shared_ptr<IAudioBankLoader> bankLoader, std::shared_ptr<IMusicConfig> musicConfig)
      : _musicConfig(std::move(musicConfig)), _bankLoader(std::move(bankLoader)) {}

  using IMusicPlayer::Unload;
  Task<> LoadBanks(Ref<AudioBankRefContainer> container, CancellationToken token) override;
  Task<> LoadBanks(AssetReference<AudioBankRefContainer> reference, CancellationToken token) override;
  void Unload(const std::string& containerName) override;
  void Unload(const std::vector<Ref<AudioBankRefContainer>>& containers) override;
  void UnloadAll() override { Unload(std::vector(_containers)); }

  Task<> Play(std::string eventReference, AudioParamPtr param, CancellationToken token) override;
  Task<> ChangeParameter(AudioParamPtr param, CancellationToken token) override;
  Task<> Stop(CancellationToken token) override;

  void Dispose() override;

 protected:
  virtual bool AllowPlaybackCrossFade() const { return false; }
  virtual Task<> CrossFadeWithTimelineSave(Sound music, AudioParamPtr param, CancellationToken token);

  // How far a fade moves in this frame.
  float FadeStep() const;

  const std::shared_ptr<IMusicConfig> _musicConfig;

 private:
  Task<> FadeIn(Sound music, CancellationToken token);
  Task<> FadeOutAndStop(Sound music, CancellationToken token);
  CancellationToken OrOwn(const CancellationToken& token) const;

  const std::shared_ptr<IAudioBankLoader> _bankLoader;
  CancellationTokenSource _cancellationTokenSource;
  Sound _eventInstance;
  std::string _currentEventReference;
  AudioParamPtr _currentParameterRef;
  std::vector<Ref<AudioBankRefContainer>> _containers;
};

}  // namespace game
