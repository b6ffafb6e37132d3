/*
 * Runs the window that asks for a purchase or tells the player what is lacking. Init and the
 * ShowNotEnough methods all end in ShowState, which stores the callback for yes, switches between
 * the two halves of the window and ties it to the current screen and to the caller's purpose. A
 * tap, or the end of either tie, then leads to Answer or Withdraw, and both empty _onYes before
 * they hide the window, so one showing runs its callback at most once. The free functions at the
 * top are what yes does when money is short.
 */
#include "features/shop/confirm_purchase.h"

#include "features/shop/shop_window.h"
#include "framework/locators/global_services.h"
#include "platform/localisation/localisation.h"
#include "protomodel/shop/shop.proto.h"
#include "services/guidance/game_triggers.h"
#include "ui/items/amounts.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/screens/window_buttons.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

// Closes what lies above the shop. Without a shop below, the shop is opened.
Task<> SwitchToBankOnNotEnoughCurrency() {
  while (UIService::TryGetCurrentWindow() && !UIService::IsWindowCurrent<shop::ShopUIWindow>()) {
    const auto before = UIService::GetCurrentWindowType();
    // Asked again in each round, as the shop may have gone while the window above it was closing.
    if (!shop::ShopUIWindow::IsOpen()) break;
    co_await UIService::CloseWindow(before, true);
    // A window that is still there after the request would keep this loop going forever, so the
    // shop is then reached through the state switcher below.
    if (UIService::GetCurrentWindowType() == before) break;
  }
  if (UIService::IsWindowCurrent<shop::ShopUIWindow>())
    UIService::TryGetLoadedWindow<shop::ShopUIWindow>()->ScrollToGroup(ShopGroup::Bank, false,
                                                                       NavigationType::notEnoughCurrency);
  else
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToShop(ShopGroup::Bank, "", NavigationType::notEnoughCurrency, "");
}

Task<> OpenShopOnBankClick() {
  if (UIServiceUtils::IsPlayerInTeamAtHub()) {
    co_await UIServiceUtils::OpenDeniedPlayerInTeamPopup();
    co_return;
  }
  // The waiting screen hides when this variable goes out of scope, after the switch to the shop
  // has been asked for.
  const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToShop(ShopGroup::Bank, "", NavigationType::notEnoughCurrency, "");
}

}  // namespace

void UIConfirmShopItemPurchase::OnWake() {
  _yesButton->Clicked.Subscribe(this, &UIConfirmShopItemPurchase::Answer);
  _noButton->Clicked.Subscribe(this, &UIConfirmShopItemPurchase::Close);
}

void UIConfirmShopItemPurchase::Init(ShopItem shopItem, const std::string& name, OnYes onYes,
                                     const CancellationToken& purpose) {
  _slotPrice->Init(shopItem);
  // The description stays empty because ShowState sets it only for the half that says something is
  // lacking. This half has _desc, set below.
  ShowState(true, "Shop/CONFIRM_PURCHASE", "", std::move(onYes), purpose);
  _desc->SetText(TranslateWith("Shop/BUY_ITEM", "<b>" + name + "</b>"));
}

void UIConfirmShopItemPurchase::ShowNotEnoughMoneyState(bool isInsideShop, const CancellationToken& purpose) {
  // OnYes returns nothing, so the way to the shop runs on by itself, and Answer hides this window
  // without waiting for it.
  ShowState(
      false, "UnitInfoScreen/NOT_ENOUGH_MONEY_HEADER", "Shop/NOT_ENOUGH_MONEY",
      [isInsideShop] { (isInsideShop ? SwitchToBankOnNotEnoughCurrency() : OpenShopOnBankClick()).Forget(); }, purpose);
}

void UIConfirmShopItemPurchase::ShowNotEnoughShardsState(OnYes onYes) {
  ShowState(false, "Shop/NOT_ENOUGH_SHARDS_HEADER", "Shop/NOT_ENOUGH_SHARDS", std::move(onYes));
}

void UIConfirmShopItemPurchase::ShowNotEnoughGeneralShardsState(const std::string& shardId, OnYes onYes) {
  ShowNotEnoughShardsState(std::move(onYes));
  // This has to follow the call above: ShowState turns the soft currency counter on and the shards
  // counter off, and would undo these lines.
  _softCurrencyCounter->SetActive(false);
  _generalShardsCounter->Initialize(shardId);
  _generalShardsCounter->GetGameObject()->SetActive(true);
}

void UIConfirmShopItemPurchase::ShowState(bool isEnough, std::string_view header, std::string_view description,
                                          OnYes onYes, const CancellationToken& purpose) {
  // A missing callback becomes one that does nothing, because null in _onYes means that the player
  // has answered. Without this, yes would not even close the window.
  _onYes = onYes ? std::move(onYes) : OnYes([] {});
  _untilLeft = UIService::UntilLeft().Register([this] { Withdraw(); });
  // Both registrations are replaced at each showing, so the purpose of an earlier question can't
  // withdraw this one.
  _untilOver = purpose.Register([this] { Withdraw(); });
  _header->SetTerm(std::string(header));
  if (!isEnough) _notEnoughtDescription->SetTerm(std::string(description));
  _haveEnoughMoney->SetActive(isEnough);
  _haveNotEnoughMoney->SetActive(!isEnough);
  // The same window serves all the cases, so the counters go back to the usual choice in case the
  // last showing was about general shards.
  _softCurrencyCounter->SetActive(true);
  _generalShardsCounter->GetGameObject()->SetActive(false);
}

// The second of two quick taps finds nothing left to do.
void UIConfirmShopItemPurchase::Answer() {
  const auto onYes = std::exchange(_onYes, nullptr);
  if (!onYes) return;
  // The purpose is let go before the callback runs, because the callback may bring about its end,
  // and Withdraw would then run in the middle of the answer.
  _untilOver.End();
  onYes();
  ReportButtonClick(UIElementId::ConfirmPurchase_Ok);
  UIServiceCritical::Hide<ConfirmPurchaseUIWindow>(true).Forget();
}

void UIConfirmShopItemPurchase::Close() {
  Withdraw();
  ReportButtonClick(UIElementId::ConfirmPurchase_Cancel);
}

void UIConfirmShopItemPurchase::Withdraw() {
  // Emptied before the hiding starts, so a tap on yes while the window is still going away finds
  // no callback and buys nothing.
  _onYes = nullptr;
  UIServiceCritical::Hide<ConfirmPurchaseUIWindow>(true).Forget();
}

void UIConfirmShopItemPurchase::Visit(Fields& fields) {
  fields("_yesButton", _yesButton);
  fields("_noButton", _noButton);
  fields("_header", _header);
  fields("_desc", _desc);
  fields("_slotPrice", _slotPrice);
  fields("_notEnoughtDescription", _notEnoughtDescription);
  fields("_haveEnoughMoney", _haveEnoughMoney);
  fields("_haveNotEnoughMoney", _haveNotEnoughMoney);
  fields("_generalShardsCounter", _generalShardsCounter);
  fields("_softCurrencyCounter", _softCurrencyCounter);
}

}  // namespace game
