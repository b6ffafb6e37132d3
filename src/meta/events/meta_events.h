// Events of the meta-game for its screens, rules and analytics. The events travel on one bus:
//
//   MetaServer::Subscribe<ProfileChangedEvent>(this, &MainMenu::OnProfileChanged);
//
// A handler that needs an event for longer than its own call copies it.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "framework/events/dispatcher.h"
#include "meta/items/item.h"

namespace protomodel::cards {
// The fixed underlying type makes the enum usable by value without its generated header. It has to
// be the same as in the definition, or the two declarations clash.
enum class Nation : std::int32_t;
}
namespace protomodel::config {
struct Config;
}
namespace protomodel::events {
struct InGameEvent;
}
namespace protomodel::lobby {
struct Lobby;
}
namespace protomodel::matchmaking {
enum class MatchmakingRegion : std::int32_t;
}
namespace protomodel::player {
enum class PlayerStatus : std::int32_t;
struct IProfile;
struct Profile;
struct ProfilePreview;
}  // namespace protomodel::player
namespace protomodel::poll {
struct Poll;
}
namespace protomodel::requests {
enum class BattleMode : std::int32_t;
}
namespace protomodel::rpc {
enum class RpcErrorType : std::int32_t;
}
namespace protomodel::shop {
struct Item;
struct Offer;
}  // namespace protomodel::shop

namespace game {

class ContainerBuilder;

// The base that MetaEventBus is instantiated with; an event gets it through MetaEvent.
class IMetaServerEvent : public Implements<IDispatchableEvent> {};

using MetaEventBus = Dispatcher<IMetaServerEvent>;

// Makes the bus and its events known to the container.
void RegisterMetaEvents(ContainerBuilder& builder);

// Fills an event and raises it, without waiting for its handlers.
template <class E, class... Values>
void Raise(MetaEventBus& bus, Values&&... values) {
  // Get hands out the bus's own object of type E, and Setup overwrites its fields and returns it
  // as E, so Invoke sees the concrete type. Nothing of the outcome comes back to the caller.
  bus.Invoke(bus.Get<E>().Setup(std::forward<Values>(values)...)).Forget();
}

// An event with fields lists them in Values(), in the order in which Setup takes them.
template <class E>
class MetaEvent : public Implements<IMetaServerEvent> {
 public:
  // Takes either no values, which leaves the fields alone, or exactly one per entry of Values();
  // another count doesn't compile, since the two tuples would differ in size.
  template <class... Values>
  E& Setup(Values&&... values) {
    auto& event = static_cast<E&>(*this);
    // Values() returns a tuple of references, so assigning to that temporary writes into the
    // fields. Each value is converted on assignment: for a team invite, a literal becomes a
    // std::string and a shared_ptr to ProfilePreview becomes one to const IProfile. Rvalues are
    // moved.
    if constexpr (sizeof...(Values) > 0) event.Values() = std::forward_as_tuple(std::forward<Values>(values)...);
    return event;
  }

  // Puts the fields listed in Values() back to value-initialized ones: empty string, 0, null
  // pointer, no matter what default the member declares. This also lets go of the profiles and
  // lobbies that the event held. A field left out of Values() would carry its old value into the
  // next raise.
  void Reset() override {
    // Events without fields have no Values(), and for them this does nothing.
    if constexpr (requires(E& event) { event.Values(); })
      std::apply([](auto&... value) { ((value = std::remove_reference_t<decltype(value)>{}), ...); },
                 static_cast<E&>(*this).Values());
  }

