#include <gmock/gmock.h>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "meta/testing/test_messages.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/routes/battle_states.h"
#include "ui/routes/card_states.h"
#include "ui/routes/hub_states.h"
#include "ui/routes/lobby_states.h"
#include "ui/routes/mail.h"
#include "ui/routes/notification_request_state.h"
#include "ui/routes/progress_states.h"
#include "ui/routes/purchases.h"
#include "ui/routes/reward_states.h"
#include "ui/routes/settings_state.h"
#include "ui/routes/shop_states.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;

template <class Parts>
std::vector<std::string> IdsOf(const Parts& parts) {
  std::vector<std::string> ids;
  for (const auto& part : parts) ids.push_back(part->id);
  return ids;
}

TEST_F(Journey, ALoginBringsTheOfferTheEventsAndTheNewsOnce) {
  const auto at = [](const std::string& path) { return ValueAt(path, *MetaServer::Profile()); };
  // Asks the backend, behind whatever the login has made the client upload.
  const auto expectEachOnce = [&] {
    Expect("MetaMainUIWindow/CustomPopupBanner");
    CheckScreen();
    const auto fetched = MetaServer::GetProfile();
    Until([&] { return fetched.IsDone(); });
    EXPECT_THAT(IdsOf(fetched.Result()->offersCollection.OrEmpty().activeOffers), ElementsAre("starter"));
    EXPECT_THAT(IdsOf(fetched.Result()->eventsCollection.OrEmpty().activeEvents),
                ElementsAre("sprint_victory", "draw_units", "draw_skins", "gacha_supplies"));
    EXPECT_EQ(at("/clientInfo/customPopups/popups"), R"({"news":{"id":"news","state":"Active"}})");
  };
  const auto started = [&] { return at("/offersCollection") + at("/eventsCollection"); };
  const auto today = [&] { return std::pair(at("/dailyQuestsSession"), at("/dailyOffers/lastGenerated")); };

  Start({.player = "climber"});
  expectEachOnce();
  const auto first = started();
  const auto [quests, dailyOffers] = today();

  Restart();
  expectEachOnce();
  EXPECT_EQ(started(), first);
  EXPECT_EQ(today(), std::pair(quests, dailyOffers));
  EXPECT_EQ(at("/info/sessionCounter"), "2");

  Restart(24h);
  expectEachOnce();
  EXPECT_EQ(started(), first);
  EXPECT_NE(today().first, quests);
  EXPECT_NE(today().second, dailyOffers);
  EXPECT_EQ(MetaServer::Profile()->dailyOffers->items.size(), 6u);
}

TEST_F(Journey, WhoeverKnowsAnOlderTutorialIsNotTaughtTheSameAgain) {
  constexpr std::int64_t kCardTrainingCame = 1'645'833'600'000;
  const struct {
    std::string isNewTutorialOn;
    std::int64_t created;
    std::vector<int> completed, credited;
  } cases[] = {
      {"false", kCardTrainingCame + 1, {1, 5}, {6, 8, 11, 12, 13}},
      {"true", kCardTrainingCame, {1}, {8}},
      {"true", kCardTrainingCame + 1, {1}, {}},
  };
  for (const auto& [isNewTutorialOn, created, completed, credited] : cases) {
    Start({.config = R"({"featureFlags": {"new_tutorial_enabled": {"isEnabled": )" + isNewTutorialOn + "}}}",
           .endsInMenu = false});
    StandIn().EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) { profile.info->created = created; });
    MetaServer::ModifyClientInfo(
        [&](auto& info) { info.completedTutorials.assign(completed.begin(), completed.end()); });
    Restart();
    std::vector<int> known;
    for (const int id : {6, 8, 11, 12, 13})
      if (MetaServer::Profile()->IsTutorialCompleted(id)) known.push_back(id);
    EXPECT_EQ(known, credited) << created;
  }
}

template <class... Routes>
std::vector<Type> TypesOf() {
  return {Type::Of<Routes>()...};
}

// A state that lacks one of its services, or isn't registered, would otherwise fail only when a player goes there.
TEST_F(Journey, EveryRouteResolves) {
  const auto routes =
      TypesOf<IRootLobbyState, ILobbyIdleState, ICustomPopupState, IMailRewardOnNewMailInMainMenuState,
              IMailRewardOnNewMailInOtherMenuState, IMailFacade, IMailGetter, IRootBattleState, IGameOverState,
              INotificationEnableRequestState, IBattleManagerState, ITeamHubState, ICustomMatchesHubState,
              IHubOpenDecorator, ISettingsState, IMetaCardsState, IUnitInfoState, IGeneralInfoState,
              ICustomizationPreviewState, IMasteryInfoState, INationInfoState, INationLevelUpState,
              IBattlePassWindowState, IBuyBattlePassState, IRatingRewardState, IInGameEventsState, INewbieMarathonState,
              IDailyRewardState, IRearSupportState, IRewardStateResolver, IRewardsDisplayer, INewUnitState,
              INewUnitSkinState, INewGeneralState, IMasteryOnboardingState, IShopState, IOffersState,
              IBuySubscriptionState, ICurrencyRefillService, IIAPPurchaser>();
  Start();
  const auto services = GlobalServices::Get<Resolver>();
  for (const auto route : routes) EXPECT_NO_THROW(services->Resolve(route)) << route.Name();
}

}  // namespace
}  // namespace game
