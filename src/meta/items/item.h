// Items, which players get, pay and own: currencies, shards, passes and the rest, each kind a class.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "protomodel/cards/common.proto.h"
#include "protomodel/common/common.proto.h"

namespace game {

// Marks whatever a card can show.
class IItem {
 public:
  virtual ~IItem() = default;
};

class Item : public IItem {
 public:
  std::string Id;
  std::int64_t Amount;

  Item(std::string id, std::int64_t amount) : Id(std::move(id)), Amount(amount) {}

  std::string ToString() const;  // "id#amount", from which an equal item is parsed

  // Null when it is of another kind.
  template <class Kind>
  const Kind* As() const {
    return dynamic_cast<const Kind*>(this);
  }

  // Items are equal when they have the same kind, id and amount.
  bool operator==(const Item& other) const;
  std::size_t Hash() const;

 private:
  virtual std::string ComparedId() const { return Id; }
};

using Items = std::vector<std::shared_ptr<Item>>;

// An item that a draw or a lootbox may give.
struct ChanceItem final : IItem {
  ChanceItem(double itsChance, std::string amountText, std::shared_ptr<const Item> what)
      : chance(itsChance), amount(std::move(amountText)), item(std::move(what)) {}

  double chance;       // 1 for certain
  std::string amount;  // "3" or "3 - 6"
  std::shared_ptr<const Item> item;
};

// Marks the kinds that a player has or doesn't have.
class IUniqueItem {
 public:
  virtual ~IUniqueItem() = default;
};

class CardShardItem final : public Item {
  using Item::Item;
};
class GeneralItem final : public Item {
  using Item::Item;
};  // shards of a general
class ListItem final : public Item, public IUniqueItem {
  using Item::Item;
};
class LootboxItem final : public Item, public IUniqueItem {
  using Item::Item;
};
class MapItem final : public Item, public IUniqueItem {
  using Item::Item;
};
class ProfileAvatarItem final : public Item, public IUniqueItem {
  using Item::Item;
};
class ProfileFrameItem final : public Item, public IUniqueItem {
  using Item::Item;
};
class UnitSkinItem final : public Item, public IUniqueItem {
  using Item::Item;
};

// Ids of currencies are equal in any letter case.
class CurrencyItem final : public Item {
 public:
  CurrencyItem(std::string id, std::int64_t amount);
  protomodel::common::CurrencyId currencyId;

 private:
  std::string ComparedId() const override;
};

class BattlePassLevelItem final : public Item {
 public:
  using Item::Item;
  static constexpr std::string_view PassLevelId = "PassLevel";
};

class BattlePassPremiumItem final : public Item {
 public:
  using Item::Item;
  static constexpr std::string_view PassPremiumId = "PassPremium";
};

class PassPointsItem final : public Item {
 public:
  static constexpr std::string_view PassPointsId = "PassPoints";
  PassPointsItem(std::string, std::int64_t amount) : Item(std::string(PassPointsId), amount) {}
};

class SeasonPointItem final : public Item {
 public:
  static constexpr std::string_view SeasonPointsId = "SeasonPoints";
  SeasonPointItem(std::string, std::int64_t amount) : Item(std::string(SeasonPointsId), amount) {}
};

class SubscriptionDay final : public Item {
 public:
  static constexpr std::string_view SubscriptionDayId = "SubsDay";
  SubscriptionDay(std::string, std::int64_t amount) : Item(std::string(SubscriptionDayId), amount) {}
};

class EventPassItem final : public Item {
 public:
  static constexpr std::string_view Prefix = "event_pass_";
  EventPassItem(std::string token, std::int64_t amount);
  std::string EventId() const;
};

class GrowthFundItem final : public Item {
 public:
  static constexpr std::string_view GrowthFundId = "GrowthFund";
  static constexpr std::string_view GrowthFundPrefix = "growthfund_";
  GrowthFundItem(std::string id, std::int64_t amount, bool isGlobal)
      : Item(std::move(id), amount), IsGlobal(isGlobal) {}
  bool IsGlobal;  // the rating road's own fund, which has no key
};

// Stands for shards of any unit of its rarity.
class JokerItem final : public Item {
 public:
  static constexpr std::string_view Prefix = "joker_";
  JokerItem(std::string id, std::int64_t amount);
  protomodel::cards::Rarity Rarity;
};

// Stands for mastery points of any unit of its rarity.
class MasteryJokerItem final : public Item {
 public:
  static constexpr std::string_view Prefix = "joker_mastery_";
  MasteryJokerItem(std::string id, std::int64_t amount);
  protomodel::cards::Rarity Rarity;
};

class MasteryPointItem final : public Item {
 public:
  static constexpr std::string_view Prefix = "mp_";
  MasteryPointItem(std::string id, std::int64_t amount, std::string cardId)
      : Item(std::move(id), amount), CardId(std::move(cardId)) {}
  std::string CardId;
};

}  // namespace game

template <std::derived_from<game::Item> T>
struct std::hash<T> {
  std::size_t operator()(const T& item) const { return item.Hash(); }
};
