/*
 * Raises events on a bus built by the real registration and looks at them from both sides, at what
 * a handler kept and at the bus's own object afterwards, to pin down that events are reused, reset
 * and assigned in full.
 */
#include "meta/events/meta_events.h"

#include <gmock/gmock.h>

#include "platform/core/container.h"
#include "protomodel/player/profile_preview.h"

namespace game {
namespace {

class Friends final : public Object {
 public:
  // Copies the event, because the bus's own object is back at its defaults once the raise is over.
  void OnTeamInvite(const TeamInviteReceivedInfo& event) { kept = event; }
  void OnItemsGained(const ItemGainedEvent& event) { hasQuest = event.sourceQuestInfo.has_value(); }

  TeamInviteReceivedInfo kept;
  bool hasQuest = false;
};

TEST(MetaEventsTest, AreUsedAgainAndCopiedByWhoKeepsThem) {
  ContainerBuilder builder;
  RegisterMetaEvents(builder);
  const auto bus = builder.Build()->Resolve<MetaEventBus>();
  const auto friends = New<Friends>();
  bus->Subscribe<TeamInviteReceivedInfo>(friends.get(), &Friends::OnTeamInvite);
  bus->Subscribe<ItemGainedEvent>(friends.get(), &Friends::OnItemsGained);

  Raise<TeamInviteReceivedInfo>(*bus, "team", std::make_shared<protomodel::player::ProfilePreview>());
  EXPECT_EQ(bus->Get<TeamInviteReceivedInfo>().teamId, "");
  EXPECT_EQ(friends->kept.teamId, "team");
  EXPECT_TRUE(friends->kept.profile);

  Raise<ItemGainedEvent>(*bus, Items(), ItemSource{.sourceQuestInfo = ItemSource::QuestInfo{"quest"}});
  EXPECT_TRUE(friends->hasQuest);
  // Sets the source type alone; the quest of the raise before must not shine through.
  Raise<ItemGainedEvent>(*bus, Items(), ItemSource{ItemSource::SourceType::Match});
  EXPECT_FALSE(friends->hasQuest);

  EXPECT_EQ(bus->Get<ItemPurchaseEvent>().Setup(nullptr, 0, false).purchasedAmount, 1);
}

}  // namespace
}  // namespace game
