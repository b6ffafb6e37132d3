// The two windows in which an offer is seen by itself: a popup, and a screen with its goods in the hangar.
#pragma once

#include <string>

#include "features/hangar/hangar_controller.h"
#include "features/shop/offer_slots.h"
#include "features/unit_info/video_clues/video_clues.h"
#include "ui/items/item_titles.h"
#include "ui/items/skin_bonuses.h"
#include "ui/items/tag_views.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_input_controller.h"

namespace game::shop {

class IOfferWindow : public Implements<IUISystem> {
 public:
  Event<> OnShopClicked;
  Event<const std::string&> OnGoToUnitWindow;  // with the id of a card or a skin

  virtual Task<> InitOffer(std::shared_ptr<IAssetProvider> assets, OfferWrappedData offer) = 0;
  // Load and unload the models in the hangar. The popup has none.
  virtual Task<> Activate() { return CompletedTask(); }
  virtual Task<> Unload(bool /*unloadModel*/) { return CompletedTask(); }
};

class OfferUIWindow final : public LightUIWindow<OfferUIWindow>, public Implements<IOfferWindow> {
 public:
  Task<> InitOffer(std::shared_ptr<IAssetProvider> assets, OfferWrappedData offer) override;
  void Visit(Fields& fields) override;

 private:
  Ref<ShopBigStandardOfferSlot> _offerSlot;
};

// Shows one of the offer's goods at a time.
class SceneStandardOfferSlot final : public ShopBigStandardOfferSlot, public Implements<IUIWindowInputSwitchContent> {
 public:
  Event<const std::string&> OnGoToUnitWindow;

  Task<> Load();
  Task<> Unload(bool unloadModel);
  void ShowNextContent() override { Step(1); }
  void ShowPrevContent() override { Step(-1); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDisable() override;

 private:
  void Step(int by);
  Task<> PreloadModels(CancellationToken token);
  Task<> SetSelected(int newIndex);
  void ShowTexts(const std::shared_ptr<const Item>& reward);
  Task<> ShowModel(std::shared_ptr<const Item> reward, CancellationToken token);
  void OnDetailsButtonClicked();
  void ShowClue();

  Ref<UIButton> _nextReward;
  Ref<UIButton> _previousReward;
  Ref<hangar::UnitRotator> _rotator;
  Ref<ItemTitleView> _itemTitleView;
  Ref<SkinBonuses> _skinBonuses;
  Ref<Label> _unitText;
  Ref<UnitInfoTagView> _tagView;
  Ref<UIButton> _detailsButton;
  Ref<unit_info::MetaVideoCluePopup> _cluePopup;
  Ref<UIButtonWithNumericNotificator> _showClueButton;

  int _selectedReward = -1;
  LatestLoad _preloading;
  LatestLoad _selection;
  OwnAssets _tagAssets;
  std::vector<Subscription> _subscriptions;
};

class OfferSceneUIWindow final : public LightUIWindow<OfferSceneUIWindow>, public Implements<IOfferWindow> {
 public:
  Task<> InitOffer(std::shared_ptr<IAssetProvider> assets, OfferWrappedData offer) override;
  Task<> Activate() override { return _offerSlot->Load(); }
  Task<> Unload(bool unloadModel) override { return _offerSlot->Unload(unloadModel); }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  Ref<SceneStandardOfferSlot> _offerSlot;
  Ref<UIButton> _shopButton;
};

// Keeps an offer open for some seconds, which the button that closes it counts down.
class SceneOfferWithPauseUIWidget final : public Component {
 public:
  Task<> UnPauseAfter(int delay);  // seconds
  void Visit(Fields& fields) override;

 private:
  Ref<UIButton> _closeButton;
  Ref<Label> _closeButtonText;
  std::string _missedOutLocale = "Shop/MISS_OUT";
};

}  // namespace game::shop
