#include "client/testing/way_back.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "client/testing/battle_journey.h"
#include "client/testing/number_from.h"
#include "client/testing/seen_objects.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/keyboard.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr int kUsualPatience = 300;  // seconds of real time, because battles are loaded on the way

bool LeaveBattle() {
  return PressFirst({"UIWidgetPopupSomethingWentWrong/AcceptButton", "BattleMenuUIWindow/SurrenderButton",
                     "ExitWindow/ConfirmButton", "Exit", "ContinueButton", "ExitButton", "Back", "Close"});
}

// Unlike a journey's key it doesn't wait until the screen is at rest.
void PressCloseKey(Journey& journey) {
  Keyboard::Press(Key::Escape);
  journey.Wait(40ms);
  Keyboard::Release(Key::Escape);
}

}  // namespace

void ReturnToMenu(Journey& journey) {
  GoBackUntil(journey, [] { return false; });
}

void GoBackUntil(Journey& journey, const std::function<bool()>& isThere) {
  std::string seen;
  int questions = 0;
  const std::chrono::seconds longestWay(NumberFrom("GAME_PATIENCE", kUsualPatience));
  for (const auto end = Clock::now() + longestWay; Clock::now() < end;) {
    // The menu is still seen while another screen is being opened, and then hears no requests.
    const auto isBack = [&] { return journey.TopWindow() == kMenu && Journey::HearsRequests(); };
    const auto isAtRest = [&] { return !UIService::IsBusy() && (Journey::HearsRequests() || isThere()); };
    for (int i = 0; i < 25 && !isAtRest(); ++i) journey.Wait(40ms);
    if (isBack() || (isAtRest() && isThere())) return;
    const auto window = journey.TopWindow();
    if (window == kMenu) continue;
    if (!seen.ends_with(" " + window)) seen += " " + window;
    // What stands for other companies' windows has buttons of its own, and leaves the key to the game.
    if (window == "Sheet" || window == "Ad") {
      PressFirst({"First", "Close"});
    } else if (window.starts_with("TooltipSystem")) {
      PressAt({1, 1});
    } else if (window == "SocialWidgetsUIWindow") {
      // An invitation goes by itself, too, but by the device's clock, which is far slower than a journey's.
      if (!PressFirst({"SocialWidgetsUIWindow/DenyButton"})) std::this_thread::sleep_for(100ms);
    } else if (window == "ConfirmPopupUIWindow" && ++questions > 2) {
      PressFirst({questions % 2 == 0 ? "Accept" : "Cancel"});       // Some ask before they let the player go.
    } else if (!BattleJourney::IsBattleOpen() || !LeaveBattle()) {  // a popup may cover the battle's result
      PressCloseKey(journey);
    }
    journey.Wait(400ms);
    // Some can't be closed, but lead on: a reward that waits to be collected, for example.
    if (journey.TopWindow() == window)
      PressFirst({"CloseButton", "CollectButton", "SkipButton", "FinalButton", "ContinueButton", "GoToRewardsButton",
                  "ClaimRewardButton", "InvisibleBackgroundButton", "SkipRouletteButton", "NewSkillView/Pick",
                  "JokersExchangeUIWindow/ApplyButton",
                  // A deck needs somebody who can take flags.
                  "usa_infantry/AtRest", "usa_infantry/UseButton", "germany_infantry/AtRest",
                  "germany_infantry/UseButton"});
  }
  for (const auto& window : SeenWindows())
    for (const auto& text : SeenTexts(*window)) seen += "\n" + window->Name() + ": " + text;
  constexpr std::size_t kEndOfLog = 2500;
  const auto log = journey.Log();
  journey.Picture("failure");
  throw TimeoutException(Format("There is no way back to the main menu:{0}\n\nThe log ends with:\n{1}", seen,
                                log.substr(log.size() - std::min(log.size(), kEndOfLog))));
}

}  // namespace game
