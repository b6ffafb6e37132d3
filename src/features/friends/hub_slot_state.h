// The state of another player's row, by how the two stand to each other.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "platform/tasks/task.h"
#include "ui/routes/social.h"

namespace protomodel::player {
struct IProfile;
}

namespace game {
struct SocialVisualConfig;
}

namespace game::friends {

using ProfilePtr = std::shared_ptr<const protomodel::player::IProfile>;

enum class FriendsHubSlotState : std::uint8_t {
  FriendInvitationReceivedState,
  RecentlyPlayed,
  Friend,
  TeamInvitationReceivedState,
  TeamInvitationSentState,
  CustomMatchReceivedState,
};

struct HubPlayer {
  ProfilePtr profile;
  FriendsHubSlotState state{};
  protomodel::player::PlayerStatus status{};
  std::string teamId;          // of a team's invitation
  bool isDataUpdated = false;  // the status has just come from the backend
};

struct HubSlotState {
  using Action = Task<> (*)(HubPlayer player);

  std::string_view name;  // for logs
  Action apply = nullptr;
  Action deny = nullptr;
  bool showApplyButton = true;
  bool showDenyButton = false;
  bool isApplyButtonActive = true;
  std::string SocialVisualConfig::* applyButtonText = nullptr;
  bool isApplyButtonGreen = false;
  float applyButtonAlpha = 1;
  std::string SocialVisualConfig::* status = nullptr;  // null: what the player is doing
  FriendsPopupState profileState{};
  bool opensProfileAboveToasts = false;

  static const HubSlotState& Of(const HubPlayer& player);
  static const HubSlotState& OfStranger();  // for rows outside the friends' lists
  std::string ApplyButtonText() const;
};

// Opens the player's window, or says that he can't be found. Does nothing when another window has come meanwhile.
Task<> OpenProfileOf(HubPlayer player);

// Invites to a battle of two against two. The severity names the place, should the player lack the mode.
enum class TeamUpPlace : std::uint8_t { FriendsList, Profile };
Task<> SendTeamInvite(ProfilePtr profile, TeamUpPlace place);

}  // namespace game::friends
