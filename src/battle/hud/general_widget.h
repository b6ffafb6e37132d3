// The panel of the player's general: his portrait, his skills, and the battle points that pay for them.
#pragma once

#include <vector>

#include "platform/animation/tween.h"
#include "platform/scene/component.h"

namespace game {
class Animator;
}

namespace game::battle {
struct GeneralSkillEvent;
struct OnGeneralSkillCancelClick;
struct OnGeneralSkillConfirmed;
struct OnGeneralSkillEnoughBattlePoints;
struct OnGeneralSkillReady;
struct OnGeneralSkillUseClick;
}  // namespace game::battle

namespace game::lockstep {
class Session;
}

namespace game::widgets {
struct LocalBattle;
}

namespace game::hud {

class SkillButtonBase;
class SkillInputUIElement;

class GeneralButton final : public Component {
 public:
  void Init(const std::string& generalId);

  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
};

// While a skill is aimed at the ground it shows the aiming controls, and squads take no orders to move.
class WidgetGeneralInBattle final : public Component {
 public:
  const std::vector<Ref<SkillButtonBase>>& GetSkillButtons() const { return _skills; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  void OnDestroy() override { _movementLock.End(); }

 private:
  void SetUp(const widgets::LocalBattle& battle);
  void OnUseClick(const battle::OnGeneralSkillUseClick& event);
  void OnCancelled(const battle::OnGeneralSkillCancelClick& /*event*/) { HideConfirmation(); }
  void OnConfirmed(const battle::OnGeneralSkillConfirmed& /*event*/) { HideConfirmation(); }
  void OnGameDestroyed(lockstep::Session& game);
  void HideConfirmation();

  std::vector<Ref<SkillButtonBase>> _skills;
  Ref<GeneralButton> _general;
  Ref<SkillInputUIElement> _skillInputUI;

  bool _initialized = false;
  Subscription _movementLock;
};

// Rises at once and falls smoothly. Each segment reaches from the cost of one skill to that of the next.
class BattlePointsProgressBar final : public Component {
 public:
  static constexpr int kMaxBattlePoints = 100;

  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  void SetSkillBorders(const widgets::LocalBattle& battle);
  void Show(int battlePoints);

  Ref<Label> _battlePointsText;
  Ref<Image> _progressBar;
  std::vector<Ref<RectTransform>> _skillBorder;
  float _barDecreaseTime = 0.2f;  // seconds
  Ease _barDecreaseEase = Ease::OutQuad;

  int _cachedBattlePoints = -1;
  Tween _decrease;
};

// Flashes when a skill can be paid for, is ready again or was used. Each flash is an animator's state "Flash".
class WidgetGeneralInBattleAnimationController final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  void OnEnoughBattlePoints(const battle::OnGeneralSkillEnoughBattlePoints& event);
  void OnReady(const battle::OnGeneralSkillReady& event);
  void OnConfirmed(const battle::OnGeneralSkillConfirmed& event);

  Ref<Animator> _whitener;
  std::vector<Ref<Animator>> _skillsWhiteners;  // these three by skill
  std::vector<Ref<Animator>> _skillsNotAvailableWhiteners;
  std::vector<Ref<Animator>> _manaBarWhiteners;
  Ref<GameObject> _manaNumberWhitener;  // these two are shown while the bar is full
  Ref<GameObject> _fullStateManaBarWhitener;
};

}  // namespace game::hud
