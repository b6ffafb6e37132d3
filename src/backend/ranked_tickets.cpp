#include "backend/ranked_tickets.h"

#include "backend/rewards.h"
#include "protomodel/clock.h"

namespace game {
namespace {

using protomodel::common::CurrencyId;
using protomodel::requests::BattleMode;

constexpr CurrencyId kTickets[] = {CurrencyId::StandardTickets, CurrencyId::SpecialTickets};

}  // namespace

TicketCheck CheckTicket(BattleMode mode, bool isAdWatched, const Config& config, const Player& player) {
  if (mode != BattleMode::RankedMatches) return TicketCheck::Admitted;
  if (isAdWatched)
    return player.profile.gameInfo.OrEmpty().usedFreeTickets < config.common.OrEmpty().freeTicketsPerDay
               ? TicketCheck::Admitted
               : TicketCheck::AdsLimitReached;
  for (const auto ticket : kTickets)
    if (player.profile.currencies.Get(ticket) > 0) return TicketCheck::Admitted;
  return TicketCheck::NotEnoughTickets;
}

TicketCheck TakeTicket(BattleMode mode, bool isAdWatched, const Config& config, Player& player) {
  const auto check = CheckTicket(mode, isAdWatched, config, player);
  if (check != TicketCheck::Admitted || mode != BattleMode::RankedMatches) return check;
  if (isAdWatched) {
    ++player.profile.gameInfo.Set().usedFreeTickets;
    return check;
  }
  for (const auto ticket : kTickets)
    if (Pay(ticket, 1, config, player.profile)) break;
  return check;
}

}  // namespace game
