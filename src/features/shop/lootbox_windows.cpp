/*
 * Shows the popup of a lootbox, sells one or several from it and opens a second window with what
 * may drop. The window classes only fill their widgets and pass clicks on, while their overlay
 * states fetch the data in Prepare and listen to those events. PopupLootboxInfoState keeps the
 * item for sale in _lootbox; each change of the profile leads to Follow, which redraws the popup
 * or ends it, and Buy runs a payment and then calls Follow itself. RegisterLootboxWindows makes
 * the classes and states known, which has to come before a window is opened.
 */
#include "features/shop/lootbox_windows.h"

#include <algorithm>
#include <random>

#include "features/purchases/drop_chances.h"
#include "features/purchases/sales.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/locators/global_services.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/random.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/ui/pointer.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/config/config.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "services/audio/audio_extensions.h"
#include "services/guidance/game_triggers.h"
#include "ui/items/currency_views.h"
#include "ui/items/higher_services.h"
#include "ui/items/reward_card.h"
#include "ui/popups/await_answer.h"
#include "ui/popups/popup_message.h"
#include "ui/popups/premise.h"
#include "ui/routes/purchases.h"
#include "ui/states/overlay_state.h"
#include "ui/states/run_above.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::shop {
namespace {

// A card for each thing, with its chance.
class ShopSlotInfoUIWindow final : public LightUIWindow<ShopSlotInfoUIWindow> {
 public:
  Event<> InfoClicked;

  void SetUp(const std::vector<ChanceItem>& entries) {
    // The cards of the last filling go back to the pool first, so the loop below can use them
    // again.
    _cardsPool->ReleaseMany(_cardsInstances);
    for (const auto& entry : entries)
      _cardsInstances.emplace_back(_cardsPool->GetOrCreate(_cardContainer))->Initialize(entry, true);
    // The list may have been scrolled at its last use, so the position is set anew with each
    // filling.
    _cards->SetNormalizedPosition({0, 1});
  }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_cards", _cards);
    fields("_cardsPool", _cardsPool);
    fields("_cardContainer", _cardContainer);
    fields("_infoButton", _infoButton);
  }

 private:
  void OnAwake() override { _infoButton->Clicked.PassTo(this, InfoClicked); }

  Ref<ScrollView> _cards;
  Ref<UIRewardCardPool> _cardsPool;
  Ref<Transform> _cardContainer;
  Ref<UIButton> _infoButton;
  std::vector<Ref<UIRewardCard>> _cardsInstances;
};

class ShopSlotInfoState final : public OverlayState<ShopSlotInfoUIWindow, IStateController<std::string>> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(std::string reward) override {
    auto entries = purchases::ChanceGetter::GetChanceCollection(reward);
    const int most = MetaServer::Config()->common.OrEmpty().maxItemsToPreview;
    // A negative limit means no limit, and 0 leaves no cards at all. With 5 and 12 entries, 5 are
    // kept. The comparison is by std::cmp_less because a plain one would turn the signed limit
    // into an unsigned number.
    if (most >= 0 && std::cmp_less(most, entries.size())) {
      // Shuffled before the cut, so the preview is a random choice and not just the start of the
      // list.
      std::ranges::shuffle(entries, Random());
      entries.erase(entries.begin() + most, entries.end());
    }
    // Sorting comes last, as the shuffle has lost whatever order there was and the cards are laid
    // out in this one.
    purchases::SortForDisplay(entries, MetaServer::Profile()->SelectedNation());
    Window->SetUp(entries);
    // The message is tied to UntilStop, so it doesn't outlive this state.
    Listen(Window->InfoClicked, [this] {
      Tell({Translate("Shop/LOOTBOX_CONTAIN_HEADER"), Translate("Shop/LOOTBOX_CONTAIN_INFO"),
            Translate("UnitInfoScreen/UNDERSTAND_BUTTON")},
           UntilStop())
          .Forget();
    });
    return CompletedTask();
  }
};

