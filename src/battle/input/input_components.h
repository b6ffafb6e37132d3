/*
 * Bundles what a command or tap processor needs from one battle's input. The bus and the blocker
 * are held by reference and must outlive it; the object container is shared.
 */
#pragma once

#include <memory>
#include <utility>

#include "battle/contracts/current_action.h"
#include "battle/input/group_dispatcher.h"
#include "battle/input/input_components_blocker.h"
#include "battle/input/input_state_changer.h"
#include "battle/input/selector.h"

namespace game::input {

// The state of one battle's input, on which commands, taps and gestures work.
struct InputComponents {
  InputComponents(battle::InputEventBus& bus, InputComponentsBlocker& conditions,
                  std::shared_ptr<battle::BattleObjectsContainer> battleObjects)
      : dispatcher(bus), blocker(conditions), objects(std::move(battleObjects)) {}

  battle::InputEventBus& dispatcher;
  InputComponentsBlocker& blocker;
  const std::shared_ptr<battle::BattleObjectsContainer> objects;
  const std::shared_ptr<battle::CurrentActions> actions = New<battle::CurrentActions>();
  GroupDispatcher groupDispatcher{dispatcher};
  // Members are initialised in the order they are declared, so dispatcher and objects have to stay
  // above the members built from them.
  Selector selector{dispatcher, objects};
  InputStateChanger stateChanger;
};

}  // namespace game::input
