// The player's present action: he aims a skill, lands a squad, carries a signal, places the rally point, or has a
// question or a menu before him. The code that begins such an action holds its token until it is over:
//
//   _action = CurrentActions::Begin({.cancel = [this] { Hide(); }, .isAboutSelection = true});
//
// The right button and Escape go to the action that began last, and a click on the ground to the last one that takes
// clicks. Other handlers get neither.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "framework/locators/battle_services.h"
#include "platform/core/event.h"

namespace game::battle {

struct CurrentAction {
  std::function<void()> cancel;             // the player wants it over; may be empty, but not with isAboutSelection
  std::function<void()> confirm = nullptr;  // takes the clicks of the left button, which otherwise selects
  bool isAboutSelection = false;            // another selection cancels it
  bool leavesOrders = false;                // the right button also gives its order
};

class CurrentActions final : public Implements<IBattleService> {
 public:
  Event<> Changed;

  // Outside a battle nothing begins.
  [[nodiscard]] static Subscription Begin(CurrentAction action);
  static bool TakeClicks();

  std::weak_ptr<const CurrentAction> Last() const;  // expires with the action
  std::weak_ptr<const CurrentAction> LastWithClicks() const;
  void OnSelectionChanged() const;

 private:
  std::vector<std::shared_ptr<const CurrentAction>> _actions;
};

}  // namespace game::battle
