/*
 * Feeds keyboard and mouse events to the actions of the added maps, and saves and loads changed
 * bindings as JSON. A press goes through OnPress, which picks the actions that may react;
 * releases, moves and scrolls go through Refresh, which follows pressed actions and those that can
 * start without a press. Both evaluate an action and pass the result to SetValue. First values of
 * newly enabled actions follow in the Update phase. Loaded overrides whose ids match no binding
 * are kept aside and saved again.
 */
#include "platform/input/input_action_asset.h"

#include <algorithm>
#include <functional>

#include "platform/core/call_safely.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/input/key_capture.h"
#include "platform/input/key_letters.h"
#include "platform/input/mouse.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/input_field.h"

namespace game {
namespace {

// Saving leaves interactions and processors empty, and loading uses just id and path.
struct SavedOverride {
  std::string action;
  std::string id;
  std::string path;
  std::string interactions;
  std::string processors;

  void Visit(Fields& fields) {
    fields("action", action);
    fields("id", id);
    fields("path", path);
    fields("interactions", interactions);
    fields("processors", processors);
  }
};

struct SavedOverrides {
  std::vector<SavedOverride> bindings;
  void Visit(Fields& fields) { fields("bindings", bindings); }
};

std::string FullName(const InputActionMap& map, const InputAction& action) { return map.Name() + "/" + action.Name(); }

// Saved overrides refer to it, so new bindings of an action go behind its old ones.
std::string BindingId(const InputActionMap& map, const InputAction& action, std::size_t index) {
  // The first binding of an action Retreat in a map Gameplay gets "Gameplay/Retreat/0".
  return Format("{0}/{1}", FullName(map, action), index);
}

template <class Visitor>
void ForEachBinding(const std::vector<InputActionMap*>& maps, Visitor visit) {
  for (auto* const map : maps)
    for (auto& action : map->Actions())
      for (std::size_t index = 0; index < action.Bindings().size(); ++index) visit(*map, action, index);
}

}  // namespace

bool InputActionMap::IsEnabled() const { return std::ranges::any_of(_actions, &InputAction::IsEnabled); }

void InputActionMap::Enable() {
  for (auto& action : _actions) action.Enable();
}

void InputActionMap::Disable() {
  for (auto& action : _actions) action.Disable();
}

InputAction& InputActionMap::AddButton(std::string name, std::initializer_list<InputBindings> bindings) {
  return _actions.emplace_back(std::move(name), InputActionType::Button, bindings);
}

InputAction& InputActionMap::AddValue(std::string name, std::initializer_list<InputBindings> bindings) {
  return _actions.emplace_back(std::move(name), InputActionType::Value, bindings);
}

InputActionAsset::InputActionAsset() {
  const auto refresh = [this](auto...) { Refresh(); };
  // Key presses pass a filter for typing and key capture; mouse buttons go straight to OnPress.
  _subscriptions.push_back(Keyboard::Presses().Subscribe([this](Key key) { OnKeyPress(key); }));
  _subscriptions.push_back(Keyboard::Releases().Subscribe(refresh));
  _subscriptions.push_back(Mouse::Presses().Subscribe([this](PointerButton button) { OnPress(InputControl(button)); }));
  _subscriptions.push_back(Mouse::Releases().Subscribe(refresh));
  _subscriptions.push_back(Mouse::Moves().Subscribe(refresh));
  _subscriptions.push_back(Mouse::Scrolls().Subscribe(refresh));
  _subscriptions.push_back(FrameLoop::AddListener(FramePhase::Update, [this] { ReportFirstValues(); }));
  // Who shows a key writes it anew, as after a rebinding.
  _subscriptions.push_back(LetterChanges().Subscribe([this] {
    for (auto* const action : _actions) CallSafely([action] { action->Rebound.Raise(); });
  }));
}

void InputActionAsset::AddMaps(std::initializer_list<InputActionMap*> maps) {
  for (auto* const map : maps) {
    _maps.push_back(map);
    // Pointers are taken now: an action added to its map later hears nothing, and those taken must
    // keep their place in memory.
    for (auto& action : map->Actions()) _actions.push_back(&action);
  }
}

InputAction* InputActionAsset::FindAction(std::string_view name) const {
  // Names are compared without their map, so of two equal ones the map added first wins.
  const auto found = std::ranges::find(_actions, name, &InputAction::Name);
  return found == _actions.end() ? nullptr : *found;
}

std::string InputActionAsset::SaveBindingOverridesAsJson() const {
  SavedOverrides saved;
  ForEachBinding(_maps, [&](const InputActionMap& map, const InputAction& action, std::size_t index) {
    if (const auto& path = action.Bindings()[index].overridePath)
      saved.bindings.push_back({FullName(map, action), BindingId(map, action, index), *path, {}, {}});
  });
  // Cutting the id at its last slash gives the action: "Gameplay/Retreat/0" becomes
  // "Gameplay/Retreat".
  for (const auto& [id, path] : _otherPaths) saved.bindings.push_back({id.substr(0, id.rfind('/')), id, path, {}, {}});
  return ToJson(saved);
}

void InputActionAsset::LoadBindingOverridesFromJson(std::string_view json) {
  // Parsed before the old overrides go, so an exception from it leaves them in place.
  const auto saved = FromJson<SavedOverrides>(json).bindings;
  RemoveAllBindingOverrides();
  // Of several entries with one id the last counts.
  for (const auto& binding : saved) _otherPaths[binding.id] = binding.path;
  ForEachBinding(_maps, [&](const InputActionMap& map, InputAction& action, std::size_t index) {
    // Extracting leaves in _otherPaths the ids that no binding has. Maps have to be added before
    // loading, or their overrides stay there unapplied.
    if (const auto found = _otherPaths.extract(BindingId(map, action, index)))
      action.ApplyBindingOverride(index, found.mapped());
  });
}

void InputActionAsset::RemoveAllBindingOverrides() {
  _otherPaths.clear();
  for (auto* const action : _actions) action->RemoveBindingOverrides();
}

void InputActionAsset::OnKeyPress(Key key) {
  // Escape gets through while text is typed, but not while a key is captured.
  if (IsCapturingKey() || (TextInput::IsWanted() && key != Key::Escape)) return;
  OnPress(InputControl(key));
}

// The actions that react are chosen first: one that a handler enables must not take the same press for its own.
void InputActionAsset::OnPress(const InputControl& control) {
  std::vector<InputAction*> bound;
  for (auto* const action : _actions)
    if (action->IsEnabled() && action->IsBoundTo(control)) bound.push_back(action);
  const auto isCombination = [&](const InputAction* action) { return action->IsCombinationWith(control); };
  // With Ctrl held, a press of S leaves an action on that combination and drops the one on plain
  // S; without a combination all stay.
  if (std::ranges::any_of(bound, isCombination)) std::erase_if(bound, std::not_fn(isCombination));
  for (auto* const action : bound) {
    // A handler earlier in this loop may have disabled it.
    if (!action->IsEnabled()) continue;
    const auto value = action->Evaluate();
    // If left is held and right joins it, the sum is zero and the action is cancelled, but it is
    // remembered as balanced, so that letting go of one key can start it again. This is worked out
    // before SetValue, which changes IsPressed.
    action->_isBalanced = action->IsPressed() && value == Vector2();
    action->SetValue(value);
  }
}

// Only a press starts a button, and nothing starts while a key is being captured.
void InputActionAsset::Refresh() {
  const bool mayStart = !IsCapturingKey();
  for (auto* const action : _actions) {
    const bool startsByItself = action->_type == InputActionType::Value || action->_isBalanced;
    // A pressed action is followed even during a capture, so that a release still ends it.
    if (!action->IsEnabled() || !(action->IsPressed() || (mayStart && startsByItself))) continue;
    const auto value = action->Evaluate();
    // Stays set only while the value is zero; once one side wins, a button that is let go needs a
    // new press.
    action->_isBalanced &= value == Vector2();
    action->SetValue(value);
  }
}

void InputActionAsset::ReportFirstValues() {
  // The exchange clears the request before any handler runs, so it is met once; a value that is
  // still zero raises nothing.
  for (auto* const action : _actions)
    if (std::exchange(action->_needsFirstValue, false)) action->SetValue(action->Evaluate());
}

}  // namespace game
