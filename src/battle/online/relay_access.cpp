/*
 * Opens lines to relays, keeps the list of regions with their latencies, and builds the version
 * string that separates clients with different rules or content. A question to a relay takes a
 * line of its own: the retriever opens it through the relay access, waits for the relay's first
 * message, sends the question and decodes the answer. The list comes from the relay of the
 * settings, and pinging asks for it anew before it measures. The list and the latencies live in
 * one singleton, which the free functions at the end look up, so a region can be found by its code
 * once the list has arrived.
 */
#include "battle/online/relay_access.h"

#include <algorithm>
#include <chrono>

#include "battle/content/battle_content.h"
#include "battle/content/engine_db.h"
#include "battle/content/game_modes.h"
#include "battle/contracts/region_latency.h"
#include "battle/online/battle_room.h"
#include "battle/online/rules_hash.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "net/relay/session_custom_types.h"
#include "net/settings/distance.h"
#include "net/settings/server_settings.h"
#include "net/transport/network_reachability.h"
#include "platform/core/container.h"
#include "platform/core/enum_names.h"
#include "platform/core/stopwatch.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/lockstep/rules.h"
#include "platform/storage/files.h"
#include "platform/storage/files_below.h"
#include "platform/tasks/background.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/matchmaking/matchmaking.proto.h"

namespace game::online {
namespace {

const LoggerOf<battle::ISessionRegionLatencyRetriever> s_log;

class UdpRelayAccess final : public Implements<IRelayAccess> {
 public:
  explicit UdpRelayAccess(std::shared_ptr<ServerSettings> settings) : _settings(std::move(settings)) {}

  // A line says goodbye at its end. A worker waits for that, not the frame.
  std::shared_ptr<relay::IRelayLine> OpenLine(const relay::Region& region) override {
    auto line = region.host.empty() ? relay::OpenUdpLine(_settings->RelayHost(), _settings->RelayPort())
                                    : relay::OpenUdpLine(region.host, region.port);
    // The shared pointer gets a deleter that hands the raw pointer to a background task. Whoever
    // drops the last reference goes on at once, and the line is destroyed later on another thread.
    return {line.release(), [](relay::IRelayLine* ended) { RunInBackground([ended] { delete ended; }).Forget(); }};
  }
  // A relay on this machine needs no network.
  bool IsNetworkEnabled() const override {
    return DistanceTo(_settings->RelayHost()) == Distance::ThisMachine ||
           InternetReachability() != NetworkReachability::NotReachable;
  }

 private:
  const std::shared_ptr<ServerSettings> _settings;
};

// Tries the enum's values one by one from None to USW, so they have to be consecutive and USW has
// to stay the last: a value added behind it would not be found. An unknown code gives None and a
// warning.
std::int32_t ParseRegion(const std::string& code) {
  using protomodel::matchmaking::MatchmakingRegion;
  for (auto region = MatchmakingRegion::None; region <= MatchmakingRegion::USW;
       region = static_cast<MatchmakingRegion>(static_cast<int>(region) + 1))
    if (EqualIgnoringCase(ToString(region), code)) return static_cast<std::int32_t>(region);
  s_log.Warning("Can't parse matchmaking region {0}", code);
  return static_cast<std::int32_t>(MatchmakingRegion::None);
}

class SessionRegionLatencyRetriever final : public Implements<battle::ISessionRegionLatencyRetriever> {
 public:
  explicit SessionRegionLatencyRetriever(std::shared_ptr<IRelayAccess> relay) : _relay(std::move(relay)) {}

  LatencyByRegion GetLatencyByRegions() override { return _latencies; }

  // An empty region works as the fallback because OpenLine takes a region without a host for the
  // relay of the settings.
  relay::Region Find(const std::string& code) const {
    const auto found =
        std::ranges::find_if(_regions, [&](const auto& one) { return EqualIgnoringCase(one.code, code); });
    if (found != _regions.end()) return *found;
    s_log.Warning("The region {0} isn't listed: the relay of the settings takes its place", code);
    return {};
  }

  // A list that is already there isn't asked for again. After a failure it is still empty, so the
  // next call makes a new attempt.
  Task<> LearnRegions() {
    if (_regions.empty()) co_await FindRegions();
  }

  // Regions that don't answer are left out. Without a list of them the latencies stay as they were.
  Task<> PingRegions() {
    if (_isPinging) {
      s_log.Warning("Already pinging regions");
      co_return;
    }
    // Set before the first co_await, so that a second call ends at once while this one is
    // suspended. Two runs at a time would both clear and fill the latencies.
    _isPinging = true;
    const Stopwatch stopwatch;
    const auto regions = co_await FindRegions();
    // The results stand in the order of the regions, so pings[i] belongs to regions[i]. Ping takes
    // its region by value, because a coroutine that outlives the call can't rely on a reference.
    const auto pings = co_await WhenAll(StartAll(regions, [this](const auto& region) { return Ping(region); }));
    if (!regions.empty()) _latencies.Clear();
    // The first region that answers under a code keeps the entry. Codes that ParseRegion doesn't
    // know all become None: if two such regions answer in 40 and 70 ms, None gets the 40 of the
    // one listed first.
    for (std::size_t i = 0; i < regions.size(); ++i)
      if (const auto code = ParseRegion(regions[i].code); pings[i] && !_latencies.Find(code))
        _latencies[code] = *pings[i];
    _isPinging = false;
    s_log.Trace("Retreive region took {0}. Was cancelled={1}", stopwatch.ElapsedMilliseconds() / 1000.0, false);
  }

