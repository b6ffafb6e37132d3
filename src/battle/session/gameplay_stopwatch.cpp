/*
 * Adds up stretches of time: Run opens a stretch, Stop closes it and adds it to the total, and the
 * focus switches between the two.
 */
#include "battle/session/gameplay_stopwatch.h"

#include "framework/logging/log_manager.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/frame_loop.h"

namespace game::session {

using lockstep::SessionRunner;

void GameplayStopwatch::Run() {
  // A second Run keeps the earlier start, so no time is lost.
  if (!_timestamp) _timestamp = GameTime::Now();
}

bool GameplayStopwatch::Stop() {
  if (!_timestamp) return false;
  _time += static_cast<float>(GameTime::Now() - *std::exchange(_timestamp, std::nullopt));
  return true;
}

float GameplayStopwatch::GetResult(bool stop) {
  // Books the open stretch and opens a new one, but only if it was counting.
  if (Stop() && !stop) Run();
  return _time;
}

void GameplayStopwatch::OnWake() {
  ComponentSingleton::OnWake();
  // A session that is already running won't announce its start again.
  if (const auto runner = SessionRunner::Default())
    OnGameStarted(runner->Game());
  else
    SessionRunner::Events()->started.Subscribe(this, &GameplayStopwatch::OnGameStarted);
}

void GameplayStopwatch::OnGameStarted(lockstep::Session&) {
  LoggerOf<GameplayStopwatch>().Information("Init");
  Run();
}

void GameplayStopwatch::OnFocus(bool hasFocus) {
  if (hasFocus)
    Run();
  else
    Stop();
}

void GameplayStopwatch::Visit(Fields& fields) { fields("_easyGameLimit", _easyGameLimit); }

}  // namespace game::session
