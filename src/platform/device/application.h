// The application as a whole: what it is called, where the player's data lies, and what happens to it.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

#include "platform/core/event.h"

namespace game {

enum class RuntimePlatform : std::uint8_t { Linux, Windows, MacOS, Android, IPhone };

class Application {
 public:
  static std::string ProductName();
  static std::string Version();
  static RuntimePlatform Platform();

  // Where the player's data lies. The environment variable GAME_DATA_FOLDER names another place.
  static const std::filesystem::path& PersistentDataFolder();
  static void SetPersistentDataFolder(const std::filesystem::path& folder);  // before anything is read from it
  // What the application brings with it: the folder "content" beside the program or nearest above it. The environment
  // variable GAME_CONTENT_FOLDER names another place.
  static const std::filesystem::path& ContentFolder();

  // Shows an address in the system's browser, or in the app that is registered for it.
  static void OpenUrl(const std::string& url);
  // Where the pages of "https://example.com/" are: the content's links lead there until the game has a site.
  static void SetExamplePages(std::string address);
  static Event<const std::string&>& UrlOpenings();  // the window opens the address

  // Raised on the main thread by the window.
  static Event<bool>& Pauses();   // true when the application is paused, false when it goes on
  static Event<bool>& Focuses();  // true when it gains the focus, false when it loses it

  static Event<>& LowMemory();

  // Frames a second. Below 1 the display sets the pace.
  static int TargetFrameRate();
  static void SetTargetFrameRate(int rate);

  // Asks the program's main loop to end the application soon.
  static void RequestQuit();
  static bool IsQuitRequested();
  // The same, and the program is started again once it has ended.
  static void RequestRestart();
  static bool IsRestartRequested();

  // The application ends: first services say goodbye, then what keeps files open closes them.
  static void Quit();
  static Event<>& Quits();
  static Event<>& Closes();
};

}  // namespace game
