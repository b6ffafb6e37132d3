#include "features/purchases/purchase_outcome.h"

#include "framework/locators/global_services.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/something_went_wrong.h"

namespace game::purchases {

void TellOfPurchase(PurchaseResult result) {
  if (result == PurchaseResult::Failed || result == PurchaseResult::AlreadyApplied)
    RunSomethingWentWrong(GlobalServices::Get<ILegacyControllerRunner>(),
                          SomethingWentWrongPayload(SomethingWentWrongSeverity::ProcessPurchaseResultFailed))
        .Forget();
  if (result == PurchaseResult::Pending) UIServiceCritical::Show(Type::Of<PayForPurchaseUIWindow>(), true).Forget();
}

}  // namespace game::purchases
