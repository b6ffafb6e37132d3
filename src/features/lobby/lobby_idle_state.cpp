/*
 * Runs the main menu as a controller. OnStart subscribes to requests, then loads, fills and shows
 * the window; Execute waits for a result, and OnStop drops the subscriptions. Clicks that lead to
 * another screen, requests from elsewhere and popups that are due all end in Leave, which
 * completes the one _stateResult. The first caller wins, and Execute returns that instruction.
 * Since listening begins in OnStart, a choice made before Execute runs is kept there. The warning
 * about the deck and the question about closing the game go through ShowPopup instead and leave
 * the result pending.
 */
#include "features/lobby/lobby_idle_state.h"

#include "features/events/leaderboards/leaderboard_page.h"
#include "features/lobby/main_menu/main_menu_battle.h"
#include "features/lobby/main_menu/menu_at_rest.h"
#include "features/lobby/main_menu/meta_main_ui_window.h"
#include "features/lobby/ranked_match_status_keeper.h"
#include "features/lobby/root_lobby_state.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/services/platform_utils.h"
#include "meta/needs/need_event_sender.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/device/application.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/custompopup/customPopup.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/profile.h"
#include "services/guidance/game_triggers.h"
#include "services/integrations/web_pages.h"
#include "ui/items/higher_services.h"
#include "ui/popups/confirmation.h"
#include "ui/popups/loading_screen.h"
#include "ui/popups/popup_message.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/hub_states.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/lobby_scene.h"
#include "ui/routes/progress_states.h"
#include "ui/routes/social.h"
#include "ui/windows/ui_service.h"

