/*
 * Moves a unit through nested states in two steps: a transition only changes the agent, and the
 * next update runs the actions for leaving and entering. In between, the agent holds the old path,
 * the new one and the number of outer states that were kept. Each call builds a Machine for its
 * own duration, so what must last lies in the agent. Actions can raise events in the middle of an
 * update, which is why the steps work on copies of the paths.
 */
#include "platform/lockstep/behaviour/state_machine.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/lockstep/frame.h"

namespace game::lockstep {
namespace {

using Path = StateMachineAgent::Path;
using State = StateMachine::State;

std::size_t DepthOf(const Path& path) {
  return static_cast<std::size_t>(std::find(path.begin(), path.end(), -1) - path.begin());
}

// Searches depth first, so of several states with one name the first wins, and inner states come
// before their parent's next sibling. The path has to start as all -1; places that led to nothing
// are set back to it.
bool FindState(const std::vector<State>& states, std::string_view name, Path& path, std::size_t depth = 0) {
  for (std::size_t i = 0; i < states.size() && depth < path.size(); ++i) {
    path[depth] = static_cast<std::int16_t>(i);
    if (states[i].name == name || FindState(states[i].states, name, path, depth + 1)) return true;
    path[depth] = -1;
  }
  return false;
}

// The machine of one entity, while something is done with it.
class Machine {
 public:
  Machine(Frame& frame, EntityRef entity)
      : _frame(frame),
        _entity(entity),
        _agent(frame.Get<StateMachineAgent>(entity)),
        _machine(_agent ? frame.Find(_agent->root) : nullptr) {}

  explicit operator bool() const { return _machine && !_machine->states.empty(); }

  // Whether states are still to be left or entered.
  bool IsMoving() const {
    // Comparing the paths isn't enough: a state that was left and chosen again has the same path,
    // and only the lower count of kept states tells.
    return _agent->entered != _agent->current || static_cast<std::size_t>(_agent->kept) < DepthOf(_agent->entered);
  }

  // Sets out for a state; its actions follow in the next update. Those around both the old and the new state go on.
  void GoTo(Path target) {
    const auto depth = DepthOf(target);
    const auto [old, common] = std::mismatch(_agent->current.begin(), _agent->current.end(), target.begin());
    // The target itself doesn't count as shared, so a transition into the own state begins it
    // anew. From {0, 0} to {0, 3} one state is shared; from {1, 0} to {1} none is.
    const auto shared = std::min(static_cast<std::size_t>(common - target.begin()), depth - 1);
    // Several moves can come before an update; a state left by one of them stays left, even if a
    // later move returns to it.
    _agent->kept = std::min(_agent->kept, static_cast<std::int32_t>(shared));
    for (auto inner = depth; inner < target.size() && !StateAt(target, inner - 1).states.empty(); ++inner)
      target[inner] = 0;
    _agent->current = target;
    _agent->time = 0;
  }

  void FinishMove() {
    const auto from = _agent->entered;
    const auto to = _agent->current;
    const auto kept = static_cast<std::size_t>(_agent->kept);
    // Both are written before any action runs. An event raised by an action starts a new move from
    // here, and writing the count later would undo what that move has lowered.
    _agent->entered = to;
    _agent->kept = static_cast<std::int32_t>(DepthOf(to));
    for (auto depth = DepthOf(from); depth > kept; --depth)
      for (const auto action : StateAt(from, depth - 1).onExit) Run(action);
    for (auto depth = kept; depth < DepthOf(to); ++depth)
      for (const auto action : StateAt(to, depth).onEnter) Run(action);
  }

  // Asks before each action whether a move has begun, as an earlier action here or in FinishMove
  // may have raised an event.
  void RunUpdates() {
    const auto path = _agent->entered;
    for (std::size_t depth = 0; depth < DepthOf(path); ++depth)
      for (const auto action : StateAt(path, depth).onUpdate)
        if (!IsMoving()) Run(action);
  }

  void Stay(FP time) { _agent->time += time; }

