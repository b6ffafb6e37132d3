/*
 * Turns clicks in two dialogs into a confirmed exchange or a purchase. The windows show values and
 * raise events, while a state fills its window in Prepare and decides what a click leads to.
 * Results travel back through what the caller passed in: a shared flag for the exchange, and the
 * visit's buy function for the bank. The bank draws its slots from a pool, so each slot has to be
 * initialised for its pack before one of them is lit. RegisterCurrencyWindows makes the views
 * known as components and the states known to the container.
 */
#include "features/purchases/currency_windows.h"

#include <algorithm>
#include <vector>

#include "features/purchases/bank_packs.h"
#include "features/purchases/goods_view.h"
#include "features/purchases/shop_slot_price.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "framework/utils/stable_sort.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "services/audio/audio_extensions.h"
#include "ui/states/overlay_state.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"

namespace game::purchases {
namespace {

using protomodel::common::CurrencyId;
using PackItem = std::shared_ptr<const protomodel::shop::Item>;

class ExchangeCurrencyWindow final : public LightUIWindow<ExchangeCurrencyWindow> {
 public:
  Event<> ConfirmClicked;

  void SetAmounts(int gain, int spend) {
    SetText(_gainAmount, gain);
    SetText(_spendAmount, spend);
  }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_gainAmount", _gainAmount);
    fields("_spendAmount", _spendAmount);
    fields("_confirm", _confirm);
    fields("_cancel", _cancel);
  }

 private:
  // Cancel goes straight to the window's close handler and raises no event of its own, so the
  // state hears only of agreement.
  void OnAwake() override {
    _confirm->Clicked.PassTo(this, ConfirmClicked);
    _cancel->Clicked.PassTo(this, OnCloseClick);
  }

  Ref<Label> _gainAmount;
  Ref<Label> _spendAmount;
  Ref<UIButton> _confirm;
  Ref<UIButton> _cancel;
};

// Answers through the flag in CurrencyExchange. Leaving without confirming keeps the flag as the
// caller passed it in.
class ExchangeCurrencyState final : public OverlayState<ExchangeCurrencyWindow, IExchangeCurrencyState> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(CurrencyExchange exchange) override {
    Window->SetAmounts(exchange.coins, exchange.tokens);
    // The handler holds its own share of the flag, since it runs after Prepare has returned. The
    // flag is set before End, so that whoever goes on once the state has ended finds the answer
    // there.
    Listen(Window->ConfirmClicked, [this, isConfirmed = exchange.isConfirmed] {
      *isConfirmed = true;
      End(StateMachineInstruction::GoBack);
    });
    return CompletedTask();
  }
};

class CurrencyItemView final : public Component {
 public:
  void Init(const BankPack& pack, std::function<void()> onClick) {
    // A pooled view may be initialised many times. The handler subscribed in OnWake reads _onClick
    // at the click, so replacing the function here is enough and no second subscription is needed.
    _onClick = std::move(onClick);
    _goods->SetLook(VisualConfigProvider::ShopItemResourceConfig().Get(pack.item->visualType));
    _goods->SetAmountIcon(VisualConfigUtils::GetAmountIcon(*pack.reward));
    _goods->SetAmount(ToShortString(pack.reward->Amount));
    _goods->SetFlags(*pack.item);
    // A view that comes back from the pool may still glow from its last use.
    _goods->SetGlowing(false);
    _goodsPrice->Init(pack.item, [this](bool isWaiting) { _button->SetInteractable(!isWaiting); });
  }
  void SetSelectedState(bool isSelected) { _goods->SetGlowing(isSelected); }
  void Visit(Fields& fields) override {
    fields("_goods", _goods, ".");
    fields("_goodsPrice", _goodsPrice);
    fields("_button", _button);
  }

 private:
  void OnWake() override { _button->Clicked.Subscribe(this, &CurrencyItemView::OnItemClicked); }
  // Init must have run before a click can arrive, because calling an empty std::function throws.
  void OnItemClicked() {
    AudioExtensions::PlayOneShot("event:/META/Shopping", {});
    _onClick();
  }

  Ref<GoodsView> _goods;
  Ref<ShopSlotPrice> _goodsPrice;
  Ref<UIButton> _button;
  std::function<void()> _onClick;
};

class CurrencyItemsPool final : public BaseLocalPool<CurrencyItemView> {};

// Offers packs of the missing currency, the largest first, and lights the smallest that is enough.
class BuyCurrencyWindow final : public LightUIWindow<BuyCurrencyWindow> {
 public:
  Event<const PackItem&> PackClicked;

