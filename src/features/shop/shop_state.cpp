/*
 * Runs the shop as a window state: it prepares the window, passes purchases to the buying
 * controller and reveals what they brought. Prepare hands the window a callback for buying, which
 * leads to Buy; once the controller reports the items, ShowRewards reveals them. Requests for
 * other states come to OnRequest, which decides whether they open above the shop.
 */
#include "features/shop/buy_shop_item.h"
#include "features/shop/shop_states.h"
#include "features/shop/shop_window.h"
#include "framework/assets/asset_provider.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/logging/log_manager.h"
#include "protomodel/shop/shop.proto.h"
#include "services/guidance/game_triggers.h"
#include "ui/input/ui_input_actions.h"
#include "ui/routes/mail.h"
#include "ui/routes/reward_states.h"
#include "ui/states/window_state.h"
#include "ui/windows/ui_service.h"

namespace game::shop {
namespace {

const LoggerOf<class ShopState> s_log;

class ShopState final : public WindowState<ShopUIWindow, IShopState> {
 public:
  ShopState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IAssetProvider> assets,
            std::shared_ptr<BuyShopItemController> buying, std::shared_ptr<IUIInputActions> inputActions)
      : WindowState(std::move(resolver)),
        _assets(std::move(assets)),
        _buyShopItemController(std::move(buying)),
        _inputActions(std::move(inputActions)) {}

 private:
  Task<> Prepare(ShopStatePayload payload) override {
    Resources()->Attach(_assets);
    // Kept for Show, which has no payload of its own and opens the window with it.
    _source = payload.source;
    Listen(Window->OnShowOfferClick, [this](const OfferWrappedData& offer) { End(GoToOffer(Services, offer)); });
    // The window holds on to this callback, so a strong pointer in it would keep the state alive.
    // Once the state has gone, a press completes without buying anything.
    const auto buy = [self = std::weak_ptr(SharedOf(this))](ShopItem item, Ref<ShopSlot> slot) {
      const auto state = self.lock();
      return state ? state->Buy(std::move(item), slot) : CompletedTask();
    };
    return Window->Initialize({payload.group, payload.sourceItemId, payload.navigation, buy, _assets},
                              &_inputActions->ScrollAction());
  }
  Task<> Show() override { co_await UIService::OpenWindow<ShopUIWindow>(true, _source); }
  void OnShown() override { ReportButtonClick(UIElementId::MainMenu_ShopBtn); }

  // The state lives until the answer has come, and its screen may be gone by then.
  Task<> Buy(ShopItem item, Ref<ShopSlot> slot) {
    return _buyShopItemController->BuyShopItem(
        item, slot,
        [self = SharedOf(this)](const ShopItem& bought, const Items& items) { self->ShowRewards(*bought, items); });
  }

  void ShowRewards(const protomodel::shop::Item& bought, const Items& items) {
    // The reveal isn't awaited, so the purchase's callback returns at once.
    Reveal({.reward = bought.reward, .addedItems = items, .obtainSource = ObtainSource::ShopSlot}).Forget();
  }

  bool OnRequest(InstructionPtr instruction) override {
    const auto type = instruction->GetTypeOfState();
    if (type == Type::Of<IShopState>()) {
      s_log.Error(
          "Try to open ShopState while ShopState is active. StateRequest was ignored. Consider of work with View to "
          "move");
      // The request is logged and goes no further, so the shop that is open stays as it is.
      return true;
    }
    // What reveals a purchase opens as a child of the shop; the rest follows the usual rule of
    // window states.
    return RevealsPurchase(*instruction) ? OnChildRequest(std::move(instruction))
                                         : WindowState::OnRequest(std::move(instruction));
  }

  const std::shared_ptr<IAssetProvider> _assets;
  const std::shared_ptr<BuyShopItemController> _buyShopItemController;
  const std::shared_ptr<IUIInputActions> _inputActions;
  std::string _source;
};

}  // namespace

void RegisterShopState(ContainerBuilder& builder) {
  // Transient, so each resolve gets a controller of its own.
  builder.Register<BuyShopItemController>(Lifetime::Transient);
  RegisterController<ShopState>(builder);
}

}  // namespace game::shop
