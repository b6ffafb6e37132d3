/*
 * Charges for ranked matches. CheckTicket only looks, TakeTicket pays and notes the ticket in the
 * player, and ReturnTicket grants the noted one again. Since TakeTicket reports no failure,
 * CheckTicket must have admitted the player first.
 */
#include "backend/ranked_tickets.h"

#include <utility>

#include "backend/rewards.h"
#include "protomodel/clock.h"

namespace game {
namespace {

using protomodel::common::CurrencyId;
using protomodel::requests::BattleMode;

// In order of spending: a special ticket goes only when no standard one can be paid.
constexpr CurrencyId kTickets[] = {CurrencyId::StandardTickets, CurrencyId::SpecialTickets};

}  // namespace

TicketCheck CheckTicket(BattleMode mode, bool isAdWatched, const Config& config, const Player& player) {
  if (mode != BattleMode::RankedMatches) return TicketCheck::Admitted;
  // Whoever comes by an ad is judged by ads alone, even if he has tickets. With 3 allowed, 2 used
  // ones admit him and 3 don't.
  if (isAdWatched)
    return player.profile.gameInfo.OrEmpty().usedFreeTickets < config.common.OrEmpty().freeTicketsPerDay
               ? TicketCheck::Admitted
               : TicketCheck::AdsLimitReached;
  for (const auto ticket : kTickets)
    if (player.profile.currencies.Get(ticket) > 0) return TicketCheck::Admitted;
  return TicketCheck::NotEnoughTickets;
}

void TakeTicket(BattleMode mode, bool isAdWatched, const Config& config, Player& player) {
  // A ticket left from an earlier match mustn't be given back for this one.
  player.ticket.clear();
  if (mode != BattleMode::RankedMatches) return;
  if (isAdWatched) {
    ++player.profile.gameInfo.Set().usedFreeTickets;
    player.ticket = ToString(kTickets[0]);  // Without a battle the ad has brought this one.
    return;
  }
  for (const auto ticket : kTickets) {
    if (!Pay(ticket, 1, config, player.profile)) continue;
    player.ticket = ToString(ticket);
    return;
  }
}

bool ReturnTicket(const Config& config, Player& player) {
  // Emptied before granting, so a second call finds nothing and returns false.
  const auto ticket = std::exchange(player.ticket, {});
  if (!ticket.empty()) Grant(ticket, config, player.profile);
  return !ticket.empty();
}

}  // namespace game
