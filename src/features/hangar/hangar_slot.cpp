/*
 * Holds one model with its camera, light and effects. AddUnit puts a model in, and SetupVisuals
 * then places and frames it, so it needs one to be there. The camera can be placed by the model's
 * framings, ride on a bone or be led by the offer sequence; the last two have to be undone before
 * the slot is back to normal. Steps after a wait have to reckon with a destroyed slot or a changed
 * model.
 */
#include "features/hangar/hangar_slot.h"

#include "battle/effects/vfx.h"
#include "framework/scene/view_extensions.h"
#include "platform/tasks/frame_loop.h"

namespace game::hangar {
namespace {

constexpr AnimationId kRotate = "Rotate";
constexpr AnimationId kOffer = "Offer";

}  // namespace

void HangarSlot::Visit(Fields& fields) {
  fields("_cameraParent", _cameraParent);
  fields("_hangarSlotLightInitializer", _hangarSlotLightInitializer);
  fields("_rotator", _rotator);
  fields("_defaultGround", _defaultGround);
  fields("_vfx", _vfx);
  fields("_vfxMasteryLvlUpDefault", _vfxMasteryLvlUpDefault);
  fields("_vfxMasteryLvlUpRarity", _vfxMasteryLvlUpRarity);
  fields("_vfxMasteryLvlUpDelay", _vfxMasteryLvlUpDelay);
  fields("_animator", _animator);
  fields("_loadingSpinner", _loadingSpinner);
  fields("_sequencePlayer", _sequencePlayer);
  fields("_delayBeforeUnitAnimInOfferSec", _delayBeforeUnitAnimInOfferSec);
}

void HangarSlot::OnWake() {
  // Taken before a model's own size can overwrite them; SizeEffects returns to these values. The
  // rarity effect shares the default effect's size.
  _defaultVfxSize = _vfx->GetTransform()->LocalScale();
  _defaultVfxMasterySize = _vfxMasteryLvlUpDefault->GetTransform()->LocalScale();
  SwitchCameraActive(false);
}

void HangarSlot::AddUnit(Ref<HangarUnit> unit) {
  // The same card again changes nothing, so a model already on show isn't reset.
  if (_id == unit->cardId) return;
  RemoveUnit();
  _hangarUnit = unit;
  ShowUnit();
  Preloading(false);
}

void HangarSlot::ShowUnit() {
  // RemoveUnit only hides the model and keeps _hangarUnit, so this can also bring the hidden one
  // back.
  if (!_hangarUnit) return;
  SetVisible(_hangarUnit, true);
  _id = _hangarUnit->cardId;
}

// The id goes also when the model has been destroyed, or its successor would never be added.
void HangarSlot::RemoveUnit() {
  _cameraParent->ResetParent();  // It may be riding on the model.
  _rotator->SetEnabled(true);
  SetVisible(_hangarUnit, false);
  _id.clear();
  _rotator->ResetRotation();
}

void HangarSlot::ResetUnitAnimation() {
  if (_hangarUnit) _hangarUnit->ResetAnimation();
}

void HangarSlot::SetupVisuals(CameraHorizontalPosition position, bool smoothCameraPosition, bool showUnitVfx,
                              CancellationToken token) {
  const auto& settings = _hangarUnit->PersonalCameraSettings();
  const auto& framing = settings.At(position);
  const auto model = _hangarUnit->GetTransform();
  // The parent comes first, as the position, angles and scale after it are local to the turntable.
  model->SetParent(Turntable(), Placement::Local);
  model->SetLocalPosition({});
  model->SetLocalAngles({0, framing.DefaultRotation, 0});
  model->SetLocalScale({framing.invertedXScale ? -1.0f : 1.0f, 1, 1});
  const auto timing = _cameraParent->SetPosition(framing, smoothCameraPosition);
  _defaultGround->SetActive(!_hangarUnit->Look().useUniqueGround);
  _hangarUnit->SetState(ModelState::Meta);
  _rotator->ResetRotation();  // A model that has stayed here may have been turned on its last visit.
  _rotator->Init(settings.CanRotate);
  SetSlotLight(position);
  // Done before the return, because the mastery effects can be played later even when showUnitVfx
  // is false.
  SizeEffects();
  if (!showUnitVfx) return;
  _animator->Rebind();
  RotateAfter(timing, std::move(token)).Forget();
  _vfx->Play();
}

void HangarSlot::SizeEffects() {
  // A model's own transform gives the scale for all three effects as it stands; it isn't
  // multiplied with the defaults.
  const auto custom = _hangarUnit->Look().customVfxSizeTransform;
  _vfx->GetTransform()->SetLocalScale(custom ? custom->LocalScale() : _defaultVfxSize);
  for (const auto& effect : {_vfxMasteryLvlUpDefault, _vfxMasteryLvlUpRarity})
    effect->GetTransform()->SetLocalScale(custom ? custom->LocalScale() : _defaultVfxMasterySize);
}

Task<> HangarSlot::RotateAfter(float seconds, CancellationToken token) {
  co_await DelaySeconds(seconds, token);
  if (_animator) _animator->SetTrigger(kRotate);
}

void HangarSlot::SetSlotLight(CameraHorizontalPosition position) {
  if (_hangarUnit) _hangarSlotLightInitializer->Initialize(position, _hangarUnit->PersonalCameraSettings().Light);
}

Task<> HangarSlot::PlayMasteryLvlUpAnimation(bool rarityIncrease) {
  co_await Delay(std::chrono::milliseconds(_vfxMasteryLvlUpDelay), DestroyToken());
  (rarityIncrease ? _vfxMasteryLvlUpRarity : _vfxMasteryLvlUpDefault)->Play();
}

void HangarSlot::MoveInstant(CameraHorizontalPosition position) {
  // UnitAnimation isn't taken from the unit's framings: the offer sequence sets the view.
  // Update(0) applies it now, without letting time pass.
  if (position != CameraHorizontalPosition::UnitAnimation)
    return _cameraParent->PlaceAt(_hangarUnit->PersonalCameraSettings().At(position));
  _sequencePlayer->Play(kOffer, 1);
  _sequencePlayer->Update(0);
  if (_hangarUnit) _hangarUnit->SetShowImmediately(true);
}

Task<> HangarSlot::MoveSlotAnimated(CameraHorizontalPosition position, float time, CancellationToken token) {
  if (position == CameraHorizontalPosition::UnitAnimation) return PlayOfferSequence(std::move(token));
  return _cameraParent->MoveTo(_hangarUnit->PersonalCameraSettings().At(position), time, std::move(token));
}

void HangarSlot::CutToBone(const SingleHangarCameraParentBone& bone) {
  // Turning is off while the camera rides on the bone; ReturnCamera and RemoveUnit switch it on
  // again.
  _rotator->SetEnabled(false);
  _cameraParent->SetCameraParentAndReset(bone.Container(), bone.Fov());
}

Task<> HangarSlot::ReturnCamera() {
  co_await _cameraParent->ResetParentAndLocalPositionAnimated();
  if (_rotator) _rotator->SetEnabled(true);
}

Task<> HangarSlot::PlayOfferSequence(CancellationToken token) {
  _cameraParent->ActivateVirtualCamera(CameraType::OfferCommon);
  _sequencePlayer->Play(kOffer);
  // Runs when the coroutine is left, by a normal end or by cancellation, so the camera doesn't
  // stay with the offer.
  const Subscription stop([this] {
    if (!_sequencePlayer) return;
    _sequencePlayer->Rebind();
    _cameraParent->ActivateVirtualCamera(CameraType::UnitOld);
  });
  RunUnitAnimation(token).Forget();
  // A destroyed player counts as finished. The unit's animation, started above, isn't waited for.
  co_await WaitUntil([this] { return !_sequencePlayer || !_sequencePlayer->IsPlaying(); }, token);
}

Task<> HangarSlot::RunUnitAnimation(CancellationToken token) {
  // Held in a local, since the slot may get another model during the delay; the one that was reset
  // is the one to run, if it still exists.
  const auto unit = _hangarUnit;
  if (!unit) co_return;
  unit->ResetAnimation();
  co_await DelaySeconds(_delayBeforeUnitAnimInOfferSec, token);
  if (unit) unit->RunAnimation();
}

}  // namespace game::hangar
