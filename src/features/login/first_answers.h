#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::login {

// Where nobody sits before the screen: accepts the terms and goes on as a new player, by pressing the buttons.
void RegisterFirstAnswers(ContainerBuilder& builder);

}  // namespace game::login
