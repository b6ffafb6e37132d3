// The popup of a lootbox, with its contents, from which one or several are bought.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "features/shop/buy_shop_item.h"
#include "ui/items/currency_views.h"
#include "ui/items/reward_card.h"
#include "ui/windows/ui_window.h"

namespace game::shop {

class PopupLootboxInfoUIWindow final : public UIWindow {
 public:
  static Task<> Open(ShopItem shopItem, OnShowRewards onShowRewards, std::shared_ptr<ICurrencyRefillService> refill);

  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  // A purchase passes through other windows and reveals. Between them a click too many would land beside the popup.
  void OnBackClick() override {
    if (!_purchase.IsBusy()) UIWindow::OnBackClick();
  }
  Task<> OnBeforeShow() override;

 private:
  void ShowLeague();
  Task<> BuyOne() { return Buy(1); }
  Task<> BuySeveral();
  Task<> Buy(int count);
  void OpenContents();

  Ref<UIButton> _buySingle;
  Ref<UIButton> _buyMultiple;
  Ref<UIButton> _infoButton;
  Ref<LocalizedText> _headerText;
  Ref<Image> _goodsArtImage;
  Ref<ShopSlotDropPreview> _dropPreview;
  Ref<Image> _leagueIcon;
  Ref<LocalizedText> _leagueName;
  Ref<UICurrencyItem> _singleCost;
  Ref<UICurrencyItem> _multipleCost;
  Ref<Label> _multipleCollectText;
  Ref<Label> _popupDescription;
  std::string _multipleCollectLocKey = "Shop/COLLECT_MULTIPLE";
  std::string _popupDescriptionLocKey = "Shop/POSSIBLE_LOOTBOX_REWARD_DESCRIPTION";

  ShopItem _shopItem;
  OnShowRewards _onShowRewards;
  std::shared_ptr<ICurrencyRefillService> _refill;
  OneAtATime _purchase;
};

// A card for each thing, with its chance.
class ShopSlotInfoUIWindow final : public UIWindow {
 public:
  static void Open(const std::string& reward);

  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;
  void OnClose() override { _cardsPool->ReleaseMany(_cardsInstances); }

 private:
  void Explain();

  Ref<UIRewardCardPool> _cardsPool;
  Ref<Transform> _cardContainer;
  Ref<UIButton> _infoButton;
  std::string _reward;
  std::vector<Ref<UIRewardCard>> _cardsInstances;
};

}  // namespace game::shop
