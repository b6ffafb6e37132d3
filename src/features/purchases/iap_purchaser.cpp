/*
 * Turns the manager's handler calls into one result that a screen can await. Purchase refuses a
 * second order while one runs, checks that the item is still sold, and shows a waiting screen
 * until the first result or a cancellation.
 */
#include "features/purchases/iap_purchaser.h"

#include "features/purchases/purchase_outcome.h"
#include "features/purchases/sales.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/combine.h"
#include "protomodel/config/config.h"
#include "ui/popups/waiting_screen.h"

namespace game::purchases {
namespace {

using protomodel::config::PurchaseType;

const LoggerOf<IAPPurchaser> s_log;

SomethingWentWrongSeverity SeverityOf(const ItemData& item, const std::string& productId) {
  switch (MetaServer::Config()->FindPurchaseTypeByItemId(item.ItemId, productId).value_or(PurchaseType::Item)) {
    case PurchaseType::BattlePass: return SomethingWentWrongSeverity::BattlePassPurchaseFailed;
    case PurchaseType::GrowthFund: return SomethingWentWrongSeverity::ProcessPurchaseResultFailedGrowthFund;
    default: return SomethingWentWrongSeverity::ProcessPurchaseResultFailed;
  }
}

}  // namespace

Task<IIAPPurchaser::PurchaseResponse> IAPPurchaser::Purchase(ItemData itemData, std::string productId,
                                                             CancellationToken token) {
  // Held until the coroutine ends; a second press meanwhile gets Failed at once.
  const auto turn = _purchase.TryEnter();
  if (!turn) co_return PurchaseResponse{PurchaseResult::Failed, StateMachineInstruction::None};
  const auto severity = SeverityOf(itemData, productId);
  if (!IsStillSold(itemData, productId)) {
    s_log.Warning("{0} isn't sold any more", itemData.SerializeToString());
    TellOfFailure(Verdict::Answered, severity);
    co_return PurchaseResponse();
  }
  const auto showing = UIWaitingScreen::ShowWithDisposableHide();
  // Each purchase has an end of its own: a late result of one must not end the next.
  const auto end = std::make_shared<TaskCompletionSource<PurchaseResponse>>();
  // The handler may be called again after Pending, even when this coroutine has ended; it holds
  // copies for that. TellOfPurchase runs each time, while TrySetResult keeps the first result.
  _manager->PurchaseProduct(itemData, productId, [=](PurchaseResult result, InstructionPtr next) {
    TellOfPurchase(result, severity);
    end->TrySetResult(PurchaseResponse{result, std::move(next)});
  });
  const auto waiting = co_await showing;
  const auto response = WithCancellation(end->Task(), token);
  co_await response.Ended();
  // A cancellation only ends the wait: the order stays with the manager, and the caller gets a
  // default response.
  co_return response.Error() ? PurchaseResponse() : response.Result();
}

}  // namespace game::purchases
