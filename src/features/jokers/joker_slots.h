// The cards that jokers can be spent on. A tap picks one; what else a card could do here isn't shown.
#pragma once

#include "features/collection/cards/general_card_slot.h"
#include "features/collection/cards/unit_card_slot.h"
#include "platform/animation/tween.h"

namespace game::jokers {

class JokersUnitCardSlot final : public collection::UnitCardSlot {
 public:
  Task<> InitializeInInventory(std::string id, InventoryPtr inventory, GoToEvents onGoToEventsWindow,
                               StateChanged onSlotStateChanged) override;
  // Only stores the kind. The mastery progress appears with the next initialization or data
  // update, so call this before them.
  void ShowKind(protomodel::cards::CardKind cardKind) override { _cardKind = cardKind; }
  bool IsConqueror() const override { return false; }
  void ResetState() override;

 private:
  collection::CardSlotState MutateToPossibleState(collection::CardSlotState state) override;
  // An empty result whatever the card's shards, which keeps upgrade hints off a screen that is for
  // picking.
  collection::UpgradeCardResult GetUpgradeStatus(const std::string&, const Card*, const CardConfig&) const override {
    return {};
  }
  // A data update can bring new shard counts, so the mastery progress is put on again each time.
  void CustomUpdateData(const collection::UpdateCardData&) override { ShowMastery(); }
  void ShowMastery();

  protomodel::cards::CardKind _cardKind{};
};

class JokersGeneralCardSlot final : public collection::GeneralCardSlot {
 public:
  void ResetState() override;

 private:
  collection::CardSlotState MutateToPossibleState(collection::CardSlotState state) override;
  // Any id that isn't empty will do; nothing else about the general is asked here.
  bool IsAbleToInitialize(const std::string& id) const override { return !id.empty(); }
  collection::UpgradeCardResult GetUpgradeStatus(const std::string&, const General*,
                                                 const GeneralCardConfig&) const override {
    return {};
  }
};

// The picked card swells. A tap picks it again.
template <class TView, int kInitialPercent, int kTargetPercent>
class JokersHighlightedView : public TView {
 private:
  void SetActiveInternal(bool isActive) override {
    // The old tween goes first, or it would keep writing the scale after the reset. Then the card
    // jumps to its initial size and, if picked, grows in 0.1 s, so picking it again replays the
    // swell.
    _scaleTweener.Kill();
    const auto transform = this->GetTransform();
    transform->SetLocalScale(Vector3(1, 1, 1) * (kInitialPercent / 100.0f));
    if (isActive) _scaleTweener = ScaleTo(transform, kTargetPercent / 100.0f, 0.1f);
  }
  // Leaves the scale wherever the tween had brought it; the next SetActiveInternal resets it.
  void OnDisable() override { _scaleTweener.Kill(); }

  Tween _scaleTweener;
};
// Whole percents, divided by 100 in the template: a unit rests at 0.85 and grows to its full size
// when picked.
class JokersHighlightedUnitCardSlotStateView final
    : public JokersHighlightedView<collection::NormalUnitCardSlotStateView, 85, 100> {};
// A general rests at full size and grows beyond it, to 1.1, so its surroundings need room for the
// extra tenth.
class JokersHighlightedGeneralCardSlotStateView final
    : public JokersHighlightedView<collection::NormalGeneralCardSlotStateView, 100, 110> {};

}  // namespace game::jokers
