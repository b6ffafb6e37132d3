/*
 * Turns a rating into a number and a league icon. The panel finds the league's index for the
 * rating in the configuration and hands it to the icon, which looks up the league and loads its
 * picture. New profiles come through the subscription made on wake, and the first frame fills the
 * panel from what is already loaded.
 */
#include "ui/profile/league_views.h"

#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/config/config.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game {

void UILeagueIcon::Initialize(int leagueIndex) {
  const auto config = MetaServer::Config();
  // An index outside the list changes nothing: with three leagues, 0 to 2 are taken, -1 and 3 are
  // not.
  if (leagueIndex >= 0 && leagueIndex < std::ssize(config->leagues)) Initialize(*config->leagues[leagueIndex]);
}

void UILeagueIcon::Initialize(const protomodel::leagues::League& league) {
  // The new id is stored while the old one is compared, so profile updates within the same league
  // don't load the picture again.
  if (std::exchange(_leagueId, league.id) == league.id) return;
  if (auto* const look = VisualConfigProvider::LeagueResourcesConfig().TryGet(league.id))
    ShowWhenLoaded(_icon, look->LoadIconAsync()).Forget();
}

void UILeagueIcon::Visit(Fields& fields) { fields("_icon", _icon, "."); }

void UIProfileRatingPanel::UpdateData(const protomodel::player::Profile& profile) {
  const int rating = profile.RatingTotalCurrent();
  _ratingText->SetText(std::to_string(rating));
  _leagueIcon->Initialize(MetaServer::Config()->GetLeagueIndex(rating));
}

void UIProfileRatingPanel::OnWake() {
  _onProfile = FollowProfile(this, [this] { UpdateData(*MetaServer::Profile()); });
}

void UIProfileRatingPanel::OnFirstFrame() {
  // Either may still be null this early, and UpdateData needs both.
  if (MetaServer::Profile() && MetaServer::Config()) UpdateData(*MetaServer::Profile());
}

void UIProfileRatingPanel::Visit(Fields& fields) {
  fields("_leagueIcon", _leagueIcon);
  fields("_ratingText", _ratingText);
}

}  // namespace game
