// Journeys through battles against bots:
//
//   TEST_F(BattleJourney, ARightClickMovesTheSquad) {
//     StartBattle();
//     ...
//     EXPECT_EQ(Commands<simulation::MoveCommand>().size(), 1u);
//     Win();
//   }
//
// A battle that is still there at the end is unloaded.
#pragma once

#include <string>
#include <vector>

#include "battle/content/battle_mode.h"
#include "client/testing/journey.h"
#include "platform/input/mouse.h"
#include "platform/lockstep/session.h"

namespace game {

class BattleJourney : public Journey {
 public:
  // Starts the client unless it runs, launches the battle past the hub, and waits until the loading screen has gone.
  // Without a map the launch chooses one. The rules are those of a day, such as "Siege".
  void StartBattle(battle::BattleMode mode = battle::BattleMode::AiMode1X1, const std::string& map = "Coastlane",
                   const std::string& rules = "");

  static bool IsBattleOpen();  // from its loading until it is unloaded

  // The local player is the first one; his team is drawn.
  static lockstep::Session& Game();
  static const lockstep::Frame& Frame() { return Game().VerifiedFrame(); }
  static lockstep::Frame& Stage();  // to put things there by hand; the recording knows nothing of them
  static const lockstep::Recording& Record();
  // The local player's commands of one class that have entered the battle.
  template <class T>
  static std::vector<T> Commands() {
    std::vector<T> found;
    for (const auto& command : AllCommands())
      if (const auto* const one = dynamic_cast<const T*>(command.get())) found.push_back(*one);
    return found;
  }

  // Anywhere on the screen. A hand holds the button for a moment, and trembles.
  void ClickAt(Vector2 point, PointerButton button = PointerButton::Primary);

  // The other side surrenders, or the own one. Both wait until the battle has asked for the game-over screen.
  void Win() { Surrender(false); }
  void Lose() { Surrender(true); }
  // Unloads a battle that is still being fought, and waits for the lobby.
  void LeaveBattle();
  void ExpectLobby();  // clicks through the game-over screen, if that comes first

 protected:
  void TearDown() override;

 private:
  static std::vector<std::unique_ptr<lockstep::Command>> AllCommands();
  void Surrender(bool isOwnTeam);
};

}  // namespace game
