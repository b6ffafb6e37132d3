/*
 * Runs the file log against a temporary folder, a console that collects lines and a crash service
 * that collects reports. The fixture swaps the process-wide console handler, log manager and
 * clock, and puts them back after each test. Start plays the beginning of a program run, which
 * moves the last run's file to the backup, and File ends the run and reads what it wrote. With the
 * clock standing still, whole lines can be compared, times included.
 */
#include "framework/logging/file_log_manager.h"

#include <gmock/gmock.h>

#include <fstream>
#include <mutex>
#include <thread>

#include "platform/core/date_time.h"
#include "platform/storage/files.h"
#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::StartsWith;

// Takes the place of the real console at the end of the handler chain. The lock lets threads log
// through it at the same time.
class ConsoleProbe final : public Implements<IConsoleHandler> {
 public:
  void LogFormat(ConsoleMessageType, std::string_view format, std::span<const FormatArgument> arguments) override {
    const std::lock_guard lock(_mutex);
    lines.push_back(FormatSpan(format, arguments));
  }
  void LogException(const std::exception_ptr&) override {}

  std::vector<std::string> lines;

 private:
  std::mutex _mutex;
};

class CrashReportingProbe final : public Implements<ICrashReportingService> {
 public:
  void AddBreadcrumb(const std::string& message, const std::string& category, BreadcrumbLevel level) override {
    if (isBroken) throw Exception("No network");
    // Stack traces differ from machine to machine, so that category isn't collected. The time is
    // cut from the rest, up to and including "] ".
    if (category == "app-logger") breadcrumbs.push_back(ToString(level) + ": " + message.substr(message.find(']') + 2));
  }
  void CaptureException(const std::exception_ptr& exception, bool wasHandled, const std::string&) override {
    // Logs an error in the middle of a report, through the manager that Start installed. Were it
    // passed back to the service, it would cause another report, and so on without end.
    LogManager::GetLogger("Service")->Log(LogLevel::Error, "What the service logs stays out", nullptr);
    reports.push_back((wasHandled ? "handled: " : "unhandled: ") + MessageOf(exception));
  }

  bool isBroken = false;
  std::vector<std::string> breadcrumbs;
  std::vector<std::string> reports;
};

class FileLogManagerTest : public ::testing::Test {
 protected:
  FileLogManagerTest() {
    _console = Console::SetHandler(console);
    // With null in place, the next look-up makes a new default manager, so no test inherits the
    // one before.
    LogManager::SetImplementation(nullptr);
    DeviceClock::Replace([] { return FromDate(std::chrono::year(2024) / 3 / 5); });
  }
  ~FileLogManagerTest() override {
    Console::SetHandler(_console);
    LogManager::SetImplementation(nullptr);
    DeviceClock::Replace(nullptr);
  }

  static DateTime FromDate(std::chrono::year_month_day date) {
    using namespace std::chrono_literals;
    return std::chrono::sys_days(date) + 17h + 4min + 9s + 250ms;
  }

  // As if the program began; what it was before has ended.
  std::shared_ptr<FileLogManager> Start(std::shared_ptr<ICrashReportingService> service = nullptr) {
    // An earlier manager disposes of its logger factory on this event, before the new one moves
    // the file.
    Application::Quit();
    // A new manager keeps the current handler as the one to pass lines on to. Without this line
    // that would be the earlier manager.
    Console::SetHandler(console);
    auto manager = New<FileLogManager>(std::move(service), folder.Path());
    LogManager::SetImplementation(manager);
    return manager;
  }
  std::string File() {
    // The log is closed before it is read, so a test can't go on logging to the file after this
    // call.
    Application::Quit();
    return ReadFile(folder.Path() / "logs.log");
  }

  const TemporaryFolder folder;
  const std::shared_ptr<ConsoleProbe> console = New<ConsoleProbe>();

 private:
  std::shared_ptr<IConsoleHandler> _console;
};

TEST_F(FileLogManagerTest, TheConsoleServesUntilThereIsALog) {
  const auto early = LogManager::GetLogger<FileLogManager>();
  // The default logger writes a Trace entry too, since Log doesn't ask IsEnabled.
  early->Log(LogLevel::Trace, "early", nullptr);
  EXPECT_THROW(early->Log(LogLevel::None, "", nullptr), ArgumentOutOfRangeException);
  // Uses the default manager made by the first look-up, so the warning about it appears once in
  // the lines below.
  EXPECT_EQ(LogManager::GetLogs(1000), "");
  EXPECT_THAT(console->lines, ElementsAre(StartsWith("[LogManager] Wasn't setup"), "[FileLogManager] early"));

  const auto manager = Start();
  EXPECT_EQ(LogManager::GetLogManager(), manager);
}

