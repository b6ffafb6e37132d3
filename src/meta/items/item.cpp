/*
 * Gives items their text form, comparison and hash, and reads a currency or rarity out of the id
 * while an item is constructed. Equality and hash both go through ComparedId, which CurrencyItem
 * overrides to ignore case. The two have to change together, or equal items could hash
 * differently.
 */
#include "meta/items/item.h"

#include <typeinfo>

#include "platform/core/format.h"
#include "platform/core/text.h"

namespace game {
namespace {

using protomodel::cards::Rarity;
using protomodel::common::CurrencyId;

// The id has to be at least as long as the prefix, or substr throws std::out_of_range. A rest that
// names no rarity gives NoRarity.
Rarity RarityBehind(std::string_view prefix, std::string_view id) {
  return ParseEnum<Rarity>(id.substr(prefix.size()), true).value_or(Rarity::NoRarity);
}

}  // namespace

std::string Item::ToString() const { return Format("{0}#{1}", Id, Amount); }

bool Item::operator==(const Item& other) const {
  return typeid(*this) == typeid(other) && Amount == other.Amount && ComparedId() == other.ComparedId();
}

std::size_t Item::Hash() const {
  return std::hash<std::string>()(ComparedId()) * 31 + static_cast<std::size_t>(Amount);
}

// Parses Id, not id: the base has already been given the parameter by move. An unknown currency
// counts as Coins, though Id keeps its text.
CurrencyItem::CurrencyItem(std::string id, std::int64_t amount)
    : Item(std::move(id), amount), currencyId(ParseEnum<CurrencyId>(Id, true).value_or(CurrencyId::Coins)) {}
std::string CurrencyItem::ComparedId() const { return ToLower(Id); }

// Takes the prefix off and puts it on again, so a token with or without it gives the same Id.
EventPassItem::EventPassItem(std::string token, std::int64_t amount)
    : Item(std::string(Prefix) + Replaced(std::move(token), Prefix, ""), amount) {}
std::string EventPassItem::EventId() const { return Replaced(Id, Prefix, ""); }

JokerItem::JokerItem(std::string id, std::int64_t amount)
    : Item(std::move(id), amount), Rarity(RarityBehind(Prefix, Id)) {}

MasteryJokerItem::MasteryJokerItem(std::string id, std::int64_t amount)
    : Item(std::move(id), amount), Rarity(RarityBehind(Prefix, Id)) {}

}  // namespace game
