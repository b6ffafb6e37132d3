/*
 * Turns each blocker type into an object that can be switched on and off, and provides the graph
 * nodes that do so. Some blockers add a condition that the input or camera code asks for
 * permission; others push every change out at once, as a call or a battle command. TutorialBlocker
 * holds one of each type, and its reset must come before a new set is applied. Blocked standalone
 * keys are handled apart from it, by nodes that talk to their own controller.
 */
#include "tutorial/nodes/blockers.h"

#include "battle/camera/home_camera_controller.h"
#include "battle/input/input_controller.h"
#include "battle/input/standalone_input_controller.h"
#include "battle/notifications/ui_gameplay_notifications_controller.h"
#include "framework/logging/log_manager.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/bot/commands.h"
#include "simulation/economy/commands.h"
#include "tutorial/nodes/node_bases.h"

namespace game::tutorial {
namespace {

using input::InputComponentsBlocker;
using notifications::UIGameplayNotificationsController;

// Empty until Instance is first called. Code that must not create the object, such as the end of a
// graph, tests this directly.
Ref<TutorialBlocker> s_instance;

// Denies something for as long as it is blocked.
class ConditionBlocker final : public Implements<IBlocker> {
 public:
  // What is added is a permission, hence the negation: it answers true while nothing is blocked.
  // It captures this object and is asked later, so SetBlocked only has to change the flag.
  explicit ConditionBlocker(const std::function<Subscription(std::function<bool()> condition)>& add)
      : _condition(add([this] { return !_isBlocked; })) {}
  void SetBlocked(bool isBlocked) override { _isBlocked = isBlocked; }

 private:
  bool _isBlocked = false;
  // Declared after the flag, so the flag already has its value when the condition is handed out.
  // Holding the subscription ties the condition to the blocker's lifetime.
  const Subscription _condition;
};

// Unlike ConditionBlocker it keeps no state: each SetBlocked runs the action, so a reset also
// calls it for things that were not blocked.
class SwitchBlocker final : public Implements<IBlocker> {
 public:
  explicit SwitchBlocker(std::function<void(bool)> set) : _set(std::move(set)) {}
  void SetBlocked(bool isBlocked) override { _set(isBlocked); }