TEST_F(FileLogManagerTest, WritesWhatIsLoggedAndWhatTheConsoleGets) {
  const auto manager = Start();
  const Logger log(manager->GetLogger("FeatureFlags"));
  // Trace lies below Debug, the lowest level that the manager lets through.
  log.Trace("not written");
  log.Warning("Flag {0} is unknown", "a");
  // Text given without arguments isn't read as a format, so its braces come out as they are.
  Console::Log("50 {0}%");
  Console::Warning("{0} left", 3);
  // Three opening brackets in the first argument mark a line as the log's own. It goes straight on
  // to the console and isn't written to the file again.
  Console::Log("{0}", "[written] [only] [here]");
  Console::Exception(std::make_exception_ptr(Exception("Lost", std::make_exception_ptr(Exception("Inside")))));

  const std::string file =
      "[05/03/2024 17:04:09.250] [Warning] [FeatureFlags] Flag a is unknown\n"
      "[05/03/2024 17:04:09.250] [Debug] [ConsoleCapture] 50 {0}%\n"
      "[05/03/2024 17:04:09.250] [Warning] [ConsoleCapture] 3 left\n"
      "[05/03/2024 17:04:09.250] [Error] [ConsoleCapture] Unhandled engine exception\n"
      "game::Exception: Lost\n"
      " ---> game::Exception: Inside\n"
      "   --- End of inner exception stack trace ---\n";
  EXPECT_EQ(File(), file);
  // Five lines: the four entries in the file, the exception with its inner one counting as one,
  // and the bracketed line that skipped the file.
  EXPECT_EQ(console->lines.size(), 5);
  EXPECT_EQ(console->lines[3], "[written] [only] [here]");

  const auto next = Start();
  EXPECT_EQ(next->GetBackupLogs(1000), file);
  EXPECT_EQ(next->GetLogs(0), "");
}

// The text has six bytes: two for the first character, three for the second and one for "x". The
// last three bytes begin inside the second character, whose remaining two bytes are dropped, which
// leaves "x". Sizes below 0 or above 6 count as 0 and 6.
TEST_F(FileLogManagerTest, ATailBeginsWithAWholeCharacter) {
  // Written before Start, which renames it, so the test reads it as the backup.
  std::ofstream(folder.Path() / "logs.log") << "\u00E4\u20ACx";
  const auto manager = Start();
  const std::pair<std::int64_t, std::string> cases[] = {{-1, ""},
                                                        {0, ""},
                                                        {1, "x"},
                                                        {2, "x"},
                                                        {3, "x"},
                                                        {4, "\u20ACx"},
                                                        {5, "\u20ACx"},
                                                        {6, "\u00E4\u20ACx"},
                                                        {7, "\u00E4\u20ACx"}};
  for (const auto& [size, tail] : cases) EXPECT_EQ(manager->GetBackupLogs(size), tail) << size;
}

TEST_F(FileLogManagerTest, ReportsErrorsWithTheirBreadcrumbs) {
  const auto service = New<CrashReportingProbe>();
  const auto manager = Start(service);
  const Logger log(manager->GetLogger("Shop"));
  log.Information("opened");
  // Has no exception of its own, so the report carries one made from the text, with level and
  // category in front.
  log.Error("no offers");
  log.Error(std::make_exception_ptr(Exception("timeout")), "purchase");
  // Reported as unhandled because the manager logs it under the message that the crash processor
  // searches for.
  Console::Exception(std::make_exception_ptr(Exception("stray")));
  EXPECT_THAT(service->breadcrumbs,
              ElementsAre("Info: [Information] [Shop] opened", "Error: [Error] [Shop] no offers",
                          StartsWith("Error: [Error] [Shop] purchase\ngame::Exception: timeout"),
                          StartsWith("Error: [Error] [ConsoleCapture] Unhandled engine exception\n")));
  EXPECT_THAT(service->reports,
              ElementsAre("handled: [Error] [Shop] no offers", "handled: timeout", "unhandled: stray"));

  // A sink that throws must not keep the entry from the others: the failure goes to stderr and the
  // line still reaches the file.
  service->isBroken = true;
  ::testing::internal::CaptureStderr();
  log.Error("logged all the same");
  EXPECT_EQ(::testing::internal::GetCapturedStderr(), "CrashReportBreadcrumbProcessor failed: No network\n");
  EXPECT_THAT(File(), HasSubstr("[Error] [Shop] logged all the same\n"));
}

TEST_F(FileLogManagerTest, TakesLinesFromEveryThread) {
  constexpr int kThreads = 4;
  constexpr int kLines = 5000;
  // Made without Start, as the threads take their loggers from the manager itself.
  const auto manager = New<FileLogManager>(nullptr, folder.Path());
  std::vector<std::thread> threads;
  for (int i = 0; i < kThreads; ++i)
    threads.emplace_back([&] {
      const Logger log(manager->GetLogger("Worker"));
      for (int line = 0; line < kLines; ++line) log.Debug("{0} is logged", line);
    });
  for (auto& thread : threads) thread.join();

  std::istringstream file(File());
  int count = 0;
  for (std::string line; std::getline(file, line); ++count)
    ASSERT_TRUE(line.starts_with("[05/03") && line.ends_with("is logged")) << line;
  EXPECT_EQ(count, kThreads * kLines);
}

}  // namespace
}  // namespace game
