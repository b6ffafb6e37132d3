/*
 * Turns the teams of a match into models for the players' blocks, and carries out what the local
 * player does to the others: likes, reports, invitations and opened profiles. The models carry
 * callbacks into this object. The blocks filled from them are handed over through SetBlocks, and
 * later changes are written to them by player id. An invitation from a block, from TryAddToFriends
 * or from a profile ends in NoteInvitation, which updates the cache, the block and the listeners
 * in that order.
 */
#include "features/game_over/match_players.h"

#include <algorithm>

#include "battle/contracts/battle_profile_holder.h"
#include "battle/launch/bot_profile_creator.h"
#include "framework/locators/battle_services.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/clock.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_controller.h"
#include "services/moderation/player_report_controller.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/routes/friends.h"
#include "ui/routes/social.h"
#include "ui/windows/ui_service.h"

namespace game::game_over {
namespace {

using protomodel::player::Profile;

constexpr int kLastRatingWithoutProfiles = 110;
constexpr auto AddToFriendsAnalyticKey = "afterBattle";

// A bot shows the same profile for as long as the application runs.
std::map<std::string, std::shared_ptr<Profile>> s_botProfiles;

bool IsLocal(const std::string& id) { return id == MetaServer::Profile()->Id(); }

// A player who is not among the cached battle profiles counts as having no subscription.
bool ShowsSubscription(const std::string& id) {
  for (const auto& profile : BattleServices::Get<battle::BattleProfileHolder>()->CachedBattleProfiles())
    if (profile->id == id) return profile->SubscriptionActive(*MetaServer::Profile(), protomodel::SynchronizedNow());
  return false;
}

}  // namespace

MatchPlayers::MatchPlayers(std::shared_ptr<const MatchData> match)
    : _match(std::move(match)),
      _friends(GlobalServices::Get<IFriendsController>()),
      _reports(GlobalServices::Get<IPlayerReportController>()),
      _windows(GlobalServices::Get<ISocialWindows>()) {}

Task<> MatchPlayers::LoadInvitations() {
  _friends->Clear();
  return _friends->UpdateOutgoingInvites();
}

std::vector<PlayerBlockViewModel> MatchPlayers::Team(const TeamData& team, bool hasWon, int ratingDelta) {
  // The callbacks below share ownership of this object, so that a click still finds it alive
  // however long a block keeps its model's callbacks.
  const auto self = SharedOf(this);
  std::vector<PlayerBlockViewModel> models;
  for (const auto& member : team) {
    const auto& player = member.playerData;
    // Who has left loses, though a bot may have won in his place, unless he still comes back to see it.
    const bool isDecided = IsLocal(player.id) || !(_match->goesOn || (hasWon && member.hasLeft));
    // The rating stops at zero: 15 with a change of -20 shows 0. While a player's result is
    // undecided, his rating and streak stay as the match data has them. The local player's result
    // counts as decided even if the battle goes on.
    PlayerBlockViewModel model{
        .Id = player.id,
        .PlayerName = player.name,
        .Nation = static_cast<protomodel::cards::Nation>(player.nation),
        .AvatarHash = player.icon,
        .FrameHash = player.frame,
        .Rating = std::max(player.rating + (isDecided ? ratingDelta : 0), 0),
        .WinStreak = isDecided ? WinStreakOf(player, hasWon) : player.winStreak,
        .IsSubscriptionActive = ShowsSubscription(player.id),
        .OnOpenProfileAction = [self](const std::string& id) { self->OpenProfile(id); },
    };
    // Without this callback PlayerBlockView hides the social button, so the local player can't act
    // on himself.
    if (!IsLocal(player.id))
      model.OnClickSocialAction = [self](SocialActionType type, const std::string& id) {
        self->OnClickSocialAction(type, id).Forget();
      };
    // The others keep their order: a team of A, B and the local player becomes local, A, B.
    models.insert(IsLocal(player.id) ? models.begin() : models.end(), std::move(model));
  }
  return models;
}

// Gives 0 if the local player is in neither team.
int MatchPlayers::OwnWinStreak() const {
  const auto* const player = GetRuntimePlayerById(MetaServer::Profile()->Id());
  return player ? WinStreakOf(*player, !_match->isDefeat) : 0;
}

// A win turns a streak of 3 into 4. A defeat gives 0, and so does any training match, even a won
// one.
int MatchPlayers::WinStreakOf(const simulation::RuntimePlayer& player, bool hasWon) const {
  return hasWon && !_match->matchState.isTraining ? player.winStreak + 1 : 0;
}

const simulation::RuntimePlayer* MatchPlayers::GetRuntimePlayerById(const std::string& id) const {
  for (const auto* const team : {&_match->playerTeamData, &_match->enemyTeamData})
    for (const auto& member : *team)
      if (member.playerData.id == id) return &member.playerData;
  return nullptr;
}

bool MatchPlayers::IsAvailable(SocialActionType type, const std::string& id) const {
  if (IsLocal(id)) return false;
  // A like can be given once to each player for as long as this object lives. Reports depend on a
  // cooldown, and invitations on the rules of the friends controller.
  if (type == SocialActionType::Like) return !_liked.contains(id);
  return type == SocialActionType::Report ? !_reports->IsOnCooldown(id)
                                          : _friends->CanSendInvite(*MetaServer::Profile(), id);
}

void MatchPlayers::OfferAction(SocialActionType type) {
  for (const auto& [id, block] : _blocks) {
    const auto action = block->SocialAction();
    action->UpdateView(type, IsAvailable(type, id));
    // A friend can't be invited. That would read as an invitation that is under way.
    if (type == SocialActionType::AddToFriends && _friends->IsPlayersFriends(*MetaServer::Profile(), id))
      action->SetTooltipLocale(Translate("GameOver/FRIENDS"));
  }
}

// An answer may come when the player has chosen another action, or has left.
void MatchPlayers::ShowAvailability(SocialActionType type, const std::string& id, bool isAvailable, bool isAnimated) {
  const auto found = _blocks.find(id);
  if (found == _blocks.end() || !found->second) return;
  if (const auto button = found->second->SocialAction(); button->ActionType() == type)
    button->SetActiveState(isAvailable, isAnimated);
}

Task<> MatchPlayers::ConfirmInvitations() {
  // Goes through a copy, as SetBlocks may replace the map while an answer is awaited. The backend
  // is asked only about players for whom the cheaper local check still allows an invitation, and
  // one after another.
  for (const auto& [id, block] : PlayerBlocksById(_blocks))
    if (IsAvailable(SocialActionType::AddToFriends, id) && co_await _friends->IsInvitedToFriends(id))
      ShowAvailability(SocialActionType::AddToFriends, id, false, false);
}

// Takes the id by value, because the caller's string may be gone once the coroutine has been
// suspended.
Task<> MatchPlayers::OnClickSocialAction(SocialActionType type, std::string id) {
  switch (type) {
    case SocialActionType::Like:
      _liked.insert(id);
      ShowAvailability(type, id, false, true);
      break;
    case SocialActionType::Report:
      // The callback asks for the availability again and doesn't assume that a report was made:
      // the button stays active unless the cooldown has begun.
      co_await _windows->OpenReport(id, [self = SharedOf(this), type, id] {
        self->ShowAvailability(type, id, self->IsAvailable(type, id), true);
      });
      break;
    case SocialActionType::AddToFriends: co_await TryAddToFriends(id); break;
  }
}

Task<MatchPlayers::Friendship> MatchPlayers::GetFriendship(std::string id) {
  if (IsLocal(id)) co_return Friendship::NotOffered;
  if (_friends->IsPlayersFriends(*MetaServer::Profile(), id)) co_return Friendship::Friends;
  // The backend is asked only if the cache knows of no invitation.
  const bool isInvited = _friends->IsInvitedToFriendsCached(id) || co_await _friends->IsInvitedToFriends(id);
  co_return isInvited ? Friendship::Invited : Friendship::CanInvite;
}

// Inviting a bot looks like inviting a person.
Task<bool> MatchPlayers::TryAddToFriends(std::string id) {
  // The turn is held in a local variable, so that it lasts through the awaits below. A second call
  // in the meantime gets none and returns false without sending anything.
  const auto turn = _invitation.TryEnter();
  const auto* const player = GetRuntimePlayerById(id);
  if (!turn || !player) co_return false;

  // For a bot only the notice is shown and no request goes out. If a request to a person fails,
  // nothing is noted and his button stays as it was.
  if (player->activateBot)
    co_await _windows->ShowWarning(WarningPopupType::InviteSent);
  else if (!co_await _friends->SendInviteToFriends(id, AddToFriendsAnalyticKey))
    co_return false;
  NoteInvitation(id);
  co_return true;
}

void MatchPlayers::NoteInvitation(const std::string& id) {
  // The cache comes first, so that a listener of Invited who calls GetFriendship already finds the
  // invitation there. OpenBotProfile reads the same cache to choose its state.
  _friends->AddIdToCached(id);
  ShowAvailability(SocialActionType::AddToFriends, id, false, true);
  Invited.Raise();
}

void MatchPlayers::OpenProfile(const std::string& id) {
  const auto* const player = GetRuntimePlayerById(id);
  // The limit itself still counts as new: a ratingTotalMax of 110 opens nothing, 111 does.
  if (!player || !TutorialController::IsAllTutorialsCompleted() ||
      MetaServer::Profile()->ratingTotalMax <= kLastRatingWithoutProfiles)
    return;
  (player->activateBot ? OpenBotProfile(*player) : OpenHumanProfile(id)).Forget();
  ZellAnalytics::ShowWindow("popupPlayerProfile", "", player->activateBot ? "Bot" : id);
}

Task<> MatchPlayers::OpenBotProfile(const simulation::RuntimePlayer& bot) {
  // The first opening creates an empty entry, which the next line fills. Later entries don't move
  // it, since references into a std::map stay valid when others are added.
  auto& profile = s_botProfiles[bot.id];
  if (!profile) profile = std::make_shared<Profile>(launch::BotProfileCreator::CreateFakeProfileForBot(bot));
  const auto state =
      _friends->IsInvitedToFriendsCached(bot.id) ? FriendsPopupState::InvitedBot : FriendsPopupState::Bot;
  // This is no coroutine, so the reference to the bot is needed only until the return. The
  // callback may run later and therefore copies the id.
  return _windows->OpenProfile({.Profile = profile,
                                .State = state,
                                .PlayerStatus = protomodel::player::PlayerStatus::Online,
                                .OnInvited = [self = SharedOf(this), id = bot.id] { self->NoteInvitation(id); }});
}

Task<> MatchPlayers::OpenHumanProfile(std::string id) {
  if (IsLocal(id)) co_return co_await _windows->OpenOwnProfile();

  // Remembered before the first request. If another window is current when the answers have come,
  // the profile is not opened over it.
  const auto opener = UIService::GetCurrentWindowType();
  ProfileWindowModel model{.Profile = (co_await MetaServer::FindPlayerProfileById(id)).result,
                           .OnInvited = [self = SharedOf(this), id] { self->NoteInvitation(id); }};
  // If the lookup yields no profile, nothing opens and no further requests are made.
  if (!model.Profile) co_return;
  if (co_await _friends->IsInvitedToFriends(id))
    model.State = FriendsPopupState::InviteSend;
  else if (_friends->IsPlayersFriends(*model.Profile, MetaServer::Profile()->Id()))
    model.State = FriendsPopupState::GameOverWindowFriendProfile;
  model.PlayerStatus = (co_await MetaServer::GetPlayerStatus(id)).status;
  if (UIService::GetCurrentWindowType() == opener) co_await _windows->OpenProfile(std::move(model));
}

}  // namespace game::game_over