class LootboxContentsWindow final : public Implements<ILootboxContentsWindow> {
 public:
  void Open(const std::string& lootboxId) override { RunAbove<ShopSlotInfoState>(lootboxId).Forget(); }
};

class PopupLootboxInfoUIWindow final : public LightUIWindow<PopupLootboxInfoUIWindow> {
 public:
  AsyncEvent<> BuySingleClicked;
  AsyncEvent<> BuyMultipleClicked;
  Event<> InfoClicked;

  // Called by Prepare and again by Follow when the item has changed, so whatever depends on the
  // item is set here. Texts and prices are in place at once; the returned task stands for the
  // artwork that is still loading.
  Task<> SetUp(const protomodel::shop::Item& lootbox, int multiple) {
    auto& look = VisualConfigProvider::ShopItemResourceConfig().Get(lootbox.visualType);
    _headerText->SetTerm(look.PopupHeaderLocKey);
    ShowLeague();
    // The preview may be absent from the window, while the other widgets are used without a test.
    if (_dropPreview) _dropPreview->Initialize(lootbox);
    _singleCost->Set(lootbox.priceCurrency, lootbox.priceAmount);
    // Turned into a double before it is multiplied: 300,000,000 times 10 is 3,000,000,000, more
    // than a signed 32-bit number holds.
    _multipleCost->Set(lootbox.priceCurrency, static_cast<double>(lootbox.priceAmount) * multiple);
    _multipleCollectText->SetText(TranslateWith(_multipleCollectLocKey, multiple));
    _popupDescription->SetText(TranslateWith(_popupDescriptionLocKey, multiple));
    return ShowWhenLoaded(_goodsArtImage, look.LoadPopupBackgroundAsync());
  }
  void Visit(Fields& fields) override {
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

 private:
  void OnAwake() override {
    _buySingle->ClickedAsync.PassTo(this, BuySingleClicked);
    _buyMultiple->ClickedAsync.PassTo(this, BuyMultipleClicked);
    _infoButton->Clicked.PassTo(this, InfoClicked);
  }
  void ShowLeague() {
    const auto league = MetaServer::Profile()->League(*MetaServer::Config());
    auto* const look = league ? VisualConfigProvider::LeagueResourcesConfig().TryGet(league->id) : nullptr;
    // Without a league, or without a look for it, the name and icon stay as they are.
    if (!look) return;
    _leagueName->SetTerm(look->NameLoc);
    _leagueIcon->SetSprite(look->LoadIcon());
  }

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
  // Both keys are fields listed in Visit, so the window's data can replace these defaults. SetUp
  // puts the count into each text.
  std::string _multipleCollectLocKey = "Shop/COLLECT_MULTIPLE";
  std::string _popupDescriptionLocKey = "Shop/POSSIBLE_LOOTBOX_REWARD_DESCRIPTION";
};

// A state is started with a single argument, so the item and the callback travel together.
struct LootboxForSale {
  ShopItem item;
  OnShowRewards onShowRewards;
};

class PopupLootboxInfoState final : public OverlayState<PopupLootboxInfoUIWindow, IStateController<LootboxForSale>> {
 public:
  PopupLootboxInfoState(std::shared_ptr<Resolver> resolver, std::shared_ptr<ICurrencyRefillService> refill)
      : OverlayState(std::move(resolver)), _refill(std::move(refill)) {}

 private:
  Task<> Prepare(LootboxForSale lootbox) override {
    _lootbox = std::move(lootbox);
    // Read once while the popup opens, so the text, the shown price and the button for several
    // agree on one count even if the configuration changes meanwhile.
    _multiple = MetaServer::Config()->dailyOffersSettings.OrEmpty().lootboxBuyMultipleCount;
    Listen(Window->BuySingleClicked, [this] { return Buy(1); });
    Listen(Window->BuyMultipleClicked, [this] { return Buy(_multiple); });
    // The reward is read at the click and not now, since Follow may have put another version of
    // the item into _lootbox by then.
    Listen(Window->InfoClicked, [this] { GlobalServices::Get<ILootboxContentsWindow>()->Open(_lootbox.item->reward); });
    Hold(FollowProfile(this, [this] { Follow().Forget(); }));
    return Window->SetUp(*_lootbox.item, _multiple);
  }

