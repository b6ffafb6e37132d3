// The store that fills with silver while the player is away.
#include <algorithm>

#include "features/daily/daily.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/localisation/localized_time.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/services/platform_utils.h"
#include "framework/state_machine/state_runner.h"
#include "framework/time/time_service.h"
#include "framework/utils/display_text.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/horn_of_plenty.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/subscription/subscription.proto.h"
#include "services/ads/ads_manager.h"
#include "services/notifications/notifications_tools.h"
#include "ui/routes/notification_request_state.h"
#include "ui/routes/progress_states.h"
#include "ui/states/window_state.h"
#include "ui/windows/light_window.h"

namespace game::daily {
namespace {

// Shows how far the store has filled, and empties it either plainly or doubled, for a watched ad
// or for subscribers. Nothing here counts up: the amounts are worked out from the stored refresh
// times and the synchronized clock whenever the window refreshes. The window passes clicks to its
// state, which shows the ad if one is needed, asks the server to empty the store, renews the
// notifications and closes the screen.
constexpr float kPartlyFilledFrom = 0.3f;

bool IsAdFeatureEnabled() {
  return GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureVideoAdsItemRearSupport) &&
         GlobalServices::Get<IPlatformUtils>()->IsMobile();
}
// The feature is checked first, so the ads manager isn't asked when ads are off or the platform
// isn't mobile.
bool IsAdAvailable() {
  return IsAdFeatureEnabled() && GlobalServices::Get<IAdsManager>()->IsAdAvailable(AdsType::RewardedVideo);
}

// How much of the filling time has passed. Without a filling time the store is always full.
float GetFilledPart(std::int64_t since, std::int64_t now, std::int64_t fillingTime) {
  if (fillingTime <= 0) return 1;
  // The division is done in double, as float would lose digits of long millisecond spans. 90
  // minutes of 240 give 0.375. A refresh time ahead of the clock gives 0, and a long absence no
  // more than 1.
  return static_cast<float>(std::clamp(static_cast<double>(now - since) / static_cast<double>(fillingTime), 0., 1.));
}
// The fraction is cut off, so a reward appears when a whole unit has gathered: 0.375 of 1000 is
// 375, but 0.375 of 2 is 0.
std::int64_t PartOf(std::int64_t amount, float part) {
  return static_cast<std::int64_t>(part * static_cast<float>(amount));
}

// A mark on the way to the full store.
class RearSupportElementState final : public Component {
 public:
  void SetState(float progress, std::int64_t hardReward) {
    // Two ways light the mark: reaching the threshold, which itself counts as reached, or having
    // some hard currency if this mark allows it. The second works at any progress.
    const bool isOn = (hardReward > 0 && _allowOnHardCurrency) || progress >= _activationProgressThreshold;
    _active->SetActive(isOn);
    SetVisible(_inactive, !isOn);
  }
  void Visit(Fields& fields) override {
    fields("_active", _active);
    fields("_inactive", _inactive);
    fields("_activationProgressThreshold", _activationProgressThreshold);
    fields("_allowOnHardCurrency", _allowOnHardCurrency);
  }

 private:
  Ref<GameObject> _active;
  Ref<GameObject> _inactive;  // may be left out
  // At the default of 0 the mark is lit even for an empty store.
  float _activationProgressThreshold = 0;
  bool _allowOnHardCurrency = false;
};

class RearSupportUIWindow final : public LightUIWindow<RearSupportUIWindow> {
 public:
  Event<> Collect;
  Event<> CollectMultiple;
  Event<> CollectMultipleSubscription;

  const std::string& AdPlacement() const { return _hornOfPlentyPlacementId; }

