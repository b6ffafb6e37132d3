// The subscription: its plans in the shop and in a popup of its own, which the lobby shows now and then.
#include <algorithm>
#include <charconv>

#include "features/purchases/plates.h"
#include "features/purchases/subscription_observer.h"
#include "features/shop/shop_group_view.h"
#include "features/shop/shop_states.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/events/meta_events.h"
#include "meta/items/item_parser.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/features/feature.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "protomodel/subscription/subscription.proto.h"
#include "services/ads/ads_manager.h"
#include "services/audio/audio_extensions.h"
#include "telemetry/analytics/product_prices.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/features/controlled_features_ui_element.h"
#include "ui/items/item_picture.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/purchases.h"
#include "ui/routes/reward_states.h"
#include "ui/states/window_state.h"
#include "ui/windows/ui_service.h"

namespace game::shop {
namespace {

using purchases::SubscriptionObserver;
using purchases::SubscriptionStatusChanged;

// Names the feature both for the popup's turn in the lobby and for the check that shows the shop
// group, so the two have to agree.
constexpr auto kSubscription = "Subscription";

bool IsActive() { return GlobalServices::Get<SubscriptionObserver>()->IsSubscriptionActive(); }

// Gives the amount of the first item that holds days, without adding up several. Callers take 0 as
// "no days".
std::int64_t DaysIn(const Items& items) {
  for (const auto& item : items)
    if (item->As<SubscriptionDay>()) return item->Amount;
  return 0;
}

// The free item begins a trial, by a reward that the configuration has to know.
std::int64_t TrialDays(const protomodel::shop::Item& free) {
  const auto config = MetaServer::Config();
  // A reward that isn't in the configuration parses as an empty one and gives 0 days, which keeps
  // IsTrial from accepting the item.
  return DaysIn(ItemParser::Parse(config->oneTimeRewards.Get(free.reward).OrEmpty().reward, *config));
}

// A product id is what tells a plan that is paid for from the free item, so no item is both.
bool IsPlan(const protomodel::shop::Item& item) {
  return item.type == protomodel::shop::GoodsType::Subscription && !item.productId.empty();
}
bool IsTrial(const protomodel::shop::Item& item) {
  return item.type == protomodel::shop::GoodsType::Subscription && item.productId.empty() && TrialDays(item) > 0;
}

// Looks at the catalogue alone: a trial counts here even if this player has already used it.
bool IsSold() {
  return std::ranges::any_of(MetaServer::Config()->shopItems,
                             [](const auto& item) { return IsPlan(*item.second) || IsTrial(*item.second); });
}

// The avatar and the frame that come with a plan.
class SubscriptionBonusItemState final : public Component {
 public:
  // May run again on the same object, so both pictures are hidden first. Each appears when its own
  // loading is done, and a kind that the list lacks stays hidden.
  void Init(const Items& items) {
    _avatarItem->GetGameObject()->SetActive(false);
    _frameItem->GetGameObject()->SetActive(false);
    for (const auto& item : items) {
      if (item->As<ProfileAvatarItem>()) Show(_avatarItem, item, -1).Forget();
      if (item->As<ProfileFrameItem>()) Show(_frameItem, item, items.size() > 1 ? 0 : -1).Forget();
    }
  }
  void Visit(Fields& fields) override {
    fields("_avatarItem", _avatarItem);
    fields("_frameItem", _frameItem);
  }

 private:
  // Static, with its arguments by value: the coroutine goes on after Init has returned and needs
  // nothing from the component itself.
  static Task<> Show(Ref<MetaItemImage> image, std::shared_ptr<const Item> item, int option) {
    co_await image->Init(std::move(item), option);
    SetVisible(image, true);
  }

  Ref<MetaItemImage> _avatarItem;
  Ref<MetaItemImage> _frameItem;
};

// One plan with its days, bonus and price, which is bought by a tap. ShopSlotSubscription hands it
// the item through Init; after that it follows the store's prices and the player's avatars and
// frames by itself.
class ShopSlotSubscriptionPlanItem final : public Component {
 public:
  void Init(ShopItem subscriptionShopItem) {
    _shopItem = std::move(subscriptionShopItem);
    const auto items = ItemParser::Parse(_shopItem->reward, *MetaServer::Config());
    // A reward with one item is days alone. A second item means a bonus, shown as collected or not
    // collected, so at most one of the two objects is active: with 1 item neither, with 2 items
    // the one that fits what the player owns.
    const bool hasBonus = items.size() > 1;
    const bool isCollected = IsBonusOwned(items);
    if (hasBonus) (isCollected ? _bonusCollected : _bonusNotCollected)->Init(items);
    _bonusNotCollected->GetGameObject()->SetActive(hasBonus && !isCollected);
    _bonusCollected->GetGameObject()->SetActive(isCollected);
    // With 0 days the label keeps its former text.
    if (const auto days = DaysIn(items)) _days->SetText(TranslateWith("Shop/DAYS", days));
    UpdateProductPrice();
  }

