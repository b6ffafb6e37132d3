// A screen that runs another state on top of itself, as for the reveal of a reward.
#include <algorithm>
#include <utility>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "client/testing/rewards.h"
#include "client/testing/seen_objects.h"
#include "features/mastery/mastery_popups.h"
#include "features/shop/confirm_purchase.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/locators/global_services.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "ui/items/higher_services.h"
#include "ui/popups/critical_popups.h"
#include "ui/routes/card_states.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/purchases.h"
#include "ui/routes/reward_states.h"
#include "ui/routes/social.h"
#include "ui/states/child_states.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// What the test and the two states tell each other.
struct Script {
  // Each run of the child watches the task of the source that lies here when it starts. A source
  // can be completed only once, so the test puts a new one here before every round.
  TaskCompletionSource<InstructionPtr> childEnd;
  TaskCompletionSource<InstructionPtr> screenEnd;
  // Once cancelled it stays so, and nothing renews it. Any child run afterwards would end at its
  // first wait.
  CancellationTokenSource cancellation;
  // Set while Parent runs and null otherwise. The test starts children through it, and also reads
  // from it whether the screen has opened or ended.
  std::function<Task<InstructionPtr>()> runChild;
  // Raised when a child begins to execute, so a run that was turned away leaves it as it was.
  int childrenStarted = 0;
};

class Child final : public Implements<IMasteryInfoState> {
 public:
  explicit Child(std::shared_ptr<Script> script) : _script(std::move(script)) {}

  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    ++_script->childrenStarted;
    // The task is taken before the first wait. This run keeps to its own source even when the test
    // puts another in the script.
    const auto end = _script->childEnd.Task();
    // The source knows nothing of the token, so the wait is what cancellation ends. When the
    // source completes instead, awaiting it below returns the instruction or throws the failure.
    co_await WaitUntil([&] { return end.IsDone(); }, token);
    co_return co_await end;
  }

 private:
  const std::shared_ptr<Script> _script;
};

class Parent final : public Implements<IMetaCardsState> {
 public:
  Parent(std::shared_ptr<Script> script, std::shared_ptr<ChildStates> childStates, std::shared_ptr<Resolver> resolver)
      : _script(std::move(script)), _childStates(std::move(childStates)), _resolver(std::move(resolver)) {}

  Task<InstructionPtr> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken) override {
    // Holds a plain this and the children handed to this run of the state, so it may be called
    // only while the state lasts. The token is fetched anew with each call.
    _script->runChild = [this, children] {
      return _childStates->Run(GoTo<IMasteryInfoState>(_resolver), children, _script->cancellation.Token());
    };
    // Takes back the function above when the state's resources are released. It keeps the script
    // itself and not this, so it doesn't depend on Parent still being there.
    resources->Attach([script = _script] { script->runChild = nullptr; });
    return _script->screenEnd.Task();
  }

 private:
  const std::shared_ptr<Script> _script;
  const std::shared_ptr<ChildStates> _childStates;
  const std::shared_ptr<Resolver> _resolver;
};

TEST_F(Journey, AScreenRunsOneChildAtATimeHoweverThatEnds) {
  const auto script = std::make_shared<Script>();
  // Cancellation has to stay last, because its source serves all rounds and can't be reset.
  const std::pair<const char*, std::function<void()>> endings[] = {
      {"going back", [&] { script->childEnd.TrySetResult(StateMachineInstruction::GoBack); }},
      {"a failure", [&] { script->childEnd.TrySetException(std::make_exception_ptr(Exception("The child fails."))); }},
      {"cancellation", [&] { script->cancellation.Cancel(); }},
  };
  // With these registrations the button for troops leads to Parent, and GoTo<IMasteryInfoState> to
  // Child. Both get the one script that the test holds too.
  Start({.services = [script](ContainerBuilder& builder) {
    builder.RegisterInstance(script);
    RegisterController<Child>(builder);
    RegisterController<Parent>(builder);
  }});
  AllowError("The child fails.");
  Click("TroopsButton");
  Until([&] { return script->runChild != nullptr; }, "the screen");

  for (const auto& [name, end] : endings) {
    SCOPED_TRACE(name);
    // In the second and third rounds the old source may already be completed, and a child would
    // end with that result at once.
    script->childEnd = {};
    script->childrenStarted = 0;
    const auto child = script->runChild();
    // The first child is still running, so this call has to come back finished without starting
    // another. No frame passes before the count is read: the first child must have begun within
    // its own call.
    EXPECT_TRUE(script->runChild().IsDone());
    EXPECT_EQ(script->childrenStarted, 1);
    end();
    Until([&] { return child.IsDone(); }, "the child's end");
    // Takes note of the error without judging it. Whether the child went back, failed or was
    // cancelled, the round asks only that it is over and that the next one can start.
    static_cast<void>(child.Error());
  }
  script->screenEnd.TrySetResult(StateMachineInstruction::GoBack);
  Until([&] { return script->runChild == nullptr; }, "the screen's end");
}

