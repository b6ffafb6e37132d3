/*
 * Keeps the list of events beside the page, with one pooled element for each event. Init rebuilds
 * the list whenever a page is shown, and each element reports a choice through Selected. The
 * controller then marks the chosen element at once and passes the id to the state, which may
 * confirm it or take it back with the next Init. Between UnInitialize and Init there is no
 * context, and so no actions to call.
 */
#include "features/events/window/side_bar.h"

#include <algorithm>

#include "features/events/draw/draw_model.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/in_game_events_ops.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/layout.h"
#include "platform/ui/pointer.h"
#include "platform/ui/scroll_view.h"

namespace game::events {

using EventType = protomodel::events::InGameEventType;

void InGameEventsSideBarElement::Initialize(EventPtr event, const EventPageContext& context) {
  // A pooled element may come back with another event, and a press begun on the old one must not
  // choose the new one. The check needs the former event, so it stands before the assignment.
  if (_event && _event->id != event->id) PointerInput::ForgetPress(GetGameObject());
  _event = std::move(event);
  const auto config = MetaServer::Config();
  const auto& eventConfig = *config->events.At(_event->id);
  const bool hasLeaderboard =
      GlobalServices::Get<LeaderboardsFeature>()->IsEnabled() &&
      GlobalServices::Get<LeaderboardConfigFacade>()->TryGetLeaderboardConfigs(_event->id).has_value();
  _title->SetText(Translate(eventConfig.bannerTitle));
  _timer->SetTime(_event->TimeRemaining());
  // The points of a draw count only while draw ads are enabled; other types show theirs
  // regardless.
  const bool canWatchAds = eventConfig.type != EventType::Draw || GlobalServices::Get<DrawAdsFeature>()->IsEnabled();
  _numericNotificator->SetValue(canWatchAds ? _event->CalculateAttentionPointsCount(*config, *MetaServer::Profile())
                                            : 0);
  SetVisible(_newMarker, InGameEventsOps::IsNew(*_event));
  SetVisible(_leaderboardMark, hasLeaderboard);
  // The place is asked for only when the event has a leaderboard.
  UpdateLeaderboardPlaceChangedState(hasLeaderboard && context.actions->WasPlaceChanged(*_event));
  _background->Show(eventConfig.bannerBack, context.assets);
  _foreground->Show(eventConfig.bannerFront, context.assets);
}

// Being selected is what makes an event old. It has to follow Initialize, which sets both the
// event and the marker that is hidden here.
void InGameEventsSideBarElement::UpdateSelectionState(const std::string& selectedEventId) {
  const bool isSelected = selectedEventId == std::string_view(_event->id);
  SetVisible(_selectedState, isSelected);
  if (!isSelected || !InGameEventsOps::IsNew(*_event)) return;
  InGameEventsOps::MarkAsOld(*_event);
  SetVisible(_newMarker, false);
}

void InGameEventsSideBarElement::UpdateLeaderboardPlaceChangedState(bool isChanged) {
  SetVisible(_orangeNotificator, isChanged);
}

// An element that hasn't been initialised yet has no event to count down.
void InGameEventsSideBarElement::OnLateFrame() {
  if (_event) _timer->UpdateTimer(GameTime::Delta(), _event->TimeRemaining());
}

// Choosing the selected element again raises nothing, so the page isn't loaded a second time.
Task<> InGameEventsSideBarElement::Select() { return IsSelected() ? CompletedTask() : Selected.Raise(this); }

void InGameEventsSideBarElement::Visit(Fields& fields) {
  fields("_select", _select, ".");
  fields("_selectedState", _selectedState);
  fields("_newMarker", _newMarker);
  fields("_title", _title);
  fields("_timer", _timer);
  fields("_numericNotificator", _numericNotificator);
  fields("_orangeNotificator", _orangeNotificator);
  fields("_leaderboardMark", _leaderboardMark);
  fields("_background", _background);
  fields("_foreground", _foreground);
}

void InGameEventsSideBarController::Init(const Events& events, const std::string& currentEventId,
                                         const EventPageContext& context) {
  // Compared by id and order, and before UnInitialize gives the old elements away.
  const bool isSameList = std::ranges::equal(
      _elements, events, [](const auto& element, const EventPtr& event) { return element->Event()->id == event->id; });
  UnInitialize();
  _context = context;
  for (const auto& event : events) {
    const auto element = _elements.emplace_back(_elementPool->GetOrCreate(_container));
    element->Initialize(event, context);
    element->UpdateSelectionState(currentEventId);
    // An element from the pool may still carry an earlier subscription, and one choice would then
    // be reported twice.
    element->Selected.Clear();
    element->Selected.Subscribe(this, &InGameEventsSideBarController::SelectElement);
  }
  // With the same events in the same order the list stays where the player has scrolled it.
  if (!isSameList) ScrollToSelected();
}

void InGameEventsSideBarController::UnInitialize() {
  _elementPool->ReleaseMany(_elements);
  _context = {};
}

void InGameEventsSideBarController::UpdateAllSideBarElements() {
  for (const auto& element : _elements)
    element->UpdateLeaderboardPlaceChangedState(_context.actions->WasPlaceChanged(*element->Event()));
}

void InGameEventsSideBarController::ScrollToSelected() {
  const auto selected = std::ranges::find_if(_elements, [](const auto& element) { return element->IsSelected(); });
  if (selected == _elements.end()) return;
  // The new elements need their layout first, or the position would be applied to the old content
  // size.
  Layout::RebuildMarked();
  _container->GetComponentInParent<ScrollView>()->SetVerticalNormalizedPosition(
      ScrollPositionOf(selected - _elements.begin(), std::ssize(_elements)));
}

void InGameEventsSideBarController::SelectNextEvent() {
  if (_elements.size() < 2) return;
  const auto selected = std::ranges::find_if(_elements, [](const auto& element) { return element->IsSelected(); });
  // Wraps around at the end: with three elements and the last selected, (2 + 1) % 3 gives 0. With
  // none selected it starts at the first.
  const auto next = selected == _elements.end() ? 0 : (selected - _elements.begin() + 1) % std::ssize(_elements);
  SelectElement(_elements[static_cast<std::size_t>(next)]).Forget();
  // The selection has moved already, because SelectElement marks it before it calls the state.
  ScrollToSelected();
}

Task<> InGameEventsSideBarController::SelectElement(Ref<InGameEventsSideBarElement> element) {
  const std::string eventId = element->Event()->id;
  // Every element is told, so the one selected before loses its mark.
  for (const auto& other : _elements) other->UpdateSelectionState(eventId);
  return _context.actions->OnEventChanged(eventId);
}

void InGameEventsSideBarController::Visit(Fields& fields) {
  fields("_elementPool", _elementPool);
  fields("_container", _container);
}

}  // namespace game::events
