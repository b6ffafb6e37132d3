/*
 * Passes a window's wishes on to the hangar's current slot, which it gets from HangarSlotLoader at
 * the time of the call and doesn't store. Loading is the one operation with steps of its own: it
 * reports the start, waits, hands the slot to the rotator and reports the end.
 */
#include "features/hangar/hangar_controller.h"

#include "features/hangar/hangar_slot_loader.h"

namespace game::hangar {
namespace {

// Null both without a slot and with an empty one, so callers need a single test.
Ref<HangarUnit> CurrentUnit() {
  const auto slot = HangarController::Slot();
  return slot ? slot->Unit() : nullptr;
}

}  // namespace

Ref<HangarSlot> HangarController::Slot() { return HangarSlotLoader::Instance()->Slot(); }

Task<Ref<HangarSlot>> HangarController::LoadHangar(std::string cardId, CameraHorizontalPosition position,
                                                   bool smoothCameraPosition, bool showUnitVfx,
                                                   CancellationToken token) {
  LoadingProcessState.Raise(true);
  const auto load = HangarSlotLoader::Instance()->LoadSingleHangar(cardId, position, HangarModelType::Unit,
                                                                   smoothCameraPosition, showUnitVfx, token);
  co_await load.Ended();
  // Listeners hear of the end before the result is taken in the last line. After a cancelled load
  // the rotator keeps the slot it had.
  if (!token.IsCancelled()) {
    if (_rotator) _rotator->Init(Slot());
    LoadingProcessState.Raise(false);
  }
  co_return co_await load;
}

Task<> HangarController::MoveSlotAnimated(CameraHorizontalPosition position, float time,
                                          CancellationToken token) const {
  return Slot()->MoveSlotAnimated(position, time, std::move(token));
}

Task<> HangarController::ApplySkin(std::string skinId) const {
  return HangarSlotLoader::Instance()->ApplySkin(std::move(skinId));
}

void HangarController::OnPointerUp() const {
  if (const auto slot = Slot()) slot->SetCanRotate(false);
}

void HangarController::PlayMastery(bool rarityIncrease) const {
  // The slot plays this one, but the test is for the unit: without a model the effect would play
  // on an empty stage.
  if (CurrentUnit()) Slot()->PlayMasteryLvlUpAnimation(rarityIncrease).Forget();
}

void HangarController::PlayTraining() const {
  if (const auto unit = CurrentUnit()) unit->PlayTraining();
}

void HangarController::PlayLevelUp() const {
  if (const auto unit = CurrentUnit()) unit->PlayLevelUp();
}

void HangarController::SwitchCameraActive(bool isActive) const {
  if (const auto slot = Slot()) slot->SwitchCameraActive(isActive);
}

void HangarController::SetSlotLight(CameraHorizontalPosition position) const {
  if (const auto slot = Slot()) slot->SetSlotLight(position);
}

void HangarController::ResetUnitAnimation() const {
  if (const auto slot = Slot()) slot->ResetUnitAnimation();
}

}  // namespace game::hangar
