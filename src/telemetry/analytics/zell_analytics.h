// The facade of product events. Screens and services call its static senders:
//
//   ZellAnalytics::ShowWindow("dailyQuests", "", "uiWindow");
//
// Events wait in a stash until the player is logged in. A sender never fails: it logs what went wrong and skips the
// event. Before start-up has installed the facade, senders do nothing. Purchases are in purchase_analytics.h.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/core/event.h"
#include "platform/tasks/task.h"
#include "telemetry/analytics/analytics_properties.h"
#include "telemetry/analytics/engagement_events.h"
#include "telemetry/analytics/navigation_type.h"

namespace protomodel::cards {
enum class Nation : std::int32_t;
enum class Rarity : std::int32_t;
}  // namespace protomodel::cards
namespace protomodel::shop {
struct Item;
struct Offer;
}  // namespace protomodel::shop
namespace protomodel::tutorial {
enum class TutorialBattle : std::int32_t;
}

namespace game {

namespace simulation {
enum class DefeatReason : std::int32_t;
enum class TutorialId : std::int32_t;
}  // namespace simulation

class AnalyticsProvider;
class AttributionData;
class ContainerBuilder;
class IFirstRunChecker;
class IMessageQueuePublisher;
class Item;
class ItemGainedEvent;
class MetaEventsToAnalyticsBridge;
struct BattleAnalytics;
struct ItemSource;
struct TransactionData;
enum class Win : std::uint8_t;

enum class CardLevelUpgradeType : std::uint8_t { Training, Mastery };
enum class TutorialProgressState : std::uint8_t { Completed, Skipped, SelfCompleted };

// The contexts in which offers are shown.
struct AnalyticConstants {
  static constexpr auto smallLobbyOfferSlotPlacement = "lobbyBanner";
  static constexpr auto shopBigOfferSlotPlacement = "shop";
  static constexpr auto offerOnStartPlacement = "OfferSender";
};

// Facts that the end of a battle reports beside the battle's record.
struct BattleFinishData {
  struct Player {
    std::string mostValuableCardId;  // may be empty
    int teamId = 0;
    bool isLocal = false;
  };

  simulation::DefeatReason reason{};
  std::vector<Player> players;
};

enum class ItemSpendItemType : std::uint8_t { undefined, unitCard, unitMastery, generalCard, currency };

struct ItemSpendInfo {
  std::string id;  // a currency's name or a card's id
  int amount = 0;
  ItemSpendItemType type = ItemSpendItemType::undefined;
};

// The gain of a spending that has bought no item.
enum class NonItemGainType : std::uint8_t {
  Undefined,
  UnitMastery,
  UnitTraining,
  GeneralLvlUp,
  RefreshDailyOffers,
  BattlePassLvl,
  GachaEvent,
  ChangeNickname,
  Jokers,
  SkillPurchase,
  SkillLevelUpgrade,
  SkillRarityUpgrade,
  Spin,
  SpinReroll,
};

struct ItemSpentLvlUp {
  std::string id;
  int level = 0;  // that was reached
};

struct SkillPointSpendInfo {
  std::string unitId;
  std::string skillId;
  protomodel::cards::Rarity rarity{};
  int skillLevel = 0;
};

// A caller sets one of them at most.
struct ItemSpentDetails {
  std::optional<ItemSpentLvlUp> unit;
  std::optional<ItemSpentLvlUp> general;
  std::string gachaId;
  std::optional<protomodel::cards::Rarity> jokerRarity;
  std::optional<SkillPointSpendInfo> skillPointSpendInfo;
};

class ZellAnalytics final : public Implements<IDisposable> {
 public:
  using Fill = std::function<void(AnalyticsProperties&)>;
  using Navigation = std::optional<NavigationType>;
  using Pairs = std::vector<std::pair<std::string, std::string>>;

  ZellAnalytics(std::vector<std::shared_ptr<AnalyticsProvider>> providers,
                std::shared_ptr<IFirstRunChecker> firstRunChecker, std::shared_ptr<IMessageQueuePublisher> publisher,
                std::shared_ptr<AttributionData> attribution);

