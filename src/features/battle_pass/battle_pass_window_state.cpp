/*
 * Connects the battle pass window to the rest of the game as a state: it turns the payload into
 * the window's model, listens to its events and moves on to the purchase states. Rewards taken
 * singly or all together go through Take, which collects them and may then end this state with an
 * offer to buy the pass. Whether the offer comes depends on the level of the last single reward,
 * which is kept in _lastLevel.
 */
#include "features/battle_pass/battle_pass.h"
#include "features/battle_pass/battle_pass_progress.h"
#include "features/battle_pass/battle_pass_track.h"
#include "features/battle_pass/battle_pass_ui_window.h"
#include "framework/controllers_tree/controller_registration.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/server/meta_server.h"
#include "platform/scene/component_classes.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "services/ads/ads_manager.h"
#include "ui/routes/progress_states.h"
#include "ui/states/window_state.h"

namespace game::battle_pass {
namespace {

class BattlePassWindowState final : public WindowState<BattlePassUIWindow, IBattlePassWindowState> {
 public:
  BattlePassWindowState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IAdsManager> ads)
      : WindowState(std::move(resolver)), _ads(std::move(ads)) {}

 private:
  Task<> Prepare(BattlePassStatePayload payload) override {
    // The source tells the window's analytics apart by the way in, and is part of the key under
    // which the quest pages are reported once.
    Window->SetModel({.navigationType = payload.navigationType,
                      .source = payload.OpenOnQuestsPage ? "battleFinish" : "battlePass",
                      .opensOnRewards = payload.OpenOnRewardsPage,
                      .opensOnQuests = payload.OpenOnQuestsPage,
                      .hasAds = _ads->IsAdAvailable(AdsType::RewardedVideo)});
    Listen(Window->OnBuyWindowClick, [this] { GoToPurchase("battlePass"); });
    Listen(Window->OnBuySubscriptionClicked, [this] { RunChild(GoTo<IBuySubscriptionState>(Services)).Forget(); });
    Listen(Window->Rewards()->TakeRewardClicked,
           [this](bool isPremium, int level) { return TakeReward(isPremium, level); });
    Listen(Window->Rewards()->TakeAllRewardsClicked, [this] { return TakeAllRewards(); });
    // Kept for OnShown, since the window builds its track only after this preparation.
    _firstLevel = payload.BlockId;
    return CompletedTask();
  }
  void OnShown() override {
    if (_firstLevel > 0) Window->Rewards()->ScrollRewardsToElement(_firstLevel);
  }

  void GoToPurchase(std::string source) {
    // Ends this state in favour of the purchase, whereas the subscription above runs as a child
    // and leaves the window's state in place.
    End(GoTo<IBuyBattlePassState>(Services, {.source = std::move(source)})->IgnoreInHistory());
  }

  Task<> TakeReward(bool isPremium, int level) {
    const auto season = SeasonOfPlayer();
    if (!season) return CompletedTask();  // It ended while its rewards were still in sight.
    const auto& block = season->blocks.Get(level).OrEmpty();
    const auto take = [this, isPremium, level] {
      // Noted when the request is actually made, not at the click, so that
      // CanShowBuyBattlePassWindow judges by this level afterwards.
      _lastLevel = level;
      return MetaServer::TakeBattlePassReward(level, isPremium);
    };
    return Take(take, isPremium ? block.rewardPremium : block.reward,
                SomethingWentWrongSeverity::TakeBattlePassRewardFailed);
  }
  Task<> TakeAllRewards() {
    // Leaves _lastLevel as it was, so the offer afterwards goes by the last single reward.
    return Take(&MetaServer::TakeAllBattlePassRewards, "", SomethingWentWrongSeverity::TakeAllBattlePassRewardFailed);
  }

  // The reveal may be followed by the offer to buy the pass.
  Task<> Take(std::function<Task<Rewards<bool>>()> take, std::string reward, SomethingWentWrongSeverity failure) {
    if (!co_await Collect(std::move(take), {.reward = std::move(reward), .obtainSource = ObtainSource::BattlePass},
                          failure))
      co_return;
    // Asked before the wait, so that without an offer the task ends at once. The wait lets the UI
    // finish what it is doing before the state changes.
    if (!CanShowBuyBattlePassWindow()) co_return;
    co_await WaitUntil([] { return !UIService::IsBusy(); }, UntilStop());
    GoToPurchase("UIBattlepassProgressItem");
  }

  // The window offers the pass after the reward of every `delta`-th level.
  bool CanShowBuyBattlePassWindow() const {
    const auto season = SeasonOfPlayer();
    // A season that is unknown or not active gives 0, which turns the offer off.
    const int delta = season && BattlePassOps::IsActive(*season) ? season->buyPopupShowLevelDelta : 0;
    // With a delta of 5, level 10 leads to the offer and level 7 doesn't, as 7 % 5 is 2. The check
    // for delta > 0 has to precede the remainder, which would otherwise divide by zero. INT32_MAX
    // is excluded by name because a _lastLevel of 0 leaves no remainder with any delta.
    return IsOpen() && !MetaServer::Profile()->battlePass.OrEmpty().purchased && delta > 0 && delta != INT32_MAX &&
           _lastLevel % delta == 0;
  }

  const std::shared_ptr<IAdsManager> _ads;
  int _firstLevel = -1;
  int _lastLevel = 0;  // whose reward was taken last; 0 for none
};

}  // namespace

void RegisterBattlePassWindow(ContainerBuilder& builder) {
  ComponentClasses::Register<BattlePassUIWindow>();
  RegisterController<BattlePassWindowState>(builder);
}

}  // namespace game::battle_pass
