#include "ui/input/input_actions.h"

#include <algorithm>

#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "ui/input/key_names.h"

namespace game {
namespace {

// Up, left, down and right, as people say them. The player may have given some of these keys to other actions.
std::vector<std::string> NamesOfKeys(const InputAction& cameraMove, std::size_t first) {
  std::vector<std::string> names;
  for (const std::size_t place : {0, 2, 1, 3})
    if (const auto& path = cameraMove.Bindings()[first + place].EffectivePath(); !path.empty())
      names.push_back(NameOfKey(path));
  return names;
}

// WASD, or ZQSD on a French keyboard.
std::string NameKeys(const InputAction& cameraMove) {
  constexpr std::size_t kArrows = 1, kLetters = 6;
  auto names = NamesOfKeys(cameraMove, kLetters);
  if (names.empty()) names = NamesOfKeys(cameraMove, kArrows);
  const auto isWord = [](const std::string& name) {
    return std::ranges::count_if(name, [](char byte) { return (byte & 0xC0) != 0x80; }) > 1;  // in whole characters
  };
  return Join(names, std::ranges::any_of(names, isWord) ? ", " : "");
}

}  // namespace

InputActions::InputActions() {
  AddMaps({&Gameplay, &UnitSelect, &GeneralSkillApply, &ExtendedShieldInfo, &TeamSignalization, &UI, &Cursor});
  _namesInTexts = Localisation::AddParameters([this](std::string_view name) {
    return name == "camera_keys" ? std::optional(NameKeys(Gameplay.CameraMove)) : std::nullopt;
  });
  _rebinding = Gameplay.CameraMove.Rebound.Subscribe([] { Localisation::ParameterChanges().Raise(); });
}

}  // namespace game
