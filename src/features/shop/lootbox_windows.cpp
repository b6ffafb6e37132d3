#include "features/shop/lootbox_windows.h"

#include <algorithm>
#include <random>

#include "features/purchases/drop_chances.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/core/random.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "services/audio/audio_extensions.h"
#include "services/guidance/game_triggers.h"
#include "ui/popups/await_answer.h"
#include "ui/popups/popup_message.h"
#include "ui/routes/purchases.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/ui_service.h"

namespace game::shop {

Task<> PopupLootboxInfoUIWindow::Open(ShopItem shopItem, OnShowRewards onShowRewards,
                                      std::shared_ptr<ICurrencyRefillService> refill) {
  return UIService::OpenFilled<PopupLootboxInfoUIWindow>([=](auto& window) {
    window._shopItem = shopItem;
    window._onShowRewards = onShowRewards;
    window._refill = refill;
  });
}

void PopupLootboxInfoUIWindow::OnAwake() {
  _buySingle->ClickedAsync.Subscribe(this, &PopupLootboxInfoUIWindow::BuyOne);
  _buyMultiple->ClickedAsync.Subscribe(this, &PopupLootboxInfoUIWindow::BuySeveral);
  _infoButton->Clicked.Subscribe(this, &PopupLootboxInfoUIWindow::OpenContents);
}

Task<> PopupLootboxInfoUIWindow::OnBeforeShow() {
  auto& look = VisualConfigProvider::ShopItemResourceConfig().Get(_shopItem->visualType);
  _headerText->SetTerm(look.PopupHeaderLocKey);
  ShowLeague();
  if (_dropPreview) _dropPreview->Initialize(*_shopItem);
  const int count = MetaServer::Config()->dailyOffersSettings.OrEmpty().lootboxBuyMultipleCount;
  _singleCost->Set(_shopItem->priceCurrency, _shopItem->priceAmount);
  _multipleCost->Set(_shopItem->priceCurrency, static_cast<double>(_shopItem->priceAmount) * count);
  _multipleCollectText->SetText(TranslateWith(_multipleCollectLocKey, count));
  _popupDescription->SetText(TranslateWith(_popupDescriptionLocKey, count));
  return ShowWhenLoaded(_goodsArtImage, look.LoadPopupBackgroundAsync());
}

void PopupLootboxInfoUIWindow::ShowLeague() {
  const auto league = MetaServer::Profile()->League(*MetaServer::Config());
  auto* const look = league ? VisualConfigProvider::LeagueResourcesConfig().TryGet(league->id) : nullptr;
  if (!look) return;
  _leagueName->SetTerm(look->NameLoc);
  _leagueIcon->SetSprite(look->LoadIcon());
}

Task<> PopupLootboxInfoUIWindow::BuySeveral() {
  return Buy(MetaServer::Config()->dailyOffersSettings.OrEmpty().lootboxBuyMultipleCount);
}

Task<> PopupLootboxInfoUIWindow::Buy(int count) {
  const auto turn = _purchase.TryEnter();
  if (!turn) co_return;
  const auto item = _shopItem;
  const auto onShowRewards = _onShowRewards;
  AudioExtensions::PlayOneShot("event:/META/Shopping", {});
  const auto price = std::int64_t{item->priceAmount} * count;
  if (price > INT32_MAX ||
      !CanPay(co_await _refill->CheckAndRefill(item->priceCurrency, static_cast<int>(price), true)))
    co_return;
  const auto purchased = co_await AwaitAnswer([&] { return MetaServer::Purchase(item->id, "", count); });
  if (HasWorked(purchased)) onShowRewards(item, purchased.items);
  if (count == 1) ReportButtonClick(UIElementId::WidgetLootboxPopupBuy1Button);
}

void PopupLootboxInfoUIWindow::OpenContents() { ShopSlotInfoUIWindow::Open(_shopItem->reward); }

void PopupLootboxInfoUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_buySingle", _buySingle);
  fields("_buyMultiple", _buyMultiple);
  fields("_infoButton", _infoButton);
  fields("_headerText", _headerText);
  fields("_goodsArtImage", _goodsArtImage);
  fields("_dropPreview", _dropPreview, "");
  fields("_leagueIcon", _leagueIcon);
  fields("_leagueName", _leagueName);
  fields("_singleCost", _singleCost);
  fields("_multipleCost", _multipleCost);
  fields("_multipleCollectText", _multipleCollectText);
  fields("_popupDescription", _popupDescription);
  fields("_multipleCollectLocKey", _multipleCollectLocKey);
  fields("_popupDescriptionLocKey", _popupDescriptionLocKey);
}

void ShopSlotInfoUIWindow::Open(const std::string& reward) {
  UIService::OpenFilled<ShopSlotInfoUIWindow>([reward](auto& window) { window._reward = reward; }).Forget();
}

void ShopSlotInfoUIWindow::OnAwake() { _infoButton->Clicked.Subscribe(this, &ShopSlotInfoUIWindow::Explain); }

Task<> ShopSlotInfoUIWindow::OnBeforeShow() {
  _cardsPool->ReleaseMany(_cardsInstances);
  auto entries = purchases::ChanceGetter::GetChanceCollection(_reward);
  const int most = MetaServer::Config()->common.OrEmpty().maxItemsToPreview;
  if (most >= 0 && std::cmp_less(most, entries.size())) {
    std::ranges::shuffle(entries, Random());
    entries.erase(entries.begin() + most, entries.end());
  }
  purchases::SortForDisplay(entries, MetaServer::Profile()->SelectedNation());
  for (const auto& entry : entries)
    _cardsInstances.emplace_back(_cardsPool->GetOrCreate(_cardContainer))->Initialize(entry, true);
  return CompletedTask();
}

void ShopSlotInfoUIWindow::Explain() {
  Tell({Translate("Shop/LOOTBOX_CONTAIN_HEADER"), Translate("Shop/LOOTBOX_CONTAIN_INFO"),
        Translate("UnitInfoScreen/UNDERSTAND_BUTTON")})
      .Forget();
}

void ShopSlotInfoUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_cardsPool", _cardsPool);
  fields("_cardContainer", _cardContainer);
  fields("_infoButton", _infoButton);
}

}  // namespace game::shop
