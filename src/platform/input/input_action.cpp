/*
 * Turns the state of bound controls into an action's value and events. Each binding has its parsed
 * control at the same index; Evaluate picks the strongest value, and SetValue compares it with the
 * last one to raise Started, Performed or Canceled. Composites rely on the order of entries that
 * the Bind functions lay down.
 */
#include "platform/input/input_action.h"

#include <algorithm>
#include <utility>

#include "platform/core/call_safely.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using Role = InputBinding::Role;

Vector2 DirectionOf(Role role) {
  switch (role) {
    case Role::Up: return {0, 1};
    case Role::Down: return {0, -1};
    case Role::Left: return {-1, 0};
    case Role::Right: return {1, 0};
    default: return {};
  }
}

void RaiseSafely(const Event<>& event) {
  CallSafely([&] { event.Raise(); });
}

}  // namespace

InputBindings Bind(std::string path) { return {{Role::Plain, std::move(path)}}; }

InputBindings BindVector(std::string name, std::string up, std::string down, std::string left, std::string right) {
  InputBindings bindings{{Role::VectorComposite, std::move(name)},
                         {Role::Up, std::move(up)},
                         {Role::Down, std::move(down)},
                         {Role::Left, std::move(left)},
                         {Role::Right, std::move(right)}};
  // Parts without a key are dropped, which is why EvaluateAt goes by their roles and not by
  // position. The name must not be empty, or the composite would be dropped as well and its parts
  // would count for nothing.
  std::erase_if(bindings, [](const InputBinding& binding) { return binding.path.empty(); });
  return bindings;
}

InputBindings BindWithModifier(std::string modifier, std::string path) {
  // EvaluateAt and IsCombinationWith count on this order: composite, modifier, key.
  return {{Role::ModifierComposite, "One Modifier"},
          {Role::Modifier, std::move(modifier)},
          {Role::Modified, std::move(path)}};
}

InputAction::InputAction(std::string name, InputActionType type, std::initializer_list<InputBindings> bindings)
    : _name(std::move(name)), _type(type) {
  for (const auto& group : bindings) _bindings.insert(_bindings.end(), group.begin(), group.end());
  for (const auto& binding : _bindings) _controls.push_back(InputControl::Parse(binding.path));
}

void InputAction::Enable() {
  // Enabling an enabled action changes nothing, so it isn't asked for a first value twice.
  if (!std::exchange(_isEnabled, true)) _needsFirstValue = _type == InputActionType::Value;
}

void InputAction::Disable() {
  // Cleared before the value, so a handler of Canceled finds the action disabled.
  _isEnabled = _isBalanced = _needsFirstValue = false;
  SetValue({});
}

bool InputAction::WasPressedThisFrame() const { return _pressFrame == GameTime::FrameCount(); }
bool InputAction::WasReleasedThisFrame() const { return _releaseFrame == GameTime::FrameCount(); }

void InputAction::ApplyBindingOverride(std::size_t index, std::string path) {
  // at() throws for an index out of range before anything has changed. The path is parsed before
  // it is moved away.
  _controls.at(index) = InputControl::Parse(path);
  _bindings[index].overridePath = std::move(path);
  RaiseSafely(Rebound);
}

void InputAction::RemoveBindingOverrides() {
  bool hasChanged = false;
  for (std::size_t i = 0; i < _bindings.size(); ++i) {
    // An empty override path counts as an override too and is removed.
    if (!std::exchange(_bindings[i].overridePath, std::nullopt)) continue;
    _controls[i] = InputControl::Parse(_bindings[i].path);
    hasChanged = true;
  }
  if (hasChanged) RaiseSafely(Rebound);
}

// A modifier alone starts nothing: it has to be down before its key.
bool InputAction::IsBoundTo(const InputControl& control) const {
  for (std::size_t i = 0; i < _bindings.size(); ++i)
    if (_bindings[i].role != Role::Modifier && _controls[i].Covers(control)) return true;
  return false;
}

bool InputAction::IsCombinationWith(const InputControl& control) const {
  // The modifier is the entry right before its key.
  for (std::size_t i = 0; i < _bindings.size(); ++i)
    if (_bindings[i].role == Role::Modified && _controls[i].Covers(control) && _controls[i - 1].Value() != Vector2())
      return true;
  return false;
}

// The binding with the greatest value counts.
Vector2 InputAction::Evaluate() const {
  // Squared lengths are enough to compare; of equal values the earlier binding's stays.
  Vector2 greatest;
  for (std::size_t i = 0; i < _bindings.size(); ++i)
    if (const auto value = EvaluateAt(i); Dot(value, value) > Dot(greatest, greatest)) greatest = value;
  return greatest;
}

Vector2 InputAction::EvaluateAt(std::size_t index) const {
  switch (_bindings[index].role) {
    case Role::Plain: return _controls[index].Value();
    // With the modifier up the factor is 0, so the key alone gives nothing.
    case Role::ModifierComposite: return _controls[index + 2].Value() * _controls[index + 1].Value().x;
    case Role::VectorComposite: {
      Vector2 sum;
      // With 1 for a held key, up and right add up to (1, 1) and come back as about (0.71, 0.71);
      // up and down cancel to zero, which can't be scaled to length 1.
      for (auto part = index + 1; part < _bindings.size() && _bindings[part].IsPartOfComposite(); ++part)
        sum = sum + DirectionOf(_bindings[part].role) * _controls[part].Value().x;
      return sum == Vector2() ? sum : sum * (1 / Length(sum));
    }
    default: return {};
  }
}

void InputAction::SetValue(Vector2 value) {
  const bool wasPressed = IsPressed();
  // The new value is stored before any event, so handlers read it; an equal one raises nothing.
  if (std::exchange(_value, value) == value) return;
  if (!IsPressed()) {
    _releaseFrame = GameTime::FrameCount() + 1;
    RaiseSafely(Canceled);
    return;
  }
  if (!wasPressed) {
    // Counts for the next frame: a press after frame 41 has begun is seen in frame 42.
    _pressFrame = GameTime::FrameCount() + 1;
    RaiseSafely(Started);
  }
  // A handler of Started may have disabled the action.
  if (IsPressed() && (!wasPressed || _type == InputActionType::Value)) RaiseSafely(Performed);
}

}  // namespace game
