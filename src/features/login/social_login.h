#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::login {

// Binding the account to another company's service, and the choice when that has another account already.
void RegisterSocialLogin(ContainerBuilder& builder);

}  // namespace game::login
