/*
 * Decides which page the events window shows and keeps it up to date. The resolver turns an event
 * id and a wish into a page model; the state hands it to the window and remembers the resolved id,
 * start time and wish. Choices of the player come in through ChangeSubScreen, while profile
 * changes, leaderboard checks and the end of a shown event come in through UpdateWindow. Both
 * paths meet in ShowPage. Prepare has to run before either, because it creates the resolver and
 * stores the window's mode.
 */
#include "features/events/window/in_game_events_state.h"

#include <algorithm>

#include "features/events/draw/draw_featured_items.h"
#include "features/events/draw/draw_purchaser.h"
#include "features/events/window/events_analytics.h"
#include "features/events/window/gacha_page.h"
#include "features/events/window/sprint_page.h"
#include "framework/state_machine/state_runner.h"
#include "meta/server/meta_server.h"
#include "protomodel/events/sprint.proto.h"
#include "ui/routes/notification_request_state.h"

namespace game::events {

using namespace std::chrono_literals;
using EventType = protomodel::events::InGameEventType;

namespace {

// The backend's clock may be a little behind, and then it doesn't know of the end yet.
bool HasJustEnded(const InGameEvent& event) { return !event.IsActive() && event.TimeRemaining() > -3s; }

}  // namespace

// Finds an event first, then tries its leaderboard, then builds the page by the event's type. The
// result is null if no event was found or if its type has no case in the switch.
Task<SubScreenModelPtr> EventSubscreenModelResolver::ResolveAndCreateModel(std::string eventId, Wish wish,
                                                                           CancellationToken token) const {
  const auto event = TryFindInGameEvent(eventId);
  if (!event) co_return nullptr;
  const auto config = MetaServer::Config();
  const auto eventConfig = config->events.At(event->id).Hold();
  // The event found may be a substitute for the one asked for. A wish for the leaderboard of "a"
  // doesn't carry over to "b", which then gets its own page.
  const bool isAsked = eventId == std::string_view(event->id);
  // Wish::Event fails both conditions and goes straight to the event's own page. A null
  // leaderboard falls through to that page too.
  if ((wish == Wish::Any && ShouldCreateLeaderboardSubscreenModel(*event)) || (wish == Wish::Leaderboard && isAsked))
    if (auto leaderboard = co_await _services.LeaderboardPages->CreateOrNull(event, eventConfig, token))
      co_return leaderboard;

  // Works on the concrete model type, so the sprint case can still set its own fields on what
  // comes back.
  const auto fill = [&](auto model) {
    model->InGameEvent = event;
    model->InGameEventConfig = eventConfig;
    return model;
  };
  switch (eventConfig->type) {
    case EventType::Gacha: co_return fill(std::make_shared<GachaEventSubScreenModel>());
    case EventType::Draw: co_return _services.DrawPages->Create(event, eventConfig);
    case EventType::Sprint: {
      const auto model = fill(std::make_shared<SprintEventSubScreenModel>());
      model->HasLeaderboard =
          _services.Leaderboards->IsEnabled() && _services.LeaderboardConfigs->TryGetLeaderboardConfigs(event->id);
      model->BuyEventPassButtonModel = BuyEventPassButtonModel::Of(event->id, *MetaServer::Profile(), *config);
      model->LeaderboardPlaceModel = {_services.LeaderboardModels->CreatePlayerPlace(event->id),
                                      _services.LeaderboardModels->CreatePreviewRewards(event->id)};
      co_return model;
    }
    default: co_return nullptr;
  }
}

// Looks in three rounds: the event itself, then the running events of its category, then all that
// run in this mode.
EventPtr EventSubscreenModelResolver::TryFindInGameEvent(const std::string& eventId) const {
  const auto config = MetaServer::Config();
  auto events = _services.ActiveEvents->GetActiveEvents(_mode);
  const auto asked = std::ranges::find(events, eventId, [](const EventPtr& event) { return event->id; });
  if (asked != events.end()) return *asked;

  // An id that the config doesn't know yields an empty category, and the search then goes on over
  // the whole list.
  const auto categoryOf = [&](std::string_view id) { return config->events.Get(id).OrEmpty().category; };
  if (const auto category = categoryOf(eventId); !category.empty()) {
    Events siblings;
    std::ranges::copy_if(events, std::back_inserter(siblings),
                         [&](const EventPtr& event) { return categoryOf(event->id) == category; });
    // The list is narrowed only if something is left. If "a" has ended while "b" of its category
    // and "c" of another run, "b" is shown; without "b" it is "c".
    if (!siblings.empty()) events = std::move(siblings);
  }
  return InGameEventUtils::TryFindFirstSuitableEventPrioritized(events, *config);
}

// Anything that waits on the event's own page keeps the leaderboard back. Otherwise progress
// decides: with a threshold of 50, 49 points give the event's page and 50 the leaderboard.
bool EventSubscreenModelResolver::ShouldCreateLeaderboardSubscreenModel(const InGameEvent& event) const {
  if (!_services.Leaderboards->IsEnabled() ||
      event.CalculateAttentionPointsCount(*MetaServer::Config(), *MetaServer::Profile()) >= 1)
    return false;
  const auto configs = _services.LeaderboardConfigs->TryGetLeaderboardConfigs(event.id);
  return configs && event.progress >= configs->sprint->thresholdPoints;
}

// The base has to take the resolver first, since _services reads it through Services and resolves
// all its members right here.
InGameEventsState::InGameEventsState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IAssetProvider> assetProvider,
                                     std::shared_ptr<IRewardStateResolver> rewards,
                                     std::shared_ptr<IDataProvider> dataProvider,
                                     std::shared_ptr<IStateRunner> stateRunner,
                                     std::shared_ptr<IPlayerProfileOpener> profiles)
    : WindowState(std::move(resolver)),
      _services{*Services},
      _assetProvider(std::move(assetProvider)),
      _rewards(std::move(rewards)),
      _dataProvider(std::move(dataProvider)),
      _stateRunner(std::move(stateRunner)),
      _profiles(std::move(profiles)) {}

