#pragma once

#include "features/hangar/hangar_stage.h"

namespace game::effects {
class VFX;
}

namespace game::hangar {

// The place where one model stands. To be framed by the cameras, a model needs a framing for the wanted position.
class HangarSlot final : public Component {
 public:
  Ref<HangarUnit> Unit() const { return _hangarUnit; }  // the current model, also while it is hidden
  Ref<Transform> Turntable() const { return _rotator->GetTransform(); }
  void SetCanRotate(bool canRotate) { _rotator->SetHeld(canRotate); }

  void AddUnit(Ref<HangarUnit> unit);
  void ShowUnit();
  void RemoveUnit();
  void ResetUnitAnimation();
  void Preloading(bool isLoading) { _loadingSpinner->SetActive(isLoading); }

  void SetupVisuals(CameraHorizontalPosition position, bool smoothCameraPosition, bool showUnitVfx,
                    CancellationToken token);
  void SetSlotLight(CameraHorizontalPosition position);
  Task<> PlayMasteryLvlUpAnimation(bool rarityIncrease);

  // The position UnitAnimation stands for the offer's sequence, which takes its own time.
  void MoveInstant(CameraHorizontalPosition position);
  Task<> MoveSlotAnimated(CameraHorizontalPosition position, float time, CancellationToken token);
  // While the cameras ride on a bone of the model, it can't be turned.
  void CutToBone(const SingleHangarCameraParentBone& bone);
  Task<> ReturnCamera();
  void SwitchCameraActive(bool isActive) { _cameraParent->GetGameObject()->SetActive(isActive); }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void SizeEffects();
  Task<> RotateAfter(float seconds, CancellationToken token);
  Task<> PlayOfferSequence(CancellationToken token);
  Task<> RunUnitAnimation(CancellationToken token);

  Ref<SingleHangarCameraParent> _cameraParent;
  Ref<HangarSlotLightInitializer> _hangarSlotLightInitializer;
  Ref<HangarRotator> _rotator;
  Ref<GameObject> _defaultGround;
  Ref<effects::VFX> _vfx;
  Ref<effects::VFX> _vfxMasteryLvlUpDefault;
  Ref<effects::VFX> _vfxMasteryLvlUpRarity;
  int _vfxMasteryLvlUpDelay = 300;  // milliseconds
  Ref<Animator> _animator;          // has the trigger "Rotate"
  Ref<GameObject> _loadingSpinner;
  Ref<Animator> _sequencePlayer;  // Its state "Offer" moves the offer's camera.
  float _delayBeforeUnitAnimInOfferSec = 2;

  Vector3 _defaultVfxSize;
  Vector3 _defaultVfxMasterySize;
  Ref<HangarUnit> _hangarUnit;
  std::string _id;  // of the model, while it is shown
};

}  // namespace game::hangar