  void SetupSingleton();
  // Waits for the login, delivers the stash and sends the launch events. `describeLaunch` adds to "launchAnyTime".
  Task<> InitializeAndSendLoginEvent(Fill describeLaunch);
  void Dispose() override;

  // Sends the global user properties and what `fill` adds to them.
  static void SendEvent(const std::string& key, const Fill& fill);
  // A bare name from EngagementEvents, which the message queue doesn't get.
  static void EngagementEvent(const std::string& eventName);
  static void SendEngagementEventOnce(const std::string& eventName);  // once for each profile
  static bool IsEventSent(const std::string& eventName);
  static void SendTransaction(const TransactionData& data);
  static void Flush();
  // Raised for every event when it is sent, before the stash and the sinks see it.
  static Event<const std::string&, const AnalyticsProperties&>& Sends();

  // Windows and offers
  static void ShowWindow(const std::string& windowName, const std::string& message, const std::string& showType,
                         const std::optional<std::string>& navigation = {});
  static void ShowWindowWithTab(const std::string& windowName, const std::string& tabName, const std::string& message,
                                const std::string& showType, const std::optional<std::string>& navigation = {});
  static void ShowOffer(const protomodel::shop::Offer& offer, const std::string& context, const std::string& screenName,
                        Navigation navigation = {});
  static void ShowOffer(const std::string& impressionId, const std::string& screenName);
  static void ShowBattlePass(const std::string& offerId, const std::string& productId, const std::string& context,
                             const std::string& screenName, Navigation navigation = {});
  static void ShowInGameEventWindow(const std::string& windowName, const std::string& message,
                                    const std::string& showType, const std::string& progress,
                                    Navigation navigation = {});
  static void ShowTournamentEventWindow(const std::string& windowName, const std::string& message,
                                        const std::string& showType, Navigation navigation = {});
  static void ShowTournamentEndWindow(const std::string& eventId, int place);
  static void OfferReceived(const protomodel::shop::Offer& offer);

  // Battles. The first two report the current record.
  static void BattleSearchCancel();
  static void BattleStart();
  static void BattleFinish(BattleAnalytics& battleStats, Win win, const BattleFinishData& matchData);

  // Progress
  static void CardLevelUpgrade(const std::string& cardName, const std::string& cardType,
                               protomodel::cards::Nation cardNation, int upgradeLevel,
                               CardLevelUpgradeType upgradeType);
  static void NewTutorialProgress(const std::string& tutorialStepName, int chapterId,
                                  protomodel::tutorial::TutorialBattle battleId, TutorialProgressState progress);
  static void TutorialProgress(const std::string& tutorialStepName, simulation::TutorialId tutorialId,
                               TutorialProgressState progress);
  static void UpdateFriends(const std::string& updateType, const std::string& invitationType,
                            const std::string& friendId);
  static void AdsWatched(int retryCount, const std::string& placement, std::optional<double> revenue,
                         const Pairs& additionalParams);

  // Items. What the meta server raises as events is reported without a call.
  static void ItemGain(const ItemGainedEvent& source);
  static void ItemGain(const Item& item, const ItemSource& source);
  static void ItemSpent(const ItemSpendInfo& itemSpent, NonItemGainType gainType, const ItemSpentDetails& details = {});
  static void ItemSpent(const ItemSpendInfo& itemSpent, const protomodel::shop::Item& itemGain, bool isDailyOffer);

 private:
  struct EventData {
    std::string key;
    AnalyticsProperties properties;
    bool isEngagement = false;
  };

  void Send(EventData event);
  void InitProviders();  // for the player who is logged in

  const std::vector<std::shared_ptr<AnalyticsProvider>> _providers;
  const std::shared_ptr<IFirstRunChecker> _firstRunChecker;
  const std::shared_ptr<IMessageQueuePublisher> _publisher;
  const std::shared_ptr<AttributionData> _attribution;
  const std::shared_ptr<MetaEventsToAnalyticsBridge> _metaEventsBridge;
  std::vector<EventData> _stash;
  bool _isInitialized = false;
  std::string _userId;  // whom the sinks know
  CancellationTokenSource _appQuitTokenSource;
};

// The facade, its sinks and their services.
void RegisterProductAnalytics(ContainerBuilder& builder);

}  // namespace game
