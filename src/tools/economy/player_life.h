// An invented player, who comes back each day, fights, takes what waits for him and spends it as people do.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "protomodel/cards/common.proto.h"
#include "protomodel/requests/requests.proto.h"
#include "tools/economy/account.h"

namespace game::economy {

struct Habits {
  int battles = 3;  // a day
  bool buysPass = false;
  std::optional<int> victories;  // in a hundred battles; by default as many as his troops are worth
};

// He begins at the moment at which the clock of the thread stands.
class PlayerLife {
 public:
  explicit PlayerLife(Habits habits);

  void LiveADay();

  struct Record {
    int days = 0;
    int battles = 0;
    int victories = 0;
    int rankedBattles = 0;
    int unitDraws = 0;
    int endOfRoad = 0;            // the day on which he had all its rewards; 0 before
    std::vector<int> topsOfPass;  // the day of each season on which he had reached its last level
  };
  const Record& Past() const { return _past; }
  Account& Owned() { return _account; }

 private:
  void Fight();
  protomodel::requests::BattleMode ChooseMode();
  std::vector<std::string> FillDeck();
  double ChanceToWin(const std::vector<std::string>& deck) const;

  void TakeRewards();
  void TakeRewardsOfQuests();

  void Spend();
  void UseJokers();
  void RaiseGenerals();
  void ImproveSkills();
  void Master();
  bool Train();  // one step; false when none can be paid
  void BuyDailyOffers();
  void Draw();
  void BuyCoats();

  int MissingCards(const std::string& id) const;  // until the card's last level
  bool HasAllCards() const;
  std::int64_t Has(protomodel::common::CurrencyId currency) const;
  void NoteDay();

  const Habits _habits;
  const std::int64_t _start;
  Account _account;
  const Profile& _profile;
  const Config& _config;
  Record _past;
  std::int64_t _toppedSeason = 0;  // its start
};

}  // namespace game::economy
