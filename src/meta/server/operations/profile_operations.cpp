/*
 * Sends changes of the player's name, look and social accounts, and questions and reports about
 * other players, to the backend, and turns each answer into what the caller gets. A method awaits
 * at most one call and keeps no state. Those that change the name, avatar or frame, or mark looks
 * as old, raise the profile change after the await whatever the answer was; the others raise
 * nothing. The comment of a report is the one argument filtered before it is sent.
 */
#include "meta/server/operations/profile_operations.h"

#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include "meta/server/operations/operation.h"
#include "net/calls/profile_calls.h"
#include "protomodel/player/profile.h"
#include "protomodel/social/social.proto.h"

namespace game {
namespace {

using protomodel::player::Profile;

const LoggerOf<RemoteServer> s_log;

// Without what is neither a letter, a digit nor white space. Nullopt when there are more than 256 characters, as the
// backend counts them.
std::optional<std::string> CleanComment(const std::string& dirty) {
  // Bytes that aren't valid UTF-8 become replacement characters here, which the filter below then
  // drops.
  const auto comment = icu::UnicodeString::fromUTF8(dirty);
  // Length is in UTF-16 units and is taken before the cleaning: 256 pass, 257 don't. So 200
  // letters with 57 commas are refused, though only 200 units would remain, and 129 emoji of two
  // units each make 258.
  if (comment.length() > 256) return std::nullopt;
  icu::UnicodeString clean;
  for (std::int32_t i = 0; i < comment.length(); ++i) {
    const auto character = comment[i];
    // "Hi, 2 you!" becomes "Hi 2 you". Line breaks and tabs count as white space and stay. The
    // loop sees single UTF-16 units, so a character made of two, such as an emoji, drops out as
    // two halves.
    if (u_isalpha(character) || u_isdigit(character) || u_isUWhiteSpace(character)) clean.append(character);
  }
  std::string text;
  // A comment of punctuation alone gives an empty string, which is a valid result and not nullopt.
  return clean.toUTF8String(text);
}

}  // namespace

Task<Outcome<rpc::ChangeNicknameResponse::Result>> ProfileOperations::ChangeProfileName(std::string newValue) {
  const auto answer = co_await Ask(calls::ChangeNickname, newValue);
  RaiseProfileChanged();
  co_return answer.Result();
}

Task<> ProfileOperations::ResetProfileName() {
  co_await Ask(calls::ResetNickname);
  RaiseProfileChanged();
}

Task<std::vector<std::string>> ProfileOperations::GetBadWordsList() {
  // The words are copied out, since the awaited answer is a temporary that ends with this
  // statement. The return type has no verdict, so a caller can't tell an empty list from a missing
  // answer.
  const auto words = (co_await Ask(calls::GetWordsBlacklist)).ResponseOr().words;
  co_return std::vector<std::string>(words.begin(), words.end());
}

Task<Outcome<rpc::ChangeCustomizationResult>> ProfileOperations::ChangeProfileAvatar(std::string avatarId) {
  const auto answer = co_await Ask(calls::ChangeProfileAvatar, avatarId);
  RaiseProfileChanged();
  co_return answer.Result();
}

Task<Outcome<rpc::ChangeCustomizationResult>> ProfileOperations::ChangeProfileFrame(std::string frameId) {
  const auto answer = co_await Ask(calls::ChangeProfileFrame, frameId);
  RaiseProfileChanged();
  co_return answer.Result();
}

Task<> ProfileOperations::MarkProfileAvatarsAsOld(std::vector<std::string> avatarIds) {
  co_await Ask(calls::MarkProfileAvatarsAsOld, {avatarIds.begin(), avatarIds.end()});
  RaiseProfileChanged();
}

Task<> ProfileOperations::MarkProfileFramesAsOld(std::vector<std::string> frameIds) {
  co_await Ask(calls::MarkProfileFramesAsOld, {frameIds.begin(), frameIds.end()});
  RaiseProfileChanged();
}

Task<std::shared_ptr<rpc::BindSocialNetworkResponse>> ProfileOperations::BindSocialNetwork(
    protomodel::social::SocialNetwork socialNetwork) {
  co_return (co_await Ask(calls::BindSocialNetwork, std::move(socialNetwork))).response;
}

Task<Outcome<bool>> ProfileOperations::UnbindSocialNetwork(protomodel::social::SocialNetwork) {
  co_return (co_await Ask(calls::UnbindSocialNetwork)).Success();
}

Task<std::optional<std::string>> ProfileOperations::CreateCodeLink() {
  const auto answer = co_await Ask(calls::CreateCodeLink);
  if (answer.IsRefused()) s_log.Error("Failed to create code link");
  if (!answer) co_return std::nullopt;
  co_return answer->link;
}

Task<Answered<rpc::ActivateCodeLinkResponse>> ProfileOperations::ActivateCodeLink(std::string link) {
  co_return (co_await Ask(calls::ActivateCodeLink, link)).ResponseOr();
}

Task<Outcome<std::shared_ptr<Profile>>> ProfileOperations::FindPlayerProfileById(std::string playerId) {
  const auto answer = co_await Ask(calls::FindPlayerProfileById, playerId);
  // The profile is read only on success. The verdict goes along with a null one, so that the
  // caller can tell a player who wasn't found from a question that got no answer.
  co_return {answer.IsSuccess() ? answer->profile.Hold() : nullptr, answer.verdict};
}

Task<Outcome<std::shared_ptr<Profile>>> ProfileOperations::FindPlayerProfileByTag(std::string playerTag) {
  const auto answer = co_await Ask(calls::FindPlayerProfileByTag, playerTag);
  co_return {answer.IsSuccess() ? answer->profile.Hold() : nullptr, answer.verdict};
}

Task<Outcome<rpc::SendPlayerReportResponse::Result>> ProfileOperations::SendPlayerReport(
    std::string reportedPlayerId, std::vector<protomodel::common::PlayerReportType> reportTypes,
    std::string dirtyComment) {
  const auto comment = CleanComment(dirtyComment);
  // Nothing is sent in this case. The result takes the default verdict, Answered, so the caller
  // sees a definite failure and not a lost line.
  if (!comment) co_return rpc::SendPlayerReportResponse::Result::Failed;
  co_return (co_await Ask(calls::SendPlayerReport, reportedPlayerId, std::move(reportTypes), *comment)).Result();
}

}  // namespace game