  void SetUp(const BankVisit& visit) {
    _opensPreviousWindow = visit.opensPreviousWindow;
    _notEnoughAmountText->SetText(ToShortString(visit.missing));
    const auto texts = std::ranges::find(_currencyViewData, visit.currency, &CurrencyViewData::CurrencyId);
    // A currency without an entry in _currencyViewData leaves the title and the description as
    // they were.
    if (texts != _currencyViewData.end()) {
      _titleText->SetText(Translate(texts->TitleLocale));
      _descriptionText->SetText(Translate(texts->DescriptionLocale));
    }
    VisualConfigUtils::ApplyAmountIcon(VisualConfigUtils::CurrencyIdToAmountIcon(visit.currency), _icon);
    ShowPacks(visit);
  }
  bool OpenPreviousWindow() const override { return _opensPreviousWindow; }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_titleText", _titleText);
    fields("_descriptionText", _descriptionText);
    fields("_icon", _icon);
    fields("_notEnoughAmountText", _notEnoughAmountText);
    fields("_pool", _pool);
    fields("_list", _list);
    fields("_currencyViewData", _currencyViewData);
  }

 private:
  struct CurrencyViewData {
    protomodel::common::CurrencyId CurrencyId{};
    std::string TitleLocale;
    std::string DescriptionLocale;
    void Visit(Fields& fields) {
      fields("CurrencyId", CurrencyId);
      fields("TitleLocale", TitleLocale);
      fields("DescriptionLocale", DescriptionLocale);
    }
  };

  void ShowPacks(const BankVisit& visit) {
    constexpr std::size_t kMaxItemsCount = 6;
    _pool->ReleaseMany(_packs);
    auto packs = PacksOf(visit.currency);
    // The cut comes before the sort, so it keeps the first six packs in the order of PacksOf,
    // whatever their amounts.
    if (packs.size() > kMaxItemsCount) packs.resize(kMaxItemsCount);
    // The negated amount sorts downwards, and packs of equal amount stay in the order of PacksOf.
    StableSortBy(packs, [](const BankPack& pack) { return -pack.reward->Amount; });
    Ref<CurrencyItemView> selected;
    for (const auto& pack : packs) {
      const auto& view = _packs.emplace_back(_pool->GetOrCreate(_list));
      view->Init(pack, [this, item = pack.item] { PackClicked.Raise(item); });
      // The first pack is taken in any case, and each later one that still suffices replaces it.
      // With 300 missing and packs of 1000, 500 and 200, the choice moves from 1000 to 500 and
      // stays there. With 2000 missing, none suffices and the largest, 1000, stays lit. Without
      // packs nothing is lit.
      if (!selected || pack.reward->Amount >= visit.missing) selected = view;
    }
    if (selected) selected->SetSelectedState(true);
  }

  Ref<Label> _titleText;
  Ref<Label> _descriptionText;
  Ref<Image> _icon;
  Ref<Label> _notEnoughAmountText;
  Ref<CurrencyItemsPool> _pool;
  Ref<Transform> _list;
  std::vector<CurrencyViewData> _currencyViewData;
  std::vector<Ref<CurrencyItemView>> _packs;
  bool _opensPreviousWindow = true;
};

class BuyCurrencyState final : public OverlayState<BuyCurrencyWindow, IBuyCurrencyState> {
 public:
  BuyCurrencyState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IStateSwitcher> screens)
      : OverlayState(std::move(resolver)), _screens(std::move(screens)) {}

 private:
  Task<> Prepare(BankVisit visit) override {
    Window->SetUp(visit);
    Listen(Window->PackClicked, [this, buy = visit.buy](const PackItem& pack) {
      // The balance is checked only for a pack without a productId; one that has a productId goes
      // straight to buy.
      if (pack->productId.empty() && !MetaServer::Profile()->IsEnoughCurrency(pack->priceCurrency, pack->priceAmount))
        GoToShop();
      else
        EndWith(buy(pack)).Forget();
    });
    return CompletedTask();
  }
  Task<> Hide() override { return UIService::CloseWindow<BuyCurrencyWindow>(true); }  // as OpenPreviousWindow says

  void GoToShop() {
    End(StateMachineInstruction::GoBack);
    _screens->GoToShop(ShopGroup::Bank, "", NavigationType::shards, "currency_hard");
  }
  // Closes the bank only when the purchase reports success; on false it stays open for another
  // try. The click handler doesn't wait for this task.
  Task<> EndWith(Task<bool> purchase) {
    if (co_await std::move(purchase)) End(StateMachineInstruction::GoBack);
  }

  const std::shared_ptr<IStateSwitcher> _screens;
};

}  // namespace

void RegisterCurrencyWindows(ContainerBuilder& builder) {
  ComponentClasses::Register<CurrencyItemView, CurrencyItemsPool, BuyCurrencyWindow, ExchangeCurrencyWindow>();
  RegisterController<ExchangeCurrencyState>(builder);
  RegisterController<BuyCurrencyState>(builder);
}

}  // namespace game::purchases
