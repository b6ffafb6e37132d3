// The button that deploys the selected squads, or packs them up.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "battle/views/deployment_looks.h"
#include "platform/lockstep/values.h"

namespace game {
class Image;
class Label;
class ProgressBar;
class UIButton;
class UIHotkeyHint;
}  // namespace game

namespace game::lockstep {
class Frame;
class Session;
}  // namespace game::lockstep

namespace game::plates {

// The button's state for some squads.
struct DeploymentState {
  bool isOffered = false;  // a squad with a skill of its own needs the button's place
  bool offersDeploy = false;
  bool isActive = false;
  float left = 0;  // the share of a switch or a cooldown that is still to run

  static DeploymentState Of(const lockstep::Frame& frame, std::span<const lockstep::EntityRef> squads);
};

// Leads to one mode. Its inactive look explains itself.
class SwitchDeploymentModeButton final : public Component {
 public:
  void Init(std::function<void()> onClick) { _onClick = std::move(onClick); }
  void UpdateVisuals(const views::DeploymentModeConfig* config);  // null for the template's own
  void SwitchState(bool active) const;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void Switch();
  void OnInactiveClick();
  void OnInactiveEnter();
  void HideTooltip();
  void ShowTooltip(const std::string& titleTerm, const std::string& descriptionTerm) const;

  Ref<UIButton> _activeState;
  Ref<UIButton> _inactiveState;
  Vector3 _tooltipOffset{0, 100, 0};
  std::vector<Ref<Image>> _buttonIcons;
  std::vector<Ref<Label>> _titleTexts;
  std::string _titleTerm;
  std::string _descTerm;

  std::function<void()> _onClick;
  std::vector<Ref<Sprite>> _defaultSprites;
  views::DeploymentModeConfig _current;
};

// It hides its object while no selected squad can deploy.
class UIBattleSwitchDeploymentModeButton final : public Component {
 public:
  void SwitchDeploymentMode() const;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnBattleStateTick(lockstep::Session& game);
  void ShowLooks(Ref<views::UnitDeploymentButtonVisualConfig> config);

  Ref<SwitchDeploymentModeButton> _stateToDeploy;
  Ref<SwitchDeploymentModeButton> _stateToDefault;
  Ref<UIHotkeyHint> _hotkeyHint;
  Ref<ProgressBar> _progressBar;

  std::optional<Ref<views::UnitDeploymentButtonVisualConfig>> _currentConfig;
  std::vector<lockstep::EntityRef> _selection;
};

}  // namespace game::plates
