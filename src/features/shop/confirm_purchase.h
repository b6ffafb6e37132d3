#pragma once

#include <functional>
#include <memory>
#include <string>

#include "features/purchases/shop_slot_price.h"
#include "meta/items/item.h"
#include "platform/localisation/localized_text.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/widgets/button.h"

namespace game {

class UIShardsItem;

// The content of ConfirmPurchaseUIWindow: asks before a purchase, or says what the player lacks for it. The caller then
// shows the window, which goes with the screen that asks, and with the purpose (see ui/popups/premise.h).
class UIConfirmShopItemPurchase final : public Component {
 public:
  using ShopItem = std::shared_ptr<const protomodel::shop::Item>;
  using OnYes = std::function<void()>;

  // Asks for a price in one of the game's currencies.
  void Init(ShopItem shopItem, const std::string& name, OnYes onYes, const CancellationToken& purpose);
  // Yes leads to the bank; outside the shop a player who is in a team is told that he can't go there.
  void ShowNotEnoughMoneyState(bool isInsideShop, const CancellationToken& purpose = {});
  void ShowNotEnoughShardsState(OnYes onYes);
  void ShowNotEnoughGeneralShardsState(const std::string& shardId, OnYes onYes);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ShowState(bool isEnough, std::string_view header, std::string_view description, OnYes onYes,
                 const CancellationToken& purpose = {});
  void Answer();
  void Close();
  void Withdraw();

  Ref<UIButton> _yesButton;
  Ref<UIButton> _noButton;
  Ref<LocalizedText> _header;
  Ref<Label> _desc;
  Ref<purchases::ShopSlotPrice> _slotPrice;
  Ref<LocalizedText> _notEnoughtDescription;
  Ref<GameObject> _haveEnoughMoney;
  Ref<GameObject> _haveNotEnoughMoney;
  Ref<UIShardsItem> _generalShardsCounter;
  Ref<GameObject> _softCurrencyCounter;
  OnYes _onYes;  // null once the player has answered
  Subscription _untilLeft;
  Subscription _untilOver;
};

}  // namespace game
