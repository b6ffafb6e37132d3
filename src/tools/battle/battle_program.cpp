/*
 * Turns a command line into battles and prints how they went. RunBattleProgram parses the
 * arguments into Options, which refuses unknown, incomplete and contradictory ones, and gives them
 * to a Program, which does one job: a replay, a series of battles, the ladder, duels, promises or
 * a single battle. The battles of a series and single ones go through Fight, which advances them
 * and prints the line with the result; Watch adds checksums, statistics and a dump for single
 * ones. Refusals and failures travel as exceptions up to RunBattleProgram, which prints them and
 * returns 1.
 */
#include "tools/battle/battle_program.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <ctime>
#include <fstream>
#include <map>
#include <optional>
#include <ostream>
#include <thread>

#include "battle/content/replay.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/storage/files.h"
#include "simulation/model/frame_dump.h"
#include "tools/battle/arena.h"
#include "tools/battle/duels.h"
#include "tools/battle/ladder.h"
#include "tools/battle/promises.h"
#include "tools/battle/report.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kUsualMinutes = 30;
constexpr std::int32_t kMostNumber = 1'000'000'000;  // two of them add up without overflow

// One row serves the parser, the checks of what goes together and the help text.
struct Option {
  std::string_view name;
  std::string_view value;  // empty for a switch
  // Where this is false, --replay refuses the option, since a recording brings its own map, seats
  // and seed.
  bool isForReplays;
  std::string_view help;
};
constexpr Option kOptions[] = {
    {"--map", "NAME", false, "Coastlane, unless another is named"},
    {"--mode", "KEY", false, "changes the rules as that mode of BattleModesConfig.json does"},
    {"--players", "N", false, "they join two teams in turn; as many as the map has room for"},
    {"--bots", "N", false, "in the first seats; all. The others are drills, who send every command at random"},
    {"--generals", "ID,ID", false, "of the first seats; the seed chooses the others"},
    {"--levels", "N,N", false, "of all cards of the first seats; 1"},
    {"--seed", "N", false, "1"},
    {"--scripted", "", false, "drills may do what missions of tutorials do"},
    {"--battles", "N", false, "with the seeds that follow: a line each, who won how often, and what was used"},
    {"--ladder", "N", false, "as many for each bot that players meet: how often newcomers and the next bot beat it"},
    {"--step", "N", false, "of the ladder, counted from 1; all of them"},
    {"--duels", "N", false, "so many fights for each two kinds of squads: who beats whom at equal cost"},
    {"--promises", "", false, "what cards and texts say of units, buildings and skills, beside what these do"},
    {"--record", "FILE", false, "keeps the battle as a replay"},
    {"--replay", "FILE", true, "fights that battle again, and checks that it ends as it did"},
    {"--minutes", "N", true, "of a battle at most; 30, and all of a replay"},
    {"--ticks", "N", true, "as many at most, 20 of which are a second"},
    {"--speed", "N", true, "times that of life; without it, or with 0, nobody waits"},
    {"--dump", "FILE", true, "keeps the last frame as text, for compare_dumps"},
    {"--checksums", "FILE", true, "after each system: two runs come apart at the first line that they don't share"},
    {"--verbose", "", true, "prints all that the battle logs, not only its errors"},
    {"--help", "", true, "prints this"},
};

// The constructor checks names, missing values and combinations. Whether a value is a number in
// range shows only when Number or Numbers reads it.
class Options {
 public:
  explicit Options(std::span<const std::string_view> arguments) {
    for (auto next = arguments.begin(); next != arguments.end();) {
      const auto name = *next++;
      const auto* const option = std::ranges::find(kOptions, name, &Option::name);
      if (option == std::end(kOptions)) throw FormatException(Format("\"{0}\" is no option; see --help.", name));
      // What begins with "--" counts as the next option, so "--seed --verbose" lacks its N. The
      // test for the end comes first, because nothing may be read there.
      if (!option->value.empty() && (next == arguments.end() || next->empty() || next->starts_with("--")))
        throw FormatException(Format("{0} wants its {1}.", name, option->value));
      // The key is the name from the table, which lasts as long as the program, and the value is a
      // copy, so nothing here depends on the arguments later on. An option given twice keeps its
      // last value.
      _values[option->name] = option->value.empty() ? "" : *next++;
    }
    for (const auto& option : kOptions)
      if (!option.isForReplays) RefuseBoth("--replay", option.name);
    for (const auto* const many : {"--battles", "--ladder", "--duels", "--promises"})
      for (const auto* const fileOfOne : {"--record", "--dump", "--checksums"}) RefuseBoth(many, fileOfOne);
    for (const auto* const name : {"--battles", "--players", "--bots"}) RefuseBoth("--ladder", name);
    // Of the options that replays don't take, --duels goes with --seed alone and --promises with
    // none. Each has to skip its own name, or it would refuse itself.
    for (const auto& option : kOptions) {
      if (option.isForReplays) continue;
      if (option.name != "--duels" && option.name != "--seed") RefuseBoth("--duels", option.name);
      if (option.name != "--promises") RefuseBoth("--promises", option.name);
    }
  }

