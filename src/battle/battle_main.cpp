// Fights a battle as fast as it can, and tells how it went.
//
//   game_battle [--map Coastlane] [--bots N] [--seed N] [--minutes N] [--speed N] [--record FILE] [--verbose]
//               [--scripted]         drills may do what missions of tutorials do
//   game_battle --replay FILE
//   game_battle --battles N ...       the seeds that follow, too: a line each, then what none of them has used
//
// Seats without a bot are played by drills. The speed is that of life times N; without it, or with 0, nobody waits.
#include <algorithm>
#include <charconv>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <exception>
#include <map>
#include <string>
#include <string_view>
#include <thread>

#include "battle/battle_content.h"
#include "battle/local_battle.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/lockstep/bit_stream.h"
#include "platform/storage/files.h"
#include "simulation/flow/statistics.h"

namespace game::simulation {
namespace {

// 20 ticks a second, 50 ms each; Run's pacing and the clock in PrintResult rest on the same rate.
constexpr std::int32_t kTicksPerMinute = 20 * 60;

using Options = std::map<std::string, std::string>;

// Starts from the defaults and overwrites them, so of a repeated option the last one counts.
// Options without a default stay absent unless given, and the program asks with contains whether
// they are there.
Options ReadOptions(int count, char** arguments) {
  static constexpr std::string_view kNames[] = {"map",     "bots",   "seed",   "minutes", "speed",
                                                "battles", "record", "replay", "verbose", "scripted"};
  Options options{{"map", "Coastlane"}, {"bots", "0"}, {"seed", "1"}, {"minutes", "30"}, {"speed", "0"}};
  for (int i = 1; i < count; ++i) {
    const std::string_view argument = arguments[i];
    const auto* const name = std::ranges::find(kNames, argument.substr(std::min(argument.size(), std::size_t{2})));
    if (!argument.starts_with("--") || name == std::end(kNames))
      throw FormatException(Format("\"{0}\" is no option.", argument));
    // What starts with -- is the next option, not a value: in --verbose --seed 3 verbose gets an
    // empty text. A value such as -5 is taken here and refused by NumberOf.
    const bool hasValue = i + 1 < count && !std::string_view(arguments[i + 1]).starts_with("--");
    options[std::string(*name)] = hasValue ? arguments[++i] : "";
  }
  return options;
}

std::int32_t NumberOf(const Options& options, const std::string& name) {
  const auto& text = options.at(name);
  std::int32_t number = 0;
  // The whole text must be a number: 12x stops before its end, and an empty text or a number
  // beyond 32 bits sets the error.
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size() || number < 0)
    throw FormatException(Format("--{0} wants a number, not \"{1}\".", name, text));
  return number;
}

// What a file holds: a battle, and what it came to.
struct Replay {
  Recording recording;
  // Of the state in which the recorded run stopped; PlayBack must arrive at the same.
  std::uint64_t checksum = 0;
  void Visit(Fields& fields) {
    fields("recording", recording);
    fields("checksum", checksum);
  }
};

// Nations and generals in turn.
std::vector<Participant> MakeParticipants(const AssetDatabase& assets, const Options& options) {
  const Collection collection(ContentFolder());
  const auto seed = NumberOf(options, "seed");
  std::vector<Participant> participants;
  for (std::int32_t i = 0; i < BattleSettings::Of(assets).FindMap(options.at("map")).players; ++i) {
    // The seed swaps the sides: with seed 2 seat 0 is usa, with seed 3 it is germany.
    const char* const nation = (i + seed) % 2 == 0 ? "usa" : "germany";
    const auto generals = collection.GeneralsOf(nation);
    // Seeds and seats share an index in pairs, so both sides get the same place in their lists:
    // seeds 2 and 3 give seats 0 and 1 index 1. The remainder wraps it around in shorter lists.
    const auto& general = generals.at(static_cast<std::size_t>(seed / 2 + i / 2) % generals.size());
    auto& participant = participants.emplace_back();
    participant.setup = collection.MakePlayer(assets, nation, general, static_cast<std::uint8_t>(i % 2 + 1));
    // Bots take the first seats; with --bots 1 seat 0 is a bot and the rest are drills.
    participant.setup.activateBot = i < NumberOf(options, "bots");
    participant.isDrill = !participant.setup.activateBot;
  }
  return participants;
}

void PrintStatistics(const Frame& frame) {
  std::printf("\n%-26s %6s %6s %6s %6s %6s %6s %6s %6s %6s\n", "player", "squads", "killed", "units", "built", "razed",
              "points", "supply", "spent", "skills");
  for (std::int32_t i = 0; i < frame.PlayerCount(); ++i) {
    const auto* const player = frame.PlayerData<RuntimePlayer>(PlayerRef(i));
    const auto* const statistics = TryGetStatistics(frame, PlayerRef(i));
    if (!player || !statistics) continue;
    std::printf("%d %-24s %6d %6d %6d %6d %6d %6d %6d %6d %6d\n", player->team, player->name.c_str(),
                statistics->squadsCreatedAmount, statistics->killedSquadsAmount, statistics->unitsBuilt,
                statistics->buildingsConstructed, statistics->buildingsDestroyed,
                statistics->resourcePointsCapturedAmount, statistics->supplyCollected.ToInt(),
                statistics->supplySpend.total, statistics->skillActivatedCount);
  }
}

void PrintTimes(const LocalBattle& battle) {
  // A copy, to be sorted with the longest time first. Systems below one percent of the total
  // aren't printed: 30 ms of 2000 ms are 1.5 % and show, 10 ms don't.
  auto times = battle.SystemTimes();
  std::chrono::nanoseconds total{};
  for (const auto& [time, name] : times) total += time;
  std::ranges::sort(times, std::greater());
  std::printf("\n");
  for (const auto& [time, name] : times)
    if (const auto share = 100.0 * static_cast<double>(time.count()) / static_cast<double>(total.count()); share >= 1)
      std::printf("%5.1f %% %s\n", share, name.c_str());
}

// Of the processor: the machine may be busy with more than this battle.
double SecondsOfProcessor() {
  timespec time{};
  // Counts this thread only, and not while it sleeps, so the waiting for --speed doesn't enter the
  // figures.
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

// One battle as far as the options let it go.
struct Run {
  // The constructor fights the whole battle: it stops when Advance returns false or the minutes
  // are used up, whichever is first. What remains is the processor time of all ticks together and
  // of the slowest.
  Run(LocalBattle& battle, const Options& options) {
    const auto speed = NumberOf(options, "speed");
    const auto lastTick = NumberOf(options, "minutes") * kTicksPerMinute;
    // Waits are reckoned from here and not from the tick before, so delays don't add up: at speed
    // 2 tick 100 is due after 50 * 100 / 2 = 2500 ms, and a late battle catches up.
    const auto start = std::chrono::steady_clock::now();
    bool goesOn = true;
    while (goesOn && battle.State().Number() < lastTick) {
      const auto before = SecondsOfProcessor();
      goesOn = battle.Advance();
      const auto time = SecondsOfProcessor() - before;
      seconds += time;
      slowestTick = std::max(slowestTick, time);
      if (speed > 0)
        std::this_thread::sleep_until(start + std::chrono::milliseconds(50) * battle.State().Number() / speed);
    }
  }
  double seconds = 0;
  double slowestTick = 0;
};

void PrintResult(const LocalBattle& battle, const Run& run) {
  const auto& frame = battle.State();
  const auto& teams = frame.Globals<Globals>().teams;
  // Teams are 1 and 2, so 3 minus the loser is the winner.
  const auto result = battle.Loser() == 0
                          ? "nobody has won"
                          : Format("team {0} has won ({1})", 3 - battle.Loser(), ToString(battle.Reason()));
  // Tick 1830 shows as 1:31, since 1830 / 1200 is 1 minute, and 1830 / 20 = 91 seconds leave 31
  // beside it.
  std::printf("%2d:%02d %s, points %d : %d, %.0f ticks a second, %.1f ms at most, checksum %016llx\n",
              frame.Number() / kTicksPerMinute, frame.Number() / 20 % 60, result.c_str(),
              teams[0].state.victoryPoints.ToInt(), teams[1].state.victoryPoints.ToInt(), frame.Number() / run.seconds,
              run.slowestTick * 1000, static_cast<unsigned long long>(frame.CalculateChecksum()));
  // With many battles each line shows at once, even when the output goes to a file or pipe.
  std::fflush(stdout);
}

class Program {
 public:
  explicit Program(Options options) : _options(std::move(options)) {}

  void FightOne() {
    LocalBattle battle(_rules, MakeConfig(), MakeParticipants(*_assets, _options), _log);
    Watch(battle);
    if (!_options.contains("record")) return;
    constexpr std::size_t kMostBytes = 1 << 26;
    const auto bytes = ToBytes(Replay{battle.Record(), battle.State().CalculateChecksum()}, kMostBytes);
    ReplaceFile(_options.at("record"), {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  }

  // The battle comes from the recording, so the options for map, seed and bots aren't read;
  // --minutes and --speed still apply through Watch.
  void PlayBack() {
    const auto bytes = ReadFile(_options.at("replay"));
    Replay replay;
    FromBytes({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()}, replay);
    LocalBattle battle(_rules, replay.recording, _log);
    Watch(battle);
    if (battle.State().CalculateChecksum() != replay.checksum)
      throw InvalidOperationException("The recorded battle ended otherwise.");
  }

  void FightMany() {
    Coverage coverage;
    // Read before the loop, which overwrites the option: --seed 5 --battles 3 fights with 5, 6 and
    // 7. MakeConfig and MakeParticipants both take the seed from there.
    const auto first = NumberOf(_options, "seed");
    for (std::int32_t i = 0; i < NumberOf(_options, "battles"); ++i) {
      _options["seed"] = std::to_string(first + i);
      LocalBattle battle(_rules, MakeConfig(), MakeParticipants(*_assets, _options), _log);
      // All battles note in one coverage, so Missing lists what not one of them used.
      battle.NoteIn(coverage);
      PrintResult(battle, Run(battle, _options));
    }
    std::printf("\nNever used:\n");
    for (const auto& kind : coverage.Missing()) std::printf("  %s\n", kind.c_str());
  }

 private:
  RuntimeConfig MakeConfig() const {
    auto config = BattleSettings::Of(*_assets).MakeConfig(_options.at("map"), NumberOf(_options, "seed"));
    config.isNewTutorial = _options.contains("scripted");
    return config;
  }

  void Watch(LocalBattle& battle) const {
    // Has to be asked for before Run is made, since its constructor does all the fighting.
    battle.MeasureSystems();
    PrintResult(battle, Run(battle, _options));
    PrintStatistics(battle.State());
    PrintTimes(battle);
  }

  // The order counts, as members are initialized in the order of their declaration: _rules needs
  // _assets, and _log reads _options.
  Options _options;
  const std::shared_ptr<AssetDatabase> _assets = LoadBattleContent();
  const std::shared_ptr<const BattleRules> _rules = std::make_shared<const BattleRules>(_assets);
  const Simulation::Log _log = [isVerbose = _options.contains("verbose")](Severity severity, const std::string& text) {
    if (severity == Severity::Error || isVerbose) std::fprintf(stderr, "%s\n", text.c_str());
  };
};

}  // namespace
}  // namespace game::simulation

int main(int count, char** arguments) {
  try {
    const auto options = game::simulation::ReadOptions(count, arguments);
    game::simulation::Program program(options);
    // A replay goes before --battles if both are given. Whatever throws, a checksum that differs
    // included, ends in exit code 1.
    if (options.contains("replay"))
      program.PlayBack();
    else if (options.contains("battles"))
      program.FightMany();
    else
      program.FightOne();
    return 0;
  } catch (...) {
    std::fprintf(stderr, "%s\n", game::Describe(std::current_exception()).c_str());
    return 1;
  }
}
