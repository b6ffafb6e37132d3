/*
 * Gathers what is known of the player, the account and the device into one property set, and names
 * the kinds of items for reports. GetUserProperties may run before the profile and configuration
 * are there; it then works on an empty profile, so that the same properties are built with neutral
 * values. The linked account and the advertising id arrive separately, are kept for the whole
 * process, and are read when the properties are next built. The item methods are independent of
 * this and test an item's class in a fixed order.
 */
#include "telemetry/analytics/user_properties_handler.h"

#include <algorithm>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "meta/config/cached_config_manager.h"
#include "meta/server/meta_server.h"
#include "net/settings/server_settings.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/device/device.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/nation_name.h"
#include "protomodel/config/config.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/subscription/subscription.proto.h"
#include "services/settings/settings_controller.h"
#include "telemetry/metrics/metric_json.h"
#include "telemetry/metrics/tech_metric_event_factory.h"

namespace game {
namespace {

using protomodel::cards::Nation;
using protomodel::common::CurrencyId;
using protomodel::config::Config;
using protomodel::player::Profile;

// Shared by the whole process: SetLinkedAccount writes it and GetUserProperties reads it. Empty is
// reported as "Guest".
std::optional<protomodel::social::SocialNetworkType> s_linkedAccount;

// The figures of one nation. Visit gives the keys under which they stand in the nationInfo JSON,
// so renaming one changes the report. A level of -1 remains when there is no profile, whereas a
// real nation has at least 1.
struct NationData {
  int level = -1;
  int rating = 0;
  int battles = 0;

