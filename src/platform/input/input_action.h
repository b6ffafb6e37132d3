// Input actions, which the player does with keys and the mouse, apart from which key does it.
//
//   _onRetreat = actions.Gameplay.Retreat.Performed.Subscribe([this] { Retreat(); });
//   const auto pan = actions.Gameplay.CameraMove.ReadValue();
//
// No action uses a key up: every enabled action that is bound to it hears of it. The exception is a key that is pressed
// with a modifier: when that combination belongs to an action, the actions of the plain key stay quiet.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/core/event.h"
#include "platform/input/input_control.h"

namespace game {

enum class InputActionType : std::uint8_t {
  Button,  // started and performed on the press, cancelled on the release
  Value    // performed with every change, cancelled at zero; reports its first value in the frame after it is enabled
};

// One entry in an action's list of bindings. A composite is followed by its parts.
struct InputBinding {
  enum class Role : std::uint8_t {
    Plain,
    VectorComposite,
    ModifierComposite,
    Up,
    Down,
    Left,
    Right,
    Modifier,
    Modified
  };

  Role role = Role::Plain;
  std::string path;  // a composite has its name here
  std::optional<std::string> overridePath = {};

  const std::string& EffectivePath() const { return overridePath ? *overridePath : path; }
  bool IsComposite() const { return role == Role::VectorComposite || role == Role::ModifierComposite; }
  bool IsPartOfComposite() const { return role != Role::Plain && !IsComposite(); }
};

using InputBindings = std::vector<InputBinding>;
InputBindings Bind(std::string path);
// A vector of length 1 from up to four keys; an empty path leaves its direction out.
InputBindings BindVector(std::string name, std::string up, std::string down, std::string left = {},
                         std::string right = {});
InputBindings BindWithModifier(std::string modifier, std::string path);

class InputAction {
 public:
  InputAction(std::string name, InputActionType type, std::initializer_list<InputBindings> bindings);
  InputAction(const InputAction&) = delete;

  Event<> Started;
  Event<> Performed;
  Event<> Canceled;
  Event<> Rebound;  // an override was applied or removed

  const std::string& Name() const { return _name; }

  // A button that is enabled while its key is held waits for a new press. Disabling a held action cancels it.
  bool IsEnabled() const { return _isEnabled; }
  void Enable();
  void Disable();
  void SetEnabled(bool isEnabled) { isEnabled ? Enable() : Disable(); }

  Vector2 ReadValue() const { return _value; }
  bool IsPressed() const { return _value != Vector2(); }
  // What happens between two frames counts for the later one.
  bool WasPressedThisFrame() const;
  bool WasReleasedThisFrame() const;

  const InputBindings& Bindings() const { return _bindings; }
  // An empty path leaves the binding without a key.
  void ApplyBindingOverride(std::size_t index, std::string path);
  void RemoveBindingOverrides();

 private:
  friend class InputActionAsset;

  bool IsBoundTo(const InputControl& control) const;
  bool IsCombinationWith(const InputControl& control) const;
  Vector2 Evaluate() const;
  Vector2 EvaluateAt(std::size_t index) const;
  void SetValue(Vector2 value);

  const std::string _name;
  const InputActionType _type;
  InputBindings _bindings;
  std::vector<InputControl> _controls;  // one for each binding
  Vector2 _value;
  std::int64_t _pressFrame = -1;
  std::int64_t _releaseFrame = -1;
  bool _isEnabled = false;
  bool _isBalanced = false;  // opposite keys are held, and the one that stays counts
  bool _needsFirstValue = false;
};

}  // namespace game