  // Can be called at any time and as often as wanted, since it derives all it shows from the
  // profile, the config and the clock. The state calls it before the window is shown and then
  // regularly.
  void Refresh() {
    const auto profile = MetaServer::Profile();
    const auto config = MetaServer::Config();
    // Without a store in the profile the window keeps what it showed before.
    if (!profile->inventory->hornOfPlenty) return;
    const auto& horn = *profile->inventory->hornOfPlenty;
    const auto fillingTime = config->common.OrEmpty().hornOfPlentyFillingMinutes * protomodel::kMinute;
    const auto now = protomodel::SynchronizedNow();
    const float progress = GetFilledPart(horn.refreshed, now, fillingTime);
    // The bonus has a refresh time of its own but the same filling time, so it can be fuller or
    // emptier than the silver.
    const auto bonus = PartOf(config->subscriptionSettings.OrEmpty().hornOfPlentyBonusHard,
                              GetFilledPart(horn.refreshedSubscriptionBonus, now, fillingTime));
    const bool isSubscriber = profile->GetSubscriptionStatus(protomodel::SynchronizedNow(), false);

    _progress->SetFillAmount(progress);
    // Players without a subscription pass 0, which leaves just the threshold to light the marks.
    for (const auto& element : _progressElements) element->SetState(progress, isSubscriber ? bonus : 0);
    ShowChest(progress);
    // With a filling time of 240 minutes and a refresh 90 minutes ago, 150 are left. From zero
    // down the text says that the store is full.
    const auto left = horn.refreshed + fillingTime - now;
    _timer->SetText(left > 0 ? GetLocalizedHoursMinutesTime(std::chrono::milliseconds(left))
                             : Translate("RearSupport/FILLED_TO_THE_MAX"));
    // The amount depends on the league noted in the store itself.
    const auto coins = PartOf(config->hornOfPlentyLeagues.Get(horn.leagueIdx).OrEmpty().soft, progress);
    const auto tokens = isSubscriber ? bonus : 0;
    ShowRewards(coins, tokens);
    // An empty store can't be collected: the backend would refuse it.
    for (const auto& button : {_collect, _collectMultiple, _collectMultipleSubscription})
      button->SetInteractable(coins > 0 || tokens > 0);
    // Subscribers get their own button for doubling, and the two ad elements are hidden from them.
    // Others see one of these, depending on whether an ad is ready, or neither when the ad feature
    // is off.
    SetVisible(_collectMultipleSubscription, isSubscriber);
    SetVisible(_adAvailable, !isSubscriber && IsAdAvailable());
    SetVisible(_adUnavailable, !isSubscriber && IsAdFeatureEnabled() && !IsAdAvailable());
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_chests", _chests);
    fields("_progress", _progress);
    fields("_timer", _timer);
    fields("_rewards", _rewards);
    fields("_rewardsMultiple", _rewardsMultiple);
    fields("_rewardsHard", _rewardsHard);
    fields("_hardReward", _hardReward);
    fields("_collect", _collect);
    fields("_collectMultiple", _collectMultiple, "_adAvailable/");
    fields("_collectMultipleSubscription", _collectMultipleSubscription);
    fields("_progressElements", _progressElements);
    fields("_adAvailable", _adAvailable);
    fields("_adUnavailable", _adUnavailable);
    fields("_hornOfPlentyPlacementId", _hornOfPlentyPlacementId);
  }

 protected:
  void OnAwake() override {
    _collect->Clicked.PassTo(this, Collect);
    _collectMultiple->Clicked.PassTo(this, CollectMultiple);
    _collectMultipleSubscription->Clicked.PassTo(this, CollectMultipleSubscription);
  }

 private:
  // Empty, partly filled or full.
  void ShowChest(float progress) {
    // The chests must be listed in the order empty, partly filled, full. A progress of 0.2 shows
    // the first, 0.3 and 0.99 the second, and the third needs a full 1.
    const std::size_t shown = progress >= 1 ? 2 : progress >= kPartlyFilledFrom ? 1 : 0;
    for (std::size_t i = 0; i < _chests.size(); ++i) _chests[i]->SetActive(i == shown);
  }
  void ShowRewards(std::int64_t reward, std::int64_t hardReward) {
    for (const auto& text : _rewards) text->SetText(ToShortString(reward));
    // Doubling is shown for the silver alone; the hard currency has the same figure whichever
    // button is used.
    for (const auto& text : _rewardsMultiple) text->SetText(ToShortString(2 * reward));
    for (const auto& text : _rewardsHard) text->SetText(ToShortString(hardReward));
    _hardReward->SetActive(hardReward > 0);
  }

  std::vector<Ref<GameObject>> _chests;
  Ref<Image> _progress;
  Ref<Label> _timer;
  std::vector<Ref<Label>> _rewards;
  std::vector<Ref<Label>> _rewardsMultiple;
  std::vector<Ref<Label>> _rewardsHard;
  Ref<GameObject> _hardReward;
  Ref<UIButton> _collect;
  Ref<UIButton> _collectMultiple;
  Ref<UIButton> _collectMultipleSubscription;
  std::vector<Ref<RearSupportElementState>> _progressElements;
  Ref<GameObject> _adAvailable;
  Ref<GameObject> _adUnavailable;
  std::string _hornOfPlentyPlacementId = "horn_of_plenty_x2";
};

class RearSupportState final : public WindowState<RearSupportUIWindow, IRearSupportState> {
 public:
  RearSupportState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IStateRunner> stateRunner,
                   std::shared_ptr<IAdsManager> ads)
      : WindowState(std::move(resolver)), _stateRunner(std::move(stateRunner)), _ads(std::move(ads)) {}

