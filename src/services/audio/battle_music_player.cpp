/*
 * Switches the music between fight and standstill by fading one parameter. Damage sets a cooldown,
 * Tick counts it down each frame and requests the matching parameter, and the fade moves the value
 * towards a shared target. The start of a game enables Tick; its end or a defeat disables it.
 */
#include "services/audio/battle_music_player.h"

#include <algorithm>

#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/combat/events.h"
#include "simulation/flow/events.h"

namespace game {
namespace {

// The fade recognises this object by its pointer, not by its value, so a copy would count as
// fight.
const AudioParamPtr kStandstill = std::make_shared<AudioParamRef>(AudioParamRef{"BattleMode", 0});
const AudioParamPtr kFight = std::make_shared<AudioParamRef>(AudioParamRef{"BattleMode", 1});

}  // namespace

BattleMusicPlayer::BattleMusicPlayer(std::shared_ptr<IAudioBankLoader> bankLoader,
                                     std::shared_ptr<IMusicConfig> musicConfig)
    : MusicPlayer(std::move(bankLoader), std::move(musicConfig)),
      _frames(FrameLoop::AddListener(FramePhase::Update, [this] { Tick(); })) {
  auto& events = *lockstep::SessionRunner::Events();
  events.Subscribe(this, &BattleMusicPlayer::OnDamage);
  events.Subscribe(this, &BattleMusicPlayer::OnPlayerDefeated);
  events.started.Subscribe(this, &BattleMusicPlayer::OnGameStarted);
  events.destroyed.Subscribe(this, &BattleMusicPlayer::OnGameDestroyed);
}

void BattleMusicPlayer::Dispose() {
  _frames.End();
  MusicPlayer::Dispose();
}

void BattleMusicPlayer::Tick() {
  if (!_enabled || !_fightCooldown) return;
  if (*_fightCooldown >= 0) {
    ChangeParameter(kFight, {}).Forget();
    *_fightCooldown -= GameTime::Delta();
  } else {
    _fightCooldown.reset();
    ChangeParameter(kStandstill, {}).Forget();
  }
}

// One fade runs at a time; a new request only moves its target.
Task<> BattleMusicPlayer::CrossFadeWithTimelineSave(Sound music, AudioParamPtr param, CancellationToken token) {
  _target = param == kStandstill ? 0 : 1;
  // If the same music is already fading, the running loop picks up the new target and this call
  // ends.
  if (!param || std::exchange(_blended, music) == music) co_return;
  while (_blended == music && music.Parameter(param->Name) != _target && !token.IsCancelled()) {
    const float value = music.Parameter(param->Name);
    // Clamping the target to one step around the value lands exactly on it: with a step of 0.4, 0
    // becomes 0.4, 0.8, then 1.
    music.SetParameter(param->Name, std::clamp(_target, value - FadeStep(), value + FadeStep()));
    co_await NextFrame();
  }
  // A fade of other music may have taken over, and its mark must stay.
  if (_blended == music) _blended = {};
}

void BattleMusicPlayer::OnGameStarted(lockstep::Session&) { _enabled = true; }

void BattleMusicPlayer::OnGameDestroyed(lockstep::Session&) {
  _enabled = false;
  _fightCooldown.reset();
}

void BattleMusicPlayer::OnDamage(const simulation::EventOnDamage&) {
  _fightCooldown = _musicConfig->MusicFightThemeCooldownSeconds();
}

void BattleMusicPlayer::OnPlayerDefeated(const simulation::EventOnPlayerDefeated&) {
  // Otherwise Tick would bring back standstill once the cooldown ran out.
  _enabled = false;
  _fightCooldown.reset();
  ChangeParameter(kFight, {}).Forget();
}

}  // namespace game
