// Cards that show one of the player's offers: in the shop, in the lobby's banner and in a popup of its own.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "features/purchases/plates.h"
#include "meta/items/item.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/one_at_a_time.h"
#include "platform/ui/image.h"
#include "platform/ui/layout.h"
#include "ui/items/reward_card.h"
#include "ui/routes/purchases.h"
#include "ui/routes/shop_states.h"
#include "ui/widgets/button.h"

namespace protomodel::shop {
struct IOfferConfig;
struct Offer;
}  // namespace protomodel::shop

namespace game::shop {

using OfferPtr = std::shared_ptr<protomodel::shop::Offer>;

class OfferWatchAdsButton;

class OfferSlotBase : public Component {
 public:
  Event<const OfferWrappedData&> OnShowOfferClick;  // the player wants to see the offer in its own window

  // Shown once everything is there. An offer that the configuration doesn't know any more stays hidden.
  Task<> Initialize(std::shared_ptr<IAssetProvider> assets, OfferPtr offer);
  void SetOnPurchased(std::function<void()> onPurchased) { _onPurchased = std::move(onPurchased); }
  virtual void Update(OfferPtr offer) { _offer = std::move(offer); }  // the same offer, from a new profile
  void DeInitialize();

  bool IsInitialized() const { return _initialized; }
  std::string OfferId() const;
  const OfferPtr& GetOffer() const { return _offer; }
  const std::shared_ptr<const protomodel::shop::IOfferConfig>& OfferConfig() const { return _offerConfig; }

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

  virtual void HideUntilFilled() { GetGameObject()->SetActive(false); }
  virtual Task<> InitializeInternal() { return CompletedTask(); }
  virtual std::string TitleTerm() const;
  virtual std::string BackgroundKey() const;
  void ShowOffer(const char* placement, Type source);
  void Purchased() const {
    if (_onPurchased) _onPurchased();
  }

 private:
  Task<> LoadBackground(std::shared_ptr<IAssetProvider> assets, CancellationToken token);
  void SetDiscount();

  Ref<LocalizedText> _title;
  Ref<purchases::OfferTimerPlate> _offerTimerPlate;
  Ref<Image> _background;
  Ref<purchases::DiscountPlate> _discountPlate;

  std::optional<Ref<Sprite>> _usualBackground;  // for offers without a picture
  OfferPtr _offer;
  std::shared_ptr<const protomodel::shop::IOfferConfig> _offerConfig;
  std::function<void()> _onPurchased;
  bool _initialized = false;
  LatestLoad _filling;
};

// With what is in it, the price, and a button that buys.
class ShopBigStandardOfferSlot : public OfferSlotBase {
 public:
  void Update(OfferPtr offer) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  Task<> InitializeInternal() override;
  virtual Task<> BuyOffer();
  const std::vector<Ref<UIRewardCard>>& Cards() const { return _cardInstances; }

 private:
  Items GetRewards() const;
  Task<> CreateRewardsAsync();
  Ref<Transform> PlaceForCards(int count);
  void SetQuantity();
  void UpdateOfferPrice();
  void UpdateWatchAdsButton();
  void OpenInfo();
  void LeaveIfOver() const;

  Ref<LocalizedText> _description;  // may be left out, as the next four
  Ref<purchases::QuantityPlate> _quantityPlate;
  Ref<UIButton> _infoButton;
  Ref<GameObject> _previousPriceHolder;
  Ref<Label> _previousPrice;
  Ref<UIButton> _buyButton;
  Ref<Label> _totalPrice;
  Ref<Image> _currencyIcon;
  Ref<GameObject> _priceLoading;
  Ref<OfferWatchAdsButton> _watchAdsButton;  // in place of the other button
  Ref<UIRewardCardPool> _cardsPool;
  Ref<Transform> _cardsContainer;
  Ref<GridLayoutGroup> _cardsInTwoRows;    // for more cards than fit side by side; may be left out
  std::vector<Ref<GameObject>> _replaced;  // whose place the second row takes
  int _mostInARow = 0;

  std::optional<Vector2> _largestCard;  // in two rows
  std::vector<Ref<UIRewardCard>> _cardInstances;
  bool _isLocked = false;
  OneAtATime _purchase;
  Subscription _onProfile;
};

// Shows the cheapest kind of the pass, and leads to the window in which all of them are bought.
class ShopBattlePassOfferSlot final : public ShopBigStandardOfferSlot {
 protected:
  Task<> BuyOffer() override;
};

// One entry of the lobby's banner, which is a picture and a button as a whole.
class SmallLobbyOfferSlot final : public OfferSlotBase {
 public:
  void SetSelected(bool isSelected);
  bool IsAnimating() const { return _isAnimating; }
  Task<> RunChangeAnimation(std::function<void()> change);  // the entry is invisible when it is changed
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void HideUntilFilled() override {}  // or the menu's rows below would move up for a moment
  std::string TitleTerm() const override;
  std::string BackgroundKey() const override;

 private:
  void ShowOfferWindow();

  Ref<UIButton> _info;
  Ref<CanvasGroup> _canvasGroup;
  Ref<GameObject> _selectionMark;
  float _showTime = 1.5f;
  float _hideTime = 0.5f;
  bool _isAnimating = false;
};

class OfferSlotPool final : public BaseLocalPool<OfferSlotBase> {};

}  // namespace game::shop
