#pragma once

#include "protomodel/events/in_game_event.h"
#include "telemetry/analytics/zell_analytics.h"

namespace game::events {

// Tells analytics which page of the events window the player looks at. Sprints and gachas are reported once in a run of
// the client, leaderboards every time.
class InGameEventsAnalyticsHandler {
 public:
  using InGameEvent = protomodel::events::InGameEvent;
  using Navigation = ZellAnalytics::Navigation;

  static void SendSprintEventWindowShow(const InGameEvent& event, Navigation navigation);
  static void SendGachaEventWindowShow(const InGameEvent& event, Navigation navigation);
  static void SendTournamentEventWindowShow(const InGameEvent& event, Navigation navigation);
};

}  // namespace game::events
