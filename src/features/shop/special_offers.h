// Views of the player's offers: the first section of the shop, and the banner in the main menu.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "features/shop/offer_slots.h"
#include "features/shop/shop_group_view.h"
#include "framework/scene/timer.h"

namespace game::shop {

// Brings both pictures of an offer to the device. Returns false when they can't be had.
Task<bool> LoadPictures(std::shared_ptr<const protomodel::shop::IOfferConfig> offer,
                        std::shared_ptr<IAssetProvider> assets, CancellationToken token);

// One slot for each offer, the highest priority first, and the web shop's beside them.
class SpecialOffersShopGroupView final : public ShopGroupView {
 public:
  Event<const OfferWrappedData&> OnShowOfferClick;
  Event<> OnOffersRefreshed;

  ShopGroup Group() const override { return ShopGroup::SpecialOffers; }
  Ref<RectTransform> GetItemRectTransform(const std::string& id) const override;
  Task<> OnShow(const ShopModel& model) override;
  void Unsubscribe() override { _onProfile.End(); }
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  struct Shown {
    Ref<OfferSlotBase> slot;
    Ref<OfferSlotPool> pool;
    Subscription click;
  };

  Task<> RefreshSpecialOfferSlots();
  Task<> Rebuild();
  Ref<OfferSlotPool> PoolFor(const protomodel::shop::IOfferConfig& offer) const;
  void ClearSpecialOffers();
  void SendAnalytic() const;

  Ref<Transform> _list;
  Ref<OfferSlotPool> _bigStandardSlotPool;
  Ref<OfferSlotPool> _battlePassSlotPool;
  Ref<OfferSlotPool> _compactSlotPool;
  Ref<GameObject> _webShopSlot;

  std::vector<Shown> _specialOfferSlots;
  std::optional<std::vector<std::string>> _shownKeys;  // in the order of the profile; absent before the first
  std::shared_ptr<IAssetProvider> _assets;
  OneAtATime _refresh;
  bool _isStale = false;
  Subscription _onProfile;
};

// A few slots in the main menu, of which the last shows the offers without one in turn.
class SpecialOfferBanner final : public Component {
 public:
  Event<const OfferWrappedData&> OnShowOfferClick;

  void Initialize(std::shared_ptr<IAssetProvider> assets) { _assets = std::move(assets); }
  Task<> UpdateView();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;

 private:
  Task<> UpdateBanners(CancellationToken token);
  void ShowNextBanner();
  void UpdateSlotSelection();

  std::vector<Ref<SmallLobbyOfferSlot>> _offerSlots;
  float _updateTime = 10;

  std::shared_ptr<IAssetProvider> _assets;
  std::vector<OfferPtr> _offersToDisplay;
  std::optional<AutoRepeatingTimer> _animatedSlotUpdateTimer;
  std::size_t _animatedSlotDisplayIndex = 0;  // of the last offer for which the last slot has changed
  LatestLoad _update;
  bool _isFilling = true;
};

}  // namespace game::shop
