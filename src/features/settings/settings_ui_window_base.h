#pragma once

#include "ui/routes/settings_state.h"
#include "ui/windows/light_window.h"

namespace game::settings {

class ISettingsWindow : public Implements<IUISystem> {
 public:
  virtual void Init(SettingsMode mode) = 0;
};

// The desktop and phones have windows of their own.
class SettingsUIWindowBase : public RawLightWindow, public Implements<ISettingsWindow> {};

}  // namespace game::settings
