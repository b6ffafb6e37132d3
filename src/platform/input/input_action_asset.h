// A game's whole set of actions, in maps that are switched on and off together:
//
//   struct MenuActions : InputActionMap {
//     MenuActions() : InputActionMap("Menu") {}
//     InputAction& Close = AddButton("Close", {Bind("<Keyboard>/escape")});
//   };
#pragma once

#include <deque>
#include <initializer_list>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/core/subscription.h"
#include "platform/input/input_action.h"

namespace game {

class InputActionMap {
 public:
  explicit InputActionMap(std::string name) : _name(std::move(name)) {}
  InputActionMap(const InputActionMap&) = delete;

  const std::string& Name() const { return _name; }
  std::deque<InputAction>& Actions() { return _actions; }

  bool IsEnabled() const;  // while any of its actions is
  void Enable();
  void Disable();

 protected:
  InputAction& AddButton(std::string name, std::initializer_list<InputBindings> bindings);
  InputAction& AddValue(std::string name, std::initializer_list<InputBindings> bindings);

 private:
  const std::string _name;
  std::deque<InputAction> _actions;
};

// Feeds its maps from the keyboard and the mouse. All actions begin disabled. No key starts an action while a text is
// being typed (but for Escape) or a key is being captured for a binding.
class InputActionAsset : public virtual Object {
 public:
  const std::vector<InputAction*>& Actions() const { return _actions; }  // map by map
  InputAction* FindAction(std::string_view name) const;                  // null when there is none

  std::string SaveBindingOverridesAsJson() const;
  // Replaces all overrides; those of bindings that only another version has are kept for the next save. Raises a
  // FormatException and changes nothing when the text is damaged.
  void LoadBindingOverridesFromJson(std::string_view json);
  void RemoveAllBindingOverrides();

 protected:
  InputActionAsset();
  void AddMaps(std::initializer_list<InputActionMap*> maps);

 private:
  void OnKeyPress(Key key);
  void OnPress(const InputControl& control);
  void Refresh();
  void ReportFirstValues();

  std::vector<InputActionMap*> _maps;
  std::vector<InputAction*> _actions;
  std::map<std::string, std::string> _otherPaths;  // by the ids of bindings that aren't here
  std::vector<Subscription> _subscriptions;
};

}  // namespace game
