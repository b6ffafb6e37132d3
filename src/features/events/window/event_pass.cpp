/*
 * Sells the premium pass of one sprint in a popup and remembers up to where it has been offered.
 * BuyEventPassState builds a button model from the current profile and config, hands it through
 * the popup to the button view, and does so again when the followed profile changes. A tap travels
 * back through Clicked and BuyClicked to Buy, which runs the store purchase and ends the state
 * with an instruction for whoever opened it. The proposal saver stands apart from this and works
 * only on the device's preferences.
 */
#include "features/events/window/event_pass.h"

#include "features/events/window/active_events.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/items/item.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/events/sprint.proto.h"
#include "telemetry/analytics/product_prices.h"

namespace game::events {
namespace {

const LoggerOf<BuyEventPassState> s_log;

// An event that comes back is another one.
std::string KeyOf(const InGameEvent& event) {
  return KeyOfPlayer(Format("PremiumItemBuyEventPassWatchStatus:{0}{1}", event.id, event.startTime));
}

}  // namespace

BuyEventPassButtonModel BuyEventPassButtonModel::Of(const std::string& eventId, const Profile& profile,
                                                    const Config& config) {
  const auto event = InGameEventUtils::TryFindActiveEventById(profile, eventId);
  const auto& sprint = config.sprintEvents.Get(eventId);
  // An event that is over, or an id without a sprint, gives the default model. Its HasEventPass is
  // false, which the popup's state takes as a reason to leave.
  if (!event || !sprint) return {};
  const bool hasPass = !sprint->productId.empty();
  return {.HasEventPass = hasPass,
          .IsEventPassPurchased = event->isPremium,
          .Price = hasPass ? GlobalServices::Get<IProductPrices>()->GetConfigProductPrice(sprint->productId).text : ""};
}

void BuyEventPassButtonView::Init(const BuyEventPassButtonModel& model) {
  _priceText->SetText(model.Price);
  SetVisible(_availableToPurchase, !model.IsEventPassPurchased);
  SetVisible(_purchased, model.IsEventPassPurchased);
}

void BuyEventPassButtonView::Visit(Fields& fields) {
  fields("_priceText", _priceText);
  fields("_buyButton", _buyButton);
  fields("_availableToPurchase", _availableToPurchase);
  fields("_purchased", _purchased);
}

bool PremiumEventPassBuyProposalSaver::IsRewardWatched(const InGameEvent& event, int points) {
  // The stored number is a high mark: with 40 stored, 30 and 40 count as watched and 41 doesn't.
  // HasKey comes first so that a missing record never counts, not even for 0 points.
  return PlayerPrefs::HasKey(KeyOf(event)) && PlayerPrefs::GetInt(KeyOf(event)) >= points;
}

void PremiumEventPassBuyProposalSaver::RewardWatched(const InGameEvent& event, int points) {
  PlayerPrefs::SetInt(KeyOf(event), points);
}

void BuyEventPassPopupView::OnAwake() {
  for (const auto& button : _closeButtons) button->Clicked.Subscribe(this, &BuyEventPassPopupView::InvokeBackButton);
  _buttonView->Clicked.PassTo(this, BuyClicked);
}

void BuyEventPassPopupView::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_closeButtons", _closeButtons);
  fields("_buttonView", _buttonView);
}

Task<> BuyEventPassState::Prepare(BuyEventPassStatePayload payload) {
  // Reads profile and config anew on each call, so it serves both the first fill and later
  // updates. Without a pass the window keeps what it showed last, and false tells the caller that
  // there is nothing left to sell.
  const auto show = [this, id = payload.EventId, isOn = InGameEventUtils::StaysOn(payload.EventId)] {
    const auto model = BuyEventPassButtonModel::Of(id, *MetaServer::Profile(), *MetaServer::Config());
    if (model.HasEventPass) Window->Init(model);  // An event that has ended meanwhile has no price any more.
    return model.HasEventPass && isOn();
  };
  show();
  // The player may have bought it on another device meanwhile, or the event may be over.
  Hold(FollowProfile(this, [this, show] {
    // A running payment keeps the state alive even when the event ends. The purchase is bound to
    // UntilStop, and Buy calls End itself once the store has answered.
    if (!show() && !Payment.IsBusy()) End(StateMachineInstruction::GoBack);
  }));
  Listen(Window->BuyClicked, [this, id = payload.EventId] { return Buy(id); });
  return CompletedTask();
}

Task<> BuyEventPassState::Buy(std::string eventId) {
  // The turn is held until this coroutine returns, so a second tap during the payment does nothing
  // and Payment.IsBusy stays true for the profile follower.
  const auto turn = Payment.TryEnter();
  if (!turn) co_return;
  const auto sprint = MetaServer::Config()->sprintEvents.Get(eventId).Hold();
  if (!sprint) co_return s_log.Error("[OnBuyEventPass] failed to find sprint config by id {0}", eventId);
  if (sprint->productId.empty())
    co_return s_log.Error("[OnBuyEventPass] sprint config with id {0} doesn't have productId", eventId);
  const auto response = co_await _iapPurchaser->Purchase({.ItemId = std::string(EventPassItem::Prefix) + eventId},
                                                         sprint->productId, UntilStop());
  // A cancelled purchase goes back even if it carries an instruction. Any other result follows its
  // instruction, unless that is null or None.
  const bool leadsOn = response.Result != PurchaseResult::Canceled && response.Instruction &&
                       response.Instruction != StateMachineInstruction::None;
  End(leadsOn ? response.Instruction : StateMachineInstruction::GoBack);
}

}  // namespace game::events
