/*
 * Reports to analytics that a page of the events window was shown, with the event's visual id and
 * the way the player came. Sprints and gachas first pass a shared check on the event id, while
 * tournaments are sent on each call.
 */
#include "features/events/window/events_analytics.h"

#include <set>

#include "meta/server/meta_server.h"
#include "meta/server/of_player.h"

namespace game::events {
namespace {

constexpr auto kShowType = "uiWindow";
constexpr auto kSprintEventScreenName = "hubSprintEvents";
constexpr auto kGachaEventScreenName = "hubGachaEvents";

bool IsFirstShow(const protomodel::events::InGameEvent& event) {
  static const OfPlayer<std::set<std::string>> s_shownWindows;
  // The insertion succeeds only for an id that is new to the set, so asking also marks the event
  // as shown. The id alone counts: an event that returns under the same id in this run isn't
  // reported again.
  return s_shownWindows->insert(event.id).second;
}

}  // namespace

void InGameEventsAnalyticsHandler::SendSprintEventWindowShow(const InGameEvent& event, Navigation navigation) {
  if (IsFirstShow(event))
    ZellAnalytics::ShowInGameEventWindow(kSprintEventScreenName, event.GetVisualId(*MetaServer::Config()), kShowType,
                                         std::to_string(event.progress), navigation);
}

void InGameEventsAnalyticsHandler::SendGachaEventWindowShow(const InGameEvent& event, Navigation navigation) {
  if (IsFirstShow(event))
    ZellAnalytics::ShowInGameEventWindow(kGachaEventScreenName, event.GetVisualId(*MetaServer::Config()), kShowType, "",
                                         navigation);
}

// Goes out under the sprint screen name and without progress.
void InGameEventsAnalyticsHandler::SendTournamentEventWindowShow(const InGameEvent& event, Navigation navigation) {
  ZellAnalytics::ShowTournamentEventWindow(kSprintEventScreenName, event.GetVisualId(*MetaServer::Config()), kShowType,
                                           navigation);
}

}  // namespace game::events
