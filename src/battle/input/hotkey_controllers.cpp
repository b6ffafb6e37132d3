/*
 * Turns key presses and releases into squad selection and into calls to the HUD's elements. The
 * constructors register lambdas that hold this or a member's address, so a controller must stay
 * where it was built. Squad selection runs commands itself, and its slot keys do nothing until
 * RecalculateHotkeys has filled the map from slots to items. The other controllers only pass the
 * key on to whoever has subscribed or set a handler.
 */
#include "battle/input/hotkey_controllers.h"

#include <utility>

#include "battle/input/input_commands.h"
#include "battle/input/input_components.h"
#include "battle/input/input_helper.h"
#include "ui/input/input_actions.h"

namespace game::input {
namespace {

// Returns null past the last slot, which ends the constructor's loop and leaves an item without a
// key. A negative slot becomes a huge index in the cast, so it gives null too.
InputAction* SlotAction(InputActions& actions, int slot) {
  const auto index = static_cast<std::size_t>(slot);
  return index < UnitSelectActions::kSlots ? &actions.UnitSelect.Actions()[index] : nullptr;
}

}  // namespace

SquadSelectionInputController::SquadSelectionInputController(InputComponents& input, InputActions& actions,
                                                             const StandaloneInputBlocker& blocker)
    : _input(input), _actions(actions), _handlers(blocker) {
  for (int slot = 0; auto* const action = SlotAction(actions, slot); ++slot) {
    _handlers.OnPerformed(*action, [this, slot] { OnSlotKey(slot); });
  }
  auto& keys = actions.Gameplay;
  // An order or a click breaks the row of presses: slot key, order, the same slot key selects the
  // squad again and doesn't call OnDoubleTap.
  const auto forget = [this] { _lastChosen = nullptr; };
  for (auto* const order : keys.Orders()) _handlers.OnPerformed(*order, forget);
  for (auto* const click : {&keys.MouseLeftClick, &keys.ConfirmCurrentAction, &keys.MouseRightClick})
    _handlers.OnPerformed(*click, forget);
  _handlers.OnPerformed(actions.UnitSelect.MultiSelectionModifier, [this] { SetMultiSelection(true); });
  _handlers.OnCanceled(actions.UnitSelect.MultiSelectionModifier, [this] { SetMultiSelection(false); });
  _handlers.OnPerformed(actions.UnitSelect.DeselectAll, [this] { OnDeselectKey(); });
}

void SquadSelectionInputController::RecalculateHotkeys(std::span<const Ref<battle::ISquadItem>> squadItems) {
  _squadItems.clear();
  for (const auto item : squadItems) {
    // Keyed by the item's place among its siblings, not by its position in the span, so the order
    // of the span doesn't matter. The map was cleared first, so a slot that has lost its item
    // stops answering.
    _squadItems[item->SiblingIndex()] = item;
    item->SetHint(SlotAction(_actions, item->SiblingIndex()));
  }
}

// The key counts when it goes down: fast fingers give their order, by another key or the mouse, before they let go.
void SquadSelectionInputController::OnSlotKey(int slot) {
  // For a slot without an item, operator[] stores a null entry, and the press ends on the next
  // line with _lastChosen untouched.
  const auto item = _squadItems[slot];
  if (!item) return;
  // Only the second press in a row looks at the squad. Who presses the key before each order wants to be sure of his
  // selection, and points at a place that must not move away. One of several selected squads is selected alone first.
  const bool isAgain = std::exchange(_lastChosen, item->Squad()) == item->Squad();
  const bool isAlone = _input.selector.SelectedSquads().size() == 1;
  // The exchange above has to run on every press, so it can't move into this condition, where a
  // false operand before it would skip it. With squad A alone selected, the first press of its key
  // records A and selects it, and the second calls OnDoubleTap. While the modifier is held, both
  // presses go to SelectSquad.
  if (!_multiSelectionActive && isAlone && isAgain) return item->OnDoubleTap();
  GameplayCommands::SelectSquad(item->Squad(), item->ElementId());
}

void SquadSelectionInputController::SetMultiSelection(bool isActive) {
  // OnSlotKey reads this copy, while the command tells the rest of the input; the two must change
  // together.
  _multiSelectionActive = isActive;
  AdditiveSelectionModeChangeInputCommand{isActive}.Execute(_input);
}

void SquadSelectionInputController::OnDeselectKey() {
  // A selected building counts as well, so the key clears it even when no squad is selected.
  const bool hasSelection = !_input.selector.SelectedSquads().empty() || _input.selector.SelectedBuilding();
  if (hasSelection) DeselectAllInputCommand().Execute(_input);
}

SquadSkillInputController::SquadSkillInputController(InputActions& actions) : _actions(actions) {
  // The main key raises an event, to which AddAction subscribes; the alternative key calls the one
  // handler that SetAlternativeAction has set.
  _handlers.OnPerformed(GetInputAction(), [this] { _action.Raise(); });
  _handlers.OnPerformed(GetAlternativeInputAction(), [this] { _alternative.Call(); });
}

InputAction& SquadSkillInputController::GetInputAction() const { return _actions.Gameplay.UnitSkill; }
InputAction& SquadSkillInputController::GetAlternativeInputAction() const { return _actions.Gameplay.UnitSkillAlt; }

GeneralSkillsInputController::GeneralSkillsInputController(InputActions& actions, const StandaloneInputBlocker& blocker)
    : _skills{{{&actions.GeneralSkillApply.Skill1},
               {&actions.GeneralSkillApply.Skill2},
               {&actions.GeneralSkillApply.Skill3}}},
      _handlers(blocker) {
  for (auto& skill : _skills) {
    // The lambdas refer to the element inside _skills, so a handler registered later is found at
    // the time of the press.
    _handlers.OnPerformed(*skill.action, [&skill] { skill.onStart.Call(); });
    _handlers.OnCanceled(*skill.action, [&skill] { skill.onCancel.Call(); });
  }
}

GeneralSkillsInputController::Registration GeneralSkillsInputController::RegisterAction(
    int idx, std::function<void()> actionOnCancel, std::function<void()> actionOnStart) {
  // Valid indices are 0 to 2. Any other gives a Registration with a null action, and neither
  // handler is stored.
  if (idx < 0 || idx >= std::ssize(_skills)) return {};
  auto& skill = _skills[static_cast<std::size_t>(idx)];
  return {skill.action, skill.onCancel.Set(std::move(actionOnCancel)), skill.onStart.Set(std::move(actionOnStart))};
}

ShieldInfoInputController::ShieldInfoInputController(InputActions& actions, const StandaloneInputBlocker& blocker)
    : _handlers(blocker) {
  _handlers.OnPerformed(actions.ExtendedShieldInfo.Press, [this] { OnExtendShieldInfoStarted.Raise(); });
  _handlers.OnCanceled(actions.ExtendedShieldInfo.Press, [this] { OnExtendShieldInfoCanceled.Raise(); });
  _handlers.OnReleased(actions.ExtendedShieldInfo.Switch, [this] {
    // The flag flips before the event, so a listener that asks for it sees the new state. It
    // starts as true, so the first release of this key raises OnExtendShieldInfoCanceled.
    _extendShieldInfoSwitchEnabled = !_extendShieldInfoSwitchEnabled;
    (_extendShieldInfoSwitchEnabled ? OnExtendShieldInfoStarted : OnExtendShieldInfoCanceled).Raise();
  });
}

HideBattleHudInputController::HideBattleHudInputController(InputActions& actions, const StandaloneInputBlocker& blocker)
    : _handlers(blocker) {
  _handlers.OnPerformed(actions.Gameplay.HideBattleHud, [this] { OnHideBattleHudStarted.Raise(); });
  _handlers.OnCanceled(actions.Gameplay.HideBattleHud, [this] { OnHideBattleHudCanceled.Raise(); });
}

CallExitMenuInputController::CallExitMenuInputController(InputActions& actions)
    : _callExitMenuAction(actions.Gameplay.CallExitMenu) {
  // Acts when the key is let go, not when it goes down.
  _handlers.OnReleased(_callExitMenuAction, [this] { _onCancelled.Call(); });
}

}  // namespace game::input
