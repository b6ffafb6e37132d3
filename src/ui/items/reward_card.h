// Cards that show one reward each.
#pragma once

#include <memory>
#include <utility>

#include "framework/pools/local_pool.h"
#include "ui/items/item_picture.h"
#include "ui/widgets/animated_value_text.h"
#include "ui/widgets/button.h"

namespace game {

class CardViewBase : public Component {
 public:
  virtual Task<> Init(std::shared_ptr<const IItem> item, CancellationToken token) = 0;
};

class CardViewPool final : public BaseLocalPool<CardViewBase> {};

// Shows the picture, and something else while that is on its way.
class UIRewardCard : public CardViewBase, public Implements<IBaseLocalPoolCallbacks> {
 public:
  AsyncEvent<> OnClickCommon;
  AsyncEvent<Ref<UIRewardCard>> OnClickCard;  // when the other has ended

  // With an item or the chance of one. Doesn't wait for the picture.
  Task<> Init(std::shared_ptr<const IItem> itemAbstract, CancellationToken token) override;
  Task<> InitializeAsync(std::shared_ptr<const Item> item);
  const std::shared_ptr<const Item>& GetItem() const { return _item; }

  void OnSpawn() override {}
  void OnRelease() override { _assetProvider.Release(); }
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override { _button->ClickedAsync.Subscribe(this, &UIRewardCard::OnClick); }
  void OnDisable() override;
  void OnDestroy() override { _assetProvider.Release(); }
  virtual Task<> SetupPortrait(std::shared_ptr<const Item> item);

 private:
  Task<> OnClick();

  Ref<Image> _iconImage;
  bool _isWide = false;  // for maps
  Ref<GameObject> _loadingObj;
  Ref<UIButton> _button;
  std::shared_ptr<const Item> _item;
  OwnAssets _assetProvider;
};

// With an amount that counts up.
class UiGameOverRewardCard final : public UIRewardCard {
 public:
  Ref<AnimatedValueText> valueText;

  void SetValue(int value) { valueText->SetValue(value, ""); }
  void UpdateCurrentValue(int value) { valueText->SetCurrentValue(value); }  // where the next count begins
  void Visit(Fields& fields) override;
};

}  // namespace game
