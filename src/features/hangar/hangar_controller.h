// The controller through which a window drives the hangar.
#pragma once

#include <string>

#include "features/hangar/hangar_slot.h"
#include "platform/ui/pointer.h"

namespace game::hangar {

// A window's drag area: the model can be turned while the pointer is held on it.
class UnitRotator final : public Component, public Implements<IPointerDownHandler, IPointerUpHandler> {
 public:
  void Init(Ref<HangarSlot> slot) { _slot = slot; }
  void OnPointerDown(PointerEvent&) override { SetCanRotate(true); }
  void OnPointerUp(PointerEvent&) override { SetCanRotate(false); }

 protected:
  void OnDisable() override { SetCanRotate(false); }

 private:
  void SetCanRotate(bool canRotate) {
    if (_slot) _slot->SetCanRotate(canRotate);
  }

  Ref<HangarSlot> _slot;
};

// Stands on the window's drag area. Moves and skins need a model in the slot; the other operations do nothing without
// one.
class HangarController final : public Component {
 public:
  Event<bool> LoadingProcessState;  // A load that is cancelled doesn't report its end.

  static Ref<HangarSlot> Slot();

  Task<Ref<HangarSlot>> LoadHangar(std::string cardId, CameraHorizontalPosition position, bool smoothCameraPosition,
                                   bool showUnitVfx, CancellationToken token);
  Task<> MoveSlotAnimated(CameraHorizontalPosition position, float time, CancellationToken token) const;
  void MoveSlotInstant(CameraHorizontalPosition position) const { Slot()->MoveInstant(position); }
  Task<> ApplyCurrentSkinToCurrentSlot() const { return Slot()->Unit()->ApplyCurrentSkin(); }
  Task<> ApplySkin(std::string skinId) const;

  void OnPointerUp() const;
  void PlayMastery(bool rarityIncrease) const;
  void PlayTraining() const;
  void PlayLevelUp() const;
  void SwitchCameraActive(bool isActive) const;
  void SetSlotLight(CameraHorizontalPosition position) const;
  void ResetUnitAnimation() const;

  void Visit(Fields& fields) override { fields("_rotator", _rotator, "."); }

 private:
  Ref<UnitRotator> _rotator;
};

}  // namespace game::hangar
