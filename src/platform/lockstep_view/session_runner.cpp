/*
 * Runs one battle at a time from a game object. StartGame shuts down the last battle, and Default
 * leads to the present one; frames advance it by game time, or its owner does by Advance. Shutdown
 * empties _session, after which Game throws and Advance does nothing.
 */
#include "platform/lockstep_view/session_runner.h"

#include <chrono>
#include <utility>

#include "platform/core/errors.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"

namespace game::lockstep {
namespace {

Ref<SessionRunner> s_default;

}  // namespace

Ref<SessionRunner> SessionRunner::StartGame(std::shared_ptr<const Rules> rules, std::shared_ptr<IInputSource> source,
                                            SessionOptions options, DeltaTimeType time) {
  if (s_default) s_default->Shutdown();
  auto session = std::make_shared<Session>(std::move(rules), std::move(source), Events(), std::move(options));
  const auto runner = GameObject::Create("SessionRunner")->AddComponent<SessionRunner>();
  Scenes::Keep(runner);
  runner->_session = session;
  runner->_time = time;
  s_default = runner;
  session->Update({});  // listeners to its start can find the runner
  return runner;
}

Ref<SessionRunner> SessionRunner::Default() { return s_default && s_default->IsRunning() ? s_default : nullptr; }

const std::shared_ptr<EventDispatcher>& SessionRunner::Events() {
  // Shared by all battles, so listeners can subscribe before the first one and stay for the next.
  static const auto s_events = New<EventDispatcher>();
  return s_events;
}

Session& SessionRunner::Game() const {
  if (!_session) throw InvalidOperationException("The battle has been shut down.");
  return *_session;
}

void SessionRunner::Advance(TimeSpan elapsed) {
  if (const auto session = _session) session->Update(elapsed);  // kept, since a listener may shut it down
}

void SessionRunner::Shutdown() {
  // Emptied first, so that a second call does nothing.
  const auto session = std::exchange(_session, nullptr);
  if (!session) return;
  // Advance may be in the middle of an update and still hold the session; pausing keeps it from
  // running further ticks.
  session->SetPaused(true);
  Destroy(GetGameObject());
}

void SessionRunner::OnFrame() {
  if (_time == DeltaTimeType::Real) Advance(std::chrono::duration_cast<TimeSpan>(GameTime::FrameDuration()));
}

}  // namespace game::lockstep
