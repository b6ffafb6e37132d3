/*
 * Turns the buttons for commanding squads into input commands, and keeps their looks in step with
 * the selection. The base feature connects the button to Feature and picks the available or
 * unavailable look each frame by asking IsAvailable; the derived ones replace those two and call
 * the base's OnWake and OnFrame when they extend them. Disbanding alone takes a detour: its
 * feature opens a tip, the tip shows a panel with two answers, and the command goes out only on
 * confirmation.
 */
#include "battle/hud/troop_actions.h"

#include "battle/contracts/current_action.h"
#include "battle/hud/hud_helpers.h"
#include "battle/input/input_helper.h"
#include "battle/views/squad_view.h"
#include "framework/scene/view_extensions.h"
#include "platform/animation/animator.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/label.h"
#include "services/guidance/game_triggers.h"
#include "telemetry/analytics/battle_analytics.h"
#include "ui/hotkeys/ui_hotkey_hint.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::hud {
namespace {

// Returns a reference, so the increments below change the statistics of the battle themselves.
BattleAnalytics::ButtonClicked& Clicks() { return BattleAnalytics::BattleStats().buttonClicked; }

}  // namespace

void UITroopsFeature::Visit(Fields& fields) {
  fields("_uiObject", _uiObject, ".");
  fields("_available", _available);
  fields("_unavailable", _unavailable, "");
  fields("_button", _button, "");
  fields("_hotkeyHint", _hotkeyHint, "");
}

// One hand may choose a squad and the other press its button before the next frame.
void UITroopsFeature::OnWake() {
  if (_button) _button->Clicked.Subscribe(this, &UITroopsFeature::Feature);
  if (const auto input = InputController::Find())
    input->Subscribe<battle::SquadSelectionChangedEvent>(this, &UITroopsFeature::OnSelectionChanged);
}

// By default a feature needs nothing but an input controller; those that depend on the selection
// override this.
bool UITroopsFeature::IsAvailable() const { return InputController::Find() != nullptr; }

void UITroopsFeature::OnFrame() {
  const bool isAvailable = IsAvailable();
  SetVisible(_available, isAvailable);
  SetVisible(_unavailable, !isAvailable);
}

void UITroopsFeature::SendUIElementNeed(UIElementId id) const {
  // None stands for the id of the feature's own UI object.
  ReportButtonClick(id == UIElementId::None ? _uiObject->Id() : id);
}

void UITroopsFeatureSelect::Visit(Fields& fields) {
  UITroopsFeature::Visit(fields);
  fields("_doubleClickTimeLimit", _doubleClickTimeLimit);
}

// Whoever is on the screen is selected at once. If that waited for a second click, it would undo what the player
// selects meanwhile by a key.
void UITroopsFeatureSelect::Feature() {
  // An empty time marks a first click. The time is then cleared either by a second click or by
  // OnFrame, so a pair of clicks is reported once, as selecting all, and not as selecting the
  // screen too.
  if (!_clickTime) {
    _clickTime = GameTime::Now();
    Execute(input::SelectAllSquadsOnScreenInputCommand());
    return;
  }
  _clickTime.reset();
  Execute(input::SelectAllSquadsInputCommand());
  Report(UIElementId::TroopsFeatureSelectAll, Clicks().selectAll);
}

void UITroopsFeatureSelect::OnFrame() {
  UITroopsFeature::OnFrame();
  // The first click is reported only when the wait for a second one is over; reaching the limit
  // exactly ends it.
  if (!_clickTime || GameTime::Now() - *_clickTime < _doubleClickTimeLimit) return;
  _clickTime.reset();
  Report(UIElementId::TroopsFeatureSelectScreen, Clicks().selectAllVisible);
}

void UITroopsFeatureSelect::Report(UIElementId id, int& counter) const {
  GameTriggersManager::Fire(ButtonClicked{id});
  SendUIElementNeed(id);
  ++counter;
  SendUIElementNeed();
}

