// The sections of the shop that sell items.
#pragma once

#include <vector>

#include "features/shop/shop_group_view.h"
#include "framework/scene/timer.h"
#include "protomodel/common/common.proto.h"

namespace game {
class ICurrencyRefillService;
class IOfferwallService;
}  // namespace game

namespace game::shop {

// What the two sections have for nothing, or for an ad, whether or not one is loaded.
int CountFreeDailyOffers();
int CountFreeLootboxes();

// A section whose slots come from one pool. Its wares are those of the present profile.
class ItemsGroupView : public ShopGroupView {
 public:
  Task<> OnShow(const ShopModel& model) override;
  void Unsubscribe() override { _onProfile.End(); }
  Ref<RectTransform> GetItemRectTransform(const std::string& id) const override;
  void Visit(Fields& fields) override;

 protected:
  virtual void RefreshItems() = 0;
  // Slots whose wares haven't changed stay as they are.
  void Fill(std::vector<ShopItem> items, bool areDailyOffers);
  virtual Ref<Transform> HolderOf(std::size_t /*slot*/) const { return _list; }

 private:
  Ref<ShopSlotPool> _pool;
  Ref<Transform> _list;
  std::vector<Ref<ShopSlot>> _shopSlots;
  std::vector<ShopItem> _shownItems;
  ShopModel _model;
  Subscription _onProfile;
};

class DailyOffersShopGroupView final : public ItemsGroupView {
 public:
  ShopGroup Group() const override { return ShopGroup::DailyOffers; }
  int FreeSlots() const override { return CountFreeDailyOffers(); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  void RefreshItems() override;

 private:
  void UpdateRefreshTime();
  Task<> TryRefreshDailyOffers();

  Ref<UIButton> _refreshDailyOffersButton;
  Ref<Label> _refreshDailyOffersButtonText;
  Ref<Label> _refreshTimeText;
  AutoRepeatingTimer _refresh{20};
};

// Shows the lootboxes that an ad pays for first.
class LootboxShopGroupView final : public ItemsGroupView {
 public:
  ShopGroup Group() const override { return ShopGroup::LootBoxes; }
  int FreeSlots() const override { return CountFreeLootboxes(); }

 protected:
  void RefreshItems() override;
};

// The packs of the bank that hold any of these currencies, given directly or in a lootbox.
class CurrenciesGroupView : public ItemsGroupView {
 public:
  ShopGroup Group() const override { return _shopGroup; }
  void Visit(Fields& fields) override;

 protected:
  void RefreshItems() override { Fill(GetItems(), false); }

 private:
  std::vector<ShopItem> GetItems() const;
  bool Sells(const std::string& reward) const;

  ShopGroup _shopGroup = ShopGroup::Bank;
  std::vector<protomodel::common::CurrencyId> _allowedCurrencyIds;
};

// Tokens can also be earned at the offer wall. The first packs stand beside its banner.
class TokensGroupView final : public CurrenciesGroupView {
 public:
  Task<> OnShow(const ShopModel& model) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  Ref<Transform> HolderOf(std::size_t slot) const override;

 private:
  void OnOfferwallClicked();

  Ref<GameObject> _offerwallBanner;
  Ref<Transform> _firstItemsHolder;
  std::size_t _firstHolderItemsCountWithBanner = 2;
  Ref<UIButton> _offerwallButton;
};

// Leads to the web shop's page for the player.
class AghanimShopSlot final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _button->Clicked.Subscribe(this, &AghanimShopSlot::OnButtonClicked); }

 private:
  void OnButtonClicked();

  Ref<UIButton> _button;
  bool _openDailyRewards = false;
};

class WebshopGroupView final : public ShopGroupView {
 public:
  ShopGroup Group() const override { return ShopGroup::Webshop; }
  Task<> OnShow(const ShopModel& model) override;
};

}  // namespace game::shop
