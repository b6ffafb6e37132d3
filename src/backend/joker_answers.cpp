/*
 * Answers the calls that list, convert and sell jokers, both the ordinary ones and those for
 * mastery, which are kept as a count for each rarity. Asking for the available jokers already
 * changes the profile: Consume leaves in place what some card can use and converts the rest at
 * once. Those left wait for a later call, where ToCard or ToMastery spends the whole count of one
 * rarity on the card that the player names. Conversions go through Convert, which grants an item
 * token such as "Coins#12" and records it for the response.
 */
#include <algorithm>
#include <string>

#include "backend/answers.h"
#include "backend/rewards.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/joker_rules.h"
#include "net/calls/shop_calls.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/inventory/inventory.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::cards::CardKind;
using protomodel::cards::JokerCollection;
using protomodel::cards::JokerConversion;
using protomodel::cards::JokerConversionType;
using protomodel::cards::JokersTargets;
using protomodel::cards::Rarity;
using protomodel::common::CurrencyId;

// All jokers of one rarity at once.
int Take(protomodel::Part<JokerCollection>& jokers, Rarity rarity) {
  // Reading and emptying the count in one step keeps a joker from being converted twice. The
  // caller has to use the number returned, since the inventory no longer holds it.
  return std::exchange(jokers.Set().byRarity[rarity], 0);
}

std::string Tokens(std::string_view id, int amount) { return Format("{0}#{1}", id, amount); }

// A card of that rarity that players see and this one lacks; empty when he has them all.
std::string FindMissing(Rarity rarity, const Profile& profile, const Config& config) {
  // Generals have their own table in the config and their own inventory check. In both branches
  // the first match in the config's order wins, so nothing here is random.
  if (rarity == Rarity::Generals) {
    for (const auto& [id, general] : config.generalCards)
      if (CardExt::IsShown(*general, config) && !profile.IsGeneralInInventory(id)) return id;
  } else {
    for (const auto& [id, card] : config.cards)
      if (card->rarity == rarity && CardExt::IsShown(*card, config) && !CardCollection::IsBuilding(*card) &&
          !profile.IsCardInInventory(id))
        return id;
  }
  return {};
}

JokerConversion Convert(JokerConversionType type, Rarity rarity, int amount, const std::string& reward,
                        const Config& config, Profile& profile) {
  // What Grant returns is dropped: the response tells of the items through the reward string in
  // the record.
  Grant(reward, config, profile);
  JokerConversion conversion;
  conversion.conversionType = type;
  conversion.rarity = rarity;
  conversion.convertedAmount = amount;
  conversion.reward = reward;
  return conversion;
}

// Jokers that no card of the player can use become a card that he lacks, or coins.
JokerConversion ConvertUseless(Rarity rarity, int amount, const Config& config, Profile& profile) {
  // The whole amount goes to a single card: 7 jokers become 7 of the same missing one.
  if (const auto missing = FindMissing(rarity, profile, config); !missing.empty())
    return Convert(JokerConversionType::NewCard, rarity, amount, Tokens(missing, amount), config, profile);
  const auto rate = config.jokersSettings.OrEmpty().byRarity.Get(rarity).OrEmpty().exchangeRateToSoft;
  // The cast cuts off the fraction: at a rate of 0.5, 5 jokers give 2 coins. A single joker would
  // give 0, which the lower bound raises to 1.
  const auto coins = std::max(1, static_cast<int>(rate * static_cast<float>(amount)));
  return Convert(JokerConversionType::Currency, rarity, amount, Tokens("Coins", coins), config, profile);
}

// Sorts the player's jokers into those that wait for his choice and those that convert by themselves.
template <class UsableCards, class Useless>
void Consume(protomodel::Part<JokerCollection>& jokers, UsableCards usableCards, Useless convert,
             std::vector<protomodel::Part<JokersTargets>>& targets,
             std::vector<protomodel::Part<JokerConversion>>& converted) {
  // A copy, because Take writes to these same counts while the loop runs.
  const auto counts = jokers.OrEmpty().byRarity;
  for (const auto& [key, count] : counts) {
    if (count <= 0) continue;
    const auto rarity = static_cast<Rarity>(key);
    JokersTargets target;
    target.rarity = rarity;
    target.amount = count;
    std::ranges::copy(usableCards(rarity), std::back_inserter(target.cardIds));
    // Take has emptied the count before convert grants anything. Jokers with a target are only
    // reported and stay in the inventory, so the next call lists them again.
    if (target.cardIds.empty())
      converted.emplace_back(convert(rarity, Take(jokers, rarity)));
    else
      targets.emplace_back(std::move(target));
  }
}

