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
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "services/guidance/game_triggers.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/lobby_scene.h"
#include "ui/routes/progress_states.h"
#include "ui/routes/reward_states.h"
#include "ui/states/child_states.h"
#include "ui/windows/fade_screen.h"
#include "ui/windows/ui_service.h"

namespace game::unit_info {
namespace {

using mastery::GoToMasteryEventModel;
using mastery::MasteryUpgradeButtonsModel;
using protomodel::growthfund::GrowthFundType;

constexpr float kUpgradeCardCooldownSec = 3;
constexpr auto kUpgradeCheckInterval = std::chrono::milliseconds(500);

std::shared_ptr<const Card> FindCard(const std::string& cardId) {
  return MetaServer::Profile()->inventory.OrEmpty().cards.Get(cardId).Hold();
}

class UnitInfoState final : public Implements<IUnitInfoState> {
 public:
  UnitInfoState(std::shared_ptr<Resolver> resolver, std::shared_ptr<ILegacyStateSwitcherObserver> requests,
                std::shared_ptr<ILobbySceneObjectsActivenessManipulator> lobbyObjects,
                std::shared_ptr<IFeatureFlags> featureFlags,
                std::shared_ptr<collection::IUnitSignsModelCreator> unitSigns,
                std::shared_ptr<mastery::MasteryLevelUpgrader> masteryUpgrader,
                std::shared_ptr<skills::UnitSkillUpgrader> skillUpgrader,
                std::shared_ptr<skills::UnitSkillViewModelKeeper> skillModels, std::shared_ptr<ChildStates> childStates,
                std::shared_ptr<UnitCardUpgrader> cardUpgrader)
      : _resolver(std::move(resolver)),
        _requests(std::move(requests)),
        _lobbyObjects(std::move(lobbyObjects)),
        _featureFlags(std::move(featureFlags)),
        _unitSigns(std::move(unitSigns)),
        _masteryUpgrader(std::move(masteryUpgrader)),
        _skillUpgrader(std::move(skillUpgrader)),
        _skillModels(std::move(skillModels)),
        _childStates(std::move(childStates)),
        _cardUpgrader(std::move(cardUpgrader)) {}

  Task<> OnStart(UnitInfoPayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override {
    _children = std::move(children);
    const auto cardId = payload.CardSlot ? payload.CardSlot->Id() : payload.CardId;
    if (cardId.empty()) co_return GoBack();
    _window = co_await UIService::PreloadWindow<UnitInfoUIWindow>();
    _window->SetUsedInState(true);
    _lifetime = CancellationTokenSource(token);
    resources->Attach([self = SharedOf(this)] { self->_lifetime.Cancel(); });
    Listen();
    ShowCard(payload.CardSlot, cardId, payload.SkinId);
    auto uncover = UIFadeScreen::HideAtEnd();
    UIFadeScreen::Instance()->Show().Forget();
    const auto model = _window->LoadScene();
    co_await _window->ShowView(token, true);
    co_await model.Ended();
    if (token.IsCancelled()) co_return;
    if (payload.SkinId.find_first_not_of(' ') != std::string::npos) {
      co_await _window->SwitchToCustomization();
      co_await _window->SelectSkin(payload.SkinId);
    }
    _subscriptions.push_back(_window->OnCloseClick.Subscribe([this] { GoBack(); }));
    uncover.End();
    if (payload.HighlightMasteryButton) {
      co_await _window->SwitchToMastery();
      _window->HighlightMasteryButton();
    }
    ReportButtonClick(UIElementId::MetaCard_TrainCardBtn);
    _lobbyObjects->SendDisableObjectsIntention();
  }

  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    if (_window) SendCardUpgradeActionsPeriodically(token).Forget();
    return WithCancellation(_result.Task(), std::move(token));
  }

  Task<> OnStop(CancellationToken token) override {
    _lifetime.Cancel();
    if (!_window) co_return;
    _lobbyObjects->SendEnableObjectsIntention();
    _subscriptions.clear();
    MetaServer::UnsubscribeListener(this);
    const auto uncover = UIFadeScreen::HideAtEnd();
    co_await UIFadeScreen::Instance()->Show().Ended();
    _window->SetUsedInState(false);
    co_await _window->HideView(token, true);
    if (GlobalServices::Get<IFeatureFlags>()->IsActive("feature_cleanupHangarLoader_onCloseUnitInfo_enabled"))
      hangar::HangarSlotLoader::Instance()->CleanupAllLoadedResources();
  }

