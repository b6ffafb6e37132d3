#include "features/hangar/hangar_slot_loader.h"
#include "features/lobby/feature_control/populators.h"
#include "features/shop/offer_windows.h"
#include "features/shop/shop_states.h"
#include "framework/assets/asset_provider.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/combine.h"
#include "protomodel/config/config.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/offer.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/mail.h"
#include "ui/routes/reward_states.h"
#include "ui/states/child_states.h"
#include "ui/windows/fade_screen.h"
#include "ui/windows/ui_service.h"

namespace game::shop {
namespace {

using hangar::CameraHorizontalPosition;
using hangar::HangarSlotLoader;
using protomodel::shop::OfferVisualization;

const LoggerOf<class OffersState> s_log;

class OffersState : public Implements<IOffersState> {
 public:
  OffersState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IAssetProvider> assets,
              std::shared_ptr<ChildStates> children, std::shared_ptr<ILegacyStateSwitcherObserver> requests)
      : _resolver(std::move(resolver)),
        _assets(std::move(assets)),
        _childStates(std::move(children)),
        _requests(std::move(requests)) {}

  Task<> OnStart(OfferWrappedData payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override {
    resources->Attach(_assets);
    _children = children;
    _payload = std::move(payload);
    const auto config = MetaServer::Config()->GetOfferConfig(_payload.Id());
    if (!config) {
      s_log.Error("Offer {0} isn't sold any more", _payload.Id());
      _stateResult.TrySetResult(StateMachineInstruction::GoBack);
      co_return;
    }
    if (config->Visualization() == OfferVisualization::BattlePass) {
      _stateResult.TrySetResult(GoToOffer(_resolver, _payload));
      co_return;
    }
    _isScene = config->Visualization() != OfferVisualization::Popup;
    _subscriptions.push_back(_requests->OnStateRequested.Subscribe(
        [this](InstructionPtr instruction) { OnStateRequested(std::move(instruction)); }));
    co_await (_isScene ? ShowSceneOffer(token) : ShowPopup(token));
    Listen();
  }

  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) final {
    _executionToken = token;
    return WithCancellation(_stateResult.Task(), std::move(token));
  }

  Task<> OnStop(CancellationToken token) final {
    _subscriptions.clear();
    if (!_window) co_return;
    Subscription unfade;
    if (_isScene) {
      co_await UIFadeScreen::Instance()->Show().Ended();
      unfade = UIFadeScreen::HideAtEnd();
      _window->Unload(_payload.UnloadModel).Forget();
    }
    if (_payload.CallBeforeHideOfferView) _payload.CallBeforeHideOfferView();
    _window->SetUsedInState(false);
    const auto hiding = _window->HideView(token, !_isScene);
    if (_payload.AwaitOfferHide) co_await hiding.Ended();
  }

 private:
  Task<> ShowPopup(CancellationToken token) {
    _window = co_await UIService::PreloadWindow<OfferUIWindow>();
    _window->SetUsedInState(true);
    co_await _window->InitOffer(_assets, _payload);
    co_await _window->ShowView(token, true);
  }

  Task<> ShowSceneOffer(CancellationToken token) {
    const auto start = GameTime::RealSinceStart();
    co_await UIFadeScreen::Instance()->Show();
    const Subscription unfade([] { UIFadeScreen::Instance()->Hide().Forget(); });
    _window = co_await UIService::PreloadWindow<OfferSceneUIWindow>();
    _window->SetUsedInState(true);
    co_await _window->InitOffer(_assets, _payload);
    co_await HangarSlotLoader::Instance()->TryLoadSingleHangarScene();
    co_await _window->ShowView(token, false);
    const auto activation = _window->Activate();  // The offer is sold without its model, too.
    co_await activation.Ended();
    if (const auto error = activation.Error(); error && !IsCausedByCancellation(error))
      s_log.Error(error, "The model of the offer {0} can't be shown", _payload.Id());
    s_log.Information(
        "ShowSceneOffer took {0} ms",
        std::chrono::duration_cast<std::chrono::milliseconds>(GameTime::RealSinceStart() - start).count());
  }

  void Listen() {
    _subscriptions.push_back(_window->OnCloseClick.Subscribe([this] { Close(); }));
    _subscriptions.push_back(_window->OnShopClicked.Subscribe(
        [this] { _stateResult.TrySetResult(GoTo<IShopState>(_resolver, {.group = ShopGroup::Bank})); }));
    _subscriptions.push_back(
        _window->OnGoToUnitWindow.Subscribe([this](const std::string& id) { ShowUnitOrSkinView(id).Forget(); }));
  }

  void OnStateRequested(InstructionPtr instruction) {
    if (instruction->GetTypeOfState() == Type::Of<IMailRewardOnNewMailInOtherMenuState>() ||
        !instruction->MultipleInstructions().empty())
      ShowPurchase(std::move(instruction)).Forget();
    else
      _stateResult.TrySetResult(std::move(instruction));
  }

  // What the offer has brought is shown on top of it. Then it is over.
  Task<> ShowPurchase(InstructionPtr reveal) {
    if (const auto children = _children.lock())
      co_await _childStates->Run(std::move(reveal), children, _executionToken);
    _stateResult.TrySetResult(StateMachineInstruction::GoBack);
  }

