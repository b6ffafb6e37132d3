/*
 * Takes an offer from the queue or from a click to its window and away again. LoadWindow picks the
 * popup, the hangar screen or the pass's own route, Prepare keeps the payload and listens to the
 * window, and Show and Hide frame the hangar screen with a fade. While it is open, requests either
 * leave the offer or, if they reveal a purchase, run as a child on top of it. The lobby's variant
 * also marks the offer as shown, and the prioritization class turns waiting offers into
 * instructions for it.
 */
#include "features/hangar/hangar_slot_loader.h"
#include "features/lobby/feature_control/populators.h"
#include "features/purchases/sales.h"
#include "features/shop/offer_windows.h"
#include "features/shop/shop_states.h"
#include "framework/assets/asset_provider.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/offer.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/mail.h"
#include "ui/routes/reward_states.h"
#include "ui/states/window_state.h"
#include "ui/windows/fade_screen.h"
#include "ui/windows/ui_service.h"

namespace game::shop {
namespace {

using hangar::CameraHorizontalPosition;
using hangar::HangarSlotLoader;
using protomodel::shop::OfferVisualization;

const LoggerOf<class OffersState> s_log;

class OffersState : public WindowState<IOfferWindow, IOffersState> {
 public:
  OffersState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IAssetProvider> assets)
      : WindowState(std::move(resolver)), _assets(std::move(assets)) {}

 private:
  Task<Ref<IOfferWindow>> LoadWindow(const OfferWrappedData& payload) override {
    const auto config = MetaServer::Config()->GetOfferConfig(payload.Id());
    if (!purchases::IsStillOffered(*payload.Model)) {  // It may have waited behind others that the lobby has shown.
      s_log.Warning("Offer {0} isn't sold any more", payload.Id());
      // The state has to end itself here, since there is no window to close; the empty reference
      // is returned only to satisfy the signature.
      End(StateMachineInstruction::GoBack);
      return FromResult(Ref<IOfferWindow>());
    }
    if (config->Visualization() == OfferVisualization::BattlePass) {
      End(GoToOffer(Services, payload));
      return FromResult(Ref<IOfferWindow>());
    }
    // Anything that isn't a popup or the pass gets the hangar screen. Show and Hide rely on this
    // flag, which stays false if the state ended above.
    _isScene = config->Visualization() != OfferVisualization::Popup;
    return _isScene ? Fetch<OfferSceneUIWindow>() : Fetch<OfferUIWindow>();
  }
  template <class T>
  static Task<Ref<IOfferWindow>> Fetch() {
    // Awaited and returned again so that the reference to the concrete window becomes one to the
    // interface.
    co_return co_await UIService::PreloadWindow<T>();
  }

  Task<> Prepare(OfferWrappedData payload) override {
    Resources()->Attach(_assets);
    _payload = std::move(payload);
    Listen(Window->OnShopClicked, [this] { LeaveFor(GoTo<IShopState>(Services, {.group = ShopGroup::Bank})); });
    Listen(Window->OnGoToUnitWindow, [this](const std::string& id) { ShowUnitOrSkinView(id).Forget(); });
    return CompletedTask();
  }

  Task<> Show() override {
    if (_isScene) co_return co_await ShowScene();
    co_await Window->InitOffer(_assets, _payload);
    co_await Window->ShowView(UntilStop(), true);
  }
  Task<> ShowScene() {
    const auto start = GameTime::SinceStart();
    co_await UIFadeScreen::Instance()->Show();
    // Lives to the end of the method, so the fade is lifted on every way out, also when a step
    // below throws.
    const auto unfade = UIFadeScreen::HideAtEnd();
    co_await Window->InitOffer(_assets, _payload);
    // The scene has to be there before Activate puts models into it.
    co_await HangarSlotLoader::Instance()->TryLoadSingleHangarScene();
    co_await Window->ShowView(UntilStop(), false);
    const auto activation = Window->Activate();  // The window stays open if the model can't be loaded.
    co_await activation.Ended();
    if (const auto error = activation.Error(); error && !IsCausedByCancellation(error))
      s_log.Error(error, "The model of the offer {0} can't be shown", _payload.Id());
    s_log.Information("ShowSceneOffer took {0} ms",
                      std::chrono::duration_cast<std::chrono::milliseconds>(GameTime::SinceStart() - start).count());
  }

  // Has to cope with a window that is already gone. The callback in the payload runs in that case
  // too, and before the view starts to hide.
  Task<> Hide() override {
    // Declared outside the branch so that the fade lasts until the whole method is done, not just
    // until the unload has begun.
    Subscription unfade;
    if (_isScene) {
      // Only the end of the fade matters: if it fails or is cancelled, the offer must still be
      // hidden.
      co_await UIFadeScreen::Instance()->Show().Ended();
      unfade = UIFadeScreen::HideAtEnd();
      if (Window) Window->Unload(_payload.UnloadModel).Forget();
    }
    if (_payload.CallBeforeHideOfferView) _payload.CallBeforeHideOfferView();
    if (!Window) co_return;  // it is unloaded when another player logs in
    const auto hiding = Window->HideView({}, !_isScene);
    // Without this wish the state ends while the view may still be on its way out.
    if (_payload.AwaitOfferHide) co_await hiding.Ended();
  }
  bool CoversScene() const override { return false; }

  // A request that reveals a purchase keeps the offer open beneath it; any other closes the offer
  // and goes on to its target. False is returned only when a reveal comes and no child can be run.
  bool OnRequest(InstructionPtr instruction) override {
    if (!RevealsPurchase(*instruction)) {
      LeaveFor(std::move(instruction));
      return true;
    }
    if (!CanRunChild()) return false;
    ShowPurchase(std::move(instruction)).Forget();
    return true;
  }

