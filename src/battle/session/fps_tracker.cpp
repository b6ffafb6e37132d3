/*
 * Gathers one frame time per second in a sorted vector, and works out averages, medians and rates
 * from it on request. Session events drive it: a start calls Run, while the session's end or a
 * player's defeat calls Stop. The focus event merely sets a flag, which the next tick compares
 * with its own copy. Samples outlast Stop and a new Run, and go away in Dispose.
 */
#include "battle/session/fps_tracker.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "platform/device/application.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/flow/events.h"

namespace game::session {
namespace {

constexpr std::chrono::seconds kDataCollectionDelay{1};
constexpr int kFramesToSkipAfterFocusBack = 5;

float Average(std::span<const float> times) {
  return times.empty() ? 0 : std::accumulate(times.begin(), times.end(), 0.0f) / static_cast<float>(times.size());
}

float Median(std::span<const float> rising) {
  // With an odd count both indices are the same; with four samples they are 1 and 2. The input has
  // to be sorted.
  return rising.empty() ? 0 : (rising[(rising.size() - 1) / 2] + rising[rising.size() / 2]) / 2;
}

// Halves are rounded to the even number.
int Milliseconds(float seconds) { return static_cast<int>(std::nearbyint(1000 * seconds)); }
int Rate(float seconds) { return seconds > 0 ? static_cast<int>(std::nearbyint(1 / seconds)) : 0; }

}  // namespace

FPSTracker::FPSTracker() {
  const auto& events = lockstep::SessionRunner::Events();
  _subscriptions.push_back(events->started.Subscribe([this](lockstep::Session&) { Run(); }));
  _subscriptions.push_back(events->destroyed.Subscribe([this](lockstep::Session&) { Stop(); }));
  _subscriptions.push_back(events->Subscribe<simulation::EventOnPlayerDefeated>([this](const auto&) { Stop(); }));
  _subscriptions.push_back(Application::Focuses().Subscribe([this](bool isFocused) { _isFocused = isFocused; }));
}

void FPSTracker::Dispose() {
  Stop();
  _dt.clear();
  _subscriptions.clear();
}

void FPSTracker::Run() {
  Stop();
  // A cancelled source stays cancelled, so the new loop needs a fresh one. The Stop before it
  // keeps two loops from sampling side by side.
  _cancellationTokenSource = {};
  CollectData(_cancellationTokenSource.Token()).Forget();
}

void FPSTracker::Stop() { _cancellationTokenSource.Cancel(); }

Task<> FPSTracker::CollectData(CancellationToken token) {
  for (;;) {
    CollectDataTick();
    co_await Delay(kDataCollectionDelay, token);
  }
}

void FPSTracker::CollectDataTick() {
  if (std::exchange(_hasFocus, _isFocused) != _isFocused) {
    if (!_isFocused) return;
    // This counts ticks, which are a second apart, and the current tick already uses up the first
    // of the five.
    _framesToSkip = kFramesToSkipAfterFocusBack;
  }
  const auto time = GameTime::Delta();
  if (_framesToSkip > 0)
    --_framesToSkip;
  else if (_warmupTimer > 0)
    _warmupTimer -= time;
  else
    _dt.insert(std::ranges::upper_bound(_dt, time), time);
}

std::span<const float> FPSTracker::GetSlowest() const {
  // The fifth is rounded up: 10 samples give 2, 11 give 3, while 9 give all 9. The span points
  // into _dt, so the next insertion can invalidate it.
  return std::span(_dt).last(_dt.size() < 10 ? _dt.size() : (_dt.size() + 4) / 5);
}

int FPSTracker::GetAverageMS() const { return Milliseconds(Average(_dt)); }
int FPSTracker::GetMedianMS() const { return Milliseconds(Median(_dt)); }
int FPSTracker::GetAverageMinMS() const { return Milliseconds(Average(GetSlowest())); }
int FPSTracker::GetMedianMinMS() const { return Milliseconds(Median(GetSlowest())); }
int FPSTracker::GetAverageFPS() const { return Rate(Average(_dt)); }
int FPSTracker::GetMedianFPS() const { return Rate(Median(_dt)); }
int FPSTracker::GetAverageMinFPS() const { return Rate(Average(GetSlowest())); }
int FPSTracker::GetMedianMinFPS() const { return Rate(Median(GetSlowest())); }
int FPSTracker::GetMinFPS() const { return Rate(_dt.empty() ? 1 : _dt.back()); }

}  // namespace game::session
