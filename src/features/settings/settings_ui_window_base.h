#pragma once

#include "ui/windows/light_window.h"

namespace game::settings {

// What the settings windows of the desktop and of phones have in common.
class SettingsUIWindowBase : public RawLightWindow {
 public:
  // A window may answer with the event of one of its widgets.
  virtual Event<>& OnSocialLoginClicked() { return _onSocialLoginClicked; }

 private:
  Event<> _onSocialLoginClicked;
};

}  // namespace game::settings