  void Visit(Fields& fields) override {
    fields("_buyButton", _buyButton);
    fields("_days", _days);
    fields("_totalPrice", _totalPrice);
    fields("_discount", _discount);
    fields("_priceLoading", _priceLoading);
    fields("_bonusNotCollected", _bonusNotCollected);
    fields("_bonusCollected", _bonusCollected);
  }

 protected:
  void OnWake() override {
    _buyButton->ClickedAsync.Subscribe(this, &ShopSlotSubscriptionPlanItem::BuyItem);
    // The store may answer long after the slot has been filled, so the price is written again when
    // it does.
    GlobalServices::Get<IapEventBus>()->Subscribe<IAPUpdatedEvent>(this, [this](const auto&) { UpdateProductPrice(); });
    _onProfile = FollowProfile(this, [this] {
      // The collected mark serves as the memory of what was last shown. Init runs again only when
      // the ownership differs from it, since otherwise each change of the profile would load the
      // pictures anew.
      if (_shopItem && IsBonusOwned(ItemParser::Parse(_shopItem->reward, *MetaServer::Config())) !=
                           _bonusCollected->GetGameObject()->IsActive())
        Init(_shopItem);
    });
  }

 private:
  // Only the first item is checked, so the configuration has to list the avatar or frame ahead of
  // the days. With the days in front the bonus would count as not owned.
  static bool IsBonusOwned(const Items& items) { return items.size() > 1 && IsOwned(*items.front()); }
  // Each kind is looked up in its own collection, and an item of any other kind counts as not
  // owned.
  static bool IsOwned(const Item& item) {
    const auto& looks = MetaServer::Profile()->customization.OrEmpty();
    return (item.As<ProfileAvatarItem>() && looks.avatars.OrEmpty().items.Find(item.Id)) ||
           (item.As<ProfileFrameItem>() && looks.frames.OrEmpty().items.Find(item.Id));
  }

  void UpdateProductPrice() {
    // The price event can arrive before the first Init.
    if (!_shopItem) return;
    const auto price = GlobalServices::Get<IProductPrices>()->GetConfigProductPrice(_shopItem->productId);
    // Until the price comes from the store, the loading mark shows, the discount stays hidden and
    // BuyItem does nothing, so nobody buys at a price that may still change.
    _isStoreItemInitialized = price.isFromStore;
    _discount->SetDiscount(_shopItem->discount, false).SetActive(_shopItem->discount > 0 && price.isFromStore);
    _totalPrice->SetText(price.text);
    _priceLoading->SetActive(!price.isFromStore);
  }

  Task<> BuyItem() {
    if (!_isStoreItemInitialized) co_return;
    AudioExtensions::PlayOneShot("event:/META/Shopping", {});
    const auto [result, next] =
        co_await GlobalServices::Get<IIAPPurchaser>()->Purchase({_shopItem->id}, _shopItem->productId, {});
    // The game moves on to the reveal only when the purchase succeeded and brought an instruction
    // that does something; in other cases the player stays where he is.
    if (result == PurchaseResult::Success && next && next != StateMachineInstruction::None)
      GlobalServices::Get<ILegacyStateSwitcher>()->GoToReveal(next);
  }

  Ref<UIButton> _buyButton;
  Ref<Label> _days;
  Ref<Label> _totalPrice;
  Ref<purchases::DiscountPlate> _discount;
  Ref<GameObject> _priceLoading;
  Ref<SubscriptionBonusItemState> _bonusNotCollected;
  Ref<SubscriptionBonusItemState> _bonusCollected;
  bool _isStoreItemInitialized = false;
  ShopItem _shopItem;
  Subscription _onProfile;
};

// The whole offer of a subscription: the trial, the plans and the state of the player's own.
// ReadCatalogue has to run before RefreshViewState, which relies on the free item and on the plan
// slots that it has switched on.
class ShopSlotSubscription final : public Component {
 public:
  // The free item has no product id, so its reward serves as the id by which SubscriptionGroupView
  // finds it. Without a trial this is empty.
  std::string Id() const { return _freeItem ? std::string(_freeItem->reward) : ""; }

