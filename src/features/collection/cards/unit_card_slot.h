// The tile of a unit's card, with its portrait, its figures and what can be done with it.
#pragma once

#include "features/collection/cards/card_slot.h"
#include "features/collection/cards/unit_card_slot_views.h"
#include "features/collection/cards/upgrade_status.h"
#include "framework/pools/local_pool.h"
#include "protomodel/cards/joker.proto.h"

namespace game::collection {

class UnitCardFace;

class UnitCardSlot : public CardSlotWith<UnitCardSlotStateView> {
 public:
  using Card = protomodel::cards::Card;
  using CardConfig = protomodel::cards::CardConfig;

  CardSlotKind Kind() const final { return CardSlotKind::Unit; }
  bool IsLocked() const override { return !Model(); }
  int Tier() const override;
  int Level() const override;  // these are -1 while the card is locked
  int MasteryLevel() const override;
  int SubLevel() const override;
  protomodel::cards::Rarity Rarity() const override;
  protomodel::cards::Nation Nation() const override;
  protomodel::cards::CardType Type() const;
  virtual bool IsConqueror() const { return _isConqueror; }
  virtual bool IsInUse(const std::string& id) const;  // in the current deck, or a building
  std::shared_ptr<const Card> Model() const;          // null while it is locked

  Task<> InitializeInInventory(std::string id, InventoryPtr inventory, GoToEvents onGoToEventsWindow,
                               StateChanged onSlotStateChanged) override;
  // The same without anything to be seen: that comes with Show.
  void TakeInInventory(std::string id, InventoryPtr inventory, GoToEvents onGoToEventsWindow,
                       StateChanged onSlotStateChanged);
  bool IsShown() const override { return _isShown; }
  Task<> Show() override;
  Task<> InitializeInDeck(std::string id, InventoryPtr inventory, int index, GoToEvents onGoToEventsWindow,
                          StateChanged onSlotStateChanged) override;
  // The same, but the old card fades out first, and the new one in.
  Task<> UpdateInDeck(std::string id, InventoryPtr inventory, int index, GoToEvents onGoToEventsWindow,
                      StateChanged onSlotStateChanged);

  void ResetState() override;
  void UpdateState() override { ResetState(); }
  void UpdateData(const UpdateCardData& data) override;
  // For slots that can show the card's mastery in place of its shards.
  virtual void ShowKind(protomodel::cards::CardKind /*cardKind*/) {}
  // Whatever the card holds.
  void ReplaceStatesWithCustomProgress(int owned, int required);

  void Visit(Fields& fields) override;

 protected:
  void OnSlotStateChanged() override;
  bool TryHighlight(CardSlotKind selectedType) override;

  // `card` is null when the player lacks it.
  virtual UpgradeCardResult GetUpgradeStatus(const std::string& id, const Card* card, const CardConfig& config) const;
  virtual void CustomUpdateData(const UpdateCardData& /*data*/) {}

 private:
  Task<> Initialize(std::string id);
  void TakeCard(const std::string& id);
  void ReadProgress();
  void ShowCard();
  void ShowFigures();
  Task<> ShowPortrait();
  Task<> UpdateCardView(float targetFade, Vector3 targetScale, float duration);

  Vector3 _inDeckUpdateTargetScale{0.5f, 0.5f, 0.5f};
  float _inDeckUpdateDuration = 0.2f;
  Ref<UnitCardFace> _face;  // a template, for slots that have no views of their own
  bool _isShown = true;
  std::shared_ptr<const CardConfig> _config;  // null for an empty place
  bool _isConqueror = false;
  LatestLoad _portraitLoad;
};

// The views of a slot in a long list, which are made when the slot is first shown.
class UnitCardFace final : public Component {
 public:
  std::vector<UnitCardSlot::StateData> States;
  Ref<GameObject> TutorialFinger;
  Ref<GameObject> GoToInfoFinger;
  void Visit(Fields& fields) override {
    fields("_states", States);
    fields("_tutorialFinger", TutorialFinger, "");
    fields("_goToInfoFinger", GoToInfoFinger, "");
  }
};

class UnitCardSlotPool : public BaseLocalPool<UnitCardSlot> {};

}  // namespace game::collection
