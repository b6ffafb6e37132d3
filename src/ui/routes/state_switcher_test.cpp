/*
 * Checks to which state each call of the switcher leads, and what becomes of a request that nobody
 * takes at once. Follow subscribes to one of the observer's events and runs the instruction it
 * gets in a state machine; the fake states write their name and payload into s_heard, so one
 * string shows event, flags, state and payload. Requests that have to wait are offered again as
 * frames run, so those tests drive the frame loop by hand. The string is shared, so every test
 * empties it when it reads it.
 */
#include "ui/routes/legacy_state_switcher.h"

#include <gmock/gmock.h>

#include "framework/controllers_tree/controller_registration.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/locators/battle_services.h"
#include "framework/testing/test_log.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/lobby/lobby.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/offer.h"
#include "ui/routes/battle_menu_state.h"
#include "ui/routes/lobby_states.h"
#include "ui/routes/progress_states.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

std::string s_heard;

// FakeState::OnStart picks one of these by the type of the payload, so a fake for a state with a
// new payload type needs an overload here.
std::string Text(const EmptyPayloadType&) { return ""; }
// Notes only whether there is an initial state. GoToLobby gives none, hence "False" in the table
// of routes.
std::string Text(const RootLobbyStatePayload& p) { return Format("{0}", p.InitialState != nullptr); }
std::string Text(const GameOverStatePayload& p) { return Format("{0}, {1}", p.IsReopening, p.LocalPlayerId); }
std::string Text(const SettingsStatePayload& p) { return ToString(p.Mode); }
std::string Text(const GeneralInfoPayload& p) { return p.GeneralId; }
std::string Text(const UnitInfoPayload& p) {
  return Format("{0}, {1}, {2}, {3}", p.CardId, p.SkinId, p.HighlightMasteryButton, p.Source);
}
// Looks at the first reward alone, so the case in the table passes just one.
std::string Text(const CustomizationPreviewPayload& p) {
  return Format("{0}, {1}", p.Rewards.at(0).SkinId, p.Rewards.at(0).Chance.value());
}
std::string Text(const BattlePassStatePayload& p) {
  return Format("{0}, {1}, {2}", p.BlockId, p.OpenOnRewardsPage, p.OpenOnQuestsPage);
}
std::string Text(const BuyBattlePassPayload& p) { return Format("{0}, {1}", p.source, p.offerId); }
std::string Text(const RatingRewardPayload& p) {
  return Format("{0}, {1}, {2}, {3}", p.canShowGrowthFundPopup, p.rewardId, p.leagueId, p.growthFundId);
}
std::string Text(const InGameEventsPayload& p) { return Format("{0}, {1}", p.GameEventsUIWindowMode, p.ActiveEventId); }
std::string Text(const ShopStatePayload& p) {
  return Format("{0}, {1}, {2}, {3}", p.source, p.group, p.sourceItemId, p.navigation);
}
// A callback can't be compared as text, so only its presence is noted.
std::string Text(const OfferWrappedData& p) {
  return Format("{0}, {1}, {2}, {3}", p.Model->id, p.Source.Name(), p.UnloadModel,
                p.CallBeforeHideOfferView != nullptr);
}

// Stands in for a real state: it writes down what it was started with and leaves at once. Follow
// reads the result of the run straight away, so a fake must finish without waiting for anything.
template <class State>
class FakeState final : public Implements<State> {
 public:
  Task<> OnStart(typename State::Payload payload, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    // The name is that of the interface, not of the fake, so a request for "fox" reads
    // IGeneralInfoState(fox).
    s_heard += Format("{0}({1})", Type::Of<State>().Name(), Text(payload));
    return CompletedTask();
  }
  // Exit leaves the machine without a next state, which ends the run that Follow has started.
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    return FromResult(StateMachineInstruction::Exit);
  }
};

// The fold makes one registration for each state in the pack, with the interface as the key and
// its fake behind it.
template <class... States>
void RegisterFakes(ContainerBuilder& builder) {
  (RegisterController<States, FakeState<States>>(builder), ...);
}

