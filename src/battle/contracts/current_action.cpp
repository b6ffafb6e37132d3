/*
 * Keeps the actions in progress in the order they began, so the newest is at the back. Begin hands
 * out a token whose end removes the action, and Changed is raised after each addition or removal.
 */
#include "battle/contracts/current_action.h"

#include <algorithm>

#include "framework/locators/find_service.h"

namespace game::battle {

Subscription CurrentActions::Begin(CurrentAction action) {
  const auto actions = FindService<CurrentActions>();
  if (!actions) return {};
  const auto begun = std::make_shared<const CurrentAction>(std::move(action));
  actions->_actions.push_back(begun);
  actions->Changed.Raise();
  return Subscription([actions, begun] {
    // Compares pointers, so tokens may end in any order.
    std::erase(actions->_actions, begun);
    actions->Changed.Raise();
  });
}

bool CurrentActions::TakeClicks() {
  const auto actions = FindService<CurrentActions>();
  return actions && !actions->LastWithClicks().expired();
}

std::weak_ptr<const CurrentAction> CurrentActions::Last() const {
  if (_actions.empty()) return {};
  return _actions.back();
}

std::weak_ptr<const CurrentAction> CurrentActions::LastWithClicks() const {
  for (auto action = _actions.rbegin(); action != _actions.rend(); ++action)
    if ((*action)->confirm) return *action;
  return {};
}

void CurrentActions::OnSelectionChanged() const {
  // Works on a copy, because a cancel may end its token and erase from _actions during the loop.
  for (const auto& action : std::vector(_actions))
    if (action->isAboutSelection) action->cancel();
}

}  // namespace game::battle
