/*
 * Shows one button for the whole selection, to deploy or to pack up, and sends the command when it
 * is pressed. While a battle runs, each tick collects the selected squads, has DeploymentState::Of
 * reduce their units to one state, and passes that on to two mode buttons, of which one is
 * visible. A mode button has an active face that runs the callback given to Init, and an inactive
 * face that only explains itself by a tooltip.
 */
#include "battle/plates/ui_battle_switch_deployment_mode_button.h"

#include <algorithm>
#include <utility>

#include "battle/input/input_controller.h"
#include "battle/input/standalone_input_controller.h"
#include "battle/plates/plate_indicators.h"
#include "battle/views/squad_view.h"
#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "framework/ui/ui_element_id.h"
#include "meta/needs/need_event_sender.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/space_math.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/covers/unit_deployment_data.h"
#include "simulation/skills/general.h"
#include "simulation/squads/squad.h"
#include "ui/hotkeys/ui_hotkey_hint.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/widgets/button.h"
#include "ui/widgets/progress_bars.h"

namespace game::plates {
namespace {

using lockstep::EntityRef;
using lockstep::Frame;
using simulation::UnitDeployment;

// What a deployed unit waits for when it can only pack up by itself; null for all others.
const simulation::UnitDeploymentData::AutoDeployRequirements* RequirementsOf(const Frame& frame,
                                                                             const UnitDeployment& deployment) {
  const auto* const data = frame.Find(deployment.settings);
  if (!data || !deployment.deployed || deployment.isDeploying || data->defaultMode.isManualDeployEnabled)
    return nullptr;
  const auto& requirements = data->defaultMode.requirements;
  // Data that asks for neither counts as no requirements, so the caller can take a non-null result
  // as a reason to hold the button back.
  return requirements.deployCooldown > 0 || requirements.requiredMaxHealth ? &requirements : nullptr;
}

bool HasSwitchEffect(const Frame& frame, EntityRef unit) {
  const auto* const buffs = frame.Get<simulation::BuffList>(unit);
  return buffs && IsEffectApplied(frame, buffs->conditionalBuffs, simulation::EffectType::SwitchDeployment);
}

}  // namespace

// Walks the units of the squads once. A unit in the middle of a switch offers its remaining time,
// a deployed one that packs up by itself its cooldown, and the smallest of each kind is kept.
// Without squads, or without a deployable unit among them, isOffered stays false.
DeploymentState DeploymentState::Of(const Frame& frame, std::span<const EntityRef> squads) {
  bool canDeploy = false, isAnyPacked = false, isDeployed = false, hasCooldown = false;
  std::optional<float> switchLeft, cooldownLeft;
  for (const auto entity : squads) {
    // One such squad is enough to hide the button for the whole selection, whatever the others
    // could do.
    if (frame.Has<simulation::SquadSkillApplier>(entity)) return {};
    const auto* const squad = frame.Get<simulation::Squad>(entity);
    if (!squad) continue;
    for (const auto unit : frame.Resolve(squad->units)) {
      const auto* const deployment = frame.Get<UnitDeployment>(unit);
      if (!deployment) continue;
      canDeploy = true;
      isAnyPacked = isAnyPacked || !deployment->deployed;
      if (!deployment->isDeploying) {
        isDeployed = deployment->deployed;
      } else if (const auto left = DeploymentLeft(frame, *deployment); !switchLeft || left < *switchLeft) {
        switchLeft = left;
        isDeployed = deployment->deployed;
      }

      const auto* const requirements = RequirementsOf(frame, *deployment);
      // Set before the checks below, so the button stays inactive for such a unit even when no
      // cooldown is counted for it.
      hasCooldown = hasCooldown || requirements;
      if (!requirements || !HasSwitchEffect(frame, unit) || (requirements->requiredMaxHealth && squad->IsDamaged()))
        continue;
      // A cooldown of 12 with 3 left gives 0.25. No share exceeds 1, so value_or(1) lets the first
      // one through.
      const auto left = Clamp01(views::Ratio(deployment->deploymentCooldownLeft, requirements->deployCooldown));
      cooldownLeft = std::min(cooldownLeft.value_or(1), left);
    }
  }
  // An empty optional compares as less than 0, so without a switch the cooldown is taken, and
  // without either the result is 0. A running switch goes before a cooldown, even a shorter one.
  const auto left = switchLeft > 0.0f ? *switchLeft : cooldownLeft.value_or(0);
  // While time runs, the mode follows isDeployed; at rest one packed unit is enough to offer
  // deployment. Two units at rest without requirements, one packed and one deployed, make
  // offersDeploy and isActive true with left at 0.
  return {canDeploy, left > 0 ? isDeployed : isAnyPacked, left == 0 && !hasCooldown, left};
}

// One mode's button

void SwitchDeploymentModeButton::Visit(Fields& fields) {
  fields("_activeState", _activeState);
  fields("_inactiveState", _inactiveState);
  fields("_tooltipOffset", _tooltipOffset);
  fields("_buttonIcons", _buttonIcons);
  fields("_titleTexts", _titleTexts);
  fields("_titleTerm", _titleTerm);
  fields("_descTerm", _descTerm);
}

void SwitchDeploymentModeButton::OnWake() {
  _activeState->Clicked.Subscribe(this, &SwitchDeploymentModeButton::Switch);
  _inactiveState->Clicked.Subscribe(this, &SwitchDeploymentModeButton::OnInactiveClick);
  if (!input::StandaloneInputController::IsEnabled()) return;
  _inactiveState->PointerEntered.Subscribe(this, &SwitchDeploymentModeButton::OnInactiveEnter);
  _inactiveState->PointerExited.Subscribe(this, &SwitchDeploymentModeButton::HideTooltip);
}

void SwitchDeploymentModeButton::UpdateVisuals(const views::DeploymentModeConfig* config) {
  // Taken on the first call, before any icon is replaced, and in the order of _buttonIcons. A
  // later configuration without an icon gets the template's sprites back from here.
  if (_defaultSprites.empty())
    for (const auto& icon : _buttonIcons) _defaultSprites.push_back(icon->GetSprite());
  _current = config ? *config : views::DeploymentModeConfig{.titleTerm = _titleTerm, .descriptionTerm = _descTerm};
  for (std::size_t i = 0; i < _buttonIcons.size(); ++i)
    _buttonIcons[i]->SetSprite(_current.icon ? _current.icon : _defaultSprites[i]);
  for (const auto& text : _titleTexts) text->SetText(Translate(_current.titleTerm));
}

void SwitchDeploymentModeButton::SwitchState(bool active) const {
  SetVisible(_activeState, active);
  SetVisible(_inactiveState, !active);
}

void SwitchDeploymentModeButton::Switch() {
  if (_onClick) _onClick();
  // OnWake wires no pointer events for the active face, so its click has to close a tooltip that
  // is still open.
  if (input::StandaloneInputController::IsEnabled()) HideTooltip();
}

// A click uses the tooltip's own terms alone and shows nothing if one has no translation, while
// hovering falls back to the mode's title and description.
void SwitchDeploymentModeButton::OnInactiveClick() { ShowTooltip(_current.tooltipTitleTerm, _current.tooltipDescTerm); }

void SwitchDeploymentModeButton::OnInactiveEnter() {
  ShowTooltip(HasTranslation(_current.tooltipTitleTerm) ? _current.tooltipTitleTerm : _current.titleTerm,
              HasTranslation(_current.tooltipDescTerm) ? _current.tooltipDescTerm : _current.descriptionTerm);
}

void SwitchDeploymentModeButton::ShowTooltip(const std::string& titleTerm, const std::string& descriptionTerm) const {
  if (!HasTranslation(titleTerm) || !HasTranslation(descriptionTerm)) return;
  TooltipExtensions::ShowSimpleTooltip({.title = Translate(titleTerm), .description = Translate(descriptionTerm)},
                                       GetTransform()->Position() + _tooltipOffset, false, true);
}

void SwitchDeploymentModeButton::HideTooltip() { TooltipExtensions::HideTooltips(); }

// The control

void UIBattleSwitchDeploymentModeButton::Visit(Fields& fields) {
  fields("_stateToDeploy", _stateToDeploy);
  fields("_stateToDefault", _stateToDefault);
  fields("_progressBar", _progressBar);
  fields("_hotkeyHint", _hotkeyHint, "");
}

void UIBattleSwitchDeploymentModeButton::OnWake() {
  lockstep::SessionRunner::Events()->updated.Subscribe(this, &UIBattleSwitchDeploymentModeButton::OnBattleStateTick);
  for (const auto& button : {_stateToDeploy, _stateToDefault}) button->Init([this] { SwitchDeploymentMode(); });
  if (const auto desktop = input::StandaloneInputController::Find(); desktop && _hotkeyHint)
    _hotkeyHint->SetHint(&desktop->DeploymentAction());
  // Starts hidden. It is the tick that shows the object again, and that comes from the session's
  // events, not from a frame callback of this component.
  SetVisible(this, false);
}

void UIBattleSwitchDeploymentModeButton::OnBattleStateTick(lockstep::Session& game) {
  const auto input = input::InputController::Find();
  if (!input || !views::IsInBattleState(game.VerifiedFrame())) return;
  _selection.clear();
  Ref<views::UnitDeploymentButtonVisualConfig> config;
  for (const auto& squad : input->SelectedSquads()) {
    if (!squad) continue;
    _selection.push_back(squad->Entity());
    // Of several squads with looks, the last one in the selection decides.
    if (const auto looks = views::DeploymentLooksOf(*squad)) config = looks;
  }

  const auto state = DeploymentState::Of(game.VerifiedFrame(), _selection);
  SetVisible(this, state.isOffered);
  if (!state.isOffered) return;
  ShowLooks(config);
  SetVisible(_stateToDeploy, state.offersDeploy);
  SetVisible(_stateToDefault, !state.offersDeploy);
  _stateToDeploy->SwitchState(state.isActive);
  _stateToDefault->SwitchState(state.isActive);
  SetVisible(_progressBar, state.left > 0);
  // The bar fills up as the time runs out: 0.25 left shows as 0.75.
  _progressBar->SetValueImmediate(1 - state.left);
}

void UIBattleSwitchDeploymentModeButton::ShowLooks(Ref<views::UnitDeploymentButtonVisualConfig> config) {
  // An empty optional means that nothing was shown yet, which differs from a null configuration,
  // the template's own looks. With one null for both, a first call without a configuration would
  // return here and leave the titles unset.
  if (_currentConfig.has_value() && *_currentConfig == config) return;
  _currentConfig = config;
  _stateToDeploy->UpdateVisuals(config ? &config->deployedModeConfig : nullptr);
  _stateToDefault->UpdateVisuals(config ? &config->defaultModeConfig : nullptr);
}

// The other hand may have chosen other squads since the button was last updated.
void UIBattleSwitchDeploymentModeButton::SwitchDeploymentMode() const {
  const auto input = input::InputController::Find();
  const auto* const game = views::RunningGame();
  if (!input || !game) return;
  input->ExecuteCommand(input::SwitchDeploymentModeInputCommand{
      input::StandaloneInputController::CalculateTargetMode(game->VerifiedFrame(), input->SelectedSquads())});
  // Sent only after the command was handed over; a press without input or a running game reports
  // nothing.
  NeedEventSender::SendNeedEvent(
      simulation::NeedType::ButtonClicked,
      NeedParam{.value = static_cast<std::int32_t>(UIElementId::TroopsFeatureSwitchDeploymentMode)});
}

}  // namespace game::plates
