/*
 * Decides which feature may bring up its popup next, and wraps that popup so that its end is
 * recorded. Each authentication refills the queues of offers and polls and sorts the features into
 * groups by their configuration. TryGetStateToRun then walks the groups, TryRunGroup goes through
 * the features of one by priority, and TryRunState asks a single feature and puts its answer into
 * a proxy state. When the proxy stops, it reports back through UpdateLastPopupShowTime, and the
 * cooldown of the next cycle is measured from there.
 */
#include "features/lobby/feature_control/feature_control_system.h"

#include <algorithm>

#include "features/lobby/feature_control/populators.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/features/feature.proto.h"
#include "protomodel/features/featureSettings.proto.h"
#include "protomodel/player/profile.h"

namespace game::lobby {
namespace {

const LoggerOf<FeatureControlSystem> s_log;

// Runs a feature's popup as its child, so that the cooldown counts from the popup's end.
class FeatureControlProxyState final : public Implements<IStateController<InstructionPtr>> {
 public:
  explicit FeatureControlProxyState(std::shared_ptr<IFeatureControlSystem> featureControl)
      : _featureControl(std::move(featureControl)) {}

  Task<> OnStart(InstructionPtr payload, ResourcesPtr, ChildrenPtr children, CancellationToken token) override {
    _payload = payload;
    // Without a factory there is no child to run. The payload is kept, and Execute returns it as
    // the result for the caller to follow.
    if (!payload || !payload->NextStateFactory()) co_return;
    _proxied = payload->NextStateFactory()(children);
    co_await _proxied->Initialize(token);
    co_await payload->StartDelegate()(_proxied, token);
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    if (!_proxied) return FromResult(_payload);
    return TypedRunner<EmptyPayloadType, InstructionPtr>(_proxied).Execute(std::move(token));
  }
  Task<> OnStop(CancellationToken) override {
    _featureControl->UpdateLastPopupShowTime();
    return CompletedTask();
  }

 private:
  const std::shared_ptr<IFeatureControlSystem> _featureControl;
  InstructionPtr _payload;
  RunnerPtr _proxied;
};

// Each priority is read once, because reading it may change a feature's queue.
void SortByPriority(std::vector<std::shared_ptr<IPrioritizingFeature>>& features) {
  // The multimap sorts in descending order and keeps equal keys in the order of insertion:
  // features with the priorities 5, 9, 5 come out as 9, 5, 5, and the two fives don't change
  // places.
  std::multimap<int, std::shared_ptr<IPrioritizingFeature>, std::greater<>> sorted;
  for (const auto& feature : features) sorted.emplace(feature->Priority(), feature);
  features.clear();
  for (const auto& [priority, feature] : sorted) features.push_back(feature);
}

}  // namespace

FeatureControlSystem::FeatureControlSystem(std::shared_ptr<IFeatureFlags> featureFlags,
                                           std::shared_ptr<Resolver> resolver,
                                           std::shared_ptr<OfferPopulator> offerPopulator,
                                           std::shared_ptr<PollPopulator> pollPopulator)
    : _featureFlags(std::move(featureFlags)),
      _resolver(std::move(resolver)),
      _offerPopulator(std::move(offerPopulator)),
      _pollPopulator(std::move(pollPopulator)) {}

void FeatureControlSystem::Initialize() {
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const AuthenticatedEvent& event) {
    // The cooldown belongs to a player. Once another one has taken over, the time is dropped, and
    // the next request begins a new cycle.
    if (_player.IsReplacedBy(*event.profile)) _lastPopupTime.reset();
    RebuildGroups();
  });
}

// The features are resolved only now, so that they may ask for this system themselves.
void FeatureControlSystem::RebuildGroups() {
  // The queues are filled before any feature is sorted, since a feature's priority may depend on
  // what waits in them.
  _offerPopulator->Initialize();
  _pollPopulator->Initialize();
  // Authentication can happen more than once in a run, and without clearing, the features would be
  // entered again each time.
  _ignoredGroups.clear();
  _sortedGroups.clear();
  const auto config = MetaServer::Config();
  for (const auto& feature : _resolver->ResolveAll<IPrioritizingFeature>()) {
    const auto& entry = config->features.Get(feature->FeatureName());
    if (!entry) {
      s_log.Error("RegisterState: Cannot find feature config for feature name : {0} ", feature->FeatureName());
    } else if (entry->group >= StartGroupIndex) {
      // Features whose group is below StartGroupIndex get into neither map and are never asked.
      // The flag in the configuration decides whether a popup of this feature counts towards the
      // limit of a cycle.
      auto& group = (entry->IgnoreIncrementPopUps ? _ignoredGroups : _sortedGroups)[entry->group];
      group.push_back(feature);
      SortByPriority(group);
    }
  }
}