  // The screen on which it runs as a child ends with it. The next ones, and the main menu at last, would lie on it too.
  void LeaveFor(InstructionPtr next) { End(_payload.UnloadModel ? next : StateMachineInstruction::ExitTo(next)); }

  // What the offer has brought is shown on top of it. Then it is over.
  Task<> ShowPurchase(InstructionPtr reveal) {
    co_await RunChild(std::move(reveal));
    End(StateMachineInstruction::GoBack);
  }

  // Cards are tried before skins, and an id that is neither opens nothing. The offer stays open
  // beneath the details.
  Task<> ShowUnitOrSkinView(std::string cardOrSkinId) {
    const auto config = MetaServer::Config();
    InstructionPtr details;
    if (config->cards.Find(cardOrSkinId))
      details = GoTo<INewUnitState>(Services, {cardOrSkinId, NewUnitViewStage::Details, true});
    else if (config->unitSkins.Find(cardOrSkinId))
      details = GoTo<INewUnitSkinState>(Services, {cardOrSkinId, true});
    if (!details) co_return;
    co_await RunChild(details);
    // The offer may have ended while the details were open, and its window must not be touched
    // then.
    if (!IsOpen()) co_return;
    // The details may have left something else in the hangar, so the scene, the models and the
    // position are set up for the offer once more.
    co_await HangarSlotLoader::Instance()->TryLoadSingleHangarScene();
    co_await Window->Activate();
    if (const auto slot = HangarSlotLoader::Instance()->Slot()) slot->MoveInstant(CameraHorizontalPosition::Offer);
  }

  const std::shared_ptr<IAssetProvider> _assets;
  OfferWrappedData _payload;
  bool _isScene = false;
};

// The same when the lobby shows an offer by itself.
class OffersOnStartState final : public OffersState, public Implements<IOnDemandController<InstructionPtr>> {
 public:
  OffersOnStartState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IAssetProvider> assets,
                     std::shared_ptr<lobby::OfferPopulator> offerPopulator,
                     std::shared_ptr<IFeatureControlSystem> featureControl)
      : OffersState(std::move(resolver), std::move(assets)),
        _offerPopulator(std::move(offerPopulator)),
        _featureControlSystem(std::move(featureControl)) {}

  using Interfaces = void(IOffersState, IOnDemandController<InstructionPtr>);

  // Asked before the state is started, here also by the prioritization class through IsDue, so
  // both follow one rule.
  bool ShouldControllerRun() override {
    return _featureControlSystem->IsFeatureOpen(FeatureNames::offers) && _offerPopulator->CanShowPopup();
  }
  InstructionPtr GetDefaultResult() override { return StateMachineInstruction::GoBack; }

  Task<> OnStart(OfferWrappedData payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override {
    // Marked before anything else, so that an offer which LoadWindow turns away also counts as
    // shown and doesn't come up again at once.
    _offerPopulator->MarkDataAsShown(payload);
    return OffersState::OnStart(std::move(payload), resources, children, std::move(token));
  }

 private:
  const std::shared_ptr<lobby::OfferPopulator> _offerPopulator;
  const std::shared_ptr<IFeatureControlSystem> _featureControlSystem;
};

// Offers the lobby's queue what the populator holds. Both ways of asking return null when the
// feature is closed or no popup is waiting.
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
    // Two offers make four instructions: offer, mail, offer, mail. The mail step thus comes before
    // the next offer is shown.
    for (const auto& offer : _offerPopulator->GetPopupDataToShow(static_cast<std::size_t>(count))) {
      instructions.push_back(CreateStateMachineInstruction(offer));
      instructions.push_back(GoTo<IMailRewardOnNewMailInMainMenuState>(_resolver, {UIService::GetCurrentWindowType()}));
    }
    return StateMachineInstruction::GoToMany(std::move(instructions));
  }

 private:
  // Resolves a state merely to ask it; the registration is transient, so this one isn't the
  // instance that later runs.
  bool IsDue() const { return _resolver->Resolve<OffersOnStartState>()->ShouldControllerRun(); }

  // Takes the offer by value, so the source and placement set below go to the state and leave the
  // caller's data as it was. An offer without a configuration isn't stopped here: it goes to the
  // state, which checks whether it is still sold.
  InstructionPtr CreateStateMachineInstruction(OfferWrappedData offer) const {
    const auto config = MetaServer::Config()->GetOfferConfig(offer.Id());
    if (config && config->Visualization() == OfferVisualization::BattlePass) {
      _offerPopulator->MarkDataAsShown(offer);  // The pass's own window knows nothing of the queue.
      return GoToOffer(_resolver, offer);
    }
    offer.Source = UIService::GetCurrentWindowType();
    offer.Placement = AnalyticConstants::offerOnStartPlacement;
    return GoTo<OffersOnStartState>(_resolver, std::move(offer));
  }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<lobby::OfferPopulator> _offerPopulator;
};

}  // namespace

void RegisterOffers(ContainerBuilder& builder) {
  // Transient, because each run keeps its own payload and window kind in its fields.
  builder.Register<OffersState>(Lifetime::Transient).As<IOffersState>();
  // Registered under its own type, by which the prioritization class resolves it and leads to it.
  builder.Register<OffersOnStartState>(Lifetime::Transient);
  builder.Register<OffersFeaturePrioritization>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::shop
