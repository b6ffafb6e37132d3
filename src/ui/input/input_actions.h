// The game's keys and mouse buttons, with their default bindings. There is one set for the whole application; code that
// uses a map enables it for as long as it is needed.
#pragma once

#include <array>

#include "platform/input/input_action_asset.h"

namespace game {

// Camera, mouse and orders in a battle.
struct GameplayActions : InputActionMap {
  // The base is built before the members, so the initialisers below can already add their actions
  // to the map. They run in the order of declaration, which is therefore the order of the actions
  // too.
  GameplayActions() : InputActionMap("Gameplay") {}

  // The bindings are counted through both vectors: 0 is Arrows itself, 1 to 4 its up, down, left
  // and right, 5 is WASD itself, and 6 to 9 are W, S, A and D. NameKeys starts reading at 1 and 6,
  // and overrides go by the same numbers, so a binding put in between would shift them all.
  InputAction& CameraMove =
      AddValue("CameraMove", {BindVector("Arrows", "<Keyboard>/upArrow", "<Keyboard>/downArrow", "<Keyboard>/leftArrow",
                                         "<Keyboard>/rightArrow"),
                              BindVector("WASD", "<Keyboard>/w", "<Keyboard>/s", "<Keyboard>/a", "<Keyboard>/d")});
  InputAction& CameraZoom = AddValue("CameraZoom", {Bind("<Mouse>/scroll")});
  // A vector with two of its four directions: plus takes the place of up, minus that of down.
  InputAction& CameraKeyboardZoom =
      AddButton("CameraKeyboardZoom", {BindVector("Keyboard", "<Keyboard>/numpadPlus", "<Keyboard>/numpadMinus")});
  InputAction& MouseLeftClick = AddButton("MouseLeftClick", {Bind("<Mouse>/leftButton")});
  InputAction& MouseRightClick = AddButton("MouseRightClick", {Bind("<Mouse>/rightButton")});
  InputAction& MouseMiddleClick = AddButton("MouseMiddleClick", {Bind("<Mouse>/middleButton")});
  InputAction& MouseMove = AddValue("MouseMove", {Bind("<Mouse>/position")});
  InputAction& Retreat = AddButton("Retreat", {Bind("<Keyboard>/r")});
  InputAction& SwitchDeployment = AddButton("SwitchDeployment", {Bind("<Keyboard>/m")});
  // Either binding is enough. The right button is also MouseRightClick, and the left one below is
  // also MouseLeftClick, so code that listens to both kinds has to decide which of them counts.
  InputAction& CancelCurrentAction =
      AddButton("CancelCurrentAction", {Bind("<Mouse>/rightButton"), Bind("<Keyboard>/escape")});
  InputAction& ConfirmCurrentAction = AddButton("ConfirmCurrentAction", {Bind("<Mouse>/leftButton")});
  InputAction& CallExitMenu = AddButton("CallExitMenu", {Bind("<Keyboard>/f10")});
  InputAction& DisbandUnit = AddButton("DisbandUnit", {Bind("<Keyboard>/delete")});
  InputAction& UnitSkill = AddButton("UnitSkill", {Bind("<Keyboard>/t")});
  // Shares T with UnitSkill, but needs ctrl to be held as well.
  InputAction& UnitSkillAlt = AddButton("UnitSkillAlt", {BindWithModifier("<Keyboard>/ctrl", "<Keyboard>/t")});
  InputAction& HideBattleHud = AddButton("HideBattleHud", {Bind("<Keyboard>/leftShift")});

  // The keys that act on the selected squads.
  std::array<InputAction*, 5> Orders() {
    // The pointers lead into this map and last no longer than it does. The array's size has to
    // grow with the list: a size larger than the list would leave null pointers at the end.
    return {&Retreat, &SwitchDeployment, &UnitSkill, &UnitSkillAlt, &DisbandUnit};
  }
};

// Its first twelve actions are the slots of the troops list.
struct UnitSelectActions : InputActionMap {
  // Has to match the number of slot actions below. These stay first and in order, because an
  // action's index is its slot: index 0 is Slot1 and index 11 is Slot12. New actions belong after
  // them.
  static constexpr std::size_t kSlots = 12;
  UnitSelectActions() : InputActionMap("UnitSelect") {}

