/*
 * Runs the window of one unit from opening to closing. It picks the card, gives the window a view
 * model full of callbacks, and turns what comes back into upgrades, popups and other states.
 * Training taps collect in the shared UnitCardUpgrader; they go out after a pause, before a
 * mastery level-up or skill management, and on closing. The upgrader's answers and changes of the
 * profile lead to the same refresh of card, mastery and skills. Several coroutines look at
 * UntilStop after an await, because the state may have ended in the meantime.
 */
#include "features/unit_info/unit_info_state.h"

#include "features/growth_funds/growth_fund_progress.h"
#include "features/hangar/hangar_slot_loader.h"
#include "features/mastery/mastery_popups.h"
#include "features/mastery/mastery_progression.h"
#include "features/skills/management.h"
#include "features/skills/rules_popup.h"
#include "features/skills/skill_events.h"
#include "features/skills/skill_upgrader.h"
#include "features/skills/skill_view.h"
#include "features/unit_info/unit_info_window.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "services/guidance/game_triggers.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/progress_states.h"
#include "ui/states/window_state.h"
#include "ui/windows/fade_screen.h"

namespace game::unit_info {
namespace {

using mastery::GoToMasteryEventModel;
using mastery::MasteryUpgradeButtonsModel;
using protomodel::growthfund::GrowthFundType;

// Seconds without a tap after which the collected taps are sent. With a check every 500 ms they
// leave about 3 to 3.5 seconds after the last one.
constexpr float kUpgradeCardCooldownSec = 3;
constexpr auto kUpgradeCheckInterval = std::chrono::milliseconds(500);
// How long Hide keeps the screen covered while the last taps are under way.
constexpr auto kLongestFade = std::chrono::seconds(1);

// Reads the card from the profile, which knows nothing of unsent taps, so send those first. The
// result may be null.
std::shared_ptr<const Card> FindCard(const std::string& cardId) {
  return MetaServer::Profile()->inventory.OrEmpty().cards.Get(cardId).Hold();
}

// CanShow has to run before Prepare, which shows the _cardId chosen there; Show then relies on the
// _payload that Prepare has stored.
class UnitInfoState final : public WindowState<UnitInfoUIWindow, IUnitInfoState> {
 public:
  UnitInfoState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IFeatureFlags> featureFlags,
                std::shared_ptr<collection::IUnitSignsModelCreator> unitSigns,
                std::shared_ptr<mastery::MasteryLevelUpgrader> masteryUpgrader,
                std::shared_ptr<skills::UnitSkillUpgrader> skillUpgrader,
                std::shared_ptr<skills::UnitSkillViewModelKeeper> skillModels,
                std::shared_ptr<UnitCardUpgrader> cardUpgrader)
      : WindowState(std::move(resolver)),
        _featureFlags(std::move(featureFlags)),
        _unitSigns(std::move(unitSigns)),
        _masteryUpgrader(std::move(masteryUpgrader)),
        _skillUpgrader(std::move(skillUpgrader)),
        _skillModels(std::move(skillModels)),
        _cardUpgrader(std::move(cardUpgrader)) {}

