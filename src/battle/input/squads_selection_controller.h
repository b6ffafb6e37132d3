#pragma once

#include <utility>
#include <vector>

#include "battle/contracts/input_events.h"

namespace game::input {

struct InputComponents;

// Two opposite corners, in pixels of the screen.
using SelectionRect = std::pair<Vector2, Vector2>;

// Selects the player's squads inside a rectangle, for as long as two fingers or the mouse draw it. A drag spans from
// where the fingers' midpoint began to where it is; a pinch, and the mouse, span between their two points.
class SquadsSelectionController final : public Object {
 public:
  explicit SquadsSelectionController(InputComponents& input);

  // The rectangle that is being drawn, or else the last one.
  const SelectionRect& GetSelectionRect() const { return _rect; }

 private:
  void OnGesture(const battle::GestureProcessEvent& event);
  void OnGestureEnd(const battle::GestureEndEvent& event);
  void StartSelection(const battle::GestureProcessEvent& event);
  void ProcessSelection(const battle::GestureProcessEvent& event);

  InputComponents& _input;
  SelectionRect _rect;
  Vector2 _dragStart;
  std::vector<Ref<views::SquadView>> _joined;  // an additive rectangle adds to these
  bool _isSelecting = false;
};

}  // namespace game::input
