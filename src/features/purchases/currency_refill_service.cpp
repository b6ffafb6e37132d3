/*
 * Checks whether a balance covers an amount and, if not, leads the player through getting the
 * rest. Coins are bought with tokens after a confirmation; if the tokens are short, the service
 * calls itself for them, and that opens the bank, as it does for the other currencies. The two
 * states show the windows and report through a shared flag and callbacks in their payloads.
 * Purchases run in the service, so that one can outlast the bank's window. Balances, rate and
 * configuration may change during a wait and are read again after it.
 */
#include "features/purchases/currency_refill_service.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "features/purchases/bank_packs.h"
#include "features/purchases/goods_view.h"
#include "features/purchases/purchase_outcome.h"
#include "features/purchases/shop_slot_price.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "framework/utils/stable_sort.h"
#include "meta/events/meta_events.h"
#include "meta/rules/exchange_currency_ops.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/one_at_a_time.h"
#include "platform/ui/pointer.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "services/audio/audio_extensions.h"
#include "ui/input/ui_input_actions.h"
#include "ui/popups/await_answer.h"
#include "ui/popups/premise.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/purchases.h"
#include "ui/states/overlay_state.h"
#include "ui/states/run_above.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/critical_service.h"
#include "ui/windows/reward_receive_window.h"

namespace game::purchases {
namespace {

using protomodel::common::CurrencyId;
using PackItem = std::shared_ptr<const protomodel::shop::Item>;

// Confirming raises an event for the state, while cancelling takes the same way as closing the
// window.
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
  void OnAwake() override {
    _confirm->Clicked.PassTo(this, ConfirmClicked);
    _cancel->Clicked.PassTo(this, OnCloseClick);
  }

  Ref<Label> _gainAmount;
  Ref<Label> _spendAmount;
  Ref<UIButton> _confirm;
  Ref<UIButton> _cancel;
};

struct CurrencyExchange {
  int coins = 0;
  int tokens = 0;                     // that they cost
  std::shared_ptr<bool> isConfirmed;  // set when the player agrees
};

// The answer goes out through the shared flag. Closing or cancelling doesn't touch it, so it stays
// false unless the player agrees.
class ExchangeCurrencyState final : public OverlayState<ExchangeCurrencyWindow, IStateController<CurrencyExchange>> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(CurrencyExchange exchange) override {
    Window->SetAmounts(exchange.coins, exchange.tokens);
    // The pointer is captured by value, because `exchange` is gone when Prepare returns.
    Listen(Window->ConfirmClicked, [this, isConfirmed = exchange.isConfirmed] {
      *isConfirmed = true;
      // Comes after the flag is set, since the caller reads it once this state is over.
      End(StateMachineInstruction::GoBack);
    });
    return CompletedTask();
  }
};

class CurrencyItemView final : public Component {
 public:
  void Init(const BankPack& pack, std::function<void()> onClick) {
    // The list can be rebuilt while the player's finger is down. A press that began on one pack
    // must not end as a click on another; an equal pack from a new configuration keeps it.
    if (_pack && *_pack != *pack.item) PointerInput::ForgetPress(GetGameObject());
    _pack = pack.item;
    _onClick = std::move(onClick);
    _goods->SetLook(VisualConfigProvider::ShopItemResourceConfig().Get(pack.item->visualType));
    _goods->SetAmountIcon(VisualConfigUtils::GetAmountIcon(*pack.reward));
    _goods->SetAmount(ToShortString(pack.reward->Amount));
    _goods->SetFlags(*pack.item);
    // A pooled view may still glow from its last use. The window lights its choice after all packs
    // are set up.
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
  void OnItemClicked() {
    AudioExtensions::PlayOneShot("event:/META/Shopping", {});
    _onClick();
  }

  Ref<GoodsView> _goods;
  Ref<ShopSlotPrice> _goodsPrice;
  Ref<UIButton> _button;
  PackItem _pack;
  std::function<void()> _onClick;
};

class CurrencyItemsPool final : public BaseLocalPool<CurrencyItemView> {};

struct BankVisit {
  CurrencyId currency{};
  // Works out the lack at each call, as the balance can change while the window is open. It is
  // zero or less once there is enough.
  std::function<std::int64_t()> missing;
  bool opensPreviousWindow = true;
  std::function<Task<bool>(PackItem)> buy;  // says whether the pack has come; goes on when the player leaves
  std::function<bool()> isNeedless;         // the currency has come from elsewhere: a late payment, another device
};

// Offers packs of the missing currency, the largest first, and lights the smallest that is enough.
class BuyCurrencyWindow final : public LightUIWindow<BuyCurrencyWindow> {
 public:
  Event<const PackItem&> PackClicked;