 private:
  void Listen() {
    _subscriptions.push_back(_requests->OnStateRequested.Subscribe([this](const auto& next) { End(next); }));
    _subscriptions.push_back(_requests->OnRunChildrenStateRequested.Subscribe([this](const auto& next) {
      _fundProgress.Cancel();
      _childStates->Run(next, _children, _lifetime.Token()).Forget();
    }));
    _subscriptions.push_back(_window->OnTabChanged.Subscribe([this] { _fundProgress.Cancel(); }));
    _subscriptions.push_back(_cardUpgrader->OnCardsUpgraded.Subscribe([this] { OnCardsUpgraded(); }));
    _subscriptions.push_back(FollowProfile(this, [this] { OnCardsUpgraded(); }));
    MetaServer::Subscribe<NationLevelGainedEvent>(this, &UnitInfoState::OnNationLevelGained);
    MetaServer::Subscribe<ObtainedNewUnitSkillEvent>(this, &UnitInfoState::OnObtainedNewUnitSkill);
    MetaServer::Subscribe<ChangedUnitSkillEvent>(this, [this](const auto&) { _isSkillsChanged = true; });
  }

  void GoBack() { End(StateMachineInstruction::GoBack); }
  void End(InstructionPtr next) { _result.TrySetResult(std::move(next)); }

  void ShowCard(Ref<CardSlot> slot, const std::string& cardId, const std::string& skinId = {}) {
    const auto run = [this](auto method) {  // a screen that is gone starts nothing any more
      return [this, method](auto... arguments) { return (this->*method)(std::move(arguments)...); };
    };
    _window->Init({.Slot = slot,
                   .CardId = cardId,
                   .SkinId = skinId,
                   .MasteryButtons = MasteryButtonsOf(cardId),
                   .UnitSigns = _unitSigns->Create(cardId),
                   .GetCard = [upgrader = _cardUpgrader](const auto& id) { return upgrader->TryGetSimulatedCard(id); },
                   .OnSendUpgradeIntention = [this](const auto& id, auto action) { OnUpgrade(id, action); },
                   .WaitCardUpgrade = run(&UnitInfoState::UpgradeCards),
                   .ClearUpgradeActions = [upgrader = _cardUpgrader] { upgrader->ClearUpgradeActions(); },
                   .OnBeforeSlotSwitched = [this](auto next) { ShowCard(next, next->Id()); },
                   .OnNewSkinBought = [this](const auto& id) { ShowNewSkin(id).Forget(); },
                   .GoToMasteryProgressionState = run(&UnitInfoState::ShowMasteryProgression),
                   .GoToMasteryInfo = run(&UnitInfoState::ShowMasteryInfo)},
                  _lifetime.Token());
    InitializeSkillsWidget(cardId);
  }

  MasteryUpgradeButtonsModel MasteryButtonsOf(const std::string& cardId) {
    const auto simulated = _cardUpgrader->TryGetSimulatedCard(cardId);
    return MasteryUpgradeButtonsModel::Create(cardId, simulated ? &simulated->card : nullptr, [this](std::string id) {
      return OnMasteryLevelUpClicked(std::move(id));
    });
  }

  // Card upgrades

  void OnUpgrade(const std::string& cardId, UpgradeAction action) {
    _lastCardUpgradeTimeInSec = GameTime::Now();
    _cardUpgrader->SendCardUpgradeIntention(cardId, action);
    RefreshBlocks();
  }

  void OnCardsUpgraded() {
    RefreshBlocks();
    _window->UpdateFakeCardState();
  }

  // A new level may open a place for a skill, or the next mastery.
  void RefreshBlocks() {
    _window->UpdateMasteryLevelUpBlock(MasteryButtonsOf(_window->CardId()));
    InitializeSkillsWidget(_window->CardId());
  }

  Task<> SendCardUpgradeActionsPeriodically(CancellationToken token) {
    while (!token.IsCancelled()) {
      if (GameTime::Now() > _lastCardUpgradeTimeInSec + kUpgradeCardCooldownSec) {
        co_await _cardUpgrader->ForceCardsUpgrade();
        _lastCardUpgradeTimeInSec = GameTime::Now();
      }
      co_await Delay(kUpgradeCheckInterval, token);
    }
  }

  Task<> UpgradeCards() {
    const auto upgrade = _cardUpgrader->ForceCardsUpgrade();
    if (upgrade.IsDone()) co_return;  // there was nothing to send
    const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    co_await upgrade;
  }

  void OnNationLevelGained(const NationLevelGainedEvent& event) {
    const NationLevelUpData levels{event.nation, event.startLevel, event.finalLevel};
    End(GoTo<INationLevelUpState>(_resolver, levels)->IgnoreInHistory());
  }

  // Mastery

  Task<> OnMasteryLevelUpClicked(std::string cardId) {
    co_await UpgradeCards();
    const auto card = FindCard(cardId);
    if (!card || _lifetime.IsCancelled()) co_return;
    if (!co_await _masteryUpgrader->LevelUp(*card, MasteryEvent(), _lifetime.Token())) co_return _fundProgress.Cancel();
    if (_lifetime.IsCancelled()) co_return;
    RefreshBlocks();
    ShowFundProgress(GrowthFundType::Mastery);
  }

  // Tells how far the funds have come that count what the player has just gained.
  void ShowFundProgress(GrowthFundType type) {
    growth_funds::ShowGrowthFundProgress(type, _window->GetTransform(), _fundProgress.Begin(_lifetime.Token()))
        .Forget();
  }

