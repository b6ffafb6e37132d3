// Cards that show one reward each. Their template is "Items/RewardCard".
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/tasks/latest_load.h"
#include "ui/items/card_parts.h"
#include "ui/items/item_picture.h"
#include "ui/widgets/animated_value_text.h"
#include "ui/widgets/button.h"

namespace game {

class NewUnitsReceivedEvent;
class SkinBonuses;
class UILabeledBar;
class UIRarityView;

class CardViewBase : public Component {
 public:
  virtual Task<> Init(std::shared_ptr<const IItem> item, CancellationToken token) = 0;
};

class CardViewPool final : public BaseLocalPool<CardViewBase> {};

// An item's picture, rarity and amount or name, with the shards that the player has of it. A tap explains it.
class UIRewardCard : public CardViewBase, public Implements<IBaseLocalPoolCallbacks> {
 public:
  using Rarity = protomodel::cards::Rarity;

  bool clickShowsTooltip = true;
  AsyncEvent<> OnClickCommon;
  AsyncEvent<Ref<UIRewardCard>> OnClickCard;  // when the other has ended
  Event<const Item&> OnItemChanged;           // only on cards that have a place for a skin's bonuses

  // With an item or the chance of one. Only InitializeAsync waits for the picture; of several that overlap the last
  // one counts. Without `showGeneralShards` a general's footer says "General" in place of the amount.
  Task<> Init(std::shared_ptr<const IItem> itemAbstract, CancellationToken token) override;
  void Initialize(std::shared_ptr<const Item> item, bool showGeneralShards = true, bool showCardsCounter = true);
  Task<> InitializeAsync(std::shared_ptr<const Item> item, bool showGeneralShards = true, bool showCardsCounter = true);
  void Initialize(const ChanceItem& chanceItem, bool showCardsCounter = true);

  const std::shared_ptr<const Item>& GetItem() const { return _item; }
  bool InNew() const { return _isNew; }  // the player doesn't know the item yet
  bool DisplaySelection() const { return _highlightObj && _highlightObj->IsActive(); }
  void SetDisplaySelection(bool isSelected);

  void SetupRarity(Rarity rarity);
  void SetupFooterLayout(Ref<Sprite> icon, UICardFooterGroup::Types type);
  void TryUpdateText(const std::string& text);  // of the footer

  void OnSpawn() override {}
  void OnRelease() override;
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override { _assetProvider.Release(); }

  virtual Task<> SetupPortrait(std::shared_ptr<const Item> item);
  virtual void SetupInfo(const Item& item, bool showShardCounter);
  virtual UICardFooterGroup::Types GetFooterLayout(const Item& item, bool showGeneralShards) const;
  virtual Ref<Sprite> GetFooterIcon(const Item& item) const;
  virtual void SetupFooterText(const Item& item, bool showGeneralShards);
  virtual void ShowTooltip();

  void HideExtras();  // the flag, the unit's name, the shards and the mastery header
  void ShowPortrait(Ref<Sprite> sprite);
  void SetFooterValue(const std::string& text);
  const std::vector<Ref<UICardFooterGroup>>& FooterGroups() const { return _footerGroups; }

 private:
  enum class BodyType : std::uint8_t { Default, Mastery };
  struct CardBody {
    BodyType Type{};
    Ref<Image> ButtonTargetGraphic;
    Ref<GameObject> Highlight;
    void Visit(Fields& fields);
  };

  void Fill(const std::shared_ptr<const Item>& item, bool showGeneralShards, bool showCardsCounter);
  void InitSkins(const Item& item);
  void ApplyCardBody(const Item& item);
  void ShowUnitInfo(const std::string& cardId);
  void ShowCardShards(const std::string& cardId);
  void ShowGeneralShards(const std::string& generalId);
  void ShowShards(int shards, int needed);
  void ShowAsNew();
  void SetFooterTerm(std::string term, std::optional<std::string> parameter = {});
  void TryUpdateTextLocalization();
  void OnNewUnitsReceived(const NewUnitsReceivedEvent& event);
  Task<> OnClick();

  Ref<Image> _iconImage;
  bool _isWide = false;  // for maps
  Ref<UILabeledBar> _shardsBar;
  Ref<UICardUnitInfo> _unitInfo;
  Ref<UICardFlag> _flag;
  Ref<GameObject> _masteryHeader;
  std::vector<CardBody> _cardBodies;
  std::vector<Ref<UICardFooterGroup>> _footerGroups;
  Ref<GameObject> _loadingObj;
  std::vector<Ref<UIRarityView>> _rarityViews;
  Ref<UIButton> _button;
  Ref<SkinBonuses> _skinBonuses;

  std::shared_ptr<const Item> _item;
  std::optional<double> _chance;  // in percent
  bool _isNew = false;
  std::string _footerLocKey;  // empty while the footer shows a plain value
  std::optional<std::string> _footerParameter;
  Ref<GameObject> _highlightObj;
  LatestLoad _portraitLoad;
  CancellationTokenSource _whileEnabled;
  std::vector<Subscription> _subscriptions;
  OwnAssets _assetProvider;
};

class UIRewardCardPool final : public BaseLocalPool<UIRewardCard> {};

// A card with an amount that counts up.
class UiGameOverRewardCard final : public UIRewardCard {
 public:
  Ref<AnimatedValueText> valueText;

  void SetValue(int value) { valueText->SetValue(value, ""); }
  void UpdateCurrentValue(int value) { valueText->SetCurrentValue(value); }  // where the next count begins
  void Visit(Fields& fields) override;
};

// The rating that a battle has won or lost for a nation.
class UIRatingRewardCard final : public UIRewardCard {
 public:
  void Initialize(protomodel::cards::Nation nation, int ratingDelta);
  void Visit(Fields& fields) override;

 private:
  void ShowTooltip() override;

  Color _plusRatingColor;
  Color _minusRatingColor;
  std::string _tooltipTitleText;
  std::string _tooltipDescText;
};

// A card of a reveal, which may be marked as a special reward.
class UILootboxRewardCard final : public UIRewardCard {
 public:
  struct Model {
    bool showSpecialReward = false;
  };

  void SetModel(Model model) { _model = model; }  // counts for the next filling alone
  void ClearModel() { _model = {}; }
  void Visit(Fields& fields) override;

 private:
  void SetupInfo(const Item& item, bool showShardCounter) override;

  Ref<GameObject> _widgetSpecialReward;
  Ref<Label> _itemName;
  Ref<Image> _nation;  // of a unit, a skin or a general
  Model _model;
};

}  // namespace game