  void Visit(Fields& fields) override {
    fields("_trialButton", _trialButton);
    fields("_trialText", _trialText, "_trialButton/");
    fields("_activeState", _activeState);
    fields("_inactiveState", _inactiveState);
    fields("_lockedByMinViewedAds", _lockedByMinViewedAds);
    fields("_itemSlots", _itemSlots);
  }

 protected:
  void OnWake() override {
    _trialButton->ClickedAsync.Subscribe(this, &ShopSlotSubscription::BuyTrial);
    _onProfile = FollowProfile(this, [this] { RefreshViewState(); });
    // A login may bring other plans.
    _onLogin = MetaServer::Listen<AuthenticatedEvent>(this, [this](const auto&) {
      ReadCatalogue();
      RefreshViewState();
    });
    UIService::Subscribe<SubscriptionStatusChanged>(this, [this](const auto&) { RefreshViewState(); });
  }
  // Read anew each time the object is enabled, so that it doesn't show an earlier catalogue.
  void OnEnable() override {
    ReadCatalogue();
    RefreshViewState();
  }

 private:
  // At most one of these is shown at a time. Active wins over the others, then the lock, then the
  // trial.
  enum class ButtonState : std::uint8_t { Trial, LockedByAds, Active, Inactive };

  void ReadCatalogue() {
    // The trial and all slots are reset first, so that whatever the new configuration lacks
    // disappears.
    _freeItem = nullptr;
    for (const auto& slot : _itemSlots) slot->GetGameObject()->SetActive(false);
    for (const auto& [id, item] : MetaServer::Config()->shopItems) {
      if (IsTrial(*item)) _freeItem = item.Hold();
      // Slots count from 1 in the configuration: slot 1 fills _itemSlots[0], and with three places
      // a plan with slot 0 or 4 is left out. When two plans name the same slot, the later one in
      // the map stays.
      if (IsPlan(*item) && item->slot >= 1 && item->slot <= std::ssize(_itemSlots)) {
        const auto& slot = _itemSlots[item->slot - 1];
        slot->GetGameObject()->SetActive(true);
        slot->Init(item.Hold());
      }
    }
  }

  ButtonState GetButtonState() const {
    if (IsActive()) return ButtonState::Active;
    const auto profile = MetaServer::Profile();
    // The end time remains after a subscription has run out, so anyone who ever had one gets no
    // trial.
    const bool wasSubscribed = profile->subscription.OrEmpty().endTime != 0;
    const int adsNeeded = MetaServer::Config()->subscriptionSettings.OrEmpty().minAdsWatchToUnlockFreeSubscription;
    // With 5 ads needed and 3 viewed the trial is locked; at 5 it opens. With 0 needed it is never
    // locked.
    if (!wasSubscribed && _freeItem && profile->clientInfo.OrEmpty().viewedAdsCount < adsNeeded)
      return ButtonState::LockedByAds;
    // The reward can be had once, and the profile lists it after that.
    const bool isCollected = _freeItem && std::ranges::count(profile->collectedOneTimeRewards, _freeItem->reward) > 0;
    return _freeItem && !wasSubscribed && !isCollected ? ButtonState::Trial : ButtonState::Inactive;
  }

  void RefreshViewState() {
    const auto state = GetButtonState();
    _trialButton->GetGameObject()->SetActive(state == ButtonState::Trial);
    _lockedByMinViewedAds->SetActive(state == ButtonState::LockedByAds);
    _activeState->SetActive(state == ButtonState::Active);
    // Asks the slots themselves, which ReadCatalogue has switched on or off. Without plans the
    // inactive state would lead to nothing, so then no state is shown.
    const bool hasPlans =
        std::ranges::any_of(_itemSlots, [](const auto& slot) { return slot->GetGameObject()->IsActive(); });
    _inactiveState->SetActive(state == ButtonState::Inactive && hasPlans);
    // The free item is set here, since GetButtonState answers Trial only when there is one.
    if (state == ButtonState::Trial) _trialText->SetText(TranslateWith("Shop/TRY_FREE", TrialDays(*_freeItem)));
  }

