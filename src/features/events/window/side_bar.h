// The list of running events beside the page of the chosen one.
#pragma once

#include <string>
#include <vector>

#include "features/events/leaderboards/leaderboard_statuses.h"
#include "features/events/window/event_page.h"
#include "features/purchases/plates.h"
#include "framework/pools/local_pool.h"
#include "platform/ui/label.h"
#include "ui/widgets/button.h"

namespace game::events {

// One entry of the bar, bound to a single event at a time. It comes from a pool, so Initialize has
// to replace what a former event left in the views.
class InGameEventsSideBarElement final : public Component {
 public:
  // Carries the element itself, so a listener can read the chosen event from it through Event().
  AsyncEvent<Ref<InGameEventsSideBarElement>> Selected;

  void Initialize(EventPtr event, const EventPageContext& context);
  void UpdateSelectionState(const std::string& selectedEventId);
  void UpdateLeaderboardPlaceChangedState(bool isChanged);
  // The active flag of the marker object is the record of the selection. Hiding that object for
  // another reason would make the element count as not selected.
  bool IsSelected() const { return _selectedState->IsActive(); }
  // This is a reference to the field, so a caller that needs the event across a suspension should
  // take its own copy.
  const EventPtr& Event() const { return _event; }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _select->ClickedAsync.Subscribe(this, &InGameEventsSideBarElement::Select); }
  void OnLateFrame() override;

 private:
  Task<> Select();

  Ref<UIButton> _select;
  Ref<GameObject> _selectedState;
  Ref<GameObject> _newMarker;
  Ref<Label> _title;
  Ref<purchases::TimerPlate> _timer;
  Ref<UINumericNotificator> _numericNotificator;
  Ref<GameObject> _orangeNotificator;
  Ref<GameObject> _leaderboardMark;
  Ref<EventPicture> _background;
  Ref<EventPicture> _foreground;
  EventPtr _event;
};

class InGameEventsSideBarElementPool final : public BaseLocalPool<InGameEventsSideBarElement> {};

// Init hands over the events and the context; the later calls take no arguments and work from what
// the controller holds.
class InGameEventsSideBarController final : public Component {
 public:
  void Init(const Events& events, const std::string& currentEventId, const EventPageContext& context);
  void UnInitialize();
  void UpdateAllSideBarElements();
  void SelectNextEvent();
  void Visit(Fields& fields) override;

 private:
  void ScrollToSelected();
  Task<> SelectElement(Ref<InGameEventsSideBarElement> element);

  Ref<InGameEventsSideBarElementPool> _elementPool;
  Ref<Transform> _container;
  std::vector<Ref<InGameEventsSideBarElement>> _elements;
  EventPageContext _context;
};

}  // namespace game::events
