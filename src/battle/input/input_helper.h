#pragma once

#include <cstdint>
#include <span>

#include "battle/input/selector.h"
#include "services/settings/settings_controller.h"

namespace game {
enum class UIElementId : std::int32_t;
}

namespace game::input {

struct InputComponents;

struct InputHelper {
  // Whether the player has a mouse: its left button selects and attacks, and its right one gives any order, as double
  // taps.
  static bool IsMouseInput();
  // The modes are flags, so the original one is always there. A mouse has both others: only its double taps, the right
  // button, send squads away, and these fight on their way.
  static bool HasTapMode(TapModeType mode);

  // After a selection by the player: an additive one puts these squads into the selected group, if there is one, and is
  // then over, unless its key is held. Any other selection leaves no group selected.
  static void InvalidateGroupsSelection(InputComponents& input, std::span<const SquadRef> squads);

  // Whether all of the squads retreat, or pack up in order to.
  static bool IsRetreating(std::span<const SquadRef> squads);

  static void SendButtonClicked(UIElementId elementId);  // the need event
};

// For the HUD and the menus above a battle. Outside a battle these do nothing.
struct GameplayCommands {
  static void LookAtSquad(SquadRef squad);
  // The player has chosen this squad. If it has just been lost, nobody is selected: the order that follows was for it.
  static void SelectSquad(SquadRef squad, UIElementId elementId);
  static void SwitchAdditiveSelectionMode(bool active);
  static void Surrender();  // A battle that is held goes on with it.
};

}  // namespace game::input
