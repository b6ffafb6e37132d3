/*
 * Carries out what the player asks for on the pages of the events window: crates, the event pass,
 * ads, the leaderboard and profiles. Most actions check the event or config first, run a child
 * state or service over the window, and then refresh the page if the window is still open. Since
 * the player or the profile can change things during each await, the code looks at the state again
 * afterwards instead of relying on what it knew before.
 */
#include "features/events/window/event_pass.h"
#include "features/events/window/gacha_page.h"
#include "features/events/window/in_game_events_state.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "protomodel/events/sprint.proto.h"
#include "ui/popups/waiting_screen.h"
#include "ui/popups/watch_ad.h"
#include "ui/routes/reward_states.h"
#include "ui/routes/social.h"

namespace game::events {
namespace {

const LoggerOf<InGameEventsState> s_log;

}  // namespace

// A null instruction runs nothing and only reports whether the window is open. Callers use the
// result to decide if they may still touch the page.
Task<bool> InGameEventsState::RunStateMachine(InstructionPtr instruction) {
  if (instruction) {
    LogInstruction(instruction, s_log);
    co_await RunChild(std::move(instruction));
  }
  co_return IsOpen();
}

Task<> InGameEventsState::OnBuyLootbox(std::shared_ptr<const protomodel::events::GachaConfig> gachaConfig, int amount) {
  // The same turn guards the draw buttons, so crates and draws can't be bought at the same time.
  const auto turn = _draw.TryEnter();
  if (!turn) co_return;
  auto reveal = co_await _services.Gachas->Purchase(std::move(gachaConfig), amount);
  LogInstruction(reveal, s_log);
  co_await Reveal(std::move(reveal));
  if (IsOpen()) co_await ShowPage(false);
}

Task<> InGameEventsState::OnGoToUnitState(std::string cardId) {
  co_await RunStateMachine(GoTo<INewUnitState>(Services, {std::move(cardId), NewUnitViewStage::Details}));
}

Task<> InGameEventsState::OnBuyEventPass(std::string eventId, bool isProposal) {
  if (isProposal) {
    // A proposal may be requested before the window is visible. Cancellation is part of the
    // condition because a window that closes before it is shown would otherwise leave this waiting
    // forever.
    co_await WaitUntil([this] { return _isShown || UntilStop().IsCancelled(); });
    if (UntilStop().IsCancelled()) co_return;
    // Leaves before the mark is stored, so a proposal that was skipped here can still be made
    // later.
    if (IsCovered())
      co_return s_log.Warning("[{0}] proposal skipped because of multiple runned child controllers.", "OnBuyEventPass");
    // Stored before the popup opens, so the proposal counts as seen however the player leaves it.
    if (const auto event = InGameEventUtils::TryFindActiveEventById(*MetaServer::Profile(), eventId))
      PremiumEventPassBuyProposalSaver::RewardWatched(*event, event->progress);
  }
  const auto next = co_await RunOver<BuyEventPassState>({eventId});
  if (!next) co_return s_log.Warning("[{0}] state was closed", "OnBuyEventPass");
  // GoBack means the player returns to this page, so it goes straight to the refresh. Any other
  // instruction is run first, and the refresh is left out if the window has closed by then.
  if (*next != StateMachineInstruction::GoBack && !co_await RunStateMachine(*next)) co_return;
  co_await UpdateWindow();
}

// The backend credits the points when the ad's service has told it, and pushes the profile.
Task<> InGameEventsState::WatchSprintAds(std::string eventId) {
  const auto event = InGameEventUtils::TryFindActiveEventById(*MetaServer::Profile(), eventId);
  if (!event || !event->IsActive()) co_return co_await UpdateWindow();  // It has ended in the player's sight.
  // The config is held in a local so that the sprint and its ad are looked up in the same one.
  const auto config = MetaServer::Config();
  const auto sprint = config->sprintEvents.Get(eventId).Hold();
  if (!sprint) co_return s_log.Error("InGameEvent id not found in sprint config: {0}", eventId);
  if (sprint->adId.empty()) co_return s_log.Error("AdId in sprint event is empty or null: {0}", eventId);
  const auto ad = config->ads.Get(sprint->adId).Hold();
  if (!ad) co_return s_log.Error("AdId not found in AdsConfig: {0}", sprint->adId);

  co_await WatchAd({.placementId = ad->mediationAdsPlacement, .adType = ad->adsType, .itemId = eventId}, UntilStop());
}

// Stays on the page when the event has lost its leaderboard meanwhile.
Task<> InGameEventsState::OnGoToLeaderboard(std::string eventId) {
  if (!_services.LeaderboardConfigs->TryGetLeaderboardConfigs(eventId)) co_return;
  // Lives until the end of the coroutine, so the waiting screen stays up while ShowPage works.
  const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  // The event and the wish have to be set before ShowPage is called.
  _eventId = std::move(eventId);
  _wish = Wish::Leaderboard;
  co_await ShowPage(true);  // true: no second analytics event, since the leaderboard is part of the event's page
}

Task<> InGameEventsState::OnShowTournamentInfo(bool showRules, std::string sprintId) {
  using enum TournamentInfoModel::PopupTap;
  co_await RunOver<TournamentInfoState>(
      {TournamentInfoModel::PopupState::Active, showRules ? Rules : Rewards, std::move(sprintId)});
}

void InGameEventsState::OnProfileClicked(const std::string& playerId) {
  // The player's own entry does nothing. For others the task is let go, as this handler can't
  // await, and UntilStop ties the profile to the life of this state.
  if (playerId == std::string_view(MetaServer::Profile()->Id())) return;
  _profiles->OpenProfile(playerId, UntilStop()).Forget();
}

}  // namespace game::events
