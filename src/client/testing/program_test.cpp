/*
 * Starts the real client again and again and judges it as a player's system would: by its exit
 * code, its log and what it prints. The tests share one pattern: start a Program, wait for a text
 * that shows how far it has come, end it by a signal or through its window, then ask for the exit
 * code. That last call waits for the end, so the log and the output read after it are complete.
 * The backend runs in the test's process, where a test can change its clock and read what it has
 * received.
 */
#include <gmock/gmock.h>

#include <csignal>
#include <fstream>

#include "client/testing/program.h"
#include "framework/testing/test_log.h"
#include "framework/time/time_service.h"
#include "platform/device/application.h"

// Last: it brings macros like None.
#include <X11/Xlib.h>
#include <X11/Xutil.h>

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::HasSubstr;
using ::testing::Not;

// As a window manager does it when the player clicks the cross.
void CloseWindowsOf(pid_t process) {
  // Closing the connection on return also sends out the events that are still queued in it.
  const std::unique_ptr<Display, int (*)(Display*)> connection(XOpenDisplay(nullptr), &XCloseDisplay);
  auto* const display = connection.get();
  const auto atom = [display](const char* name) { return XInternAtom(display, name, False); };
  ::Window root = 0, parent = 0, *windows = nullptr;
  unsigned count = 0;
  // This lists the direct children of the root window. The list belongs to the caller, who frees
  // it below.
  XQueryTree(display, DefaultRootWindow(display), &root, &parent, &windows, &count);
  for (const auto window : std::span(windows, count)) {
    XTextProperty owner{};
    // Xlib hands over properties of 32 bits as an array of long, whatever the size of a long,
    // hence the cast.
    if (XGetTextProperty(display, window, &owner, atom("_NET_WM_PID")) &&
        *reinterpret_cast<long*>(owner.value) == process) {
      XEvent event{
          .xclient = {.type = ClientMessage, .window = window, .message_type = atom("WM_PROTOCOLS"), .format = 32}};
      // The message merely asks the program to close the window, so it can still end in its own
      // way and with its own exit code.
      event.xclient.data.l[0] = static_cast<long>(atom("WM_DELETE_WINDOW"));
      XSendEvent(display, window, False, NoEventMask, &event);
    }
    XFree(owner.value);
  }
  XFree(windows);
}

class ProgramTest : public ::testing::Test {
 protected:
  TestLog& _log = TestLog::Install();
  SharedBackend _backend;
  // It refers into _backend and so has to be declared after it.
  const std::string& _withBackend = _backend.Option();
};

TEST_F(ProgramTest, EndsCleanlyWhenItIsAskedTo) {
  // No signal has the number 0, so it can stand for the click on the cross.
  constexpr int kClose = 0;
  const std::string inGame = "All loading funnel took";
  const std::string firstQuestion = "[TermsOfUseUIWindowCritical] showed";  // the first window that waits for an answer
  const std::string withoutWindow = "The game runs without a window";
  // The one case with an environment takes the display away. The checks below use that: an
  // environment that isn't empty means that the message about the missing window is expected.
  const struct {
    std::string environment, options, awaited;
    int signal;
    bool draws;
  } cases[] = {
      {"", "--headless " + _withBackend, inGame, SIGINT, false},
      {"", "--headless " + _withBackend, inGame, SIGTERM, false},
      {"", "--headless " + _withBackend, inGame, SIGHUP, false},
      {"", "--headless --backend 127.0.0.1:1", "SocialAuthentication took", SIGINT, false},  // nothing answers there
      {"--unset=DISPLAY --unset=no_proxy http_proxy=http://127.0.0.1:9", _withBackend, inGame, SIGTERM, false},
      {"", _withBackend, firstQuestion, SIGINT, true},
      {"", _withBackend, firstQuestion, kClose, true},
  };
  for (const auto& [environment, options, awaited, signal, draws] : cases) {
    SCOPED_TRACE(Format("{0} {1}, ended by {2}", environment, options, signal));
    Program game(environment, options);
    ASSERT_TRUE(game.Logs(awaited)) << game.Log();
    // The maps of a process name the libraries that it has loaded. A run that doesn't draw mustn't
    // have loaded the one for rendering.
    EXPECT_EQ(TextOf(Format("/proc/{0}/maps", game.Id())).find("RenderSystem") != std::string::npos, draws);
    // By default this signal ends a process. The client has to outlive it, or there would be no
    // exit code 0 below.
    kill(game.Id(), SIGPIPE);  // Whoever has read what it prints is gone.
    if (signal == kClose)
      CloseWindowsOf(game.Id());
    else
      kill(game.Id(), signal);
    EXPECT_EQ(game.ExitCode(), 0);
    const auto output = game.Output();
    EXPECT_THAT(game.Log(), HasSubstr("The client has ended"));
    EXPECT_EQ(output.find(withoutWindow) != std::string::npos, !environment.empty()) << output;
    EXPECT_THAT(output, Not(HasSubstr("[Information]")));
    // The case in which no backend answers is left out, as errors may be printed there.
    if (awaited == inGame || draws) EXPECT_THAT(output, Not(HasSubstr("[Error]")));
    // Neither the client nor its libraries have anything to say to a player whose start needs no help.
    if ((awaited == inGame || draws) && environment.empty()) EXPECT_EQ(output, "");
  }
}

