/*
 * Keeps two lists of views and tells subscribers of each change through a dispatcher. Registering
 * and unregistering change the list first and raise the event second, so a handler that reads the
 * lists sees the new state.
 */
#include "battle/contracts/battle_objects_container.h"

#include <algorithm>

namespace game::battle {
namespace {

template <class View>
void RemoveFirst(std::vector<Ref<View>>& views, Ref<View> view) {
  // Takes out one entry at most, so a view registered twice stays listed once.
  if (const auto found = std::find(views.begin(), views.end(), view); found != views.end()) views.erase(found);
}

}  // namespace

void BattleViewEvent::Reset() {
  Unit = nullptr;
  Squad = nullptr;
}

// Raise fills in these two event objects.
BattleObjectsContainer::BattleObjectsContainer()
    : _dispatcher(New<Bus>(std::vector<std::shared_ptr<IBattleObjectsContainerEvent>>{
          std::make_shared<BattleViewAddedEvent>(), std::make_shared<BattleViewRemovedEvent>()})) {}

template <class T>
void BattleObjectsContainer::Raise(Ref<views::UnitView> unit, Ref<views::SquadView> squad) {
  auto& event = _dispatcher->Get<T>();
  // Both fields are written each time, because a view left from an earlier event would otherwise
  // remain.
  event.Unit = unit;
  event.Squad = squad;
  _dispatcher->Invoke(event).Forget();
}

void BattleObjectsContainer::RegisterUnitView(Ref<views::UnitView> view) {
  _unitViews.push_back(view);
  Raise<BattleViewAddedEvent>(view, nullptr);
}

void BattleObjectsContainer::UnRegisterUnitView(Ref<views::UnitView> view) {
  RemoveFirst(_unitViews, view);
  Raise<BattleViewRemovedEvent>(view, nullptr);
}

void BattleObjectsContainer::RegisterSquadView(Ref<views::SquadView> squadView) {
  _squadViews.push_back(squadView);
  Raise<BattleViewAddedEvent>(nullptr, squadView);
}

void BattleObjectsContainer::UnRegisterSquadView(Ref<views::SquadView> squadView) {
  RemoveFirst(_squadViews, squadView);
  Raise<BattleViewRemovedEvent>(nullptr, squadView);
}

}  // namespace game::battle
