// Unit and building cards: their ladder of levels, what a step costs and how much stronger it makes them.
//
// A card climbs the sub-levels of its level one by one, for Coins. From the last one it goes up a level, for its own
// shards, and begins at sub-level 0 again. The steps here don't charge anything: that is the caller's part.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "meta/rules/messages.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/combat_parameters.h"
#include "protomodel/cards/common.proto.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {

class CardCollection {
 public:
  using Card = protomodel::cards::Card;
  using CardConfig = protomodel::cards::CardConfig;
  using CombatParameters = protomodel::cards::CombatParameters;
  using Settings = protomodel::cards::CardsSettings::Settings;  // the ladder of one rarity

  static std::optional<Card> Create(std::string_view cardId, const Config& config);
  static void AddShards(Card& card, int count);

  // Lookups. An unknown card gives null, and raises a KeyNotFoundException where the result is no pointer.
  static std::shared_ptr<const CardConfig> GetCardConfig(std::string_view cardId, const Config& config);
  static std::shared_ptr<const Settings> GetCardsSettings(std::string_view cardId, const Config& config);
  static std::shared_ptr<const Settings> GetCardsSettings(const Card& card, const Config& config);
  static protomodel::cards::Rarity GetCardRarity(std::string_view cardId, const Config& config);
  static bool IsBuilding(std::string_view cardId, const Config& config);
  static bool IsBuilding(const CardConfig& cardConfig);

  // The multiplier of a position on the ladder: beyond its end the last one's, and 0 where the tables have a gap.
  static double FetchLevelModifier(int level, int subLevel, const Settings& settings);
  static double FetchLevelModifier(const Card& card, const Settings& settings);
  static double FetchLevelModifier(const Card& card, const Config& config);
  static double FetchNextLevelModifier(const Card& card, const Settings& settings);
  static double FetchNextSubLevelModifier(const Card& card, const Settings& settings);

  // The same for damage, health and experience. Move these records: a copy loses their Values().
  static CombatParameters DefaultModifiers();
  static CombatParameters CalculateParametersModifiers(std::string_view cardId, int level, int subLevel,
                                                       const Config& config);
  static CombatParameters CalculateParametersModifiers(const Card& card, const Config& config);
  static CombatParameters CalculateNextLevelParametersModifiers(const Card& card, const Config& config);
  static CombatParameters CalculateNextSubLevelParametersModifiers(const Card& card, const Config& config);
  static void MultiplyParameters(CombatParameters& parameters, double multiplier);

  // Single steps. One that fails leaves the card as it was.
  static int CardLevelUpCost(const Card& card, const Config& config);
  static int CardSubLevelUpCost(const Card& card, const Config& config);
  static int CardSubLevelUpCost(const Card& card, const Settings& settings);
  static bool CardLevelUp(Card& card, const Config& config);
  static bool CardSubLevelUp(Card& card, const Config& config);

  // A step as the backend's batched call names it.
  struct UpgradeCardActionOpts {
    Card& card;
    std::shared_ptr<const Settings> cardSettings;
    protomodel::cards::UpgradeAction action;
  };
  static std::optional<UpgradeCardActionOpts> NewUpgradeCardActionOpts(Card& card, const Config& config,
                                                                       protomodel::cards::UpgradeAction action);
  static std::int64_t UpgradeCardActionCost(const UpgradeCardActionOpts& opts);
  static protomodel::rpc::BatchLevelUpCardResponse::Result UpgradeCardAction(const UpgradeCardActionOpts& opts);
};

// Whether something that the player owns is in the game at this moment.
class CardExt {
 public:
  static bool IsCardAvailable(const protomodel::cards::Card& card, const Config& config);
  static bool IsGeneralAvailable(const protomodel::cards::General& general, const Config& config);
  // Whether players see the card, which they may not own: its time has come, and its nation is switched on.
  static bool IsShown(const protomodel::cards::CardConfig& card, const Config& config);
  static bool IsShown(const protomodel::cards::GeneralCardConfig& general, const Config& config);
};

}  // namespace game
