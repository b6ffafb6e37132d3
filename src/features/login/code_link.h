// Link codes, which take an account to another device: one shows a code, the other asks for it.
#pragma once

#include <string>

#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace game {
class ContainerBuilder;
class Resolver;
}  // namespace game

namespace game::login {

void RegisterCodeLink(ContainerBuilder& builder);

// A step of start-up: on the desktop a new player is asked whether he has an account already.
Task<> AskForOldAccount(Resolver& services, CancellationToken token);

// Offers are chosen for the platform in the player's profile, and his account may come from another one.
void TellProfileOfPlatform(Resolver& services);

// Goes on as the other player. False when he can't be logged in: then the window for lost connections has the word.
Task<bool> SwitchAccount(std::string playerId, std::string secret);

}  // namespace game::login