  // The player's crates are renewed each day, and may then be others, or have other prices.
  Task<> Follow() {
    // A payment may outlast the popup, and Buy calls this at its end in any case.
    if (!IsOpen()) return CompletedTask();
    // Kept in a variable because the list and the iterator below point into the profile.
    const auto profile = MetaServer::Profile();
    const auto& crates = profile->dailyLootboxes.OrEmpty().items;
    const auto crate = std::ranges::find_if(crates, [this](const auto& item) { return item->id == _lootbox.item->id; });
    if (crate == crates.end()) {
      // A crate that has gone ends the popup, but not in the middle of a payment. Buy calls Follow
      // again afterwards, and the popup ends then.
      if (!Payment.IsBusy()) End(StateMachineInstruction::GoBack);
      return CompletedTask();
    }
    if (**crate == *_lootbox.item) return CompletedTask();
    // A press begun on the old contents must not end as a click on the new ones, or the player
    // would buy at a price not seen when pressing.
    PointerInput::ForgetPress(Window->GetGameObject());
    _lootbox.item = crate->Hold();
    return Window->SetUp(*_lootbox.item, _multiple);
  }

  Task<> Buy(int count) {
    // The turn lives only as long as this if statement, so it is given back before Follow, which
    // would otherwise find Payment busy and leave the popup of a vanished crate open.
    if (const auto turn = Payment.TryEnter()) co_await Pay(count);
    co_await Follow();
  }

  Task<> Pay(int count) {
    // A copy, because Follow may replace _lootbox.item during the waits below. The payment goes on
    // with the item the player chose.
    const auto [item, onShowRewards] = _lootbox;
    AudioExtensions::PlayOneShot("event:/META/Shopping", {});
    const Premise isSold(purchases::StaysOnSale(item));
    // Computed in 64 bits and tested before the cast below: 1,500,000,000 times 10 is
    // 15,000,000,000, far above INT32_MAX, and the purchase stops there.
    const auto price = std::int64_t{item->priceAmount} * count;
    // The order matters: the range test guards the cast, the day is known before the player is
    // asked to refill, and the premise is read last because the sale may have ended during either
    // wait.
    if (price > INT32_MAX || !co_await purchases::KnowToday() ||
        !CanPay(
            co_await _refill->CheckAndRefill(item->priceCurrency, static_cast<int>(price), true, isSold.UntilOver())) ||
        !isSold.Holds())
      co_return;
    const auto purchased = co_await AwaitAnswer([&] { return MetaServer::Purchase(item->id, "", count); });
    if (HasWorked(purchased)) onShowRewards(item, purchased.items);
    if (count == 1) ReportButtonClick(UIElementId::WidgetLootboxPopupBuy1Button);
  }

  const std::shared_ptr<ICurrencyRefillService> _refill;
  LootboxForSale _lootbox;
  int _multiple = 0;
};

}  // namespace

Task<> OpenLootbox(ShopItem lootbox, OnShowRewards onShowRewards) {
  return RunAbove<PopupLootboxInfoState>({std::move(lootbox), std::move(onShowRewards)});
}

void RegisterLootboxWindows(ContainerBuilder& builder) {
  ComponentClasses::Register<PopupLootboxInfoUIWindow, ShopSlotInfoUIWindow>();
  RegisterController<PopupLootboxInfoState>(builder);
  RegisterController<ShopSlotInfoState>(builder);
  // Registered by its interfaces, because the info button asks GlobalServices for
  // ILootboxContentsWindow and not for this class.
  builder.Register<LootboxContentsWindow>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::shop
