/*
 * Moves a strip of rectangles to the left, sends those that pass its end back to the start, and
 * stops when the target stands at x = 0. Run begins the passes and Wrap counts those of the
 * target; once there are enough, Approach derives the speed from the way that is left. Without
 * items accepted by SetItems, Run finishes at once.
 */
#include "ui/widgets/lucky_spin_roulette.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/logging/log_manager.h"
#include "platform/tasks/frame_loop.h"

namespace game::detail {
namespace {

const LoggerOf<Roulette> s_log;

}  // namespace

void Roulette::Visit(Fields& fields) {
  fields("_iterations", _iterations);
  fields("_targetIdx", _targetIdx);
  fields("_speed", _speed, "600");
  fields("_removePoint", _removePoint, "");
  fields("_respawnPoint", _respawnPoint, "");
  fields("_smoothTime", _smoothTime);
  fields("_stopEpsilon", _stopEpsilon);
}

void Roulette::SetItems(std::vector<Ref<RectTransform>> items) {
  if (items.empty()) return s_log.Error("Validation failed. No items were provided");
  if (_targetIdx < 0 || _targetIdx >= static_cast<int>(items.size()))
    return s_log.Error("Validation failed. Target Idx is out of range");
  _rects = std::move(items);
}

// Before they move for the first time; a layout may have placed them.
void Roulette::RememberPositions() {
  // Once filled, the list stays as it is, so ResetState brings back the places from before the
  // first spin.
  if (!_itemsPositions.empty()) return;
  for (const auto& rect : _rects) _itemsPositions.push_back(rect->AnchoredPosition());
}

bool Roulette::Accepts(std::size_t modelCount) const {
  if (modelCount == 0) s_log.Error("ItemModels is misconfigured, cannot perform lucky spin {0}", Name());
  return modelCount > 0;
}

void Roulette::Run() {
  if (_rects.empty()) return Finish();
  RememberPositions();
  _isRunning = true;
  _currentSpeed = _speed;
  _currentIterations = 0;
  _currentSmoothTime = 0;
}

void Roulette::ResetState() {
  _isRunning = false;
  RememberPositions();
  for (std::size_t i = 0; i < _rects.size(); ++i) _rects[i]->SetAnchoredPosition(_itemsPositions[i]);
}

void Roulette::GoToFinishIteration() {
  if (_rects.empty() || IsFinishing()) return;
  const auto target = static_cast<std::size_t>(_targetIdx);
  // A target to the right of the line can be approached at once. One on or past it has to wrap
  // once more, and that wrap brings the count to _iterations.
  _currentIterations = _rects[target]->AnchoredPosition().x > 0 ? _iterations : _iterations - 1;
  for (std::size_t i = 0; i < _rects.size(); ++i) ShowItem(i, i == target);
}

void Roulette::OnLateFrame() {
  if (!_isRunning) return;
  const auto seconds = GameTime::Delta();
  if (IsFinishing()) Approach(seconds);
  for (std::size_t i = 0; i < _rects.size(); ++i) Step(i, seconds);
  if (!IsFinishing() || std::abs(_rects[static_cast<std::size_t>(_targetIdx)]->AnchoredPosition().x) > _stopEpsilon)
    return;
  // Cleared before the callback, so that a callback which calls Run again doesn't have its new
  // spin stopped here.
  _isRunning = false;
  Finish();
}

// Slows down so that the chosen item reaches the line as the time ends. Where the strip is too slow for that, what is
// left of the way shrinks from frame to frame.
void Roulette::Approach(float seconds) {
  // The exchange yields the time elapsed before this frame, so the remaining time still includes
  // the frame about to be moved.
  const auto remaining = _smoothTime - std::exchange(_currentSmoothTime, _currentSmoothTime + seconds);
  const auto way = _rects[static_cast<std::size_t>(_targetIdx)]->AnchoredPosition().x;
  // With 300 units to go in 1.5 seconds the speed is 200, if _speed allows it. Dividing by at
  // least one frame's time keeps the last step from overshooting. Once the time is up, the way is
  // divided by 1, so each frame takes off a share of it.
  _currentSpeed = std::min(_speed, way / (remaining > 0 ? std::max(remaining, seconds) : 1));
}

void Roulette::Step(std::size_t place, float seconds) {
  auto position = _rects[place]->AnchoredPosition();
  position.x -= _currentSpeed * seconds;
  const auto end = _removePoint ? _removePoint->AnchoredPosition().x : -GetRect()->Size().x / 2;
  if (position.x <= end) {
    Wrap(place);
    const auto start = _respawnPoint ? _respawnPoint->AnchoredPosition() : Vector2{-end, position.y};
    // What the item went beyond the end is added to the start, which keeps the gaps even. In a
    // strip 1000 wide without the two points, an item at -507 comes back at 493.
    position = {start.x + position.x - end, start.y};
  }
  _rects[place]->SetAnchoredPosition(position);
}

void Roulette::Wrap(std::size_t place) {
  // Only wraps of the target count. The one that reaches _iterations makes IsFinishing true, so
  // the test below doesn't replace the chosen item, and later wraps leave the contents alone.
  if (place == static_cast<std::size_t>(_targetIdx) && ++_currentIterations == _iterations) {
    ShowItem(place, true);
    OnRouletteFinishStarted.Raise();
  }
  if (!IsFinishing()) ShowItem(place, false);
  OnItemPositionReset.Raise();
}

}  // namespace game::detail