// The window of crates, once it is loaded, opens sooner than the shop's.
TEST_F(Journey, WhatWaitsForAScreenComesOnceThatIsOpen) {
  Start({.player = "veteran"});
  for (const std::string screen : {kMenu, "ShopUIWindow"}) {
    SCOPED_TRACE(screen);
    if (screen != kMenu) Click("ShopButton");
    // Nothing waits for the shop between the click and this call, so the rewards can be asked for
    // while it is still opening.
    GlobalServices::Get<IRewardsDisplayer>()->Show(
        {.reward = "lootbox_large#1", .addedItems = ItemParser::Parse("Coins#10", *MetaServer::Config())}, true);
    TakeRewards(*this, screen);
  }
}

// What has been paid for elsewhere may arrive while a screen waits for the backend.
TEST_F(Journey, ARevealWaitsForTheEndOfAnother) {
  Start({.player = "veteran"});
  Click("BattlePassButton");
  // Set before the click, so that the call for the pass's rewards is the one held up. Other
  // methods are answered as usual.
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::TakeAllBattlePassRewards);
  Click("BattlePassCollectAllButton");
  // The rewards from elsewhere must come while the call is pending. Shown sooner, they would only
  // precede the click's effect.
  Until([this] { return StandIn().HasMetTrouble(); }, "the call");
  GlobalServices::Get<IRewardsDisplayer>()->Show({.addedItems = ItemParser::Parse("Coins#10", *MetaServer::Config())},
                                                 true);
  // Compares whole texts, so "10" isn't found in "100" or "10 coins".
  const auto expectCoins = [this](const std::string& amount) {
    Until([&] { return std::ranges::count(Texts("RewardReceiveUIWindow"), amount) > 0; }, amount);
  };
  expectCoins("10");
  // From here the late answer may come. The waiting widget goes with it, and the second after that
  // gives the pass's reveal time to push in. That "10" is still there shows that it waits its
  // turn.
  StandIn().SetTrouble(Backend::Trouble::None);
  ExpectGone("UIWaitingServerWidget");
  Wait(1s);
  expectCoins("10");
  // Ends the first reveal, and only now may the 600 from the pass appear.
  PressAt({300, 200});
  expectCoins("600");
  EXPECT_FALSE(Find("BuyBattlePassUIWindow"));  // which the pass offers when the player has seen what he has got
  TakeRewards(*this, "BuyBattlePassUIWindow");
}

TEST_F(Journey, WhatLiesOverAScreenOpensOnceAndEndsWithIt) {
  constexpr auto kScreen = "MetaCardsUIWindow";
  constexpr auto kNext = "ShopUIWindow";
  const struct {
    const char* window;
    std::function<void()> open;
    const char* closes = "";  // empty: the close key
  } covers[] = {
      {"LootboxContentsUIWindow", [] { GlobalServices::Get<ILootboxContentsWindow>()->Open("lootbox_large"); }},
      {"UIMasteryEventFoundPopup", [] { mastery::TryShowMasteryEventFoundPopup({"event", nullptr}).Forget(); }},
      {"FriendsProfileUIWindow",
       [] { GlobalServices::Get<ISocialWindows>()->OpenProfile({MetaServer::Profile()}).Forget(); }},
      {"BuyCurrencyWindow",
       [] {
         GlobalServices::Get<ICurrencyRefillService>()
             ->CheckAndRefill(protomodel::common::CurrencyId::Tokens, 1'000'000, true)
             .Forget();
       },
       "BuyCurrencyWindow/Back"},
      {"ConfirmPurchaseUIWindow",
       [] {
         UIServiceCritical::Get<ConfirmPurchaseUIWindow>()->Logic()->ShowNotEnoughMoneyState(true);
         UIServiceCritical::Show(Type::Of<ConfirmPurchaseUIWindow>(), true).Forget();
       }},
  };
  Start({.player = "veteran"});
  Click("TroopsButton");
  Expect(kScreen);
  for (const auto& cover : covers) {
    SCOPED_TRACE(cover.window);
    // Each window is opened for two rounds: first it is closed, which uncovers the screen, then
    // the player is led to the shop, which has to take the window along.
    for (const std::string_view end : {"closed", "left"}) {
      // Opened twice without a frame between. Were there two windows, the second would remain
      // after the end of the first, or come up during the wait below.
      cover.open();
      cover.open();
      Expect(cover.window);
      if (end == "left")
        GlobalServices::Get<ILegacyStateSwitcher>()->GoToShop(ShopGroup::Bank, "", NavigationType::shards, "");
      else if (*cover.closes)
        Click(cover.closes);
      else
        Close();
      ExpectGone(cover.window);
      Expect(end == "left" ? kNext : kScreen);
      // A window that opens late would be on top by now. Expect alone would be content with a
      // screen that lies underneath.
      Wait(1s);
      EXPECT_EQ(TopWindow(), end == "left" ? kNext : kScreen);
    }
    // Goes back from the shop, where the last round ended, so that the next window again opens
    // over the same screen.
    Close();
    Expect(kScreen);
    Wait(1s);
  }
}

}  // namespace
}  // namespace game
