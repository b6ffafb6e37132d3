/*
 * Picks one card id in three steps, efficiency majority first, then a sole big damage dealer, then
 * the best efficiency.
 */
#include "battle/statistics/most_valuable_card_calculator.h"

#include <algorithm>

namespace game::statistics {
namespace {

// Rounded down so that exactly 40 % passes the strict comparison: with a raw total of 100000 the
// threshold is 39999, and 40000 lies above it.
constexpr std::int64_t kDamageMinPercentToBecomeMostValuableCard = 26214;  // just below 0.4, in fixed point

}  // namespace

std::string MostValuableCardCalculator::GetMostValuableCardId(std::span<const Efficiency> efficiencyByUnit,
                                                              std::span<const Damage> damageMadeByUnit) {
  double sum = 0;
  // Only a value above zero replaces the empty start, and the first of equals stays.
  Efficiency best;
  for (const auto& card : efficiencyByUnit) {
    sum += card.value;
    if (card.value > best.value) best = card;
  }
  for (const auto& card : efficiencyByUnit)
    if (card.value > sum - card.value) return card.cardId;

  std::int64_t total = 0;
  for (const auto& card : damageMadeByUnit) total += card.value.raw;
  const auto threshold = total * kDamageMinPercentToBecomeMostValuableCard >> 16;
  const auto isAbove = [threshold](const Damage& card) { return card.value.raw > threshold; };
  // Two cards can both pass, as 40 and 60 of 100 do; then damage decides nothing.
  if (std::ranges::count_if(damageMadeByUnit, isAbove) != 1) return best.cardId;
  const auto& cardId = std::ranges::find_if(damageMadeByUnit, isAbove)->cardId;
  return cardId.empty() ? best.cardId : cardId;
}

}  // namespace game::statistics