  void Visit(Fields& fields) {
    fields("level", level);
    fields("rating", rating);
    fields("battles", battles);
  }
};

// The figures of the enabled nations as JSON, and a separate copy of the top one. Its defaults are
// what gets reported while the profile or configuration is missing.
struct NationSummary {
  JsonObjectText json;
  Nation topNation = Nation::NoNation;
  NationData top;
};

// The top nation is the one with the highest level. The current deck's nation wins a tie.
NationSummary SummariseNations(Profile& profile, const Config& config) {
  const auto dataOf = [&](Nation nation) {
    // A nation the player hasn't begun counts as level 1, which keeps it apart from the -1 for no
    // data.
    return NationData{std::max(1, profile.LevelByNation(nation)), profile.RatingByNation(nation),
                      profile.BattlesByNation(nation)};
  };
  // The selected nation is the first candidate even if it isn't among the enabled ones. It then
  // can be the top one without appearing in the JSON.
  NationSummary summary{.topNation = profile.SelectedNation(), .top = dataOf(profile.SelectedNation())};
  // This is a copy, so sorting leaves the configuration as it was. The sorted order makes the JSON
  // independent of the order in the configuration.
  auto nations = config.common.OrEmpty().nationsEnabled;
  std::ranges::sort(nations);
  for (const auto nation : nations) {
    const auto data = dataOf(nation);
    summary.json.Add(protomodel::cards::NationName(nation), data);
    // Equal levels don't take over, and that is how the current nation wins a tie. With the
    // selected nation at 5, another at 5 is passed over and one at 6 replaces it. Among others of
    // the same level, the first in sorted order stays.
    if (data.level <= summary.top.level) continue;
    summary.top = data;
    summary.topNation = nation;
  }
  return summary;
}

std::string GetTimestamp(DateTime utc) { return FormatTimestamp(utc, 3); }

// Gives an empty optional when the condition is false. The value is computed before the call in
// either case, so its expression must be valid even then, as with the timestamp of a subscription
// end of 0.
template <class T>
std::optional<T> OnlyIf(bool condition, T value) {
  return condition ? std::optional(std::move(value)) : std::nullopt;
}

}  // namespace

AnalyticsProperties UserPropertiesHandler::GetUserProperties() {
  // An empty profile that outlives each call, so the references below can be bound to it as well
  // as to the real one.
  static const Profile s_nobody;
  const auto held = MetaServer::ProfileThatAvailableAfterInitialize();
  const auto config = MetaServer::ConfigThatAvailableAfterInitialize();
  // Both are needed, since the league and the nations are worked out from the two together. With
  // one missing, the player's fields come from the empty profile.
  const bool isKnown = held && config;
  // This and the references taken from it point into what `held` holds, so `held` must stay in
  // scope until the properties are filled.
  const auto& profile = isKnown ? *held : s_nobody;
  const auto& info = profile.info.OrEmpty();
  const auto& gameInfo = profile.gameInfo.OrEmpty();
  const auto& clientInfo = profile.clientInfo.OrEmpty();
  const auto nations = isKnown ? SummariseNations(*held, *config) : NationSummary();
  // An empty profile has a creation time of 0, which would be reported as 1970. The current time
  // is given instead.
  const auto created =
      isKnown ? FromEpochMilli(info.created) : GlobalServices::Get<ITimeService>()->GetCurrentUtcTime();
  const auto subscriptionEnd = profile.subscription.OrEmpty().endTime;
  const bool isBeta = GlobalServices::Get<ServerSettings>()->Server() == ServerType::Beta;
  const std::vector<std::string> systems(clientInfo.launchedOnOS.begin(), clientInfo.launchedOnOS.end());

  AnalyticsProperties properties;
  // Values that would mislead when unknown, such as the player's tag or a subscription's end, are
  // wrapped in OnlyIf or another optional, while counters simply show 0. battleCount and configTag
  // look at the profile or the configuration alone and can be filled while the rest is still
  // unknown. memoryAllocated is in units of 1 << 20 bytes, so 314572800 bytes become 300.
  properties.Add("is_debug", false)
      .AddIfAny("launchedOnOS", OnlyIf(isKnown, Join(systems, ",")))
      .Add("nationInfo", nations.json.Text())
      .Add("appActiveTime", TechMetricEventFactory::GetAppActiveTimeMinutes())
      .Add("sessionNumber", info.sessionCounter)
      .Add("battleCount", GetCompletedBattlesCount())
      .Add("battleStarted", gameInfo.battlesStarted)
      .Add("battleWin", gameInfo.battlesWon)
      .Add("device", GetDevice())
      .Add("gaid", AdvertisingIdHolder::Instance().Id())
      .Add("tokensBalance", profile.currencies.Get(CurrencyId::Tokens))
      .Add("coinsBalance", profile.currencies.Get(CurrencyId::Coins))
      .Add("contractsBalance", profile.currencies.Get(CurrencyId::Contracts))
      .Add("cosmeticTicketsBalance", profile.currencies.Get(CurrencyId::CosmeticsTickets))
      .Add("accountCreated", GetTimestamp(created))
      .Add("linkedAccount", s_linkedAccount ? ToString(*s_linkedAccount) : "Guest")
      .Add("league", isKnown ? profile.LeagueIdx(*config) : 0)
      .Add("maxLeague", profile.leagues.OrEmpty().highestLeague)
      .Add("memoryAllocated", static_cast<double>(Device::ResidentBytes()) / (1 << 20))
      .Add("moneySpent", gameInfo.priceOfPurchases)
      .Add("purchaseCount", static_cast<double>(gameInfo.purchasesCount))
      .Add("userName", info.name)
      .Add("subscriptionEndDate", OnlyIf(subscriptionEnd > 0, GetTimestamp(FromEpochMilli(subscriptionEnd))))
      .Add("subscriptionType",
           OnlyIf(!clientInfo.lastPurchasedSubscription.empty(), clientInfo.lastPurchasedSubscription))
      .Add("ratingMaxNation", nations.top.rating)
      .Add("levelMaxNation", nations.top.level)
      .Add("battleMaxNation", nations.top.battles)
      .Add("nameMaxNation", protomodel::cards::NationName(nations.topNation))
      .Add("ratingOverall", profile.RatingTotalCurrent())
      .Add("gameLanguage", SettingsController::Language())
      .Add("systemMemorySize", Device::MemoryInMegabytes())
      .Add("configTag", config ? std::optional(config->tag) : std::nullopt)
      .Add("userTag", OnlyIf(isKnown, info.playerTag))
      .Add("clientVersion", (isBeta ? "beta_" : "") + Application::Version())
      .Add("configHashes", GlobalServices::Get<ICachedConfigManager>()->UsedHashesByConfigIdSerialized())
      .Add("gaUserCountry", info.country);
  return properties;
}

void UserPropertiesHandler::SetLinkedAccount(std::optional<protomodel::social::SocialNetworkType> network) {
  s_linkedAccount = network;
}

const std::string& UserPropertiesHandler::GetDevice() {
  // The model is asked for once, at the first call, and the returned reference stays valid
  // afterwards.
  static const auto device = Device::Model();
  return device;
}

// Victories and defeats are added up, so a battle that was started but not counted as either isn't
// included. Without a profile the result is 0.
int UserPropertiesHandler::GetCompletedBattlesCount() {
  const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
  return profile ? profile->gameInfo.OrEmpty().battlesWon + profile->gameInfo.OrEmpty().battlesLost : 0;
}

// The first matching class wins, and null is `undefined`. A joker counts as the card it can stand
// for: generalCard with the rarity Generals, unitCard otherwise. ItemType::joker is therefore not
// returned.
UserPropertiesHandler::ItemType UserPropertiesHandler::GetItemType(const Item* item) {
  if (!item) return ItemType::undefined;
  if (item->As<MapItem>()) return ItemType::map;
  if (item->As<UnitSkinItem>()) return ItemType::unitSkin;
  if (item->As<LootboxItem>()) return ItemType::lootbox;
  if (item->As<CardShardItem>()) return ItemType::unitCard;
  if (item->As<GeneralItem>()) return ItemType::generalCard;
  if (item->As<CurrencyItem>()) return ItemType::currency;
  if (item->As<SubscriptionDay>()) return ItemType::subscription;
  if (item->As<MasteryPointItem>()) return ItemType::masteryPoints;
  if (const auto* const joker = item->As<JokerItem>())
    return joker->Rarity == protomodel::cards::Rarity::Generals ? ItemType::generalCard : ItemType::unitCard;
  return item->As<MasteryJokerItem>() ? ItemType::masteryJoker : ItemType::undefined;
}

// Names differ from GetItemType in places: a ListItem is a "bundle", an event pass has a name, and
// a currency is reported by its own id in lower case. Jokers and mastery items have no branch here
// and give an empty optional, as null does.
std::optional<std::string> UserPropertiesHandler::GetProductType(const Item* item) {
  if (!item) return std::nullopt;
  if (item->As<MapItem>()) return "map";
  if (item->As<UnitSkinItem>()) return "unitSkin";
  if (item->As<ListItem>()) return "bundle";
  if (item->As<LootboxItem>()) return "lootbox";
  if (item->As<CardShardItem>()) return "unitCard";
  if (item->As<GeneralItem>()) return "generalCard";
  if (item->As<CurrencyItem>()) return ToLower(item->Id);
  if (item->As<SubscriptionDay>()) return "subscription";
  if (item->As<EventPassItem>()) return "eventPass";
  return std::nullopt;
}

// A general needs no lookup. A unit card takes its type from the configuration, and one that isn't
// found there gives an empty optional, like an item that is no card.
std::optional<std::string> UserPropertiesHandler::FillCardType(const Item* item) {
  if (item && item->As<GeneralItem>()) return "General";
  if (!item || !item->As<CardShardItem>()) return std::nullopt;
  const auto& card = MetaServer::Config()->cards.Get(item->Id);
  return card ? std::optional(ToString(card->type)) : std::nullopt;
}

// Up to 15 days is a week, 16 to 90 a month, and 91 or more a year. Zero and negative counts also
// give "Week".
std::string UserPropertiesHandler::SubscriptionDaysToName(std::int64_t days) {
  return days < 16 ? "Week" : days <= 90 ? "Month" : "Year";
}

AdvertisingIdHolder& AdvertisingIdHolder::Instance() {
  static AdvertisingIdHolder instance;
  return instance;
}

void AdvertisingIdHolder::OnAdvertisingIdentifierReceived(std::string advertisingId, bool trackingEnabled,
                                                          const std::string& errorMsg) {
  // The new id replaces the old one even if it is empty or came with an error; the other two
  // arguments are just logged. The log line reads _id because advertisingId has been moved from.
  _id = std::move(advertisingId);
  LoggerOf<AdvertisingIdHolder>().Information("Received advertisingId {0} {1} {2}", _id, trackingEnabled, errorMsg);
}

}  // namespace game
