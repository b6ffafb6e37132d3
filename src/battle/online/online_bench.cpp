// What a player sees and feels of his line: whether soldiers on the march stand still or leap, and how long his orders
// take to act. Two people fight over a relay in this process, on its clock, so that other programs disturb nothing.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <random>
#include <unordered_map>
#include <vector>

#include "backend/testing/memory_relay.h"
#include "battle/content/engine_db.h"
#include "battle/online/online_game.h"
#include "net/relay/relay_client.h"
#include "platform/lockstep/math/floating.h"
#include "platform/lockstep_view/entity_view_updater.h"
#include "platform/scene/scenes.h"
#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/flow/globals.h"
#include "simulation/movement/movable.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/human_animator.h"
#include "tools/battle/arena.h"

namespace game::online {
namespace {

using namespace std::chrono_literals;
using lockstep::EntityRef;
using lockstep::Session;
using relay::ClientState;
using Time = relay::MemoryRelay::Time;

constexpr Time kPicture = 16'667us;
// The line and the relay move in steps of about 2 ms, an eighth of a picture, so that the rest of
// a gap is brought up to date more often than the clients are served.
constexpr Time kStep = kPicture / 8;

// With `every` at zero there are no gaps and the weather stays as given. Otherwise the length of a
// gap is drawn evenly between `shortest` and `longest`.
struct Trouble {
  relay::MemoryRelay::Weather weather;
  Time every{};  // once in such a time nothing comes through
  Time shortest{}, longest{};
};

// The way to one player, which brings nothing for a while now and then, and then all at once.
class TroubledLine {
 public:
  explicit TroubledLine(const Trouble& trouble) : weather(trouble.weather), _trouble(trouble) {}

  void Advance(Time now) {
    if (_trouble.every == Time()) return;
    // `_next` starts at zero, so the first gap opens on the first call. The following one is
    // counted from the start of this gap, not from its end.
    if (now >= _next) {
      const std::chrono::duration<double> variety = _trouble.longest - _trouble.shortest;
      const auto length = variety * std::uniform_real_distribution()(_random);
      _end = now + _trouble.shortest + std::chrono::duration_cast<Time>(length);
      _next = now + _trouble.every;
    }
    // A gap is nothing but added delay, as long as what is left of it, so that all that is sent
    // within it falls due together. With a delay of 25 ms and a gap of 300 ms, what leaves 100 ms
    // into the gap gets 225 ms and what leaves at 200 ms gets 125 ms; both are due at 325 ms.
    // After the gap the difference is negative and counts as zero.
    weather.delay = _trouble.weather.delay + std::max(_end - now, Time());
  }

  relay::MemoryRelay::Weather weather;

