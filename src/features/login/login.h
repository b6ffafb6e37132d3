#pragma once

#include "platform/tasks/task.h"

namespace game {
class ContainerBuilder;
}

namespace game::login {

void RegisterLogin(ContainerBuilder& builder);

// Whether an account can be taken to another device with a code.
bool IsCodeLinkActive();
// Above whatever screen is open.
void ShowCodeLink();
void EnterCodeLink();
Task<> OpenSocialLogin();  // ends when it is closed

}  // namespace game::login
