/*
 * Reduces the many states of a collection card to those needed for picking: at rest or selected,
 * each with its own form at the maximum level. The base slots ask through MutateToPossibleState,
 * and ResetState returns to rest.
 */
#include "features/jokers/joker_slots.h"

namespace game::jokers {
namespace {

using collection::CardSlotState;

CardSlotState StateAtRest(const collection::CardSlot& slot) {
  return slot.IsMaxLevel ? CardSlotState::MaxLevel : CardSlotState::Normal;
}

CardSlotState StateSelected(const collection::CardSlot& slot) {
  return slot.IsMaxLevel ? CardSlotState::MaxLevelSelected : CardSlotState::Highlighted;
}

}  // namespace

Task<> JokersUnitCardSlot::InitializeInInventory(std::string id, InventoryPtr inventory, GoToEvents onGoToEventsWindow,
                                                 StateChanged onSlotStateChanged) {
  co_await UnitCardSlot::InitializeInInventory(std::move(id), std::move(inventory), std::move(onGoToEventsWindow),
                                               std::move(onSlotStateChanged));
  // Only after the base has finished, since the progress is taken from the shard counts of the
  // slot.
  ShowMastery();
}

void JokersUnitCardSlot::ShowMastery() {
  if (_cardKind == protomodel::cards::CardKind::UnitMastery)
    ReplaceStatesWithCustomProgress(static_cast<int>(MasteryShards), static_cast<int>(MasteryShardsRequired));
}

void JokersUnitCardSlot::ResetState() { SetState(StateAtRest(*this)); }

CardSlotState JokersUnitCardSlot::MutateToPossibleState(CardSlotState state) {
  if (state == CardSlotState::Selected) return StateSelected(*this);
  // At the maximum level a unit keeps to its two forms: Highlighted, for instance, becomes
  // MaxLevel.
  return IsMaxLevel && state != CardSlotState::MaxLevelSelected ? CardSlotState::MaxLevel : state;
}

void JokersGeneralCardSlot::ResetState() { SetState(StateAtRest(*this)); }

CardSlotState JokersGeneralCardSlot::MutateToPossibleState(CardSlotState state) {
  // Unlike a unit, a general keeps any state other than Selected as requested.
  return state == CardSlotState::Selected ? StateSelected(*this) : state;
}

}  // namespace game::jokers