  // The troops' screen has left the fade, which then stays until the unit is there.
  Task<> OnStart(UnitInfoPayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override {
    const auto uncover = UIFadeScreen::HideAtEnd();
    // Not awaited, so the base class can start its work while the screen is still fading.
    UIFadeScreen::Instance()->Show().Forget();
    co_await WindowState::OnStart(std::move(payload), std::move(resources), std::move(children), std::move(token));
  }

 private:
  // LastShown is a record behind a pointer, written here and at each switch of slot. A payload
  // that is used again reopens the card seen last: opened with A and switched to B, it shows B.
  // Without any card id the state doesn't open.
  bool CanShow(const UnitInfoPayload& payload) override {
    auto& last = *payload.LastShown;
    // Only a blank record is filled from the payload, and there a slot's own id goes before
    // CardId.
    if (last.CardId.empty()) last = {payload.CardSlot ? payload.CardSlot->Id() : payload.CardId, payload.CardSlot};
    if (last.CardSlot && last.CardSlot->Id() != last.CardId) last.CardSlot = nullptr;  // It holds another card by now.
    _cardId = last.CardId;
    return !_cardId.empty();
  }
  Task<> Prepare(UnitInfoPayload payload) override {
    Hold(Window->OnTabChanged.Subscribe([this] { _fundProgress.Cancel(); }));
    Hold(_cardUpgrader->OnCardsUpgraded.Subscribe([this] { OnCardsUpgraded(); }));
    Hold(FollowProfile(this, [this] { OnCardsUpgraded(); }));
    Hold(MetaServer::Listen<NationLevelGainedEvent>(this, [this](const auto& event) { OnNationLevelGained(event); }));
    Hold(MetaServer::Listen<ObtainedNewUnitSkillEvent>(
        this, [this](const auto&) { InitializeSkillsWidget(Window->CardId()); }));
    // Only noted here; GoToSkillManagement reads and clears the flag when its state has closed.
    Hold(MetaServer::Listen<ChangedUnitSkillEvent>(this, [this](const auto&) { _isSkillsChanged = true; }));
    // The payload is still read here, so it may be moved into _payload only afterwards.
    ShowCard(payload.LastShown->CardSlot, _cardId, payload.SkinId);
    _payload = std::move(payload);
    return CompletedTask();
  }

  Task<> Show() override {
    // The scene loads while the window appears. Both have to be over before a skin is selected,
    // since that goes onto the model.
    const auto model = Window->LoadScene();
    co_await Window->ShowView(UntilStop(), true);
    co_await model.Ended();
    if (UntilStop().IsCancelled()) co_return;
    if (!IsBlank(_payload.SkinId)) {
      co_await Window->SwitchToCustomization();
      co_await Window->SelectSkin(_payload.SkinId);
    }
    if (_payload.HighlightMasteryButton) {
      co_await Window->SwitchToMastery();
      Window->HighlightMasteryButton();
    }
  }
  void OnShown() override {
    ReportButtonClick(UIElementId::MetaCard_TrainCardBtn);
    SendCardUpgradeActionsPeriodically(UntilStop()).Forget();
  }

  // Sends the last taps behind the fade and then takes the window away. If the answer comes after
  // 0.4 seconds, the cover simply stays. If it takes 3 seconds, the cover lifts after the first,
  // the wait goes on in the open, and the screen is covered again before the window goes.
  Task<> Hide() override {
    KeepHangarInSight();
    auto uncover = UIFadeScreen::HideAtEnd();
    co_await UIFadeScreen::Instance()->Show().Ended();
    const auto upgrade = UpgradeCards();
    if (!co_await WaitUntil([&] { return upgrade.IsDone(); }, kLongestFade)) {
      uncover.End();  // It would cover what tells of a slow or lost line.
      co_await upgrade;
      if (Window && Window->Shown()) {  // The next screen may be there already.
        uncover = UIFadeScreen::HideAtEnd();
        co_await UIFadeScreen::Instance()->Show().Ended();
      }
    }
    if (Window) co_await Window->HideView({}, true);  // it is unloaded when another player logs in
    if (_featureFlags->IsActive("feature_cleanupHangarLoader_onCloseUnitInfo_enabled"))
      hangar::HangarSlotLoader::Instance()->CleanupAllLoadedResources();
  }

  // The camp's camera is on again, and the one that was switched on last shows its scene.
  static void KeepHangarInSight() {
    const auto slot = hangar::HangarController::Slot();
    if (!slot) return;
    // Off and on again: a camera that is on already wouldn't become the last one switched on.
    slot->SwitchCameraActive(false);
    slot->SwitchCameraActive(true);
  }

  bool OnChildRequest(InstructionPtr child) override {
    // Happens even if the child is then declined. The answer is given at once, while an accepted
    // child runs on in RunOnTop.
    _fundProgress.Cancel();
    if (!CanRunChild()) return false;
    RunOnTop(std::move(child)).Forget();
    return true;
  }
  // What comes late from the shop may be revealed in the same hangar, which is switched off afterwards.
  Task<> RunOnTop(InstructionPtr child) {
    co_await RunChild(std::move(child));
    const auto slot = hangar::HangarController::Slot();
    // The state may have ended while the child ran, and a hangar that is still active needs no
    // second loading.
    if (IsOpen() && slot && !slot->GetGameObject()->IsActiveInHierarchy()) co_await Window->LoadScene();
  }
  void OnLedBack(InstructionPtr instruction) override { End(std::move(instruction)); }  // perhaps to another unit

  // Fills the window for one card, on opening and again at each switch of slot, so the whole model
  // belongs to that card. Callbacks that capture a service share its ownership; those that capture
  // this need the state to be alive.
  void ShowCard(Ref<CardSlot> slot, const std::string& cardId, const std::string& skinId = {}) {
    // Turns a member coroutine into a callback for whatever arguments it takes: none for
    // UpgradeCards, a Card for ShowMasteryInfo.
    const auto run = [this](auto method) {  // a screen that is gone starts nothing any more
      return [this, method](auto... arguments) { return (this->*method)(std::move(arguments)...); };
    };
    Window->Init({.Slot = slot,
                  .CardId = cardId,
                  .SkinId = skinId,
                  .MasteryButtons = MasteryButtonsOf(cardId),
                  .GetUnitSigns = [signs = _unitSigns](const auto& id) { return signs->Create(id); },
                  .GetCard = [upgrader = _cardUpgrader](const auto& id) { return upgrader->TryGetSimulatedCard(id); },
                  .OnSendUpgradeIntention = [this](const auto& id, auto action) { OnUpgrade(id, action); },
                  .WaitCardUpgrade = run(&UnitInfoState::UpgradeCards),
                  .ClearUpgradeActions = [upgrader = _cardUpgrader] { upgrader->ClearUpgradeActions(); },
                  .OnBeforeSlotSwitched =
                      [this](auto next) {
                        *_payload.LastShown = {next->Id(), next};
                        // No skin is passed on, because the requested one belongs to the unit the
                        // screen was opened with.
                        ShowCard(next, next->Id());
                      },
                  .OnNewSkinBought = [this](const auto& id) { ShowNewSkin(id).Forget(); },
                  .GoToMasteryProgressionState = run(&UnitInfoState::ShowMasteryProgression),
                  .GoToMasteryInfo = run(&UnitInfoState::ShowMasteryInfo)},
                 UntilStop());
    InitializeSkillsWidget(cardId);
  }

  // Built from the card with its unsent taps, so the button reacts to a level the backend hasn't
  // heard of yet; a click sends the taps before it raises the mastery. The card pointer leads to a
  // local and must not be kept by Create.
  MasteryUpgradeButtonsModel MasteryButtonsOf(const std::string& cardId) {
    const auto simulated = _cardUpgrader->TryGetSimulatedCard(cardId);
    return MasteryUpgradeButtonsModel::Create(cardId, simulated ? &simulated->card : nullptr, [this](std::string id) {
      return OnMasteryLevelUpClicked(std::move(id));
    });
  }

  // Card upgrades

  void OnUpgrade(const std::string& cardId, UpgradeAction action) {
    // Each tap restarts the pause, so a quick series is sent together: after taps at seconds 0, 1
    // and 2 the sending is due once second 5 has passed.
    _lastCardUpgradeTimeInSec = GameTime::Now();
    _cardUpgrader->SendCardUpgradeIntention(cardId, action);
    RefreshBlocks();
  }

  // Also runs on changes of the profile, so it has to bear being called when this card has nothing
  // new.
  void OnCardsUpgraded() {
    RefreshBlocks();
    Window->UpdateFakeCardState();
  }

  // A new level may open a place for a skill, or the next mastery.
  void RefreshBlocks() {
    // Asks the window for its card, since _cardId stays the one it opened with after a switch of
    // slot.
    Window->UpdateMasteryLevelUpBlock(MasteryButtonsOf(Window->CardId()));
    InitializeSkillsWidget(Window->CardId());
  }

  // Without taps it still asks the upgrader every few seconds, which then has nothing to send.
  Task<> SendCardUpgradeActionsPeriodically(CancellationToken token) {
    while (!token.IsCancelled()) {
      if (GameTime::Now() > _lastCardUpgradeTimeInSec + kUpgradeCardCooldownSec) {
        co_await _cardUpgrader->ForceCardsUpgrade();
        // Counted from the answer and not from the sending, so a slow request isn't followed at
        // once by the next.
        _lastCardUpgradeTimeInSec = GameTime::Now();
      }
      co_await Delay(kUpgradeCheckInterval, token);
    }
  }

  // Sends the taps and ends when they are answered. Mastery and skill management wait for it, as
  // the backend would otherwise work with a card that lacks the latest levels.
  Task<> UpgradeCards() {
    const auto upgrade = _cardUpgrader->ForceCardsUpgrade();
    if (upgrade.IsDone()) co_return;  // there was nothing to send
    // Held to the end of the coroutine, so the waiting screen goes when the answer is there.
    const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    co_await upgrade;
  }

  void OnNationLevelGained(const NationLevelGainedEvent& event) {
    // The event carries both ends of the climb, so a rise from level 4 to 6 makes one visit and
    // not two.
    const NationLevelUpData levels{event.nation, event.startLevel, event.finalLevel};
    End(GoTo<INationLevelUpState>(Services, levels)->IgnoreInHistory());
  }

  // Mastery

  Task<> OnMasteryLevelUpClicked(std::string cardId) {
    co_await UpgradeCards();
    // Looked up only after the sending, when the profile has the new levels.
    const auto card = FindCard(cardId);
    if (!card || UntilStop().IsCancelled()) co_return;
    // Without a level-up there is no gain to tell of, and a progress display that is still running
    // goes too.
    if (!co_await _masteryUpgrader->LevelUp(*card, MasteryEvent(), UntilStop())) co_return _fundProgress.Cancel();
    if (UntilStop().IsCancelled()) co_return;
    RefreshBlocks();
    ShowFundProgress(GrowthFundType::Mastery);
  }

  // Tells how far the funds have come that count what the player has just gained.
  void ShowFundProgress(GrowthFundType type) {
    growth_funds::ShowGrowthFundProgress(type, Window->GetTransform(), _fundProgress.Begin(UntilStop())).Forget();
  }

  GoToMasteryEventModel MasteryEvent() {
    return {mastery::GetMasteryEventId(), [this](const std::string& id) { GoToEvents(id); }};
  }

  void GoToEvents(const std::string& eventId) {
    // The id alone doesn't tell a draw from another event; the config's draws decide which mode
    // the window opens in.
    const bool isDraw = MetaServer::Config()->eventsCollection.OrEmpty().draws.Find(eventId) != nullptr;
    End(GoTo<IInGameEventsState>(
        Services, {.GameEventsUIWindowMode = isDraw ? InGameEventsUIWindowMode::Draw : InGameEventsUIWindowMode::Other,
                   .ActiveEventId = eventId}));
  }

  Task<> ShowMasteryProgression(Card card) {
    co_await RunChild(GoTo<mastery::IMasteryProgressionState>(Services, {card.id, card.masteryLevel}));
  }

  Task<> ShowMasteryInfo(Card card) {
    _fundProgress.Cancel();
    // Read once before the onboarding and used again after it, so what it was told and where the
    // player is led agree even if the event ends meanwhile.
    const auto event = MasteryEvent();
    const auto next = co_await RunOver<IMasteryOnboardingState>({card.id, !event.ActiveEventId.empty()});
    // Without a result, or when the player went back, he stays with this unit.
    if (!next || (*next)->GoBackRequested()) co_return;
    if (event.ActiveEventId.empty())
      co_await Window->SwitchToMastery();
    else
      GoToEvents(event.ActiveEventId);
  }

  // Skins and skills

  Task<> ShowNewSkin(std::string skinId) {
    co_await RunChild(GoTo<INewUnitSkinState>(
        Services, {.SkinId = skinId, .UseAlreadyLoadedScene = true, .HideDetailsButton = true}));
    if (!UntilStop().IsCancelled()) co_await Window->SwitchToInfo();
  }

  // Leaves the widget as it was when the player lacks the card or skills are switched off. The
  // order counts: the upgrader has to be set to the card before its skills and points are read,
  // and the models have to be prepared before the widget gets them.
  void InitializeSkillsWidget(const std::string& cardId) {
    const auto simulated = _cardUpgrader->TryGetSimulatedCard(cardId);
    if (!simulated || !_featureFlags->IsActive(FeatureNames::enableUnitSkills)) return;
    // A copy with shared ownership, because the callbacks below outlive the simulated card of this
    // call.
    const auto card = std::make_shared<const Card>(simulated->card);
    _skillUpgrader->InitializeForCard(cardId);
    _skillModels->SetGoToAvailableSkills([this, card](int slotIndex) { return GoToSkillManagement(card, slotIndex); });
    _skillModels->PrepareModels(*card, _skillUpgrader->Skills(), _skillUpgrader->SkillPoints());
    Window->SkillsWidget()->Construct([this](auto managed) { return GoToSkillManagement(managed, -1); },
                                      [this] { return ShowSkillRules(); });
    Window->SkillsWidget()->Initialize({card, _skillModels->GetModels(),
                                        skills::SkillTutorialProvider::CanStartTutorial() &&
                                            skills::SkillTutorialProvider::IsCardEligibleForTutorial(*card)},
                                       UntilStop());
  }

  Task<> GoToSkillManagement(std::shared_ptr<const Card> card, int slotToShow) {
    _fundProgress.Cancel();
    co_await UpgradeCards();
    if (UntilStop().IsCancelled()) co_return;
    co_await RunOver<skills::ISkillManagementState>({card, _skillModels, slotToShow});
    // The flag is cleared even when the state has stopped, so a change is told of once at most.
    if (std::exchange(_isSkillsChanged, false) && !UntilStop().IsCancelled()) ShowFundProgress(GrowthFundType::Skill);
  }
  Task<> ShowSkillRules() { co_await RunOver<skills::IPopupSkillsRulesState>(); }

  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<collection::IUnitSignsModelCreator> _unitSigns;
  const std::shared_ptr<mastery::MasteryLevelUpgrader> _masteryUpgrader;
  const std::shared_ptr<skills::UnitSkillUpgrader> _skillUpgrader;
  const std::shared_ptr<skills::UnitSkillViewModelKeeper> _skillModels;
  const std::shared_ptr<UnitCardUpgrader> _cardUpgrader;

  UnitInfoPayload _payload;
  std::string _cardId;  // with which the window opens
  // Game time of the last tap or the last finished periodic sending, whichever came later.
  double _lastCardUpgradeTimeInSec = 0;
  bool _isSkillsChanged = false;
  // ShowFundProgress begins it; a change of tab, a child state and the ways to mastery info and
  // skills cancel it.
  LatestLoad _fundProgress;
};

}  // namespace

void RegisterUnitInfoState(ContainerBuilder& builder) { RegisterController<UnitInfoState>(builder); }

}  // namespace game::unit_info
