#include "battle/online/relay_access.h"

#include <algorithm>
#include <chrono>
#include <set>

#include "battle/content/battle_content.h"
#include "battle/content/engine_db.h"
#include "battle/contracts/region_latency.h"
#include "battle/online/deadline.h"
#include "framework/logging/log_manager.h"
#include "net/settings/server_settings.h"
#include "net/transport/network_reachability.h"
#include "platform/core/container.h"
#include "platform/device/application.h"
#include "platform/lockstep/rules.h"
#include "platform/storage/files.h"
#include "protomodel/matchmaking/matchmaking.proto.h"

namespace game::online {
namespace {

class UdpRelayAccess final : public Implements<IRelayAccess> {
 public:
  explicit UdpRelayAccess(std::shared_ptr<ServerSettings> settings) : _settings(std::move(settings)) {}

  std::unique_ptr<relay::IRelayLine> OpenLine() override {
    return relay::OpenUdpLine(_settings->RelayHost(), _settings->RelayPort());
  }
  // A relay on this machine needs no network.
  bool IsNetworkEnabled() const override {
    return _settings->RelayHost() == "127.0.0.1" || InternetReachability() != NetworkReachability::NotReachable;
  }

 private:
  const std::shared_ptr<ServerSettings> _settings;
};

class SessionRegionLatencyRetriever final : public Implements<battle::ISessionRegionLatencyRetriever> {
 public:
  explicit SessionRegionLatencyRetriever(std::shared_ptr<IRelayAccess> relay) : _relay(std::move(relay)) {}

  LatencyByRegion GetLatencyByRegions() override { return _latencies; }

  // A relay that doesn't answer leaves the latencies as they were.
  Task<> PingRegions() {
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::seconds kLongestWait{5};
    const auto line = _relay->OpenLine();
    const auto hasAnswered = [&line] { return !line->TakeReceived().empty(); };
    if (!co_await Deadline(kLongestWait).WaitUntil(hasAnswered)) co_return;  // The relay speaks first.

    const auto start = Clock::now();
    line->Send(relay::Encode(relay::Ping()), relay::Delivery::Reliable);
    if (!co_await Deadline(kLongestWait).WaitUntil(hasAnswered)) co_return;
    const auto ping = std::chrono::ceil<std::chrono::milliseconds>(Clock::now() - start);
    _latencies[static_cast<std::int32_t>(protomodel::matchmaking::MatchmakingRegion::EU)] =
        static_cast<std::int32_t>(ping.count());
  }

 private:
  const std::shared_ptr<IRelayAccess> _relay;
  LatencyByRegion _latencies;
};

std::uint64_t HashRulesAndContent() {
  const auto rules = battle::EngineDB::Rules();
  auto text = std::to_string(rules->events.Count());
  for (const auto size : rules->components.Sizes()) text += Format(" {0}", size);

  std::set<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(simulation::ContentFolder() / "Battle"))
    if (entry.path().extension() == ".json") files.insert(entry.path());
  for (const auto& file : files) text += file.filename().string() + ReadFile(file);
  return lockstep::AssetIdOf(text);
}

}  // namespace

const std::string& BattleVersion() {
  static const auto s_version = Format("{0}-{1:X16}", Application::Version(), HashRulesAndContent());
  return s_version;
}

void RegisterRelayAccess(ContainerBuilder& builder) {
  builder.Register<UdpRelayAccess>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<SessionRegionLatencyRetriever>(Lifetime::Singleton).AsImplementedInterfaces().AsSelf();
}

void PingRegions(Resolver& services) { services.Resolve<SessionRegionLatencyRetriever>()->PingRegions().Forget(); }

}  // namespace game::online
