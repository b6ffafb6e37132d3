/*
 * Shows a joker in the colours of its rarity, sends it flying to a target, and moves the resting
 * card by tweens. A flight is left to the projectile controller, which gets the target first and
 * the arrival callback at the start. The motions in place share the card's position, rotation and
 * scale and the alpha of the top glow, so Stop is the common way back to rest. The idle loop and
 * the wobble call it before they begin, the glow flash when it completes.
 */
#include "features/jokers/joker_card.h"

#include <cmath>
#include <utility>
#include <vector>

#include "framework/ui/tween_extensions.h"
#include "platform/audio/sound.h"
#include "platform/core/random.h"
#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"

namespace game::jokers {

// Each string is the key under which the visitor gets a member by reference. It is separate from
// the C++ name, so renaming a member leaves the key as it was, while editing the string changes
// the key.
void JokerAnimationCard::Visit(Fields& fields) {
  fields("_rewardCard", _rewardCard, ".");
  fields("_cardBottomGlow", _cardBottomGlow, "");
  fields("_controller", _controller, "");
  fields("_flySoundEvent", _flySoundEvent);
}

void JokerAnimationCard::Initialize(std::shared_ptr<const Item> item) {
  // A card used again starts from its anchor and not from where it was last left.
  GetRect()->SetAnchoredPosition({0, 0});
  // The rarity is read while item still holds its pointer. The move below empties it, and reading
  // *item after that would dereference null.
  const auto& colors =
      VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(VisualConfigUtils::GetRarity(*item)).glowSettings;
  _rewardCard->Initialize(std::move(item), false, false);
  if (_controller) _controller->SetEffectColor(colors.jokerEffectColor);
  if (!_cardBottomGlow) return;
  _cardBottomGlow->SetColor(colors.borderColor);
  _cardBottomGlow->SetEnabled(true);
}

// Needs a controller, which the other overload treats as optional. The target is set before the
// card is filled in, so both are ready when PlayAnimation is called.
void JokerAnimationCard::Initialize(std::shared_ptr<const Item> item, Ref<Transform> animTarget) {
  _controller->SetTarget(animTarget);
  Initialize(std::move(item));
}

void JokerAnimationCard::PlayAnimation(std::function<void()> onFlyComplete, CancellationToken token) {
  // The glow under the card belongs to its resting place; Initialize turns it on again for the
  // next use.
  if (_cardBottomGlow) _cardBottomGlow->SetEnabled(false);
  _controller->PlayAnimation(std::move(onFlyComplete), std::move(token));
  if (!_flySoundEvent.empty()) Sound::PlayOneShot(_flySoundEvent);
}

void JokerCardMotion::Visit(Fields& fields) {
  fields("_topGlow", _topGlow);
  fields("_jokerDuration", _jokerDuration);
  fields("_jokerFirstDelay", _jokerFirstDelay);
  fields("_jokerShowDelay", _jokerShowDelay);
  fields("_jokerScale", _jokerScale);
  fields("_jokerScaleEase", _jokerScaleEase);
  fields("_jokerRotation", _jokerRotation);
  fields("_jokerRotationEase", _jokerRotationEase);
  fields("_jokerGlowFinalAlpha", _jokerGlowFinalAlpha);
  fields("_jokerGlowDuration", _jokerGlowDuration);
  fields("_jokerGlowEase", _jokerGlowEase);
  fields("_woobleShakeDuration", _woobleShakeDuration);
  fields("_woobleShakeStrenght", _woobleShakeStrenght);
  fields("_woobleShakeVibrato", _woobleShakeVibrato);
  fields("_woobleShakeRandomness", _woobleShakeRandomness);
  fields("_woobleShakeSnap", _woobleShakeSnap);
  fields("_woobleShakeFadeout", _woobleShakeFadeout);
  fields("_woobleShakeEase", _woobleShakeEase);
  fields("_woobleGlowMaxAlpha", _woobleGlowMaxAlpha);
  fields("_woobleGlowToMaxDuration", _woobleGlowToMaxDuration);
  fields("_woobleGlowToMaxEase", _woobleGlowToMaxEase);
  fields("_woobleGlowFinalAlpha", _woobleGlowFinalAlpha);
  fields("_woobleGlowToFinalDuration", _woobleGlowToFinalDuration);
  fields("_jokerWoobleScaleTo", _jokerWoobleScaleTo);
  fields("_jokerWoobleScaleToDuration", _jokerWoobleScaleToDuration);
  fields("_jokerWoobleScaleToEase", _jokerWoobleScaleToEase);
  fields("_jokerWoobleScaleBack", _jokerWoobleScaleBack);
  fields("_jokerWoobleScaleBackDuration", _jokerWoobleScaleBackDuration);
  fields("_jokerWoobleScaleBackEase", _jokerWoobleScaleBackEase);
  fields("_glowFlashAlpha", _glowFlashAlpha);
}

// The order matters: the loop is cancelled first so that it starts no further tilt, then the
// tweens are killed, and only then is the pose reset. A tween still alive would write over the
// reset values on its next step.
void JokerCardMotion::Stop() {
  _idle.Cancel();
  Tween::KillAll(GetTransform());
  // The fades of Tilt and AnimateGlowFlash don't carry the card's tag, so they have to be found
  // through the image.
  Tween::KillAll(_topGlow);
  GetRect()->SetAnchoredPosition({0, 0});
  GetTransform()->SetLocalRotation({});
  GetTransform()->SetLocalScale({1, 1, 1});
  _topGlow->SetAlpha(0);
}

void JokerCardMotion::AnimateIdle() {
  Stop();
  // Tied to the object's destruction, since the loop has no end of its own and nobody awaits it.
  Idle(_idle.Begin(DestroyToken())).Forget();
}

Task<> JokerCardMotion::Idle(CancellationToken token) {
  co_await DelaySeconds(_jokerFirstDelay, token);
  while (true) {
    Tilt();
    // Tilt returns at once, so this wait covers the motion as well as the pause. With the defaults
    // tilts begin after 1 s and then every 2 + 3 = 5 s: at 1, 6 and 11 s.
    co_await DelaySeconds(_jokerDuration + _jokerShowDelay, token);
  }
}

void JokerCardMotion::Tilt() {
  const auto card = GetTransform();
  // Shared by both lambdas, which outlive this call. The tween itself runs linearly from 0 to 1,
  // and the two curves shape the motion: where the rotation curve gives 0.5, a rotation of 20
  // degrees becomes 10. With _jokerScale at 1 the size stays the same whatever its curve says.
  const auto part = std::make_shared<float>(0.0f);
  TweenTo([part] { return *part; },
          [this, card, part](float time) {
            *part = time;
            card->SetLocalAngles(_jokerRotation * _jokerRotationEase.Evaluate(time));
            card->SetLocalScale(kVectorOne * std::lerp(1.0f, _jokerScale, _jokerScaleEase.Evaluate(time)));
          },
          1, _jokerDuration)
      .SetEase(Ease::Linear)
      .SetTag(card)
      .BindTo(Ref(this));
  // Two loops of half the duration, there and back: 0.25 s up to the final alpha and 0.25 s down
  // to where it began.
  FadeTo(_topGlow, _jokerGlowFinalAlpha, _jokerGlowDuration / 2).SetEase(_jokerGlowEase).SetLoops(2, LoopType::Yoyo);
}

// From side to side, each swing turned a little by chance.
Tween JokerCardMotion::Shake() const {
  // With the defaults 10 * 0.5 gives 5 swings, thus six places: the centre, four turning points
  // and the centre again. A single swing skips the loop and leaves the card still.
  const int swings = std::max(1, static_cast<int>(static_cast<float>(_woobleShakeVibrato) * _woobleShakeDuration));
  std::vector<Vector2> places{{0, 0}};
  for (int i = 1; i < swings; ++i) {
    // With fadeout and five swings this is 0.8, 0.6, 0.4 and 0.2. At a strength of 25 and an angle
    // of 0 the x places are then 20, -15, 10 and -5, as odd swings go to the positive side.
    const auto left = _woobleShakeFadeout ? 1 - static_cast<float>(i) / static_cast<float>(swings) : 1;
    const auto angle = Random::Between(-_woobleShakeRandomness, _woobleShakeRandomness) * kRadiansPerDegree;
    const auto side = (i % 2 ? 1.0f : -1.0f) * left;
    places.push_back(
        {_woobleShakeStrenght.x * std::cos(angle) * side, _woobleShakeStrenght.y * std::sin(angle) * side});
  }
  places.push_back({0, 0});
  const auto rect = GetRect();
  const auto part = std::make_shared<float>(0.0f);
  // The places and the rect are captured by copy and the snap flag under a name of its own, so the
  // running tween needs nothing from this function's frame.
  return TweenTo([part] { return *part; },
                 [=, snaps = _woobleShakeSnap](float time) {
                   *part = time;
                   // The whole part picks the swing and the rest is the way along it: time 0.5 of
                   // five swings gives 2.5, halfway between places 2 and 3. Time is capped because
                   // a full 1 would give 5, and places[6] lies past the end.
                   const auto swing = std::min(time, 0.9999f) * static_cast<float>(places.size() - 1);
                   const auto from = places[static_cast<std::size_t>(swing)];
                   const auto to = places[static_cast<std::size_t>(swing) + 1];
                   const auto place = from + (to - from) * (swing - std::floor(swing));
                   rect->SetAnchoredPosition(snaps ? Vector2{std::round(place.x), std::round(place.y)} : place);
                 },
                 1, _woobleShakeDuration);
}

Task<> JokerCardMotion::AnimateWobble(CancellationToken token) {
  Stop();
  const auto card = GetTransform();
  Sequence wobble;
  // Append begins after everything before it, Join together with the last one appended. With the
  // defaults the shake's 0.5 s outlasts the first scale and fade, and the scale back adds 0.3 s:
  // 0.8 s in all. The glow ends at its final alpha and stays there until Stop.
  wobble.Append(Shake().SetEase(_woobleShakeEase))
      .Join(ScaleTo(card, _jokerWoobleScaleTo, _jokerWoobleScaleToDuration).SetEase(_jokerWoobleScaleToEase))
      .Join(FadeTo(_topGlow, _woobleGlowMaxAlpha, _woobleGlowToMaxDuration).SetEase(_woobleGlowToMaxEase))
      .Append(ScaleTo(card, _jokerWoobleScaleBack, _jokerWoobleScaleBackDuration).SetEase(_jokerWoobleScaleBackEase))
      .Join(FadeTo(_topGlow, _woobleGlowFinalAlpha, _woobleGlowToFinalDuration));
  wobble.SetTag(card).BindTo(Ref(this));
  return AsTask(wobble, std::move(token));
}

// A flash is one way up and one way down, so count is doubled: 2 flashes of 0.1 s a half take 4 *
// 0.1 = 0.4 s. Stop at the end also ends an idle loop that is still running.
void JokerCardMotion::AnimateGlowFlash(int count, float halfDuration) {
  FadeTo(_topGlow, _glowFlashAlpha, halfDuration)
      .SetEase(Ease::InOutSine)
      .SetLoops(2 * count, LoopType::Yoyo)
      .OnComplete([this] { Stop(); });
}

}  // namespace game::jokers
