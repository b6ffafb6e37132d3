/*
 * Works out how strong a bot of a given rating should be, and checks whether a bot's profile fits
 * that strength. BotStrength::For reads the figures from the rows of config.botMeta. IsPossibleBot
 * compares the bot's cards, levels and deck size with them, with the config and with the players
 * given. One failed check rejects the bot.
 */
#include "battle/content/bot_strength.h"

#include <algorithm>
#include <cmath>

#include "battle/content/room_player_profile.h"
#include "battle/content/runtime_config_container.h"
#include "platform/lockstep/prototype.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/mastery/mastery.proto.h"
#include "simulation/bot/bot.h"

namespace game::battle {
namespace {

using protomodel::config::Config;

bool IsAround(std::int32_t level, double average, std::int32_t lowest, std::int32_t highest) {
  // Each end is truncated to a whole number, then clamped. An average of 5.5 gives 3 to 7, or 3 to
  // 6 if the highest level is 6. An average of 9 with that same limit leaves only 6.
  const auto bound = [&](double value) {
    return std::max(std::min(static_cast<std::int32_t>(value), highest), lowest);
  };
  return level >= bound(average - BotStrength::kVariance) && level <= bound(average + BotStrength::kVariance);
}

bool HasBotsCards(const RoomPlayerProfile& bot, const BotStrength& strength, const Config& config) {
  // With no mastery levels configured the highest passed on is -1. IsAround then accepts only 0,
  // because it applies the lower limit last.
  const auto masteries = static_cast<std::int32_t>(config.masterySettings.OrEmpty().masteryConfigByMasteryLevel.size());
  // The profile's card lists run in parallel: index i means the same card in each. A skin or card
  // skill on any card rules the bot out.
  for (std::size_t i = 0; i < bot.cards.size(); ++i) {
    const auto& card = *config.cards.At(bot.cards[i]);
    const auto& settings = *config.cardsSettings->byRarity.At(card.rarity);
    if (card.nation != bot.nation || !bot.skins[i].empty() || !bot.cardSkills[i].empty() ||
        !IsAround(bot.cardLevels[i], strength.level, settings.defaultLevel, settings.maxLevel) ||
        !IsAround(bot.cardMasteryLevels[i], strength.masteryLevel, 0, masteries - 1))
      return false;
  }
  return true;
}

// Bots have a full deck, or about as many cards as a beginner, or a number of their own.
bool CanHaveDeckSize(std::ptrdiff_t size, std::span<const RoomPlayerProfile> players, const Config& config,
                     const lockstep::AssetDatabase& assets) {
  if (size < 1) return false;
  if (size == config.deckSettings.OrEmpty().maxCards) return true;
  // Beside a player with 8 cards, decks of 7 to 9 pass.
  const auto isAsLarge = [size](const auto& player) { return std::abs(size - std::ssize(player.cards)) <= 1; };
  // Compares with the deckSize in the prototype's Bot component. A reference that is not found, or
  // a prototype without that component, matches no size.
  const auto isItsOwn = [&](AssetRefEntityPrototype reference) {
    const auto* const prototype = assets.Find(reference);
    const auto* const settings = prototype ? prototype->Get<simulation::Bot>() : nullptr;
    return settings && settings->deckSize == size;
  };
  return std::ranges::any_of(players, isAsLarge) ||
         std::ranges::any_of(RuntimeConfigContainerAsset::Of(assets).botComplexityConfigurationData.Opponents(),
                             isItsOwn);
}

bool HasBotsLevels(const RoomPlayerProfile& bot, const BotStrength& strength, const Config& config) {
  // A nation level of 0 counts as 1, so that the general's range is not empty. At level 8 the
  // general may have 5 to 8, at level 2 only 1 or 2. A building level of 4.3 in the strength
  // admits 4 and 5 for the nation.
  const auto highest = std::max(bot.buildingsLevel, 1);
  return bot.buildingsLevel >= std::floor(strength.buildingLevel) && bot.buildingsLevel <= strength.buildingLevel + 1 &&
         bot.generalLevel >= std::max(highest - BotStrength::kMostLevelsBelowNation, 1) &&
         bot.generalLevel <= highest && config.generalCards.Find(bot.generalId);
}

}  // namespace

BotStrength BotStrength::For(std::int32_t rating, const Config& config) {
  const auto& rows = config.botMeta;
  if (rows.empty()) return {};
  // The rows must be sorted by rising rating, since the search takes the neighbours of the first
  // higher row.
  const auto above = std::ranges::find_if(rows, [rating](const auto& row) { return row->rating > rating; });
  const auto& low = **(above == rows.begin() ? above : above - 1);
  const auto& high = above == rows.end() ? low : **above;
  // Between rows at 100 and 200 with levels 4 and 6, a rating of 150 gives 0.5 and so level 5.
  // Outside the table both ends are the same row, and the 0 avoids a division by zero.
  const auto percent = &low == &high ? 0 : static_cast<double>(rating - low.rating) / (high.rating - low.rating);
  // The building level is not interpolated but taken from the last row strictly below the rating.
  // At exactly 200 it is still that of the row at 100, while the card levels are already those of
  // the row at 200.
  const auto next = std::ranges::find_if(rows, [rating](const auto& row) { return row->rating >= rating; });
  return {std::lerp(low.level, high.level, percent), std::lerp(low.masteryLevel, high.masteryLevel, percent),
          (*(next == rows.begin() ? next : next - 1))->buildingLevel};
}

bool IsPossibleBot(const RoomPlayerProfile& bot, std::span<const RoomPlayerProfile> players, const Config& config,
                   const lockstep::AssetDatabase& assets) {
  const auto hasMadeIt = [&](const auto& player) {
    // The extra 1 leaves room at low ratings, where the percentage comes to almost nothing. A
    // player at 1000 allows bots from 949 to 1051, one at 0 still allows a 1.
    return std::abs(bot.rating - player.rating) <= BotStrength::kRatingVariance * static_cast<float>(player.rating) + 1;
  };
  const auto strength = BotStrength::For(bot.rating, config);
  // IsPossible stands before HasBotsCards, which indexes several lists by the card's position, so
  // a profile that it refuses never gets there.
  return bot.IsPossible(config) && std::ranges::any_of(players, hasMadeIt) && HasBotsCards(bot, strength, config) &&
         HasBotsLevels(bot, strength, config) && CanHaveDeckSize(std::ssize(bot.cards), players, config, assets);
}

}  // namespace game::battle
