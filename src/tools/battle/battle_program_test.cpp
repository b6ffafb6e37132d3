/*
 * Runs the whole program within this process and checks its exit code, output and errors. An
 * Outcome makes the call in its constructor and keeps all three for the test to look at. The tests
 * cover refused command lines, a series of battles, the tables of duels, and a recorded battle
 * that is played back in full, in part and from damaged files.
 */
#include "tools/battle/battle_program.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <regex>
#include <sstream>

#include "battle/content/replay.h"
#include "platform/core/format.h"
#include "platform/storage/files.h"
#include "tools/battle/error_log.h"

namespace game::simulation {
namespace {

using ::testing::HasSubstr;

// For all tests of this program: what one of them has to say would be lost in the log.
struct ErrorsOnly final : ::testing::Environment {
  void SetUp() override { LogManager::SetImplementation(New<ErrorLog>()); }
};
// The variable exists only for its initializer, which registers the environment before main
// begins. Googletest owns the object from then on and deletes it.
[[maybe_unused]] const auto* const s_errorsOnly = ::testing::AddGlobalTestEnvironment(new ErrorsOnly);

struct Outcome {
  explicit Outcome(const std::vector<std::string_view>& arguments) {
    std::ostringstream outStream;
    std::ostringstream errorStream;
    code = RunBattleProgram(arguments, outStream, errorStream);
    out = outStream.str();
    errors = errorStream.str();
  }
  // Without what depends on the machine.
  std::string Result() const {
    // Cuts out the rate and the slowest tick, and drops each line with a percentage, as the table
    // of system times has. The dot doesn't match a line break here, so no more than that line
    // goes.
    return std::regex_replace(out, std::regex(R"(\S+ ticks a second, \S+ ms at most| *\S+ % .*\n)"), "");
  }

