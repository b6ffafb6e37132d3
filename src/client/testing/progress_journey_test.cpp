// The rating road with its funds, and what players come back for every day.
#include <gmock/gmock.h>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "client/testing/rewards.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "ui/routes/reward_states.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::common::CurrencyId;

std::int64_t Coins() { return MetaServer::Profile()->GetCurrencyAmount(CurrencyId::Coins); }

class ProgressJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void Open(const std::string& player, const std::string& button, const std::string& window) {
    CountedReveals::s_count = 0;
    Start({.player = player, .isPhone = GetParam(), .services = [](ContainerBuilder& builder) {
             builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
           }});
    Click(button);
    Expect(window);
  }
  void EditProfile(const std::function<void(Profile&)>& edit) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), edit);
  }
  void ExpectReveals(int count) { CountedReveals::Expect(*this, count); }
};

INSTANTIATE_TEST_SUITE_P(, ProgressJourney, ::testing::Bool(),
                         [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(ProgressJourney, TheRoadAndTheFundsPayEachRewardOnce) {
  Open("veteran", "RatingRoadButton", "RatingRewardUIWindow");
  Wait(2s);
  if (Find("GrowthFundPopupView")) Close();  // the road offers a fund now and then
  Click("LeaguesTab");
  CheckScreen();
  Click("NationsTab");
  Click("NationsFundPanel/BasicSlot/Card", 2);
  ExpectReveals(1);
  Click("GlobalTab");
}

TEST_P(ProgressJourney, TheDailyRewardWaitsForTheNextDay) {
  Open("returning", "DailyRewardsBanner", "DailyRewardsUIWindow");
  const int day = MetaServer::Profile()->dailyRewardsKeeper->lastCollectedDay;
  Click("DailyRewardsUIWindow/CollectButton", 2);
  ExpectReveals(1);
  Expect("NextIn");
  EXPECT_EQ(MetaServer::Profile()->dailyRewardsKeeper->lastCollectedDay, day + 1);
  Close();
}

TEST_P(ProgressJourney, AnAdDoublesTheRearSupport) {
  Open("returning", "RearSupportBanner", "RearSupportUIWindow");
  const auto before = Coins();
  Click(GetParam() ? "CollectMultiple" : "Buttons/Collect", 2);  // only phones have ads
  if (GetParam()) ClickText("Agree");
  ExpectReveals(1);
  EXPECT_EQ(Coins() - before, GetParam() ? 400 : 200);
}

TEST_P(ProgressJourney, TheMarathonPaysQuestsAndDays) {
  Open("recruit", "NewbieMarathonButton", "NewbieMarathonUIWindow");
  EditProfile([](Profile& profile) {
    for (auto& [id, quest] : profile.marathon->days.At(1)->quests) quest->isComplete = true;
  });
  const auto questCount = MetaServer::Profile()->marathon->days.At(1)->quests.size();
  for (std::size_t i = 0; i < questCount; ++i) {
    Click("QuestViews" + std::to_string(i + 1) + "/CollectButton", 2);
    ExpectReveals(static_cast<int>(i) + 1);
  }
  Click("Prize/CollectButton", 2);
  ExpectReveals(static_cast<int>(questCount) + 1);
  EXPECT_TRUE(MetaServer::Profile()->marathon->days.At(1)->completed);
}

}  // namespace
}  // namespace game
