#pragma once

#include "backend/players.h"

namespace game {

// A ranked match costs a ticket or an ad, and only so many ads count a day. Other matches are free.
enum class TicketCheck : std::uint8_t { Admitted, NotEnoughTickets, AdsLimitReached };

TicketCheck CheckTicket(protomodel::requests::BattleMode mode, bool isAdWatched, const Config& config,
                        const Player& player);
// Takes the ticket of a player who is admitted.
void TakeTicket(protomodel::requests::BattleMode mode, bool isAdWatched, const Config& config, Player& player);
// Gives back the ticket of a match that has come to no result. Says whether there was one.
bool ReturnTicket(const Config& config, Player& player);

}  // namespace game