 private:
  const Trouble _trouble;
  Time _next{}, _end{};
  // The fixed seed gives the same gaps in each run, so that two runs can be compared.
  std::minstd_rand _random{std::minstd_rand::default_seed};
};

// Views without models.
class PlainViews final : public lockstep::EntityViewUpdater {
  // The asset is ignored: an empty object carries the view, since the transform is all that
  // Onlooker reads.
  Ref<lockstep::EntityView> CreateEntityViewInstance(const lockstep::EntityViewAsset& /*asset*/,
                                                     std::optional<Vector3> position,
                                                     std::optional<Quaternion> rotation) override {
    const auto view = GameObject::Create("View")->AddComponent<lockstep::EntityView>();
    ActivateMapEntityInstance(view, position, rotation);
    return view;
  }
};

// What soldiers on the march look like, from picture to picture.
class Onlooker {
 public:
  // Must be called once for each picture, because a way is measured against the picture just
  // before and divided by nothing but its fixed length.
  void Look(const lockstep::Frame& frame, const PlainViews& views) {
    ++_pictures;
    constexpr float kSeconds = std::chrono::duration<float>(kPicture).count();
    int marching = 0;
    int standing = 0;
    for (const auto [entity, animator, movable] : frame.Filter<simulation::HumanAnimator, simulation::Movable>()) {
      const auto view = views.GetView(entity);
      if (!view) continue;
      const auto position = view->GetTransform()->Position();
      const auto rotation = view->GetTransform()->Rotation();
      const auto speed = std::abs(lockstep::ToFloat(movable.stats.movement.moveSpeed));
      auto& seen = _seen[entity];
      // The new entry is built before the old one is replaced, so `seen.fastest` on the right is
      // still the old maximum. From here on `before` is the last picture and `seen` this one.
      const auto before = std::exchange(seen, {_pictures, position, rotation, speed, std::max(seen.fastest, speed)});
      // A soldier counts if he was also seen in the picture just before and had a speed of at
      // least 1 in both. A new entry has picture -1, and the count is already 1 or more here, so a
      // first sight is left out.
      if (before.picture + 1 != _pictures || std::min(speed, before.speed) < 1) continue;
      const auto way = Distance(position, before.position);
      ++marching;
      // Less than a tenth of the way expected at the lower of the two speeds is standing. At 3 m/s
      // a picture should bring 0.05 m, so anything under 0.005 m counts.
      if (way < 0.1f * std::min(speed, before.speed) * kSeconds) ++standing;
      // Negative for an ordinary step. The fastest speed so far is the measure, so that a soldier
      // who is slowing down isn't taken for one who leaps.
      leaps.push_back(way - seen.fastest * kSeconds);
      turns.push_back(Angle(rotation, before.rotation));
    }
    marchingSoldiers += marching;
    standingSoldiers += standing;
    // More than four fifths must stand: 9 of 10 are a stop, 8 of 10 are not. In whole numbers that
    // is 45 > 40 against 40 > 40.
    const bool isStop = marching > 0 && standing * 5 > marching * 4;
    _stoppedPictures = isStop ? _stoppedPictures + 1 : 0;
    // Counted at exactly the second picture in a row, so that a long stop counts once and a single
    // still picture not at all.
    if (_stoppedPictures == 2) ++stops;
  }

  int marchingSoldiers = 0;
  int standingSoldiers = 0;
  int stops = 0;             // of more than a picture
  std::vector<float> leaps;  // metres beyond a soldier's fastest walk
  std::vector<float> turns;  // degrees

 private:
  struct Seen {
    int picture = -1;
    Vector3 position;
    Quaternion rotation;
    float speed = 0;
    float fastest = 0;
  };
  struct Hash {
    std::size_t operator()(EntityRef entity) const { return static_cast<std::size_t>(entity.index); }
  };

  int _pictures = 0;
  int _stoppedPictures = 0;
  std::unordered_map<EntityRef, Seen, Hash> _seen;
};

// Two clients in one room, with the troubled line leading to the first. His battle has a runner
// and views, the other's is a bare session that serves for comparison and sends its own player's
// record.
class OnlineBattle {
 public:
  explicit OnlineBattle(const Trouble& trouble) : _line(trouble), _otherLine({.weather = {.delay = 15ms}}) {
    lockstep::RegisterEntityViewClasses();
    _views = GameObject::Create("Views")->AddComponent<PlainViews>();
    for (auto* const client : {&_client, &_otherClient}) {
      client->Connect();
      // Waiting means running pictures, since the relay's clock stands still otherwise. RunPicture
      // can be used this early because it leaves out the battle until `_other` exists.
      Until([&] { return client->State() == ClientState::ConnectedToMasterServer; });
      client->JoinOrCreateRoom("room");
      Until([&] { return client->State() == ClientState::Joined; });
    }
    // The arena's battle is started for its record alone: both clients join with its start, and
    // its inputs supply the players' data below.
    const simulation::Arena arena;
    const auto battle = arena.Start({});
    const auto& start = battle.Record().start;
    _inputs = _client.JoinBattle(start);
    _otherInputs = _otherClient.JoinBattle(start);
    Until([&] { return _inputs->HasStarted() && _otherInputs->HasStarted(); });
    _runner = StartOnlineRunner(_inputs, {.start = start});
    _other = std::make_unique<Session>(battle::EngineDB::Rules(), _otherInputs, New<lockstep::EventDispatcher>(),
                                       lockstep::SessionOptions{.localPlayers = _otherInputs->LocalPlayers(),
                                                                .mode = lockstep::GameMode::Multiplayer});
    // Each game sends the data of its own local player and skips the rest, so that both records
    // travel over the relay as they would from two devices.
    for (auto* const game : {&_runner->Game(), _other.get()})
      for (const auto& input : battle.Record().inputs)
        if (input.player == game->LocalPlayers().front()) game->SendPlayerData(input.player, input.bytes);
  }
  ~OnlineBattle() {
    // The runner is shut down before its object goes with the scenes. Clearing them leaves nothing
    // behind for the next benchmark in this process.
    if (_runner) _runner->Shutdown();
    Scenes::Clear();
  }

