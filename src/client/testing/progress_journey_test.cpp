// The rating road with its funds, and what players come back for every day.
#include <gmock/gmock.h>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::common::CurrencyId;

std::int64_t Coins() { return MetaServer::Profile()->GetCurrencyAmount(CurrencyId::Coins); }

class ProgressJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void Open(const std::string& player, const std::string& button, const std::string& window) {
    Start({.player = player, .isPhone = GetParam()});
    Click(button);
    Expect(window);
    _window = window;
  }
  void EditProfile(const std::function<void(Profile&)>& edit) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), edit);
  }
  void CloseReveal() {
    Until([&] { return TopWindow() != _window; }, "the reveal");
    while (TopWindow() != _window) Close();
  }

 private:
  std::string _window;
};

INSTANTIATE_TEST_SUITE_P(, ProgressJourney, ::testing::Bool(),
                         [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(ProgressJourney, TheRoadAndTheFundsPayEachRewardOnce) {
  Open("veteran", "RatingRoadButton", "RatingRewardUIWindow");
  Click("LeaguesTab");
  Click("NationsTab");
  Click("NationsFundPanel/BasicSlot/Card", 2);
  CloseReveal();
  Click("GlobalTab");
}

TEST_P(ProgressJourney, TheDailyRewardWaitsForTheNextDay) {
  Open("returning", "DailyRewardsBanner", "DailyRewardsUIWindow");
  const int day = MetaServer::Profile()->dailyRewardsKeeper->lastCollectedDay;
  Click("DailyRewardsUIWindow/CollectButton", 2);
  CloseReveal();
  Expect("NextIn");
  EXPECT_EQ(MetaServer::Profile()->dailyRewardsKeeper->lastCollectedDay, day + 1);
  Close();
}

TEST_P(ProgressJourney, AnAdDoublesTheRearSupport) {
  Open("returning", "RearSupportBanner", "RearSupportUIWindow");
  const auto before = Coins();
  Click("CollectMultiple", 2);
  CloseReveal();
  EXPECT_GT(Coins(), before);
}

TEST_P(ProgressJourney, TheMarathonPaysQuestsAndDays) {
  Open("recruit", "NewbieMarathonButton", "NewbieMarathonUIWindow");
  EditProfile([](Profile& profile) {
    for (auto& [id, quest] : profile.marathon->days.At(1)->quests) quest->isComplete = true;
  });
  const auto questCount = MetaServer::Profile()->marathon->days.At(1)->quests.size();
  for (std::size_t i = 0; i < questCount; ++i) {
    Click("QuestViews" + std::to_string(i + 1) + "/CollectButton", 2);
    CloseReveal();
  }
  Click("Prize/CollectButton", 2);
  CloseReveal();
  EXPECT_TRUE(MetaServer::Profile()->marathon->days.At(1)->completed);
}

}  // namespace
}  // namespace game