 private:
  // With the constructor private and E a friend, only E itself can be built on MetaEvent<E>. The
  // static_casts above rely on that: a class that named another event as E by mistake couldn't be
  // constructed.
  friend E;
  MetaEvent() = default;
};

// The connection and logins

// Logged in, also again after the connection was lost.
class AuthenticatedEvent final : public MetaEvent<AuthenticatedEvent> {
 public:
  // The event shares these objects with whoever raised it; copying the event copies pointers, not
  // the profile.
  std::shared_ptr<protomodel::player::Profile> profile;
  std::shared_ptr<protomodel::config::Config> config;
  std::shared_ptr<protomodel::lobby::Lobby> lobby;  // of the player's team, if any
  // Setup takes the profile, the configuration and the lobby in this order. It needs all three, so
  // a player without a team gets an explicit null for the lobby.
  auto Values() { return std::tie(profile, config, lobby); }
};

// The backend doesn't accept this version of the client.
class UpdateRequiredEvent final : public MetaEvent<UpdateRequiredEvent> {};

class MaintenanceEvent final : public MetaEvent<MaintenanceEvent> {
 public:
  std::int64_t estimatedEndTime = 0;  // Unix milliseconds
  auto Values() { return std::tie(estimatedEndTime); }
};

class DisconnectedEvent final : public MetaEvent<DisconnectedEvent> {};

// A call was refused, or had no answer.
class ServerErrorReceivedEvent final : public MetaEvent<ServerErrorReceivedEvent> {
 public:
  protomodel::rpc::RpcErrorType errorType{};
  auto Values() { return std::tie(errorType); }
};

// The player

// Comes after nearly every operation, also after one that failed.
class ProfileChangedEvent final : public MetaEvent<ProfileChangedEvent> {
 public:
  std::shared_ptr<protomodel::player::Profile> profile;
  auto Values() { return std::tie(profile); }
};

class BattleEndEvent final : public MetaEvent<BattleEndEvent> {
 public:
  bool win = false;
  int streak = 0;  // after the battle
  auto Values() { return std::tie(win, streak); }
};

class RatingReceivedEvent final : public MetaEvent<RatingReceivedEvent> {
 public:
  protomodel::cards::Nation nation{};
  int amount = 0;
  auto Values() { return std::tie(nation, amount); }
};

class UnitBecameMVPEvent final : public MetaEvent<UnitBecameMVPEvent> {
 public:
  std::string CardId;
  auto Values() { return std::tie(CardId); }
};

class LeagueRewardEvent final : public MetaEvent<LeagueRewardEvent> {
 public:
  std::string recordId;  // of the reward that was taken
  auto Values() { return std::tie(recordId); }
};

class OfferPurchaseEvent final : public MetaEvent<OfferPurchaseEvent> {
 public:
  std::string offerId;
  auto Values() { return std::tie(offerId); }
};

class DailyQuestRefreshedEvent final : public MetaEvent<DailyQuestRefreshedEvent> {};

class InGameEventGeneratedEvent final : public MetaEvent<InGameEventGeneratedEvent> {
 public:
  // A copy of the event has its own list, but shares the objects in it.
  std::vector<std::shared_ptr<protomodel::events::InGameEvent>> items;
  auto Values() { return std::tie(items); }
};

class OfferGeneratedEvent final : public MetaEvent<OfferGeneratedEvent> {
 public:
  std::vector<std::shared_ptr<protomodel::shop::Offer>> offers;
  auto Values() { return std::tie(offers); }
};

class PollGeneratedEvent final : public MetaEvent<PollGeneratedEvent> {
 public:
  std::vector<std::shared_ptr<protomodel::poll::Poll>> polls;
  auto Values() { return std::tie(polls); }
};

class ObtainedNewUnitSkillEvent final : public MetaEvent<ObtainedNewUnitSkillEvent> {};

class ChangedUnitSkillEvent final : public MetaEvent<ChangedUnitSkillEvent> {};

// What a new profile has over the one before it

class NewUnitsReceivedEvent final : public MetaEvent<NewUnitsReceivedEvent> {
 public:
  // One string for one unit, despite the plural in the class name, so several new units take
  // several raises.
  std::string newUnit;
  auto Values() { return std::tie(newUnit); }
};

class UnitTrainedEvent final : public MetaEvent<UnitTrainedEvent> {
 public:
  std::string CardId;
  auto Values() { return std::tie(CardId); }
};

class NewGeneralReceivedEvent final : public MetaEvent<NewGeneralReceivedEvent> {
 public:
  std::string newGeneral;
  auto Values() { return std::tie(newGeneral); }
};

class GeneralLevelUpedEvent final : public MetaEvent<GeneralLevelUpedEvent> {
 public:
  std::string CardId;
  auto Values() { return std::tie(CardId); }
};

class ExperienceGainedEvent final : public MetaEvent<ExperienceGainedEvent> {
 public:
  std::int64_t exp = 0;
  // A plain int, unlike the Nation of the neighbouring events: a scoped enum doesn't convert by
  // itself, so who raises this with one has to cast it.
  int nation = 0;
  auto Values() { return std::tie(exp, nation); }
};

class NationLevelGainedEvent final : public MetaEvent<NationLevelGainedEvent> {
 public:
  int startLevel = 0;
  int finalLevel = 0;
  protomodel::cards::Nation nation{};
  auto Values() { return std::tie(startLevel, finalLevel, nation); }
};

class DailyQuestRewardsCountChangedEvent final : public MetaEvent<DailyQuestRewardsCountChangedEvent> {
 public:
  int amount = 0;  // ready to take
  auto Values() { return std::tie(amount); }
};

class DailyQuestRewardTakenEvent final : public MetaEvent<DailyQuestRewardTakenEvent> {};

class LeagueRewardsCountChangedEvent final : public MetaEvent<LeagueRewardsCountChangedEvent> {
 public:
  int amount = 0;
  auto Values() { return std::tie(amount); }
};

class LeagueRewardTakenEvent final : public MetaEvent<LeagueRewardTakenEvent> {};

class MarathonRewardsCountChangedEvent final : public MetaEvent<MarathonRewardsCountChangedEvent> {
 public:
  int amount = 0;
  auto Values() { return std::tie(amount); }
};

class MarathonRewardTakenEvent final : public MetaEvent<MarathonRewardTakenEvent> {};

class HornOfPlentyFillmentChangedEvent final : public MetaEvent<HornOfPlentyFillmentChangedEvent> {
 public:
  int amount = 0;
  auto Values() { return std::tie(amount); }
};

class NewMailEvent final : public MetaEvent<NewMailEvent> {
 public:
  std::string parcelId;
  auto Values() { return std::tie(parcelId); }
};

class RatingChangedEvent final : public MetaEvent<RatingChangedEvent> {
 public:
  int rating = 0;  // of all nations together
  auto Values() { return std::tie(rating); }
};

// Friends, teams and the search for a game

class FriendInviteReceivedInfo final : public MetaEvent<FriendInviteReceivedInfo> {
 public:
  // A ProfilePreview can be passed here, as the test does for team invites; const keeps handlers
  // to reading.
  std::shared_ptr<const protomodel::player::IProfile> profile;
  auto Values() { return std::tie(profile); }
};

class FriendAddedInfo final : public MetaEvent<FriendAddedInfo> {
 public:
  std::shared_ptr<const protomodel::player::IProfile> friendPreview;
  auto Values() { return std::tie(friendPreview); }
};

class FriendRemovedInfo final : public MetaEvent<FriendRemovedInfo> {
 public:
  std::string friendId;
  auto Values() { return std::tie(friendId); }
};

class TeamInviteReceivedInfo final : public MetaEvent<TeamInviteReceivedInfo> {
 public:
  std::string teamId;
  std::shared_ptr<const protomodel::player::IProfile> profile;
  auto Values() { return std::tie(teamId, profile); }
};

class TeamInviteAppliedInfo final : public MetaEvent<TeamInviteAppliedInfo> {
 public:
  // A concrete ProfilePreview, not the interface, so a pointer to IProfile is refused at compile
  // time: the conversion goes only from derived to base.
  std::shared_ptr<const protomodel::player::ProfilePreview> preview;
  std::shared_ptr<protomodel::lobby::Lobby> lobby;
  auto Values() { return std::tie(preview, lobby); }
};

class TeamInviteDeclinedInfo final : public MetaEvent<TeamInviteDeclinedInfo> {
 public:
  std::shared_ptr<const protomodel::player::ProfilePreview> profile;
  auto Values() { return std::tie(profile); }
};

class TeamInviteSentInfo final : public MetaEvent<TeamInviteSentInfo> {
 public:
  std::shared_ptr<const protomodel::player::IProfile> profile;
  protomodel::player::PlayerStatus status{};
  std::string teamId;
  auto Values() { return std::tie(profile, status, teamId); }
};

class CustomMatchInviteReceived final : public MetaEvent<CustomMatchInviteReceived> {
 public:
  std::string roomId;
  protomodel::requests::BattleMode mode{};
  std::shared_ptr<const protomodel::player::IProfile> profilePreview;
  auto Values() { return std::tie(roomId, mode, profilePreview); }
};

class LobbyChangedEvent final : public MetaEvent<LobbyChangedEvent> {
 public:
  std::shared_ptr<protomodel::lobby::Lobby> lobby;  // null when the player has none any more
  int maxWaitingTimeSec = 0;
  auto Values() { return std::tie(lobby, maxWaitingTimeSec); }
};

class LobbyRemovedEvent final : public MetaEvent<LobbyRemovedEvent> {};

class MatchFoundInfo final : public MetaEvent<MatchFoundInfo> {
 public:
  // Two strings in a row: roomName goes first, and swapped arguments would still compile.
  std::string roomName;
  std::string roomMasterId;
  protomodel::matchmaking::MatchmakingRegion roomRegion{};
  auto Values() { return std::tie(roomName, roomMasterId, roomRegion); }
};

class MatchSearchTimedOutInfo final : public MetaEvent<MatchSearchTimedOutInfo> {};

// What the player has got and paid

class ItemPurchaseEvent final : public MetaEvent<ItemPurchaseEvent> {
 public:
  std::shared_ptr<const protomodel::shop::Item> purchased;
  int purchasedAmount = 0;
  bool dailyOffer = false;
  auto Values() { return std::tie(purchased, purchasedAmount, dailyOffer); }

