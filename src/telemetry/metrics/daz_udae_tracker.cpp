/*
 * Adds up frame time, stores whole minutes in the local settings, and moves them into the client
 * info at login. The stored count outlives the run, so minutes without a login aren't lost.
 */
#include "telemetry/metrics/daz_udae_tracker.h"

#include "framework/events/task_loop.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr const char* kAppActiveMinutes = "AppActiveMinutes";

}  // namespace

void DazUdaeTracker::Run(CancellationToken token) {
  MetaServer::Subscribe<AuthenticatedEvent>(this, &DazUdaeTracker::OnAuthenticated);
  // The loop holds the tracker, which therefore lives until the token is cancelled.
  const auto update = [self = SharedOf(this)] {
    self->Update();
    return CompletedTask();
  };
  AsyncLoop(update, std::move(token)).Forget();
}

void DazUdaeTracker::Update() {
  _sinceLastMinute += GameTime::FrameDuration();
  if (_sinceLastMinute < 1min) return;
  // The excess is dropped: 86 frames of 700 ms make 60.2 s, and the next minute starts from zero.
  _sinceLastMinute = {};
  PlayerPrefs::SetInt(KeyOfPlayer(kAppActiveMinutes), PlayerPrefs::GetInt(KeyOfPlayer(kAppActiveMinutes)) + 1);
}

void DazUdaeTracker::OnAuthenticated(const AuthenticatedEvent&) {
  const int minutes = PlayerPrefs::GetInt(KeyOfPlayer(kAppActiveMinutes));
  MetaServer::ModifyClientInfo([minutes](auto& clientInfo) { clientInfo.appActiveMinutes += minutes; });
  // Cleared after the minutes were read, so that the next login doesn't add them again.
  PlayerPrefs::SetInt(KeyOfPlayer(kAppActiveMinutes), 0);
}

void RegisterDazUdaeTracker(ContainerBuilder& builder) {
  builder.Register<DazUdaeTracker>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
