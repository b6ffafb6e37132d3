#include "features/purchases/currency_refill_service.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "features/purchases/bank_packs.h"
#include "features/purchases/currency_windows.h"
#include "features/purchases/purchase_outcome.h"
#include "meta/rules/exchange_currency_ops.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/one_at_a_time.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "ui/input/ui_input_actions.h"
#include "ui/popups/await_answer.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/purchases.h"
#include "ui/states/run_above.h"
#include "ui/windows/critical_service.h"
#include "ui/windows/reward_receive_window.h"

namespace game::purchases {
namespace {

using protomodel::common::CurrencyId;

std::int64_t BalanceOf(CurrencyId currency) { return MetaServer::Profile()->GetCurrencyAmount(currency); }

// 0 without a rate: then the backend decides.
int TokensFor(int coins) {
  const auto rate = ExchangeCurrencyOps::TryGetExchangeCoefficient(*MetaServer::Profile(), *MetaServer::Config(),
                                                                   CurrencyId::Tokens, CurrencyId::Coins);
  if (!rate) return 0;
  const float tokens = std::ceil(static_cast<float>(coins) / *rate);
  constexpr auto kMost = std::numeric_limits<int>::max();
  return tokens < static_cast<float>(kMost) ? std::max(1, static_cast<int>(tokens)) : kMost;
}

// What the player has just been given lies above the screen to which he goes on.
void HideReceivedRewards() {
  const auto rewards = UIServiceCritical::FindTopWindow([](const UIWindowCritical& window) {
    return window.Shown().value_or(false) && const_cast<UIWindowCritical&>(window).As<IRewardReceiveWindow>();
  });
  if (rewards) rewards->Hide(false).Forget();
}

// Coins come from tokens, every other currency from the bank.
class CurrencyRefillService final : public Implements<ICurrencyRefillService> {
 public:
  explicit CurrencyRefillService(std::shared_ptr<IUIInputActions> uiInputActions)
      : _uiInputActions(std::move(uiInputActions)) {}

  Task<CurrencyCheckResult> CheckAndRefill(CurrencyId currencyId, int amount, bool openPreviousWindow) override {
    const auto closeKey = _uiInputActions->OnCloseWindow([] {});
    const auto missing = amount - BalanceOf(currencyId);
    if (missing <= 0) co_return CurrencyCheckResult::Enough;
    const bool isRefilled =
        co_await (currencyId == CurrencyId::Coins ? ExchangeCoins(static_cast<int>(missing))
                                                  : BuyCurrency(currencyId, amount, openPreviousWindow));
    if (!isRefilled) co_return CurrencyCheckResult::RefillCancelled;
    RefillSuccess.Raise(currencyId);
    co_return CurrencyCheckResult::EnoughRefilled;
  }

 private:
  Task<bool> ExchangeCoins(int amount) {
    const int tokens = TokensFor(amount);
    const auto isConfirmed = std::make_shared<bool>(false);
    co_await RunAbove<IExchangeCurrencyState>({amount, tokens, isConfirmed});
    if (!*isConfirmed || !CanPay(co_await CheckAndRefill(CurrencyId::Tokens, tokens, true))) co_return false;
    co_return HasWorked(co_await AwaitAnswer(
        [=] { return MetaServer::ExchangeCurrency(CurrencyId::Tokens, CurrencyId::Coins, amount); }));
  }

  Task<bool> BuyCurrency(CurrencyId currencyId, int required, bool openPreviousWindow) {
    if (PacksOf(currencyId).empty()) co_return false;
    const auto isEnough = [=] { return BalanceOf(currencyId) >= required; };
    do {
      _hasBought = false;
      co_await RunAbove<IBuyCurrencyState>({currencyId, required - BalanceOf(currencyId), openPreviousWindow,
                                            [=, this](auto pack) { return BuyPack(pack, isEnough); }});
      co_await WaitUntil([this] { return !_purchase.IsBusy(); });
    } while (_hasBought && !isEnough());
    co_return isEnough();
  }

  Task<bool> BuyPack(std::shared_ptr<const protomodel::shop::Item> pack, std::function<bool()> isEnough) {
    const auto turn = _purchase.TryEnter();
    if (!turn) co_return false;
    PurchaseResult result{};
    if (pack->productId.empty()) {
      const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
      const auto purchased = co_await MetaServer::Purchase(pack->id, "", 1);
      result = purchased.result;
      TellOfPurchase(purchased);
    } else {
      auto [outcome, reveal] = co_await GlobalServices::Get<IIAPPurchaser>()->Purchase({pack->id}, pack->productId, {});
      result = outcome;
      // The pack came by mail. Its reveal is shown now, and not at the next start, when the currency may be spent.
      if (result == PurchaseResult::Success && reveal && reveal != StateMachineInstruction::None)
        co_await GlobalServices::Get<IStateRunner>()->RunControllerToDispose(std::move(reveal));
    }
    if (isEnough()) HideReceivedRewards();
    co_return _hasBought = result == PurchaseResult::Success;
  }

  const std::shared_ptr<IUIInputActions> _uiInputActions;
  OneAtATime _purchase;  // it may outlast the bank's window
  bool _hasBought = false;
};

}  // namespace

void RegisterCurrencyRefill(ContainerBuilder& builder) {
  RegisterCurrencyWindows(builder);
  builder.Register<CurrencyRefillService>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::purchases