// The config knows "starter" and "expired", the profile holds "unknown" and "starter". So only
// "starter" is found in both, and each of the other two fails one of the switcher's checks.
std::shared_ptr<Resolver> BuildServices() {
  const auto config = std::make_shared<protomodel::config::Config>();
  config->offers["starter"].Set();
  config->offers["expired"].Set();
  const auto profile = std::make_shared<protomodel::player::Profile>();
  for (const auto* const id : {"unknown", "starter"})
    profile->offersCollection.Set().activeOffers.emplace_back().Set().id = id;
  ContainerBuilder builder;
  builder.RegisterInstance(std::make_shared<protomodel::config::GetConfig>([config] { return config; }));
  // Each call gives the same profile object, so a test that changes it changes what the switcher
  // sees.
  builder.RegisterInstance(std::make_shared<protomodel::player::GetProfile>([profile] { return profile; }));
  RegisterStateSwitcher(builder);
  RegisterFakes<IRootLobbyState, ILobbyIdleState, IRootBattleState, IGameOverState, ISettingsState, IBattleMenuState,
                IMetaCardsState, IUnitInfoState, IGeneralInfoState, ICustomizationPreviewState, IBattlePassWindowState,
                IBuyBattlePassState, IRatingRewardState, IInGameEventsState, IShopState, IBuySubscriptionState,
                IOffersState>(builder);
  return builder.Build();
}

// Notes how the request has come, and has a machine follow it.
Subscription Follow(ScreenRequests& requests, std::string name) {
  // The name tells in the text which event was raised, since the same state could be asked for
  // through several.
  return requests.Subscribe([name](InstructionPtr instruction) {
    s_heard += name + ": ";
    // The flags come in a fixed order before the state. "child: hasty IOffersState(...)" thus also
    // says that the request was not to be left out of the history.
    if (instruction->IgnoreInHistoryRequested()) s_heard += "unlisted ";
    if (instruction->DontAwaitStopAndDisposeRequested()) s_heard += "hasty ";
    // The machine below gets the inner instruction, so its fake runs as any other does. GoToBattle
    // reads "state: outer IRootBattleState()".
    if (const auto outer = instruction->NestedInstruction()) {
      s_heard += "outer ";
      instruction = outer;
    }
    // A new machine for each request keeps one route from affecting the next.
    const auto machine =
        ControllersTreeBootstrap::Create<StateMachinePayload, InstructionPtr>(New<StateMachineController>());
    RunToDispose(machine, StateMachinePayload(instruction), {}).Result();
    // True takes the request. A listener that returns false refuses it, as the closing state does
    // in a later test.
    return true;
  });
}

