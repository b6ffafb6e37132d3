#include "features/purchases/purchase_outcome.h"

#include "framework/locators/global_services.h"
#include "platform/localisation/localisation.h"
#include "ui/popups/critical_popups.h"

namespace game::purchases {

void TellOfOffer(PurchaseResult result) {
  if (result != PurchaseResult::AlreadyApplied) TellOfPurchase(result);
}

void TellOfDeclinedPayment() {
  SomethingWentWrongPayload popup(Severity::ProcessPurchaseResultFailed);
  popup.Title = Translate("PopupsMessages/PAYMENT_DECLINED_TITLE");
  popup.Text = Translate("PopupsMessages/PAYMENT_DECLINED");
  RunSomethingWentWrong(GlobalServices::Get<IStateRunner>(), std::move(popup)).Forget();
}

void TellOfPurchase(PurchaseResult result, Severity severity) {
  if (result == PurchaseResult::Failed || result == PurchaseResult::AlreadyApplied)
    RunSomethingWentWrong(GlobalServices::Get<IStateRunner>(), SomethingWentWrongPayload(severity)).Forget();
  if (result == PurchaseResult::Pending) UIServiceCritical::Show(Type::Of<PayForPurchaseUIWindow>(), true).Forget();
}

}  // namespace game::purchases
