/*
 * Builds the instruction for a screen and raises it on one of the request lists, where the state
 * that subscribed last may follow it. Most requests are raised once and leave a warning if none
 * follows; the way to the lobby, the end of a battle and reveals are raised again each frame until
 * they are followed or no longer due. Callers and listening states must share one switcher,
 * because the lists are its members.
 */
#include "ui/routes/legacy_state_switcher.h"

#include <utility>

#include "framework/locators/battle_services.h"
#include "framework/logging/log_manager.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/routes/battle_menu_state.h"
#include "ui/routes/lobby_states.h"
#include "ui/routes/progress_states.h"

namespace game {
namespace {

// Naming the class in the template argument also declares it, so the log can stand before the
// class that writes to it.
const LoggerOf<class LegacyStateSwitcher> s_log;

class LegacyStateSwitcher final : public Implements<ILegacyStateSwitcher, ILegacyStateSwitcherObserver> {
 public:
  LegacyStateSwitcher(std::shared_ptr<Resolver> resolver, protomodel::player::GetProfile getProfile,
                      protomodel::config::GetConfig getConfig)
      : _resolver(std::move(resolver)), _getProfile(std::move(getProfile)), _getConfig(std::move(getConfig)) {}

  void GoToState(InstructionPtr instruction) override { Ask(OnStateRequested, instruction); }
  void GoToReveal(InstructionPtr instruction) override {
    // The list goes by address because the wait may outlast this call. The pointer holds as long
    // as the switcher does.
    AskForReveal(&OnStateRequested, std::move(instruction)).Forget();
  }
  void GoToRevealRunAsChild(InstructionPtr instruction) override {
    AskForReveal(&OnRunChildrenStateRequested, std::move(instruction)).Forget();
  }

  void GoToLobby() override {
    // The default payload has no initial state, so the lobby goes straight to its idle state.
    AskUntilFollowed(&OnLobbyStateRequested, GoTo<IRootLobbyState>(_resolver, RootLobbyStatePayload::Default)).Forget();
  }
  void GoToLobbyIdle() override { Ask(OnLobbyStateRequested, GoTo<ILobbyIdleState>(_resolver)); }
  void GoToBattle() override { AskForBattle().Forget(); }
  void GoToGameOverWindow(std::shared_ptr<MatchData> matchData, int localPlayerId) override {
    // The wait is bound to the battle's token, so a result that no state has taken up isn't
    // requested after that battle is cancelled.
    AskUntilFollowed(
        &OnGameOverStateRequested,
        GoTo<IGameOverState>(_resolver, {.MatchData = std::move(matchData), .LocalPlayerId = localPlayerId}),
        BattleServices::GetBattleCancellationToken())
        .Forget();
  }
  void GoToSettings(SettingsMode mode) override {
    // Game mode leads to the battle's menu, which takes no payload; the other modes go to the
    // settings state, which receives the mode.
    Ask(OnSettingsRequested,
        mode == SettingsMode::Game ? GoTo<IBattleMenuState>(_resolver) : GoTo<ISettingsState>(_resolver, {mode}));
  }

  void GoToMetaCards() override { GoToState(GoTo<IMetaCardsState>(_resolver)); }
  void GoToUnitInfo(Ref<CardSlot> cardSlot, std::string cardId, bool highlightMastery, std::string source) override {
    GoToState(GoTo<IUnitInfoState>(_resolver, {.CardId = std::move(cardId),
                                               .CardSlot = cardSlot,
                                               .HighlightMasteryButton = highlightMastery,
                                               .Source = std::move(source)}));
  }
  void GoToGeneralInfo(std::string cardId) override {
    GoToState(GoTo<IGeneralInfoState>(_resolver, {std::move(cardId)}));
  }
  void GoToCustomizationPreview(std::vector<CustomizationPreviewPayload::Reward> items) override {
    GoToState(GoTo<ICustomizationPreviewState>(_resolver, {std::move(items)}));
  }

  void GoToBattlePass(bool openOnMainPage, int battlePassBlockId) override {
    GoToState(
        GoTo<IBattlePassWindowState>(_resolver, {.BlockId = battlePassBlockId, .OpenOnRewardsPage = openOnMainPage}));
  }
  void GoToBuyBattlePass(std::string source) override {
    GoToState(GoTo<IBuyBattlePassState>(_resolver, {.source = std::move(source)})->IgnoreInHistory());
  }
  void GoToLeagueRewardsState(bool canShowGrowthFund, std::string rewardId, std::string leagueId) override {
    GoToState(GoTo<IRatingRewardState>(_resolver, {canShowGrowthFund, std::move(rewardId), std::move(leagueId)}));
  }
  void GoToDraw(std::string id) override {
    GoToState(GoTo<IInGameEventsState>(
        _resolver, {.GameEventsUIWindowMode = InGameEventsUIWindowMode::Draw, .ActiveEventId = std::move(id)}));
  }