  void Close() {
    if (!_childStates->IsRunning()) _stateResult.TrySetResult(StateMachineInstruction::GoBack);
  }

  Task<> ShowUnitOrSkinView(std::string cardOrSkinId) {
    const auto config = MetaServer::Config();
    InstructionPtr details;
    if (config->cards.Find(cardOrSkinId))
      details = GoTo<INewUnitState>(_resolver, {cardOrSkinId, NewUnitViewStage::Details, true});
    else if (config->unitSkins.Find(cardOrSkinId))
      details = GoTo<INewUnitSkinState>(_resolver, {cardOrSkinId, true});
    const auto children = _children.lock();
    if (!details || !children) co_return;
    co_await _childStates->Run(details, children, _executionToken);
    if (_executionToken.IsCancelled() || !_window) co_return;
    co_await HangarSlotLoader::Instance()->TryLoadSingleHangarScene();
    co_await _window->Activate();
    if (const auto slot = HangarSlotLoader::Instance()->Slot()) slot->MoveInstant(CameraHorizontalPosition::Offer);
  }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<IAssetProvider> _assets;
  const std::shared_ptr<ChildStates> _childStates;
  const std::shared_ptr<ILegacyStateSwitcherObserver> _requests;
  TaskCompletionSource<InstructionPtr> _stateResult;
  OfferWrappedData _payload;
  bool _isScene = false;
  Ref<IOfferWindow> _window;
  std::weak_ptr<IControllerChildren> _children;
  CancellationToken _executionToken;
  std::vector<Subscription> _subscriptions;
};

// The same when the lobby shows an offer by itself.
class OffersOnStartState final : public OffersState, public Implements<IOnDemandController<InstructionPtr>> {
 public:
  OffersOnStartState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IAssetProvider> assets,
                     std::shared_ptr<ChildStates> children, std::shared_ptr<ILegacyStateSwitcherObserver> requests,
                     std::shared_ptr<lobby::OfferPopulator> offerPopulator,
                     std::shared_ptr<IFeatureControlSystem> featureControl)
      : OffersState(std::move(resolver), std::move(assets), std::move(children), std::move(requests)),
        _offerPopulator(std::move(offerPopulator)),
        _featureControlSystem(std::move(featureControl)) {}

  using Interfaces = void(IOffersState, IOnDemandController<InstructionPtr>);

  bool ShouldControllerRun() override {
    return _featureControlSystem->IsFeatureOpen(FeatureNames::offers) && _offerPopulator->CanShowPopup();
  }
  InstructionPtr GetDefaultResult() override { return StateMachineInstruction::GoBack; }

  Task<> OnStart(OfferWrappedData payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override {
    _offerPopulator->MarkDataAsShown(payload);
    return OffersState::OnStart(std::move(payload), resources, children, std::move(token));
  }

 private:
  const std::shared_ptr<lobby::OfferPopulator> _offerPopulator;
  const std::shared_ptr<IFeatureControlSystem> _featureControlSystem;
};

class OffersFeaturePrioritization final : public Implements<IPrioritizingFeature> {
 public:
  OffersFeaturePrioritization(std::shared_ptr<Resolver> resolver, std::shared_ptr<lobby::OfferPopulator> offerPopulator)
      : _resolver(std::move(resolver)), _offerPopulator(std::move(offerPopulator)) {}

  std::string FeatureName() const override { return FeatureNames::offers; }
  int Priority() override { return _offerPopulator->GetPriority(); }

  InstructionPtr TryGetStateMachineInstruction() override {
    return IsDue() ? CreateStateMachineInstruction(_offerPopulator->GetPopupDataToShow()) : nullptr;
  }
  // Behind each offer comes whatever it has brought.
  InstructionPtr TryGetStateMachineInstructions(int count) override {
    if (!IsDue()) return nullptr;
    std::vector<InstructionPtr> instructions;
    for (const auto& offer : _offerPopulator->GetPopupDataToShow(static_cast<std::size_t>(count))) {
      instructions.push_back(CreateStateMachineInstruction(offer));
      instructions.push_back(GoTo<IMailRewardOnNewMailInMainMenuState>(_resolver, {UIService::GetCurrentWindowType()}));
    }
    return StateMachineInstruction::GoToMany(std::move(instructions));
  }

 private:
  bool IsDue() const { return _resolver->Resolve<OffersOnStartState>()->ShouldControllerRun(); }

  InstructionPtr CreateStateMachineInstruction(OfferWrappedData offer) const {
    const auto config = MetaServer::Config()->GetOfferConfig(offer.Id());
    if (config && config->Visualization() == OfferVisualization::BattlePass) return GoToOffer(_resolver, offer);
    offer.Source = UIService::GetCurrentWindowType();
    offer.Placement = AnalyticConstants::offerOnStartPlacement;
    return GoTo<OffersOnStartState>(_resolver, std::move(offer));
  }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<lobby::OfferPopulator> _offerPopulator;
};

}  // namespace

void RegisterOffers(ContainerBuilder& builder) {
  builder.Register<OffersState>(Lifetime::Transient).As<IOffersState>();
  builder.Register<OffersOnStartState>(Lifetime::Transient);
  builder.Register<OffersFeaturePrioritization>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::shop
