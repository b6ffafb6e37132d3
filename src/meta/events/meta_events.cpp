/*
 * Tells the container of the meta-game's events and of the bus that carries them. Each event type
 * is registered as a singleton, and so is the bus, so that one object per type serves raise after
 * raise. A new event type of the header has to join the list here as well.
 */
#include "meta/events/meta_events.h"

#include "platform/core/container.h"
#include "protomodel/cards/common.proto.h"
#include "protomodel/matchmaking/matchmaking.proto.h"
#include "protomodel/player/profile.proto.h"
#include "protomodel/requests/requests.proto.h"
#include "protomodel/rpc/rpcBase.proto.h"

namespace game {
namespace {

// The fold over the comma operator makes one registration per type, in the order of the list; the
// builder is an ordinary argument, so a call names only the events.
template <class... Events>
void Register(ContainerBuilder& builder) {
  (builder.Register<Events>(Lifetime::Singleton).AsImplementedInterfaces(), ...);
}

}  // namespace

void RegisterMetaEvents(ContainerBuilder& builder) {
  Register<AuthenticatedEvent, UpdateRequiredEvent, MaintenanceEvent, DisconnectedEvent, ServerErrorReceivedEvent,
           ProfileChangedEvent, BattleEndEvent, RatingReceivedEvent, UnitBecameMVPEvent, LeagueRewardEvent,
           OfferPurchaseEvent, DailyQuestRefreshedEvent, InGameEventGeneratedEvent, OfferGeneratedEvent,
           PollGeneratedEvent, ObtainedNewUnitSkillEvent, ChangedUnitSkillEvent, NewUnitsReceivedEvent,
           UnitTrainedEvent, NewGeneralReceivedEvent, GeneralLevelUpedEvent, ExperienceGainedEvent,
           NationLevelGainedEvent, DailyQuestRewardsCountChangedEvent, DailyQuestRewardTakenEvent,
           LeagueRewardsCountChangedEvent, LeagueRewardTakenEvent, MarathonRewardsCountChangedEvent,
           MarathonRewardTakenEvent, HornOfPlentyFillmentChangedEvent, NewMailEvent, RatingChangedEvent,
           FriendInviteReceivedInfo, FriendAddedInfo, FriendRemovedInfo, TeamInviteReceivedInfo, TeamInviteAppliedInfo,
           TeamInviteDeclinedInfo, TeamInviteSentInfo, CustomMatchInviteReceived, LobbyChangedEvent, LobbyRemovedEvent,
           MatchFoundInfo, MatchSearchTimedOutInfo, ItemPurchaseEvent, ItemGainedEvent>(builder);
  // The bus is registered as its own type, which is how the test resolves it.
  builder.Register<MetaEventBus>(Lifetime::Singleton);
}

}  // namespace game
