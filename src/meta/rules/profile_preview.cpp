/*
 * Copies the player's public data from the profile into a preview, with the rating and the deck
 * narrowed to the selected nation. The subscription's state depends on the time passed as `now`.
 */
#include "meta/rules/profile_preview.h"

#include "protomodel/cards/deck.proto.h"
#include "protomodel/player/inventory/inventory.h"

namespace game {

protomodel::player::ProfilePreview PreviewOf(const protomodel::player::Profile& profile, std::int64_t now) {
  protomodel::player::ProfilePreview preview;
  preview.id = profile.Id();
  preview.name = profile.Name();
  preview.icon = profile.Icon();
  preview.frame = profile.Frame();
  preview.tag = profile.Tag();
  preview.simVersion = profile.SimVersion();
  preview.modified = profile.Modified();
  preview.rating = profile.RatingTotalCurrent();
  preview.nationRating = profile.rating.Get(profile.SelectedNation());
  // OrEmpty at each link lets a profile without inventory, decks or presets of this nation yield
  // an empty deck.
  const auto& presets = profile.inventory.OrEmpty().deckSet.OrEmpty().byNation.Get(profile.SelectedNation()).OrEmpty();
  preview.deck = presets.byIndex.Get(presets.selectedIndex).OrEmpty();
  preview.subsActive = profile.GetSubscriptionStatus(now, true);
  return preview;
}

}  // namespace game
