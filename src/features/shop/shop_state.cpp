#include "features/shop/buy_shop_item.h"
#include "features/shop/shop_states.h"
#include "features/shop/shop_window.h"
#include "framework/assets/asset_provider.h"
#include "framework/logging/log_manager.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/shop/shop.proto.h"
#include "services/guidance/game_triggers.h"
#include "ui/input/ui_input_actions.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/lobby_scene.h"
#include "ui/routes/mail.h"
#include "ui/routes/reward_states.h"
#include "ui/states/child_states.h"
#include "ui/windows/ui_service.h"

namespace game::shop {
namespace {

const LoggerOf<class ShopState> s_log;

class ShopState final : public Implements<IShopState> {
 public:
  ShopState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IAssetProvider> assets,
            std::shared_ptr<BuyShopItemController> buying, std::shared_ptr<IRewardStateResolver> rewards,
            std::shared_ptr<ILegacyStateSwitcherObserver> requests, std::shared_ptr<ChildStates> reveals,
            std::shared_ptr<IUIInputActions> inputActions,
            std::shared_ptr<ILobbySceneObjectsActivenessManipulator> sceneObjects)
      : _resolver(std::move(resolver)),
        _assets(std::move(assets)),
        _buyShopItemController(std::move(buying)),
        _stateResolver(std::move(rewards)),
        _requests(std::move(requests)),
        _reveals(std::move(reveals)),
        _inputActions(std::move(inputActions)),
        _sceneObjects(std::move(sceneObjects)) {}

  Task<> OnStart(ShopStatePayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override {
    resources->Attach(_assets);
    _children = children;
    _subscriptions.push_back(_requests->OnStateRequested.Subscribe(
        [this](InstructionPtr instruction) { OnStateChangedRequested(std::move(instruction)); }));
    _window = co_await UIService::PreloadWindow<ShopUIWindow>();
    _window->SetUsedInState(true);
    _subscriptions.push_back(_window->OnCloseClick.Subscribe([this] { Close(); }));
    _subscriptions.push_back(_window->OnShowOfferClick.Subscribe(
        [this](const OfferWrappedData& offer) { _stateResult.TrySetResult(GoToOffer(_resolver, offer)); }));
    _reveals->ListenToCloseKey(resources, [this] { Close(); });
    const auto buy = [self = WeakSelf()](ShopItem item, Ref<ShopSlot> slot) {
      const auto state = self.lock();
      return state ? state->Buy(std::move(item), slot) : CompletedTask();
    };
    co_await _window->Initialize({payload.group, payload.sourceItemId, payload.navigation, buy, _assets},
                                 &_inputActions->ScrollAction());
    token.ThrowIfCancelled();
    co_await UIService::OpenWindow<ShopUIWindow>(true, payload.source);
    ReportButtonClick(UIElementId::MainMenu_ShopBtn);
    _sceneObjects->SendDisableObjectsIntention();
  }

  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    _executionToken = token;
    return WithCancellation(_stateResult.Task(), std::move(token));
  }

  Task<> OnStop(CancellationToken token) override {
    _sceneObjects->SendEnableObjectsIntention();
    _subscriptions.clear();
    if (!_window) co_return;
    _window->SetUsedInState(false);
    co_await UIService::CloseWindow<ShopUIWindow>(true);
    co_await WaitUntil([] { return !UIService::IsBusy(); }, token);
  }

 private:
  std::weak_ptr<ShopState> WeakSelf() { return SharedOf(this); }

  void Close() {
    if (!_reveals->IsRunning()) _stateResult.TrySetResult(StateMachineInstruction::GoBack);
  }

  Task<> Buy(ShopItem item, Ref<ShopSlot> slot) {
    return _buyShopItemController->BuyShopItem(item, slot,
                                               [self = WeakSelf()](const ShopItem& bought, const Items& items) {
                                                 if (const auto state = self.lock()) state->ShowRewards(*bought, items);
                                               });
  }

  void ShowRewards(const protomodel::shop::Item& bought, const Items& items) {
    RunAsChild(_stateResolver->Show({.reward = bought.reward,
                                     .addedItems = items,
                                     .sourceWidget = Type::Of<ShopUIWindow>(),
                                     .obtainSource = ObtainSource::ShopSlot}));
  }

  void RunAsChild(InstructionPtr instruction) {
    if (const auto children = _children.lock())
      _reveals->Run(std::move(instruction), children, _executionToken).Forget();
  }

  void OnStateChangedRequested(InstructionPtr instruction) {
    const auto type = instruction->GetTypeOfState();
    if (type == Type::Of<IShopState>())
      s_log.Error(
          "Try to open ShopState while ShopState is active. StateRequest was ignored. Consider of work with View to "
          "move");
    else if (type == Type::Of<IMailRewardOnNewMailInOtherMenuState>() || !instruction->MultipleInstructions().empty())
      RunAsChild(std::move(instruction));
    else
      _stateResult.TrySetResult(std::move(instruction));
  }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<IAssetProvider> _assets;
  const std::shared_ptr<BuyShopItemController> _buyShopItemController;
  const std::shared_ptr<IRewardStateResolver> _stateResolver;
  const std::shared_ptr<ILegacyStateSwitcherObserver> _requests;
  const std::shared_ptr<ChildStates> _reveals;
  const std::shared_ptr<IUIInputActions> _inputActions;
  const std::shared_ptr<ILobbySceneObjectsActivenessManipulator> _sceneObjects;
  TaskCompletionSource<InstructionPtr> _stateResult;
  std::weak_ptr<IControllerChildren> _children;
  CancellationToken _executionToken;
  Ref<ShopUIWindow> _window;
  std::vector<Subscription> _subscriptions;
};

}  // namespace

void RegisterShopState(ContainerBuilder& builder) {
  builder.Register<BuyShopItemController>(Lifetime::Transient);
  builder.Register<ShopState>(Lifetime::Transient).As<IShopState>();
}

}  // namespace game::shop