InstructionPtr FeatureControlSystem::TryGetStateToRun() {
  const auto settings = MetaServer::Config()->featureSettings.OrEmpty();
  // With no recorded time every request starts a new cycle. The comparison is strict: with a
  // cooldown of 60000 ms and a popup that ended at 12:00:00, a request at 12:01:00 still belongs
  // to the old cycle, and one at 12:01:01 starts the next.
  if (!_lastPopupTime ||
      *_lastPopupTime + std::chrono::milliseconds(settings.lobbyPopUpsCooldown) < DeviceClock::UtcNow()) {
    _currentGroupIndex = StartGroupIndex;
    _popupsShown = 0;
  }
  // These groups are asked before the limit is checked and leave _popupsShown alone, so they can
  // still bring up a popup when the cycle is used up.
  for (auto& [index, group] : _ignoredGroups)
    if (auto instruction = TryRunGroup(group, 1)) return instruction;

  if (_popupsShown >= settings.popUpsCount) return nullptr;
  for (auto& [index, group] : _sortedGroups) {
    if (index < _currentGroupIndex) continue;
    // The index moves on before the group is asked, so a group with nothing to show is also passed
    // over until the next cycle. With the groups 1, 2 and 4, a popup from group 2 sets the index
    // to 3, and the next request goes on with group 4.
    _currentGroupIndex = index + 1;
    if (auto instruction = TryRunGroup(group, index == OffersGroupIndex ? settings.offerPopUpsCount : 1)) {
      // Several offers that come in one instruction count as one popup.
      ++_popupsShown;
      return instruction;
    }
  }
  return nullptr;
}

InstructionPtr FeatureControlSystem::TryRunGroup(Group& group, int count) {
  for (const auto& feature : group) {
    if (!MetaServer::Config()->features.Get(feature->FeatureName()).OrEmpty().ShowInMainMenu) continue;
    if (auto instruction = TryRunState(*feature, count)) {
      // Handing out a popup may change the priorities, so the group is sorted for the next
      // request. Sorting clears and refills the vector that this loop is walking, so the return
      // must follow at once.
      SortByPriority(group);
      return instruction;
    }
  }
  return nullptr;
}

InstructionPtr FeatureControlSystem::TryRunState(IPrioritizingFeature& feature, int count) {
  if (!IsFeatureOpen(feature.FeatureName())) return nullptr;
  const auto popup =
      count < 2 ? feature.TryGetStateMachineInstruction() : feature.TryGetStateMachineInstructions(count);
  if (!popup) return nullptr;

  std::vector<InstructionPtr> proxies;
  // Each popup of a series gets a proxy of its own, so the time is recorded after each of them. An
  // empty list means that the instruction is a single popup, which is wrapped as a whole below.
  for (const auto& one : popup->MultipleInstructions())
    proxies.push_back(GoTo<FeatureControlProxyState>(_resolver, one));
  const auto instruction = proxies.empty() ? GoTo<FeatureControlProxyState>(_resolver, popup)
                                           : StateMachineInstruction::GoToMany(std::move(proxies));
  return feature.IgnoreInHistory() ? instruction->IgnoreInHistory() : instruction;
}

bool FeatureControlSystem::IsFeatureOpen(const std::string& featureName) {
  // The flag is checked first, so a feature that is switched off needs no configuration and logs
  // no error. The highest rating counts, and reaching the threshold is enough: an opening rating
  // of 300 is met by 300 but not by 299.
  if (!_featureFlags->IsActive(featureName)) return false;
  if (const auto entry = MetaServer::Config()->features.Get(featureName).Hold())
    return MetaServer::Profile()->ratingTotalMax >= entry->openingRating;
  s_log.Error("Cannot find feature config for feature name : {0} ", featureName);
  return false;
}

void RegisterFeatureControl(ContainerBuilder& builder) {
  builder.Register<OfferPopulator>(Lifetime::Singleton);
  builder.Register<PollPopulator>(Lifetime::Singleton);
  builder.Register<FeatureControlSystem>(Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
  // Transient, because each proxy keeps the payload and the child of one popup. The queues above
  // are singletons, so those who resolve them share what the system has filled.
  builder.Register<FeatureControlProxyState>(Lifetime::Transient);
}

}  // namespace game::lobby
