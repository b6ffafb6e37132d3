/*
 * Answers questions about items: which one a reward string stands for, whether it is of the other
 * nation, which list of the shop it belongs in and how the main reward of a draw reads. The
 * functions keep no state. Several read MetaServer at the time of the call, so a configuration
 * and, for nations, a profile must be there first.
 */
#include "ui/items/item_facts.h"

#include <algorithm>
#include <iterator>

#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/cards/nation_name.h"
#include "protomodel/config/config.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using namespace protomodel;

ShopItems Filter(const ShopItems& items, bool wantsTokens) {
  const auto config = MetaServer::Config();
  ShopItems kept;
  std::ranges::copy_if(items, std::back_inserter(kept), [&](const auto& item) {
    const std::shared_ptr<const Item> reward = ItemParser::TryParseOneItem(item->reward, *config);
    // A reward that can't be parsed stays in both lists, unless it is empty: then it counts as one
    // without tokens.
    if (!reward) return !wantsTokens || !item->reward.empty();
    const auto* const currency = reward->As<CurrencyItem>();
    // Whatever isn't tokens lands in the currency list, a card such as "tank#2" too.
    return (currency && currency->currencyId == common::CurrencyId::Tokens) == wantsTokens;
  });
  return kept;
}

std::string AmountText(const Part<events::DropAmountConfig>& amounts, std::int64_t increment) {
  if (!amounts) return "1";
  // A minimum below 1 counts as 1 before the increment: minimum 0 and increment 2 give 3. With 2
  // to 5 and increment 1 the text is "3 - 6".
  const auto low = std::max(amounts->minAmount, 1) + increment;
  return amounts->maxAmount < 1 ? std::to_string(low) : Format("{0} - {1}", low, amounts->maxAmount + increment);
}

}  // namespace

std::shared_ptr<Item> FirstItemOf(std::string_view reward) {
  const auto items = ItemParser::Parse(reward, *MetaServer::Config());
  if (items.empty()) return nullptr;
  const auto nationOf = [](const auto& item) { return VisualConfigUtils::GetNation(*item); };
  // The first item decides: if it has no nation, later ones aren't looked at.
  if (nationOf(items.front()) == cards::Nation::NoNation) return items.front();
  const auto own = std::ranges::find(items, MetaServer::Profile()->SelectedNation(), nationOf);
  return own != items.end() ? *own : items.front();
}

bool IsOfOtherNation(const Item& item) {
  const auto nation = VisualConfigUtils::GetNation(item);
  return nation != cards::Nation::NoNation && nation != MetaServer::Profile()->SelectedNation();
}

bool IsCoinsLootbox(const Item& item) {
  return ToLower(item.Id).find(ToLower(ToString(common::CurrencyId::Coins))) != std::string::npos;
}

// An entry alone isn't enough: one without PreviewItems gives false in the tests.
bool HasItemsForPreview(const Item& item) { return VisualConfigProvider::TooltipConfig().Contains(item.Id); }

ShopItems GetTokenItems(const ShopItems& items) { return Filter(items, true); }
ShopItems GetCurrencyItems(const ShopItems& items) { return Filter(items, false); }

ChanceItem ToDrawItem(std::shared_ptr<const Item> item, const player::Profile& profile, const config::Config& config,
                      const events::DrawConfig& drawConfig, const events::InGameEvent& drawEvent) {
  const auto& amounts = drawConfig.mainRewardAmounts.Get(profile.LeagueIdx(config));
  return {drawConfig.mainDropChance, AmountText(amounts, drawEvent.mainIncrement), std::move(item)};
}

}  // namespace game
