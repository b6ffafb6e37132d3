#include "features/purchases/iap_purchaser.h"

#include "features/purchases/purchase_outcome.h"
#include "platform/tasks/combine.h"
#include "ui/popups/waiting_screen.h"

namespace game::purchases {

Task<IIAPPurchaser::PurchaseResponse> IAPPurchaser::Purchase(ItemData itemData, std::string productId,
                                                             CancellationToken token) {
  const auto turn = _purchase.TryEnter();
  if (!turn) co_return PurchaseResponse{PurchaseResult::Failed, StateMachineInstruction::None};
  const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  // Each purchase has an end of its own: a late result of one must not end the next.
  const auto end = std::make_shared<TaskCompletionSource<PurchaseResponse>>();
  _manager->PurchaseProduct(itemData, productId, [end](PurchaseResult result, InstructionPtr next) {
    TellOfPurchase(result);
    end->TrySetResult(PurchaseResponse{result, std::move(next)});
  });
  const auto response = WithCancellation(end->Task(), token);
  co_await response.Ended();
  co_return response.Error() ? PurchaseResponse() : response.Result();
}

}  // namespace game::purchases