TEST(StateSwitcherTest, RoutesLeadToTheirStates) {
  auto& log = TestLog::Install();
  // Errors left by an earlier test would break the exact list that is expected at the end.
  log.Clear();
  const auto services = BuildServices();
  const auto observer = services->Resolve<ILegacyStateSwitcherObserver>();
  const Subscription listeners[] = {
      Follow(observer->OnStateRequested, "state"),
      Follow(observer->OnRunChildrenStateRequested, "child"),
      Follow(observer->OnGameOverStateRequested, "game over"),
      Follow(observer->OnLobbyStateRequested, "lobby"),
      Follow(observer->OnSettingsRequested, "settings"),
  };
  // The type is never defined. It is only declared here for its name, which has to appear in the
  // texts of the offers.
  const auto window = Type::Of<struct MainMenu>();

  auto& to = *services->Resolve<ILegacyStateSwitcher>();
  // The cases run in order on the same services. A gap between commas is a payload field that was
  // left empty, such as SkinId in the case of the tank. The last two expect silence, as their
  // offers are refused with an error.
  const std::pair<std::function<void()>, std::string> cases[] = {
      {[&] { to.GoToState(GoTo<IMetaCardsState>(services)); }, "state: IMetaCardsState()"},
      {[&] { to.GoToReveal(GoTo<IMetaCardsState>(services)); }, "state: IMetaCardsState()"},
      {[&] { to.GoToRevealRunAsChild(GoTo<IMetaCardsState>(services)); }, "child: IMetaCardsState()"},
      {[&] { to.GoToLobby(); }, "lobby: IRootLobbyState(False)"},
      {[&] { to.GoToLobbyIdle(); }, "lobby: ILobbyIdleState()"},
      {[&] { to.GoToBattle(); }, "state: outer IRootBattleState()"},
      {[&] { to.GoToGameOverWindow(nullptr, 3); }, "game over: IGameOverState(False, 3)"},
      {[&] { to.GoToSettings(SettingsMode::Game); }, "settings: IBattleMenuState()"},
      {[&] { to.GoToSettings(SettingsMode::Meta); }, "settings: ISettingsState(Meta)"},
      {[&] { to.GoToMetaCards(); }, "state: IMetaCardsState()"},
      {[&] { to.GoToUnitInfo({}, "tank", true, "deck"); }, "state: IUnitInfoState(tank, , True, deck)"},
      {[&] { to.GoToGeneralInfo("fox"); }, "state: IGeneralInfoState(fox)"},
      {[&] { to.GoToCustomizationPreview({{"winter", 0.25}}); }, "state: ICustomizationPreviewState(winter, 0.25)"},
      {[&] { to.GoToBattlePass(true, 7); }, "state: IBattlePassWindowState(7, True, False)"},
      {[&] { to.GoToBuyBattlePass("banner"); }, "state: unlisted IBuyBattlePassState(banner, )"},
      {[&] { to.GoToLeagueRewardsState(true, "chest", "gold"); }, "state: IRatingRewardState(True, chest, gold, )"},
      {[&] { to.GoToDraw("spring"); }, "state: IInGameEventsState(Draw, spring)"},
      {[&] { to.GoToShop(ShopGroup::Bank, "gems", NavigationType::icon, "menu"); },
       "state: IShopState(menu, Bank, gems, icon)"},
      {[&] { to.GoToSubscription(); }, "state: IBuySubscriptionState()"},
      {[&] { to.GoToOffer("starter", window, false, true, false, [] {}); },
       "state: unlisted IOffersState(starter, MainMenu, True, True)"},
      {[&] { to.GoToOffer("starter", window, true, false, true, nullptr); },
       "child: hasty IOffersState(starter, MainMenu, False, False)"},
      {[&] { to.GoToOffer("unknown", window, false, false, false, nullptr); }, ""},
      {[&] { to.GoToOffer("expired", window, false, false, false, nullptr); }, ""},
  };
  for (const auto& [go, expected] : cases) {
    // No frame is run: where a listener is subscribed, the request is heard before the call
    // returns.
    go();
    // Taking the text out leaves the next case with an empty one.
    EXPECT_EQ(std::exchange(s_heard, {}), expected);
  }
  // The order is that of the table, and the exact match also proves that no other route has logged
  // an error.
  EXPECT_THAT(log.Errors(),
              ElementsAre("Failed to find offer config for action: unknown", "Offer expired is not active"));
  services->Dispose();
}

// It is asked for only once, and the battle's state may just be giving way to another.
TEST(StateSwitcherTest, TheWayOutOfABattleWaitsForWhoeverHearsIt) {
  TestLog::Install().Clear();
  const auto services = BuildServices();
  const auto observer = services->Resolve<ILegacyStateSwitcherObserver>();
  // Nobody listens yet, so neither of the two requests can be taken at once.
  services->Resolve<ILegacyStateSwitcher>()->GoToGameOverWindow(nullptr, 3);
  services->Resolve<ILegacyStateSwitcher>()->GoToMetaCards();
  FrameLoop::RunFrame({});
  const Subscription listeners[] = {Follow(observer->OnStateRequested, "state"),
                                    Follow(observer->OnGameOverStateRequested, "game over")};
  // Both events have a listener by now, yet only the end of the battle is heard: it has outlived
  // the frame without listeners, and the request for the cards has been given up.
  FrameLoop::RunFrame({});
  EXPECT_EQ(std::exchange(s_heard, {}), "game over: IGameOverState(False, 3)");
  // The request that was given up leaves a trace with the name of its state.
  EXPECT_THAT(TestLog::Install().Text(), HasSubstr("No state follows the request for IMetaCardsState"));
  services->Dispose();
}

