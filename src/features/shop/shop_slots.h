// The cards of the shop: one for each thing that it sells.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "features/purchases/goods_view.h"
#include "features/purchases/shop_slot_price.h"
#include "ui/guidance/id_updater.h"
#include "ui/items/item_picture.h"
#include "ui/widgets/button.h"
#include "ui/widgets/labeled_bars.h"

namespace game::shop {

class ShopSlot;

// Gives what a tutorial sells an element id of its own.
class ShopSlotUIObjectIdUpdater final : public BaseDynamicUIObjectIdUpdater<ShopSlot> {
 public:
  void UpdateObjectId(const ShopSlot& slot) override;
  void Visit(Fields& fields) override;

 private:
  std::string _tutorialLootboxId = "Lootbox_Infantry_USA_L0";
  std::string _secondTutorialFirstOfferId = "DO_S2_Shards_MetaTutor_1";
  std::string _secondTutorialSecondOfferId = "DO_S2_Shards_MetaTutor_2";
};

using ShopItem = std::shared_ptr<const protomodel::shop::Item>;
using BuyItem = std::function<Task<>(ShopItem item, Ref<ShopSlot> slot)>;

class ShopSlot : public Component {
 public:
  void Init(ShopItem shopItem, BuyItem onBuyItem, bool isDailyOffer);
  std::string Id() const;  // empty before the first Init
  const ShopItem& Sold() const { return _shopItem; }
  virtual void Purchase() {}  // the item has just been bought here

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

  virtual ShopItemResource& GetVisualConfig() const;
  virtual void Fill() = 0;
  virtual bool IsLocked() const { return _isWaitingForPrice; }
  void UpdateButton();

  purchases::GoodsView& Goods() const { return *_goods; }
  const std::shared_ptr<const Item>& FirstReward() const { return _firstReward; }  // may be null
  bool IsDailyOffer() const { return _isDailyOffer; }

 private:
  Task<> OpenSlotBuy();

  Ref<purchases::GoodsView> _goods;
  Ref<purchases::ShopSlotPrice> _goodsPrice;
  Ref<UIButton> _button;
  Ref<ShopSlotUIObjectIdUpdater> _idUpdater;

  ShopItem _shopItem;
  std::shared_ptr<const Item> _firstReward;
  BuyItem _onBuyItem;
  bool _isDailyOffer = false;
  bool _isWaitingForPrice = false;
};

class ShopSlotPool final : public BaseLocalPool<ShopSlot> {};

// A pack of the bank, or one of the day's offers.
class ShopSlotSingleItem final : public ShopSlot {
 public:
  void Purchase() override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  ShopItemResource& GetVisualConfig() const override;
  void Fill() override;
  bool IsLocked() const override { return ShopSlot::IsLocked() || _isBought; }

 private:
  void ShowOwned();
  void ShowAsBought(bool isBought);
  void ShowTooltip();

  Ref<GameObject> _flagNew;
  Ref<GameObject> _purchased;
  Ref<GameObject> _bonusWidget;
  Ref<Label> _bonusText;
  Ref<UIButton> _info;
  Ref<Image> _nation;  // of a unit or a general
  Ref<UILabeledBar> _shardsBar;
  Ref<GameObject> _price;
  bool _isBought = false;
  Subscription _onProfile;
};

// The first units that a lootbox can hold, and how many things more.
class ShopSlotDropPreview final : public Component {
 public:
  void Initialize(const protomodel::shop::Item& shopItem);
  void Visit(Fields& fields) override;

 private:
  std::vector<Ref<MetaItemImage>> _items;
  std::vector<Ref<Image>> _borders;  // in the colours of the units' rarities
  Ref<Label> _moreCount;
};

// A lootbox for an ad can be taken once its timer has run out and an ad is loaded.
class ShopSlotLootbox final : public ShopSlot {
 public:
  bool IsForAd() const;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  void Fill() override;
  bool IsLocked() const override { return ShopSlot::IsLocked() || _isWaitingForAd; }

 private:
  void UpdateAd();
  void OpenSlotInfo();

  Ref<UIButton> _infoButton;
  Ref<ShopSlotDropPreview> _dropPreview;
  Ref<GameObject> _adSign;    // on the button: an ad comes first
  Ref<GameObject> _cooldown;  // in place of the price while the lootbox can't be had
  Ref<Label> _timer;
  Ref<GameObject> _price;
  bool _isWaitingForAd = false;
};

}  // namespace game::shop
