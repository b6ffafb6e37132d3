// The calendar of rewards for logging in: one a day.
#include <algorithm>

#include "features/daily/daily.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/localisation/localized_time.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/daily_rewards_ops.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/dailyrewards/dailyRewards.proto.h"
#include "protomodel/player/profile.h"
#include "ui/items/item_facts.h"
#include "ui/items/reward_slot.h"
#include "ui/routes/lobby_states.h"
#include "ui/routes/notification_request_state.h"
#include "ui/routes/progress_states.h"
#include "ui/states/popup_state.h"
#include "ui/states/window_state.h"
#include "ui/windows/light_window.h"

namespace game::daily {
namespace {

class DailyRewardView final : public Component {
 public:
  void Initialize(int day, std::shared_ptr<const Item> item) {
    _title->SetText(TranslateWith("DailyLoginReward/DAY_NUMBER", day));
    _slot->SetItem(std::move(item));
    // Comes after SetItem, so that the override has the last word on the card's rarity.
    if (_overrideRarity) _slot->Card()->SetupRarity(_rarity);
  }
  void SetState(RewardStates state) { _slot->SetState(state); }
  void Visit(Fields& fields) override {
    fields("_title", _title);
    fields("_slot", _slot, ".");
    fields("_overrideRarity", _overrideRarity);
    fields("_rarity", _rarity);
  }

 private:
  Ref<Label> _title;
  Ref<RewardSlot> _slot;
  bool _overrideRarity = false;  // shows this one in place of the reward's own
  protomodel::cards::Rarity _rarity = protomodel::cards::Rarity::Uncommon;
};

// Holds no state of the calendar: DailyRewardState tells it what to show, and it passes clicks on
// the collect button back through OnCollectClick.
class DailyRewardsUIWindow final : public LightUIWindow<DailyRewardsUIWindow> {
 public:
  Event<> OnCollectClick;

  void SetReward(int day, std::shared_ptr<const Item> reward) {
    if (const auto view = ViewOf(day)) view->Initialize(day, std::move(reward));
  }
  void SetVisualState(int day, RewardStates state) {
    if (const auto view = ViewOf(day)) view->SetState(state);
  }
  // Stops at the first day without a view. In a window with 7 views, a start at day 6 hides 6 and
  // 7.
  void HideDaysFrom(int day) {
    for (; ViewOf(day); ++day) SetVisible(ViewOf(day), false);
  }

  // The player can only leave once today's reward has been taken, unless that has failed.
  void SetCurrentRewardIsReady(bool hasFailed) { ShowPanel(true, false, false, hasFailed); }
  void SetWaitingForNextReward() { ShowPanel(false, true, false, true); }
  void SetFullyCollectedState() { ShowPanel(false, false, true, true); }
  void SetTimerValue(TimeSpan left) { _timer->SetText(GetLocalizedHoursMinutesTime(left)); }

  // Follows the close button, which ShowPanel switches, so the key can't get round a reward that
  // has yet to be taken.
  bool CanCloseByEsc() const override { return _closeButton->IsActive(); }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_dailyRewards", _dailyRewards);
    fields("_collectButton", _collectButton);
    fields("_closeButton", _closeButton);
    fields("_veil", _veil, "");
    fields("_timer", _timer, "_nextIn/");
    fields("_nextIn", _nextIn);
    fields("_allRewardsAvailable", _allRewardsAvailable);
    fields("_invitation", _invitation, "");
  }

 protected:
  void OnAwake() override {
    _collectButton->Clicked.PassTo(this, OnCollectClick);
    if (_veil) _veil->Clicked.Subscribe(this, &DailyRewardsUIWindow::OnCloseKey);
  }

 private:
  // Days count from 1 and the views from 0, so day 1 is element 0. A day outside the window gives
  // null, which the setters skip and HideDaysFrom takes as its end.
  Ref<DailyRewardView> ViewOf(int day) const {
    return day >= 1 && day <= std::ssize(_dailyRewards) ? _dailyRewards[static_cast<std::size_t>(day) - 1] : nullptr;
  }
  // Callers set exactly one of the first three flags; canClose is separate, because a ready reward
  // may or may not hold the player.
  void ShowPanel(bool isReady, bool isWaiting, bool isOver, bool canClose) {
    SetVisible(_collectButton, isReady);
    _closeButton->SetActive(canClose);
    _nextIn->SetActive(isWaiting);
    _allRewardsAvailable->SetActive(isOver);
    // May be missing from a window, as the veil may, hence the check.
    if (_invitation) _invitation->SetActive(!isOver);
  }