  void SetUp(const BankVisit& visit) {
    _opensPreviousWindow = visit.opensPreviousWindow;
    _notEnoughAmountText->SetText(ToShortString(visit.missing()));
    const auto texts = std::ranges::find(_currencyViewData, visit.currency, &CurrencyViewData::CurrencyId);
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
    // The cut comes before the sort, so these are the first six in the configuration's order and
    // not the six largest.
    if (packs.size() > kMaxItemsCount) packs.resize(kMaxItemsCount);
    StableSortBy(packs, [](const BankPack& pack) { return -pack.reward->Amount; });
    Ref<CurrencyItemView> selected;
    for (const auto& pack : packs) {
      const auto& view = _packs.emplace_back(_pool->GetOrCreate(_list));
      view->Init(pack, [this, item = pack.item] { PackClicked.Raise(item); });
      // The packs run from large to small, so each one that still covers the lack replaces the
      // choice before it, and the first is the fallback. Of 500, 200 and 100, a lack of 150 lights
      // 200, and a lack of 900 lights 500.
      if (!selected || pack.reward->Amount >= visit.missing()) selected = view;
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

class BuyCurrencyState final : public OverlayState<BuyCurrencyWindow, IStateController<BankVisit>> {
 public:
  BuyCurrencyState(std::shared_ptr<Resolver> resolver, std::shared_ptr<ILegacyStateSwitcher> screens)
      : OverlayState(std::move(resolver)), _screens(std::move(screens)) {}

 private:
  Task<> Prepare(BankVisit visit) override {
    _visit = std::move(visit);
    Window->SetUp(_visit);
    Listen(Window->PackClicked, [this](const PackItem& pack) {
      // A pack without a productId is paid in a game currency. A player who is short of that one
      // too is sent to the shop instead.
      if (pack->productId.empty() && !MetaServer::Profile()->IsEnoughCurrency(pack->priceCurrency, pack->priceAmount))
        GoToShop();
      else
        Buy(pack).Forget();
    });
    // Between the two cases lies a purchase still under way whose currency has already arrived:
    // isNeedless is false, nothing is missing, and the window stays as it is until Buy ends it.
    Hold(FollowProfile(this, [this] {
      if (_visit.isNeedless())
        End(StateMachineInstruction::GoBack);
      else if (_visit.missing() > 0)
        Window->SetUp(_visit);  // A login may also bring other packs, or prices.
    }));
    return CompletedTask();
  }
  Task<> Hide() override { return UIService::CloseWindow<BuyCurrencyWindow>(true); }  // as OpenPreviousWindow says

  void GoToShop() {
    End(StateMachineInstruction::GoBack);
    _screens->GoToShop(ShopGroup::Bank, "", NavigationType::shards, "currency_hard");
  }
  Task<> Buy(PackItem pack) {
    // Any bought pack ends this state, even one that is too small; BuyCurrency then opens the bank
    // again. After a failure the window stays open for another try, unless the currency has come
    // from elsewhere.
    if (co_await _visit.buy(pack) || _visit.isNeedless()) End(StateMachineInstruction::GoBack);
  }

  const std::shared_ptr<ILegacyStateSwitcher> _screens;
  BankVisit _visit;
};

std::int64_t BalanceOf(CurrencyId currency) { return MetaServer::Profile()->GetCurrencyAmount(currency); }

// 0 without a rate: then the backend decides.
int TokensFor(int coins) {
  const auto rate = ExchangeCurrencyOps::TryGetExchangeCoefficient(*MetaServer::Profile(), *MetaServer::Config(),
                                                                   CurrencyId::Tokens, CurrencyId::Coins);
  if (!rate) return 0;
  // The rate is in coins per token, and a part of a token is charged as a whole one. At 20 coins
  // per token, 101 coins make 5.05 and cost 6.
  const float tokens = std::ceil(static_cast<float>(coins) / *rate);
  constexpr auto kMost = std::numeric_limits<int>::max();
  // The comparison comes before the cast, since converting a float beyond the range of int is
  // undefined behaviour. As a float kMost becomes 2147483648, so whatever lies below it fits.
  return tokens < static_cast<float>(kMost) ? std::max(1, static_cast<int>(tokens)) : kMost;
}

// What the player has just been given lies above the screen to which he goes on.
void HideReceivedRewards() {
  const auto rewards = UIServiceCritical::FindTopWindow([](const UIWindowCritical& window) {
    return window.Shown().value_or(false) && const_cast<UIWindowCritical&>(window).As<IRewardReceiveWindow>();
  });
  if (rewards) rewards->Hide(false).Forget();
}

// Coins come from tokens, every other currency from the bank.
class CurrencyRefillService final : public Implements<ICurrencyRefillService> {
 public:
  explicit CurrencyRefillService(std::shared_ptr<IUIInputActions> uiInputActions)
      : _uiInputActions(std::move(uiInputActions)) {}

  // `amount` is the full price and not the lack. Enough means that nothing had to be done,
  // EnoughRefilled that a refill took place. RefillCancelled covers a refusal, a failed purchase,
  // a cancelled purpose and a changed configuration, so the balance may have grown even then.
  Task<CurrencyCheckResult> CheckAndRefill(CurrencyId currencyId, int amount, bool openPreviousWindow,
                                           CancellationToken purpose) override {
    // Held until the coroutine ends, so the empty handler also covers the gaps between one window
    // and the next.
    const auto closeKey = _uiInputActions->OnCloseWindow([] {});
    const auto missing = amount - BalanceOf(currencyId);
    if (missing <= 0) co_return CurrencyCheckResult::Enough;
    // Kept through the refill to be compared with the one in force afterwards.
    const auto config = MetaServer::Config();
    const bool isRefilled =
        co_await (currencyId == CurrencyId::Coins ? ExchangeCoins(amount, purpose)
                                                  : BuyCurrency(currencyId, amount, openPreviousWindow, purpose));
    if (!isRefilled || purpose.IsCancelled()) co_return CurrencyCheckResult::RefillCancelled;
    // A login may have brought another price for what the player wants. He has agreed to the former one.
    const auto present = MetaServer::Config();
    // The contents are compared when the pointers differ, so a reload that brings an equal
    // configuration doesn't cancel anything.
    if (present != config && *present != *config) co_return CurrencyCheckResult::RefillCancelled;
    RefillSuccess.Raise(currencyId);
    co_return CurrencyCheckResult::EnoughRefilled;
  }

 private:
  // Coins that come from elsewhere end it, too.
  Task<bool> ExchangeCoins(int required, CancellationToken purpose) {
    // Its token ends the windows below once the coins suffice or the purpose is cancelled.
    const Premise areMissing([=] { return BalanceOf(CurrencyId::Coins) < required; }, purpose);
    const int amount = static_cast<int>(required - BalanceOf(CurrencyId::Coins));
    const int tokens = TokensFor(amount);
    const auto isConfirmed = std::make_shared<bool>(false);
    co_await RunAbove<ExchangeCurrencyState>({amount, tokens, isConfirmed}, areMissing.UntilOver());
    // Checked from left to right: the agreement, then the tokens, then whether coins are still
    // missing after those waits. The inner call is for tokens, so it leads to the bank and not to
    // another exchange. Without a rate `tokens` is 0, which a balance of 0 or more covers at once.
    if (!*isConfirmed || !CanPay(co_await CheckAndRefill(CurrencyId::Tokens, tokens, true, areMissing.UntilOver())) ||
        !areMissing.Holds())
      co_return false;
    // The player must pay the price he agreed to. If 6 tokens have become 7, he is asked again,
    // and the new round works out the lack afresh from `required`.
    if (TokensFor(amount) != tokens)
      co_return co_await ExchangeCoins(required, purpose);  // A login has changed the rate.
    // The request names the coins wanted and not the tokens they cost.
    co_return HasWorked(co_await AwaitAnswer(
        [=] { return MetaServer::ExchangeCurrency(CurrencyId::Tokens, CurrencyId::Coins, amount); }));
  }

  Task<bool> BuyCurrency(CurrencyId currencyId, int required, bool openPreviousWindow, CancellationToken purpose) {
    // With no pack on sale the bank isn't opened, and the refill counts as cancelled.
    if (PacksOf(currencyId).empty()) co_return false;
    const auto isEnough = [=] { return BalanceOf(currencyId) >= required; };
    // One pack may not be enough: if 150 are missing and a pack brings 100, the bank opens again
    // for the other 50. The flag is reset each round, so a player who then leaves without buying
    // gets false, although he keeps the first pack.
    do {
      _hasBought = false;
      // isNeedless stays false during a purchase, so the currency which that purchase brings can't
      // close the window before its result is known.
      co_await RunAbove<BuyCurrencyState>(
          {currencyId, [=] { return required - BalanceOf(currencyId); }, openPreviousWindow,
           [=, this](PackItem pack) { return BuyPack(pack, isEnough); },
           [=, this] { return !_purchase.IsBusy() && isEnough(); }},
          purpose);
      // The player may have left the window while the payment was running. _hasBought is settled
      // only when BuyPack has given up its turn.
      co_await WaitUntil([this] { return !_purchase.IsBusy(); });
    } while (_hasBought && !isEnough() && !purpose.IsCancelled());
    co_return _hasBought;  // Only a pack says that the player still wants what he came for.
  }

  Task<bool> BuyPack(PackItem pack, std::function<bool()> isEnough) {
    // Held to the end of the coroutine, so a second click meanwhile gets false at once. The
    // returned value is computed before locals are destroyed, and thus _hasBought is set before
    // the turn is free.
    const auto turn = _purchase.TryEnter();
    if (!turn) co_return false;
    PurchaseResult result{};
    // Without a productId the server sells the pack for game currency; otherwise the payment goes
    // through the in-app purchaser.
    if (pack->productId.empty()) {
      const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
      const auto purchased = co_await MetaServer::Purchase(pack->id, "", 1);
      result = purchased.result;
      TellOfPurchase(purchased);
    } else {
      auto [outcome, reveal] = co_await GlobalServices::Get<IIAPPurchaser>()->Purchase({pack->id}, pack->productId, {});
      result = outcome;
      // The pack came by mail. Its reveal is shown now, and not at the next start, when the currency may be spent.
      if (result == PurchaseResult::Success && reveal && reveal != StateMachineInstruction::None)
        co_await GlobalServices::Get<IStateRunner>()->RunControllerToDispose(std::move(reveal));
    }
    // The rewards are put away only when the player can go on. If the currency is still short,
    // they stay.
    if (isEnough()) HideReceivedRewards();
    co_return _hasBought = result == PurchaseResult::Success;
  }

  const std::shared_ptr<IUIInputActions> _uiInputActions;
  OneAtATime _purchase;  // it may outlast the bank's window
  // Belongs to the present round of BuyCurrency, which clears it before the bank opens and reads
  // it after the purchase is over.
  bool _hasBought = false;
};

}  // namespace

// The service is a singleton, so its users share one _purchase, and two packs can't be bought
// through it at the same time.
void RegisterCurrencyRefill(ContainerBuilder& builder) {
  ComponentClasses::Register<CurrencyItemView, CurrencyItemsPool, BuyCurrencyWindow, ExchangeCurrencyWindow>();
  RegisterController<ExchangeCurrencyState>(builder);
  RegisterController<BuyCurrencyState>(builder);
  builder.Register<CurrencyRefillService>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::purchases
