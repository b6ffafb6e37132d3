#include "ui/input/input_actions.h"

namespace game {

InputActions::InputActions() {
  AddMaps({&Gameplay, &UnitSelect, &GeneralSkillApply, &ExtendedShieldInfo, &TeamSignalization, &UI, &Cursor});
}

}  // namespace game
