/*
 * Fills the offer slots of the shop and the lobby, keeps price, quantity and timer current, and
 * starts the purchase. OfferSlotBase::Initialize does the common part, calls InitializeInternal
 * for what a kind of slot adds, and shows the slot only when the background is there too. A
 * filling can be cancelled while it waits, so the token is tested after each wait before the slot
 * is touched. The big slot buys by itself and calls Purchased when its offer is done with, while
 * the battle pass and lobby slots raise OnShowOfferClick to have the offer shown.
 */
#include "features/shop/offer_slots.h"

#include <algorithm>
#include <cmath>

#include "features/purchases/sales.h"
#include "features/shop/buy_shop_item.h"
#include "features/shop/offer_purchaser.h"
#include "features/shop/offer_watch_ads_button.h"
#include "features/shop/shop_window.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/storage/player_prefs_wrap.h"
#include "framework/utils/display_text.h"
#include "meta/items/item_parser.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/player_keys.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/pointer.h"
#include "protomodel/accumulatedad/ad.proto.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/items.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/offer.h"
#include "telemetry/analytics/product_prices.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/visual/item_looks.h"
#include "ui/windows/ui_service.h"

namespace game::shop {
namespace {

using protomodel::shop::OfferVisualization;

const LoggerOf<OfferSlotBase> s_log;

// Made anew at each use, so the key belongs to whoever is the player at that moment. It reads
// false until it is first set.
PlayerPrefsWrapBool HasOpenedBanner() { return {KeyOfPlayer("BannerOfferOpened"), false, nullptr, true}; }

// A lootbox stands for itself, and a list for the first thing in it.
Items ParseToken(const std::string& token) {
  const auto config = MetaServer::Config();
  const auto& list = config->itemsLists.Get(token);
  if (!list || list->items.empty()) return ItemParser::Parse(token, *config);
  const auto& first = *list->items.front();
  // The first entry is written as a token of its own, with its smallest amount: an id of gems with
  // a min of 50 is parsed as gems#50.
  return ItemParser::Parse(Format("{0}#{1}", first.id, first.min), *config);
}

}  // namespace

Task<> OfferSlotBase::Initialize(std::shared_ptr<IAssetProvider> assets, OfferPtr offer) {
  const auto filling = _filling.Begin(DestroyToken());
  HideUntilFilled();
  // A press begun on the previous offer must not end as a click on this one.
  PointerInput::ForgetPress(GetGameObject());
  // OnFrame and LeaveIfOver use the offer only while this is true, so it stays false until the new
  // offer is completely in place.
  _initialized = false;
  _offer = std::move(offer);
  _offerConfig = MetaServer::Config()->GetOfferConfig(_offer->id);
  if (!_offerConfig) {
    // Without a configuration there is no title or background to show, so the slot stays hidden
    // and uninitialised.
    GetGameObject()->SetActive(false);
    co_return s_log.Error("Offer config not found for offer id={0}", _offer->id);
  }
  _title->SetTerm(TitleTerm());
  SetDiscount();
  co_await InitializeInternal();
  // After a cancelled wait _offer may be null or belong to another filling, so nothing below may
  // run.
  if (filling.IsCancelled()) co_return;
  co_await LoadBackground(assets, filling);
  if (filling.IsCancelled()) co_return;
  _initialized = true;
  GetGameObject()->SetActive(true);
  _offerTimerPlate->SetTime(*_offer);
}

void OfferSlotBase::DeInitialize() {
  // Cancelled before the pointers are cleared, so an Initialize that is still waiting stops at its
  // next test and doesn't use them.
  _filling.Cancel();
  _offer = nullptr;
  _offerConfig = nullptr;
  _initialized = false;
}

// Without an offer this is empty, so the comparisons in BuyOffer don't match once the slot has
// been cleared.
std::string OfferSlotBase::OfferId() const { return _offer ? std::string(_offer->id) : ""; }
std::string OfferSlotBase::TitleTerm() const { return _offerConfig->Title(); }
std::string OfferSlotBase::BackgroundKey() const { return _offerConfig->Back(); }

void OfferSlotBase::OnFrame() {
  if (_initialized) _offerTimerPlate->UpdateTimer(GameTime::Delta(), *_offer);
}

Task<> OfferSlotBase::LoadBackground(std::shared_ptr<IAssetProvider> assets, CancellationToken token) {
  if (!_background) co_return;
  // Remembered once, before the first replacement. Later offers without a picture, or whose
  // picture doesn't load, get this one back instead of the previous offer's.
  if (!_usualBackground) _usualBackground = _background->GetSprite();
  const auto key = BackgroundKey();
  const auto own = key.empty() ? nullptr : co_await VisualConfigUtils::LoadAddressedSprite(assets, key, token);
  // The slot may have passed to another offer while the picture loaded, and must not get this
  // one's background then.
  if (!token.IsCancelled()) _background->SetSprite(own ? own : *_usualBackground);
}

void OfferSlotBase::SetDiscount() {
  if (!_discountPlate) return;
  // A discount wins over a bonus: with 30 and 20 the plate shows only the 30. With neither it is
  // hidden, since the slot may have held an offer that had one.
  if (_offer->discountPercent >= 1)
    _discountPlate->SetDiscount(_offer->discountPercent, true).SetActive(true);
  else if (_offer->bonusPercent >= 1)
    _discountPlate->SetBonus(_offer->bonusPercent).SetActive(true);
  else
    _discountPlate->SetActive(false);
}

void OfferSlotBase::ShowOffer(const char* placement, Type source) {
  if (_offer) OnShowOfferClick.Raise(OfferWrappedData{.Model = _offer, .Placement = placement, .Source = source});
}

void OfferSlotBase::Visit(Fields& fields) {
  fields("_title", _title);
  fields("_offerTimerPlate", _offerTimerPlate);
  fields("_background", _background, "");
  fields("_discountPlate", _discountPlate, "");
}

void ShopBigStandardOfferSlot::OnWake() {
  _buyButton->ClickedAsync.Subscribe(this, &ShopBigStandardOfferSlot::BuyOffer);
  // An offer refused at the ads button leaves the slot the same way as one that was bought.
  _watchAdsButton->OfferRefused.Subscribe(this, &ShopBigStandardOfferSlot::Purchased);
  if (_infoButton) _infoButton->Clicked.Subscribe(this, &ShopBigStandardOfferSlot::OpenInfo);
  // The store's prices may arrive after the slot was filled. UpdateOfferPrice then shows the price
  // and unlocks the button.
  GlobalServices::Get<IapEventBus>()->Subscribe<IAPUpdatedEvent>(this, [this](const auto&) { UpdateOfferPrice(); });
  _onProfile = FollowProfile(this, [this] {
    // The offer may be missing from the configuration now in use, and then there is no price to
    // read. Whether the slot must go is asked in either case.
    if (MetaServer::Config()->GetOfferConfig(OfferId())) UpdateOfferPrice();
    LeaveIfOver();
  });
}

void ShopBigStandardOfferSlot::OnFrame() {
  OfferSlotBase::OnFrame();
  // The simple look at the clock is made in each frame, and the full question whether the offer is
  // still sold only once its time is up.
  if (IsInitialized() && GetOffer()->HasEnded(protomodel::SynchronizedNow())) LeaveIfOver();
}

// Its own window would only refuse it. What the player has begun to pay for ends by itself.
void ShopBigStandardOfferSlot::LeaveIfOver() const {
  // Nothing is lost by skipping a busy purchase: BuyOffer asks the same question itself when a
  // payment fails.
  if (IsInitialized() && !_purchase.IsBusy() && !_watchAdsButton->IsWatching() &&
      !purchases::IsStillOffered(*GetOffer()))
    Purchased();
}

Task<> ShopBigStandardOfferSlot::InitializeInternal() {
  if (_description) _description->SetTerm(OfferConfig()->SubTitle());
  SetVisible(_infoButton, OfferConfig()->Visualization() != OfferVisualization::Popup);
  SetQuantity();
  UpdateOfferPrice();
  UpdateWatchAdsButton();
  // Returned and not dropped, so Initialize keeps the slot hidden until the cards are filled.
  return CreateRewardsAsync();
}

void ShopBigStandardOfferSlot::Update(OfferPtr offer) {
  // The base goes first, because the refreshes below read the offer through it. The reward cards
  // are not rebuilt here.
  OfferSlotBase::Update(std::move(offer));
  SetQuantity();
  UpdateWatchAdsButton();
}

Items ShopBigStandardOfferSlot::GetRewards() const {
  Items items;
  // TakePart shortens the list by one token each time, which is what ends the loop: a,b,c gives
  // three rounds. Each token adds at most one item, and one that parses to nothing is left out.
  for (std::string_view tokens = GetOffer()->reward; !tokens.empty();)
    if (const auto parsed = ParseToken(std::string(TakePart(tokens, ','))); !parsed.empty())
      items.push_back(parsed.front());
  return ItemParser::MergeItems(items, *MetaServer::Config());
}

Task<> ShopBigStandardOfferSlot::CreateRewardsAsync() {
  _cardsPool->ReleaseMany(_cardInstances);
  std::vector<Task<>> fillings;
  const auto rewards = GetRewards();
  // The place depends on the number of cards after merging, which may be smaller than the number
  // of tokens.
  const auto place = PlaceForCards(static_cast<int>(rewards.size()));
  for (const auto& item : rewards) {
    const auto& card = _cardInstances.emplace_back(_cardsPool->GetOrCreate(place));
    fillings.push_back(card->InitializeAsync(item));
  }
  // The slot counts as filled only when the last card is, so the fillings are collected above and
  // each is waited for here.
  for (const auto& filling : fillings) co_await filling.Ended();
}

Ref<Transform> ShopBigStandardOfferSlot::PlaceForCards(int count) {
  // A layout without the two-row grid keeps its single row, however many cards there are.
  const bool areMany = _cardsInTwoRows && count > _mostInARow;
  SetVisible(_cardsContainer, !areMany);
  SetVisible(_cardsInTwoRows, areMany);
  for (const auto& part : _replaced) part->SetActive(!areMany);
  if (!areMany) return _cardsContainer;
  // Remembered before the grid is first narrowed. Read later, it would be the narrowed size, and
  // the cards could never grow back for a smaller offer.
  if (!_largestCard) _largestCard = _cardsInTwoRows->CellSize();
  // Rounded up, so 7 cards take 4 columns: four above and three below.
  const auto columns = static_cast<float>((count + 1) / 2);
  const auto gap = _cardsInTwoRows->Spacing().x;
  const auto room = _cardsInTwoRows->GetComponent<RectTransform>()->Size().x;
  // Columns have one gap fewer than their number, hence the gap added to the room and taken off
  // each share. With a room of 630, a gap of 10 and 4 columns, a card gets 640 / 4 - 10 = 150, and
  // 4 * 150 + 3 * 10 is 630 again. The cards never become wider than the largest size, and their
  // height stays.
  _cardsInTwoRows->SetCellSize({std::min(_largestCard->x, (room + gap) / columns - gap), _largestCard->y});
  return _cardsInTwoRows->GetTransform();
}

void ShopBigStandardOfferSlot::SetQuantity() {
  if (!_quantityPlate) return;
  const int bought = MetaServer::Profile()->purchasedOfferAmountById.Get(OfferId());
  // With a quantity of 3 and 1 bought the plate shows 2. If more were bought than the
  // configuration now allows, it shows 0 and not a negative number.
  _quantityPlate->SetValue(std::max(OfferConfig()->Quantity() - bought, 0));
}

void ShopBigStandardOfferSlot::UpdateOfferPrice() {
  if (!OfferConfig()) return;  // There is no offer, or a release has taken it away as it was about to be shown.
  const auto setPrevious = [&](const std::string& text) {
    SetVisible(_previousPriceHolder, !text.empty());
    if (_previousPrice) _previousPrice->SetText(text);
  };
  const auto& offer = *GetOffer();
  if (offer.productId.empty()) {
    const auto part = MetaServer::Config()->subOffers.Get(OfferConfig()->SubOfferId().value_or("")).OrEmpty();
    const bool hasPrice = part.firstPriceAmountInt > 0;
    // A price in a game currency needs no answer from the store, so the button is free at once. It
    // has to be said here because the slot may have held a store offer that was still locked.
    _isLocked = false;
    _priceLoading->SetActive(false);
    _totalPrice->GetGameObject()->SetActive(true);
    _totalPrice->SetText(hasPrice ? ToShortString(part.firstPriceAmountInt) : Translate("Shop/FREE"));
    SetVisible(_currencyIcon, hasPrice);
    if (_currencyIcon && hasPrice)
      VisualConfigUtils::ApplyAmountIcon(VisualConfigUtils::CurrencyIdToAmountIcon(part.firstCurrencyId),
                                         _currencyIcon);
    return setPrevious("");
  }
  const auto price = GlobalServices::Get<IProductPrices>()->GetConfigProductPrice(offer.productId);
  // Until the store has given its own price, the loading sign stands in its place and BuyOffer
  // refuses the tap.
  _isLocked = !price.isFromStore;
  _priceLoading->SetActive(_isLocked);
  _totalPrice->GetGameObject()->SetActive(!_isLocked);
  _totalPrice->SetText(price.text);
  SetVisible(_currencyIcon, false);
  // The earlier price is worked out from the discount, so an offer with a bonus shows none.
  setPrevious(offer.bonusPercent == 0 ? PriceBefore(price, offer.discountPercent) : "");
}

void ShopBigStandardOfferSlot::UpdateWatchAdsButton() {
  const auto part = OfferConfig()->SubOfferId().value_or("");
  // An offer that asks for at least one ad gets the ads button in place of the buy button, so only
  // one of the two is ever visible.
  const bool isForAds = MetaServer::Config()->subOffers.Get(part).OrEmpty().adConfig.OrEmpty().adAmount > 0;
  _buyButton->GetGameObject()->SetActive(!isForAds);
  _watchAdsButton->GetGameObject()->SetActive(isForAds);
  if (isForAds) _watchAdsButton->Initialize(GetOffer(), part);
}

Task<> ShopBigStandardOfferSlot::BuyOffer() {
  // Held to the end of the method, past the reveal and the last delay. This also keeps LeaveIfOver
  // from taking the slot away during the payment.
  const auto turn = _purchase.TryEnter();
  if (!turn || _isLocked || !GetOffer()) co_return;
  // A share of its own, since the slot may be cleared or given another offer while the player
  // pays.
  const auto offer = GetOffer();
  auto [result, next] = co_await PurchaseOffer(offer, Type::Of<ShopUIWindow>());
  // AlreadyApplied counts as bought, so the slot goes then too. Any other result keeps it, unless
  // the offer is over.
  if (result != PurchaseResult::Success && result != PurchaseResult::AlreadyApplied) {
    // An offer that is over has nothing to sell any more: its own window would only refuse it again.
    if (OfferId() == std::string(offer->id) && !purchases::IsStillOffered(*offer)) Purchased();
    co_return;
  }
  // The reveal comes first: a window that is closing can't lead to it any more.
  std::weak_ptr<StateMachineInstruction> reveal;
  if (next && next != StateMachineInstruction::None) {
    // Taken before the instruction is moved away, and weak so that it doesn't keep it alive
    // itself. Without a reveal the pointer is empty and counts as expired, so the wait below ends
    // at once.
    reveal = next;
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToReveal(std::move(next));
  }
  // The slot may have been given another offer while the player paid: then nothing of this one's is to be closed.
  if (OfferId() == std::string(offer->id)) Purchased();
  // The button stays locked until the reveal is over, or a player who sees nothing happen would press it again. The
  // reveal's instruction is destroyed with it, by a click that may be the first half of a double one.
  co_await WaitUntil([reveal] { return reveal.expired(); });
  co_await Delay(kDoubleClick);
}

void ShopBigStandardOfferSlot::OpenInfo() {
  ShowOffer(AnalyticConstants::shopBigOfferSlotPlacement, Type::Of<ShopUIWindow>());
}

void ShopBigStandardOfferSlot::Visit(Fields& fields) {
  OfferSlotBase::Visit(fields);
  fields("_description", _description, "");
  fields("_quantityPlate", _quantityPlate, "");
  fields("_infoButton", _infoButton, "");
  fields("_previousPriceHolder", _previousPriceHolder, "");
  fields("_previousPrice", _previousPrice, "");
  fields("_buyButton", _buyButton);
  fields("_totalPrice", _totalPrice);
  fields("_currencyIcon", _currencyIcon, "");
  fields("_priceLoading", _priceLoading);
  fields("_watchAdsButton", _watchAdsButton);
  fields("_cardsPool", _cardsPool);
  fields("_cardsContainer", _cardsContainer);
  fields("_cardsInTwoRows", _cardsInTwoRows, "");
  fields("_replaced", _replaced);
  fields("_mostInARow", _mostInARow);
}

// Nothing is paid for here: the tap only asks for the offer's window. The finished task is there
// because the buy button's handler is asynchronous.
Task<> ShopBattlePassOfferSlot::BuyOffer() {
  ShowOffer(AnalyticConstants::shopBigOfferSlotPlacement, Type::Of<ShopUIWindow>());
  return CompletedTask();
}

void SmallLobbyOfferSlot::OnWake() { _info->Clicked.Subscribe(this, &SmallLobbyOfferSlot::ShowOfferWindow); }

// Initialize calls this and BackgroundKey once the configuration is set. An offer without texts or
// pictures for the banner falls back to those of the shop.
std::string SmallLobbyOfferSlot::TitleTerm() const {
  return OfferConfig()->BannerTitle().empty() ? OfferSlotBase::TitleTerm() : std::string(OfferConfig()->BannerTitle());
}
std::string SmallLobbyOfferSlot::BackgroundKey() const {
  return OfferConfig()->BannerBack().empty() ? OfferSlotBase::BackgroundKey()
                                             : std::string(OfferConfig()->BannerBack());
}

void SmallLobbyOfferSlot::SetSelected(bool isSelected) { _selectionMark->SetActive(isSelected); }

Task<> SmallLobbyOfferSlot::RunChangeAnimation(std::function<void()> change) {
  // A slot that isn't visible returns here without calling change, so a caller that needs the
  // change has to make it in another way.
  if (!IsActiveAndEnabled()) co_return;
  _isAnimating = true;
  // Resets the flag on each way out, also when a wait is broken off. The slot may be destroyed by
  // then, so it is reached through a Ref that is tested first.
  const Subscription end([slot = Ref<SmallLobbyOfferSlot>(this)] {
    if (slot) slot->_isAnimating = false;
  });
  const auto fade = [&](float from, float to, float seconds) -> Task<> {
    const auto start = GameTime::Now();
    // The part follows the clock and not the number of frames: 0.05 seconds into a fade of 0.2 it
    // is 0.25, and a fade from 1 to 0 stands at 0.75.
    for (float part = 0; part < 1; part = static_cast<float>(GameTime::Now() - start) / seconds) {
      _canvasGroup->SetAlpha(from + (to - from) * part);
      co_await NextFrame(DestroyToken());
    }
    // The last frame rarely falls exactly on the end, so the final value is set outright. Without
    // this the slot could stay slightly transparent.
    _canvasGroup->SetAlpha(to);
  };
  co_await fade(1, 0, _hideTime);
  // The contents change while the slot is invisible, and they get one frame like that before they
  // fade in.
  change();
  co_await NextFrame(DestroyToken());
  co_await fade(0, 1, _showTime);
}

void SmallLobbyOfferSlot::ShowOfferWindow() {
  if (!HasOpenedBanner()) {
    // The flag is stored for the player, so the event is sent for the first opening only. The
    // window is asked for each time.
    HasOpenedBanner().SetValue(true);
    ZellAnalytics::EngagementEvent("clickSpecialOffer");
  }
  ShowOffer(AnalyticConstants::smallLobbyOfferSlotPlacement, UIService::GetCurrentWindowType());
}

void SmallLobbyOfferSlot::Visit(Fields& fields) {
  OfferSlotBase::Visit(fields);
  fields("_info", _info, ".");
  fields("_canvasGroup", _canvasGroup, ".");
  fields("_selectionMark", _selectionMark);
  fields("_showTime", _showTime);
  fields("_hideTime", _hideTime);
}

}  // namespace game::shop
