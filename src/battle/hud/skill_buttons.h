// The buttons of the general's skills. A skill without a target is sent at once; for any other one the button enters
// the state InUse, in which the aiming controls take over and send it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "battle/hud/explanation.h"
#include "battle/hud/selectable_button.h"
#include "battle/input/hotkey_controllers.h"
#include "platform/ui/pointer.h"
#include "simulation/skills/skill_lookup.h"

namespace game {
class ButtonVisualTrigger;
class Image;
class Label;
class UIButton;
class UIHotkeyHint;
class UIObject;
}  // namespace game

namespace game::battle {
struct OnGeneralSkillCancelClick;
struct RecruitmentTargetingNeededEvent;
}  // namespace game::battle

namespace game::widgets {
class UILongTap;
struct LocalBattle;
}  // namespace game::widgets

namespace game::hud {

using simulation::SkillStateType;

class SkillButtonBase : public SelectableButton, public Implements<IPointerEnterHandler, IPointerExitHandler> {
 public:
  void Init(const widgets::LocalBattle& battle, int index, const std::string& skillId, const std::string& generalId);

  int ListIdx() const { return _listIdx; }
  const std::string& SkillId() const { return _id; }
  SkillStateType State() const { return _state; }

  virtual void OnClick();
  virtual void OnConfirm();  // the aiming controls have sent the command
  virtual void OnCancel() { UpdateState(); }

  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& /*event*/) override { _explanation.Hide(); }
  void Visit(Fields& fields) override;

 protected:
  virtual void SetState(SkillStateType state) = 0;
  virtual void OnSetUp() {}
  virtual void OnUpdate(const widgets::LocalBattle& battle) = 0;  // in every frame, unless the skill is being aimed
  virtual void ShowPressed(bool /*isPressed*/) {}                 // while its key is held

  void OnWake() override;
  void OnLateFrame() override;
  void OnDestroy() override { _key = {}; }

  SkillStateType StateInBattle() const;
  void UpdateState() { SetState(StateInBattle()); }
  void AnnounceAiming();
  void SendWithoutTarget() const;
  void PlayVoice() const;
  void ShowCooldown(int seconds);  // nothing for less than one

  const simulation::SkillData* _skillData = nullptr;  // null until Init
  int _idHashcode = 0;
  int _generalLevel = 0;
  SkillStateType _state = SkillStateType::NotActivate;

 private:
  void TakeKeys();
  bool Explain(TooltipCause cause) const;

  std::vector<Ref<Image>> _icons;
  Ref<Label> _costText;
  Ref<Label> _cooldownText;
  std::vector<Ref<UIButton>> _cancelButtons;
  std::vector<Ref<UIButton>> _useButtons;
  Ref<UIObject> _uiObject;
  Ref<UIHotkeyHint> _hotkeyHint;
  Vector3 _tooltipOffset{-100, 0, 0};

  int _listIdx = 0;
  std::string _id;
  std::string _generalId;
  int _prevSecs = -1;
  input::GeneralSkillsInputController::Registration _key;
  Explanation _explanation;
};

// Explains the selected skill on a phone, and says why it can't be used.
class UISkillInfoBattleBody final : public Component {
 public:
  void SetUp(const simulation::SkillData& skill, int generalLevel);
  void UpdateState(SkillStateType state);

  void Visit(Fields& fields) override;

 private:
  Ref<Label> _name;
  Ref<Label> _desc;
  Ref<Label> _cost;
  Ref<Label> _error;
  Ref<Label> _level;
  Ref<Label> _cooldown;
  std::string _notEnoughPoints;  // terms
  std::string _inCooldown;

  std::optional<SkillStateType> _state;
};

// With "_doubleClick" a first tap selects and explains, and the second one uses the skill.
class DoubleStateSkillButton final : public SkillButtonBase {
 public:
  bool Selected() const { return _selected; }

  void OnClick() override;
  void OnConfirm() override;
  void OnCancel() override;

  void Visit(Fields& fields) override;

 private:
  void OnWake() override;
  void SetState(SkillStateType state) override;
  void OnSetUp() override;
  void OnUpdate(const widgets::LocalBattle& battle) override;
  void ShowPressed(bool isPressed) override;

  void Use();
  void SetSelected(bool isSelected);
  void ShowLooks() const;
  void Unselect() override;
  void OnOtherSelected() override;
  void OnRecruitmentTargeting(const battle::RecruitmentTargetingNeededEvent& event);
  void OnAimingCancelled(const battle::OnGeneralSkillCancelClick& event);

  // The looks for a selected button may be left out.
  Ref<GameObject> _availableNotSelected;
  Ref<GameObject> _availableSelected;
  Ref<GameObject> _notAvailableNotSelected;
  Ref<GameObject> _notAvailableSelected;
  Ref<GameObject> _selectionMode;
  Ref<Image> _wait;  // shows the part of the cooldown that is left
  Ref<UISkillInfoBattleBody> _skillInfoBattleTooltip;
  bool _doubleClick = true;

  Ref<ButtonVisualTrigger> _pressed;  // by its key
  bool _selected = false;
  bool _hadEnoughPoints = false;
};

// Acts on a single tap, and explains itself on a long one. It has a look for each state.
class SkillButton final : public SkillButtonBase {
 public:
  void OnClick() override;

  void Visit(Fields& fields) override;

 private:
  void SetState(SkillStateType state) override;
  void OnSetUp() override;
  void OnUpdate(const widgets::LocalBattle& battle) override;

  Ref<GameObject> _notAvailableState;
  Ref<GameObject> _availableState;
  Ref<GameObject> _selectionModeState;
  Ref<GameObject> _activatedState;
  Ref<GameObject> _onCooldownState;
  Ref<Image> _progressImage;
  std::vector<Ref<widgets::UILongTap>> _longTaps;
};

}  // namespace game::hud
