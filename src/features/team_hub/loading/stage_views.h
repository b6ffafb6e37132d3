// The stages of the battle's loading screen. Each fades in over the one before; durations are in seconds.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "battle/content/battle_mode.h"
#include "platform/animation/animator.h"
#include "platform/animation/curve.h"
#include "platform/animation/tween.h"
#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "platform/ui/canvas.h"
#include "platform/ui/label.h"
#include "protomodel/cards/common.proto.h"
#include "ui/effects/popup_tween_animation.h"

namespace game::team_hub {

class ScreenStageView : public Component {
 public:
  using Needs = Components<CanvasGroup>;

  virtual void AnimateShow(float duration) { Fade(1, duration); }
  virtual void AnimateHide(float duration) { Fade(0, duration); }
  void SetupShown() { SetOpacity(1); }
  void SetupHidden() { SetOpacity(0); }

 protected:
  void OnDisable() override { _groupFadeTween.Kill(); }

 private:
  void SetOpacity(float opacity);
  void Fade(float opacity, float duration);

  Tween _groupFadeTween;
};

// The name of a map for one against one.
class MapView final : public ScreenStageView {
 public:
  void Setup(const std::string& mapLocKey);
  void SetNameAlpha(float alpha);
  void AnimateHideName(float duration);
  void Visit(Fields& fields) override;

 private:
  Ref<CanvasGroup> _nameGroup;
  Ref<Label> _nameLabel;
  Ease _nameFadeEase = Ease::OutQuad;
  Tween _nameGroupTween;
};

class MapTutorialView final : public ScreenStageView {
 public:
  void AnimateShow(float duration) override;
  void AnimateHide(float duration) override;
  void Visit(Fields& fields) override;

 private:
  Ref<UIElementsFadeInAnimator> _animator;
};

// Lights up while its mode is searched.
class SearchModeElement final : public Component {
 public:
  void Init(battle::BattleMode currentBattleMode);
  void Visit(Fields& fields) override;

 private:
  battle::BattleMode _battleMode{};
  Ref<GameObject> _activeState;
  Ref<GameObject> _notActiveState;  // may be null
};

// Counts the seconds of the search, and ticks with each.
class SearchTimerController final : public Component {
 public:
  void Initialize(int searchSeconds);
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  Ref<Label> _labelTimeLeft;
  Ref<Label> _labelTimeEstimated;
  float _elapsed = 0;
};

// Widens the radar in three phases over the expected time of the search.
class SearchRadarController final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnFrame() override;

 private:
  void BeginNextPhase();

  Ref<Animator> _animator;
  float _iterationTimer = 0;
  float _iterationDelay = 0;
  std::size_t _phase = 0;
};

class SearchView final : public ScreenStageView {
 public:
  void SetupSearchView(battle::BattleMode battleMode, int searchSeconds);
  void SetupSearchView(int searchSeconds);  // Begins to count again, without the mode's name.
  void Visit(Fields& fields) override;

 private:
  Ref<SearchTimerController> _searchTimerController;
  std::vector<Ref<SearchModeElement>> _modeElements;
  Ref<Label> _modeText;                           // may be null
  std::map<std::string, std::string> _modeTerms;  // by the names of the modes
};

class FoundView final : public ScreenStageView {
 public:
  Task<> Display();
  void Visit(Fields& fields) override;

 private:
  float _displayTime = 2.3f;
};

// The player's rating in one nation.
class NationRatingElement final : public Component {
 public:
  void UpdateDisplay();
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override { _onProfile.End(); }

 private:
  protomodel::cards::Nation _nation{};
  std::vector<Ref<Label>> _valueLabels;
  std::vector<Ref<Label>> _nameTexts;
  Ref<GameObject> _activeState;
  Ref<GameObject> _notActiveState;  // may be null
  bool _updateOnEnable = true;
  Subscription _onProfile;
};

}  // namespace game::team_hub
