// What a player owns, counted by kinds.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "meta/rules/messages.h"
#include "protomodel/cards/common.proto.h"

namespace game::economy {

using Goods = std::map<std::string, std::int64_t>;  // amounts by name; what there is none of is left out

Goods GoodsOf(const Profile& profile, const Config& config);
Goods operator-(Goods goods, const Goods& others);

// Their names.
std::string CardsOf(protomodel::cards::Rarity rarity);
std::string CoatOf(std::string_view skinId);
inline constexpr auto kMasteryPoints = "Mastery points";

}  // namespace game::economy
