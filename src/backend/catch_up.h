// Changes that time makes to an account. The stand-in has no timers: it catches up whenever it hears from the player.
#pragma once

#include <map>
#include <string>

#include "backend/players.h"

namespace game {

// Ends the events that have run out, and brings the day's quests and shop, the season, the marathon, the decks and the
// funds up to date. It changes nothing when it runs twice.
void CatchUp(const Config& config, Profile& profile);

// The same for a whole account. It also gets the events that come back, and what leaderboards and an earlier round of
// its season still owe it.
void CatchUp(const Config& config, const std::map<std::string, Player>& players, Player& player);

// Make decks fit for battle: without cards that the player doesn't own, that are no longer configured or that are too
// many, and with a general if he owns one for them.
void CompleteDeck(protomodel::cards::Deck& deck, const Config& config, const Profile& profile);
void CompleteDecks(const Config& config, Profile& profile);

// How far the growth funds have come, which levels of nations, masteries and skills decide.
void UpdateFunds(const Config& config, Profile& profile);

}  // namespace game