 private:
  using Clock = std::chrono::steady_clock;

  // What was listed counts at once: nobody waits for the pings.
  Task<std::vector<relay::Region>> FindRegions() {
    // A failed or empty answer returns an empty list but leaves _regions alone, so Find can go on
    // using what an earlier call has learned. The empty region in the question means the relay of
    // the settings.
    const Stopwatch stopwatch;
    const auto answer = co_await Ask({}, relay::ListRegions());
    s_log.Trace("ConnectingToNameServer took {0}. Was cancelled={1}", stopwatch.ElapsedMilliseconds() / 1000.0, false);
    const auto* const list = answer ? std::get_if<relay::RegionList>(&*answer) : nullptr;
    if (!list) s_log.Information("ConnectingToNameServer not success");
    if (!list || list->regions.empty()) co_return std::vector<relay::Region>();
    _regions = list->regions;
    co_return _regions;
  }

  // Any answer that can be decoded counts, whatever its kind. The time is rounded up to whole
  // milliseconds: 12.3 ms becomes 13, and 0.4 ms becomes 1 and not 0.
  Task<std::optional<std::int32_t>> Ping(relay::Region region) {
    Clock::duration time{};
    if (!co_await Ask(region, relay::Ping(), &time)) co_return std::nullopt;
    co_return static_cast<std::int32_t>(std::chrono::ceil<std::chrono::milliseconds>(time).count());
  }

  // The answer of that region's relay, and how long it has taken.
  Task<std::optional<relay::Message>> Ask(relay::Region region, relay::Message question,
                                          Clock::duration* time = nullptr) {
    // One deadline covers both waits. If the relay's first message takes 2 seconds, 3 are left for
    // the answer.
    const auto end = GameTime::SinceStart() + std::chrono::seconds(5);
    const auto line = _relay->OpenLine(region);
    std::vector<std::string> received;
    // TakeReceived takes the messages out of the line, so the check has to keep what it got. The
    // second wait overwrites the relay's first message, and what is decoded below is the answer.
    const auto hasAnswered = [&] { return !(received = line->TakeReceived()).empty(); };
    if (!co_await WaitUntil(hasAnswered, end - GameTime::SinceStart()))
      co_return std::nullopt;  // The relay speaks first.

    // The clock starts only after the relay has spoken, so the time for opening the line isn't
    // part of the ping.
    const auto start = Clock::now();
    line->Send(relay::Encode(question), relay::Delivery::Reliable);
    if (!co_await WaitUntil(hasAnswered, end - GameTime::SinceStart())) co_return std::nullopt;
    if (time) *time = Clock::now() - start;
    try {
      co_return relay::Decode(received.front());
    } catch (const FormatException&) {
      co_return std::nullopt;
    }
  }

  const std::shared_ptr<IRelayAccess> _relay;
  std::vector<relay::Region> _regions;
  LatencyByRegion _latencies;
  bool _isPinging = false;
};

// Joins everything that must agree between clients into one text and hashes that. Component sizes
// are in it so that a build with a different memory layout gets a different text. File names count
// without their folders, and the order in which the files are listed counts as well.
std::uint64_t HashRulesAndContent() {
  std::string text = RulesHash();
  for (const auto size : battle::EngineDB::Rules()->components.Sizes()) text += Format(" {0}", size);

  for (const auto& file : FilesBelow(simulation::ContentFolder() / "Battle"))
    if (file.extension() == ".json") text += file.filename().string() + ReadFile(file);
  // Game modes change the rules, too.
  text += ReadFile(simulation::ContentFolder() / Format("{0}.json", battle::GameModes::AddressedKey));
  return lockstep::AssetIdOf(text);
}

}  // namespace

const std::string& BattleVersion() {
  // Computed at the first call, which reads all the content files, and kept until the program
  // ends. The hash is padded to 16 hexadecimal digits: 255 would appear as 00000000000000FF.
  static const auto s_version = Format("{0}-{1:X16}", Application::Version(), HashRulesAndContent());
  return s_version;
}

Task<> LearnRegions() { return GlobalServices::Get<SessionRegionLatencyRetriever>()->LearnRegions(); }

relay::Region FindRegion(const std::string& code) {
  return GlobalServices::Get<SessionRegionLatencyRetriever>()->Find(code);
}

void RegisterRelayAccess(ContainerBuilder& builder) {
  RegisterSessionCustomType<battle::RoomPlayerProfile>(builder, PlayerExtensions::kProfileTypeCode);
  builder.Register<UdpRelayAccess>(Lifetime::Singleton).AsImplementedInterfaces();
  // AsSelf is needed as well, because LearnRegions, FindRegion and PingRegions ask for the class
  // and not for its interface. As a singleton it gives them all the same list.
  builder.Register<SessionRegionLatencyRetriever>(Lifetime::Singleton).AsImplementedInterfaces().AsSelf();
}

void PingRegions(Resolver& services) { services.Resolve<SessionRegionLatencyRetriever>()->PingRegions().Forget(); }

}  // namespace game::online
