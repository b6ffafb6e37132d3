/*
 * Turns the outcome of a payment into a popup for the player, which the functions here start
 * without waiting for it to close.
 */
#include "features/purchases/purchase_outcome.h"

#include <utility>

#include "framework/locators/global_services.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "ui/popups/critical_popups.h"

namespace game::purchases {

void TellOfRefusedGoods(const std::string& goods) {
  SomethingWentWrongPayload popup(Severity::ProcessPurchaseResultFailed);
  // Without a name to show, a general title takes its place.
  popup.Title = IsBlank(goods) ? Translate("PopupsMessages/GOODS_REFUSED_TITLE") : goods;
  popup.Text = Translate("PopupsMessages/GOODS_REFUSED");
  RunSomethingWentWrong(GlobalServices::Get<IStateRunner>(), std::move(popup)).Forget();
}

void TellOfPurchase(PurchaseResult result, Severity severity) {
  if (result == PurchaseResult::Failed) TellOfFailure(severity);
  if (result == PurchaseResult::Pending) UIServiceCritical::Show(Type::Of<PayForPurchaseUIWindow>(), true).Forget();
}

void TellOfPurchase(const Purchased& purchased) {
  // The result counts only when there was an answer; otherwise the verdict says what went wrong.
  if (purchased.verdict == Verdict::Answered)
    TellOfPurchase(purchased.result);
  else
    TellOfFailure(purchased.verdict, Severity::ProcessPurchaseResultFailed);
}

}  // namespace game::purchases
