// Journeys test screens as players use them: the whole client with the stand-in backend, without a window and on a fast
// clock, driven by pointer and keys alone.
//
//   TEST_F(Journey, ALanguageIsKept) {
//     Start({.player = "veteran", .isPhone = true});
//     Click("SettingsButton");
//     Click("LanguageTab");
//     Click("Pages/German");
//     Restart();
//     Expect("TroopsButton", "Truppen");
//   }
//
// Objects are named as in their templates; "Pages/German" is German anywhere below Pages. Every step waits until it can
// be taken, and a step that never can ends the test. Each window passes the screen check when it is first used. At the
// end the log holds no error but the allowed ones, and the close key leads to the main menu.
//
// With GAME_PICTURE_FOLDER set, every checked window is drawn there by the real renderer. With GAME_LANGUAGE=German the
// client speaks German, and journeys still name English texts, but write those with numbers inside by TranslateWith.
// With GAME_WEBSOCKET=1 it talks to its backend as it does to a friend's in the same network. With GAME_UNEVEN_FRAMES=1
// its frames aren't 25 a second, but last from 1/240 to 1/4 s and change all the time, in each run alike; each other
// number gives others. A step that can't be taken is given up after GAME_PATIENCE seconds; usually those are many,
// because the machine may be busy.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/scene/ref.h"

namespace game {

class Backend;
class ContainerBuilder;
class GameObject;
class ServerSettings;
enum class Key : std::uint8_t;
enum class PointerButton : std::uint8_t;

constexpr auto kMenu = "MetaMainUIWindow";  // the window of the main menu

class Journey : public ::testing::Test {
 public:
  struct Options {
    std::string player = "recruit";  // a file of content/backend/players
    bool isPhone = false;
    std::string language;  // English, unless GAME_LANGUAGE says something else
    // JSON that is merged into the stand-in's configuration. A map's entry is replaced whole, and a section that is
    // null is left out.
    std::string config;
    std::function<void(ContainerBuilder&)> services;  // registered after the client's own, which they replace
    bool hasPopups = false;                           // otherwise the lobby offers none by itself
    bool answersFirstQuestions = true;  // the terms, for example; otherwise Start doesn't wait for the first screen
    bool hasOtherBackend = false;       // See Backend::Options::hasOtherHabits.
    bool usesWebSocket = false;
    bool checksScreens = true;
    bool endsInMenu = true;      // whether the close key has to lead there at the end
    std::filesystem::path data;  // an earlier run's, with which it goes on; otherwise the player is a new one
  };

  Journey();
  ~Journey() override;

  // Starts the client as a new player, and waits for its first screen. A journey that runs is ended first.
  void Start(Options options);
  void Start() { Start(Options()); }
  // Ends client and backend, lets so much time pass for both, and starts them again with the same data.
  void Restart(std::chrono::seconds later = {});
  void Pass(std::chrono::seconds time);  // for both, while they run on

  // Waits until the object is at rest, reacts and isn't covered, and until a player would have seen it. More than one
  // click come in the same frame.
  void Click(const std::string& name, int times = 1);
  void Click(const std::string& name, PointerButton button);
  void ClickText(const std::string& text);
  void Hover(const std::string& name);
  void HoverText(const std::string& text);
  void Press(Key key);
  void Close();  // the close key
  void Type(const std::string& text);

  // Waits until the object is seen; until it or a label inside shows the text; until it isn't seen any more.
  Ref<GameObject> Expect(const std::string& name);
  void Expect(const std::string& name, const std::string& text);
  void ExpectGone(const std::string& name);
  // The main menu, which is seen a moment before its state hears requests.
  void ExpectMenu();
  void Until(const std::function<bool()>& isSo, const std::string& what = "the condition");
  void Wait(std::chrono::milliseconds gameTime);

  // These look at the present frame, and don't wait.
  Ref<GameObject> Find(const std::string& name) const;  // null unless it is seen
  std::vector<std::string> Texts(const std::string& name) const;
  std::string TopWindow() const;
  static bool HearsRequests();  // not while one screen follows another

  void CheckScreen();  // again, after the window has changed
  void Picture(const std::string& name);

  void AllowError(const std::string& part);  // errors whose line holds this text are the journey's own doing
  std::string Log() const;
  std::vector<std::string> Errors() const;  // the lines of the log that will fail the test
  const std::vector<std::string>& OpenedLinks() const;

  Backend& StandIn();  // for SetTrouble and SendEvent
  // While the client runs, which loses its connection. The new configuration replaces that of the options.
  void RestartBackend();
  void RestartBackend(const std::string& config);
  const ServerSettings& Settings() const;  // with which a TestClient reaches it as a second player

 protected:
  void TearDown() override;

 private:
  struct Run;

  void StartBackend();
  void StartClient();
  void StopClient();
  void End();
  void Aim(const std::function<std::vector<Ref<GameObject>>()>& candidates, const std::string& what);
  void CheckNewScreen();

  std::unique_ptr<Run> _run;
};

}  // namespace game
