#include "features/purchases/iap_purchaser.h"

#include "features/purchases/purchase_outcome.h"
#include "framework/logging/log_manager.h"
#include "meta/items/item.h"
#include "meta/items/item_parser.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/tasks/combine.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/offer.h"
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

// What is for sale may end, or be taken back, while the player looks at it.
bool IsStillSold(const ItemData& item, const std::string& productId) {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  switch (config->FindPurchaseTypeByItemId(item.ItemId, productId).value_or(PurchaseType::Item)) {
    case PurchaseType::Offer: return IsStillOffered(item.OfferId);
    case PurchaseType::BattlePass:
      return profile->battlePass.OrEmpty().id == item.ItemId && BattlePassOps::IsActive(*config, item.ItemId);
    case PurchaseType::EventPass: {
      const auto* const event =
          FindById(Replaced(item.ItemId, EventPassItem::Prefix, ""), profile->eventsCollection.OrEmpty().activeEvents);
      return event && event->IsActive();
    }
    case PurchaseType::GrowthFund:
      return item.ItemId == GrowthFundItem::GrowthFundId ||
             config->growthFunds.Find(Replaced(item.ItemId, GrowthFundItem::GrowthFundPrefix, ""));
    default: return true;
  }
}

}  // namespace

bool IsStillOffered(const std::string& offerId) {
  const auto config = MetaServer::Config();
  const auto offer = MetaServer::Profile()->GetOffer(offerId);
  // Its only card may have been taken out of the game.
  return offer && !offer->HasEnded(protomodel::SynchronizedNow()) && config->GetOfferConfig(offerId) &&
         (offer->reward.empty() || !ItemParser::Parse(offer->reward, *config).empty());
}

Task<IIAPPurchaser::PurchaseResponse> IAPPurchaser::Purchase(ItemData itemData, std::string productId,
                                                             CancellationToken token) {
  const auto turn = _purchase.TryEnter();
  if (!turn) co_return PurchaseResponse{PurchaseResult::Failed, StateMachineInstruction::None};
  const auto severity = SeverityOf(itemData, productId);
  if (!IsStillSold(itemData, productId)) {
    s_log.Warning("{0} isn't sold any more", itemData.SerializeToString());
    TellOfFailure(Verdict::Answered, severity);
    co_return PurchaseResponse();
  }
  const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  // Each purchase has an end of its own: a late result of one must not end the next.
  const auto end = std::make_shared<TaskCompletionSource<PurchaseResponse>>();
  _manager->PurchaseProduct(itemData, productId, [=](PurchaseResult result, InstructionPtr next) {
    TellOfPurchase(result, severity);
    end->TrySetResult(PurchaseResponse{result, std::move(next)});
  });
  const auto response = WithCancellation(end->Task(), token);
  co_await response.Ended();
  co_return response.Error() ? PurchaseResponse() : response.Result();
}

}  // namespace game::purchases