  Task<> BuyTrial() {
    const auto free = _freeItem;  // A login may take it away meanwhile.
    if (!free) co_return;
    auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    const auto items = co_await MetaServer::AddOneTimeReward(free->reward, ItemSource::SourceType::Trial);
    // Hidden before the outcome is shown, so that the waiting screen doesn't cover the reward or
    // the message.
    waiting.Dispose();
    // An empty list doesn't tell whether the reward was given. If the profile already counts the
    // trial as used, GetButtonState no longer answers Trial and no failure is reported.
    if (!items.empty())
      GlobalServices::Get<IRewardsDisplayer>()->Show({.addedItems = items, .obtainSource = ObtainSource::Donate}, true);
    else if (GetButtonState() == ButtonState::Trial)  // Otherwise only the answer was lost.
      TellOfFailure(SomethingWentWrongSeverity::ProcessPurchaseResultFailed);
  }

  Ref<UIButton> _trialButton;
  Ref<Label> _trialText;
  Ref<GameObject> _activeState;
  Ref<GameObject> _inactiveState;
  Ref<GameObject> _lockedByMinViewedAds;
  std::vector<Ref<ShopSlotSubscriptionPlanItem>> _itemSlots;
  ShopItem _freeItem;
  Subscription _onProfile;
  Subscription _onLogin;
};

class ISubscriptionPopup : public Implements<IUISystem> {};

// A window around the same widget that the shop uses. It may be set to close by itself once the
// player has got subscription days.
class SubscriptionPopup final : public LightUIWindow<SubscriptionPopup>, public Implements<ISubscriptionPopup> {
 public:
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_widget", _widget);
    fields("_closeAfterPurchase", _closeAfterPurchase);
  }

 protected:
  void OnAwake() override {
    // Without the setting nothing is listened to, and the popup stays open until the player leaves
    // it.
    if (!_closeAfterPurchase) return;
    _onGain = MetaServer::Listen<ItemGainedEvent>(this, [this](const ItemGainedEvent& event) {
      const auto isDay = [](const auto& item) { return item->template As<SubscriptionDay>() != nullptr; };
      // Any gain of days closes it, be it from the trial or from a plan.
      if (std::ranges::any_of(event.gainedItems, isDay)) InvokeBackButton();
    });
  }

 private:
  Ref<ShopSlotSubscription> _widget;
  bool _closeAfterPurchase = false;
  Subscription _onGain;
};

// Opens the popup at the player's own wish. It leaves the stored time of the last showing alone,
// so it doesn't put off the popup that comes by itself.
class BuySubscriptionState : public WindowState<SubscriptionPopup, IBuySubscriptionState> {
 public:
  using WindowState::WindowState;

