// The unit and squad views of the running battle.
#pragma once

#include <memory>
#include <vector>

#include "framework/events/dispatcher.h"
#include "framework/locators/battle_services.h"
#include "platform/scene/ref.h"

namespace game::views {
class SquadView;
class UnitView;
}  // namespace game::views

namespace game::battle {

class IBattleObjectsContainerEvent : public IDispatchableEvent {};

// One of the two views is set.
struct BattleViewEvent : IBattleObjectsContainerEvent {
  Ref<views::UnitView> Unit;
  Ref<views::SquadView> Squad;
  void Reset() override;
};
struct BattleViewAddedEvent final : BattleViewEvent {};
struct BattleViewRemovedEvent final : BattleViewEvent {};

// The launch registers one for each battle, before any view appears.
class BattleObjectsContainer final : public Implements<IBattleService> {
 public:
  using Bus = Dispatcher<IBattleObjectsContainerEvent>;

  BattleObjectsContainer();

  // In the order of their registration.
  const std::vector<Ref<views::UnitView>>& UnitViews() const { return _unitViews; }
  const std::vector<Ref<views::SquadView>>& SquadViews() const { return _squadViews; }

  // Each raises its event, whether or not the view was listed before.
  void RegisterUnitView(Ref<views::UnitView> view);
  void UnRegisterUnitView(Ref<views::UnitView> view);
  void RegisterSquadView(Ref<views::SquadView> squadView);
  void UnRegisterSquadView(Ref<views::SquadView> squadView);

  template <class T, class Listener, class Handler>
  void Subscribe(Listener* listener, Handler handler) {
    _dispatcher->Subscribe<T>(listener, std::move(handler));
  }
  template <class T>
  void Unsubscribe(const Object* listener) {
    _dispatcher->UnsubscribeListener<T>(listener);
  }
  void UnsubscribeListener(const Object* listener) { _dispatcher->UnsubscribeListener(listener); }

 private:
  template <class T>
  void Raise(Ref<views::UnitView> unit, Ref<views::SquadView> squad);

  std::vector<Ref<views::UnitView>> _unitViews;
  std::vector<Ref<views::SquadView>> _squadViews;
  const std::shared_ptr<Bus> _dispatcher;
};

}  // namespace game::battle
