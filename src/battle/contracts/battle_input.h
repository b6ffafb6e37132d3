// The battle's input, for the layers below it. It is a service of the battle:
//
//   if (std::shared_ptr<IBattleInput> input; BattleServices::TryGet(input))
//     input->Subscribe<MoveToEvent>(this, &ClickMarker::OnMove);
#pragma once

#include <vector>

#include "battle/contracts/input_events.h"
#include "framework/locators/battle_services.h"

namespace game::battle {

class IBattleInput : public Implements<IBattleService> {
 public:
  virtual const std::vector<Ref<views::SquadView>>& SelectedSquads() const = 0;  // in the order of their selection
  virtual Ref<views::BuildingView> SelectedBuilding() const = 0;

  // Takes the squad out of its group and out of the selection.
  virtual void OnSquadDied(Ref<views::SquadView> squad) = 0;
  // Called before the battle ends to go on from a snapshot. Squads have new views there, and are selected and grouped
  // as before.
  virtual void KeepSquads() = 0;

  // The method takes a `const T&`, and is called until the listener ends or unsubscribes.
  template <class T, class Listener, class Method>
  void Subscribe(Listener* listener, Method method) {
    Bus().Subscribe<T>(listener, method);
  }
  template <class T>
  void Unsubscribe(const Object* listener) {
    Bus().UnsubscribeListener<T>(listener);
  }
  void UnsubscribeListener(const Object* listener) { Bus().UnsubscribeListener(listener); }

 protected:
  virtual InputEventBus& Bus() const = 0;
};

}  // namespace game::battle
