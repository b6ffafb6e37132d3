/*
 * Declares the shop's section for the subscription, with its group, its search by id and its
 * showing.
 */
#pragma once

#include "features/shop/shop_group_view.h"

namespace game::shop {

class SubscriptionGroupView final : public ShopGroupView {
 public:
  ShopGroup Group() const override { return ShopGroup::Subscription; }
  Ref<RectTransform> GetItemRectTransform(const std::string& id) const override;
  Task<> OnShow(const ShopModel& model) override;
};

}  // namespace game::shop