Task<> InGameEventsState::Prepare(InGameEventsPayload payload) {
  Resources()->Attach(_assetProvider);
  _payload = std::move(payload);
  _eventId = _payload.ActiveEventId;
  // The resolver keeps a reference to _services, so it must not outlive this state.
  _pages = std::make_shared<const EventSubscreenModelResolver>(_services, _payload.GameEventsUIWindowMode);
  Window->Init(_payload.GameEventsUIWindowMode, {SharedOf<IEventPageActions>(this), _assetProvider});
  // The first page comes before the subscriptions. An update in between would load with isUpdate
  // set, and such a load sends no analytics event.
  co_await ShowPage(false);
  Hold(_services.LeaderboardChecker->OnUpdated.Subscribe([this] { UpdateWindow().Forget(); }));
  Hold(MetaServer::Listen<ProfileChangedEvent>(this, [this](const auto&) { UpdateWindow().Forget(); }));
}

void InGameEventsState::OnShown() { _isShown = true; }

void InGameEventsState::OnCloseClick() {
  if (IsCovered()) return;
  // The notification request below goes to the state runner rather than to a child of this state,
  // which is ending by then.
  End(StateMachineInstruction::GoBack);
  using Trigger = NotificationEnableRequestTrigger;
  if (_wasWatchingAds)
    RunNotificationEnableRequestState(*_stateRunner, Services, Trigger::AfterFreeDrawCollected).Forget();
}

// Passing false makes ShowPage treat the page as newly opened, even if it is the same one, so it
// is reported to analytics.
Task<> InGameEventsState::ChangeSubScreen(std::string eventId, Wish wish) {
  _eventId = std::move(eventId);
  _wish = wish;
  return ShowPage(false);
}

Task<> InGameEventsState::UpdateWindow() {
  const auto event = InGameEventUtils::TryFindActiveEventById(*MetaServer::Profile(), _eventId);
  // An event that is gone from the profile counts as ended too. If the player has moved on to one
  // that still runs, updates go through.
  const bool isEnding = _ending.IsBusy() && !(event && event->IsActive());
  if (_draw.IsBusy() || isEnding) return CompletedTask();
  // A new week's leaderboard has to be asked for, and until the answer the last one would stay in sight.
  if (_wish == Wish::Leaderboard && event && event->startTime != _start) _wish = Wish::Event;
  return ShowPage(true);
}

// The resolved page is kept for the next update, so the player stays on it.
Task<> InGameEventsState::ShowPage(bool isUpdate) {
  // The load is also tied to the life of the state, so a stopped state shows nothing more.
  const auto load = _pageLoad.Begin(UntilStop());
  const auto model = co_await _pages->ResolveAndCreateModel(_eventId, _wish, load);
  // The fields may belong to another request by now, and going on would put the older page over
  // it.
  if (load.IsCancelled()) co_return;
  // The list of running events may differ from the last one, so the wait starts anew with each
  // page, and also when there is no model.
  UpdateWhenOneEnds().Forget();
  Window->ShowPage(model, _services.ActiveEvents->GetCategorizedEvents(_payload.GameEventsUIWindowMode), isUpdate);
  // The id, start time and wish stay as they were, so the next update asks for the same page
  // again.
  if (!model) co_return;
  const bool isLeaderboard = dynamic_cast<const LeaderboardEventSubScreenModel*>(model.get());
  _eventId = model->InGameEvent->id;
  _start = model->InGameEvent->startTime;
  // Any doesn't survive a shown page. A player who passes the threshold while on the sprint page
  // therefore isn't moved to the leaderboard by an update.
  _wish = isLeaderboard ? Wish::Leaderboard : Wish::Event;
  if (isLeaderboard) TryMarkLeaderboardEventWatched(_eventId);
  if (!isUpdate) SendShowAnalyticsEvent(*model);
}

