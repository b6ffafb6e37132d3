// The welcome gift of players whom a link has brought.
#include "features/daily/daily.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "meta/server/of_player.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/one_at_a_time.h"
#include "protomodel/player/profile.h"
#include "telemetry/attribution/attribution.h"
#include "telemetry/attribution/attribution_sdk.h"
#include "ui/items/reward_card.h"
#include "ui/states/popup_state.h"
#include "ui/windows/light_window.h"

#include <nlohmann/json.hpp>

namespace game::daily {

// Claims the reward of players who have installed the game by a link that promises one, and keeps it until the lobby
// shows it.
class DeepLinkManager final : public Object {
 public:
  DeepLinkManager(std::shared_ptr<IAttributionSdk> sdk, std::shared_ptr<AttributionData> data);

  void StartListening();
  const Items& ReceivedReward() const { return *_receivedReward; }
  // The exchange leaves an empty list behind, so one claimed reward is handed out a single time.
  // After that ReceivedReward is empty until another claim fills it.
  Items TakeReceivedReward() { return std::exchange(*_receivedReward, {}); }

 private:
  void OnDeepLinkReceived(const std::string& json);
  Task<> GetInstallRewardAsync();

  const std::shared_ptr<IAttributionSdk> _sdk;
  const std::shared_ptr<AttributionData> _data;
  // Taken by GetInstallRewardAsync for the length of a claim, the wait for the login included.
  OneAtATime _claim;
  OfPlayer<Items> _receivedReward;
};

namespace {

constexpr auto kInstallRewardValue = "install_reward";
constexpr auto kOneTimeRewardInstall = "deferred_deep_link_install";

const LoggerOf<DeepLinkManager> s_log;

class DeepLinkRewardWindow final : public LightUIWindow<DeepLinkRewardWindow> {
 public:
  void InitializeItems(const Items& rewards) {
    // Cards of an earlier showing go back to the pool first, or they would stay beside the new
    // ones.
    _rewardViewPool->ReleaseAllActive();
    for (const auto& item : rewards) _rewardViewPool->GetOrCreate(_rewardParent)->Initialize(item);
  }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_rewardParent", _rewardParent);
    fields("_rewardViewPool", _rewardViewPool);
  }

 private:
  Ref<Transform> _rewardParent;
  Ref<UIRewardCardPool> _rewardViewPool;
};

class DeepLinkState final : public PopupState<DeepLinkRewardWindow> {
 public:
  DeepLinkState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IStateSwitcherObserver> requests,
                std::shared_ptr<ChildStates> childStates, std::shared_ptr<DeepLinkManager> links)
      : PopupState(std::move(resolver), std::move(requests), std::move(childStates)), _links(std::move(links)) {}

  // Looks at the reward without taking it, so asking repeatedly changes nothing. Prepare is what
  // empties it, and from then on the answer is false.
  bool ShouldControllerRun() override { return !_links->ReceivedReward().empty(); }

 private:
  Task<> Prepare(EmptyPayloadType) override {
    Window->InitializeItems(_links->TakeReceivedReward());
    return CompletedTask();
  }

  const std::shared_ptr<DeepLinkManager> _links;
};

using DeepLinkFeaturePrioritization = OnDemandFeature<DeepLinkState>;

}  // namespace

DeepLinkManager::DeepLinkManager(std::shared_ptr<IAttributionSdk> sdk, std::shared_ptr<AttributionData> data)
    : _sdk(std::move(sdk)), _data(std::move(data)) {}

void DeepLinkManager::StartListening() { _sdk->DeepLinkReceived.Subscribe(this, &DeepLinkManager::OnDeepLinkReceived); }

void DeepLinkManager::OnDeepLinkReceived(const std::string& json) {
  // With exceptions turned off, malformed text gives a discarded value. That is not an object, so
  // the next line drops it together with valid JSON of another kind, such as an array.
  const auto link = nlohmann::json::parse(json, nullptr, false);
  if (!link.is_object()) return;
  // A missing key and a value that isn't a string both read as empty text. A link without a status
  // therefore ends in the error branch below instead of throwing.
  const auto text = [&](const char* key) -> std::string {
    const auto found = link.find(key);
    return found != link.end() && found->is_string() ? found->get<std::string>() : "";
  };
  const auto status = text("status");
  const auto value = text("deep_link_value");
  const auto isDeferred = link.find("is_deferred");
  // Needs a JSON boolean: neither the text "true" nor the number 1 equals it, and both count as
  // not deferred.
  const bool isInstallation = isDeferred != link.end() && *isDeferred == true;
  // Stored before the status is looked at, so a link that is not found replaces the previous id
  // too, with empty text if it names no campaign.
  _data->ReceivedDeepLinkId = text("campaign_id");
  s_log.Information("Deep link: status {0}, value {1}, deferred {2}", status, value, isInstallation);
  if (status == "NOT_FOUND") return s_log.Warning("Deep link not found");
  if (status != "FOUND") return s_log.Warning("Deep link error");
  // The claim may wait long for the login, so it runs on by itself and the SDK's callback returns
  // at once.
  if (isInstallation && value == kInstallRewardValue) GetInstallRewardAsync().Forget();
}

// The link may come before the login, or twice.
Task<> DeepLinkManager::GetInstallRewardAsync() {
  // Held until the coroutine ends. A second link that comes during the wait or the server call
  // finds the turn taken and leaves, so two claims don't run side by side.
  const auto turn = _claim.TryEnter();
  if (!turn) co_return;
  co_await WaitUntil(&MetaServer::IsAuthenticated);
  // Catches the repeated link that comes after a finished claim, when the turn is free again. The
  // profile is read after the wait because it is the logged-in player's list that counts.
  if (IsListed(kOneTimeRewardInstall, MetaServer::Profile()->collectedOneTimeRewards)) co_return;
  const auto items =
      co_await MetaServer::AddOneTimeReward(kOneTimeRewardInstall, ItemGainedEvent::SourceType::DeepLink);
  // An empty answer leaves a reward that still waits to be shown untouched.
  if (!items.empty()) *_receivedReward = items;
}

void RegisterDeepLinkReward(ContainerBuilder& builder) {
  ComponentClasses::Register<DeepLinkRewardWindow>();
  builder.Register<DeepLinkManager>(Lifetime::Singleton);
  builder.Register<DeepLinkState>(Lifetime::Transient);
  builder.Register<DeepLinkFeaturePrioritization>(Lifetime::Singleton, FeatureNames::deepLink)
      .AsImplementedInterfaces();
  // Resolving the manager here creates it and subscribes it as soon as the container is built,
  // before DeepLinkState is needed.
  builder.RegisterBuildCallback([](Resolver& services) { services.Resolve<DeepLinkManager>()->StartListening(); });
}

}  // namespace game::daily
