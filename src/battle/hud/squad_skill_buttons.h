// The buttons for the skills of the selected squads. Each is shown only while those that have a skill share one of its
// kind.
#pragma once

#include <vector>

#include "battle/hud/explanation.h"
#include "battle/widgets/battle_frame.h"
#include "platform/scene/component.h"
#include "platform/ui/pointer.h"

namespace game {
class Label;
class UIButton;
class UIHotkeyHint;
}  // namespace game

namespace game::battle {
struct SquadSelectionChangedEvent;
}

namespace game::simulation {
struct SkillData;
struct SquadCoverEvent;
}  // namespace game::simulation

namespace game::views {
class SquadView;
}

namespace game::hud {

class SquadSkillButtonBase : public Component, public Implements<IPointerEnterHandler, IPointerExitHandler> {
 public:
  void ActivateSkill();

  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& /*event*/) override { _explanation.Hide(); }
  void Visit(Fields& fields) override;

 protected:
  virtual bool IsButtonAvailable(const simulation::SkillData& skill) const = 0;
  virtual void ActivateFor(const widgets::LocalBattle& battle, const views::SquadView& squad,
                           const simulation::SkillData& skill) = 0;
  virtual void ShowSkill() = 0;  // when the button appears
  virtual void Update(const widgets::LocalBattle& battle, const simulation::SkillData& skill) = 0;

  void OnWake() override;
  void OnDestroy() override { _key.End(); }

  Ref<UIButton> _activationButton;
  Ref<Image> _skillIcon;
  Ref<Label> _skillName;
  std::vector<Ref<views::SquadView>> _skillAppliers;

 private:
  const simulation::SkillData* SharedSkill() const;  // null unless the appliers have one and the same
  bool Explain(TooltipCause cause);
  void UpdateButtonState(std::vector<Ref<views::SquadView>> squads);
  void OnSelectionChanged(const battle::SquadSelectionChangedEvent& event);
  void OnCoverChanged(const simulation::SquadCoverEvent& event);
  void OnUpdated(lockstep::Session& game);

  Ref<UIHotkeyHint> _hotkeyHint;
  Vector3 _tooltipOffset{0, 100, 0};
  bool _alternativeHotkey = false;
  Subscription _key;
  Explanation _explanation;
};

class ActivateSquadSkillButton final : public SquadSkillButtonBase {
 public:
  void Visit(Fields& fields) override;

 private:
  bool IsButtonAvailable(const simulation::SkillData& skill) const override;
  void ActivateFor(const widgets::LocalBattle& battle, const views::SquadView& squad,
                   const simulation::SkillData& skill) override;
  void ShowSkill() override;
  void Update(const widgets::LocalBattle& battle, const simulation::SkillData& skill) override;

  Ref<GameObject> _cooldownObject;  // stands in for the button
  Ref<Label> _cooldownText;

  int _lastUpdatedTimer = 0;
};

// Calls the squads nearby into the selected carriers, or lets them out; the template says which.
class CarrierSkillButton final : public SquadSkillButtonBase {
 public:
  void Visit(Fields& fields) override;

 private:
  bool IsButtonAvailable(const simulation::SkillData& skill) const override;
  void ActivateFor(const widgets::LocalBattle& battle, const views::SquadView& squad,
                   const simulation::SkillData& skill) override;
  void ShowSkill() override;
  void Update(const widgets::LocalBattle& battle, const simulation::SkillData& skill) override;
  bool HasWork(const widgets::LocalBattle& battle, const views::SquadView& carrier,
               const simulation::SkillData& skill) const;

  bool _isGatheringMode = false;
  Ref<GameObject> _blinkingCircle;  // answers an order
  Ref<GameObject> _unavailableObject;

  widgets::EveryNthTick _updates;
};

}  // namespace game::hud
