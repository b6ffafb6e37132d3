// Views of a unit's card in each of its states, with the buttons that it has there.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "features/collection/cards/card_slot.h"
#include "platform/animation/tween.h"
#include "platform/localisation/localized_text.h"
#include "ui/items/card_parts.h"
#include "ui/items/rarity_views.h"
#include "ui/widgets/button.h"

namespace game::collection {

class UnitCardSlotStateView : public CardSlotStateView {
 public:
  using CardConfig = protomodel::cards::CardConfig;

  // These do nothing where the template has no place for them.
  void SetPortrait(Ref<Sprite> sprite);
  void SetupUnitInfo(const CardConfig& cardConfig, CardSlotState viewState);
  void SetRarity(protomodel::cards::Rarity rarity);
  void SetLevel(int levelMain, int levelSub, bool isLocked, const std::string& cardId);
  void SetTier(int tier);
  void SetTeamPoints(int points);
  void SetSupplies(int supplies);
  void SetConqueror(bool isShown);
  void SetCanTrain(bool value) { _canTrain = value; }
  void SetCanUpgrade(bool value);
  void SetMasteryLevel(int level);
  void SetSkillsCount(int count);
  void SetMastery(std::int64_t count);  // above 0 it takes the place of the card's own figures

  bool CanTrain() const { return _canTrain; }
  bool CanUpgrade() const { return _canUpgrade; }
  virtual void OpenInfoScreen();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override;
  virtual void OnClick() {}  // of the view's own button

  void GoToUnitInfo() const;

 private:
  Ref<UIButton> _button;
  Ref<Image> _portrait;
  Ref<UICardUnitInfo> _unitInfo;
  Ref<Label> _teamPoints;
  Ref<Label> _supplies;
  Ref<UICardLevel> _level;
  Ref<TierNumberView> _tier;
  Ref<GameObject> _conqueror;
  std::vector<Ref<GameObject>> _canUpgradeMarks;
  std::vector<Ref<UIRarityView>> _rarityViews;
  Ref<UIObject> _uiObject;
  Ref<GameObject> _masteryHeader;
  Ref<GameObject> _masteryFooter;
  Ref<Label> _masteryLabel;
  Ref<UnitCardTextMasteryWidget> _masteryWidget;
  Ref<UINumericNotificator> _skillsWidget;
  CardSlotState _viewState{};
  bool _canTrain = false;
  bool _canUpgrade = false;
};

// At rest, in the inventory or the deck; a tap selects it.
class NormalUnitCardSlotStateView : public UnitCardSlotStateView {
 public:
  void Initialize(Ref<CardSlot> slot) override;
  void Visit(Fields& fields) override;

 protected:
  void OnClick() override;

 private:
  Ref<CardSlotIdUpdater> _selectIdUpdater;
};

// The base of both kinds of selected cards: buttons for what can be done, and a swell.
class SelectedUnitCardSlotStateViewBase : public UnitCardSlotStateView {
 public:
  virtual void SetSortingOrder(int order);
  void SetSellingWidgetState(UpgradeCardState state) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { Refresh(); }
  void OnDisable() override { _scaleTweener.Kill(); }
  void SetActiveInternal(bool isActive) override;
  void OnClick() override;
  virtual void OnUse() = 0;

 private:
  void Refresh();
  void ShowButtons();

  Ref<UIButton> _infoButton;
  Ref<UIButton> _trainButton;
  Ref<UIButton> _upgradeButton;
  Ref<UIButton> _useButton;
  Ref<Canvas> _canvas;  // draws the card above its neighbours
  float _initialScale = 0.85f;
  float _targetScale = 1.2f;
  float _animationTime = 0.1f;
  Tween _scaleTweener;
  double _selectedAt = 0;
};

class SelectedUnitCardSlotStateView final : public SelectedUnitCardSlotStateViewBase {
 public:
  void Initialize(Ref<CardSlot> slot) override;
  void Visit(Fields& fields) override;

 private:
  void OnUse() override;  // takes the card into the deck

  Ref<CardSlotIdUpdater> _useButtonIdUpdater;
};

class DeckSelectedUnitCardSlotStateView final : public SelectedUnitCardSlotStateViewBase {
  void OnUse() override;  // removes the card from the deck
};

// Targets for the card that is selected.
class DeckHighlightedUnitCardSlotStateView final : public UnitCardSlotStateView {
  void OnClick() override;
};

class EmptyHighlightedUnitCardSlotStateView final : public UnitCardSlotStateView {
  void OnClick() override;
};

class InUseUnitCardSlotStateView final : public UnitCardSlotStateView {
 public:
  void Initialize(Ref<CardSlot> slot) override;
  void Visit(Fields& fields) override;

 private:
  void OnClick() override { OpenInfoScreen(); }

  Ref<LocalizedText> _tag;
};

// Shows the league that brings the card, or that an offer sells it.
class LockedUnitCardSlotStateView final : public UnitCardSlotStateView {
 public:
  void Initialize(Ref<CardSlot> slot) override;
  void SetSellingWidgetState(UpgradeCardState state) override;
  void OpenInfoScreen() override { GoToUnitInfo(); }
  void Visit(Fields& fields) override;

 private:
  void OnClick() override { OpenInfoScreen(); }

  Ref<GameObject> _lockedImage;
  Ref<GameObject> _offerImage;
  Ref<Image> _leagueIcon;
};

}  // namespace game::collection