 private:
  const std::function<void(bool)> _set;
};

// The member pointer picks one predicate of the components blocker, so a single function serves
// all input types.
std::shared_ptr<IBlocker> InputBlocker(MultiPredicate InputComponentsBlocker::* permission) {
  return New<ConditionBlocker>([permission](std::function<bool()> condition) {
    const auto input = input::InputController::Find();
    if (!input) {
      LoggerOf<TutorialBlocker>().Warning("No input controller");
      // With an empty subscription the blocker still exists and can be set, but no predicate asks
      // it. The controller is looked up only here, when the blocker is made.
      return Subscription();
    }
    return ((*input->componentsBlocker).*permission).Add(std::move(condition));
  });
}

// Blocking and unblocking send the same command, with the chosen field true or false.
template <class Command>
std::shared_ptr<IBlocker> CommandBlocker(bool Command::* field) {
  return New<SwitchBlocker>([field](bool isBlocked) {
    Command command;
    command.*field = isBlocked;
    SendToBattle(command);
  });
}

void MuteNotifications(bool isMuted) {
  const auto notifications = UIGameplayNotificationsController::Instance();
  if (!notifications) return;
  isMuted ? notifications->MuteNotifications() : notifications->UnmuteNotifications();
}

// The condition goes to the camera itself; without a camera controller an empty subscription is
// returned, as for input.
Subscription BlockCamera(std::function<bool()> condition) {
  const auto camera = camera::HomeCameraController::Instance();
  return camera ? camera->SetActiveInputAdditive(std::move(condition)) : Subscription();
}

}  // namespace

void HoldBattle(bool isHeld) {
  const auto runner = lockstep::SessionRunner::Default();
  if (!runner || !runner->IsRunning()) return;
  using enum lockstep::DeltaTimeType;
  // Manual time has to be set before the step below, so that the battle then moves on by just one
  // frame's duration and stops. Going back to real time needs no step.
  runner->SetDeltaTimeType(isHeld ? Manual : Real);
  if (isHeld) runner->Advance(std::chrono::duration_cast<TimeSpan>(GameTime::FrameDuration()));
}

std::shared_ptr<IBlocker> MakeBlocker(BlockerType type) {
  using Blocker = InputComponentsBlocker;
  switch (type) {
    case BlockerType::HoldOfTapHoldTrigger: return InputBlocker(&Blocker::allowHoldPredicate);
    case BlockerType::TapOfTapHoldTrigger: return InputBlocker(&Blocker::allowTapPredicate);
    case BlockerType::Notifications: return New<SwitchBlocker>(&MuteNotifications);
    case BlockerType::Bot: return CommandBlocker(&simulation::FreezeBotLogicCommand::freezeBotLogic);
    case BlockerType::BuildingSelection: return InputBlocker(&Blocker::allowBuildingSelectionPredicate);
    case BlockerType::BuildingSelectionEnemy: return InputBlocker(&Blocker::allowBuildingSelectionEnemyPredicate);
    case BlockerType::Camera: return New<ConditionBlocker>(&BlockCamera);
    case BlockerType::GroundClicking: return InputBlocker(&Blocker::allowGroundClickingPredicate);
    case BlockerType::HideTooltipSquad: return InputBlocker(&Blocker::allowHideTooltipSquad);
    case BlockerType::MisclickClose: return InputBlocker(&Blocker::allowMisclicksClosingPredicate);
    case BlockerType::SquadSelection: return InputBlocker(&Blocker::allowSquadSelectionPredicate);
    case BlockerType::SquadSelectionEnemy: return InputBlocker(&Blocker::allowSquadSelectionEnemyPredicate);
    case BlockerType::VictoryPoints:
      return CommandBlocker(&simulation::FreezeVictoryPointsCommand::freezeVictoryPoints);
    case BlockerType::GameTime: return New<SwitchBlocker>(&HoldBattle);
    case BlockerType::RectangleSelection: return InputBlocker(&Blocker::allowRectangleSelection);
  }
  // Reached only by a value outside the enum. Throwing means callers never get a null blocker.
  throw ArgumentOutOfRangeException("type");
}

Ref<TutorialBlocker> TutorialBlocker::Instance() {
  if (!s_instance) s_instance = GameObject::Create("TutorialBlocker")->AddComponent<TutorialBlocker>();
  return s_instance;
}

void TutorialBlocker::OnWake() {
  // Relies on RectangleSelection being the last type and on the values running without gaps from 0
  // to 14. A type placed after it would get no blocker, and AddBlocker would throw for it.
  for (int type = 0; type <= static_cast<int>(BlockerType::RectangleSelection); ++type)
    _blockers[BlockerType{static_cast<std::uint8_t>(type)}] = MakeBlocker(BlockerType{static_cast<std::uint8_t>(type)});
  ResetAllBlockers();
}

void TutorialBlocker::SetBlockers(const std::vector<BlockerType>& types) {
  // The reset makes the list replace the old one instead of adding to it. A type in both is
  // released and set again, so a held battle goes to real time and back, advancing by one more
  // step.
  ResetAllBlockers();
  for (const auto type : types) AddBlocker(type);
}

void TutorialBlocker::ResetAllBlockers() {
  for (const auto& [type, blocker] : _blockers) blocker->SetBlocked(false);
}

namespace {

// A graph that ends gives back what it has blocked.
class SetBlockersNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("Blockers", _blockers); }
  void OnEnd() override {
    // The flag limits this to a node that has run, and clears it so the reset happens once.
    // Testing s_instance rather than calling Instance avoids making a new object only to reset it.
    if (std::exchange(_isSet, false) && s_instance) s_instance->ResetAllBlockers();
  }

 protected:
  void Run() override {
    _isSet = true;
    TutorialBlocker::Instance()->SetBlockers(_blockers);
  }

 private:
  std::vector<BlockerType> _blockers;
  bool _isSet = false;
};

void ResetBlockers() { TutorialBlocker::Instance()->ResetAllBlockers(); }

void ClearBlockedKeys() {
  if (const auto input = input::StandaloneInputController::Find()) input->Blocker().ClearBlockedActions();
}

// Change is the member function of the keys blocker to call, so blocking and unblocking share one
// class and differ only in registration.
template <auto Change>
class StandaloneKeysNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("Actions", _actions); }
  void OnEnd() override {
    if (const auto input = input::StandaloneInputController::Find()) input->Blocker().UnblockActions(_actions);
  }

 protected:
  void Run() override {
    if (const auto input = input::StandaloneInputController::Find()) (input->Blocker().*Change)(_actions);
  }

 private:
  std::vector<std::string> _actions;
};

}  // namespace

void RegisterBlockerNodes() {
  using input::StandaloneInputBlocker;
  ClassesOf<Node>::Register<SetBlockersNode>();
  ClassesOf<Node>::RegisterAs<Does<&ResetBlockers>>("ResetBlockersNode");
  ClassesOf<Node>::RegisterAs<StandaloneKeysNode<&StandaloneInputBlocker::BlockActions>>("BlockStandaloneKeysNode");
  ClassesOf<Node>::RegisterAs<StandaloneKeysNode<&StandaloneInputBlocker::UnblockActions>>("UnblockStandaloneKeysNode");
  ClassesOf<Node>::RegisterAs<Does<&ClearBlockedKeys>>("ResetBlockedStandaloneKeysNode");
}

}  // namespace game::tutorial