  // Hides the Setup of MetaEvent, so Raise<ItemPurchaseEvent> ends up here too, with all three
  // arguments required. An amount of 0 counts as one piece: Setup(item, 0, false) stores a
  // purchasedAmount of 1, while 3 stays 3.
  ItemPurchaseEvent& Setup(std::shared_ptr<const protomodel::shop::Item> item, int amount, bool isDailyOffer) {
    // The qualified name picks the template of the base; a bare Setup would call this very
    // function again without end.
    return MetaEvent::Setup(std::move(item), amount == 0 ? 1 : amount, isDailyOffer);
  }
};

// Where items came from.
struct ItemSource {
  // One byte per value, numbered by position from None = 0. A new source put in the middle would
  // shift the numbers of those after it, which matters wherever they are stored or sent as
  // numbers.
  enum class SourceType : std::uint8_t {
    None,
    BattlePass,
    Match,
    Rating,
    Purchase,
    Survey,
    DeepLink,
    JoinUs,
    NewbieMarathon,
    DailyLogin,
    AghanimDailyReward,
    AghanimCouponRedeemed,
    HornOfPlenty,
    AdminPanel,
    DailyQuestMilestone,
    Quest,
    Reinforcement,
    Bank,
    DailyOffer,
    Gift,
    GachaEventReward,
    SprintEventReward,
    GrowthFund,
    Trial,
    X2AdRewards,
    SpecialMechanics,
    CurrencyExchange,
    JokerExchange,
    FtueChapter,
    BattlePassAllRewards,
    RatingEventComplete,
    Customization,
    MasteryJokerExchange,
    AghanimLoyaltyProgram,
    AghanimRewardPointsPurchase,
  };

