// The facade's senders for windows, offers, battles and progress.
#include <algorithm>

#include "framework/locators/global_services.h"
#include "meta/items/item_parser.h"
#include "meta/rules/map_selection.h"
#include "meta/server/item_traits.h"
#include "meta/server/meta_server.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/nation_name.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/requests/battle_mode_extensions.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/offer.h"
#include "protomodel/shop/offer_config.h"
#include "protomodel/skill/skill.proto.h"
#include "protomodel/tutorial/tutorial.proto.h"
#include "simulation/flow/game_state.h"
#include "simulation/scenario/need.h"
#include "telemetry/analytics/battle_analytics.h"
#include "telemetry/analytics/purchase_analytics.h"
#include "telemetry/analytics/user_properties_handler.h"
#include "telemetry/analytics/zell_analytics.h"
#include "telemetry/metrics/metric_json.h"

namespace game {
namespace {

using protomodel::shop::Offer;
using protomodel::tutorial::TutorialBattle;

// One entry of the "mvpUnit" list in battleFinish: a card and the side it fought on, seen from the
// local player.
struct MVPUnitInfo {
  std::string unit;
  std::string owner;

  void Visit(Fields& fields) {
    fields("unit", unit);
    fields("owner", owner);
  }
};

// One skill of a deck card, as written under the card's id in "skillStats".
struct UnitSkillInfo {
  std::string SkillId;
  protomodel::cards::Rarity Rarity{};
  int Level = 0;

