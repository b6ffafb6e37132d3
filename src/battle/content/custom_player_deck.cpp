/*
 * Overwrites a player's profile with the cards, general and buildings of a scripted deck, each
 * part independently of the others.
 */
#include "battle/content/custom_player_deck.h"

#include "battle/content/room_player_profile.h"
#include "platform/core/fields.h"

namespace game::battle {

void CustomPlayerDeck::ApplyToProfile(RoomPlayerProfile& profile) const {
  // The old cards are cleared before the new ones are added, so that the two decks do not mix. An
  // empty list skips both steps.
  if (!Cards.empty()) profile.ClearCards();
  for (const auto& card : Cards) profile.AddCard({card.Id, card.Level, card.SubLevel, card.Mastery});

  // The Id alone decides: a Level without an Id is ignored, and the profile keeps its own general
  // and level.
  if (!General.Id.empty()) {
    profile.generalId = General.Id;
    profile.generalLevel = General.Level;
  }

  if (!Buildings.empty()) profile.ClearBuildingCards();
  for (const auto& building : Buildings) profile.AddBuildingCard(building.Id, building.Level, building.SubLevel);
}

void CustomPlayerDeck::CustomCard::Visit(Fields& fields) {
  fields("Id", Id);
  fields("Level", Level);
  fields("SubLevel", SubLevel);
  fields("Mastery", Mastery);
}

void CustomPlayerDeck::CustomGeneral::Visit(Fields& fields) {
  fields("Id", Id);
  fields("Level", Level);
}

void CustomPlayerDeck::CustomBuilding::Visit(Fields& fields) {
  fields("Id", Id);
  fields("Level", Level);
  fields("SubLevel", SubLevel);
}

void CustomPlayerDeck::Visit(Fields& fields) {
  fields("Cards", Cards);
  fields("General", General);
  fields("Buildings", Buildings);
}

}  // namespace game::battle