  // Takes the first transition that waits for the event, from the innermost state outwards.
  void Follow(std::string_view event, int junctions = 0) {
    for (auto depth = DepthOf(_agent->current); depth > 0; --depth)
      for (const auto& transition : StateAt(_agent->current, depth - 1).transitions) {
        // The conditions come last, so decisions are only asked for a transition whose event and
        // time fit.
        if (transition.event != event || _agent->time < transition.after || !Holds(transition)) continue;
        Path target = StateMachineAgent::kNowhere;
        if (!FindState(_machine->states, transition.target, target))
          return _frame.Log(Severity::Error, Format("{0} has no state \"{1}\".", _machine->Path(), transition.target));
        GoTo(target);
        // A state without actions is followed further at once, but its time is 0 by now, so a
        // transition with a wait isn't taken yet. The count ends circles: one call makes nine
        // moves at most.
        if (IsJunction() && junctions < kMostJunctions) Follow("", junctions + 1);
        return;
      }
  }

 private:
  static constexpr int kMostJunctions = 8;  // in a row; more of them go in a circle

  bool IsJunction() const {
    const auto& state = StateAt(_agent->current, DepthOf(_agent->current) - 1);
    return state.onEnter.empty() && state.onUpdate.empty() && state.onExit.empty();
  }

  const State& StateAt(const Path& path, std::size_t depth) const {
    const auto* state = &_machine->states[static_cast<std::size_t>(path[0])];
    for (std::size_t i = 1; i <= depth; ++i) state = &state->states[static_cast<std::size_t>(path[i])];
    return *state;
  }

  template <class T>
  const T* Find(AssetRef<T> part) const {
    const auto* const found = _frame.Find(part);
    if (!found) _frame.Log(Severity::Error, Format("{0} names {1}, which isn't there.", _machine->Path(), part));
    return found;
  }

  void Run(AssetRef<AIAction> action) const {
    // An earlier action of the same update may have destroyed the entity.
    if (!_frame.IsValid(_entity)) return;
    if (const auto* const found = Find(action)) found->Update(_frame, _entity);
  }

  bool Holds(const StateMachine::Transition& transition) const {
    return std::all_of(transition.conditions.begin(), transition.conditions.end(), [&](const auto& condition) {
      const auto* const decision = Find(condition.decision);
      // A missing decision fails its condition, even a negated one.
      return decision && decision->Decide(_frame, _entity) != condition.isNegated;
    });
  }

  Frame& _frame;
  const EntityRef _entity;
  StateMachineAgent* const _agent;  // stays where it is, also when an action removes it
  const StateMachine* const _machine;
};

}  // namespace

// Only the config outlasts this. The entered path is forgotten, so a machine that ran before
// doesn't get its exit actions run.
void StateMachine::SetUp(Frame& frame, EntityRef entity, AssetRef<StateMachine> root) {
  auto* const agent = frame.Get<StateMachineAgent>(entity);
  if (!agent) return;
  *agent = {.config = agent->config, .root = root};
  if (Machine machine(frame, entity); machine) machine.GoTo({0, -1, -1, -1});
}

void StateMachine::Update(Frame& frame, EntityRef entity, FP deltaTime) {
  Machine machine(frame, entity);
  if (!machine) return;
  machine.FinishMove();
  machine.RunUpdates();
  // Transitions without an event wait until the actions have run and are skipped if one of these
  // has led elsewhere. Time is added last, and only if the unit stays, so a new state starts at 0.
  if (!machine.IsMoving()) machine.Follow("");
  if (!machine.IsMoving()) machine.Stay(deltaTime);
}

void StateMachine::Trigger(Frame& frame, EntityRef entity, std::string_view event) {
  if (Machine machine(frame, entity); machine) machine.Follow(event);
}

void StateMachineAgent::Visit(Fields& fields) {
  fields("config", config);
  fields("root", root);
  fields("time", time);
  fields("current", current);
  fields("entered", entered);
  fields("kept", kept);
}

void StateMachine::Condition::Visit(Fields& fields) {
  fields("decision", decision);
  fields("not", isNegated);
}

void StateMachine::Transition::Visit(Fields& fields) {
  fields("event", event);
  fields("if", conditions);
  fields("after", after);
  fields("target", target);
}

void StateMachine::State::Visit(Fields& fields) {
  fields("name", name);
  fields("onEnter", onEnter);
  fields("onUpdate", onUpdate);
  fields("onExit", onExit);
  fields("transitions", transitions);
  fields("states", states);
}

void StateMachine::Visit(Fields& fields) { fields("states", states); }

}  // namespace game::lockstep
