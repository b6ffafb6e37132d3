/*
 * Puts newly started events into the local profile first and then sends them to the backend, one
 * trigger at a time under a lock that is held until the backend call has ended.
 */
#include "meta/triggers/in_game_events_processor.h"

#include "framework/logging/log_manager.h"
#include "meta/rules/in_game_events_ops.h"
#include "meta/server/meta_server.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

const LoggerOf<InGameEventsOps> s_log;

Task<> StartEvents(TriggerType trigger, TriggerParameters param) {
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  if (!profile || !config) {
    s_log.Error("Unable to generate events: {0} is null", profile ? "config" : "profile");
    co_return;
  }
  auto& active = profile->eventsCollection.Set().activeEvents;
  std::vector<std::shared_ptr<protomodel::events::InGameEvent>> started;
  // The events join the active ones before the call, so the next update takes them into account.
  // The list of started ones holds pointers, which stay usable when the active list grows.
  for (auto& event : InGameEventsOps::GenerateEvents(trigger, param, *profile, *config))
    started.push_back(active.emplace_back(std::move(event)).Hold());
  if (!started.empty()) co_await MetaServer::UpdateInGameEventsCollection(std::move(started));
}

}  // namespace

Task<> InGameEventsProcessor::Update(TriggerType trigger, TriggerParameters param) {
  const auto lock = co_await _lock.Acquire();
  try {
    co_await StartEvents(trigger, std::move(param));
  } catch (const std::exception&) {
    // A cancellation ends the update quietly; other exceptions are logged and go no further.
    if (!IsCancellation(std::current_exception()))
      s_log.Error("Unable to update inGameEvents: {0}", std::current_exception());
  }
}

}  // namespace game
