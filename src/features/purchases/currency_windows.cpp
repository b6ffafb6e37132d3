#include "features/purchases/currency_windows.h"

#include <algorithm>

#include "features/purchases/bank_packs.h"
#include "features/purchases/purchase_outcome.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/state_machine/state_runner.h"
#include "framework/utils/display_text.h"
#include "framework/utils/stable_sort.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "services/audio/audio_extensions.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/state_switcher.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/critical_service.h"
#include "ui/windows/reward_receive_window.h"
#include "ui/windows/ui_service.h"

namespace game::purchases {
namespace {

// What the player has just been given lies above the screen to which he goes on.
void HideReceivedRewards() {
  const auto rewards = UIServiceCritical::FindTopWindow([](const UIWindowCritical& window) {
    return window.Shown().value_or(false) && const_cast<UIWindowCritical&>(window).As<IRewardReceiveWindow>();
  });
  if (rewards) rewards->Hide(false).Forget();
}

}  // namespace

void ExchangeCurrencyWindow::OnAwake() {
  _confirm->Clicked.Subscribe(this, &ExchangeCurrencyWindow::Confirm);
  _cancel->Clicked.Subscribe(this, &ExchangeCurrencyWindow::InvokeBackButton);
}

Task<> ExchangeCurrencyWindow::OnBeforeShow() {
  _confirmed = false;
  SetText(_gainAmount, _model.GainAmount);
  SetText(_spendAmount, _model.ConsumeAmount);
  return CompletedTask();
}

void ExchangeCurrencyWindow::Confirm() {
  if (!std::exchange(_confirmed, true)) UIService::CloseWindow<ExchangeCurrencyWindow>(true).Forget();
}

void ExchangeCurrencyWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_gainAmount", _gainAmount);
  fields("_spendAmount", _spendAmount);
  fields("_confirm", _confirm);
  fields("_cancel", _cancel);
}

void CurrencyItemView::Init(std::shared_ptr<const Item> shopItem, std::shared_ptr<const game::Item> reward,
                            std::function<void(std::shared_ptr<const Item>)> itemClicked) {
  _shopItem = std::move(shopItem);
  _itemClicked = std::move(itemClicked);
  _goods->SetLook(VisualConfigProvider::ShopItemResourceConfig().Get(_shopItem->visualType));
  _goods->SetAmountIcon(VisualConfigUtils::GetAmountIcon(*reward));
  _goods->SetAmount(ToShortString(reward->Amount));
  _goods->SetFlags(*_shopItem);
  _goods->SetGlowing(false);
  _goodsPrice->Init(_shopItem, [this](bool isWaiting) { _button->SetInteractable(!isWaiting); });
}

void CurrencyItemView::OnItemClicked() {
  AudioExtensions::PlayOneShot("event:/META/Shopping", {});
  if (_itemClicked) _itemClicked(_shopItem);
}

void CurrencyItemView::Visit(Fields& fields) {
  fields("_goods", _goods, ".");
  fields("_goodsPrice", _goodsPrice);
  fields("_button", _button);
}

Task<> BuyCurrencyWindow::OnBeforeShow() {
  _notEnoughAmountText->SetText(ToShortString(_model->Amount));
  const auto texts = std::ranges::find(_currencyViewData, _model->CurrencyId, &CurrencyViewData::CurrencyId);
  if (texts != _currencyViewData.end()) {
    _titleText->SetText(Translate(texts->TitleLocale));
    _descriptionText->SetText(Translate(texts->DescriptionLocale));
  }
  VisualConfigUtils::ApplyAmountIcon(VisualConfigUtils::CurrencyIdToAmountIcon(_model->CurrencyId), _icon);
  CreateSlots();
  return CompletedTask();
}

void BuyCurrencyWindow::CreateSlots() {
  constexpr std::size_t kMaxItemsCount = 6;
  _pool->ReleaseMany(_packs);
  auto packs = PacksOf(_model->CurrencyId);
  if (packs.size() > kMaxItemsCount) packs.resize(kMaxItemsCount);
  StableSortBy(packs, [](const BankPack& pack) { return -pack.reward->Amount; });
  Ref<CurrencyItemView> selected;
  for (const auto& [item, reward] : packs) {
    const auto& view = _packs.emplace_back(_pool->GetOrCreate(_list));
    view->Init(item, reward, [this](const ShopItem& clicked) { HandleItemClicked(clicked); });
    if (!selected || reward->Amount >= _model->Amount) selected = view;
  }
  if (selected) selected->SetSelectedState(true);
}

void BuyCurrencyWindow::HandleItemClicked(const ShopItem& item) {
  if (item->productId.empty() && !MetaServer::Profile()->IsEnoughCurrency(item->priceCurrency, item->priceAmount)) {
    _model->PurchaseSuccess = false;
    GoToShop().Forget();
  } else {
    BuyItem(item).Forget();
  }
}

Task<> BuyCurrencyWindow::GoToShop() {
  const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  co_await UIService::CloseWindow<BuyCurrencyWindow>(true);
  GlobalServices::Get<IStateSwitcher>()->GoToShop(ShopGroup::Bank, "", NavigationType::shards, "currency_hard");
}

Task<> BuyCurrencyWindow::BuyItem(ShopItem item) {
  const auto turn = _purchase.TryEnter();
  if (!turn) co_return;
  // The player may leave before the store answers: then there is no window to close any more.
  const auto model = _model;
  PurchaseResult result{};
  if (item->productId.empty()) {
    const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    const auto purchased = co_await MetaServer::Purchase(item->id, "", 1);
    result = purchased.result;
    TellOfPurchase(purchased);
  } else {
    auto [outcome, reveal] = co_await GlobalServices::Get<IIAPPurchaser>()->Purchase({item->id}, item->productId, {});
    result = outcome;
    // The pack came by mail. Its reveal is shown now, and not at the next start, when the currency may be spent.
    if (result == PurchaseResult::Success && reveal && reveal != StateMachineInstruction::None)
      co_await GlobalServices::Get<IStateRunner>()->RunControllerToDispose(std::move(reveal));
  }
  if (model->IsEnoughToBuy()) HideReceivedRewards();
  model->PurchaseSuccess = result == PurchaseResult::Success;
  if (model->PurchaseSuccess && Shown() && _model == model) co_await UIService::CloseWindow<BuyCurrencyWindow>(true);
}

void BuyCurrencyWindow::CurrencyViewData::Visit(Fields& fields) {
  fields("CurrencyId", CurrencyId);
  fields("TitleLocale", TitleLocale);
  fields("DescriptionLocale", DescriptionLocale);
}

void BuyCurrencyWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_titleText", _titleText);
  fields("_descriptionText", _descriptionText);
  fields("_icon", _icon);
  fields("_notEnoughAmountText", _notEnoughAmountText);
  fields("_pool", _pool);
  fields("_list", _list);
  fields("_currencyViewData", _currencyViewData);
}

}  // namespace game::purchases