  // The order matters: first the relay delivers, then the clients take in what has come, then both
  // battles advance. Only after that are the order and the checksums looked at, so that they
  // belong to this picture.
  void RunPicture() {
    for (int step = 0; step < 8; ++step) {
      _line.Advance(_relay.Now());
      _relay.Advance(kStep);
    }
    _client.Service(_relay.Now());
    _otherClient.Service(_relay.Now());
    if (_other) _other->Update(std::chrono::duration_cast<TimeSpan>(kPicture));
    FrameLoop::RunFrame(kPicture);
    if (!_other) return;
    NoteOrder();
    Compare(_runner->Game());
    Compare(*_other);
  }
  void RunFor(Time time) {
    for (const auto end = _relay.Now() + time; _relay.Now() < end;) RunPicture();
  }
  // The predicted frame is the one that the views show, while orders and checksums go by the
  // verified one.
  void Look(Onlooker& onlooker) const { onlooker.Look(_runner->Game().PredictedFrame(), *_views); }

  // Unless one is still on its way.
  void SendOrder() {
    // Zero stands for no order on its way. The clock has long left zero, since connecting took
    // pictures.
    if (_sent != Time()) return;
    _sent = _relay.Now();
    // Inputs up to this count are older than the order, so NoteOrder begins its search behind
    // them.
    _known = _inputs->Record().inputs.size();
    _runner->Game().SendCommand(simulation::MoveCommand());
  }

  bool IsFighting() const {
    return _runner->Game().VerifiedFrame().Globals<simulation::Globals>().gameState == simulation::GameState::Battle;
  }

  std::vector<double> orderTimes;  // from the click to the effect, in milliseconds
  int comparedTicks = 0;
  int differentTicks = 0;

 private:
  template <class Predicate>
  void Until(Predicate isSo) {
    while (!isSo()) RunPicture();
  }

  static relay::RelayClient::Identity IdentityOf(const std::string& name) {
    return {name, "1", [](std::string_view challenge) { return relay::ProofOf("secret", challenge); }};
  }

  void NoteOrder() {
    if (_sent == Time()) return;
    const auto& inputs = _inputs->Record().inputs;
    const auto own =
        std::find_if(inputs.begin() + static_cast<std::ptrdiff_t>(_known), inputs.end(), [&](const auto& input) {
          return input.player == _inputs->LocalPlayers().front() && input.kind == lockstep::InputKind::Command;
        });
    // The order has acted once it is in the record and the verified frame has reached its tick.
    // The time is taken after a whole picture, so it is a little long, by less than a picture.
    if (own == inputs.end() || _runner->Game().VerifiedFrame().Number() < own->tick) return;
    orderTimes.push_back(std::chrono::duration<double, std::milli>(_relay.Now() - std::exchange(_sent, {})).count());
  }

  void Compare(const Session& game) {
    // Rounds down to a multiple of 60, so that two games at different ticks meet at the same one:
    // 130 and 175 both give 120.
    const auto tick = game.VerifiedFrame().Number() / 60 * 60;
    const auto checksum = game.ChecksumAt(tick);
    if (!checksum) return;
    auto& known = _checksums[&game == _other.get()];
    // A tick that this game has already entered is left alone, so that each is compared once, by
    // whichever game reaches it second.
    if (!known.emplace(tick, *checksum).second) return;
    const auto& others = _checksums[&game != _other.get()];
    const auto other = others.find(tick);
    if (other == others.end()) return;
    ++comparedTicks;
    if (other->second != *checksum) ++differentTicks;
  }

