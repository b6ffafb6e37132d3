#include "features/purchases/currency_refill_service.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "features/purchases/bank_packs.h"
#include "features/purchases/currency_windows.h"
#include "meta/rules/exchange_currency_ops.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "ui/input/ui_input_actions.h"
#include "ui/popups/await_answer.h"
#include "ui/windows/ui_service.h"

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

}  // namespace

Task<CurrencyCheckResult> CurrencyRefillService::CheckAndRefill(CurrencyId currencyId, int amount,
                                                                bool openPreviousWindow) {
  const auto closeKey = _uiInputActions->OnCloseWindow([] {});
  const auto balance = BalanceOf(currencyId);
  if (balance >= amount) co_return CurrencyCheckResult::Enough;
  const auto missing = amount - balance;
  const auto result = co_await (currencyId == CurrencyId::Coins ? ExchangeCoins(static_cast<int>(missing))
                                                                : BuyCurrency(currencyId, missing, openPreviousWindow));
  if (result == CurrencyCheckResult::EnoughRefilled) RefillSuccess.Raise(currencyId);
  co_return result;
}

Task<CurrencyCheckResult> CurrencyRefillService::ExchangeCoins(int amount) {
  const int tokens = TokensFor(amount);
  const auto window = co_await UIService::PreloadWindow<ExchangeCurrencyWindow>();
  window->SetModel({amount, tokens});
  if (!co_await UIService::OpenWindow<ExchangeCurrencyWindow>(true)) co_return CurrencyCheckResult::RefillCancelled;
  co_await WaitUntil([window] { return !window || !window->Shown(); });
  if (!window || !window->Confirmed()) co_return CurrencyCheckResult::RefillCancelled;
  co_await WaitUntil([] { return !UIService::IsBusy(); });
  const auto hasTokens = co_await CheckAndRefill(CurrencyId::Tokens, tokens, true);
  if (!CanPay(hasTokens)) co_return hasTokens;
  const auto exchanged =
      co_await AwaitAnswer([=] { return MetaServer::ExchangeCurrency(CurrencyId::Tokens, CurrencyId::Coins, amount); });
  co_return HasWorked(exchanged) ? CurrencyCheckResult::EnoughRefilled : CurrencyCheckResult::RefillCancelled;
}

Task<CurrencyCheckResult> CurrencyRefillService::BuyCurrency(CurrencyId currencyId, std::int64_t amount,
                                                             bool openPreviousWindow) {
  if (PacksOf(currencyId).empty()) co_return CurrencyCheckResult::RefillCancelled;
  const auto required = BalanceOf(currencyId) + amount;
  const auto isEnough = [=] { return BalanceOf(currencyId) >= required; };
  for (;;) {
    const auto model = std::make_shared<BuyCurrencyModel>(
        BuyCurrencyModel{required - BalanceOf(currencyId), currencyId, isEnough, openPreviousWindow});
    const auto window = co_await UIService::PreloadWindow<BuyCurrencyWindow>();
    window->SetModel(model);
    co_await UIService::OpenWindow<BuyCurrencyWindow>(true);
    co_await WaitUntil([window] { return !window || (!window->Shown() && !window->PurchaseInProgress()); });
    if (isEnough()) co_return CurrencyCheckResult::EnoughRefilled;
    co_await WaitUntil([] { return !UIService::IsBusy(); });
    if (!model->PurchaseSuccess) co_return CurrencyCheckResult::RefillCancelled;
  }
}

}  // namespace game::purchases
