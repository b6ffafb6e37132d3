#include "features/team_hub/hub/player_slots.h"

#include "battle/contracts/battle_profile_holder.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "protomodel/clock.h"
#include "ui/routes/social.h"

namespace game::team_hub {

void TeamHubPlayerView::Visit(Fields& fields) {
  PlayerViewBase::Visit(fields);
  fields("_readyLocalization", _readyLocalization);
  fields("_inTeamLocalization", _inTeamLocalization);
  fields("_editingDeckLocalization", _editingDeckLocalization);
  fields("_openProfileButton", _openProfileButton);
  fields("_unitsView", _unitsView, "");
  fields("_hostFlag", _hostFlag, "");
  fields("_statusContainer", _statusContainer, "");
}

void TeamHubPlayerView::OnWake() { _openProfileButton->ClickedAsync.Subscribe(this, &TeamHubPlayerView::OpenProfile); }

Task<> TeamHubPlayerView::SetUp(protomodel::requests::BattleMode battleMode,
                                std::shared_ptr<protomodel::player::Profile> profile, bool isPartyLeader) {
  _profile = std::move(profile);
  SetVisible(_statusContainer, battleMode == protomodel::requests::BattleMode::PvpMode2X2);
  SetVisible(_hostFlag, isPartyLeader);
  const bool isOther = _profile->Id() != MetaServer::Profile()->Id();
  ShowIdentity({_profile->Id(), _profile->Name(), _profile->Icon(), _profile->Frame(), _profile->CurrentRating(),
                _profile->GetSubscriptionStatus(protomodel::SynchronizedNow(), isOther)});
  ShowNation(_profile->SelectedNation());
  if (_unitsView) co_await _unitsView->Setup(battle::MakeBattleProfile(*_profile, *MetaServer::Config()));
}

void TeamHubPlayerView::SetStatus(LobbyMemberStatus readiness) {
  switch (readiness) {
    case LobbyMemberStatus::None:
    case LobbyMemberStatus::NotReady: return ShowStatus(_inTeamLocalization, false);
    case LobbyMemberStatus::Ready: return ShowStatus(_readyLocalization, true);
    case LobbyMemberStatus::EditsDeck: return ShowStatus(_editingDeckLocalization, false);
    default: throw ArgumentOutOfRangeException(Format("readiness: {0}", readiness));
  }
}

Task<> TeamHubPlayerView::OpenProfile() {
  if (!_profile) return CompletedTask();
  const auto windows = GlobalServices::Get<ISocialWindows>();
  return _profile->Id() == MetaServer::Profile()->Id()
             ? windows->OpenOwnProfile()
             : windows->OpenProfile({_profile, FriendsPopupState::AllBlocked, protomodel::player::PlayerStatus::InHub});
}

void RecommendedPlayerView::SetUp(const protomodel::player::ProfilePreview& profile, bool isFriend) {
  ShowIdentity({profile.Id(), profile.Name(), profile.Icon(), profile.Frame(), profile.rating,
                profile.GetSubscriptionStatus(protomodel::SynchronizedNow(), true)});
  ShowStatus(isFriend ? "Social/SOCIAL_STATUS_ONLINE" : "Social/SOCIAL_STATUS_PLAYED_TOGETHER", false);
}

void EditDeckButton::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_availableState", _availableState);
  fields("_unavailableState", _unavailableState);
}

void EditDeckButton::SetAvailable(bool isAvailable) {
  SetVisible(_availableState, isAvailable);
  SetVisible(_unavailableState, !isAvailable);
}

}  // namespace game::team_hub
