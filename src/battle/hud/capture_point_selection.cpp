/*
 * Lets the player aim a skill at a capture point by tapping a button that floats over it.
 * CustomSkillTypeWidget keeps the session: a use event that suits it begins one, and a cancel, a
 * confirmation or a defeat ends it through Reset. CapturePointSelectionWidget fills in the hooks
 * with pooled buttons, one for each point that has a view. A tapped button sends the skill command
 * itself and then runs the callback that came with the use event.
 */
#include "battle/hud/capture_point_selection.h"

#include "battle/contracts/current_action.h"
#include "battle/contracts/skill_events.h"
#include "battle/hud/hud_helpers.h"
#include "battle/views/capture_point_view.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "framework/locators/find_service.h"
#include "framework/scene/view_extensions.h"
#include "platform/lockstep_view/conversions.h"
#include "simulation/economy/capture_point.h"
#include "simulation/flow/events.h"
#include "simulation/skills/commands.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_service.h"

namespace game::hud {

void CustomSkillTypeWidget::OnWake() {
  using Self = CustomSkillTypeWidget;
  UIService::Subscribe<battle::OnGeneralSkillUseClick>(this, &Self::OnUseClick);
  UIService::Subscribe<battle::OnGeneralSkillCancelClick>(this, &Self::OnCancelled);
  UIService::Subscribe<battle::OnGeneralSkillConfirmed>(this, &Self::OnConfirmed);
  BattleEvents().Subscribe(this, &Self::OnDefeated);
}

void CustomSkillTypeWidget::OnUseClick(const battle::OnGeneralSkillUseClick& event) {
  if (!IsSuitableTargetType(event.skillData->targetType)) return;
  // Another skill may be used while one is still being aimed; the old session has to go before the
  // new one begins.
  Reset();
  _isShown = true;
  OnWidgetShow(event);
  // Raises the event instead of calling Reset, so other listeners hear of it too; OnCancelled then
  // brings it back to Reset.
  const auto cancel = [] { UIService::RaiseNew<battle::OnGeneralSkillCancelClick>(); };
  _action = battle::CurrentActions::Begin({.cancel = cancel, .confirm = [this, cancel] {
                                             if (IsCancellationAcceptable()) cancel();
                                           }});
}

void CustomSkillTypeWidget::Reset() {
  // Clearing the flag first makes a second or nested call return here, so the hook runs once for
  // each session.
  if (!std::exchange(_isShown, false)) return;
  OnWidgetReset();
  _action.End();
}

void CapturePointSelectionButton::Visit(Fields& fields) { fields("_button", _button, "."); }

void CapturePointSelectionButton::OnWake() { _button->Clicked.Subscribe(this, &CapturePointSelectionButton::Confirm); }

void CapturePointSelectionButton::Initialize(Ref<views::CapturePointView> view, const simulation::SkillData& skillData,
                                             std::function<void()> callback) {
  _view = view;
  // Only the address is kept, so the skill data must outlive the button's use.
  _skillData = &skillData;
  _callback = std::move(callback);
  UpdatePosition();
}

void CapturePointSelectionButton::UpdatePosition() {
  const auto battle = LocalBattle::Find();
  // A point is left out only if the skill ignores affected points and this one already has the
  // effect. Without a battle or a view the button is hidden as well.
  const bool isTarget =
      battle && _view && !(_skillData->IgnoreAlreadyAffectedPoints && _view->HasUncapturableEffect(battle->frame));
  SetVisible(this, isTarget);
  if (isTarget) PlaceAbove(*this, *_view);
}

void CapturePointSelectionButton::Confirm() {
  simulation::ActivateSkillCommand command;
  command.skillHashCode = _skillData->id.idHashcode;
  command.skillInput.targetRef = _view->Entity();
  command.skillInput.position = lockstep::ToFPVector3(_view->GetTransform()->Position());
  Send(command);
  // The callback is taken out before it runs, so it runs once at most for each Initialize.
  if (const auto callback = std::exchange(_callback, nullptr)) callback();
  SendButtonNeed(UIElementId::BattleHud_ConfirmSkillPositionButton);
}

void CapturePointSelectionWidget::Visit(Fields& fields) {
  fields("_selectionButtonPool", _selectionButtonPool, ".");
  fields("_container", _container, ".");
  fields("_prompt", _prompt, "");
}

bool CapturePointSelectionWidget::IsSuitableTargetType(simulation::SkillData::TargetType targetType) const {
  return targetType == simulation::SkillData::TargetType::CapturePointsSelectableAll;
}

bool CapturePointSelectionWidget::IsCancellationAcceptable() const {
  // A press on nothing selectable cancels, but one on the minimap or on a selection button keeps
  // the aiming alive.
  const auto pressed = PointerInput::Selected();
  return !pressed || (pressed->Tag != "UIMinimap" && !pressed->GetComponent<CapturePointSelectionButton>());
}

void CapturePointSelectionWidget::OnWidgetShow(const battle::OnGeneralSkillUseClick& eventData) {
  const auto battle = LocalBattle::Find();
  const auto views = FindService<views::PooledEntityViewUpdater>();
  if (!battle || !views) return;
  SetVisible(_prompt, true);
  for (auto [entity, point] : battle->frame.Filter<simulation::CapturePoint>()) {
    const auto view = views->GetView<views::CapturePointView>(entity);
    // Points without a view at this moment get no button, and none is added later in the session.
    if (!view) continue;
    _buttons.push_back(_selectionButtonPool->GetOrCreate(_container));
    _buttons.back()->Initialize(view, *eventData.skillData, eventData.callback);
  }
}

void CapturePointSelectionWidget::OnWidgetReset() {
  SetVisible(_prompt, false);
  _selectionButtonPool->ReleaseMany(_buttons);
}

void CapturePointSelectionWidget::OnLateFrame() {
  // Repeated every late frame, so the buttons follow their points on the screen and vanish once a
  // point stops being a target.
  for (const auto& button : _buttons) button->UpdatePosition();
}

}  // namespace game::hud
