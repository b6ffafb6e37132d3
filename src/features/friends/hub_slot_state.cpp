/*
 * Decides what a row about another player looks like and what its buttons do. HubSlotState::Of
 * picks one of the constant states below from the row's state, the friend's status and version,
 * and the room for friends or in a custom match. The actions in those states send the request,
 * turn the answer into a warning and show it. Conditions are checked again inside the actions
 * where they can change between drawing the row and the click. OpenProfileOf and SendTeamInvite
 * serve other callers too, the latter also the profile window.
 */
#include "features/friends/hub_slot_state.h"

#include <utility>

#include "battle/contracts/region_latency.h"
#include "features/friends/friends_hub_ui_window.h"
#include "features/friends/friends_profile_ui_window.h"
#include "features/friends/friends_recommendation_system.h"
#include "features/friends/online_status.h"
#include "features/friends/social_widgets_ui_window.h"
#include "features/friends/warning_popup.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/state_machine/state_runner.h"
#include "meta/server/meta_server.h"
#include "meta/server/player_team.h"
#include "platform/core/player_numbers.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/popups/popup_message.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/routes/custom_match_room_model.h"
#include "ui/routes/invitation_results.h"
#include "ui/visual/visual_config.h"

namespace game::friends {
namespace {

using protomodel::player::PlayerStatus;
using protomodel::requests::BattleMode;
using Config = SocialVisualConfig;

const LoggerOf<HubSlotState> s_log;

// None stands for nothing to tell, so callers can pass on the result of WarningFor without testing
// it first.
Task<> Warn(WarningPopupType type) {
  return type == WarningPopupType::None ? CompletedTask() : WarningPopup::Show(type);
}

auto TwoAgainstTwo() {
  return MetaServer::Profile()->IsBattleModeAvailable(BattleMode::PvpMode2X2, *MetaServer::Config());
}
bool CanPlayTwoAgainstTwo() { return TwoAgainstTwo().isAvailable; }

// The message carries the rating at which the mode opens, taken from the same answer that says
// whether it is available.
void TellWhenTeamsOpen(SomethingWentWrongSeverity severity) {
  RunSomethingWentWrong(SomethingWentWrongPayload(severity, FormatForPlayer("{0}", TwoAgainstTwo().battleModeRating)))
      .Forget();
}

// Compares with the player's own profile, because a battle together needs equal simulation
// versions.
bool IsSameVersion(const protomodel::player::IProfile& profile) { return profile.IsSimEquals(*MetaServer::Profile()); }

LatencyByRegion Latencies() {
  return GlobalServices::Get<battle::ISessionRegionLatencyRetriever>()->GetLatencyByRegions();
}

// The limit itself is already too many: with a limit of 50, the result is true for 49 friends and
// false for 50. A profile without game info counts as having no friends.
bool CanAddToFriends() {
  return static_cast<int>(MetaServer::Profile()->gameInfo.OrEmpty().friends.size()) <
         MetaServer::Config()->common.OrEmpty().friendsLimit;
}

// Friends

Task<> AcceptFriend(HubPlayer player) {
  const std::string id = player.profile->Id();
  s_log.Information("[OnApplyButton] playerId: {0}", id);
  const auto result = co_await MetaServer::ApplyFriendInvite(id);
  s_log.Information("[OnApplyButton] Apply friend invite result: {0}", result);
  // The answer alone gives a first verdict, and the two checks below correct it from the player's
  // own friends list. Only then is the result counted and shown.
  auto warning = WarningFor(result);
  if (result.verdict == Verdict::Unknown && MetaServer::Profile()->gameInfo.OrEmpty().friends.Find(id))
    warning = WarningPopupType::None;  // Only the answer was lost.
  if (warning == WarningPopupType::YouHaveTooManyFriends && CanAddToFriends())
    warning = WarningPopupType::PlayerHaveTooManyFriends;  // The answer doesn't say whose list is full.
  // Comes after the corrections, so an acceptance whose answer was lost is counted as well.
  if (warning == WarningPopupType::None) ZellAnalytics::UpdateFriends("addFriend", "", id);
  co_await Warn(warning);
}

// Success is silent apart from the telemetry. Any other result shows the general error.
Task<> DeclineFriend(HubPlayer player) {
  const std::string id = player.profile->Id();
  if (co_await MetaServer::DeclineFriendInvite(id) == rpc::DeclineFriendInviteResponse::Result::Success)
    co_return ZellAnalytics::UpdateFriends("declineInvitation", "", id);
  co_await Warn(WarningPopupType::UniversalError);
}

// Whoever was recommended disappears from his place then, so the player is told why.
Task<> AskToBeFriends(std::string id, bool wasRecommended) {
  const auto warning = WarningFor(co_await MetaServer::SendFriendInvite(id));
  // Sending an invitation gives a warning type of its own on success, InviteSent and not None, so
  // success has to be compared with that.
  const bool isSent = warning == WarningPopupType::InviteSent;
  // A stranger's row reports only failures. A recommended player's row reports success too.
  if (wasRecommended || !isSent) co_await Warn(warning);
  if (!isSent) co_return;
  // Reached only after success, so a recommendation whose request failed stays in the list and can
  // be tried again.
  if (wasRecommended) GlobalServices::Get<FriendsRecommendationSystem>()->RemoveFriendsRecommendation(id);
  ZellAnalytics::UpdateFriends("recommendation", "search", id);
}

Task<> AskRecommended(HubPlayer player) { return AskToBeFriends(player.profile->Id(), true); }

Task<> AskStranger(HubPlayer player) { return AskToBeFriends(player.profile->Id(), false); }

// Concerns only the list on this device. No request is sent, so there is nothing to wait for.
Task<> DropRecommendation(HubPlayer player) {
  GlobalServices::Get<FriendsRecommendationSystem>()->RemoveFriendsRecommendation(player.profile->Id());
  return CompletedTask();
}

// Teams

Task<> DeclineTeam(HubPlayer player) {
  const auto result = co_await MetaServer::DeclineTeamInvite(player.profile->Id());
  if (result != rpc::DeclineTeamInviteResponse::Result::Success) co_await Warn(WarningPopupType::UniversalError);
}

// A player who can't play two against two declines, and learns why. The hub opens by itself.
Task<> JoinTeam(HubPlayer player) {
  const std::string id = player.profile->Id();
  // Checked before joining, so the inviter gets a refusal and isn't left waiting. The explanation
  // about the rating follows only if the refusal got through, otherwise the general error is
  // shown.
  if (!CanPlayTwoAgainstTwo()) {
    if (co_await MetaServer::DeclineTeamInvite(id) != rpc::DeclineTeamInviteResponse::Result::Success)
      co_return co_await Warn(WarningPopupType::UniversalError);
    co_return TellWhenTeamsOpen(SomethingWentWrongSeverity::NotEnoughRatingFor2v2ForIncomingInvite);
  }
  const auto team = GlobalServices::Get<PlayerTeam>();
  // Has to be read before the request. Afterwards a current team could be either the old one or
  // the one just joined.
  const bool hadTeam = team->Current() != nullptr;
  const auto answer = co_await MetaServer::ApplyTeamInvite(player.teamId, id, Latencies());
  auto warning = WarningFor(answer.result);
  if (answer.verdict == Verdict::Unknown) {
    co_await MetaServer::GetLobbyInfo();  // The call may have worked although its answer was lost.
    // With the answer lost, a team that wasn't there before means that joining worked, so no
    // warning is left. If there was one before, the player is told that he is in a team already.
    // Without any team the warning from the answer stands.
    if (team->Current()) warning = hadTeam ? WarningPopupType::YouAreInTeam : WarningPopupType::None;
  }
  // A late answer may tell of a team that has ended since.
  if (warning == WarningPopupType::None && !team->Current()) warning = WarningPopupType::AllyLeftTheGroup;
  co_await Warn(warning);
}

// Uses the same path as the button in the profile. The place only selects which message appears
// when the mode isn't open yet.
Task<> InviteToTeam(HubPlayer player) { return SendTeamInvite(player.profile, TeamUpPlace::FriendsList); }

// The action of a row whose button looks dimmed but can still be pressed.
Task<> ExplainVersion(HubPlayer) { return Warn(WarningPopupType::MismatchedSimVersion); }

// The notice is over when somebody has come, or the player isn't in the room any more.
Task<> TellOfInvitation(std::shared_ptr<const CustomMatchRoomModel> room, std::string roomId, int freeSlots) {
  CancellationTokenSource end;
  const auto notice = Tell(
      {.ContentText = Translate("CustomMatches/SUCCESS_FRIEND_INVITE_SENT"), .Style = PopupStyle::Panel}, end.Token());
  // The number of free slots is renewed at each check, so a departure raises the mark. From 2 free
  // slots, one leaving gives 3 and the next arrival gives 2, which is less than 3 and ends the
  // notice. Against the first number, 2 would not be less than 2 and the arrival would be missed.
  co_await WaitUntil([&] {
    const int before = std::exchange(freeSlots, room->AvailableSlots);  // There are more when somebody leaves.
    return notice.IsDone() || freeSlots < before || room->RoomId != roomId;
  });
  // Closes the notice if it is still up. Waiting for it afterwards keeps the token's source alive
  // until the notice has finished.
  end.Cancel();
  co_await notice;
}

Task<> InviteToCustomMatch(HubPlayer player) {
  const auto profile = player.profile;
  const auto room = GlobalServices::Get<CustomMatchRoomModel>();
  // Mode, room and free slots are noted before the request, because the shared room model may
  // change while the answer is awaited. An arrival during that time then shows as a drop at the
  // first check of the notice.
  const auto mode = room->Mode;
  const auto roomId = room->RoomId;
  const auto freeSlots = room->AvailableSlots;
  // The rating matters only for a custom match of two against two. Other custom modes pass on to
  // the next checks.
  if (mode == BattleMode::CustomPvpMode2X2 && !CanPlayTwoAgainstTwo())
    co_return TellWhenTeamsOpen(SomethingWentWrongSeverity::NotEnoughRatingFor2v2ForCanTeamUp);
  if (freeSlots <= 0) co_return TellOfFailure(SomethingWentWrongSeverity::NoAvaialbleSlotsToInviteToCustomMatches);
  // The row may offer a custom match to a friend of another version, since StateOfFriend looks at
  // the room first. This is where such an invitation stops.
  if (!IsSameVersion(*profile)) co_return co_await Warn(WarningPopupType::MismatchedSimVersion);

  const auto warning = WarningFor(co_await MetaServer::SendCustomMatchInvite(profile->Id(), roomId, mode));
  if (warning != WarningPopupType::None) co_return co_await Warn(warning);
  // Not awaited, so the action ends with the request and doesn't last as long as the notice.
  TellOfInvitation(room, roomId, freeSlots).Forget();
}

// Fields left out keep the defaults of HubSlotState: the apply button is shown, active and opaque,
// and the deny button is hidden.
const HubSlotState kIncomingFriendInvitation{.name = "IncomingFriendInvitationSlotState",
                                             .apply = AcceptFriend,
                                             .deny = DeclineFriend,
                                             .showDenyButton = true,
                                             .applyButtonText = &Config::applyButtonLocale,
                                             .isApplyButtonGreen = true,
                                             .status = &Config::statusRequestToFriend,
                                             .profileState = FriendsPopupState::InviteSendToMe};
// Looks like a friend's invitation apart from the status line, but its buttons answer for a team.
const HubSlotState kIncomingTeamInvitation{.name = "IncomingTeamInvitationSlotState",
                                           .apply = JoinTeam,
                                           .deny = DeclineTeam,
                                           .showDenyButton = true,
                                           .applyButtonText = &Config::applyButtonLocale,
                                           .isApplyButtonGreen = true,
                                           .status = &Config::statusTeamUp,
                                           .profileState = FriendsPopupState::InviteSendToMe};
// The hub of custom matches joins the room by itself.
const HubSlotState kCustomMatchInvitation{.name = "CustomMatchInvitationSlotState",
                                          .showDenyButton = true,
                                          .applyButtonText = &Config::applyButtonLocale,
                                          .isApplyButtonGreen = true,
                                          .status = &Config::statusTeamUp,
                                          .profileState = FriendsPopupState::InviteSendToMe};
// The invitation is the player's own and waits for an answer, so the row has no apply button. Its
// profile opens above the toasts, see OpenProfileOf.
const HubSlotState kOutcomingTeamInvitation{.name = "OutcomingTeamInvitationSlotState",
                                            .showApplyButton = false,
                                            .isApplyButtonActive = false,
                                            .status = &Config::statusWaitingTeamUp,
                                            .profileState = FriendsPopupState::InviteSendToMe,
                                            .opensProfileAboveToasts = true};
const HubSlotState kFriendCanTeamUp{.name = "PlayerIsFriendCanTeamUpSlotState",
                                    .apply = InviteToTeam,
                                    .applyButtonText = &Config::teamUpButtonLocale,
                                    .isApplyButtonGreen = true,
                                    .profileState = FriendsPopupState::Friend};
// Shares the button's text and colour with the state above. Only the action differs, leading to
// the custom match.
const HubSlotState kFriendCanInviteToCustomMatch{.name = "PlayerIsFriendCanInviteToCustomMatchSlotState",
                                                 .apply = InviteToCustomMatch,
                                                 .applyButtonText = &Config::teamUpButtonLocale,
                                                 .isApplyButtonGreen = true,
                                                 .profileState = FriendsPopupState::Friend};
// Dimmed and inactive: the friend isn't online, or his status hasn't been confirmed by the backend
// yet.
const HubSlotState kFriendCannotTeamUp{.name = "PlayerIsFriendCannotTeamUpSlotState",
                                       .isApplyButtonActive = false,
                                       .applyButtonText = &Config::teamUpButtonLocale,
                                       .applyButtonAlpha = 0.3f,
                                       .profileState = FriendsPopupState::Friend};
// Just as dim as the state above, but the button stays active so that a press can explain the
// mismatch of versions.
const HubSlotState kFriendOfOtherVersion{.name = "PlayerIsFriendCannotTeamUpSlotState",
                                         .apply = ExplainVersion,
                                         .applyButtonText = &Config::teamUpButtonLocale,
                                         .applyButtonAlpha = 0.3f,
                                         .profileState = FriendsPopupState::Friend};
// Both buttons can remove the row's recommendation: the deny button at once, the apply button
// after the invitation has been sent.
const HubSlotState kRecommendation{.name = "RecommendationPlayerSlotState",
                                   .apply = AskRecommended,
                                   .deny = DropRecommendation,
                                   .showDenyButton = true,
                                   .applyButtonText = &Config::addButtonLocale,
                                   .profileState = FriendsPopupState::RecentlyPlayed};
const HubSlotState kCanAddToFriends{.name = "PlayerIsNotFriendCanAddToFriendsSlotState",
                                    .apply = AskStranger,
                                    .applyButtonText = &Config::addButtonLocale,
                                    .profileState = FriendsPopupState::InviteSendToMe};
// Takes the place of the recommendation when the player's own friends list is full. It has no deny
// button either.
const HubSlotState kCannotAddToFriends{.name = "PlayerIsNotFriendCannotAddToFriendsSlotState",
                                       .isApplyButtonActive = false,
                                       .applyButtonText = &Config::addButtonLocale,
                                       .applyButtonAlpha = 0.3f,
                                       .profileState = FriendsPopupState::InviteSendToMe};

// An empty model means that the player is in no room, so its slots are considered only after that.
bool HasRoomForFriends() {
  const auto room = GlobalServices::Get<CustomMatchRoomModel>();
  return !room->IsModelEmpty() && room->AvailableSlots > 0;
}

// The order of the tests matters. A friend who is online goes to the custom match first if it has
// room, whatever his version. Then another version wins over being offline, so such a friend gets
// the explaining button even when he isn't there. Only a friend of the same version is told apart
// by his presence.
const HubSlotState& StateOfFriend(const HubPlayer& player) {
  // A status that hasn't just come from the backend may be out of date, so Online alone isn't
  // enough.
  const bool isThere = player.status == PlayerStatus::Online && player.isDataUpdated;
  if (isThere && HasRoomForFriends()) return kFriendCanInviteToCustomMatch;
  if (!IsSameVersion(*player.profile)) return kFriendOfOtherVersion;
  return isThere ? kFriendCanTeamUp : kFriendCannotTeamUp;
}

}  // namespace

const HubSlotState& HubSlotState::Of(const HubPlayer& player) {
  // There is no default case, so a compiler can warn when a new enumerator isn't handled. A number
  // outside the enumeration falls through to the exception.
  switch (player.state) {
    case FriendsHubSlotState::FriendInvitationReceivedState: return kIncomingFriendInvitation;
    // Evaluated at each call, so the row changes once the friends list fills up or gets a free
    // place.
    case FriendsHubSlotState::RecentlyPlayed: return CanAddToFriends() ? kRecommendation : kCannotAddToFriends;
    case FriendsHubSlotState::Friend: return StateOfFriend(player);
    case FriendsHubSlotState::TeamInvitationReceivedState: return kIncomingTeamInvitation;
    case FriendsHubSlotState::TeamInvitationSentState: return kOutcomingTeamInvitation;
    case FriendsHubSlotState::CustomMatchReceivedState: return kCustomMatchInvitation;
  }
  throw ArgumentOutOfRangeException(Format("state: {0}", static_cast<int>(player.state)));
}

// Doesn't look at the friends limit, unlike the recommended players in Of. A refusal is shown from
// the answer to the request.
const HubSlotState& HubSlotState::OfStranger() { return kCanAddToFriends; }

// The state holds a pointer to a member of the visual config, not a text, so the key is read from
// the config and translated at the time of the call. A state without one gives an empty text.
std::string HubSlotState::ApplyButtonText() const {
  return applyButtonText ? Translate(VisualConfigProvider::SocialVisualConfig().*applyButtonText) : "";
}

Task<> OpenProfileOf(HubPlayer player) {
  const auto& state = HubSlotState::Of(player);
  // Noted before the request, to find out afterwards whether the player is still where he clicked.
  const auto opener = UIService::GetCurrentWindowType();
  const auto [profile, verdict] = co_await MetaServer::FindPlayerProfileById(player.profile->Id());
  if (UIService::GetCurrentWindowType() != opener) co_return;
  // The verdict lets the message reflect why no profile came back.
  if (!profile) co_return co_await WarningPopup::ShowNotFound(verdict);
  // One above the toasts' own order, so with toasts at 50 the profile gets 51. Zero leaves the
  // order to the window service.
  const int order = state.opensProfileAboveToasts ? SocialWidgetsUIWindow::Order() + 1 : 0;
  // The profile is the one just fetched, while relation and status come from the row as it was
  // when clicked.
  OpenFriendsProfile({profile, state.profileState, player.status, order});
}

Task<> SendTeamInvite(ProfilePtr profile, TeamUpPlace place) {
  // The player's own rating is checked first, then the versions, and a request is sent only if
  // both allow it. Thus at most one message appears for a click.
  if (!CanPlayTwoAgainstTwo())
    co_return TellWhenTeamsOpen(place == TeamUpPlace::Profile
                                    ? SomethingWentWrongSeverity::NotEnoughRatingFor2v2ForAddToGroup
                                    : SomethingWentWrongSeverity::NotEnoughRatingFor2v2ForCanTeamUp);
  if (!IsSameVersion(*profile)) co_return co_await Warn(WarningPopupType::MismatchedSimVersion);
  const auto answer = co_await MetaServer::SendTeamInvite(profile->Id(), Latencies());
  // The outcome is shown from here, so callers have nothing to report themselves.
  co_await Warn(WarningFor(answer.result));
}

}  // namespace game::friends
