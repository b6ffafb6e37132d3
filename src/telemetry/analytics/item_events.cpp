// The facade's senders for what the player gains and spends.
#include "framework/logging/log_manager.h"
#include "meta/items/item_parser.h"
#include "meta/server/item_traits.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/cards/nation_name.h"
#include "protomodel/config/config.h"
#include "protomodel/events/gacha.proto.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/shop/shop.proto.h"
#include "telemetry/analytics/user_properties_handler.h"
#include "telemetry/analytics/zell_analytics.h"

namespace game {
namespace {

using protomodel::cards::NationName;
using ShopItem = protomodel::shop::Item;
using SourceType = ItemSource::SourceType;

const LoggerOf<ZellAnalytics> s_log;

// The joker's id is replaced by one fixed name, and subscription days are named by how they were
// gained: a trial by a fixed name, a purchase by its number of days, the rest as a reward. Other
// items go by their own id.
std::string NameOfGain(const Item& item, SourceType source) {
  if (item.As<JokerItem>()) return "joker";
  if (!item.As<SubscriptionDay>()) return item.Id;
  if (source == SourceType::Trial) return UserPropertiesHandler::TrialSubscriptionName;
  if (source == SourceType::Purchase) return UserPropertiesHandler::SubscriptionDaysToName(item.Amount);
  return UserPropertiesHandler::RewardSubscriptionName;
}

void FillInGameEvent(AnalyticsProperties& properties, const ItemSource::InGameEventInfo& event) {
  const auto config = MetaServer::Config();
  // Stays empty for an event that is neither a sprint nor a gacha; eventVisualId is added all the
  // same.
  std::string visualId;
  if (event.type == ItemSource::InGameEventType::SprintEvent) visualId = config->sprintEvents.At(event.id)->visualId;
  if (event.type == ItemSource::InGameEventType::GachaEvent) {
    const auto& gacha = *config->gachaEvents.At(event.id);
    visualId = gacha.visualId;
    // The count arrives as text, and atoi turns an empty one into 0. With guarantAttempts at 10,
    // attempt 9 names the standard reward and attempt 10 the guaranteed one.
    const bool isGuaranteed = std::atoi(event.attemptCount.c_str()) >= gacha.guarantAttempts;
    if (!properties.Find("lootboxName"))
      properties.Add("lootboxName", isGuaranteed ? gacha.guarantReward : gacha.standardReward);
  }
  properties.Add("eventVisualId", visualId)
      .Add("eventFullId", event.id)
      .AddIfAny("attemptCount", event.attemptCount)
      .AddIfAny("eventStep", event.currentPoints);
}

void FillSource(AnalyticsProperties& properties, const ItemSource& source) {
  if (source.gainedSourceType != SourceType::None) properties.Add("sourceType", source.gainedSourceType);
  // Has to come before FillInGameEvent, which looks for this key to decide whether to derive a
  // name from the gacha.
  properties.AddIfAny("lootboxName", source.sourceLootboxId);
  if (const auto& pass = source.sourceBPInfo)
    properties.Add("battlePassId", pass->id)
        .Add("battlePassPremium", pass->premiumBranch)
        .Add("battlePassStep", pass->level)
        .Add("battlePassCount", pass->battlePassCount);
  if (const auto& quest = source.sourceQuestInfo) properties.Add("questId", quest->id).Add("questType", quest->type);
  if (const auto& tournament = source.sourceTournamentEventInfo)
    properties.Add("eventRating", tournament->place).Add("eventVisualId", tournament->id);
  if (source.sourceInGameEventInfo) FillInGameEvent(properties, *source.sourceInGameEventInfo);
}

void FillBonus(AnalyticsProperties& properties, const ShopItem& shopItem) {
  if (IsBlank(shopItem.bonusReward)) return;
  // The type is tokens whatever the parsed item is; a bonus text that doesn't parse to one item
  // adds neither key.
  if (const auto bonus = ItemParser::TryParseOneItem(shopItem.bonusReward, *MetaServer::Config()))
    properties.Add("bonusType", "tokens").Add("bonusAmount", bonus->Amount);
}

void FillSpent(AnalyticsProperties& properties, const ItemSpendInfo& spent) {
  // Here itemAmount is what was paid, whereas in ItemGain the same key holds the amount gained.
  properties.Add("itemTypeSpent", spent.type).Add("itemNameSpent", spent.id).Add("itemAmount", spent.amount);
}

// Takes unit cards and general cards alike; the type is passed in because generals are reported
// with the fixed type General.
void FillCard(AnalyticsProperties& properties, const auto& card, const std::string& cardType) {
  properties.Add("itemRarityGain", card.rarity).Add("cardNation", NationName(card.nation)).Add("cardType", cardType);
}

void FillDailyOffer(AnalyticsProperties& properties, const ShopItem& offer) {
  using enum protomodel::shop::RewardType;
  const auto config = MetaServer::Config();
  const auto rewards = ItemParser::Parse(offer.reward, *config);
  // Only the first reward is described, and it is null when the text yields none; the known offer
  // types then still add itemTypeGain, but no card details.
  const auto* const reward = rewards.empty() ? nullptr : rewards[0].get();
  // Adds nothing for a card id that the configuration lacks, so rarity, nation and type go missing
  // together.
  const auto fillUnit = [&](const std::string& cardId) {
    if (const auto& card = config->cards.Get(cardId)) FillCard(properties, *card, ToString(card->type));
  };
  switch (const auto type = config->dailyOffersItems.At(offer.id)->type) {
    case Soft:
    case Hard: properties.Add("itemTypeGain", "currency"); break;
    case Shards:
      properties.Add("itemTypeGain", "unitCard");
      // A shard reward has the card's id as its own, while mastery points carry it in CardId.
      if (reward) fillUnit(reward->Id);
      break;
    case Mastery:
      properties.Add("itemTypeGain", "masteryPoints");
      if (const auto* const points = reward ? reward->As<MasteryPointItem>() : nullptr) fillUnit(points->CardId);
      break;
    case Joker:
      properties.Add("itemTypeGain", "joker");
      // The reward is checked as well as the offer's type, so a joker offer with another reward
      // gets only itemTypeGain.
      if (reward && (reward->As<JokerItem>() || reward->As<MasteryJokerItem>()))
        properties.Add("itemRarityGain", GetItemRarity(reward))
            .Add("cardNation", "joker")
            .Add("cardType", reward->As<JokerItem>() ? "joker" : "masteryJoker");
      break;
    // The event still goes out, but without itemTypeGain.
    default: s_log.Error("Failed to add required {0} to properties. Daily offer type: {1}", "itemTypeGain", type);
  }
}

// Bank goods count as currency; a type other than these two is logged and leaves itemTypeGain out.
void FillGoods(AnalyticsProperties& properties, protomodel::shop::GoodsType type) {
  using protomodel::shop::GoodsType;
  if (type == GoodsType::Lootbox || type == GoodsType::Bank)
    properties.Add("itemTypeGain", type == GoodsType::Lootbox ? "lootbox" : "currency");
  else
    s_log.Error("Failed to add required {0} to properties. GoodsType type: {1}", "itemTypeGain", type);
}

}  // namespace

void ZellAnalytics::ItemGain(const ItemGainedEvent& source) {
  for (const auto& item : source.gainedItems)
    if (item) ItemGain(*item, source);  // there is none for an id that the configuration lacks
}

void ZellAnalytics::ItemGain(const Item& item, const ItemSource& source) {
  // The lambda holds item and source by reference, so it has to run before this method returns.
  SendEvent("itemGain", [&](AnalyticsProperties& properties) {
    properties.Add("itemTypeGain", UserPropertiesHandler::GetItemType(&item))
        .Add("itemNameGain", NameOfGain(item, source.gainedSourceType))
        .AddIfAny("itemRarityGain", GetItemRarity(&item))
        .AddIfAny("cardNation", GetItemNation(&item))
        .AddIfAny("cardType", UserPropertiesHandler::FillCardType(&item));
    FillSource(properties, source);
    // A source lootbox id may also be the id of a shop item; only then can a bonus be added.
    if (const auto shopItem = MetaServer::Config()->GetShopItem(source.sourceLootboxId))
      FillBonus(properties, *shopItem);
    properties.Add("itemAmount", item.Amount);
  });
}

void ZellAnalytics::ItemSpent(const ItemSpendInfo& itemSpent, NonItemGainType gainType,
                              const ItemSpentDetails& details) {
  SendEvent("itemSpent", [&](AnalyticsProperties& properties) {
    FillSpent(properties, itemSpent);
    properties.Add("itemTypeGain", gainType);
    // An empty id counts as no unit, which keeps it out of the lookup below.
    if (const auto& unit = details.unit; unit && !unit->id.empty()) {
      const auto& card = *MetaServer::Config()->cards.At(unit->id);
      FillCard(properties.Add("itemNameGain", unit->id), card, ToString(card.type));
      properties.Add("upgradeLevel", unit->level);
    }
    if (const auto& general = details.general; general && !general->id.empty()) {
      FillCard(properties.Add("itemNameGain", general->id), *MetaServer::Config()->generalCards.At(general->id),
               "General");
      properties.Add("upgradeLevel", general->level);
    }
    properties.AddIfAny("itemNameGain", details.gachaId);
    // An additional offer brings no id here, so it goes by a fixed name, and only the rarity tells
    // such offers apart.
    if (details.jokerRarity)
      properties.Add("itemNameGain", "AdditionalOffer").Add("itemRarityGain", details.jokerRarity);
    // The skill itself is what was gained, with its level sent as text, and cardName tells which
    // unit it belongs to.
    if (const auto& skill = details.skillPointSpendInfo)
      properties.Add("itemNameGain", skill->skillId)
          .Add("itemRarityGain", skill->rarity)
          .Add("upgradeLevel", std::to_string(skill->skillLevel))
          .Add("cardName", skill->unitId);
  });
}

void ZellAnalytics::ItemSpent(const ItemSpendInfo& itemSpent, const ShopItem& itemGain, bool isDailyOffer) {
  SendEvent("itemSpent", [&](AnalyticsProperties& properties) {
    FillSpent(properties, itemSpent);
    // Daily offers take their type from dailyOffersItems by id, others from the goods type of the
    // shop item itself.
    if (isDailyOffer)
      FillDailyOffer(properties, itemGain);
    else
      FillGoods(properties, itemGain.type);
    FillBonus(properties, itemGain);
    properties.Add("itemNameGain", itemGain.id);
  });
}

}  // namespace game
