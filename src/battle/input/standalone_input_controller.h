// Mouse and keys in a battle. It turns them into the events and commands that fingers give: a short left click is a
// single tap, a press of the right button a double tap, a drag with the left button a selection rectangle.
//
// It is a service of the battle, and there is none on a phone. Its actions are on only while the battle is being
// fought; for so long the cursor is kept in the window.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "battle/contracts/current_action.h"
#include "battle/contracts/desktop_input.h"
#include "battle/input/hotkey_controllers.h"
#include "battle/input/selector.h"
#include "battle/input/team_signal_input_controller.h"
#include "platform/world/collider.h"
#include "simulation/flow/game_state.h"

namespace game::lockstep {
class Frame;
class Session;
}  // namespace game::lockstep

namespace game::input {

// A release of the left button is a click when it comes within this time and this distance of the press.
struct StandaloneInputControllerConfig {
  float MouseMaxClickTime = 0.01f;    // seconds
  float MaxClickSqrDistance = 0.03f;  // squared, in parts of the screen

  void Visit(Fields& fields);
};

class StandaloneInputController final : public Implements<battle::IDesktopInput, IDisposable> {
 public:
  static bool IsEnabled();                                   // whether this is the desktop's variant of the game
  static std::shared_ptr<StandaloneInputController> Find();  // null on a phone, and outside a battle
  static bool IsClickOverUI(Vector2 screenPoint);
  bool IsWithinClick(Vector2 from, Vector2 to) const;  // no farther than a hand trembles
  // What the deployment key and its button ask for: true when any unit of these squads can deploy and hasn't.
  static bool CalculateTargetMode(const lockstep::Frame& frame, std::span<const SquadRef> selectedSquads);

  StandaloneInputController(InputComponents& input, std::shared_ptr<InputActions> inputActions,
                            const StandaloneInputControllerConfig& config);
  void Dispose() override;

  // The battle's own states switch the input by themselves. A window above the battle keeps it off for as long as it
  // holds the subscription, whatever the battle does meanwhile.
  [[nodiscard]] Subscription Lock();

  bool IsMouseAvailable() const override;
  bool IsKeyboardAvailable() const override { return true; }
  Vector2 MousePosition() const override;
  bool CameraDragStarted() const override;
  Vector2 CameraDragStart() const override { return _cameraDragStart; }
  bool CameraDragInProgress() const override;
  bool CameraDragCancelled() const override;
  Vector2 CameraMoveVector() const override;

  InputAction& DisbandAction() const;
  InputAction& RetreatAction() const;
  InputAction& DeploymentAction() const;

  StandaloneInputBlocker& Blocker() { return _blocker; }
  SquadSelectionInputController& SquadSelection() { return _hotkeys.value().squadSelection; }
  SquadSkillInputController& SquadSkill() { return _hotkeys.value().squadSkill; }
  GeneralSkillsInputController& GeneralSkills() { return _hotkeys.value().generalSkills; }
  ShieldInfoInputController& ShieldInfo() { return _hotkeys.value().shieldInfo; }
  HideBattleHudInputController& HideBattleHud() { return _hotkeys.value().hideBattleHud; }
  CallExitMenuInputController& CallExitMenu() { return _hotkeys.value().callExitMenu; }
  battle::ITeamSignalInputController* TeamSignalInputController() const override { return _teamSignals.get(); }

 private:
  struct Press {
    Vector2 position;
    double time;
    bool isAdding = false;          // to the selection
    std::optional<RaycastHit> hit;  // on the battlefield
  };

  struct Hotkeys {
    Hotkeys(InputComponents& input, InputActions& actions, const StandaloneInputBlocker& blocker);

    SquadSelectionInputController squadSelection;
    SquadSkillInputController squadSkill;
    GeneralSkillsInputController generalSkills;
    ShieldInfoInputController shieldInfo;
    HideBattleHudInputController hideBattleHud;
    CallExitMenuInputController callExitMenu;
  };

  void FinishClicksBeforeKeys();
  void HandleActions();
  void FollowBattle();
  void SetGameState(simulation::GameState state);
  bool IsActive() const { return _gameState == simulation::GameState::Battle && _locks == 0; }
  void Switch();
  void SwitchButtons();

  void OnLeftPress();
  void OnMouseMove();
  void OnLeftRelease();
  bool IsClick(const Press& press) const;
  void FinishClick();
  void Click(const Press& press);
  void Cancel();
  void Confirm();
  void OnRightPress();
  void OnRetreatKey();
  void OnDeploymentKey();

  InputComponents& _input;
  const std::shared_ptr<InputActions> _actions;
  const StandaloneInputControllerConfig _config;

  StandaloneInputBlocker _blocker;
  ActionHandlers _handlers{_blocker};
  std::optional<Hotkeys> _hotkeys;  // until Dispose
  std::unique_ptr<input::TeamSignalInputController> _teamSignals;
  std::vector<Subscription> _battleSubscriptions;

  simulation::GameState _gameState = simulation::GameState::None;
  int _locks = 0;
  Subscription _surrendered;  // a lock, once the player has given up a battle that others go on with
  Vector2 _cameraDragStart;
  std::optional<Vector2> _rectangleStart;  // while the left button is held that went down on the battlefield
  std::optional<Press> _click;             // of the left button, until that comes up or a key has finished it
  // The action that was current when the buttons went down. By the release it may be over, or another may have begun.
  std::weak_ptr<const battle::CurrentAction> _cancelled;
  std::weak_ptr<const battle::CurrentAction> _confirmed;
};

}  // namespace game::input
