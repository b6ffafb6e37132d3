#pragma once

#include "platform/animation/tween.h"
#include "platform/scene/component.h"

namespace game {
class Label;
}

namespace game::plates {

// A counter that pops with each hit and adds the hits up, until it has once faded out undisturbed or one isn't seen.
class DamagedEffect final : public Component {
 public:
  bool IsVisible = false;  // damage that comes while it isn't doesn't count

  void Init(bool isEnemy);
  void DrawDamage(int damage);

  void Visit(Fields& fields) override;

 private:
  void Reset();

  Ref<Label> _damageText;
  Color _playerColor;
  Color _enemyColor;
  float _startAlpha = 1;
  float _endAlpha = 0;
  float _startScale = 1;
  float _endScale = 1;
  float _scaleAnimationTime = 0;  // seconds, as the next three
  float _fadeDelay = 0;
  float _animationTime = 0.5f;
  float _damageResetDelay = 0.3f;
  Ease _scaleEase = Ease::OutBack;
  Ease _animationEase = Ease::InSine;

  int _damageTook = 0;
  Tween _sequence;
};

}  // namespace game::plates