  void Visit(Fields& fields) {
    fields("SkillId", SkillId);
    fields("Rarity", Rarity);
    fields("Level", Level);
  }
};

// Describes an offer for both ShowOffer with an Offer and OfferReceived, so a change here alters
// both events. The offer's id must be in the config.
void FillOffer(AnalyticsProperties& properties, const Offer& offer) {
  const auto config = MetaServer::Config();
  const auto offerConfig = config->GetOfferConfig(offer.id);
  // Thrown before a property is added, so an unknown offer doesn't leave a half-filled set.
  if (!offerConfig) throw KeyNotFoundException(Format("The configuration has no offer {0}.", offer.id));
  // An offer with a blank product id gets neither a product name nor store prices, only its offer
  // type and what it contains.
  if (!IsBlank(offer.productId)) {
    properties.Add("productName", offerConfig->AnalyticsPurchaseId());
    PurchaseAnalytics::FillConfigProductProperties(properties, offer.productId);
    PurchaseAnalytics::FillStoreProductPrice(properties, offer.productId);
  }
  properties.Add("offerType", offerConfig->AnalyticsOfferType());
  // A reward of exactly one item is described by that item's type and rarity. Two or more items,
  // but also a reward that parses to none, are reported as "bundle".
  if (const auto items = ItemParser::Parse(offer.reward, *config); items.size() == 1)
    properties.AddIfAny("productType", UserPropertiesHandler::GetProductType(items[0].get()))
        .AddIfAny("productRarity", GetItemRarity(items[0].get()));
  else
    properties.Add("productType", "bundle");
}

int ChatMessages() { return GlobalServices::Get<ChatMessagesTracker>()->LastChannelMessageCount(); }

// The battle stats hold the mode as a label, which has to be turned back into a mode before the
// map selection can be asked.
std::string SelectedMapId(const BattleAnalytics& battle) {
  return MapSelectionExt::GetSelectedMapId(
      protomodel::requests::BattleModeExtensions::GetBattleModeFromLabel(battle.battleMode));
}

// Lists the best card of each player who has one. With a local player on team 1, a second player
// on team 1 and a third on team 2, the owners are "player", "ally" and "enemy".
std::vector<MVPUnitInfo> MostValuableUnits(const BattleFinishData& match) {
  const auto local = std::ranges::find_if(match.players, &BattleFinishData::Player::isLocal);
  std::vector<MVPUnitInfo> units;
  for (const auto& player : match.players) {
    // The check against end comes first because local can't be dereferenced without a local
    // player. In that case nobody counts as an ally and the listed units are marked "enemy".
    const bool isAlly = local != match.players.end() && player.teamId == local->teamId;
    // The local player is on their own team too, so isLocal has to be tested before isAlly.
    if (!player.mostValuableCardId.empty())
      units.push_back({player.mostValuableCardId, player.isLocal ? "player" : isAlly ? "ally" : "enemy"});
  }
  return units;
}

// The skills of the current deck's cards, by card id.
std::string UnitSkillsJson() {
  const auto profile = MetaServer::Profile();
  JsonObjectText json;
  for (const auto& cardId : profile->GetCurrentDeckCards()) {
    std::vector<UnitSkillInfo> skills;
    // A deck card that the inventory lacks reads as an empty card with no skills.
    for (const auto& [slot, skill] : profile->inventory.OrEmpty().cards.Get(cardId).OrEmpty().skillBySlot)
      skills.push_back({skill->id, static_cast<protomodel::cards::Rarity>(skill->rarity), skill->level});
    // Cards without skills are left out rather than written with an empty list.
    if (!skills.empty()) json.Add(cardId, skills);
  }
  return json.Text();
}

// Shared by NewTutorialProgress and TutorialProgress, which each know only part of these values
// and pass neutral ones for the rest. Both therefore send the same event with the same property
// names.
void SendTutorialProgress(const std::string& stepName, const std::string& tutorialId, int chapterId,
                          TutorialBattle battleId, TutorialProgressState progress) {
  ZellAnalytics::SendEvent("tutorialProgress", [&](AnalyticsProperties& properties) {
    const auto& clientInfo = MetaServer::Profile()->clientInfo.OrEmpty();
    // Comes from the player's profile, whereas the chapterId argument goes out under its own name
    // below.
    properties.Add("chapterCompleted", clientInfo.nextTutorialChapter)
        .Add("stepName", stepName)
        .Add("stepState", progress);
    // Replays are counted per tutorial battle, so without a battle the property is left out.
    if (battleId != TutorialBattle::None) properties.Add("chapterReplay", clientInfo.chapterReplays.Get(battleId));
    properties.Add("tutorialId", tutorialId).Add("chapterId", chapterId);
  });
}

}  // namespace

// Sends the general form of the "show" event. The other Show methods send the same event name and
// are told apart by their properties, so renaming a property here splits the data between them.
void ZellAnalytics::ShowWindow(const std::string& windowName, const std::string& message, const std::string& showType,
                               const std::optional<std::string>& navigation) {
  // The lambda captures the arguments by reference, as the other senders do, so it is valid only
  // until this method returns and must not be stored.
  SendEvent("show", [&](AnalyticsProperties& properties) {
    properties.Add("screenName", windowName)
        .Add("message", message)
        .Add("showType", showType)
        .Add("navigation", navigation);
  });
}

// Same properties as ShowWindow plus the tab; keep the two in step.
void ZellAnalytics::ShowWindowWithTab(const std::string& windowName, const std::string& tabName,
                                      const std::string& message, const std::string& showType,
                                      const std::optional<std::string>& navigation) {
  SendEvent("show", [&](AnalyticsProperties& properties) {
    properties.Add("screenName", windowName)
        .Add("tab", tabName)
        .Add("message", message)
        .Add("showType", showType)
        .Add("navigation", navigation);
  });
}

// Needs an offer that the config knows, since FillOffer throws for others. The showType is fixed
// to "purchase", which ShowBattlePass uses as well.
void ZellAnalytics::ShowOffer(const Offer& offer, const std::string& context, const std::string& screenName,
                              Navigation navigation) {
  SendEvent("show", [&](AnalyticsProperties& properties) {
    FillOffer(properties, offer);
    properties.Add("screenName", screenName)
        .Add("context", context)
        .Add("showType", "purchase")
        .AddIfAny("navigation", navigation);
  });
}

// For callers that have only an impression id: it goes out as the product name, without a look
// into the config and without showType, context or navigation.
void ZellAnalytics::ShowOffer(const std::string& impressionId, const std::string& screenName) {
  SendEvent("show", [&](AnalyticsProperties& properties) {
    properties.Add("productName", impressionId).Add("screenName", screenName);
  });
}

// Doesn't go through FillOffer: the offer id itself is the product name, the product type is
// fixed, and no store price is filled in.
void ZellAnalytics::ShowBattlePass(const std::string& offerId, const std::string& productId, const std::string& context,
                                   const std::string& screenName, Navigation navigation) {
  SendEvent("show", [&](AnalyticsProperties& properties) {
    properties.Add("productName", offerId);
    PurchaseAnalytics::FillConfigProductProperties(properties, productId);
    properties.Add("screenName", screenName)
        .Add("context", context)
        .Add("showType", "purchase")
        .Add("productType", "battlePass")
        .AddIfAny("navigation", navigation);
    // An offer id that the config lacks only leaves out the offer type; the event is still sent,
    // whereas FillOffer would throw.
    if (const auto& offer = MetaServer::Config()->offers.Get(offerId))
      properties.Add("offerType", offer->analyticsOfferType);
  });
}

// The progress text goes out as "eventCurrencyAmount".
void ZellAnalytics::ShowInGameEventWindow(const std::string& windowName, const std::string& message,
                                          const std::string& showType, const std::string& progress,
                                          Navigation navigation) {
  SendEvent("show", [&](AnalyticsProperties& properties) {
    properties.Add("screenName", windowName)
        .Add("message", message)
        .Add("showType", showType)
        .AddIfAny("eventCurrencyAmount", progress)
        .AddIfAny("navigation", navigation);
  });
}

// Like the in-game event window, but with the tab fixed to "leaderboard" and no progress.
void ZellAnalytics::ShowTournamentEventWindow(const std::string& windowName, const std::string& message,
                                              const std::string& showType, Navigation navigation) {
  SendEvent("show", [&](AnalyticsProperties& properties) {
    properties.Add("screenName", windowName)
        .Add("message", message)
        .Add("showType", showType)
        .Add("tab", "leaderboard")
        .AddIfAny("navigation", navigation);
  });
}

// The general properties are reused here: the event id travels as "message" and the final place as
// "context".
void ZellAnalytics::ShowTournamentEndWindow(const std::string& eventId, int place) {
  SendEvent("show", [&](AnalyticsProperties& properties) {
    properties.Add("screenName", "ratingEventComplete")
        .Add("message", eventId)
        .Add("showType", "uiWindow")
        .Add("context", place);
  });
}

// Carries the same offer description as the "show" event, without screen, context or navigation.
void ZellAnalytics::OfferReceived(const Offer& offer) {
  SendEvent("offerReceived", [&](AnalyticsProperties& properties) { FillOffer(properties, offer); });
}

// Takes everything about the search from the shared battle stats, so it has to be called while
// they still describe the cancelled search.
void ZellAnalytics::BattleSearchCancel() {
  SendEvent("battleSearchCancel", [](AnalyticsProperties& properties) {
    const auto& battle = BattleAnalytics::BattleStats();
    properties.Add("battleMode", battle.battleMode)
        .Add("searchingTime", battle.enemySearchTimeSeconds)
        .Add("playerNation", ToMetricJson(battle.playerNation))
        .Add("allyType", battle.allyType)
        .Add("chatMessages", ChatMessages())
        .AddIfAny("mapSelected", SelectedMapId(battle));
  });
}

// The battle stats must be filled with the match before this call, since the opponent, ally, map
// and match id are read from them.
void ZellAnalytics::BattleStart() {
  SendEvent("battleStart", [](AnalyticsProperties& properties) {
    const auto& battle = BattleAnalytics::BattleStats();
    // A target below 1, such as -1, isn't a real rate and is reported as 30; a target of 60 is
    // reported as 60.
    const int frameRate = Application::TargetFrameRate();
    properties.Add("battleMode", battle.battleMode)
        .Add("searchingTime", battle.enemySearchTimeSeconds)
        .Add("mapName", battle.mapName)
        .Add("enemyId", ToMetricJson(battle.enemyId))
        .Add("enemyNation", ToMetricJson(battle.enemyNation))
        .Add("playerNation", ToMetricJson(battle.playerNation))
        .Add("enemyType", ToMetricJson(battle.enemyType))
        .Add("enemyCount", ToMetricJson(battle.enemyCount))
        .Add("allyType", battle.allyType)
        .Add("allyId", battle.allyId)
        .Add("allyNation", ToMetricJson(battle.allyNation))
        .Add("fpsSettings", frameRate < 1 ? 30 : frameRate)
        .Add("matchId", battle.matchId)
        .Add("chatMessages", ChatMessages())
        .AddIfAny("mapSelected", SelectedMapId(battle));
  });
  // Checked after the event is sent, and the profile may be null. Only a count of exactly 2 sends
  // the milestone: 1 and 3 send nothing, and a second call while the count is still 2 would send
  // it again.
  const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
  if (profile && profile->gameInfo.OrEmpty().battlesStarted == 2) EngagementEvent(EngagementEvents::battle2Start);
}

// Joins the collected battle stats with the result of the match. The skills come from the
// profile's current deck at the time of this call, so it should run before the player can change
// decks.
void ZellAnalytics::BattleFinish(BattleAnalytics& battleStats, Win win, const BattleFinishData& matchData) {
  SendEvent("battleFinish", [&](AnalyticsProperties& properties) {
    battleStats.FillInBattleProperty(properties);
    properties.Add("win", win)
        .Add("winType", matchData.reason)
        .AddIfAny("mapSelected", SelectedMapId(battleStats))
        .Add("mapSignals", BattleAnalytics::BattleStats().MapSignalsJson())
        .Add("mvpUnit", ToMetricJson(MostValuableUnits(matchData)))
        .Add("skillStats", UnitSkillsJson());
  });
  // The milestones compare for equality, so each depends on this method being called while the
  // count is exactly 2 or 6; a count that jumps from 1 to 3 skips the first one.
  const int completed = UserPropertiesHandler::GetCompletedBattlesCount();
  if (completed == 6) EngagementEvent(EngagementEvents::battle6Finished);
  if (completed == 2) EngagementEvent(EngagementEvents::battle2Finished);
}

// The nation is sent by name, not as the enum's number.
void ZellAnalytics::CardLevelUpgrade(const std::string& cardName, const std::string& cardType,
                                     protomodel::cards::Nation cardNation, int upgradeLevel,
                                     CardLevelUpgradeType upgradeType) {
  SendEvent("cardLevelUp", [&](AnalyticsProperties& properties) {
    properties.Add("cardName", cardName)
        .Add("upgradeLevel", upgradeLevel)
        .Add("cardNation", protomodel::cards::NationName(cardNation))
        .Add("cardType", cardType)
        .Add("upgradeType", upgradeType);
  });
}

// Has a chapter and possibly a battle, but no tutorial id, which is sent as an empty text.
void ZellAnalytics::NewTutorialProgress(const std::string& tutorialStepName, int chapterId, TutorialBattle battleId,
                                        TutorialProgressState progress) {
  SendTutorialProgress(tutorialStepName, "", chapterId, battleId, progress);
}

// The counterpart for tutorials known by id: the chapter is sent as 0, and passing None for the
// battle keeps "chapterReplay" out of the event.
void ZellAnalytics::TutorialProgress(const std::string& tutorialStepName, simulation::TutorialId tutorialId,
                                     TutorialProgressState progress) {
  SendTutorialProgress(tutorialStepName, Format("{0}", tutorialId), 0, TutorialBattle::None, progress);
}

void ZellAnalytics::UpdateFriends(const std::string& updateType, const std::string& invitationType,
                                  const std::string& friendId) {
  SendEvent("updateFriends", [&](AnalyticsProperties& properties) {
    properties.Add("updateType", updateType).AddIfAny("invitationType", invitationType).Add("friendId", friendId);
  });
}

void ZellAnalytics::AdsWatched(int retryCount, const std::string& placement, std::optional<double> revenue,
                               const Pairs& additionalParams) {
  SendEvent("adsWatched", [&](AnalyticsProperties& properties) {
    properties.Add("retryCount", retryCount).Add("placement", placement).AddIfAny("revenue", revenue);
    // The properties set above win over the caller's extras: an additional "placement" is dropped
    // and doesn't replace or duplicate the one already there.
    for (const auto& [key, value] : additionalParams)
      if (!properties.Find(key)) properties.Add(key, value);
  });
}

}  // namespace game
