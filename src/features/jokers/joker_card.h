// The joker card of the exchange: how it moves in its place, and those that fly from it to the chosen card.
#pragma once

#include <functional>
#include <memory>

#include "battle/effects/effect_projectile_controller.h"
#include "platform/animation/tween.h"
#include "platform/tasks/latest_load.h"
#include "platform/ui/image.h"
#include "ui/items/reward_card.h"

namespace game::jokers {

// A joker, or a pile of them.
class JokerAnimationCard final : public UIBehaviour {
 public:
  void Initialize(std::shared_ptr<const Item> item);
  void Initialize(std::shared_ptr<const Item> item, Ref<Transform> animTarget);  // for one that is going to fly
  // The callback runs on arrival, unless the flight is stopped before.
  void PlayAnimation(std::function<void()> onFlyComplete, CancellationToken token);
  void StopAnimation() { _controller->StopAnimation(); }
  void Visit(Fields& fields) override;

 private:
  Ref<UIRewardCard> _rewardCard;
  Ref<Image> _cardBottomGlow;
  Ref<effects::EffectProjectileController> _controller;  // only on cards that fly
  std::string _flySoundEvent;
};

class JokerCardAnimationPool final : public BaseLocalPool<JokerAnimationCard> {};

// One motion at a time: each begins by ending the one before.
class JokerCardMotion final : public UIBehaviour {
 public:
  void AnimateIdle();  // a slow tilt with a pulse of light, again and again
  Task<> AnimateWobble(CancellationToken token);
  void AnimateGlowFlash(int count, float halfDuration);
  void Stop();

  void Visit(Fields& fields) override;

 private:
  Task<> Idle(CancellationToken token);
  void Tilt();
  Tween Shake() const;

  Ref<Image> _topGlow;
  LatestLoad _idle;

  float _jokerDuration = 2;
  float _jokerFirstDelay = 1;
  float _jokerShowDelay = 3;  // between two tilts
  float _jokerScale = 1;
  AnimationCurve _jokerScaleEase;
  Vector3 _jokerRotation{20, 0, 0};  // degrees about its own axes
  AnimationCurve _jokerRotationEase;
  float _jokerGlowFinalAlpha = 0.5f;
  float _jokerGlowDuration = 0.5f;
  Ease _jokerGlowEase = Ease::Linear;

  float _woobleShakeDuration = 0.5f;
  Vector2 _woobleShakeStrenght{25, 0};
  int _woobleShakeVibrato = 10;       // swings in a second
  float _woobleShakeRandomness = 10;  // degrees
  bool _woobleShakeSnap = true;
  bool _woobleShakeFadeout = true;
  Ease _woobleShakeEase = Ease::Linear;
  float _woobleGlowMaxAlpha = 1;
  float _woobleGlowToMaxDuration = 0.3f;
  Ease _woobleGlowToMaxEase = Ease::InBounce;
  float _woobleGlowFinalAlpha = 0.5f;
  float _woobleGlowToFinalDuration = 0.1f;
  float _jokerWoobleScaleTo = 1;
  float _jokerWoobleScaleToDuration = 0.2f;
  Ease _jokerWoobleScaleToEase = Ease::Linear;
  float _jokerWoobleScaleBack = 1;
  float _jokerWoobleScaleBackDuration = 0.3f;
  Ease _jokerWoobleScaleBackEase = Ease::OutBounce;
  float _glowFlashAlpha = 0.9f;
};

}  // namespace game::jokers