  void GoToShop(ShopGroup group, std::string sourceItemId, NavigationType navigation, std::string source) override {
    GoToState(GoTo<IShopState>(_resolver, {std::move(source), group, std::move(sourceItemId), navigation}));
  }
  void GoToSubscription() override { GoToState(GoTo<IBuySubscriptionState>(_resolver)); }
  void GoToOffer(const std::string& id, Type source, bool runAsChild, bool ignoreHistory, bool runToDispose,
                 std::function<void()> callBeforeHideOfferView) override {
    // Config and profile must both know the offer. If either doesn't, no request is raised and
    // callBeforeHideOfferView is dropped without a call.
    if (!_getConfig()->offers.Get(id)) return s_log.Error("Failed to find offer config for action: {0}", id);
    auto offer = _getProfile()->GetOffer(id);
    if (!offer) return s_log.Error("Offer {0} is not active", id);
    // An offer that runs as a child is told not to unload its model: runAsChild true gives
    // UnloadModel false.
    const auto instruction =
        GoTo<IOffersState>(_resolver, {.Model = std::move(offer),
                                       .Source = source,
                                       .UnloadModel = !runAsChild,
                                       .CallBeforeHideOfferView = std::move(callBeforeHideOfferView)});
    // Both marks must be set before the request, since the listening state receives the
    // instruction during Raise.
    if (ignoreHistory) instruction->IgnoreInHistory();
    if (runToDispose) instruction->DontAwaitStopAndDispose();
    // The two lists have separate subscribers: a state that listens only for ordinary requests
    // never hears of a child.
    Ask(runAsChild ? OnRunChildrenStateRequested : OnStateRequested, instruction);
  }

 private:
  static void Ask(const ScreenRequests& requests, const InstructionPtr& instruction) {
    // False means either that nobody listens or that the uppermost state has declined; the warning
    // doesn't tell which.
    if (!requests.Raise(instruction)) s_log.Warning("No state follows the request for {0}", NameOf(instruction));
  }
  // The instruction and isDue are taken by value, so they live in the coroutine while it waits.
  // Without a token only a follower or isDue ends the wait.
  Task<> AskUntilFollowed(
      const ScreenRequests* requests, InstructionPtr instruction, CancellationToken token = {},
      std::function<bool()> isDue = [] { return true; }) {
    // The first attempt is made at once and without asking isDue. Raise gets a copy of the
    // pointer, which leaves the instruction for later attempts.
    if (requests->Raise(instruction)) co_return;
    s_log.Warning("The request for {0} waits for a state that follows it", NameOf(instruction));
    // The frame comes first, to give the screens time to change, and isDue is asked before each
    // new attempt. A request declined twice and then followed is raised three times over two
    // frames, with one warning.
    do co_await NextFrame(token);
    while (isDue() && !requests->Raise(instruction));
  }
  // What one player has gained isn't shown to the next.
  Task<> AskForReveal(const ScreenRequests* requests, InstructionPtr reveal) {
    // The id is copied when the reveal is requested and compared with the current profile before
    // each new attempt. A different id drops the reveal silently; a moment without a profile
    // doesn't, and the wait goes on.
    return AskUntilFollowed(requests, std::move(reveal), {}, [this, player = std::string(_getProfile()->Id())] {
      const auto profile = _getProfile();
      return !profile || profile->Id() == player;
    });
  }
  // Between two screens nobody hears it. Where the game starts in a battle, its state comes without a request.
  Task<> AskForBattle() {
    // Taken once, so the wait stays bound to the battle that was current at the call, even if
    // another follows.
    const auto battle = BattleServices::GetBattleCancellationToken();
    // The same instruction is offered each frame. The loop ends when a state follows it, or when
    // something listens for the game over request, which is taken as the sign that the battle's
    // state runs already.
    const auto state = ExitTo<IRootBattleState>(_resolver);
    while (!OnStateRequested.Raise(state) && !OnGameOverStateRequested.HasHandlers()) co_await NextFrame(battle);
  }
  // Looks one level into an instruction that wraps another, so that the log names the inner state.
  static std::string NameOf(const InstructionPtr& instruction) {
    const auto& outer = instruction->NestedInstruction();
    return (outer ? outer : instruction)->GetTypeOfState().Name();
  }

  const std::shared_ptr<Resolver> _resolver;
  const protomodel::player::GetProfile _getProfile;
  const protomodel::config::GetConfig _getConfig;
};

}  // namespace

Subscription ScreenRequests::Subscribe(std::function<bool(InstructionPtr)> handler) {
  // Functions can't be compared with one another, so each handler gets a pointer by which its
  // subscription finds it again.
  _handlers->push_back(std::make_shared<std::function<bool(InstructionPtr)>>(std::move(handler)));
  // The subscription holds the list itself and may therefore end after the ScreenRequests is gone.
  // Erasing one handler keeps the order of the rest.
  return Subscription([handlers = _handlers, one = _handlers->back()] { std::erase(*handlers, one); });
}

bool ScreenRequests::Raise(InstructionPtr instruction) const {
  // The copied pointer keeps the handler alive if it ends its own subscription while it runs. Only
  // the last one is asked: with A and then B subscribed, a refusal by B yields false, and A gets
  // its turn only once B has unsubscribed.
  const auto uppermost = _handlers->empty() ? nullptr : _handlers->back();
  return uppermost && (*uppermost)(std::move(instruction));
}

void RegisterStateSwitcher(ContainerBuilder& builder) {
  // A second instance would have lists of its own, on which the listening states hear nothing.
  builder.Register<LegacyStateSwitcher>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
