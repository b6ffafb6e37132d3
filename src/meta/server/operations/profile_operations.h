// The player's name and look, social accounts, and what one does about other players.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "meta/server/operations/results.h"
#include "platform/tasks/task.h"

namespace game {

class ProfileOperations {
 public:
  static Task<Outcome<rpc::ChangeNicknameResponse::Result>> ChangeProfileName(std::string newValue);
  static Task<> ResetProfileName();
  static Task<std::vector<std::string>> GetBadWordsList();
  static Task<Outcome<rpc::ChangeCustomizationResult>> ChangeProfileAvatar(std::string avatarId);
  static Task<Outcome<rpc::ChangeCustomizationResult>> ChangeProfileFrame(std::string frameId);
  static Task<> MarkProfileAvatarsAsOld(std::vector<std::string> avatarIds);
  static Task<> MarkProfileFramesAsOld(std::vector<std::string> frameIds);

  // Null when there is no answer.
  static Task<std::shared_ptr<rpc::BindSocialNetworkResponse>> BindSocialNetwork(
      protomodel::social::SocialNetwork socialNetwork);
  static Task<Outcome<bool>> UnbindSocialNetwork(protomodel::social::SocialNetwork socialNetwork);
  static Task<std::optional<std::string>> CreateCodeLink();
  static Task<Answered<rpc::ActivateCodeLinkResponse>> ActivateCodeLink(std::string link);

  // Null when there is no such player, and without an answer.
  static Task<Outcome<std::shared_ptr<protomodel::player::Profile>>> FindPlayerProfileById(std::string playerId);
  static Task<Outcome<std::shared_ptr<protomodel::player::Profile>>> FindPlayerProfileByTag(std::string playerTag);
  // A comment of more than 256 characters fails. Of a shorter one letters, digits and white space are sent.
  static Task<Outcome<rpc::SendPlayerReportResponse::Result>> SendPlayerReport(
      std::string reportedPlayerId, std::vector<protomodel::common::PlayerReportType> reportTypes,
      std::string dirtyComment);
};

}  // namespace game
