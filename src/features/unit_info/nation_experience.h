// Each step of a card gives its nation experience. This bar comes into view and shows that at once.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "meta/rules/nation_progress.h"
#include "platform/animation/tween.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/effects/deliverable_resource.h"
#include "ui/items/tooltip_extensions.h"

namespace game {
class Animator;
}

namespace game::unit_info {

class NationExperienceHandler final : public Component {
 public:
  // The pending experience is on its way to the backend. `buttonPosition` is where icons fly from.
  void UpdateView(const std::string& cardId, std::int64_t pendingExperience, const Vector3& buttonPosition);
  // Shows the bar for a while, with an icon for each point that a step has brought. Says whether the nation has reached
  // a level that the backend doesn't know of.
  bool Gain(const std::string& cardId, std::int64_t gained, std::int64_t pendingExperience);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDisable() override;

 private:
  void SetVisibility();
  void SpawnExpVFX(int count);
  void OnExpCome(Ref<DeliverableResource> icon);
  void ShowAnimatedBar();
  void SetTexts(const std::string& cardId);

  Ref<Image> _nationIcon;
  Ref<Image> _sliderColor;  // its fill is the bar that arriving icons advance
  Ref<Image> _realExp;
  Ref<Label> _level;
  Ref<Label> _experience;
  Ref<Transform> _particlesCanvas;
  Ref<SimpleTooltipActivator> _tooltipActivator;
  std::string _tooltipTitle;
  std::string _tooltipDescription;
  Ref<DeliverableResource> _experienceIconTemplate;
  Ref<Animator> _nationIconAnimator;  // has the trigger "Blink"
  Ref<CanvasGroup> _fadeGroup;
  std::string _nationLevelWithCounterLocale;
  float _showDuration = 3;  // seconds, as all that follow
  float _fadeDuration = 0.3f;
  std::vector<Ref<Transform>> _flyPaths;
  float _expFlyDuration = 0.75f;
  float _appearingLocalYOffset = -62;
  float _appearingMoveDuration = 0.5f;
  Ease _appearingEase = Ease::OutBack;
  float _disappearingLocalYOffset = 0;
  float _disappearingMoveDuration = 0.5f;
  Ease _disappearingEase = Ease::InBack;

  NationProgress _progress;
  std::int64_t _shownExperience = 0;  // what the animated bar has come to
  std::vector<Ref<DeliverableResource>> _flyingIcons;
  Vector3 _buttonPosition;
  Vector2 _shownPlace;
  Vector2 _hiddenPlace;
  Tween _visibility;
};

}  // namespace game::unit_info