  bool Has(std::string_view name) const { return _values.contains(name); }
  // Empty for a switch as well as for an option that wasn't given; only Has tells them apart.
  std::string Text(std::string_view name) const { return Has(name) ? _values.at(name) : ""; }

  // Without the option there is no number, so the caller chooses the default. A number below least
  // raises an error.
  std::optional<std::int32_t> Number(std::string_view name, std::int32_t least = 0) const {
    return Has(name) ? std::optional(ReadNumber(name, _values.at(name), least)) : std::nullopt;
  }
  // Those of a list behind commas.
  std::vector<std::int32_t> Numbers(std::string_view name, std::int32_t least = 0) const {
    std::vector<std::int32_t> numbers;
    const auto text = Text(name);
    // The text needs a variable of its own, because rest is only a view of it, which gets shorter
    // by one part each time.
    for (std::string_view rest = text; !rest.empty();) numbers.push_back(ReadNumber(name, TakePart(rest, ','), least));
    return numbers;
  }

 private:
  static std::int32_t ReadNumber(std::string_view name, std::string_view text, std::int32_t least) {
    std::int32_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // Reading stops at the first character that isn't part of the number, so "1x" gives 1 and is
    // refused only because the end isn't reached. 3000000000 doesn't fit the type and comes back
    // as an error; 2147483647 fits, but is above the limit.
    if (error != std::errc() || end != text.data() + text.size() || number < least || number > kMostNumber)
      throw FormatException(
          Format("{0} wants a whole number from {1} to {2}, not \"{3}\".", name, least, kMostNumber, text));
    return number;
  }

  // The message blames the second name, so callers put the option that sets the job first:
  // "--battles" and "--record" give "--record doesn't go with --battles."
  void RefuseBoth(std::string_view one, std::string_view other) const {
    if (Has(one) && Has(other)) throw FormatException(Format("{0} doesn't go with {1}.", other, one));
  }

  std::map<std::string_view, std::string> _values;
};

Matchup ReadMatchup(const Options& options) {
  Matchup matchup{.players = options.Number("--players"),
                  .bots = options.Number("--bots"),
                  .isScripted = options.Has("--scripted")};
  // Asks first, because an empty text would replace the default map. For the mode, empty is the
  // default.
  if (options.Has("--map")) matchup.map = options.Text("--map");
  matchup.gameMode = options.Text("--mode");
  matchup.seed = options.Number("--seed").value_or(matchup.seed);
  const auto generals = options.Text("--generals");
  for (std::string_view rest = generals; !rest.empty();) matchup.generals.emplace_back(TakePart(rest, ','));
  matchup.levels = options.Numbers("--levels", 1);
  return matchup;
}

