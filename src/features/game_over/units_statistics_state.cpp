/*
 * Shows the statistics of one participant of a match at a time. Prepare lists the participants,
 * subscribes to the window, the players and the offers, and then selects the local player; each
 * later choice in the window runs through Select again, which fills the window and starts the
 * friendship and the offer anew. These steps share _selectedPlayerId, which the handlers read when
 * they run. The list has to exist before the first Select, since the window's indexes count into
 * it.
 */
#include "features/game_over/units_statistics_state.h"

#include <algorithm>

#include "features/game_over/card_statistics_views.h"
#include "features/game_over/game_over_analytics_handler.h"
#include "features/game_over/mvp_offer.h"
#include "framework/logging/log_manager.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/id_hash.h"
#include "platform/localisation/localisation.h"
#include "protomodel/player/profile.h"
#include "ui/routes/shop_states.h"
#include "ui/visual/visual_config.h"

namespace game::game_over {
namespace {

const LoggerOf<UnitsStatisticsState> s_log;

}  // namespace

UnitsStatisticsState::UnitsStatisticsState(std::shared_ptr<Resolver> resolver,
                                           std::shared_ptr<MvpOfferProvider> mvpOffers,
                                           std::shared_ptr<GameOverAnalyticsHandler> analytics)
    : SubScreenState(std::move(resolver)), _mvpOffers(std::move(mvpOffers)), _analytics(std::move(analytics)) {}

Task<> UnitsStatisticsState::Prepare(UnitsStatisticsStatePayload payload) {
  // Stored before anything else, since ListParticipants and the handlers below read the payload
  // from the member.
  _payload = std::move(payload);
  ListParticipants();
  const std::string ownId = MetaServer::Profile()->Id();
  const auto own = std::ranges::find(_participants, ownId, &Participant::id);
  // Without a state for the local player nothing is subscribed and nobody is selected; the error
  // is only logged.
  if (own == _participants.end()) {
    s_log.Error("Failed to setup view, didn't find state by id: {0}", ownId);
    return CompletedTask();
  }

  Listen(Window->OnPlayerChosen, [this](std::size_t index) { Select(index); });
  // Reads the id at the click, so the request goes to the player who is shown then.
  Listen(Window->OnAddToFriends, [this] { _payload.Players->TryAddToFriends(_selectedPlayerId).Forget(); });
  Listen(_payload.Players->Invited, [this] { ShowFriendship().Forget(); });
  Listen(Window->Offer().OnOfferClicked, [this] { ShowOffer().Forget(); });
  // RefreshOffer only asks the provider; its answer reaches the window here. The subscription
  // therefore comes before Select, which asks for the first time.
  Listen(_mvpOffers->OfferChanged, [this] {
    Window->Offer().Refresh(_mvpOffers->MvpOffer() != nullptr, _mvpOffers->MvpUnitId(), _mvpOffers->Discount());
  });
  Hold(FollowProfile(this, [this] { RefreshOffer(); }));
  Select(static_cast<std::size_t>(own - _participants.begin()));
  return CompletedTask();
}

// Appends in the order of the match's player states, and enemies are numbered in that order: the
// second one met gets number 2 and the tab "enemy2". In a solo match the title has no number, but
// the tab is still "enemy1".
void UnitsStatisticsState::ListParticipants() {
  const auto& look = VisualConfigProvider::PlayerStatisticsWindowVisualConfig();
  const auto& state = _payload.Match->matchState;
  const std::string ownId = MetaServer::Profile()->Id();
  const bool isSolo = GameOverUtils::GetGameMode(state.battleMode) == GameMode::Solo;
  int enemies = 0;
  for (const auto& [id, player] : state.playerStates) {
    // Tested before the team, because the local player is in his own team and would otherwise be
    // listed as an ally.
    if (id == ownId) {
      _participants.push_back({id, Translate(look.YouTextLocale), "you"});
    } else if (player->teamId == state.playerStates.Get(ownId).OrEmpty().teamId) {
      _participants.push_back({id, Translate(look.AllyTextLocale), "ally"});
    } else {
      const int number = ++enemies;
      _participants.push_back(
          {id, isSolo ? Translate(look.Enemy1X1TextLocale) : TranslateWith(look.EnemyTextLocale, number),
           Format("enemy{0}", number)});
    }
  }
}

void UnitsStatisticsState::Select(std::size_t index) {
  // An index out of range throws here, before the window or the selection has changed.
  _selectedPlayerId = _participants.at(index).id;
  std::vector<std::string> titles;
  for (const auto& participant : _participants) titles.push_back(participant.title);
  Window->SetPlayers(titles, index);

  const auto& match = *_payload.Match;
  const auto& player = match.matchState.playerStates.At(_selectedPlayerId)->profileSnapshot.OrEmpty();
  // Name, nation, pictures and rating come from the match's snapshot; the win streak is known for
  // the local player only, so others get 0. The callback shares ownership of the players and
  // doesn't depend on this state.
  Window->PlayerBlock().SetUp({
      .Id = _selectedPlayerId,
      .PlayerName = player.name,
      .Nation = player.nation,
      .AvatarHash = IdHash(player.icon),
      .FrameHash = IdHash(player.frame),
      .Rating = player.rating,
      .WinStreak = _selectedPlayerId == MetaServer::Profile()->Id() ? _payload.Players->OwnWinStreak() : 0,
      .OnOpenProfileAction = [players = _payload.Players](const std::string& id) { players->OpenProfile(id); },
  });
  Window->Cards().SetUp(
      player, match.matchStatistics.matchStatistics.OrEmpty().unitsStatisticsByPlayer.Get(_selectedPlayerId).OrEmpty());
  ShowFriendship().Forget();
  RefreshOffer();
  _analytics->SendGameOverStatisticWindowShow(_participants[index].analyticsTab);
}

// Choosing another player starts a new load, so the answer for an earlier one must not reach the
// window: a result is written only if its own load wasn't cancelled meanwhile.
Task<> UnitsStatisticsState::ShowFriendship() {
  const auto load = _friendshipLoad.Begin(Window->DestroyToken());
  // Clears what was shown for the previous player while the answer is awaited.
  Window->SetFriendship(MatchPlayers::Friendship::NotOffered);
  const auto friendship = co_await _payload.Players->GetFriendship(_selectedPlayerId);
  if (!load.IsCancelled()) Window->SetFriendship(friendship);
}

void UnitsStatisticsState::RefreshOffer() {
  _mvpOffers->RefreshMvpOffer(_selectedPlayerId, _payload.Match->matchStatistics.matchStatistics.OrEmpty());
}

// The way from the offer to the shop leads out of the statistics, too.
Task<> UnitsStatisticsState::ShowOffer() {
  // Keeps the state alive until the offer is closed, as the task is started without an owner that
  // waits for it.
  const auto self = SharedOf(this);
  // A second click while the offer is open ends here.
  const auto turn = _offer.TryEnter();
  if (!turn) co_return;
  const auto next =
      co_await RunOver<IOffersState>({.Model = _mvpOffers->MvpOffer(), .Source = Type::Of<PlayersStatisticsWindow>()});
  // Going back from the offer leaves the statistics open; any other instruction ends this state
  // and is carried out in its place.
  if (next && !(*next)->GoBackRequested()) End(*next);
}

}  // namespace game::game_over