ConvertJokersToCardsResponse::Result ToCard(const ConvertJokersToCardsRequest& request, const Config& config,
                                            Profile& profile, ConvertJokersToCardsResponse& response) {
  using Result = ConvertJokersToCardsResponse::Result;
  const bool isGeneral = request.kind == CardKind::GeneralCard;
  if (!isGeneral && request.kind != CardKind::UnitCard) return Result::UnknownCardKind;
  // Both sides must agree: a general goes with the rarity Generals, a unit card with one of the
  // others.
  if (isGeneral != (request.rarity == Rarity::Generals)) return Result::WrongRarity;
  if (isGeneral ? !profile.IsGeneralInInventory(request.cardId) : !profile.IsCardInInventory(request.cardId))
    return Result::NoSuchCard;
  if (!std::ranges::count(JokerRules::UsableCards(request.rarity, profile, config), std::string(request.cardId)))
    return Result::UnavailableCard;
  // Comes after the checks of the card, because Take empties the count and a refusal further down
  // wouldn't put it back. With a count of 0 nothing is lost by the NoJokers that follows.
  const int amount = Take(profile.inventory->jokers, request.rarity);
  if (amount <= 0) return Result::NoJokers;
  response.convertedJokers =
      Convert(JokerConversionType::Shard, request.rarity, amount, Tokens(request.cardId, amount), config, profile);
  return Result::Success;
}

ConvertMasteryJokersResponse::Result ToMastery(const ConvertMasteryJokersRequest& request, const Config& config,
                                               Profile& profile, ConvertMasteryJokersResponse& response) {
  using Result = ConvertMasteryJokersResponse::Result;
  if (!profile.IsCardInInventory(request.cardId)) return Result::NoSuchCard;
  if (!std::ranges::count(JokerRules::UsableMasteryCards(request.rarity, profile, config), std::string(request.cardId)))
    return Result::UnavailableCard;
  const int amount = Take(profile.inventory->masteryJokers, request.rarity);
  if (amount <= 0) return Result::NoJokers;
  // One joker makes one mastery point: 4 of them for a card "tank" are granted as "mp_tank#4".
  response.convertedMasteryJokers = Convert(JokerConversionType::Shard, request.rarity, amount,
                                            Tokens("mp_" + request.cardId, amount), config, profile);
  return Result::Success;
}

}  // namespace

void AddJokerAnswers(const Config& config, Answers& answers) {
  // The handlers keep a reference to the config, so it must outlive the answers.
  answers.On(calls::ConsumeAndGetAvailableJokers, [&config](Player& player, const auto&, auto& response) {
    auto& profile = player.profile;
    Consume(
        profile.inventory.Set().jokers, [&](Rarity rarity) { return JokerRules::UsableCards(rarity, profile, config); },
        [&](Rarity rarity, int amount) { return ConvertUseless(rarity, amount, config, profile); },
        response.jokersTargets, response.convertedJokers);
    return true;
  });
  answers.On(calls::ConsumeAndGetAvailableMasteryJokers, [&config](Player& player, const auto&, auto& response) {
    auto& profile = player.profile;
    Consume(
        profile.inventory.Set().masteryJokers,
        [&](Rarity rarity) { return JokerRules::UsableMasteryCards(rarity, profile, config); },
        [&](Rarity rarity, int amount) {
          // Unlike ordinary jokers, these don't become a missing card or coins. They turn one for
          // one into "joker_" items of the same rarity, whose name is put in lower case for the
          // token.
          return Convert(JokerConversionType::Jokers, rarity, amount,
                         Tokens("joker_" + ToLower(ToString(rarity)), amount), config, profile);
        },
        response.masteryJokersTargets, response.convertedMasteryJokers);
    return true;
  });
  answers.On(calls::ConvertJokersToCards, [&config](Player& player, const auto& request, auto& response) {
    return ToCard(request, config, player.profile, response);
  });
  answers.On(calls::ConvertMasteryJokers, [&config](Player& player, const auto& request, auto& response) {
    return ToMastery(request, config, player.profile, response);
  });
  answers.On(calls::PurchaseJokerOffer, [&config](Player& player, const auto& request, auto& response) {
    using Result = decltype(response.result);
    const auto offer = JokerRules::FindOffer(request.cardId, nullptr, player.profile, config);
    if (!offer) return Result::NotAvailable;
    // Paid before anything is granted, so a player who can't afford the offer leaves with no
    // jokers.
    if (!Pay(CurrencyId::Tokens, offer->price, config, player.profile)) return Result::NotEnoughResources;
    response.addedItems = Grant(Tokens(request.cardId, offer->jokers), config, player.profile);
    return Result::Success;
  });
}

}  // namespace game
