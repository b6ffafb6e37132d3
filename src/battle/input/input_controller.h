// The root of a battle's input. It stands in the battle's scene and is a service of the battle:
//
//   if (const auto input = InputController::Find()) input->ExecuteCommand(DeselectAllInputCommand());
//
// Input flows one way. Fingers and the mouse raise taps and gestures on the bus; the input's state and the tap
// processors turn those into commands, as the HUD and the keys do; commands change the selection or send an order.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "battle/contracts/battle_input.h"
#include "battle/input/input_commands.h"
#include "battle/input/input_components.h"
#include "battle/input/squads_selection_controller.h"
#include "platform/scene/component.h"

namespace game::lockstep {
class Session;
}

namespace game::input {

class StandaloneInputController;
class TouchController;
struct StandaloneInputControllerConfig;

class InputController final : public Component, public Implements<battle::IBattleInput> {
 public:
  static std::shared_ptr<InputController> Find();  // null outside a battle

  const std::shared_ptr<InputComponentsBlocker> componentsBlocker = New<InputComponentsBlocker>();

  template <class Command>
  void ExecuteCommand(const Command& command) {
    command.Execute(*_components);
  }

  const std::vector<SquadRef>& SelectedSquads() const override { return _components->selector.SelectedSquads(); }
  Ref<views::BuildingView> SelectedBuilding() const override { return _components->selector.SelectedBuilding(); }
  bool AdditiveSelection() const { return _components->selector.AdditiveSelection; }
  const std::vector<Group>& Groups() const { return _components->groupDispatcher.Groups(); }
  bool IsGroupSelected() const { return _components->groupDispatcher.IsGroupSelected(); }
  InputState CurrentState() const { return _components->stateChanger.CurrentState(); }
  bool IsFieldBusy() const;  // A finger touches the battlefield, or has done so a moment ago.
  const SelectionRect& GetSelectionRect() const { return _squadsSelectionController->GetSelectionRect(); }

  void OnSquadDied(SquadRef squad) override { ExecuteCommand(PostSquadDeathInputCommand{squad}); }
  void KeepSquads() override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override;
  battle::InputEventBus& Bus() const override { return *_dispatcher; }

 private:
  struct KeptSquads {
    std::vector<lockstep::EntityRef> selected;
    std::vector<std::vector<lockstep::EntityRef>> groups;
  };

  void OnResynced(lockstep::Session& game);
  Task<> SelectAgain(KeptSquads squads);
  void OnSelectionChanged(const battle::SquadSelectionChangedEvent& event);
  void OnSingleTap(const battle::SingleTapEvent& event);
  void OnDoubleTap(const battle::DoubleTapEvent& event);

  Ref<StandaloneInputControllerConfig> _standaloneInputControllerConfig;

  std::shared_ptr<battle::InputEventBus> _dispatcher;
  std::optional<InputComponents> _components;
  std::vector<SquadRef> _lastSelection;
  std::optional<KeptSquads> _kept;
  std::shared_ptr<TouchController> _touchController;
  std::shared_ptr<StandaloneInputController> _standaloneInputController;  // null on a phone
  std::shared_ptr<SquadsSelectionController> _squadsSelectionController;
};

// Makes the input's components and settings known to templates.
void RegisterInputClasses();

}  // namespace game::input
