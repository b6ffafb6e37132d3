// Events of the player's input on the battlefield, which travel on a bus of their own; see IBattleInput.
#pragma once

#include <cstdint>
#include <vector>

#include "framework/events/dispatcher.h"
#include "platform/scene/math.h"
#include "platform/scene/ref.h"

namespace game {
class BoxCollider;
class ContainerBuilder;
}  // namespace game
namespace game::input {
class Group;
}
namespace game::views {
class BuildingView;
class GameplayObjectView;
class SquadView;
class UnitView;
}  // namespace game::views

namespace game::battle {

// The bus uses its events again as they are, so set every field before you raise one.
class IInputEvent : public IDispatchableEvent {
 public:
  void Reset() override {}
};
using InputEventBus = Dispatcher<IInputEvent>;

struct SquadSelectionChangedEvent final : IInputEvent {
  std::vector<Ref<game::views::SquadView>> views;  // in the order of their selection
};

struct BuildingSelectionChangedEvent final : IInputEvent {
  Ref<views::BuildingView> view;  // null when no building is selected
};

// Raised once, when the groups are made. They live as long as the battle's input.
struct GroupsUpdatedEvent final : IInputEvent {
  const std::vector<input::Group>* groups = nullptr;
};

// Orders, in the frame in which they are given.

enum class AttackType : std::uint8_t { Unit, Building, Area, Cover };

struct AttackedEvent final : IInputEvent {
  Vector3 point;
  AttackType type = AttackType::Unit;
};

struct UnitAttackedEvent final : IInputEvent {
  Ref<views::UnitView> view;
};

struct MoveToEvent final : IInputEvent {
  Vector3 point;
  bool attackAllowed = false;
};

struct CoverToEvent final : IInputEvent {
  Vector3 point;
};

struct RepairToEvent final : IInputEvent {
  Vector3 point;
  Ref<views::GameplayObjectView> Target;
  void Reset() override { Target = {}; }
};

struct RallyPointToEvent final : IInputEvent {
  Vector3 point;
};

// Taps and gestures, from fingers and from the mouse alike.

struct SingleTapEvent final : IInputEvent {
  Ref<BoxCollider> hitCollider;
  Vector3 point;
};

struct DoubleTapEvent final : IInputEvent {
  Ref<BoxCollider> hitCollider;
  Vector3 point;
};

enum class Gesture : std::uint8_t { None, TwoFingerDragSelection, Zoom, TwoFingerPinchSelection };

struct GestureProcessEvent final : IInputEvent {
  Gesture gesture = Gesture::None;
  Vector2 fingerPosition1;
  Vector2 fingerPosition2;
};

struct GestureEndEvent final : IInputEvent {
  Gesture gesture = Gesture::None;
};

// The input's bus with its events, and the events of skill_events.h for the interface's bus.
void RegisterInputEvents(ContainerBuilder& builder);

}  // namespace game::battle
