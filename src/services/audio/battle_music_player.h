#pragma once

#include <optional>

#include "services/audio/music_player.h"

namespace game {

namespace lockstep {
class Session;
}
namespace simulation {
struct EventOnDamage;
struct EventOnPlayerDefeated;
}  // namespace simulation

// Moves the parameter "BattleMode" of the map's music: any damage starts the fight state, which lasts until there has
// been none for the configured cooldown. After a defeat the music stays in the fight state.
class BattleMusicPlayer final : public MusicPlayer, public virtual IBattleMusicPlayer {
 public:
  using Interfaces = void(IBattleMusicPlayer);

  BattleMusicPlayer(std::shared_ptr<IAudioBankLoader> bankLoader, std::shared_ptr<IMusicConfig> musicConfig);

  void Dispose() override;

 private:
  bool AllowPlaybackCrossFade() const override { return _musicConfig->AllowPlaybackCrossFadeForMaps(); }
  Task<> CrossFadeWithTimelineSave(Sound music, AudioParamPtr param, CancellationToken token) override;

  void Tick();
  void OnGameStarted(lockstep::Session& game);
  void OnGameDestroyed(lockstep::Session& game);
  void OnDamage(const simulation::EventOnDamage& event);
  void OnPlayerDefeated(const simulation::EventOnPlayerDefeated& event);

  bool _enabled = false;
  std::optional<float> _fightCooldown;  // seconds
  Sound _blended;                       // the music whose parameter is on its way to the target
  float _target = 0;
  Subscription _frames;
};

}  // namespace game
