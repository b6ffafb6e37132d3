/*
 * Lets the player switch rally point mode and shows a flag at the rally point of their recruiter.
 * The mode is not stored here but read from the input controller, so buttons and indicators follow
 * its state. A chosen point goes to the simulation as a command, and the flag moves only when the
 * simulation's event comes back.
 */
#include "battle/hud/rally_point_controls.h"

#include "battle/hud/hud_helpers.h"
#include "battle/views/game_appearance.h"
#include "battle/views/rally_point_view.h"
#include "framework/scene/view_extensions.h"
#include "platform/audio/sound.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/scene/template.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/events.h"
#include "simulation/squads/recruitment.h"
#include "ui/screens/screen_events.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_service.h"

namespace game::hud {
namespace {

bool IsModeOn() {
  const auto input = InputController::Find();
  // With no input controller the mode counts as off.
  return input && input->CurrentState() == input::InputState::SettingRallyPoint;
}

lockstep::EntityRef OwnRecruiter() {
  const auto battle = LocalBattle::Find();
  // An empty reference stands for having no battle, and SetRallyPoint checks for it.
  return battle ? simulation::TryGetRecruiterRef(battle->frame, battle->player) : lockstep::EntityRef();
}

}  // namespace

void UIRallyPointControls::Visit(Fields& fields) {
  fields("_switchRallyPointModeButtons", _switchRallyPointModeButtons);
  fields("_rallyPointModeOn", _rallyPointModeOn);
  fields("_rallyPointModeOff", _rallyPointModeOff);
  fields("_rallyPointMode", _rallyPointMode);
  fields("_rallyPointTemplate", _rallyPointTemplate);
}

void UIRallyPointControls::OnWake() {
  using Self = UIRallyPointControls;
  _rallyPointView = Instantiate(_rallyPointTemplate);
  _rallyPointView->Init(views::GameAppearance::NeutralUiColor());
  // The flag stays hidden until SetRallyPoint has a recruiter to place it by.
  _rallyPointView->SetVisible(false);
  for (const auto& button : _switchRallyPointModeButtons) button->Clicked.Subscribe(this, &Self::SwitchRallyMode);
  if (const auto input = InputController::Find())
    input->Subscribe<battle::RallyPointToEvent>(this, &Self::OnPointChosen);
  BattleEvents().Subscribe(this, &Self::OnPointSet);
  BattleEvents().started.Subscribe(this, &Self::OnGameStarted);
  UIService::Subscribe<RallyPointSet>(this, &Self::PlaySound);
}

void UIRallyPointControls::OnDestroy() {
  // The flag was instantiated in OnWake, so this class must destroy it too.
  if (_rallyPointView) Destroy(_rallyPointView->GetGameObject());
}

void UIRallyPointControls::OnFrame() {
  const bool isOn = IsModeOn();
  SetVisible(_rallyPointMode, isOn);
  SetVisible(_rallyPointModeOn, isOn);
  SetVisible(_rallyPointModeOff, !isOn);
  // The recruiter may not exist yet, so placing is retried each frame until it succeeds once.
  // Later moves come through OnPointSet.
  if (!_isFlagPlaced && LocalBattle::FindFought()) _isFlagPlaced = SetRallyPoint();
}

void UIRallyPointControls::SwitchRallyMode() {
  // Read before the command runs, since the command changes the state and the last line must
  // report the direction of the switch.
  const bool wasOn = IsModeOn();
  Execute(input::SetRallyPointModeInputCommand{.active = !wasOn});
  SendButtonNeed(UIElementId::BuildingMenu_RallyPoint);
  SendButtonNeed(wasOn ? UIElementId::RallyPointMode_Off : UIElementId::RallyPointMode_On);
}

void UIRallyPointControls::OnPointChosen(const battle::RallyPointToEvent& event) {
  simulation::SetRallyPointCommand command;
  command.point = lockstep::ToFPVector3(event.point);
  // Only sends the request; mode and flag stay as they are until OnPointSet.
  Send(command);
}

void UIRallyPointControls::OnPointSet(const simulation::EventOnRallyPointSet& event) {
  // The event can concern another player's recruiter, which must neither end this player's mode
  // nor move the flag.
  if (event.entityRef != OwnRecruiter()) return;
  if (IsModeOn()) Execute(input::SetRallyPointModeInputCommand{.active = false});
  SetRallyPoint();
}

void UIRallyPointControls::PlaySound(const RallyPointSet& /*event*/) { Sound::PlayOneShot("event:/UI/RallyPoint"); }

bool UIRallyPointControls::SetRallyPoint() {
  const auto recruiter = OwnRecruiter();
  // False tells OnFrame to try again on the next frame.
  if (!_rallyPointView || recruiter == lockstep::EntityRef()) return false;
  // Positioned before being shown, so the flag does not appear at an old place.
  _rallyPointView->UpdatePosition(recruiter);
  _rallyPointView->SetVisible(true);
  return true;
}

}  // namespace game::hud
