#pragma once

#include "platform/core/container.h"

namespace game {

// All popups of this folder, the critical ones and the loading screen too.
void RegisterPopups(ContainerBuilder& builder);

}  // namespace game