namespace game::lobby {
namespace {

using protomodel::custompopup::CustomPopupStateType;

const LoggerOf<LobbyIdleState> s_log;

// The first main popup that the player hasn't watched yet, or else the last one that he has. Newcomers have none.
AdvertisedPopup HasNewCustomPopups() {
  if (!GlobalServices::Get<IFeatureControlSystem>()->IsFeatureOpen(FeatureNames::customPopups)) return {};
  const auto profile = MetaServer::Profile();
  AdvertisedPopup watched;
  for (const auto& [id, popup] : profile->clientInfo.OrEmpty().customPopups.OrEmpty().popups) {
    // The profile may name popups that the configuration lacks. These are passed over, as are
    // those that are no main popups or whose banner is disabled.
    const auto config = MetaServer::Config()->customPopupTriggers.Get(id).Hold();
    if (!config || !config->isMainPopup || !config->bannerConfig.OrEmpty().enabled) continue;
    // An active popup ends the search at once, while a watched one is only remembered and replaced
    // by the next. Watched A, watched B and active C give C with the flag true; without C the
    // result is B.
    if (popup->state == CustomPopupStateType::Active) return {config, true};
    if (popup->state == CustomPopupStateType::Watched) watched.config = config;
  }
  return watched;
}

// A failed answer is only logged, because OnStart forgets this task and goes on without its
// result.
Task<> UpdateOnlineStatus() {
  if (co_await MetaServer::ChangePlayerStatus(protomodel::player::PlayerStatus::Online) ==
      rpc::ChangePlayerStatusResponse::Result::Failed)
    s_log.Warning("[MetaMainUIWindow::UpdateOnlineStatus] failed to update online status");
}

bool AreWindowsAtRest() { return !UIService::IsBusy(); }

}  // namespace

LobbyIdleState::LobbyIdleState(
    std::shared_ptr<Resolver> resolver, std::shared_ptr<ILegacyStateSwitcherObserver> requests,
    std::shared_ptr<IFeatureControlSystem> featureControl, std::shared_ptr<IRankedMatchStatusKeeper> rankedStatus,
    std::shared_ptr<IPlatformUtils> platform, std::shared_ptr<ISkillTutorialProvider> skillTutorial,
    std::shared_ptr<events::LeaderboardModelCreator> leaderboardModels,
    std::shared_ptr<events::LeaderboardStatusStorage> leaderboardStatuses,
    std::shared_ptr<events::LeaderboardStatusChecker> leaderboards, std::shared_ptr<OpenGameHub> gameHub)
    : _resolver(std::move(resolver)),
      _requests(std::move(requests)),
      _featureControl(std::move(featureControl)),
      _rankedStatus(std::move(rankedStatus)),
      _platform(std::move(platform)),
      _skillTutorial(std::move(skillTutorial)),
      _leaderboardModels(std::move(leaderboardModels)),
      _leaderboardStatuses(std::move(leaderboardStatuses)),
      _leaderboards(std::move(leaderboards)),
      _gameHub(std::move(gameHub)) {}

Task<> LobbyIdleState::OnStart(EmptyPayloadType, ResourcesPtr, ChildrenPtr children, CancellationToken token) {
  // Clicks arrive outside the controller's own calls, so ShowPopup finds the children and the
  // token in these fields.
  _children = children;
  _untilLeft = token;
  // This comes before the window is loaded, so that a request raised during the loading already
  // completes the result.
  ListenToRequests();
  MetaServer::Config()->RefreshItemsAvailabilityCache();

  _window = co_await UIService::PreloadWindow<MetaMainUIWindow>();
  _window->SetUsedInState(true);
  // The clicks are connected before the window is filled and shown, so the first one that the
  // player makes finds its listener.
  ListenToWindow();
  _window->Initialize(RootLobbyState::AssetProvider(), &HasNewCustomPopups, _skillTutorial->CanStartTutorial());
  ShowLeaderboards();
  _window->UpdateView();
  // All the content is in place by now; only the showing waits until the UI service is no longer
  // busy with other windows.
  co_await WaitUntil(&AreWindowsAtRest, token);
  if (_platform->IsStandalone())
    _subscriptions.push_back(_window->OnCloseClick.Subscribe([this] { AskToCloseGame(); }));
  co_await _window->ShowView(token, false);

  // The event follows the showing, so whoever reacts to LobbyLoaded finds the menu already there.
  NeedEventSender::SendNeedEvent(simulation::NeedType::LobbyLoaded, NeedParam());
  UpdateOnlineStatus().Forget();
  // The loading screen is hidden last, so that it covers the loading, the waiting and the showing
  // above.
  co_await UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(true);
}

// The season's leaderboard has a block of its own, and the events button tells of a place that has changed.
void LobbyIdleState::ShowLeaderboards() {
  // Updates of the profile and the leaderboards, or the end of a season, may still call this when
  // the window is gone.
  if (!_window) return;
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  std::optional<events::LeaderboardLobbyStatusModel> status;
  const bool areOpen = GlobalServices::Get<events::LeaderboardsFeature>()->IsEnabled() &&
                       _featureControl->IsFeatureOpen(FeatureNames::sprintEvents);
  // Each step gives null if the one before it found nothing. The status therefore stays empty when
  // the feature is closed, no season is active, the configuration lacks the event or the season
  // has no leaderboard.
  const auto season = areOpen ? events::TryFindActiveSeasonEvent(*profile, *config) : nullptr;
  const auto eventConfig = season ? config->events.Get(season->id).Hold() : nullptr;
  if (eventConfig && _leaderboardModels->HasLeaderboard(season->id))
    status = {season->id, eventConfig->bannerTitle, _leaderboardModels->CreatePlayerPlace(season->id)};
  // This depends on the season alone, so its end is waited for even if there is no status to show.
  if (season) HideWhenOver(season).Forget();
  _window->ShowLeaderboardStatus(status);
  _window->ActivateEventButtonOrangeFlag(areOpen && _leaderboardStatuses->IsPlayerCrossedAnyLeaderboardRewardLine());
}

// The end of an event changes no profile.
Task<> LobbyIdleState::HideWhenOver(std::shared_ptr<const protomodel::events::InGameEvent> season) {
  // ShowLeaderboards runs at every update and may begin a wait each time, so the waits share the
  // one _season, which OnStop cancels.
  const auto token = _season.Begin(_untilLeft);
  co_await WaitUntil([season] { return !season->IsActive(); }, token);
  // The whole choice is made again, so a season that follows can take the place of the one that is
  // over.
  ShowLeaderboards();
}

void LobbyIdleState::ListenToRequests() {
  // Three events share one handler, whose instruction was made elsewhere and becomes this state's
  // result. The handler passes on the answer of Leave, which is false once a result has been set.
  for (auto* const requests :
       {&_requests->OnStateRequested, &_requests->OnRunChildrenStateRequested, &_requests->OnLobbyStateRequested})
    _subscriptions.push_back(
        requests->Subscribe([this](InstructionPtr instruction) { return Leave(std::move(instruction)); }));
  _subscriptions.push_back(MetaServer::Listen<NationLevelGainedEvent>(this, [this](const auto& event) {
    Leave(GoTo<INationLevelUpState>(_resolver, {event.nation, event.startLevel, event.finalLevel})->IgnoreInHistory());
  }));
}

// The payload is copied into the handler, because the click comes long after the caller's
// temporary is gone. The subscription joins the others, so the click leads nowhere after OnStop.
template <class TState>
void LobbyIdleState::Route(Event<>& click, typename TState::Payload payload) {
  _subscriptions.push_back(click.Subscribe([this, payload] { Leave(GoTo<TState>(_resolver, payload)); }));
}

// Events whose payload is known in advance go through Route. Those that carry an argument, such as
// the id of an event or a fund, have handlers of their own, because their payload is known only at
// the click.
void LobbyIdleState::ListenToWindow() {
  using enum InGameEventsUIWindowMode;
  auto& window = *_window;
  Route<IBuySubscriptionState>(window.OnShowSubscriptionClick);
  Route<IDailyRewardState>(window.OnShowDailyRewardsClick);
  Route<IShopState>(window.OnOpenShopClick, {.source = "mainMenu_shopButton", .group = ShopGroup::SpecialOffers});
  // The pairs hold pointers because Route must subscribe to the window's own events. A click on
  // the coins, for example, opens the shop at ShopGroup::Coins, with the same source as the other
  // two currencies.
  for (const auto& [click, group] : {std::pair{&window.OnTicketsClick, ShopGroup::Tickets},
                                     {&window.OnCoinsClick, ShopGroup::Coins},
                                     {&window.OnTokensClick, ShopGroup::Tokens}})
    Route<IShopState>(*click, {.source = "mainMenu_currency", .group = group, .navigation = NavigationType::icon});
  Route<IInGameEventsState>(window.OnOpenDrawClick, {.GameEventsUIWindowMode = Draw});
  Route<IBattlePassWindowState>(window.OnShowBattlePassClick, {.BlockId = 0});
  Route<IInGameEventsState>(window.OnOpenGachaEventWindowClick, {.GameEventsUIWindowMode = Gacha});
  Route<IInGameEventsState>(window.OnOpenSprintWindowClick, {.GameEventsUIWindowMode = Other});
  _subscriptions.push_back(window.OnLeaderboardStatusClick.Subscribe([this](const std::string& eventId) {
    Leave(GoTo<IInGameEventsState>(_resolver, {.GameEventsUIWindowMode = Other, .ActiveEventId = eventId}));
  }));
  // Neither this update nor the next one leaves the menu; both only refresh the leaderboard's
  // block and the flag.
  _subscriptions.push_back(_leaderboards->OnUpdated.Subscribe([this] { ShowLeaderboards(); }));
  _subscriptions.push_back(FollowProfile(this, [this] { ShowLeaderboards(); }));
  Route<INewbieMarathonState>(window.OpenNewbieMarathonClick);
  _subscriptions.push_back(window.OnOpenRatingRewardWindowClick.Subscribe([this](const std::string& fundId) {
    Leave(GoTo<IRatingRewardState>(_resolver, {.canShowGrowthFundPopup = true, .growthFundId = fundId}));
  }));
  Route<ISettingsState>(window.OpenSettingsClick, {SettingsMode::Meta});
  Route<IRearSupportState>(window.OnOpenRearSupportClick);
  Route<IMetaCardsState>(window.OnTroopsClick);
  Route<IBattleManagerState>(window.GoToBootcampClick,
                             BattleManagerStatePayload::On(BattleManagerStatePayload::Tab::Bootcamp));
  // The deck is checked before the menu is left, so a plain Route wouldn't do here.
  _subscriptions.push_back(window.OnBattleClick.Subscribe([this] { OnBattleClick(); }));
  // Opening the hub doesn't complete the result, so the menu remains the current state.
  _subscriptions.push_back(window.OnGameHubClick.Subscribe(
      [this] { _gameHub->OpenHub(MetaServer::Profile()->Id(), MetaServer::Profile()->Tag()).Forget(); }));
  _subscriptions.push_back(
      window.OnShowOfferClick.Subscribe([this](const OfferWrappedData& offer) { Leave(GoToOffer(_resolver, offer)); }));
  _subscriptions.push_back(window.OnCustomPopupBannerClick.Subscribe(
      [this](const CustomPopupConfigPtr& config) { Leave(GoTo<ICustomPopupState>(_resolver, {config})); }));
}

// What has no state of its own is opened above the menu, and so not before that stands there itself.
void LobbyIdleState::ListenToHeader() {
  const auto social = GlobalServices::Get<ISocialWindows>();
  _subscriptions.push_back(_window->OnProfileClick.Subscribe([social] { social->OpenOwnProfile().Forget(); }));
  _subscriptions.push_back(_window->OnFriendsClick.Subscribe([social] { social->OpenFriendsHub().Forget(); }));
}

Task<InstructionPtr> LobbyIdleState::Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) {
  // From here on popups and waits for a season's end hang on the token of this run instead of the
  // one from OnStart.
  _untilLeft = token;
  co_await WaitUntil(&AreWindowsAtRest, token);
  if (_window) {
    ListenToHeader();
    // The header has to be connected first, or the repeated click would find no listener.
    _window->RepeatMissedClick();
  }
  const auto isUndecided = [this] { return _stateResult.Status() == TaskStatus::Pending; };
  // The wait ends when a result is set, or when the menu is at rest without a popup of its own.
  // MenuAtRest is called once and what it returned is asked at each check, so it may keep state in
  // between; that is why the lambda is mutable.
  co_await WaitUntil(
      [&, isMenuAtRest = MenuAtRest()]() mutable { return !isUndecided() || (isMenuAtRest() && !HasPopup()); }, token);
  // Asking uses up a popup's turn, so it isn't done once the player has chosen something.
  if (isUndecided() && TutorialAllowsPopups())
    if (auto popup = _featureControl->TryGetStateToRun()) Leave(std::move(popup));
  // The result may be set already, by an earlier choice or the popup above. Otherwise this waits
  // for a click or a request for as long as the token allows.
  co_return co_await WithCancellation(_stateResult.Task(), token);
}

