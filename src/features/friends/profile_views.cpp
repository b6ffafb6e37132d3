/*
 * Fills the views of a profile: name, portrait, statistics, nation ratings and tag.
 * UIPlayerProfileWidget passes one profile on to its parts, and does so again with the player's
 * own whenever that changes. SetUp can therefore run many times on the same views, and each part
 * has to replace what it showed before. The buttons open other windows or copy the tag without
 * waiting for the result.
 */
#include "features/friends/profile_views.h"

#include "features/friends/online_status.h"
#include "features/friends/player_profile_ui_window.h"
#include "features/friends/select_portrait_ui_window.h"
#include "features/friends/warning_popup.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/device/clipboard.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/profile/league_views.h"
#include "ui/profile/player_portrait_controller.h"
#include "ui/profile/player_views.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_service.h"

namespace game::friends {

using protomodel::player::Profile;

void CopyTag(const std::string& tag) {
  Clipboard::SetText(tag);
  WarningPopup::Show(WarningPopupType::IDCopied).Forget();
}

void ProfileStatisticsController::SetUp(const Profile& profile) {
  _rating->ApplyValue(profile.RatingTotalCurrent());
  const auto& config = *MetaServer::Config();
  // The rank needs both a league and a visual entry for it, while the icon needs just the league.
  if (const auto league = profile.League(config)) {
    if (const auto* const look = VisualConfigProvider::LeagueResourcesConfig().TryGet(league->id))
      _rank->ApplyValue(Translate(look->NameLoc));
    _leagueIcon->Initialize(*league);
  }
  const auto& game = profile.gameInfo.OrEmpty();
  // Battles played are the sum of won and lost: 30 won and 20 lost show as 50.
  _battlesPlayed->ApplyValue(game.battlesWon + game.battlesLost);
  _totalVictories->ApplyValue(game.battlesWon);
  _winRate->ApplyValue(std::to_string(profile.WinRatePercentage()) + "%");
}

void ProfileStatisticsController::Visit(Fields& fields) {
  fields("_rating", _rating);
  fields("_rank", _rank);
  fields("_battlesPlayed", _battlesPlayed);
  fields("_totalVictories", _totalVictories);
  fields("_winRate", _winRate);
  fields("_leagueIcon", _leagueIcon);
}

void NationStatisticsController::SetUp(protomodel::cards::Nation nation, int rating) {
  const auto& look = VisualConfigProvider::NationResourcesConfig().GetResource(nation);
  _nationRatingView->ApplyName(Translate(look.nameLocKey));
  _nationRatingView->ApplyValue(rating);
  _nationRatingView->ApplyIcon(look.ratingIcon);
}

void NationStatisticsController::Visit(Fields& fields) { fields("_nationRatingView", _nationRatingView, "."); }

void NationsRatingController::SetUp(const Profile& profile) {
  // The rows of the last set-up go back to the pool first, so that a repeated call reuses them
  // instead of showing a second set.
  _nationStatisticsPool->ReleaseMany(_statisticsControllers);
  // The config decides which nations appear and in what order. With A, B and C enabled and ratings
  // for A, C and D, there are two rows, A and C.
  for (const auto nation : MetaServer::Config()->common.OrEmpty().nationsEnabled) {
    const auto* const rating = profile.rating.Find(nation);
    if (!rating) continue;
    _statisticsControllers.push_back(_nationStatisticsPool->GetOrCreate(_statisticsContainer));
    _statisticsControllers.back()->SetUp(nation, *rating);
  }
}

void NationsRatingController::Visit(Fields& fields) {
  fields("_nationStatisticsPool", _nationStatisticsPool);
  fields("_statisticsContainer", _statisticsContainer);
}

void UIPlayerProfileWidget::OnWake() {
  using Self = UIPlayerProfileWidget;
  _changeNameButton->Clicked.Subscribe(this, &Self::ChangeName);
  _changePortraitButton->Clicked.Subscribe(this, &Self::ChangePortrait);
  _copyIDButton->Clicked.Subscribe(this, &Self::CopyId);
  // Set once and left alone by SetUp: whoever looks at his own profile is online.
  _onlineStatus->SetText(Translate(VisualConfigProvider::SocialVisualConfig().statusOnline));
  // Follows the player's own profile, so each change fills the whole widget anew, even if SetUp
  // was given another profile before.
  _onProfile = FollowProfile(this, [this] { SetUp(*MetaServer::Profile()); });
}

void UIPlayerProfileWidget::SetUp(const Profile& profile) {
  _playerNameController->SetUp(profile.Name());
  // The id that comes with the tap isn't needed, since the portrait window starts from the
  // profile.
  _playerPortraitController->SetUp(profile, [this](const std::string&) { ChangePortrait(); });
  _playerPortraitController->SetSubscriptionStatus(ShowsSubscription(profile));
  _profileStatisticsController->SetUp(profile);
  _nationsRatingController->SetUp(profile);
  _tagText->SetText(profile.Tag());
  // The name can be changed only where the shown profile is the player's own, which the ids
  // decide.
  SetVisible(_changeNameButton, profile.Id() == MetaServer::Profile()->Id());
}

void UIPlayerProfileWidget::ChangeName() { UIService::OpenWindow<PopupChangeNickname>(true).Forget(); }
void UIPlayerProfileWidget::ChangePortrait() { UIService::OpenWindow<SelectPortraitUIWindow>(true).Forget(); }
// Copies what the label shows, so SetUp must have filled it first.
void UIPlayerProfileWidget::CopyId() { CopyTag(_tagText->GetText()); }

void UIPlayerProfileWidget::Visit(Fields& fields) {
  fields("_playerNameController", _playerNameController);
  fields("_playerPortraitController", _playerPortraitController);
  fields("_profileStatisticsController", _profileStatisticsController);
  fields("_nationsRatingController", _nationsRatingController);
  fields("_changeNameButton", _changeNameButton);
  fields("_changePortraitButton", _changePortraitButton);
  fields("_tagText", _tagText);
  fields("_copyIDButton", _copyIDButton);
  fields("_onlineStatus", _onlineStatus);
}

}  // namespace game::friends
