/*
 * Fills the widgets that show one player: name, rating and portrait, then nation, then status. The
 * three Show methods share nothing but the references that Visit binds, so Visit has to come
 * first.
 */
#include "features/team_hub/player_view_base.h"

#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "ui/visual/general_looks.h"
#include "ui/visual/visual_config.h"

namespace game::team_hub {

void PlayerViewBase::Visit(Fields& fields) {
  fields("_name", _name);
  fields("_portrait", _portrait);
  fields("_rating", _rating);
  fields("_ratingTooltipBody", _ratingTooltipBody);
  fields("_statusText", _statusText);
  fields("_statusReadyGlow", _statusReadyGlow);
  fields("_ratingIcon", _ratingIcon, "");
  fields("_nationImage", _nationImage, "");
}

void PlayerViewBase::ShowIdentity(const Identity& player) {
  _name->SetUp(player.name);
  SetText(_rating, player.rating);
  // Not awaited: the subscription status below is set without waiting for the portrait to finish.
  _portrait->SetUpUnchangeable(player.iconId, player.frameId, player.id).Forget();
  _portrait->SetSubscriptionStatus(player.hasSubscription);
}

void PlayerViewBase::ShowNation(protomodel::cards::Nation nation) {
  const auto& look = VisualConfigProvider::NationResourcesConfig().GetResource(nation);
  // Only these two images are checked, since a view may lack them; the tooltip has to be there.
  if (_ratingIcon) _ratingIcon->SetSprite(look.ratingIcon);
  if (_nationImage) _nationImage->SetSprite(look.SocialHubIcon);
  _ratingTooltipBody->Init(look.ratingNameLocKey, look.ratingDescLocKey, true);
}

void PlayerViewBase::ShowStatus(const std::string& term, bool isReady) {
  _statusText->SetText(Translate(term));
  SetVisible(_statusReadyGlow, isReady);
}

}  // namespace game::team_hub
