#include "meta/items/item.h"

#include <typeinfo>

#include "platform/core/format.h"
#include "platform/core/text.h"

namespace game {
namespace {

using protomodel::cards::Rarity;
using protomodel::common::CurrencyId;

Rarity RarityBehind(std::string_view prefix, std::string_view id) {
  return ParseEnum<Rarity>(id.substr(prefix.size()), true).value_or(Rarity::NoRarity);
}

std::string Without(std::string_view part, std::string text) {
  for (auto at = text.find(part); at != std::string::npos; at = text.find(part)) text.erase(at, part.size());
  return text;
}

}  // namespace

std::string Item::ToString() const { return Format("{0}#{1}", Id, Amount); }

bool Item::operator==(const Item& other) const {
  return typeid(*this) == typeid(other) && Amount == other.Amount && ComparedId() == other.ComparedId();
}

std::size_t Item::Hash() const {
  return std::hash<std::string>()(ComparedId()) * 31 + static_cast<std::size_t>(Amount);
}

CurrencyItem::CurrencyItem(std::string id, std::int64_t amount)
    : Item(std::move(id), amount), currencyId(ParseEnum<CurrencyId>(Id, true).value_or(CurrencyId::Coins)) {}
std::string CurrencyItem::ComparedId() const { return ToLower(Id); }

EventPassItem::EventPassItem(std::string token, std::int64_t amount)
    : Item(std::string(Prefix) + Without(Prefix, std::move(token)), amount) {}
std::string EventPassItem::EventId() const { return Without(Prefix, Id); }

JokerItem::JokerItem(std::string id, std::int64_t amount)
    : Item(std::move(id), amount), Rarity(RarityBehind(Prefix, Id)) {}

MasteryJokerItem::MasteryJokerItem(std::string id, std::int64_t amount)
    : Item(std::move(id), amount), Rarity(RarityBehind(Prefix, Id)) {}

}  // namespace game