  // The lines and the relay must stay above the clients, whose initializers use them; members are
  // built in the order of declaration.
  TroubledLine _line, _otherLine;
  relay::MemoryRelay _relay{[](const std::string&) { return "secret"; }};
  relay::RelayClient _client{_relay.Opener(_line.weather), IdentityOf("me")};
  relay::RelayClient _otherClient{_relay.Opener(_otherLine.weather), IdentityOf("you")};
  std::shared_ptr<relay::RelayInputSource> _inputs, _otherInputs;
  Ref<PlainViews> _views;
  Ref<lockstep::SessionRunner> _runner;
  std::unique_ptr<Session> _other;
  std::map<std::int32_t, std::uint64_t> _checksums[2];
  Time _sent{};
  std::size_t _known = 0;
};

void Line(benchmark::State& state, const Trouble& trouble) {
  constexpr auto kUnmeasured = 60s;
  constexpr auto kMeasured = 180s;
  for (auto _ : state) {
    OnlineBattle battle(trouble);
    battle.RunFor(kUnmeasured);
    Onlooker onlooker;
    battle.orderTimes.clear();
    // 180 s hold 10,799 whole pictures. The loop ends sooner if the battle does.
    for (int picture = 0; picture < kMeasured / kPicture && battle.IsFighting(); ++picture) {
      if (picture % 37 == 0) battle.SendOrder();
      battle.RunPicture();
      battle.Look(onlooker);
    }
    auto& orders = battle.orderTimes;
    // Also guards the sums below: `back()` and the indexes need entries, and a leap on the list
    // means that at least one marching soldier was counted, so the division has no zero.
    if (orders.empty() || onlooker.leaps.empty() || battle.comparedTicks == 0) return state.SkipWithError("No battle");
    if (battle.differentTicks > 0) return state.SkipWithError("The players' battles differ.");
    std::ranges::sort(orders);
    std::ranges::sort(onlooker.leaps);
    std::ranges::sort(onlooker.turns);
    const auto minutes = std::chrono::duration<double, std::ratio<60>>(kMeasured).count();
    const auto great = onlooker.leaps.end() - std::ranges::upper_bound(onlooker.leaps, 0.1f);
    state.counters["standing %"] = 100.0 * onlooker.standingSoldiers / onlooker.marchingSoldiers;
    state.counters["stops/min"] = onlooker.stops / minutes;
    state.counters["leap m"] = onlooker.leaps.back();
    state.counters["leaps/min"] = static_cast<double>(great) / minutes;
    // Near the greatest turn, without the rarest outliers: of 20,000 sorted turns this takes index
    // 19,998. The index stays below the size for every list that isn't empty.
    state.counters["turn"] = onlooker.turns[onlooker.turns.size() * 9999 / 10000];
    state.counters["order ms"] = orders[orders.size() / 2];
    state.counters["order 99%"] = orders[orders.size() * 99 / 100];
  }
}

// The braces hold commas, which the preprocessor takes for separators, so the trouble comes in as
// variable arguments. One iteration is enough because clock and gaps are the same each time.
#define LINE(name, ...) BENCHMARK_CAPTURE(Line, name, Trouble __VA_ARGS__)->Iterations(1)->Unit(benchmark::kSecond)
LINE(clean, {.weather = {.delay = 50ms}});
LINE(loss, {.weather = {.delay = 45ms, .jitter = 10ms, .loss = 0.05}});
// Without `shortest` a gap may be anything from nothing to 120 ms.
LINE(wifi, {.weather = {.delay = 15ms}, .every = 2s, .longest = 120ms});
LINE(mobile, {.weather = {.delay = 40ms}, .every = 4s, .longest = 150ms});
LINE(gaps300, {.weather = {.delay = 25ms}, .every = 5s, .shortest = 300ms, .longest = 300ms});
LINE(gaps500, {.weather = {.delay = 25ms}, .every = 5s, .shortest = 500ms, .longest = 500ms});
LINE(gaps1000, {.weather = {.delay = 25ms}, .every = 5s, .shortest = 1s, .longest = 1s});

}  // namespace
}  // namespace game::online
