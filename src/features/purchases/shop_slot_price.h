#pragma once

#include <functional>
#include <memory>

#include "platform/scene/game_object.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"

namespace protomodel::shop {
struct Item;
}

namespace game::purchases {

// The price of an item of the shop: nothing, a game's currency, or money as the store names it.
class ShopSlotPrice final : public Component {
 public:
  // The function hears whether the item has to wait for the store's price; it may be null.
  void Init(std::shared_ptr<const protomodel::shop::Item> item, std::function<void(bool isWaiting)> onWait = nullptr);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void UpdateStorePrice();

  Ref<GameObject> _hasPrice;
  Ref<Label> _slotPrice;
  Ref<GameObject> _priceLoading;
  Ref<Image> _slotCurrencyImage;
  Ref<GameObject> _free;
  std::shared_ptr<const protomodel::shop::Item> _shopItem;
  std::function<void(bool)> _onWait;
};

}  // namespace game::purchases
