#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::login {

// For runs without a player: skips the intro, accepts the terms and goes on as a new player, by pressing the buttons.
void RegisterFirstAnswers(ContainerBuilder& builder);

}  // namespace game::login
