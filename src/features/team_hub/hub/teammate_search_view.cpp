/*
 * Fills the part of the hub that offers a partner: a recommended player, a button to team up with
 * him and the number of friends online. Refresh takes the recommendation from the friends' cache
 * and keeps it in _recommended, which OnTeamUpClicked reads later, so the invitation goes to the
 * player who was last drawn. OnWake ties the buttons and two events of the cache to these methods:
 * news of statuses redraws just the count, news of profiles the whole view.
 */
#include "features/team_hub/hub/teammate_search_view.h"

#include <utility>

#include "battle/contracts/region_latency.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/server/meta_server.h"
#include "platform/core/errors.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/pointer.h"
#include "ui/routes/invitation_results.h"

namespace game::team_hub {
namespace {

const LoggerOf<TeammateSearchView> s_log;

// A result that only a newer backend knows isn't worth a word to the player.
WarningPopupType TryGetWarning(rpc::SendTeamInviteResponse::Result result) {
  try {
    return WarningFor(result);
  } catch (const ArgumentOutOfRangeException&) {
    s_log.Error("Unkniwn invitation result: {0}", static_cast<int>(result));
    // None makes OnTeamUpClicked return without a window, so an unknown value leaves its trace in
    // the log alone.
    return WarningPopupType::None;
  }
}

}  // namespace

void TeammateSearchView::Visit(Fields& fields) {
  fields("_recommendation", _recommendation);
  fields("_recommendedPlayerView", _recommendedPlayerView);
  fields("_teamUpButton", _teamUpButton);
  fields("_teamUpButtonLocked", _teamUpButtonLocked);
  fields("_inviteFriendButton", _inviteFriendButton);
  fields("_friendsButton", _friendsButton);
  fields("_friendOnline", _friendOnline);
  fields("_friendOnlineText", _friendOnlineText);
  fields("_onlineLocalization", _onlineLocalization);
}

void TeammateSearchView::OnWake() {
  for (const auto& button : {_inviteFriendButton, _friendsButton})
    button->ClickedAsync.Subscribe(this, &TeammateSearchView::OpenFriendsWindowAsync);
  for (const auto& button : {_teamUpButton, _teamUpButtonLocked})
    button->ClickedAsync.Subscribe(this, &TeammateSearchView::OnTeamUpClicked);
  const auto friends = GlobalServices::Get<IFriendsListCacher>();
  // The cache may raise its events when this view is gone, so the handlers look at their Ref
  // first.
  _onStatuses = friends->FriendsStatusUpdated.Subscribe([self = Ref(this)] {
    if (self) self->UpdateOnlineFriends();
  });
  _onProfiles = friends->FriendProfilesUpdated.Subscribe([self = Ref(this)] {
    if (self) self->Refresh();
  });
}

void TeammateSearchView::Refresh() {
  UpdateOnlineFriends();
  const auto before = std::exchange(_recommended, GlobalServices::Get<IFriendsListCacher>()->GetRecommendedPlayer());
  SetVisible(_recommendation, _recommended.profile != nullptr);
  if (!_recommended.profile) return;
  // Without this, a press that began on one player would end as a click on his successor. Ids are
  // compared, so fresh data of the same player leaves the press alone.
  if (before.profile && before.profile->id != _recommended.profile->id) PointerInput::ForgetPress(_recommendation);
  _recommendedPlayerView->SetUp(*_recommended.profile, _recommended.isFriend);
  const bool canPlayTogether = _recommended.profile->IsSimEquals(*MetaServer::Profile());
  SetVisible(_teamUpButton, canPlayTogether);
  SetVisible(_teamUpButtonLocked, !canPlayTogether);
}

void TeammateSearchView::UpdateOnlineFriends() {
  const int count = GlobalServices::Get<IFriendsListCacher>()->OnlineFriendsCount();
  SetVisible(_friendOnline, count > 0);
  if (count > 0) _friendOnlineText->SetText(FormatOrEmpty(Translate(_onlineLocalization), count));
}

Task<> TeammateSearchView::OpenFriendsWindowAsync() { return GlobalServices::Get<ISocialWindows>()->OpenFriendsHub(); }

Task<> TeammateSearchView::OnTeamUpClicked() {
  const auto player = _recommended.profile;
  if (!player) co_return;
  // Stays so when the versions differ: the backend isn't asked, and the warning comes at once. The
  // locked button works by this, as both buttons share the handler.
  auto warning = WarningPopupType::MismatchedSimVersion;
  if (player->IsSimEquals(*MetaServer::Profile())) {
    const auto latencies = GlobalServices::Get<battle::ISessionRegionLatencyRetriever>()->GetLatencyByRegions();
    warning = TryGetWarning((co_await MetaServer::SendTeamInvite(player->Id(), latencies)).result);
  }
  if (warning == WarningPopupType::None) co_return;
  s_log.Warning("Teamup with player error: {0}", warning);
  co_await GlobalServices::Get<ISocialWindows>()->ShowWarning(warning);
}

}  // namespace game::team_hub
