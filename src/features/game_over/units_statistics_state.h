/*
 * Declares the state that shows a match's participants one by one in a window over the game-over
 * window. Prepare keeps the payload, lists the participants and makes the first selection; later
 * events of the window lead to Select or to the two tasks, which work on the selected player.
 */
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "features/game_over/players_statistics_window.h"
#include "features/game_over/sub_screen_state.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/one_at_a_time.h"

namespace game::game_over {

class GameOverAnalyticsHandler;
class MvpOfferProvider;

struct UnitsStatisticsStatePayload {
  std::shared_ptr<const MatchData> Match;
  std::shared_ptr<MatchPlayers> Players;
};

// Begins with the local player.
class UnitsStatisticsState final : public SubScreenState<PlayersStatisticsWindow, UnitsStatisticsStatePayload> {
 public:
  UnitsStatisticsState(std::shared_ptr<Resolver> resolver, std::shared_ptr<MvpOfferProvider> mvpOffers,
                       std::shared_ptr<GameOverAnalyticsHandler> analytics);

 private:
  struct Participant {
    std::string id;
    std::string title;
    // The untranslated name that analytics get in place of the title.
    std::string analyticsTab;
  };

  Task<> Prepare(UnitsStatisticsStatePayload payload) override;
  // An answer that arrives after this must not be written to the window.
  void OnLeaving() override { _friendshipLoad.Cancel(); }
  void ListParticipants();
  void Select(std::size_t index);
  Task<> ShowFriendship();
  void RefreshOffer();
  Task<> ShowOffer();

  const std::shared_ptr<MvpOfferProvider> _mvpOffers;
  const std::shared_ptr<GameOverAnalyticsHandler> _analytics;
  UnitsStatisticsStatePayload _payload;
  // In the order of the window's titles, so its index finds the entry.
  std::vector<Participant> _participants;
  std::string _selectedPlayerId;
  LatestLoad _friendshipLoad;
  OneAtATime _offer;
};

}  // namespace game::game_over
