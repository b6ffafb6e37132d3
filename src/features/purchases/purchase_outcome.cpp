#include "features/purchases/purchase_outcome.h"

#include <utility>

#include "framework/locators/global_services.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "ui/popups/critical_popups.h"

namespace game::purchases {

namespace {

void TellOfPayment(std::string title, std::string_view text) {
  SomethingWentWrongPayload popup(Severity::ProcessPurchaseResultFailed);
  popup.Title = std::move(title);
  popup.Text = Translate(text);
  RunSomethingWentWrong(GlobalServices::Get<IStateRunner>(), std::move(popup)).Forget();
}

}  // namespace

void TellOfDeclinedPayment() {
  TellOfPayment(Translate("PopupsMessages/PAYMENT_DECLINED_TITLE"), "PopupsMessages/PAYMENT_DECLINED");
}

void TellOfReturnedPayment(const std::string& goods) {
  TellOfPayment(IsBlank(goods) ? Translate("PopupsMessages/PAYMENT_RETURNED_TITLE") : goods,
                "PopupsMessages/PAYMENT_RETURNED");
}

void TellOfPurchase(PurchaseResult result, Severity severity) {
  if (result == PurchaseResult::Failed) TellOfFailure(severity);
  if (result == PurchaseResult::Pending) UIServiceCritical::Show(Type::Of<PayForPurchaseUIWindow>(), true).Forget();
}

void TellOfPurchase(const Purchased& purchased) {
  if (purchased.verdict == Verdict::Answered)
    TellOfPurchase(purchased.result);
  else
    TellOfFailure(purchased.verdict, Severity::ProcessPurchaseResultFailed);
}

}  // namespace game::purchases
