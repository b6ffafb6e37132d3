#pragma once

#include <functional>
#include <memory>
#include <string>

#include "features/shop/shop_slots.h"
#include "platform/ui/rect_transform.h"
#include "ui/routes/shop_states.h"

namespace game {
class IAssetProvider;
}

namespace game::shop {

// The reason for which the shop was opened, and the questions of its groups to the state behind it.
struct ShopModel {
  ShopGroup group{};
  std::string sourceItemId;  // an item or an offer to scroll to; may be empty
  NavigationType navigation{};
  BuyItem onBuyItem;
  std::shared_ptr<IAssetProvider> assets;
};

// A section of the shop. It is hidden while it has nothing to show.
class ShopGroupView : public UIBehaviour {
 public:
  virtual ShopGroup Group() const = 0;
  virtual int FreeSlots() const { return 0; }  // things that can be had for nothing
  virtual Ref<RectTransform> GetItemRectTransform(const std::string&) const { return {}; }  // null if not here

  // From now on a group whose wares can change follows the profile, until Unsubscribe.
  virtual Task<> OnShow(const ShopModel& model) = 0;
  virtual void Unsubscribe() {}
};

}  // namespace game::shop