// Measures processor time, because the machine may be busy with more than this battle.
double SecondsOfProcessor() {
  timespec time{};
  // This clock counts only while this thread runs, so what matters is the difference between two
  // calls.
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

// How many of a row of battles each team, nation and general has won, and how long they took.
class Tally {
 public:
  void Add(const LocalBattle& battle) {
    const auto& frame = battle.State();
    _lengths.push_back(frame.GameTime());
    ++_wins[battle.Winner() == 0 ? "nobody" : Format("team {0}", battle.Winner())];
    for (std::int32_t i = 0; i < frame.PlayerCount(); ++i)
      if (const auto* const player = frame.PlayerData<RuntimePlayer>(PlayerRef(i)))
        for (const auto& name : {player->name, player->name.substr(0, player->name.find('_'))}) {
          ++_records[name].battles;
          _records[name].wins += player->team == battle.Winner();
        }
  }

  // Needs at least one battle, which holds because --battles starts at 1. Sorts the lengths in
  // place, so it can't be const.
  std::string Describe() {
    std::ranges::sort(_lengths);
    // The lower one of the two in the middle when the count is even: of 4 sorted lengths that is
    // index 1, and two of the four are no longer.
    auto text = Format("Battles took {0} to {1}, half of them {2} or less.\n", FormatDuration(_lengths.front()),
                       FormatDuration(_lengths.back()), FormatDuration(_lengths[(_lengths.size() - 1) / 2]));
    for (const auto& [winner, wins] : _wins)
      text += Format("{0,-28} won {1,3} of {2}\n", winner, wins, _lengths.size());
    for (const auto& [name, own] : _records) text += Format("{0,-28} won {1,3} of {2}\n", name, own.wins, own.battles);
    return text;
  }

 private:
  struct Record {
    std::int32_t battles = 0;
    std::int32_t wins = 0;
  };
  std::vector<FP> _lengths;
  std::map<std::string, std::int32_t> _wins;
  std::map<std::string, Record> _records;  // of nations and of generals
};

class Program {
 public:
  Program(const Options& options, std::ostream& out, std::ostream& errors)
      : _options(options), _out(out), _errors(errors) {}

  // Options lets at most one of these jobs through, so the order of the questions decides nothing.
  // A logged error doesn't stop a job, but makes the exit code 1.
  int Run() {
    if (_options.Has("--replay"))
      PlayBack();
    else if (const auto count = _options.Number("--battles", 1))
      FightMany(*count);
    else if (const auto each = _options.Number("--ladder", 1))
      MeasureLadder(_arena, _matchup, *each, _options.Number("--step", 1), _out, _log);
    else if (const auto fights = _options.Number("--duels", 1))
      MeasureDuels(*fights, _matchup.seed, _out, _log);
    else if (_options.Has("--promises"))
      MeasurePromises(_arena, _out, _log);
    else
      FightOne();
    return _hasLoggedErrors ? 1 : 0;
  }

 private:
  void FightOne() {
    auto battle = _arena.Start(_matchup, _log);
    Watch(battle, _minutes.value_or(kUsualMinutes));
    // Comes after Watch, so that the inputs reach to the end of the fight and the checksum is that
    // of its last frame, which PlayBack compares.
    if (_options.Has("--record"))
      Replay{battle.Record(), battle.State().CalculateChecksum()}.Save(_options.Text("--record"));
  }

  void PlayBack() {
    const auto replay = Replay::Load(_options.Text("--replay"));
    auto battle = _arena.Repeat(replay.recording, _log);
    // When --minutes or --ticks stops the replay early, it hasn't reached the frame that the
    // checksum belongs to, so nothing is compared.
    const bool isCutShort = Watch(battle, _minutes.value_or(kMostNumber));
    if (!isCutShort && battle.State().CalculateChecksum() != replay.checksum)
      throw InvalidOperationException(
          "The recorded battle ended otherwise: rules or content have changed since. If not, --checksums shows where.");
  }

  void FightMany(std::int32_t count) {
    Coverage coverage;
    Tally tally;
    // Counts the seed up on a copy: "--seed 7 --battles 2" fights 7 and 8. Neither number exceeds
    // kMostNumber, so the seed can't overflow.
    for (auto matchup = _matchup; count-- > 0; ++matchup.seed) {
      auto battle = _arena.Start(matchup, _log);
      battle.NoteIn(coverage);
      // Without a line break, because Fight prints the rest of this line.
      _out << Format("seed {0,3}: ", matchup.seed);
      Fight(battle, _minutes.value_or(kUsualMinutes));
      tally.Add(battle);
    }
    _out << "\n" << tally.Describe() << "\n" << DescribeCoverage(coverage);
  }

  bool Watch(LocalBattle& battle, std::int32_t minutes) {
    std::ofstream checksums;
    if (_options.Has("--checksums")) {
      checksums.open(_options.Text("--checksums"));
      // The battle writes to this stream while it advances, and the stream ends with this method,
      // so the battle mustn't advance after Watch has returned.
      battle.WriteChecksums(checksums);
    } else {
      battle.MeasureSystems();
    }
    const bool goesOn = Fight(battle, minutes);
    // A file that couldn't be opened has left the stream in a failed state, so this one check
    // covers opening and writing, though only after the fight. A stream that was never opened
    // passes.
    if (!checksums.flush()) throw FileException(Format("Can't write {0}.", _options.Text("--checksums")));
    _out << "\n" << DescribeStatistics(battle.State()) << "\n" << DescribeSystemTimes(battle);
    if (_options.Has("--dump")) ReplaceFile(_options.Text("--dump"), DumpFrame(battle.State(), DumpFlags::None));
    return goesOn;
  }

  // Prints a line on how it went. Says whether the battle would go on after so many minutes.
  bool Fight(LocalBattle& battle, std::int32_t minutes) {
    const auto& frame = battle.State();
    const auto start = std::chrono::steady_clock::now();
    double seconds = 0;
    double slowestTick = 0;
    bool goesOn = true;
    // Whole minutes count: with a limit of 1, the loop goes on at 59.95 seconds and stops at 60,
    // after 1200 ticks. When a limit stops it, goesOn is still true unless that last tick also
    // ended the battle.
    while (goesOn && frame.GameTime().ToInt() / 60 < minutes && frame.Number() < _ticks) {
      const auto before = SecondsOfProcessor();
      goesOn = battle.Advance();
      const auto time = SecondsOfProcessor() - before;
      seconds += time;
      slowestTick = std::max(slowestTick, time);
      // Waits for a moment counted from the start instead of for a span per tick, so delays don't
      // add up. At speed 2, second 10 of the battle is due after 5 seconds; a battle that lags
      // behind doesn't wait at all.
      if (_speed > 0)
        std::this_thread::sleep_until(start + std::chrono::milliseconds((frame.GameTime() * 1000).ToInt()) / _speed);
    }

    const auto points = [&](std::size_t team) {
      return Max(0, frame.Globals<Globals>().teams[team].state.victoryPoints).ToInt();
    };
    const auto result =
        battle.Winner() == 0 ? "nobody has won" : Format("team {0} has won ({1})", battle.Winner(), battle.Reason());
    // The rate is that of processor time, so the waits of --speed don't lower it. std::endl
    // flushes, which shows each line of a series as soon as its battle is over.
    _out << Format("{0,5} {1}, points {2} : {3}, {4:F0} ticks a second, {5:F1} ms at most, checksum {6:X16}",
                   FormatDuration(frame.GameTime()), result, points(0), points(1), frame.Number() / seconds,
                   slowestTick * 1000, frame.CalculateChecksum())
         << std::endl;
    return goesOn;
  }

  const Options& _options;
  std::ostream& _out;
  std::ostream& _errors;
  // Members are set up in the order of their declaration, so _options has to stay above those that
  // read it. As _arena follows them, a wrong number here is refused before the content is loaded.
  const Matchup _matchup = ReadMatchup(_options);
  const std::optional<std::int32_t> _minutes = _options.Number("--minutes", 1);
  const std::int32_t _ticks = _options.Number("--ticks", 1).value_or(kMostNumber);
  const std::int32_t _speed = _options.Number("--speed").value_or(0);
  const Arena _arena;
  bool _hasLoggedErrors = false;
  const Simulation::Log _log = [this](Severity severity, const std::string& text) {
    // Stays set once it is, so one error in a long series is enough for the exit code.
    _hasLoggedErrors = _hasLoggedErrors || severity == Severity::Error;
    if (severity == Severity::Error || _options.Has("--verbose")) _errors << text << "\n";
  };
};

}  // namespace

int RunBattleProgram(std::span<const std::string_view> arguments, std::ostream& out, std::ostream& errors) {
  try {
    const Options options(arguments);
    // The options are parsed before this question, so an unknown one is refused even beside
    // --help.
    if (!options.Has("--help")) return Program(options, out, errors).Run();
    out << "Fights a battle without a screen, and tells how it went.\n\n";
    for (const auto& option : kOptions) out << Format("  {0,-11} {1,-6} {2}\n", option.name, option.value, option.help);
    return 0;
  } catch (const std::exception& error) {
    errors << error.what() << "\n";
    return 1;
  }
}

}  // namespace game::simulation