  GoToMasteryEventModel MasteryEvent() {
    return {mastery::GetMasteryEventId(), [this](const std::string& id) { GoToEvents(id); }};
  }

  void GoToEvents(const std::string& eventId) {
    const bool isDraw = MetaServer::Config()->eventsCollection.OrEmpty().draws.Find(eventId) != nullptr;
    End(GoTo<IInGameEventsState>(
        _resolver, {.GameEventsUIWindowMode = isDraw ? InGameEventsUIWindowMode::Draw : InGameEventsUIWindowMode::Other,
                    .ActiveEventId = eventId}));
  }

  Task<> ShowMasteryProgression(Card card) {
    co_await _childStates->Run(GoTo<mastery::IMasteryProgressionState>(_resolver, {card.id, card.masteryLevel}),
                               _children, _lifetime.Token());
  }

  Task<> ShowMasteryInfo(Card card) {
    _fundProgress.Cancel();
    const auto event = MasteryEvent();
    const auto next = co_await RunToDispose(Create<IMasteryOnboardingState>(_children, _resolver),
                                            {card.id, !event.ActiveEventId.empty()}, _lifetime.Token());
    if (next->GoBackRequested() || _lifetime.IsCancelled()) co_return;
    if (event.ActiveEventId.empty())
      co_await _window->SwitchToMastery();
    else
      GoToEvents(event.ActiveEventId);
  }

  // Skins and skills

  Task<> ShowNewSkin(std::string skinId) {
    co_await _childStates->Run(
        GoTo<INewUnitSkinState>(_resolver,
                                {.SkinId = skinId, .UseAlreadyLoadedScene = true, .HideDetailsButton = true}),
        _children, _lifetime.Token());
    if (!_lifetime.IsCancelled()) co_await _window->SwitchToInfo();
  }

  void InitializeSkillsWidget(const std::string& cardId) {
    const auto simulated = _cardUpgrader->TryGetSimulatedCard(cardId);
    if (!simulated || !_featureFlags->IsActive(FeatureNames::enableUnitSkills)) return;
    const auto card = std::make_shared<const Card>(simulated->card);
    _skillUpgrader->InitializeForCard(cardId);
    _skillModels->SetGoToAvailableSkills([this, card](int slotIndex) { return GoToSkillManagement(card, slotIndex); });
    _skillModels->PrepareModels(*card, _skillUpgrader->Skills(), _skillUpgrader->SkillPoints());
    _window->SkillsWidget()->Construct([this](auto managed) { return GoToSkillManagement(managed, -1); },
                                       [this] { return ShowSkillRules(); });
    _window->SkillsWidget()->Initialize({card, _skillModels->GetModels(),
                                         skills::SkillTutorialProvider::CanStartTutorial() &&
                                             skills::SkillTutorialProvider::IsCardEligibleForTutorial(*card)},
                                        _lifetime.Token());
  }

  void OnObtainedNewUnitSkill(const ObtainedNewUnitSkillEvent&) { InitializeSkillsWidget(_window->CardId()); }

  Task<> GoToSkillManagement(std::shared_ptr<const Card> card, int slotToShow) {
    _fundProgress.Cancel();
    co_await UpgradeCards();
    if (_lifetime.IsCancelled()) co_return;
    co_await RunToDispose(Create<skills::ISkillManagementState>(_children, _resolver), {card, _skillModels, slotToShow},
                          _lifetime.Token());
    if (std::exchange(_isSkillsChanged, false) && !_lifetime.IsCancelled()) ShowFundProgress(GrowthFundType::Skill);
  }
  Task<> ShowSkillRules() {
    co_await RunToDispose(Create<skills::IPopupSkillsRulesState>(_children, _resolver), {}, _lifetime.Token());
  }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<ILegacyStateSwitcherObserver> _requests;
  const std::shared_ptr<ILobbySceneObjectsActivenessManipulator> _lobbyObjects;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<collection::IUnitSignsModelCreator> _unitSigns;
  const std::shared_ptr<mastery::MasteryLevelUpgrader> _masteryUpgrader;
  const std::shared_ptr<skills::UnitSkillUpgrader> _skillUpgrader;
  const std::shared_ptr<skills::UnitSkillViewModelKeeper> _skillModels;
  const std::shared_ptr<ChildStates> _childStates;
  const std::shared_ptr<UnitCardUpgrader> _cardUpgrader;

  TaskCompletionSource<InstructionPtr> _result;
  Ref<UnitInfoUIWindow> _window;
  ChildrenPtr _children;
  CancellationTokenSource _lifetime;
  std::vector<Subscription> _subscriptions;
  float _lastCardUpgradeTimeInSec = 0;
  bool _isSkillsChanged = false;
  LatestLoad _fundProgress;
};

}  // namespace

void RegisterUnitInfoState(ContainerBuilder& builder) {
  builder.Register<UnitInfoState>(Lifetime::Transient).As<IUnitInfoState>();
}

}  // namespace game::unit_info