  std::vector<Ref<DailyRewardView>> _dailyRewards;  // in the order of the days
  Ref<UIButton> _collectButton;
  Ref<GameObject> _closeButton;
  Ref<UIButton> _veil;  // a tap beside the window closes it as the key does
  Ref<Label> _timer;
  Ref<GameObject> _nextIn;
  Ref<GameObject> _allRewardsAvailable;
  Ref<GameObject> _invitation;  // to come again for the next one
};

// Draws the calendar from the profile and the config of MetaServer, first in Prepare, before the
// window shows, and then again and again while it is open. UpdateState works everything out anew
// each time, so apart from _config and _hasFailed there is nothing here to keep in step.
class DailyRewardState
    : public WindowState<DailyRewardsUIWindow, IDailyRewardState, IOnDemandController<InstructionPtr>> {
 public:
  using WindowState::WindowState;

  InstructionPtr GetDefaultResult() override { return StateMachineInstruction::GoBack; }
  // Without a keeper in the profile there is no calendar to open. DailyRewardOnStartState asks for
  // more.
  bool ShouldControllerRun() override { return static_cast<bool>(MetaServer::Profile()->dailyRewardsKeeper); }

 private:
  bool CoversScene() const override { return false; }

  Task<> Prepare(EmptyPayloadType) override {
    UpdateState();
    Listen(Window->OnCollectClick, [this] {
      Collect([this] { return TakeReward(); }, {.obtainSource = ObtainSource::Donate},
              SomethingWentWrongSeverity::CollectDailyRewardFailed)
          .Forget();
    });
    return CompletedTask();
  }
  void OnShown() override {
    Hold(FrameLoop::AddListener(FramePhase::Components, [this] {
      // Counts the timer down and turns the next day ready while the window stays open; at 60
      // frames a second it runs six times. It pauses during a collection, after which TakeReward
      // updates the window itself.
      if (GameTime::FrameCount() % 10 == 0 && !IsCollecting()) UpdateState();
    }));
  }
  // Closing leads through the notification request to the lobby. The request is left out of the
  // history, so going back doesn't return to it.
  void OnCloseClick() override {
    End(StateMachineInstruction::GoToMany(
        {GoTo<INotificationEnableRequestState>(Services, NotificationEnableRequestTrigger::AfterDailyRewardsCollected)
             ->IgnoreInHistory(),
         GoTo<ILobbyIdleState>(Services)}));
  }

  // Reads _config, so UpdateState has to store the new one first. It looks for the highest day
  // rather than the number of entries, and hides the views after it.
  void ShowDays() {
    int days = 0;
    for (const auto& [day, reward] : _config->dailyRewardByDays) {
      Window->SetReward(day, FirstItemOf(reward));
      days = std::max(days, day);
    }
    Window->HideDaysFrom(days + 1);
  }

  void UpdateState() {
    const auto profile = MetaServer::Profile();
    const auto config = MetaServer::Config();
    // The exchange stores the new config and compares the old pointer with it. At the first call
    // _config is null, so the days are filled then as well.
    if (std::exchange(_config, config) != config) ShowDays();  // A login may bring other rewards.
    const auto& keeper = profile->dailyRewardsKeeper.OrEmpty();
    const int last = keeper.lastCollectedDay;
    const auto left = DailyRewardsOps::GetLeftTime(keeper);
    const bool isWaiting = left > TimeSpan();
    // With day 3 collected last and no time left, days 1 to 3 are Collected, 4 is Ready and the
    // later ones Available. While time is left, day 4 is Available too.
    for (const auto& [day, reward] : config->dailyRewardByDays)
      Window->SetVisualState(day, day <= last                     ? RewardStates::Collected
                                  : day == last + 1 && !isWaiting ? RewardStates::Ready
                                                                  : RewardStates::Available);
    Window->SetTimerValue(left);
    // Asked before isWaiting, because time may still be left after the last day. The comparison
    // with the number of rewards relies on days numbered from 1 without gaps.
    if (last >= std::ssize(config->dailyRewardByDays))
      Window->SetFullyCollectedState();
    else if (isWaiting)
      Window->SetWaitingForNextReward();
    else
      Window->SetCurrentRewardIsReady(_hasFailed);
  }

  Task<Rewards<bool>> TakeReward() {
    auto taken = co_await MetaServer::CollectDailyReward();
    // Set before UpdateState, which passes it to the window. After a failure the next regular
    // update shows the way out beside the collect button, and a later success clears the flag.
    _hasFailed = !taken.result;
    if (taken.result) UpdateState();
    co_return taken;
  }

  std::shared_ptr<const protomodel::config::Config> _config;  // whose rewards are shown
  bool _hasFailed = false;
};

// The lobby opens the calendar by itself when a reward waits.
class DailyRewardOnStartState final : public DailyRewardState {
 public:
  using DailyRewardState::DailyRewardState;

  // Replaces the looser check of the base: opening unasked needs a reward that can be collected
  // now, while the calendar itself also opens during the wait.
  bool ShouldControllerRun() override {
    const auto profile = MetaServer::Profile();
    return DailyRewardsOps::IsDailyRewardsAvailable(*profile) &&
           DailyRewardsOps::HasAvailableRewardToCollect(*profile, *MetaServer::Config());
  }
};

using DailyRewardFeaturePrioritization = OnDemandFeature<DailyRewardOnStartState>;

}  // namespace

void RegisterDailyReward(ContainerBuilder& builder) {
  ComponentClasses::Register<DailyRewardsUIWindow, DailyRewardView>();
  RegisterController<DailyRewardState>(builder);
  builder.Register<DailyRewardOnStartState>(Lifetime::Transient);
  // The feature is what carries DailyRewardOnStartState under its feature name; it is found
  // through its interfaces, not its type.
  builder.Register<DailyRewardFeaturePrioritization>(Lifetime::Singleton, FeatureNames::dailyReward)
      .AsImplementedInterfaces();
}

}  // namespace game::daily
