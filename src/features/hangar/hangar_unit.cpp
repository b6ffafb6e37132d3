/*
 * Gives a hangar model its framings, poses, animations, level effect and skin. When a skin has
 * been applied, SkinAppliedHandler keeps its HangarSkin, and SetState then takes the poses from
 * there instead of from the model. Level-ups and trainings go through PlayLevelEffect to
 * VFXLevelControl, which restarts the effect and fades a tint over the model frame by frame.
 * ApplyCurrentSkin looks the skin up by cardId, so that has to be set first.
 */
#include "features/hangar/hangar_unit.h"

#include <algorithm>
#include <ranges>

#include "battle/views/game_appearance.h"
#include "battle/views/skin_applier.h"
#include "battle/views/skin_material_applier.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/mesh_renderer.h"
#include "platform/world/particle_system.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"

namespace game::hangar {
namespace {

const LoggerOf<HangarUnit> s_log;

constexpr float kSecondsOfTint = 1.2f;

}  // namespace

void CameraSettings::Visit(Fields& fields) {
  fields("position", position);
  fields("LocalPosition", LocalPosition);
  fields("LocalRotation", LocalRotation);
  fields("FieldOfView", FieldOfView);
  fields("DefaultRotation", DefaultRotation);
  fields("invertedXScale", invertedXScale);
}

void LightSettings::Visit(Fields& fields) {
  fields("LightType", Type);
  fields("CustomName", CustomName);
}

void HangarCameraSettings::Visit(Fields& fields) {
  fields("_lightSettings", Light);
  fields("_canRotate", CanRotate);
  fields("_cameraSettings", _cameraSettings);
}

const CameraSettings& HangarCameraSettings::At(CameraHorizontalPosition position) const {
  // The last of several framings for a position counts.
  for (const auto& settings : _cameraSettings | std::views::reverse)
    if (settings.position == position) return settings;
  throw KeyNotFoundException(Format("The model has no framing for {0}.", position));
}

void VisualModelStates::Visit(Fields& fields) {
  fields("MetaState", _metaState, "");
  fields("LobbySitState", _lobbySitState, "");
  fields("LobbyStandState", _lobbyStandState, "");
}

void VisualModelStates::SetState(ModelState state) {
  if (state > ModelState::LobbyStand) throw ArgumentOutOfRangeException("state");
  // The state picks its entry by position, so this list has to follow the order of ModelState.
  ShowOnly({_metaState, _lobbySitState, _lobbyStandState}, state);
}

void VFXLevelControl::Visit(Fields& fields) { fields("Effect", _effect); }

// The effect begins anew when it is switched on again, in the next frame.
void VFXLevelControl::Play(const Color& color) {
  _effect->SetActive(false);
  // OnFrame may still run in this frame; without the number it would switch the effect on at once
  // and the restart would be lost.
  _playedInFrame = GameTime::FrameCount();
  _color = color;
  _strength = 1;
  SetTint(color);
  // The effect was switched off above, so a search without inactive objects would miss its
  // systems.
  for (const auto& system : _effect->GetComponentsInChildren<ParticleSystem>(/*includeInactive=*/true))
    system->Settings.StartColor = color;
}

// What was cut short doesn't go on when the model comes back.
void VFXLevelControl::OnEnable() {
  _effect->SetActive(false);
  _strength = 0;
  SetTint(WithAlpha(_color, 0));
}

void VFXLevelControl::OnFrame() {
  if (_strength == 0 || GameTime::FrameCount() == _playedInFrame) return;
  _effect->SetActive(true);
  // Falls evenly to 0 within 1.2 seconds: after 0.3 seconds 1 - 0.3 / 1.2 = 0.75 of the alpha is
  // left. It stops at exactly 0, so the tint is written once more with no alpha and the next frame
  // returns early.
  _strength = std::max(0.0f, _strength - GameTime::Delta() / kSecondsOfTint);
  SetTint(WithAlpha(_color, _color.a * _strength));
}

void VFXLevelControl::SetTint(const Color& color) const {
  static const PropertyId kTint("_vfx_tint");
  // Searched anew with each call, so renderers that a skin has added since are tinted too.
  for (const auto& renderer : GetComponentsInChildren<MeshRenderer>()) renderer->Properties.Set(kTint, color);
}

void HangarLook::Visit(Fields& fields) {
  fields("_cameraSettings", cameraSettings);
  fields("VFXLevelControl", vfxControl, "");
  fields("_infoUnitAnimators", infoUnitAnimators, "");
  fields("_metaPresentationComponents", metaPresentationComponents, "");
  fields("_useUniqueGround", useUniqueGround);
  fields("_customVfxSizeTransform", customVfxSizeTransform, "");
}

void HangarUnit::Visit(Fields& fields) {
  _look.Visit(fields);
  fields("_notRotateable", _notRotateable);
  fields("_skinApplierComponent", _skinApplierComponent, "");
}

void HangarUnit::OnWake() {
  // An assigned component goes before one found on the same object. Without either, ApplySkin
  // falls back to the material appliers.
  if (!_skinApplierComponent) _skinApplierComponent = GetComponent<views::SkinApplierComponent>();
  if (_skinApplierComponent) _skinApplierComponent->SkinApplied.Subscribe(this, &HangarUnit::SkinAppliedHandler);
}

void HangarUnit::SkinAppliedHandler(const std::string& /*key*/, Ref<GameObject> skin) {
  _hangarSkin = skin->GetComponent<HangarSkin>();
}

void HangarUnit::SetState(ModelState state) {
  // A skin without VisualModelStates changes no pose; the model's own states aren't asked then.
  const auto poses = _hangarSkin ? _hangarSkin->GetComponent<VisualModelStates>() : GetComponent<VisualModelStates>();
  if (poses) poses->SetState(state);
}

std::vector<Ref<Animator>> HangarUnit::LiveAnimators() const {
  // A copy, so that taking out the missing animators leaves the look itself unchanged.
  auto animators = Look().infoUnitAnimators;
  for (auto missing = std::erase_if(animators, [](const auto& animator) { return !animator; }); missing > 0; --missing)
    s_log.Error("{0} has null animator in {1}", Name(), "InfoUnitAnimators");
  return animators;
}

void HangarUnit::SetAnimatorTrigger(AnimationId trigger) {
  for (const auto& animator : LiveAnimators()) animator->SetTrigger(trigger);
}

void HangarUnit::SetShowImmediately(bool value) {
  for (const auto& animator : LiveAnimators()) animator->SetBool("immediately", value);
  for (const auto& component : Look().metaPresentationComponents) component->SetEnabled(!value);
}

void HangarUnit::RunAnimation() {
  // After SetShowImmediately(true) the flag would still be set and the presentation components off
  // when the trigger comes.
  SetShowImmediately(false);
  SetAnimatorTrigger("RunAnimation");
}

void HangarUnit::PlayLevelUp() { PlayLevelEffect(views::GameAppearance::LevelUpColor()); }
void HangarUnit::PlayTraining() { PlayLevelEffect(views::GameAppearance::TrainingColor()); }

void HangarUnit::PlayLevelEffect(const Color& color) {
  // Falls back to the effect of the model's own look; if that is missing too, nothing plays.
  if (const auto effect = Look().vfxControl ? Look().vfxControl : _look.vfxControl) effect->Play(color);
}

Task<> HangarUnit::ApplyCurrentSkin() {
  RemoveSkin();
  // OrEmpty covers a profile without an inventory or without this card.
  return ApplySkin(MetaServer::Profile()->inventory.OrEmpty().cards.Get(cardId).OrEmpty().skin);
}

Task<> HangarUnit::ApplySkin(std::string skinId) {
  if (_skinApplierComponent) {
    _skinApplierComponent->UseInHangar(cardId);
    co_return co_await _skinApplierComponent->ApplySkin(skinId, true);
  }
  for (const auto& materials : GetComponentsInChildren<views::SkinMaterialApplierComponent>()) {
    // The list was made before the awaits, and a component can be destroyed during them.
    if (!materials) continue;
    materials->RemoveSkin();
    co_await materials->ApplyMaterial(skinId);
  }
}

void HangarUnit::RemoveSkin() {
  for (const auto& materials : GetComponentsInChildren<views::SkinMaterialApplierComponent>()) materials->RemoveSkin();
}

}  // namespace game::hangar
