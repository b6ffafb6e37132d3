#pragma once

namespace game::settings {

void RegisterSettingsViews();  // makes them known to templates

}  // namespace game::settings