bool UITroopsFeatureDeselect::IsAvailable() const { return !SelectedSquads().empty(); }

// Tutorials know this button by the id of the disband button.
void UITroopsFeatureDeselect::Feature() {
  Execute(input::DeselectAllInputCommand());
  SendUIElementNeed(UIElementId::TroopsFeatureDisband);
  ++Clicks().deselect;
}

void UITroopsFeatureStop::Feature() { Execute(input::StopSquadsInputCommand()); }

void UITroopsFeatureRetreat::Visit(Fields& fields) {
  UITroopsFeature::Visit(fields);
  fields("_availableSecondary", _availableSecondary);
  fields("_buttonSecondary", _buttonSecondary, "");
  fields("_blinker", _blinker);
  fields("_blinkBound", _blinkBound);
  fields("_blinkOnlyOnSingleSquad", _blinkOnlyOnSingleSquad);
}

void UITroopsFeatureRetreat::OnWake() {
  UITroopsFeature::OnWake();
  if (_buttonSecondary) _buttonSecondary->Clicked.Subscribe(this, &UITroopsFeatureRetreat::Stop);
  // The hint names a key, so it is set only where the standalone controller exists.
  if (const auto desktop = StandaloneInputController::Find(); desktop && _hotkeyHint)
    _hotkeyHint->SetHint(&desktop->RetreatAction());
}

bool UITroopsFeatureRetreat::IsAvailable() const {
  const auto squads = SelectedSquads();
  // The check for an empty selection comes first, so InputHelper is asked only about actual
  // squads.
  return !squads.empty() && !input::InputHelper::IsRetreating(squads);
}

void UITroopsFeatureRetreat::OnFrame() {
  UITroopsFeature::OnFrame();
  const auto squads = SelectedSquads();
  // While the squads retreat, IsAvailable is false and the base shows the unavailable look. This
  // second one joins it, and its button stops them. With nothing selected, only the unavailable
  // look remains.
  SetVisible(_availableSecondary, !squads.empty() && input::InputHelper::IsRetreating(squads));
  if (squads.empty()) return;
  const auto isNearlyLost = [this](input::SquadRef squad) { return squad->GetHealthPercentage() <= _blinkBound; };
  // One squad above the bound is enough to stop the blinking, and a squad exactly at the bound
  // counts as nearly lost. With "_blinkOnlyOnSingleSquad" a selection of two or more doesn't blink
  // at all.
  SetVisible(_blinker, (!_blinkOnlyOnSingleSquad || squads.size() == 1) && std::ranges::all_of(squads, isNearlyLost));
}

void UITroopsFeatureRetreat::Feature() {
  Execute(input::RetreatInputCommand());
  GameTriggersManager::Fire(RetreatedCommandExecutionStarted());
  SendUIElementNeed();
  ++Clicks().retreat;
}

void UITroopsFeatureRetreat::Stop() { Execute(input::StopSquadsInputCommand()); }

void DisbandConfirmationTip::Visit(Fields& fields) {
  fields("_panel", _panel, ".");
  fields("_question", _question);
}

void DisbandConfirmationTip::Show() {
  const auto count = SelectedSquads().size();
  _question->SetText(count == 1 ? Translate("Hud/DISBAND_QUESTION_ONE") : TranslateWith("Hud/DISBAND_QUESTION", count));
  _panel->Show([this] { Confirm(); }, [this] { Hide(); });
  // Registered as the current action, the question can also be cancelled from outside the panel.
  // That takes the same way as the cancel button, through Hide, which ends the action again.
  _action = battle::CurrentActions::Begin({.cancel = [this] { Hide(); }, .isAboutSelection = true});
  UIService::RaiseNew<DisbandConfirmationShown>();
}

// Reached from the panel's cancel button, from the current action and from Confirm. If the panel
// has answered, it has already hidden itself, and hiding it again changes nothing.
void DisbandConfirmationTip::Hide() {
  _action.End();
  _panel->Hide();
  UIService::RaiseNew<DisbandConfirmationHidden>();
}

