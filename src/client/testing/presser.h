// A random player: presses whatever can be pressed and sends any key, without looking whether anything comes of it. All
// that he does is printed while it goes on, so that it is known after a crash too.
#pragma once

#include <map>
#include <memory>
#include <random>
#include <set>
#include <string>

#include "client/testing/online_journey.h"
#include "platform/tasks/frame_loop.h"

namespace game {

class Presser : public OnlineJourney {
 protected:
  Presser();
  ~Presser() override;

  void Step();
  // Whatever happens to the connections, the player goes on pressing.
  void MakeTrouble();
  void BackToMenu();  // Ends all trouble.
  void StartAgain();
  void ExpectWhatTheBackendHolds();

  void PressAnything();
  static void Tell(const std::string& step);
  int Below(std::size_t end) { return static_cast<int>(_chance() % end); }

  void TearDown() override;

 private:
  void Watch(std::chrono::seconds time);
  void Send(Key key);
  void SendAnyKey();
  void GoToBattle();
  void GoToAnyScreen();
  void FindOpponents();
  void LookAway();
  void MeetSomebody();
  void GetNews();
  Vector2 AnyPoint();
  void Drag(PointerButton button);
  void PressAnywhere();
  void TypeAnything();

  std::mt19937 _chance;
  std::map<std::string, int> _presses;
  std::set<std::string> _screens;
  std::unique_ptr<Partner> _acquaintance;
  GameTime::Duration _inMenus{}, _inBattles{};
  Subscription _clock;
};

}  // namespace game
