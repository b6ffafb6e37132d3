/*
 * Keeps the state that the whole process shares: its folders, the frame rate, the wish to quit or
 * restart, and the events that tell of changes. Folders are searched for on first use and then
 * remembered, so later changes to the environment have no effect. RequestQuit and RequestRestart
 * only set flags for the main loop to read, while Quit raises the closing events at once.
 */
#include "platform/device/application.h"

#include <pwd.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>

#include "platform/core/call_safely.h"
#include "platform/device/stand_in_phone.h"

namespace game {
namespace {

// The flags are atomic, so a request may come from another thread; the frame rate and example
// pages below are not.
std::atomic<bool> s_isQuitRequested = false;
std::atomic<bool> s_isRestartRequested = false;
std::string s_examplePages;
int s_targetFrameRate = -1;

// An unset variable and an empty one both give an empty path.
std::filesystem::path FolderFrom(const char* variable) {
  const char* const value = std::getenv(variable);
  return value ? value : "";
}

std::filesystem::path HomeFolder() {
  // An empty or relative HOME is passed over for the user database, and without an entry there the
  // root folder serves.
  if (auto home = FolderFrom("HOME"); home.is_absolute()) return home;
  const auto* const user = getpwuid(getuid());
  return user ? user->pw_dir : "/";
}

std::filesystem::path FindDataFolder() {
  // Returns before the permissions are touched, so a folder chosen this way keeps its own. A
  // relative path is taken from the current folder.
  if (const auto chosen = FolderFrom("GAME_DATA_FOLDER"); !chosen.empty()) return std::filesystem::absolute(chosen);
  auto data = FolderFrom("XDG_DATA_HOME");
  // With no variable but HOME=/home/player, the result is /home/player/.local/share/game.
  if (!data.is_absolute()) data = HomeFolder() / ".local/share";
  data /= "game";
  // Earlier versions have let others in. But where a link leads may be theirs as well: a whole disk, for example.
  using std::filesystem::perm_options;
  std::error_code failure;  // There may be no folder yet.
  permissions(data, std::filesystem::perms::owner_all, perm_options::replace | perm_options::nofollow, failure);
  return data;
}

// Returns the remembered path itself, so that SetPersistentDataFolder can replace it. If that is
// the first use, the search still runs, and its result is then overwritten.
std::filesystem::path& DataFolder() {
  static auto folder = FindDataFolder();
  return folder;
}

std::filesystem::path FindContentFolder() {
  if (const auto chosen = FolderFrom("GAME_CONTENT_FOLDER"); !chosen.empty()) return std::filesystem::absolute(chosen);
  // Linux links this to the running program, so the search doesn't depend on the current folder.
  const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  // Climbs from the program's folder: for /opt/game/build/bin it tries bin, build, game and opt,
  // but not the root.
  for (auto folder = program; folder != folder.root_path(); folder = folder.parent_path())
    if (is_directory(folder / "content")) return folder / "content";
  // Nothing was found, so this path names a folder that needn't exist.
  return program / "content";
}

}  // namespace

std::string Application::ProductName() { return "Game"; }

std::string Application::Version() { return "1.0.0"; }

RuntimePlatform Application::Platform() {
  return StandInPhone::IsInUse() ? RuntimePlatform::Android : RuntimePlatform::Linux;
}

const std::filesystem::path& Application::ContentFolder() {
  static const auto folder = FindContentFolder();
  return folder;
}

const std::filesystem::path& Application::PersistentDataFolder() {
  std::error_code failure;  // Whoever writes there says what is wrong, and the player reads it in the window.
  // True only when a folder was really made, so one that already exists keeps its permissions
  // here. After a failure the path is returned all the same.
  if (std::filesystem::create_directories(DataFolder(), failure))  // Logs and reports are nobody else's business.
    std::filesystem::permissions(DataFolder(), std::filesystem::perms::owner_all, failure);
  return DataFolder();
}

void Application::SetPersistentDataFolder(const std::filesystem::path& folder) {
  DataFolder() = std::filesystem::absolute(folder);
}

void Application::OpenUrl(const std::string& url) {
  constexpr std::string_view kExample = "https://example.com/";
  const bool isExample = !s_examplePages.empty() && url.starts_with(kExample);
  // The prefix is cut off with its slash, so s_examplePages must end with one of its own.
  UrlOpenings().Raise(isExample ? s_examplePages + url.substr(kExample.size()) : url);
}

void Application::SetExamplePages(std::string address) { s_examplePages = std::move(address); }

Event<const std::string&>& Application::UrlOpenings() {
  // Made on the first call, so static objects in other files can subscribe whatever order they are
  // initialised in. The other events do the same.
  static Event<const std::string&> event;
  return event;
}

Event<bool>& Application::Pauses() {
  static Event<bool> event;
  return event;
}

Event<bool>& Application::Focuses() {
  static Event<bool> event;
  return event;
}

Event<>& Application::LowMemory() {
  static Event<> event;
  return event;
}

int Application::TargetFrameRate() { return s_targetFrameRate; }

void Application::SetTargetFrameRate(int rate) { s_targetFrameRate = rate; }

void Application::RequestRestart() {
  // Set before the quit flag, so that a thread which sees the request to quit also sees that a
  // restart is wanted.
  s_isRestartRequested = true;
  RequestQuit();
}

bool Application::IsRestartRequested() { return s_isRestartRequested; }

void Application::RequestQuit() { s_isQuitRequested = true; }
bool Application::IsQuitRequested() { return s_isQuitRequested; }

void Application::Quit() {
  // Quits must come first, as its listeners may still write to files that listeners of Closes
  // shut.
  CallSafely([] { Quits().Raise(); });
  CallSafely([] { Closes().Raise(); });
}

Event<>& Application::Quits() {
  static Event<> event;
  return event;
}

Event<>& Application::Closes() {
  static Event<> event;
  return event;
}

}  // namespace game