Task<> LobbyIdleState::OnStop(CancellationToken) {
  // The handlers hold a bare pointer to this state, while the window outlives it, so they have to
  // go before the state does.
  _subscriptions.clear();
  _season.Cancel();
  if (_window) _window->SetUsedInState(false);
  return CompletedTask();
}

// Does nothing while another popup is up, the menu is being left or a result is set. The task kept
// in _popup is what HasPopup looks at, so Execute holds back a popup that is due until this one is
// done.
template <class TController>
void LobbyIdleState::ShowPopup(typename TController::Payload payload) {
  if (HasPopup() || _untilLeft.IsCancelled() || _stateResult.Status() != TaskStatus::Pending) return;
  _popup = RunToDispose(Create<TController>(_children.lock(), _resolver), std::move(payload), _untilLeft);
}

void LobbyIdleState::OnBattleClick() {
  // Reported before the deck is checked, so clicks that end in the warning count as well.
  ReportButtonClick(UIElementId::MainMenu_BattleBtn);
  if (!IsSelectedDeckValid())
    return ShowPopup<PopupMessageController>(
        {Translate("Menu/WARNING"), Translate("Menu/INVALID_DECK"), Translate("UnitInfoScreen/UNDERSTAND_BUTTON")});
  const auto self = SharedOf(this);  // leaving may end this state before it returns
  Leave(GoTo<IBattleManagerState>(_resolver, {}));
  _rankedStatus->MarkRankedFeatureAsViewed();
}

// The quit function is only handed over here, to run when the player accepts. The sorting order is
// the largest that 16 bits can hold, 32767, to keep the question on top.
void LobbyIdleState::AskToCloseGame() {
  ShowPopup<ConfirmationState>({.TitleText = Translate("Steam/EXIT_GAME_HEADER"),
                                .ContentText = Translate("Steam/EXIT_GAME_MESSAGE"),
                                .AcceptButton = ButtonConfig::Of("Steam/EXIT_GAME_CONFIRM", &Application::RequestQuit),
                                .CancelButton = {Translate("Steam/EXIT_GAME_CANCEL")},
                                .SortingOrder = INT16_MAX});
}

}  // namespace game::lobby
