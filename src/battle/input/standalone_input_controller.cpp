/*
 * Records a press of the left button together with what lay under it, and settles on release, or
 * as soon as another battle key goes down, whether it was a click. Clicks, drags and right presses
 * leave as events on the dispatcher of the shared input components, while the retreat and
 * deployment keys execute commands on the selected squads directly. Two things govern whether any
 * of this runs: the game state read from the session and a count of locks. Both end in Switch,
 * which turns whole action maps on or off and then lets SwitchButtons choose between actions that
 * exclude one another. Construction order matters, because clicks have to be finished before the
 * hotkeys act.
 */
#include "battle/input/standalone_input_controller.h"

#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/owner_type.h"
#include "battle/contracts/plate.h"
#include "battle/input/input_commands.h"
#include "battle/input/input_components.h"
#include "battle/input/input_helper.h"
#include "battle/input/tap_ray.h"
#include "battle/views/squad_view.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/find_service.h"
#include "framework/locators/global_services.h"
#include "framework/services/platform_utils.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/picture.h"
#include "platform/ui/screen.h"
#include "services/guidance/game_triggers.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/flow/events.h"
#include "simulation/flow/globals.h"
#include "ui/input/input_actions.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_service.h"

namespace game::input {
namespace {

using battle::Gesture;
using lockstep::SessionRunner;
using simulation::GameState;

// A click with a button that the plate doesn't answer goes to the ground behind it.
bool IsForUI(Vector2 screenPoint, PointerButton button) {
  // With nothing under the point the answer is false and the battlefield gets the click. One
  // object that isn't a plate, or a plate that answers this button, is enough to keep it for the
  // interface. The same plate can therefore take a left click and let a right click through to the
  // ground.
  return std::ranges::any_of(UIPicture::ObjectsAt(screenPoint), [button](const Ref<GameObject>& object) {
    const auto plate = battle::IsPlate(object) ? object->GetComponentInParent<battle::IPlate>() : nullptr;
    return !plate || plate->Answers(button);
  });
}

// Both services may be missing, and then there are no signal keys. The constructor asks once, so a
// flag that changes during the battle has no effect on this controller.
bool HasSignalKeys() {
  std::shared_ptr<battle::IBattleModeProvider> mode;
  std::shared_ptr<IFeatureFlags> flags;
  return BattleServices::TryGet(mode) && battle::BattleModeExtension::Is2X2(mode->BattleMode) &&
         GlobalServices::TryGet(flags) && flags->IsActive(FeatureNames::enableStandalone2X2CommunicationsUi);
}

}  // namespace

void StandaloneInputControllerConfig::Visit(Fields& fields) {
  fields("_mouseMaxClickTime", MouseMaxClickTime);
  fields("_maxClickSqrDistance", MaxClickSqrDistance);
}

bool StandaloneInputController::IsEnabled() { return GlobalServices::Get<IPlatformUtils>()->IsStandalone(); }

std::shared_ptr<StandaloneInputController> StandaloneInputController::Find() {
  return FindService<StandaloneInputController>();
}

// Unlike IsForUI, this makes no exception for plates and doesn't ask which button was used.
bool StandaloneInputController::IsClickOverUI(Vector2 screenPoint) { return Touches::IsOverGui(screenPoint); }

bool StandaloneInputController::CalculateTargetMode(const lockstep::Frame& frame,
                                                    std::span<const SquadRef> selectedSquads) {
  // Missing views, squads that are no longer in the frame and units without the deployment
  // component are passed over. With three units of which two are deployed the result is true, so
  // the order brings the third into line. Once all three are deployed it is false, and the same
  // key asks for the opposite. An empty selection also gives false.
  for (const auto view : selectedSquads) {
    const auto* const squad = view ? frame.Get<simulation::Squad>(view->Entity()) : nullptr;
    if (!squad) continue;
    for (const auto unit : frame.Resolve(squad->units))
      if (const auto* const deployment = frame.Get<simulation::UnitDeployment>(unit);
          deployment && !deployment->deployed)
        return true;
  }
  return false;
}

StandaloneInputController::Hotkeys::Hotkeys(InputComponents& input, InputActions& actions,
                                            const StandaloneInputBlocker& blocker)
    : squadSelection(input, actions, blocker),
      squadSkill(actions),
      generalSkills(actions, blocker),
      shieldInfo(actions, blocker),
      hideBattleHud(actions, blocker),
      callExitMenu(actions) {}

StandaloneInputController::StandaloneInputController(InputComponents& input, std::shared_ptr<InputActions> inputActions,
                                                     const StandaloneInputControllerConfig& config)
    : _input(input), _actions(std::move(inputActions)), _config(config) {
  // Subscribes before the hotkeys exist, so that a pending click is finished before a hotkey
  // reacts to the same key. Nothing is switched on here: the state starts as None and the maps
  // wait for the session to report a battle.
  FinishClicksBeforeKeys();
  _hotkeys.emplace(_input, *_actions, _blocker);
  HandleActions();
  FollowBattle();
  if (HasSignalKeys())
    _teamSignals = std::make_unique<input::TeamSignalInputController>(_actions->TeamSignalization, _blocker);
}

// The HUD may hold on to this object, and the next battle switches the same actions on again.
void StandaloneInputController::Dispose() {
  // The handlers go first, so whatever the switching off of the maps sets off no longer reaches
  // them.
  _handlers.Clear();
  _battleSubscriptions.clear();
  // Ending this lock calls Switch, which may turn the maps on for a moment if the state is still
  // Battle. Setting the state to None must therefore come afterwards.
  _surrendered.End();
  SetGameState(GameState::None);
  // The team signals must outlive the call above, since Switch includes their map only while they
  // exist.
  _hotkeys.reset();
  _teamSignals = nullptr;
}

// Fast fingers press the next key before they let go of the button: what went down first counts first. This must hear
// of the keys before all others. The key that adds to a selection may come late for its click, but not go early.
void StandaloneInputController::FinishClicksBeforeKeys() {
  auto& signals = _actions->TeamSignalization;
  auto& adding = _actions->UnitSelect.MultiSelectionModifier;
  std::vector<InputAction*> actions{&signals.Attack, &signals.NeedHelp, &signals.Attention};
  for (auto* const order : _actions->Gameplay.Orders()) actions.push_back(order);
  for (auto& action : _actions->GeneralSkillApply.Actions()) actions.push_back(&action);
  for (auto& action : _actions->UnitSelect.Actions())
    if (&action != &adding) actions.push_back(&action);
  // The adding key is left out of the list by its address and finishes the click when it is let
  // go. If it was held at the press and comes up before the button does, the click still adds to
  // the selection.
  const auto finish = [this] { FinishClick(); };
  for (auto* const action : actions) _battleSubscriptions.push_back(action->Started.Subscribe(finish));
  _battleSubscriptions.push_back(adding.Canceled.Subscribe(finish));
}

void StandaloneInputController::HandleActions() {
  auto& keys = _actions->Gameplay;
  _handlers.OnPerformed(keys.MouseLeftClick, [this] { OnLeftPress(); });
  _handlers.OnCanceled(keys.MouseLeftClick, [this] { OnLeftRelease(); });
  _handlers.OnPerformed(keys.MouseRightClick, [this] { OnRightPress(); });
  _handlers.OnPerformed(keys.MouseMove, [this] { OnMouseMove(); });
  _handlers.OnPerformed(keys.Retreat, [this] { OnRetreatKey(); });
  _handlers.OnPerformed(keys.SwitchDeployment, [this] { OnDeploymentKey(); });
  _handlers.OnPerformed(keys.CameraZoom, [this, &keys] { OnCameraZoomPerformed.Raise(keys.CameraZoom.ReadValue()); });
  _handlers.OnPerformed(keys.CameraKeyboardZoom,
                        [this, &keys] { OnCameraZoomKeyboardPerformed.Raise(keys.CameraKeyboardZoom.ReadValue()); });
  _handlers.OnCanceled(keys.CameraKeyboardZoom, [this] { OnCameraZoomKeyboardCanceled.Raise({}); });
  // Escape counts when it goes down, after a click that went down before, because fast fingers click before they let go
  // of it. The right button is the action's own until it comes up.
  _handlers.OnPerformed(keys.CancelCurrentAction, [this] {
    const bool isKey = !Mouse::IsPressed(PointerButton::Secondary);
    // The click may begin or end an action, so it has to be finished before the current one is
    // looked up.
    if (isKey) FinishClick();
    _cancelled = _input.actions->Last();
    if (isKey) Cancel();
  });
  // After Escape this finds nothing, because Cancel has already emptied the stored action on the
  // press. For the right button it is the release that cancels.
  _handlers.OnReleased(keys.CancelCurrentAction, [this] { Cancel(); });
  _handlers.OnPerformed(keys.ConfirmCurrentAction, [this] {
    if (PointerInput::IsRestOfDoubleClick()) return;  // on the button that has closed a window
    // The press is stored without a hit, so it can't become a tap on the battlefield. It lets a
    // key that follows quickly confirm at once through FinishClick. A longer press keeps its
    // action and confirms on release.
    _confirmed = _input.actions->LastWithClicks();
    _click = {MousePosition(), GameTime::Now()};
  });
  _handlers.OnReleased(keys.ConfirmCurrentAction, [this] { Confirm(); });
  // The minimap goes on following the left button while that confirms.
  _handlers.OnPerformed(keys.ConfirmCurrentAction, [this] { OnMouseLeftButtonClickStarted.Raise(); });
  _handlers.OnCanceled(keys.ConfirmCurrentAction, [this] { OnMouseLeftButtonClickCanceled.Raise(); });
  _handlers.OnPerformed(keys.DisbandUnit, [this] {
    if (!_input.selector.SelectedSquads().empty()) OnDisbandButtonClickCanceled.Raise();
  });
}

// A battle that goes on from a snapshot doesn't announce its state again.
void StandaloneInputController::FollowBattle() {
  _battleSubscriptions.push_back(_input.actions->Changed.Subscribe([this] { SwitchButtons(); }));
  _battleSubscriptions.push_back(
      _actions->Gameplay.MouseMiddleClick.Started.Subscribe([this] { _cameraDragStart = MousePosition(); }));
  auto& events = *SessionRunner::Events();
  // The state is read from the verified frame on start and after a resync. Between those, the
  // event below reports the changes.
  const auto readState = [this](lockstep::Session& game) {
    SetGameState(game.VerifiedFrame().Globals<simulation::Globals>().gameState);
  };
  _battleSubscriptions.push_back(events.started.Subscribe(readState));
  _battleSubscriptions.push_back(events.resynced.Subscribe(readState));
  _battleSubscriptions.push_back(events.Subscribe<simulation::EventOnGameStateChanged>(
      [this](const auto& event) { SetGameState(event.gameState); }));
  _battleSubscriptions.push_back(events.Subscribe<simulation::EventOnPlayerSurrendered>([this](const auto& event) {
    // An ally's surrender leaves the input alone. The local player's own adds a lock that lasts
    // until Dispose, so a later resync that still reads Battle doesn't bring the input back.
    if (battle::LocalPlayerOf(*event.session) != event.player) return;
    _surrendered = Lock();
  }));
}

void StandaloneInputController::SetGameState(GameState state) {
  _gameState = state;
  Switch();
}

// Locks are counted, so their holders needn't know of each other. If a window opens after the
// player has surrendered, the count is 2; closing the window lowers it to 1 and the input stays
// off. The subscription keeps a weak pointer, because a window may hold it longer than the
// controller lives.
Subscription StandaloneInputController::Lock() {
  ++_locks;
  Switch();
  return Subscription([weak = std::weak_ptr(SharedOf(this))] {
    const auto self = weak.lock();
    if (!self) return;
    --self->_locks;
    self->Switch();
  });
}

void StandaloneInputController::Switch() {
  const bool isActive = IsActive();
  std::vector<InputActionMap*> maps{&_actions->Gameplay, &_actions->GeneralSkillApply, &_actions->ExtendedShieldInfo,
                                    &_actions->UnitSelect};
  if (_teamSignals) maps.push_back(&_actions->TeamSignalization);
  for (auto* const map : maps) isActive ? map->Enable() : map->Disable();
  PointerInput::SetConfined(isActive);
  // Must follow the maps, so that the choice between single actions stands after whole maps have
  // been switched.
  SwitchButtons();
}

void StandaloneInputController::SwitchButtons() {
  // Without this check a change of the current action would switch single actions on while the
  // battle input is off.
  if (!IsActive()) return;
  // These are two pairs, and one of each pair is on. With no current action, DeselectAll and the
  // plain left click work. An action that takes no clicks replaces only DeselectAll with
  // cancelling. One that takes clicks also replaces the left click with confirming.
  const bool isBusy = !_input.actions->Last().expired();
  const bool isClickTaken = !_input.actions->LastWithClicks().expired();
  _actions->Gameplay.CancelCurrentAction.SetEnabled(isBusy);
  _actions->UnitSelect.DeselectAll.SetEnabled(!isBusy);
  _actions->Gameplay.ConfirmCurrentAction.SetEnabled(isClickTaken);
  _actions->Gameplay.MouseLeftClick.SetEnabled(!isClickTaken);
}

bool StandaloneInputController::IsMouseAvailable() const { return Mouse::IsPresent(); }
Vector2 StandaloneInputController::MousePosition() const { return IsMouseAvailable() ? Mouse::Position() : Vector2(); }

bool StandaloneInputController::CameraDragStarted() const {
  return _actions->Gameplay.MouseMiddleClick.WasPressedThisFrame();
}
bool StandaloneInputController::CameraDragInProgress() const { return _actions->Gameplay.MouseMiddleClick.IsPressed(); }
bool StandaloneInputController::CameraDragCancelled() const {
  return _actions->Gameplay.MouseMiddleClick.WasReleasedThisFrame();
}
Vector2 StandaloneInputController::CameraMoveVector() const {
  return IsMouseAvailable() ? _actions->Gameplay.CameraMove.ReadValue() : Vector2();
}

InputAction& StandaloneInputController::DisbandAction() const { return _actions->Gameplay.DisbandUnit; }
InputAction& StandaloneInputController::RetreatAction() const { return _actions->Gameplay.Retreat; }
InputAction& StandaloneInputController::DeploymentAction() const { return _actions->Gameplay.SwitchDeployment; }

// A rectangle may begin on a plate. When the button comes up, the view may have moved on.
void StandaloneInputController::OnLeftPress() {
  if (PointerInput::IsRestOfDoubleClick()) return;
  const auto place = MousePosition();
  // Target and adding key are fixed at the press, so a camera or unit that moves before the
  // release doesn't change what was clicked. A press on the interface is stored too, but without a
  // hit, and Click then ignores it.
  _click = {place, GameTime::Now(), _input.selector.AdditiveSelection,
            IsForUI(place, PointerButton::Primary) ? std::nullopt : CastTapRay(place)};
  // True as well when nothing of the interface lies under the cursor. Any object other than a
  // plate prevents the rectangle.
  if (std::ranges::all_of(UIPicture::ObjectsAt(place), &battle::IsPlate)) _rectangleStart = place;
  OnMouseLeftButtonClickStarted.Raise();
}

void StandaloneInputController::OnMouseMove() {
  // The two finger positions serve as opposite corners: the place of the press and the cursor now.
  if (_rectangleStart)
    RaiseGesture(_input.dispatcher, Gesture::TwoFingerPinchSelection, *_rectangleStart, MousePosition());
}

void StandaloneInputController::OnLeftRelease() {
  _rectangleStart.reset();
  const auto click = std::exchange(_click, std::nullopt);
  // If an action has begun to take clicks since the press, the left click is switched off by now
  // and the press isn't a tap.
  if (click && _actions->Gameplay.MouseLeftClick.IsEnabled() && IsClick(*click)) Click(*click);
  // Sent whether or not a rectangle was begun, and after the click's own tap.
  RaiseGestureEnd(_input.dispatcher, Gesture::TwoFingerPinchSelection);
  OnMouseLeftButtonClickCanceled.Raise();
}

// Each offset is measured by the screen's other side.
bool StandaloneInputController::IsWithinClick(Vector2 from, Vector2 to) const {
  // On a screen of 1920 by 1080 with a limit of 0.03, a move of 108 pixels to the right gives 108
  // / 1080 = 0.1, squared 0.01, and is still a click. 216 pixels give 0.04 and are not. Upwards it
  // takes 384 pixels to reach 0.04.
  const Vector2 moved{(to.x - from.x) / Screen::Size().y, (to.y - from.y) / Screen::Size().x};
  return Dot(moved, moved) < _config.MaxClickSqrDistance;
}

bool StandaloneInputController::IsClick(const Press& press) const {
  // The button went up at some time since the last frame. Where frames are slow, a quick click counts all the same.
  const auto earliestRelease = GameTime::Now() - GameTime::Delta();
  return earliestRelease <= press.time + _config.MouseMaxClickTime && IsWithinClick(press.position, MousePosition());
}

// A press that has lasted longer or gone farther goes on, and one on the battlefield may still become a rectangle.
void StandaloneInputController::FinishClick() {
  // Taking the press out means that the later release of the button can't click a second time.
  const auto click = std::exchange(_click, std::nullopt);
  if (!click || !IsClick(*click)) return;
  if (_teamSignals) _teamSignals->FinishClick();
  // Confirm empties the stored action, so the release that follows does nothing more.
  if (!_confirmed.expired()) return Confirm();
  // The key that adds may belong to the next one.
  const bool isAdding = std::exchange(_input.selector.AdditiveSelection, click->isAdding);
  Click(*click);
  PointerInput::Release();  // The interface hears of one release only.
  // Gives the selector back the state the key has now, whatever the tap did to it in between.
  _input.selector.AdditiveSelection = isAdding;
}

void StandaloneInputController::Cancel() {
  // The weak pointer is empty if the action ended between press and release, and then nothing is
  // cancelled. An action may also come without a cancel function.
  if (const auto action = std::exchange(_cancelled, {}).lock(); action && action->cancel) action->cancel();
}

void StandaloneInputController::Confirm() {
  if (const auto action = std::exchange(_confirmed, {}).lock()) action->confirm();
}

void StandaloneInputController::Click(const Press& press) {
  // There is no hit for a press on the interface, for one that was meant to confirm, or when the
  // ray met nothing.
  if (!press.hit || !press.hit->collider) return;
  RaiseTap<battle::SingleTapEvent>(_input.dispatcher, *press.hit);
  if (_input.blocker.allowMisclicksClosingPredicate.Invoke())
    UIService::RaiseNew<MissClicked>([this](MissClicked& event) { event.position = MousePosition(); });
}

// While the right button cancels something, it gives no order.
void StandaloneInputController::OnRightPress() {
  const auto action = _input.actions->Last().lock();
  // An order goes out on the press itself, so neither time nor distance matters here. A current
  // action blocks it unless that action is marked as leaving orders free.
  if ((action && !action->leavesOrders) || IsForUI(MousePosition(), PointerButton::Secondary)) return;
  if (const auto hit = CastTapRay(MousePosition()); hit && !AbsorbsTap(*hit))
    RaiseTap<battle::DoubleTapEvent>(_input.dispatcher, *hit);
}

void StandaloneInputController::OnRetreatKey() {
  const auto& squads = _input.selector.SelectedSquads();
  if (squads.empty()) return;
  // The key works as a toggle: squads that are already retreating are stopped instead. The
  // guidance trigger fires for a retreat, not for a stop.
  if (InputHelper::IsRetreating(squads)) return StopSquadsInputCommand().Execute(_input);
  RetreatInputCommand().Execute(_input);
  GameTriggersManager::Fire(RetreatedCommandExecutionStarted());
}

void StandaloneInputController::OnDeploymentKey() {
  const auto runner = SessionRunner::Default();
  if (!runner || !runner->IsRunning()) return;
  // The target is worked out from the verified frame at the moment of the key. A mixed selection
  // is thus first deployed as a whole, and the next press, once the frame shows that, reverses it.
  const bool deployed = CalculateTargetMode(runner->Game().VerifiedFrame(), _input.selector.SelectedSquads());
  SwitchDeploymentModeInputCommand{deployed}.Execute(_input);
}

}  // namespace game::input
