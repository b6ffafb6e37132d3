// The keys of a battle that belong to the HUD's elements. StandaloneInputController owns these controllers and switches
// their actions; the elements say what a key does, and show it with a UIHotkeyHint.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <span>

#include "battle/contracts/squad_item.h"
#include "battle/input/standalone_input_blocker.h"
#include "platform/core/event.h"

namespace game {
class InputActions;
}

namespace game::input {

struct InputComponents;

// The slot keys of the troops list, the key that adds to the selection, and the key that deselects.
class SquadSelectionInputController {
 public:
  SquadSelectionInputController(InputComponents& input, InputActions& actions, const StandaloneInputBlocker& blocker);

  // The troops list calls this when its items have new places. The n-th one answers to the n-th key.
  void RecalculateHotkeys(std::span<const Ref<battle::ISquadItem>> squadItems);

 private:
  void OnSlotKey(int slot);
  void SetMultiSelection(bool isActive);
  void OnDeselectKey();

  InputComponents& _input;
  InputActions& _actions;
  std::map<int, Ref<battle::ISquadItem>> _squadItems;
  Ref<views::SquadView> _lastChosen;  // by its key, unless an order or a click has followed
  bool _multiSelectionActive = false;
  ActionHandlers _handlers;
};

// The two keys of the selected squad's skill. They can't be blocked.
class SquadSkillInputController {
 public:
  explicit SquadSkillInputController(InputActions& actions);

  Subscription AddAction(std::function<void()> handler) { return _action.Subscribe(std::move(handler)); }
  Subscription SetAlternativeAction(std::function<void()> handler) { return _alternative.Set(std::move(handler)); }
  InputAction& GetInputAction() const;
  InputAction& GetAlternativeInputAction() const;

 private:
  InputActions& _actions;
  Event<> _action;
  SingleHandler _alternative;
  ActionHandlers _handlers;
};

class GeneralSkillsInputController {
 public:
  struct Registration {
    InputAction* action = nullptr;  // null when no key has that index
    Subscription onCancel;
    Subscription onStart;
  };

  GeneralSkillsInputController(InputActions& actions, const StandaloneInputBlocker& blocker);

  // What the release and the press of a skill's key do, in place of what they did, while the registration lives.
  Registration RegisterAction(int idx, std::function<void()> actionOnCancel, std::function<void()> actionOnStart);

 private:
  struct Skill {
    InputAction* action;
    SingleHandler onCancel;
    SingleHandler onStart;
  };

  std::array<Skill, 3> _skills;
  ActionHandlers _handlers;
};

// The details on plates: one key shows them while it is held, another switches them on for good.
class ShieldInfoInputController {
 public:
  ShieldInfoInputController(InputActions& actions, const StandaloneInputBlocker& blocker);

  Event<> OnExtendShieldInfoStarted;
  Event<> OnExtendShieldInfoCanceled;  // listeners keep the details while the switch is on
  bool ExtendShieldInfoSwitchEnabled() const { return _extendShieldInfoSwitchEnabled; }

 private:
  bool _extendShieldInfoSwitchEnabled = true;
  ActionHandlers _handlers;
};

class HideBattleHudInputController {
 public:
  HideBattleHudInputController(InputActions& actions, const StandaloneInputBlocker& blocker);

  Event<> OnHideBattleHudStarted;
  Event<> OnHideBattleHudCanceled;

 private:
  ActionHandlers _handlers;
};

// The key that opens and closes the exit menu. It can't be blocked.
class CallExitMenuInputController {
 public:
  explicit CallExitMenuInputController(InputActions& actions);

  Subscription SetOnCancelled(std::function<void()> handler) { return _onCancelled.Set(std::move(handler)); }
  InputAction& GetInputAction() const { return _callExitMenuAction; }

 private:
  InputAction& _callExitMenuAction;
  SingleHandler _onCancelled;
  ActionHandlers _handlers;
};

}  // namespace game::input