// The end of an event changes no profile. Its next round, which may have begun, comes with the one that is asked for,
// and the page stays until then.
Task<> InGameEventsState::UpdateWhenOneEnds() {
  const auto events = _services.ActiveEvents->GetActiveEvents(_payload.GameEventsUIWindowMode);
  // Watches the events as they were listed at this moment. With an empty list all_of stays true,
  // and only cancellation can end the wait.
  co_await WaitUntil([events] { return !std::ranges::all_of(events, &InGameEvent::IsActive); },
                     _end.Begin(UntilStop()));
  // Whoever holds the turn already will update the window, so a second wait that ends meanwhile
  // just leaves.
  auto turn = _ending.TryEnter();
  if (!turn) co_return;
  // Asks for the profile until it has no event that has just ended. One that ended a second ago
  // leads to another request after 200 ms; at three seconds past the end it no longer counts,
  // which bounds the loop.
  while (const auto profile = co_await MetaServer::GetProfile()) {
    const auto& events = profile->eventsCollection.OrEmpty().activeEvents;
    if (std::ranges::none_of(events, [](const auto& event) { return HasJustEnded(*event); })) break;
    co_await Delay(200ms, UntilStop());
  }
  // The turn must be given back first, or UpdateWindow would still see _ending as busy and skip
  // the ended page.
  turn.reset();
  if (!UntilStop().IsCancelled()) co_await UpdateWindow();
}

// The list has marked the chosen event already. While something covers the window, that is taken back.
Task<> InGameEventsState::OnEventChanged(std::string eventId) {
  // The update fills the side bar again with the kept event id. A real change starts from
  // Wish::Any, so a leaderboard may come first again.
  return IsCovered() ? UpdateWindow() : ChangeSubScreen(std::move(eventId), Wish::Any);
}

// With this wish the event's own page appears even when the player's progress would bring up the
// leaderboard.
void InGameEventsState::OnSwitchToEventInfo() { ChangeSubScreen(_eventId, Wish::Event).Forget(); }

// Does nothing for an event without a leaderboard config. After marking, the side bar asks
// WasPlaceChanged again for its elements.
void InGameEventsState::TryMarkLeaderboardEventWatched(const std::string& sprintId) {
  const auto configs = _services.LeaderboardConfigs->TryGetLeaderboardConfigs(sprintId);
  if (!configs) return;
  _services.LeaderboardStorage->MarkLeaderboardWatched(configs->Key());
  Window->UpdateAllSideBarElements();
}

bool InGameEventsState::IsLeaderboardNew(const InGameEvent& event) {
  const auto configs = _services.LeaderboardConfigs->TryGetLeaderboardConfigs(event.id);
  return _services.Leaderboards->IsEnabled() && configs &&
         _services.LeaderboardStorage->IsLeaderboardNew(configs->Key());
}

bool InGameEventsState::WasPlaceChanged(const InGameEvent& event) {
  return _services.PlaceChanges->IsPlayerCrossedRewardLine(event) > 0;
}

// The leaderboard is tested first, because its model carries the event's config as well and would
// otherwise be reported by the event's type. Draw pages send nothing from here.
void InGameEventsState::SendShowAnalyticsEvent(const EventWindowSubScreenModelBase& model) const {
  const auto& event = *model.InGameEvent;
  const auto& navigation = _payload.navigationType;
  if (dynamic_cast<const LeaderboardEventSubScreenModel*>(&model))
    InGameEventsAnalyticsHandler::SendTournamentEventWindowShow(event, navigation);
  else if (model.InGameEventConfig->type == EventType::Sprint)
    InGameEventsAnalyticsHandler::SendSprintEventWindowShow(event, navigation);
  else if (model.InGameEventConfig->type == EventType::Gacha)
    InGameEventsAnalyticsHandler::SendGachaEventWindowShow(event, navigation);
}

}  // namespace game::events
