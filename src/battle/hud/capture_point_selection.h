// Controls of skills whose target isn't a point of the ground. There is one kind: skills that target a capture point.
#pragma once

#include <functional>
#include <vector>

#include "framework/pools/local_pool.h"
#include "simulation/skills/skill_data.h"

namespace game {
class UIButton;
}

namespace game::battle {
struct OnGeneralSkillCancelClick;
struct OnGeneralSkillConfirmed;
struct OnGeneralSkillUseClick;
}  // namespace game::battle

namespace game::simulation {
struct EventOnPlayerDefeated;
}

namespace game::views {
class CapturePointView;
}

namespace game::hud {

// Is shown from the use of a skill that suits it until that is confirmed or cancelled.
class CustomSkillTypeWidget : public Component {
 public:
  bool IsShown() const { return _isShown; }

 protected:
  virtual bool IsSuitableTargetType(simulation::SkillData::TargetType targetType) const = 0;
  virtual bool IsCancellationAcceptable() const = 0;  // for a click that has hit nothing else
  virtual void OnWidgetShow(const battle::OnGeneralSkillUseClick& eventData) = 0;
  virtual void OnWidgetReset() = 0;

  void OnWake() override;
  void OnDestroy() override { _action.End(); }

 private:
  void OnUseClick(const battle::OnGeneralSkillUseClick& event);
  void OnCancelled(const battle::OnGeneralSkillCancelClick& /*event*/) { Reset(); }
  void OnConfirmed(const battle::OnGeneralSkillConfirmed& /*event*/) { Reset(); }
  void OnDefeated(const simulation::EventOnPlayerDefeated& /*event*/) { Reset(); }
  void Reset();

  bool _isShown = false;
  Subscription _action;
};

class CapturePointSelectionButton final : public Component {
 public:
  void Initialize(Ref<views::CapturePointView> view, const simulation::SkillData& skillData,
                  std::function<void()> callback);
  void UpdatePosition();  // also hides it over a point on which the skill would be wasted
  void Confirm();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<UIButton> _button;

  Ref<views::CapturePointView> _view;
  const simulation::SkillData* _skillData = nullptr;
  std::function<void()> _callback;
};

class CapturePointSelectionButtonPool final : public BaseLocalPool<CapturePointSelectionButton> {};

// Puts a button over every capture point.
class CapturePointSelectionWidget final : public CustomSkillTypeWidget {
 public:
  void Visit(Fields& fields) override;

 private:
  bool IsSuitableTargetType(simulation::SkillData::TargetType targetType) const override;
  bool IsCancellationAcceptable() const override;
  void OnWidgetShow(const battle::OnGeneralSkillUseClick& eventData) override;
  void OnWidgetReset() override;
  void OnLateFrame() override;

  Ref<CapturePointSelectionButtonPool> _selectionButtonPool;
  Ref<Transform> _container;
  Ref<GameObject> _prompt;
  std::vector<Ref<CapturePointSelectionButton>> _buttons;
};

}  // namespace game::hud
