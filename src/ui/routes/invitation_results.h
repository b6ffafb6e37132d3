// Words for the backend's answers to invitations.
#pragma once

#include "meta/server/operations/results.h"
#include "ui/routes/social.h"

namespace game {

// The popup's type; None where there is nothing to tell. An unknown answer is an error.
WarningPopupType WarningFor(rpc::SendFriendInviteResponse::Result result);
WarningPopupType WarningFor(rpc::ApplyFriendInviteResponse::Result result);
WarningPopupType WarningFor(rpc::SendTeamInviteResponse::Result result);
WarningPopupType WarningFor(rpc::ApplyTeamInviteResponse::Result result);
WarningPopupType WarningFor(rpc::SendCustomMatchInviteResponse::Result result);

}  // namespace game