  InputAction& Slot1 = AddButton("Slot1", {Bind("<Keyboard>/1")});
  InputAction& Slot2 = AddButton("Slot2", {Bind("<Keyboard>/2")});
  InputAction& Slot3 = AddButton("Slot3", {Bind("<Keyboard>/3")});
  InputAction& Slot4 = AddButton("Slot4", {Bind("<Keyboard>/4")});
  InputAction& Slot5 = AddButton("Slot5", {Bind("<Keyboard>/5")});
  InputAction& Slot6 = AddButton("Slot6", {Bind("<Keyboard>/6")});
  InputAction& Slot7 = AddButton("Slot7", {Bind("<Keyboard>/7")});
  InputAction& Slot8 = AddButton("Slot8", {Bind("<Keyboard>/8")});
  InputAction& Slot9 = AddButton("Slot9", {Bind("<Keyboard>/9")});
  // The slots follow the row of digits from left to right, so after 9 come 0, minus and equals.
  InputAction& Slot10 = AddButton("Slot10", {Bind("<Keyboard>/0")});
  InputAction& Slot11 = AddButton("Slot11", {Bind("<Keyboard>/minus")});
  InputAction& Slot12 = AddButton("Slot12", {Bind("<Keyboard>/equals")});
  // Ctrl by itself. It is also the modifier of UnitSkillAlt in the Gameplay map.
  InputAction& MultiSelectionModifier = AddButton("MultiSelectionModifier", {Bind("<Keyboard>/ctrl")});
  InputAction& DeselectAll = AddButton("DeselectAll", {Bind("<Keyboard>/escape")});
};

// By default Q, E and F are free in the Gameplay map, so both maps can be enabled together without
// sharing a key.
struct GeneralSkillApplyActions : InputActionMap {
  GeneralSkillApplyActions() : InputActionMap("GeneralSkillApply") {}

  InputAction& Skill1 = AddButton("Skill1", {Bind("<Keyboard>/q")});
  InputAction& Skill2 = AddButton("Skill2", {Bind("<Keyboard>/e")});
  InputAction& Skill3 = AddButton("Skill3", {Bind("<Keyboard>/f")});
};

// The details on the plates of squads and buildings.
struct ExtendedShieldInfoActions : InputActionMap {
  ExtendedShieldInfoActions() : InputActionMap("ExtendedShieldInfo") {}

  InputAction& Press = AddButton("Press", {Bind("<Keyboard>/tab")});
  InputAction& Switch = AddButton("Switch", {Bind("<Keyboard>/backquote")});
};

struct TeamSignalizationActions : InputActionMap {
  TeamSignalizationActions() : InputActionMap("TeamSignalization") {}

  InputAction& Attack = AddButton("Attack", {Bind("<Keyboard>/z")});
  InputAction& NeedHelp = AddButton("NeedHelp", {Bind("<Keyboard>/x")});
  InputAction& Attention = AddButton("Attention", {Bind("<Keyboard>/c")});
  // The pointer, its left button and the keys to cancel are bound in the Gameplay map as well.
  // With their own actions here, a signal can be placed whether or not that map is enabled.
  InputAction& MousePosition = AddValue("MousePosition", {Bind("<Mouse>/position")});
  InputAction& Confirm = AddButton("Confirm", {Bind("<Mouse>/leftButton")});
  InputAction& Cancel = AddButton("Cancel", {Bind("<Mouse>/rightButton"), Bind("<Keyboard>/escape")});
};

// Menus and windows.
struct UIActions : InputActionMap {
  UIActions() : InputActionMap("UI") {}

  // The left and right arrows also belong to Scroll, so with the whole map enabled one press turns
  // the content and moves the axis.
  InputAction& PrevContent = AddButton("PrevContent", {Bind("<Keyboard>/leftArrow")});
  InputAction& NextContent = AddButton("NextContent", {Bind("<Keyboard>/rightArrow")});
  InputAction& SwitchTab = AddButton("SwitchTab", {Bind("<Keyboard>/tab")});
  InputAction& CloseWindow = AddButton("CloseWindow", {Bind("<Keyboard>/escape")});
  // The order is up, down, left, right, as in CameraMove. UIInputActions reads the value as its
  // axis.
  InputAction& Scroll = AddValue("Scroll", {BindVector("2D Vector", "<Keyboard>/upArrow", "<Keyboard>/downArrow",
                                                       "<Keyboard>/leftArrow", "<Keyboard>/rightArrow")});
  InputAction& HideTooltip = AddButton("HideTooltip", {Bind("<Keyboard>/anyKey")});
  // Escape is bound to CloseWindow, ExitGame and CloseExitMenu alike. Which of them answers
  // depends on what UIInputActions has enabled.
  InputAction& ExitGame = AddButton("ExitGame", {Bind("<Keyboard>/escape")});
  InputAction& CloseExitMenu = AddButton("CloseExitMenu", {Bind("<Keyboard>/escape"), Bind("<Keyboard>/f10")});
};

struct CursorActions : InputActionMap {
  CursorActions() : InputActionMap("Cursor") {}

  InputAction& Click = AddButton("Click", {Bind("<Mouse>/leftButton")});
};

// The maps are members, so they exist by the time the constructor's body adds them to the asset.
// The subscriptions are declared after the maps and so are destroyed before them, which matters
// because the handler in _namesInTexts reads Gameplay.
class InputActions final : public InputActionAsset {
 public:
  InputActions();

  GameplayActions Gameplay;
  UnitSelectActions UnitSelect;
  GeneralSkillApplyActions GeneralSkillApply;
  ExtendedShieldInfoActions ExtendedShieldInfo;
  TeamSignalizationActions TeamSignalization;
  UIActions UI;
  CursorActions Cursor;

 private:
  // Answers texts that ask for "camera_keys" and leaves other names to whoever knows them.
  Subscription _namesInTexts;
  // Announces a parameter change when CameraMove is rebound, so that texts already on the screen
  // name the new keys.
  Subscription _rebinding;
};

}  // namespace game