  int code;
  std::string out;
  std::string errors;
};

TEST(BattleProgramTest, RefusesWhatItCannotDo) {
  // A switch takes no value, so the "yes" after --verbose is read as an option of its own.
  // 2147483647 would fit the type of a seed, but not the limit of the program.
  const std::pair<std::vector<std::string_view>, const char*> cases[] = {
      {{"--fast"}, R"("--fast" is no option)"},
      {{"--verbose", "yes"}, R"("yes" is no option)"},
      {{"--record"}, "--record wants its FILE."},
      {{"--seed", "--verbose"}, "--seed wants its N."},
      {{"--seed", "1x"}, R"(--seed wants a whole number from 0 to 1000000000, not "1x".)"},
      {{"--seed", "2147483647", "--battles", "2"}, "--seed wants a whole number"},
      {{"--minutes", "0"}, "--minutes wants a whole number from 1"},
      {{"--battles", "0"}, "--battles wants a whole number from 1"},
      {{"--battles", "2", "--record", "file"}, "--record doesn't go with --battles."},
      {{"--battles", "2", "--dump", "file"}, "--dump doesn't go with --battles."},
      {{"--battles", "2", "--ladder", "2"}, "--battles doesn't go with --ladder."},
      {{"--duels", "2", "--map", "RiverPort"}, "--map doesn't go with --duels."},
      {{"--ladder", "2", "--step", "99"}, "The ladder has only "},
      {{"--replay", "file", "--seed", "2"}, "--seed doesn't go with --replay."},
      {{"--replay", "no/such/file"}, "Can't read no/such/file"},
      {{"--map", "Moon"}, R"(There is no "Moon", only Coastlane, RiverPort, )"},
      {{"--mode", "Peace"}, R"(There is no "Peace", only )"},
      {{"--players", "1"}, "A battle takes 2 players at least"},
      {{"--players", "3"}, "Coastlane has room for 2."},
      {{"--bots", "3"}, "more bots or generals than the 2 players"},
      {{"--generals", "usa_general_air,Caesar"}, R"(There is no "Caesar", only germany_general_)"},
  };
  for (const auto& [arguments, error] : cases) {
    const Outcome outcome(arguments);
    EXPECT_EQ(outcome.code, 1) << error;
    // An empty output shows that the refusal came before the first line of a result.
    EXPECT_EQ(outcome.out, "") << error;
    EXPECT_THAT(outcome.errors, HasSubstr(error));
  }
}

TEST(BattleProgramTest, TellsHowManyBattlesWent) {
  // One minute is too short for a winner, so nobody wins 2 of 2, and the second battle has seed 8.
  // In the expression below, .* also runs across line breaks, so it checks the order of the lines,
  // too.
  const Outcome outcome({"--battles", "2", "--seed", "7", "--minutes", "1", "--generals", "usa_general_air"});
  EXPECT_EQ(outcome.code, 0) << outcome.errors;
  EXPECT_THAT(outcome.out,
              ::testing::ContainsRegex("seed   8:  1:00 nobody has won.*nobody +won   2 of 2.*usa_general_air.*"
                                       "Building used: CommandCenter.*Never used:.*Command MoveCommand"));
}

// The last table names for each kind of unit the one that leaves the most of itself when it beats it.
TEST(BattleProgramTest, EveryUnitHasAnotherOneToFear) {
  const Outcome outcome({"--duels", "2"});
  EXPECT_EQ(outcome.code, 0) << outcome.errors;
  // Each row names two units and a number of two digits or more, so at least 10.
  const std::regex lines(R"(((usa|germany) \w+ +(usa|germany) \w+(, deployed|, in trenches)? +[1-9]\d+\n)+)");
  const std::string title = "fear most:\n";
  const auto table = outcome.out.find(title);
  ASSERT_NE(table, std::string::npos) << outcome.out;
  // All that follows the title has to consist of such rows, so the table must stay the last thing
  // printed.
  EXPECT_TRUE(std::regex_match(outcome.out.substr(table + title.size()), lines)) << outcome.out;
}

TEST(BattleProgramTest, PlaysBackWhatItHasRecorded) {
  // The process number keeps test runs that share the folder from overwriting each other's files.
  const auto file = Format("{0}replay{1}", ::testing::TempDir(), getpid());
  const Outcome recorded(
      {"--map", "ThreeBridges", "--players", "3", "--bots", "1", "--minutes", "2", "--record", file});
  ASSERT_EQ(recorded.code, 0) << recorded.errors;
  EXPECT_THAT(recorded.out, ::testing::ContainsRegex("checksum [0-9A-F]{16}.*usa_infantry +[1-9].*% [A-Za-z]+System"));
  const Outcome played({"--replay", file});
  EXPECT_EQ(played.code, 0) << played.errors;
  EXPECT_EQ(played.Result(), recorded.Result());
  const auto dump = file + ".txt";
  EXPECT_EQ(Outcome({"--replay", file, "--minutes", "1", "--dump", dump}).code, 0) << "a part has no end to compare";
  // One minute at 20 ticks a second ends on frame 1200.
  EXPECT_THAT(ReadFile(dump), ::testing::StartsWith("#### FRAME DUMP FOR 1200 "));
  EXPECT_EQ(Outcome({"--replay", file, "--ticks", "7", "--checksums", dump}).code, 0);
  EXPECT_THAT(ReadFile(dump), ::testing::ContainsRegex("^tick 1 [A-Za-z]+ [0-9A-F]{16}\n.*\ntick 7 [^\n]+\n$"));
  DeleteFile(dump);
  // The replay is a file and not a folder, so nothing can be created below it, and opening the
  // checksums fails.
  EXPECT_EQ(Outcome({"--replay", file, "--ticks", "1", "--checksums", file + "/checksums"}).code, 1);

  const auto good = ReadFile(file);
  auto flipped = good;
  // A single changed bit has to be noticed.
  flipped[good.size() / 2] ^= 1;
  auto other = Replay::Load(file);
  // Saving makes a replay that is intact in itself, but has only three inputs left beside the
  // checksum of the full battle. So it loads, and only the comparison at its end can refuse it.
  other.recording.inputs.resize(3);
  other.Save(file);
  // The first case reads the shortened replay now, before the loop writes over the same file.
  const std::pair<std::string, const char*> cases[] = {
      {ReadFile(file), "The recorded battle ended otherwise"},
      {flipped, "is damaged"},
      {good.substr(0, good.size() - 1), "is damaged"},
      {good.substr(0, 20), "is damaged"},
      {"", "is no replay"},
  };
  for (const auto& [content, error] : cases) {
    ReplaceFile(file, content);
    const Outcome outcome({"--replay", file});
    EXPECT_EQ(outcome.code, 1) << error;
    EXPECT_THAT(outcome.errors, HasSubstr(error));
  }
  DeleteFile(file);
}

}  // namespace
}  // namespace game::simulation
