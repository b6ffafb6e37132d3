#include "battle/plates/damaged_effect.h"

#include "platform/scene/space_math.h"
#include "platform/ui/label.h"

namespace game::plates {

void DamagedEffect::Visit(Fields& fields) {
  fields("_damageText", _damageText, ".");
  fields("_playerColor", _playerColor);
  fields("_enemyColor", _enemyColor);
  fields("_startAlpha", _startAlpha);
  fields("_endAlpha", _endAlpha);
  fields("_startScale", _startScale);
  fields("_endScale", _endScale);
  fields("_scaleAnimationTime", _scaleAnimationTime);
  fields("_fadeDelay", _fadeDelay);
  fields("_animationTime", _animationTime);
  fields("_damageResetDelay", _damageResetDelay);
  fields("_scaleEase", _scaleEase);
  fields("_animationEase", _animationEase);
}

void DamagedEffect::Init(bool isEnemy) {
  _damageText->SetColor(isEnemy ? _enemyColor : _playerColor);
  _damageTook = 0;  // Plates are used again.
  Reset();
}

void DamagedEffect::Reset() {
  _sequence.Kill();
  _damageText->SetAlpha(_startAlpha);
  _damageText->GetTransform()->SetLocalScale(kVectorOne * _startScale);
}

void DamagedEffect::DrawDamage(int damage) {
  Reset();
  _damageTook = IsVisible ? _damageTook + damage : 0;
  if (!IsVisible) return _damageText->SetAlpha(0);
  if (damage > 0) _damageText->SetText(std::to_string(_damageTook));
  _sequence = Sequence()
                  .Append(ScaleTo(_damageText->GetTransform(), _endScale, _scaleAnimationTime).SetEase(_scaleEase))
                  .AppendInterval(_fadeDelay)
                  .Append(FadeTo(_damageText, _endAlpha, _animationTime).SetEase(_animationEase))
                  .AppendInterval(_damageResetDelay)
                  .BindTo(Ref(this))
                  .OnComplete([this] {
                    _damageTook = 0;
                    _damageText->SetText("0");
                  });
}

}  // namespace game::plates
