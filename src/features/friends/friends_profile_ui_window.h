// Another player's profile, with what the player can do about him.
#pragma once

#include "ui/routes/social.h"

namespace game {
class ContainerBuilder;
}

namespace game::friends {

void OpenFriendsProfile(ProfileWindowModel model);
void CloseFriendsProfile();

void RegisterFriendsProfile(ContainerBuilder& builder);

}  // namespace game::friends