// Between two screens nobody hears it. Where the game starts in a battle, it mustn't reach the first screen after that.
TEST(StateSwitcherTest, TheWayIntoABattleWaitsForTheNextScreen) {
  const auto services = BuildServices();
  const auto observer = services->Resolve<ILegacyStateSwitcherObserver>();
  // Both passes use the same services, so a request left over from the first would be heard in the
  // second, which expects silence.
  for (const bool isInBattle : {false, true}) {
    services->Resolve<ILegacyStateSwitcher>()->GoToBattle();
    FrameLoop::RunFrame({});
    if (isInBattle) {
      // A listener for the end of the battle is the sign that a battle is running. One frame with
      // it is enough for the waiting request to be dropped. The subscription ends with this block,
      // before the screen begins to listen.
      const auto battle = Follow(observer->OnGameOverStateRequested, "game over");
      FrameLoop::RunFrame({});
    }
    const auto screen = Follow(observer->OnStateRequested, "state");
    FrameLoop::RunFrame({});
    EXPECT_EQ(std::exchange(s_heard, {}), isInBattle ? "" : "state: outer IRootBattleState()");
  }
  services->Dispose();
}

// Otherwise the next one would be over as soon as it has begun.
TEST(StateSwitcherTest, ABattlesResultGoesWithTheBattle) {
  const auto services = BuildServices();
  BattleServices::Initialize();
  // Asked for while the battle's services exist and heard by nobody, so it is still waiting when
  // they go.
  services->Resolve<ILegacyStateSwitcher>()->GoToGameOverWindow(nullptr, 3);
  BattleServices::DeInitialise();
  const auto nextBattle =
      Follow(services->Resolve<ILegacyStateSwitcherObserver>()->OnGameOverStateRequested, "game over");
  // The second frame would also catch a request that arrives one frame late.
  FrameLoop::RunFrame({});
  FrameLoop::RunFrame({});
  EXPECT_EQ(std::exchange(s_heard, {}), "");
  services->Dispose();
}

// What the player has gained is shown once the state that is closing has gone. A click that comes too late is
// forgotten.
TEST(StateSwitcherTest, TheUppermostStateDecidesWhetherItFollows) {
  const auto services = BuildServices();
  const auto observer = services->Resolve<ILegacyStateSwitcherObserver>();
  const auto below = Follow(observer->OnStateRequested, "state below");
  // Subscribed last, so it is the uppermost and is asked first. Its refusal is final for that
  // moment: the state below isn't asked, although it would accept.
  auto closing = observer->OnStateRequested.Subscribe([](const auto&) { return false; });
  // Both requests are refused, but with different results: the one for the cards is lost, while
  // the one made by GoToReveal is kept.
  services->Resolve<ILegacyStateSwitcher>()->GoToMetaCards();
  services->Resolve<ILegacyStateSwitcher>()->GoToReveal(GoTo<IGeneralInfoState>(services, {"fox"}));
  FrameLoop::RunFrame({});
  EXPECT_EQ(std::exchange(s_heard, {}), "");
  closing.End();
  FrameLoop::RunFrame({});
  FrameLoop::RunFrame({});
  // With the closing state gone, the one below is the uppermost. It hears of the fox alone, which
  // shows that the cards didn't wait.
  EXPECT_EQ(std::exchange(s_heard, {}), "state below: IGeneralInfoState(fox)");
  services->Dispose();
}

TEST(StateSwitcherTest, WhatOnePlayerHasGainedIsNotShownToTheNext) {
  const auto services = BuildServices();
  // Held back, as no state listens yet. The id of the profile then changes, and a reveal that was
  // asked for under the former id must not be shown.
  services->Resolve<ILegacyStateSwitcher>()->GoToReveal(GoTo<IGeneralInfoState>(services, {"fox"}));
  (*services->Resolve<protomodel::player::GetProfile>())()->info.Set().id = "next";
  // Subscribed only after the change, so that what it hears is decided by the id alone.
  const auto screen = Follow(services->Resolve<ILegacyStateSwitcherObserver>()->OnStateRequested, "state");
  FrameLoop::RunFrame({});
  FrameLoop::RunFrame({});
  EXPECT_EQ(std::exchange(s_heard, {}), "");
  services->Dispose();
}

}  // namespace
}  // namespace game
