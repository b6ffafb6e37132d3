// The state of the settings, as other screens know it.
#pragma once

#include <cstdint>

#include "framework/state_machine/state_machine.h"

namespace game {

// Where the settings are opened. Bits: a row is shown when it shares one with the window.
enum class SettingsMode : std::uint8_t { None = 0, Meta = 1, Game = 2, Any = 3 };

struct SettingsStatePayload {
  SettingsMode Mode = SettingsMode::None;
};

class ISettingsState : public Implements<IStateController<SettingsStatePayload>> {};

}  // namespace game
