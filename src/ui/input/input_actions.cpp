#include "ui/input/input_actions.h"

#include "platform/core/text.h"
#include "platform/input/key_letters.h"
#include "platform/localisation/localisation.h"

namespace game {
namespace {

// WASD, or ZQSD on a French keyboard.
std::string NameKeys(const InputAction& cameraMove) {
  std::string names;
  for (const std::size_t index : {6, 8, 7, 9}) {  // up, left, down and right; the arrows come first
    const auto& path = cameraMove.Bindings()[index].EffectivePath();
    const auto letter = LetterOn(path);
    names += letter.empty() ? ToUpper(path.substr(path.rfind('/') + 1)) : letter;
  }
  return names;
}

}  // namespace

InputActions::InputActions() {
  AddMaps({&Gameplay, &UnitSelect, &GeneralSkillApply, &ExtendedShieldInfo, &TeamSignalization, &UI, &Cursor});
  _namesInTexts = Localisation::AddParameters([this](std::string_view name) {
    return name == "camera_keys" ? std::optional(NameKeys(Gameplay.CameraMove)) : std::nullopt;
  });
}

}  // namespace game
