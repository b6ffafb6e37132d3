// Windows where a player who has too little of a currency gets more: the exchange of tokens for coins, and the bank.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "features/purchases/goods_view.h"
#include "features/purchases/shop_slot_price.h"
#include "platform/tasks/one_at_a_time.h"
#include "protomodel/common/common.proto.h"
#include "ui/routes/purchases.h"
#include "ui/windows/ui_window.h"

namespace game::purchases {

struct ExchangeCurrencyModel {
  int GainAmount = 0;     // coins
  int ConsumeAmount = 0;  // tokens
};

class ExchangeCurrencyWindow final : public UIWindow {
 public:
  void SetModel(ExchangeCurrencyModel model) { _model = model; }
  bool Confirmed() const { return _confirmed; }  // since it was opened
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;

 private:
  void Confirm();

  Ref<Label> _gainAmount;
  Ref<Label> _spendAmount;
  Ref<UIButton> _confirm;
  Ref<UIButton> _cancel;
  ExchangeCurrencyModel _model;
  bool _confirmed = false;
};

struct BuyCurrencyModel {
  std::int64_t Amount = 0;  // that is still missing
  protomodel::common::CurrencyId CurrencyId{};
  std::function<bool()> IsEnoughToBuy;
  bool OpenPreviousWindow = true;
  bool PurchaseSuccess = false;  // set by the window: the last purchase
};

// One pack of the bank.
class CurrencyItemView final : public Component {
 public:
  using Item = protomodel::shop::Item;

  void Init(std::shared_ptr<const Item> shopItem, std::shared_ptr<const game::Item> reward,
            std::function<void(std::shared_ptr<const Item>)> itemClicked);
  void SetSelectedState(bool isSelected) { _goods->SetGlowing(isSelected); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _button->Clicked.Subscribe(this, &CurrencyItemView::OnItemClicked); }

 private:
  void OnItemClicked();

  Ref<GoodsView> _goods;
  Ref<ShopSlotPrice> _goodsPrice;
  Ref<UIButton> _button;
  std::shared_ptr<const Item> _shopItem;
  std::function<void(std::shared_ptr<const Item>)> _itemClicked;
};

class CurrencyItemsPool final : public BaseLocalPool<CurrencyItemView> {};

// Offers packs of the missing currency, the largest first, and lights the smallest that is enough.
class BuyCurrencyWindow final : public UIWindow {
 public:
  void SetModel(std::shared_ptr<BuyCurrencyModel> model) { _model = std::move(model); }
  bool PurchaseInProgress() const { return _purchase.IsBusy(); }

  bool OpenPreviousWindow() const override { return !_model || _model->OpenPreviousWindow; }
  void Visit(Fields& fields) override;

 protected:
  Task<> OnBeforeShow() override;
  void OnHide() override { _pool->ReleaseMany(_packs); }

 private:
  using ShopItem = std::shared_ptr<const protomodel::shop::Item>;
  struct CurrencyViewData {
    protomodel::common::CurrencyId CurrencyId{};
    std::string TitleLocale;
    std::string DescriptionLocale;
    void Visit(Fields& fields);
  };

  void CreateSlots();
  void HandleItemClicked(const ShopItem& item);
  Task<> GoToShop();
  Task<> BuyItem(ShopItem item);

  Ref<Label> _titleText;
  Ref<Label> _descriptionText;
  Ref<Image> _icon;
  Ref<Label> _notEnoughAmountText;
  Ref<CurrencyItemsPool> _pool;
  Ref<Transform> _list;
  std::vector<CurrencyViewData> _currencyViewData;

  std::shared_ptr<BuyCurrencyModel> _model;
  std::vector<Ref<CurrencyItemView>> _packs;
  OneAtATime _purchase;
};

}  // namespace game::purchases
