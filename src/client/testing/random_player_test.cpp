// A short game of a random player who presses whatever can be pressed is always played. For a long one a developer sets
// GAME_RANDOM_SEED, and GAME_RANDOM_STEPS.
#include <algorithm>
#include <cstdlib>
#include <iostream>

#include "client/testing/beginnings.h"
#include "client/testing/number_from.h"
#include "client/testing/presser.h"

namespace game {
namespace {

class RandomPlayer : public Presser, public ::testing::WithParamInterface<Beginning> {
 protected:
  void Begin() {
    StartClient({.player = GetParam().player,
                 .isPhone = GetParam().isPhone,
                 .hasPopups = Below(2) == 0,
                 .checksScreens = false},
                true);
    AllowError("Unknown Skill Type: InstantResources");  // Its description has no values to fill in.
    AllowError("Save profile awaiting was cancelled");   // The client ends while a purchase is written down.
    AllowError("There is no root controller yet");       // An answer that comes while the client ends asks for a popup.
    AllowError("Can't find locales for ShowFailedToFindOpponentPopup");  // Only two modes have a text for it.
    AllowError("Unable to buy item (NotEnoughResources)");  // He paid for something else before he confirmed it.
    // Of two clicks in one frame the first counts.
    AllowError("Try to open ShopState while ShopState is active");
    AllowError("The deck already contains card");
  }

  // Calls may fail on a bad connection, and their callers log it. But no error goes by uncaught.
  void AllowErrorsOfCalls() {
    for (const auto& error : Errors()) {
      std::cout << "ERROR " << error << std::endl;
      const auto isIn = [&error](const char* text) { return error.find(text) != error.npos; };
      if (std::ranges::none_of(kUncaught, isIn)) AllowError(error);
    }
  }

 private:
  static constexpr const char* kUncaught[] = {"UnobservedException", "Exception in controller", "lifecycle violation",
                                              "A root state has failed"};
};

INSTANTIATE_TEST_SUITE_P(, RandomPlayer, ::testing::ValuesIn(Beginnings("GAME_RANDOM_SEED")), PlayerAndDevice);

TEST_P(RandomPlayer, AlwaysFindsTheWayBackToTheMenu) {
  Begin();
  for (int steps = NumberFrom("GAME_RANDOM_STEPS", 20); steps > 0 && Errors().empty() && !HasFailure(); --steps) Step();
  BackToMenu();
  std::cout << std::endl;
}

TEST_P(RandomPlayer, OutlastsABadConnection) {
  Begin();
  for (int steps = NumberFrom("GAME_RANDOM_STEPS", 20); steps > 0 && !HasFailure(); --steps) {
    if (Below(12) == 0) MakeTrouble();
    Step();
  }
  BackToMenu();
  ExpectWhatTheBackendHolds();
  StartAgain();
  BackToMenu();  // What was paid for on the bad connection is delivered now, and shown.
  std::cout << std::endl;
  AllowErrorsOfCalls();
}

}  // namespace
}  // namespace game
