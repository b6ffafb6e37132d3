/*
 * Writes the player's rating with one nation into a label, and follows the profile from OnEnable
 * to OnDisable.
 */
#include "ui/profile/ui_nation_rating_widget.h"

#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/ui/label.h"
#include "protomodel/player/profile.h"

namespace game {

void UINationRatingWidget::Visit(Fields& fields) {
  fields("_valueLabel", _valueLabel, ".");
  fields("_nation", _nation);
  fields("_updateOnEnable", _updateOnEnable);
}

void UINationRatingWidget::UpdateDisplay() {
  _valueLabel->SetText(std::to_string(MetaServer::Profile()->RatingByNation(_nation)));
}

void UINationRatingWidget::OnEnable() {
  _onProfile = FollowProfile(this, [this] { UpdateDisplay(); });
  // With the flag off the label keeps its old text until the subscription calls.
  if (_updateOnEnable) UpdateDisplay();
}

// Ended here because OnEnable subscribes afresh each time.
void UINationRatingWidget::OnDisable() { _onProfile.End(); }

}  // namespace game
