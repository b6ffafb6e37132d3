// The players of a finished match, and what the local one can do to them. It outlives the states, which are made anew
// after every sub-screen, so the window's blocks call it and not them.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "features/game_over/game_over_utils.h"
#include "features/game_over/player_block_view.h"
#include "platform/core/event.h"
#include "platform/tasks/one_at_a_time.h"

namespace game {
class IFriendsController;
class IPlayerReportController;
class ISocialWindows;
}  // namespace game

namespace game::game_over {

class MatchPlayers final : public Object {
 public:
  enum class Friendship : std::uint8_t { NotOffered, CanInvite, Invited, Friends };

  explicit MatchPlayers(std::shared_ptr<const MatchData> match);

  // Forgets the invitations of the last match, and asks the backend for those that are open.
  Task<> LoadInvitations();
  // The local player comes first.
  std::vector<PlayerBlockViewModel> Allies(int ratingDelta) {
    return Team(_match->playerTeamData, !_match->isDefeat, ratingDelta);
  }
  std::vector<PlayerBlockViewModel> Enemies(int ratingDelta) {
    return Team(_match->enemyTeamData, _match->isDefeat, ratingDelta);
  }
  int OwnWinStreak() const;

  void SetBlocks(PlayerBlocksById blocks) { _blocks = std::move(blocks); }
  void OfferAction(SocialActionType type);  // on all blocks
  Task<> ConfirmInvitations();              // asks the backend about each player who seems free to invite

  void OpenProfile(const std::string& id);  // does nothing for new players
  Task<Friendship> GetFriendship(std::string id);
  Task<bool> TryAddToFriends(std::string id);
  Event<> Invited;  // one of them, here or in his profile

 private:
  using TeamData = std::vector<MatchData::WrappedPlayerData>;

  std::vector<PlayerBlockViewModel> Team(const TeamData& team, bool hasWon, int ratingDelta);
  const simulation::RuntimePlayer* GetRuntimePlayerById(const std::string& id) const;
  int WinStreakOf(const simulation::RuntimePlayer& player, bool hasWon) const;

  bool IsAvailable(SocialActionType type, const std::string& id) const;
  void NoteInvitation(const std::string& id);
  Task<> OnClickSocialAction(SocialActionType type, std::string id);
  void ShowAvailability(SocialActionType type, const std::string& id, bool isAvailable, bool isAnimated);
  Task<> OpenBotProfile(const simulation::RuntimePlayer& bot);
  Task<> OpenHumanProfile(std::string id);

  const std::shared_ptr<const MatchData> _match;
  const std::shared_ptr<IFriendsController> _friends;
  const std::shared_ptr<IPlayerReportController> _reports;
  const std::shared_ptr<ISocialWindows> _windows;
  PlayerBlocksById _blocks;
  std::set<std::string> _liked;  // a like is sent nowhere
  OneAtATime _invitation;
};

}  // namespace game::game_over