// The question is hidden first: it counts as cancelled when its squads are no longer selected.
void DisbandConfirmationTip::Confirm() {
  Hide();
  Execute(input::DisbandSquadsInputCommand());
  ++Clicks().disband;
}

void UITroopsFeatureDisband::Visit(Fields& fields) {
  UITroopsFeature::Visit(fields);
  fields("_disbandConfirmationTip", _disbandConfirmationTip);
}

void UITroopsFeatureDisband::OnWake() {
  UITroopsFeature::OnWake();
  const auto desktop = StandaloneInputController::Find();
  // Without the standalone controller there is no key to listen to, and the question opens by the
  // button alone.
  if (!desktop) return;
  if (_hotkeyHint) _hotkeyHint->SetHint(&desktop->DisbandAction());
  desktop->OnDisbandButtonClickCanceled.Subscribe(this, &UITroopsFeatureDisband::OnKey);
}

bool UITroopsFeatureDisband::IsAvailable() const { return !SelectedSquads().empty(); }

void UITroopsFeatureDisband::Feature() { _disbandConfirmationTip->Show(); }

void UITroopsFeatureDisband::OnKey() {
  // The first press asks and a press while the question is up confirms. This calls Confirm
  // directly and not through the panel's Answer.
  _disbandConfirmationTip->Shown() ? _disbandConfirmationTip->Confirm() : Feature();
}

void UIDisbandConfirmPanel::Visit(Fields& fields) {
  fields("_animator", _animator, ".");
  fields("_confirmButton", _confirmButton);
  fields("_cancelButton", _cancelButton);
}

void UIDisbandConfirmPanel::OnWake() {
  _confirmButton->Clicked.Subscribe(this, &UIDisbandConfirmPanel::OnConfirm);
  _cancelButton->Clicked.Subscribe(this, &UIDisbandConfirmPanel::OnCancel);
}

void UIDisbandConfirmPanel::Show(std::function<void()> onConfirm, std::function<void()> onCancel) {
  _onConfirm = std::move(onConfirm);
  _onCancel = std::move(onCancel);
  // Stays true until the panel is hidden, and Answer relies on it to accept a single answer for
  // each showing.
  _isSet = true;
  SetVisible(this, true);
  _animator->SetTrigger("Show");
}

void UIDisbandConfirmPanel::Hide() {
  _isSet = false;
  SetVisible(this, false);
}

void UIDisbandConfirmPanel::Answer(std::function<void()> callback) {
  // A further click on either button after the first answer ends here, so the order isn't given
  // twice.
  if (!_isSet) return;
  // Hidden before the callback runs, so a callback that shows the panel again isn't undone. The
  // callback is held by value and survives Show replacing the stored ones.
  Hide();
  if (callback) callback();
}

void UIDeselectWidget::Visit(Fields& fields) {
  fields("_button", _button);
  fields("_disableButton", _disableButton);
}

void UIDeselectWidget::OnWake() { _button->Clicked.Subscribe(this, &UIDeselectWidget::OnClick); }

void UIDeselectWidget::OnFrame() {
  const auto input = InputController::Find();
  // A selected building counts as well as squads, and a missing controller counts as nothing
  // selected. One of the two buttons is therefore shown at any time.
  const bool isAnythingSelected = input && (!input->SelectedSquads().empty() || input->SelectedBuilding());
  SetVisible(_button, isAnythingSelected);
  SetVisible(_disableButton, !isAnythingSelected);
}

// Switches additive selection off, unlike UITroopsFeatureDeselect, which sends the command to
// deselect all.
void UIDeselectWidget::OnClick() { Execute(input::AdditiveSelectionModeChangeInputCommand{.active = false}); }

void UITroopsControlsWidget::Visit(Fields& fields) { fields("_flipper", _flipper, "."); }

}  // namespace game::hud
