// The player's name and look, social accounts, and what one does about other players.
#pragma once

#include "net/calls/service_call.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::calls {

using namespace protomodel::rpc;  // NOLINT: rows name little else

// A refused nickname leaves the player's profile as it is, even when the refusal carries one.
// ResetNickname has no such rule and takes the profile from a refusal, too.
constexpr auto ChangeNickname =
    Call<ChangeNicknameResponse, &ChangeNicknameRequest::newNickname>(RpcMethod::ChangeNickname).WithProfileOfSuccess();
constexpr auto ResetNickname = Call<ResetNicknameResponse, ResetNicknameRequest>(RpcMethod::ResetNickname);
constexpr auto GetWordsBlacklist =
    Call<GetWordsBlacklistResponse, GetWordsBlacklistRequest>(RpcMethod::GetWordsBlacklist);
constexpr auto ChangeProfileAvatar =
    Call<ChangeProfileAvatarResponse, &ChangeProfileAvatarRequest::avatarId>(RpcMethod::ChangeProfileAvatar);
constexpr auto ChangeProfileFrame =
    Call<ChangeProfileFrameResponse, &ChangeProfileFrameRequest::frameId>(RpcMethod::ChangeProfileFrame);
// Takes a list of ids, so one call can mark several avatars; the row for frames works alike.
constexpr auto MarkProfileAvatarsAsOld =
    Call<MarkProfileAvatarsAsOldResponse, &MarkProfileAvatarsAsOldRequest::avatarIds>(
        RpcMethod::MarkProfileAvatarsAsOld);
constexpr auto MarkProfileFramesAsOld =
    Call<MarkProfileFramesAsOldResponse, &MarkProfileFramesAsOldRequest::frameIds>(RpcMethod::MarkProfileFramesAsOld);

// A profile in this response doesn't become the player's own, while UnbindSocialNetwork keeps the
// default and takes it.
constexpr auto BindSocialNetwork =
    Call<BindSocialNetworkResponse, &BindSocialNetworkRequest::network>(RpcMethod::BindSocialNetwork).WithoutProfile();
constexpr auto UnbindSocialNetwork =
    Call<UnbindSocialNetworkResponse, UnbindSocialNetworkRequest>(RpcMethod::UnbindSocialNetwork);
// Both rows of code links set retries to 5, one to make a link and one to use it.
constexpr auto CreateCodeLink = Call<CreateCodeLinkResponse, Empty>(RpcMethod::CreateCodeLink).Retried();
constexpr auto ActivateCodeLink =
    Call<ActivateCodeLinkResponse, &ActivateCodeLinkRequest::link>(RpcMethod::ActivateCodeLink).Retried();

// The profile found belongs to whoever was looked for; without this rule it would replace the
// player's own. Both searches share the message classes and put the tag or the id into the field
// id, so only the RpcMethod tells them apart.
constexpr auto FindPlayerProfileById =
    Call<FindPlayerResponse, &FindPlayerRequest::id>(RpcMethod::FindPlayerById).WithoutProfile();
constexpr auto FindPlayerProfileByTag =
    Call<FindPlayerResponse, &FindPlayerRequest::id>(RpcMethod::FindPlayerByTag).WithoutProfile();
constexpr auto SendPlayerReport =
    Call<SendPlayerReportResponse, &SendPlayerReportRequest::reportedPlayer, &SendPlayerReportRequest::reportTypes,
         &SendPlayerReportRequest::comment>(RpcMethod::SendPlayerReport);

}  // namespace game::calls