 private:
  Task<> Prepare(EmptyPayloadType) override {
    ZellAnalytics::ShowWindow("SubscriptionPopup", "", "purchase");
    return CompletedTask();
  }
  bool CoversScene() const override { return false; }
};

// The same when the lobby asks by itself, which it does once in a while.
class BuySubscriptionOnStartState final : public BuySubscriptionState,
                                          public Implements<IOnDemandController<InstructionPtr>> {
 public:
  using BuySubscriptionState::BuySubscriptionState;
  using Interfaces = void(IBuySubscriptionState, IOnDemandController<InstructionPtr>);

  // The popup is due when there is something to sell, no subscription runs, the player has reached
  // the rating and the pause is over. Shown at 1000 with a pause of 500, it is due again from 1500
  // on.
  bool ShouldControllerRun() override {
    // The bound itself is enough: a highest rating of 299 is refused and 300 accepted.
    constexpr int kLowerRating = 300;
    if (IsActive() || !IsSold() || MetaServer::Profile()->ratingTotalMax < kLowerRating) return false;
    const auto text = PlayerPrefs::GetString(KeyOfPlayer(kLastShown), "0");
    // Stays 0 when the stored text isn't a number, since from_chars leaves the value alone on
    // failure. The popup then counts as never shown.
    std::int64_t lastShown = 0;
    std::from_chars(text.data(), text.data() + text.size(), lastShown);
    return protomodel::SynchronizedNow() >=
           lastShown + MetaServer::Config()->subscriptionSettings.OrEmpty().mainMenuPopupCooldownShow;
  }
  InstructionPtr GetDefaultResult() override { return StateMachineInstruction::GoBack; }

  Task<> OnStart(EmptyPayloadType payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override {
    // Written at the start and not at the end, so that a game closed with the popup open still
    // counts it as shown. The key has to be the one that ShouldControllerRun reads.
    PlayerPrefs::SetString(KeyOfPlayer(kLastShown), Format("{0}", protomodel::SynchronizedNow()));
    return BuySubscriptionState::OnStart(payload, resources, children, std::move(token));
  }

 private:
  static constexpr auto kLastShown = "LastSubscriptionShownMsKey";
};

// Lets the lobby ask whether the popup should come now; a null instruction means that it
// shouldn't.
class BuySubscriptionFeaturePrioritization final : public Implements<IPrioritizingFeature> {
 public:
  explicit BuySubscriptionFeaturePrioritization(std::shared_ptr<Resolver> resolver)
      : _objectResolver(std::move(resolver)) {}

  std::string FeatureName() const override { return kSubscription; }
  InstructionPtr TryGetStateMachineInstruction() override {
    // The state is transient, so this one only answers the question and is then dropped.
    const bool isDue = _objectResolver->Resolve<BuySubscriptionOnStartState>()->ShouldControllerRun();
    return isDue ? GoTo<BuySubscriptionOnStartState>(_objectResolver) : nullptr;
  }

 private:
  const std::shared_ptr<Resolver> _objectResolver;
};

// The subscription among the groups of the shop.
class SubscriptionGroupView final : public ShopGroupView {
 public:
  ShopGroup Group() const override { return ShopGroup::Subscription; }
  // An empty id is refused because Id() is empty too when there is no trial, and the two would
  // match. The rectangle is that of the whole group, not of a single plan.
  Ref<RectTransform> GetItemRectTransform(const std::string& id) const override {
    const auto slot = GetComponentInChildren<ShopSlotSubscription>();
    return slot && !id.empty() && EqualIgnoringCase(slot->Id(), id) ? GetRect() : Ref<RectTransform>();
  }
  Task<> OnShow(const ShopModel&) override {
    // A player with a running subscription sees the group even when nothing is on sale any more,
    // so that he can see its state.
    GetGameObject()->SetActive(GlobalServices::Get<IFeatureControlSystem>()->IsFeatureOpen(kSubscription) &&
                               MetaServer::Profile()->subscription && (IsSold() || IsActive()));
    return CompletedTask();
  }
};

// The main menu's way to the popup.
class SubscriptionMenuBanner final : public ControlledFeaturesUIElement {
 public:
  // Applies the same test as OnEnable, so that a banner which has hidden itself isn't reported as
  // active.
  bool LastActiveState() const override { return ControlledFeaturesUIElement::LastActiveState() && HasContent(); }

 protected:
  void OnEnable() override {
    if (!HasContent()) GetGameObject()->SetActive(false);
  }

 private:
  static bool HasContent() { return IsSold() || IsActive(); }
};

// On any screen: a button that leads to the popup.
class SubscriptionPopupActivator final : public Component {
 public:
  void Visit(Fields& fields) override { fields("_subscribeButton", _subscribeButton, "."); }

 protected:
  void OnWake() override { _subscribeButton->Clicked.Subscribe(this, &SubscriptionPopupActivator::GoToSubscription); }

 private:
  void GoToSubscription() { GlobalServices::Get<ILegacyStateSwitcher>()->GoToSubscription(); }

  Ref<UIButton> _subscribeButton;
};

}  // namespace

void RegisterSubscription(ContainerBuilder& builder) {
  ComponentClasses::Register<SubscriptionBonusItemState, ShopSlotSubscriptionPlanItem, ShopSlotSubscription,
                             SubscriptionPopup, SubscriptionPopupActivator, SubscriptionGroupView,
                             SubscriptionMenuBanner>();
  builder.Register<BuySubscriptionState>(Lifetime::Transient).As<IBuySubscriptionState>();
  // Registered under its own type, by which BuySubscriptionFeaturePrioritization resolves it.
  // Under IBuySubscriptionState it would compete with the plain state, and opening the popup by
  // hand could restart the pause.
  builder.Register<BuySubscriptionOnStartState>(Lifetime::Transient);
  builder.Register<BuySubscriptionFeaturePrioritization>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::shop