// Other threads are still painting the ground then. The account is an hour old, because newer ones are asked questions.
TEST_F(ProgramTest, EndsCleanlyWhenItsWindowIsClosedAsABattleBegins) {
  SharedBackend tutorial("");
  // The folder outlives the runs, so the later ones find the account that the first one has made.
  const TemporaryFolder data;
  // This moves the clock of the test's process, where the backend runs, and not that of the
  // client. At 12:00 the backend takes the new account to be from 11:00.
  DeviceClock::Replace([] { return DeviceClock::UtcNow() - 1h; });
  {
    Program first("", "--headless " + tutorial.Option(), data.Path());
    ASSERT_TRUE(first.Logs("All loading funnel took")) << first.Log();
    kill(first.Id(), SIGTERM);
    EXPECT_EQ(first.ExitCode(), 0);
  }
  DeviceClock::Replace({});
  for (const std::string device : {"", "--phone "}) {
    // The text awaited below could otherwise be found in the log of the run before.
    std::filesystem::remove(data.Path() / "logs.log");
    Program game("", device + tutorial.Option(), data.Path());
    ASSERT_TRUE(game.Logs("Scenes loaded")) << game.Log();
    CloseWindowsOf(game.Id());
    EXPECT_EQ(game.ExitCode(), 0);
    EXPECT_EQ(game.Output(), "");
  }
}

TEST_F(ProgramTest, ReportsACrashAtTheNextStart) {
  const TemporaryFolder data;
  const auto options = "--headless " + _withBackend;
  Program crashing("", options, data.Path());
  ASSERT_TRUE(crashing.Logs("All loading funnel took")) << crashing.Log();
  kill(crashing.Id(), SIGSEGV);
  // A program ended by a signal gives nullopt, which differs from 0 as well. The call also makes
  // sure that the first run has left the folder before the next one uses it.
  EXPECT_NE(crashing.ExitCode(), 0);

  Program next("", options, data.Path());
  EXPECT_TRUE(next.Logs("LastSessionWasCrashed: True")) << next.Log();
  // On a busy machine a frame that took too long is reported too.
  const auto reports = [&] { return _backend->Outside().Received("crashes"); };
  // The report may arrive later than the line in the log, so the backend is asked repeatedly.
  EXPECT_TRUE(Eventually([&] { return reports().find(R"("mechanism":"signal")") != std::string::npos; })) << reports();
  EXPECT_THAT(reports(), ::testing::ContainsRegex("Signal 11, build [0-9a-f]+ of "));
}

TEST_F(ProgramTest, SaysWhyItCannotStart) {
  const TemporaryFolder damaged;
  copy(Application::ContentFolder(), damaged.Path(), std::filesystem::copy_options::recursive);
  std::ofstream(damaged.Path() / "Windows/MaintenancePopup.json") << "{";
  // Options that can't be understood end with 2, and content that can't be loaded with 1.
  const struct {
    std::string environment, options, message;
    int exitCode;
  } cases[] = {
      {"", "--fast", "Usage: game", 2},
      {"", "--data --headless", "Usage: game", 2},
      {"", "--backend http://host:1", "Usage: game", 2},
      {"", "--backend ../../folder:1", "Usage: game", 2},
      {"GAME_CONTENT_FOLDER=/nowhere", "--headless " + _withBackend, "/nowhere", 1},
      {"GAME_CONTENT_FOLDER=" + damaged.Path().string(), "--headless " + _withBackend, "\"Windows/MaintenancePopup\"",
       1},
  };
  for (const auto& [environment, options, message, exitCode] : cases) {
    Program game(environment, options);
    EXPECT_EQ(game.ExitCode(), exitCode) << message;
    EXPECT_THAT(game.Output(), HasSubstr(message));
  }
}

TEST_F(ProgramTest, SaysInItsWindowWhyTheStartHasFailed) {
  const TemporaryFolder content, data;
  copy(Application::ContentFolder(), content.Path(), std::filesystem::copy_options::recursive);
  std::ofstream(content.Path() / "Windows/MaintenancePopup.json") << "{";
  // A link to itself can't be resolved by anyone. Taking away permissions wouldn't stop a test
  // that runs as root.
  const auto closed = data.Path() / "closed";  // Nobody can look into it.
  create_symlink(closed, closed);
  const std::string otherContent = "GAME_CONTENT_FOLDER=" + content.Path().string();
  // The last two cases name a second data folder after the one that Program passes, and the reason
  // has to speak of that second one.
  for (const auto& [environment, options, reason] :
       {std::tuple(otherContent, _withBackend, "MaintenancePopup"),
        std::tuple(std::string(), _withBackend + " --data /proc/nowhere", "/proc/nowhere/"),
        std::tuple(std::string(), _withBackend + " --data " + closed.string(), "/closed/")}) {
    Program game(environment, options, data.Path());
    // The client stays open with its message, so its output is polled first and the exit code is
    // asked for only after the signal. The code is 1 although the program was asked to end.
    EXPECT_TRUE(Eventually([&] { return game.Output().find("The client can't go on") != std::string::npos; }));
    kill(game.Id(), SIGTERM);
    EXPECT_EQ(game.ExitCode(), 1);
    EXPECT_THAT(game.Output(), HasSubstr(reason));
  }
}

}  // namespace
}  // namespace game