  enum class QuestType : std::uint8_t { None, DailyQuest, WeeklyQuest, NewbieMarathon };
  struct QuestInfo {
    std::string id;  // or the number of the marathon's day
    QuestType type = QuestType::None;
  };
  struct BattlePassInfo {
    std::string id;
    int level = 0;  // 0 for all
    bool premiumBranch = false;
    int battlePassCount = 0;
  };
  // There is no None here: the optional below tells whether there is an event at all, and a
  // default-made info reads as GachaEvent.
  enum class InGameEventType : std::uint8_t { GachaEvent, SprintEvent, DrawEvent };
  struct InGameEventInfo {
    InGameEventType type = InGameEventType::GachaEvent;
    std::string id;
    // Kept as text, like the points below, so a handler that calculates with them has to parse
    // them and be ready for an empty string.
    std::string attemptCount;
    std::string currentPoints;
  };
  struct TournamentEventInfo {
    std::string id;
    int place = 0;
  };

  // ItemSource stays an aggregate: callers fill it by position, as in
  // ItemSource{SourceType::Match}, or by designated names, which C++ wants in the order of
  // declaration. A constructor would break both ways, and reordering the fields could break
  // either.
  SourceType gainedSourceType = SourceType::None;
  std::string sourceLootboxId;
  // Nothing ties these optionals to gainedSourceType: the test sends a quest's data with the type
  // left at None. A handler checks has_value() before it reads one.
  std::optional<BattlePassInfo> sourceBPInfo;
  std::optional<QuestInfo> sourceQuestInfo;
  std::optional<InGameEventInfo> sourceInGameEventInfo;
  std::optional<TournamentEventInfo> sourceTournamentEventInfo;
};

class ItemGainedEvent final : public MetaEvent<ItemGainedEvent>, public ItemSource {
 public:
  Items gainedItems;
  // The cast ties the whole ItemSource part as one value, so Setup takes two arguments, the items
  // and a source. Assigning it replaces all the optionals, so a quest's data from an earlier raise
  // can't stay behind in one that is about a match.
  auto Values() { return std::tie(gainedItems, static_cast<ItemSource&>(*this)); }
};

}  // namespace game