 private:
  // The server is told just whether to double. The two doubled kinds are kept apart because one of
  // them has to show an ad first.
  enum class Kind : std::uint8_t { Plain, DoubledByAd, DoubledForSubscriber };

  bool CoversScene() const override { return false; }

  Task<> Prepare(EmptyPayloadType) override {
    Listen(Window->Collect, [this] { Take(Kind::Plain).Forget(); });
    Listen(Window->CollectMultiple, [this] { Take(Kind::DoubledByAd).Forget(); });
    Listen(Window->CollectMultipleSubscription, [this] { Take(Kind::DoubledForSubscriber).Forget(); });
    // Fills the window before it appears, as the regular refresh starts in OnShown.
    Window->Refresh();
    return CompletedTask();
  }
  void OnShown() override {
    Hold(FrameLoop::AddListener(FramePhase::Components, [this] {
      // Keeps the amounts, the timer and the readiness of an ad up to date while the player
      // watches.
      if (GameTime::FrameCount() % 10 == 0) Window->Refresh();
    }));
  }

  // Players who leave while the store fills are asked whether they want a notification when it is full.
  void OnCloseClick() override {
    // Also reached from Take after a collection. The store has then just begun to fill again, so
    // there is usually time left and the question is asked.
    const auto minutesLeft = MetaServer::Profile()->inventory->GetHornOfPlentyMinutesLeft(
        *MetaServer::Config(), FromEpochMilli(protomodel::SynchronizedNow()));
    End(StateMachineInstruction::GoBack);
    // A store that is full or has less than a minute to go leaves nothing to be notified of.
    if (minutesLeft >= 1)
      RunNotificationEnableRequestState(*_stateRunner, Services,
                                        NotificationEnableRequestTrigger::AfterRearSupportCollected)
          .Forget();
  }

  Task<> Take(Kind kind) {
    // A failed plain collection has a severity of its own, while the doubled kinds report theirs
    // as a notification that doesn't block.
    const auto failure = kind == Kind::Plain ? SomethingWentWrongSeverity::EmptyTheHornOfPlentyFailed
                                             : SomethingWentWrongSeverity::NonBlockingNotification;
    // The check for an open screen must come after the wait, because the player can move on during
    // it. A collection that didn't succeed leaves the screen open.
    if (co_await Collect([this, kind] { return EmptyStore(kind); }, {.obtainSource = ObtainSource::Donate}, failure) &&
        IsOpen())  // The reveal may have led to another screen.
      OnCloseClick();
  }
  // The ad comes before the server call. If it isn't watched to success, the result is Dropped and
  // the store keeps its contents, so the player can still collect plainly.
  Task<Rewards<bool>> EmptyStore(Kind kind) {
    if (kind == Kind::DoubledByAd && !co_await ShowAd()) co_return {{false, Verdict::Dropped}, {}};
    auto taken = co_await MetaServer::EmptyTheHornOfPlenty(kind != Kind::Plain);
    // A refused collection leaves the notifications as they are, since the store goes on filling
    // as before.
    if (taken.result) {
      // The old notifications belong to the filling that has just ended. They are cancelled before
      // new ones are made, as the other order would cancel the new ones too.
      NotificationsTools::CancelAllNotificationsForType(NotificationsTools::AccumulatingBonusType);
      NotificationsTools::CreateNotificationsForType(NotificationsTools::AccumulatingBonusType);
    }
    co_return taken;
  }
  Task<bool> ShowAd() { return _ads->Show({.placementId = Window->AdPlacement(), .adType = AdsType::RewardedVideo}); }

  const std::shared_ptr<IStateRunner> _stateRunner;
  const std::shared_ptr<IAdsManager> _ads;
};

}  // namespace

void RegisterRearSupport(ContainerBuilder& builder) {
  ComponentClasses::Register<RearSupportUIWindow, RearSupportElementState>();
  RegisterController<RearSupportState>(builder);
}

}  // namespace game::daily
