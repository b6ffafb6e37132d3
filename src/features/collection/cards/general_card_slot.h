// The tile of a general's card. His level is bounded by the player's level in his nation.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "features/collection/cards/card_slot.h"
#include "features/collection/cards/upgrade_status.h"
#include "framework/pools/local_pool.h"
#include "platform/animation/tween.h"
#include "protomodel/cards/general.proto.h"
#include "ui/widgets/button.h"

namespace game::collection {

class GeneralCardSlotStateView : public CardSlotStateView {
 public:
  void SetPortrait(Ref<Sprite> sprite);
  void SetName(const std::string& term);
  void SetLevel(int level);
  virtual void SetCanUpgrade(bool value);
  bool CanUpgrade() const { return _canUpgrade; }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  virtual void OnClick() {}  // of the view's own button
  void OpenInfoScreen();

 private:
  Ref<UIButton> _button;
  Ref<Image> _portrait;
  Ref<LocalizedText> _name;
  Ref<Label> _level;
  std::vector<Ref<GameObject>> _canUpgradeMarks;
  bool _canUpgrade = false;
};

class NormalGeneralCardSlotStateView : public GeneralCardSlotStateView {
 protected:
  void OnClick() override;  // selects the general
};

// A selected general in the deck: there is always one, so that he can't be removed.
class DeckSelectedGeneralCardSlotStateView : public GeneralCardSlotStateView {
 public:
  void SetCanUpgrade(bool value) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnClick() override;  // deselects him

 private:
  Ref<UIButton> _infoButton;
  Ref<UIButton> _upgradeButton;
};

class SelectedGeneralCardSlotStateView final : public DeckSelectedGeneralCardSlotStateView {
 public:
  void Visit(Fields& fields) override;

 private:
  void OnWake() override;
  void OnDisable() override { _scaleTweener.Kill(); }
  void SetActiveInternal(bool isActive) override;
  void OnTakeClick();

  Ref<UIButton> _takeButton;
  Ref<Canvas> _canvas;
  float _initialScale = 1;
  float _targetScale = 1.1f;
  float _animationTime = 0.1f;
  Tween _scaleTweener;
};

// A target for the general who is selected, whether the place is taken or empty.
class DeckHighlightedGeneralCardSlotStateView final : public GeneralCardSlotStateView {
  void OnClick() override;
};

class EmptyGeneralCardSlotStateView final : public GeneralCardSlotStateView {};

class InUseGeneralCardSlotStateView final : public GeneralCardSlotStateView {
  void OnClick() override { OpenInfoScreen(); }
};

class LockedGeneralCardSlotStateView final : public GeneralCardSlotStateView {
 public:
  void SetSellingWidgetState(UpgradeCardState state) override;
  void Visit(Fields& fields) override;

 private:
  void OnClick() override { OpenInfoScreen(); }

  Ref<GameObject> _lockedImage;
  Ref<GameObject> _offerImage;
};

class GeneralCardSlot : public CardSlotWith<GeneralCardSlotStateView> {
 public:
  using General = protomodel::cards::General;
  using GeneralCardConfig = protomodel::cards::GeneralCardConfig;

  CardSlotKind Kind() const final { return CardSlotKind::General; }
  bool IsLocked() const override { return !Model(); }
  int Level() const override;  // -1 while he is locked
  protomodel::cards::Rarity Rarity() const override;
  protomodel::cards::Nation Nation() const override;
  std::shared_ptr<const General> Model() const;  // null while he is locked

  Task<> InitializeInInventory(std::string id, InventoryPtr inventory, GoToEvents onGoToEventsWindow,
                               StateChanged onSlotStateChanged) override;
  Task<> InitializeInDeck(std::string id, InventoryPtr inventory, int index, GoToEvents onGoToEventsWindow,
                          StateChanged onSlotStateChanged) override;
  void ResetState() override;
  void UpdateData(const UpdateCardData& data) override;

  void Visit(Fields& fields) override;

 protected:
  void OnSlotStateChanged() override;
  bool TryHighlight(CardSlotKind selectedType) override;

  // Generals come with a later part of the tutorial.
  virtual bool IsAbleToInitialize(const std::string& id) const;
  // `general` is null when the player lacks him.
  virtual UpgradeCardResult GetUpgradeStatus(const std::string& id, const General* general,
                                             const GeneralCardConfig& config) const;

 private:
  Task<> Initialize(std::string id);
  void ShowFigures();
  Task<> ShowPortrait();

  Ref<GameObject> _newMark;  // always hidden
  std::shared_ptr<const GeneralCardConfig> _config;
  LatestLoad _portraitLoad;
};

class GeneralCardSlotPool : public BaseLocalPool<GeneralCardSlot> {};

}  // namespace game::collection
