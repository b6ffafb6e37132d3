/*
 * Shows a map as a model rendered by its own camera into a texture, and plays the pins on it.
 * CakeMapKit loads the model, hands it the side to show, and drops loads that have been overtaken.
 * CakeMapVisuals turns and colours the model, then starts its pin groups one after another, while
 * each group plays its own pins. Setup has to finish before the pins can play, and Clear gives
 * back the model, the camera's place and the texture.
 */
#include "features/team_hub/maps/cake_map_kit.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "battle/content/battle_mode.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/launch/battle_modifiers_config.h"
#include "framework/locators/battle_services.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/assets/assets.h"
#include "platform/core/fields.h"
#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/model.h"

namespace game::team_hub {
namespace {

const LoggerOf<CakeMapVisuals> s_log;

// Pairs the pins by index up to the shorter list, so extra pins stay where they are. Swapping
// twice restores the first arrangement.
void SwapPlaces(const CakeMapPinGroup& one, const CakeMapPinGroup& other) {
  for (std::size_t i = 0; i < std::min(one.Particles().size(), other.Particles().size()); ++i) {
    const auto first = one.Particles()[i]->GetTransform();
    const auto second = other.Particles()[i]->GetTransform();
    const auto place = first->LocalPosition();
    first->SetLocalPosition(second->LocalPosition());
    second->SetLocalPosition(place);
  }
}

}  // namespace

bool HasStrategyPoints() {
  std::shared_ptr<battle::IBattleModeProvider> running;
  // The order of the conditions matters: running is read only after TryGet has filled it. The
  // answer is false only in a WhatIf battle whose game mode has the flag enabled.
  return !BattleServices::TryGet(running) || running->BattleMode != battle::BattleMode::WhatIf ||
         !GlobalServices::Get<launch::IBattleModifiersConfig>()
              ->GetModeSync(running->GameMode)
              .IsFlagEnabled(simulation::FlagModifierKey::DestroyStrategyPoints);
}

void PinAnimationSetting::Visit(Fields& fields) {
  fields("_commonDelay", CommonDelay);
  fields("_groupDelay", GroupDelay);
  fields("_itemDelay", ItemDelay);
}

void CakeMapPinGroup::Visit(Fields& fields) {
  fields("_particles", _particles);
  fields("_type", _type);
}

Task<> CakeMapPinGroup::Animate(float itemDelay) {
  const auto disabled = DisableToken();
  for (const auto& pin : _particles) {
    // The first pin has no delay: three pins at 0.2 seconds start at 0, 0.2 and 0.4. An inactive
    // pin isn't played but still takes up its delay. The token ends the sequence when the group is
    // disabled.
    if (pin != _particles.front() && itemDelay > 0) co_await DelaySeconds(itemDelay, disabled);
    if (pin->GetGameObject()->IsActive()) pin->Play();
  }
}

void CakeMapPinGroup::Clear() {
  for (const auto& pin : _particles) {
    pin->Stop();
    pin->Clear();
  }
}

void CakeMapVisuals::PinFlipSetting::Visit(Fields& fields) {
  fields("groupPlayer", groupPlayer);
  fields("groupEnemy", groupEnemy);
}

void CakeMapVisuals::Visit(Fields& fields) {
  fields("_headquartersModel", _headquartersModel);
  fields("_colorPlayerBase", _colorPlayerBase);
  fields("_colorEnemyBase", _colorEnemyBase);
  fields("_yDefault", _yDefault);
  fields("_yFlip", _yFlip);
  fields("_pinsGroups", _pinsGroups);
  fields("_pinsFlipSettings", _pinsFlipSettings);
}

// Meant to run once on a newly created model, as CreateModel does: a second flipped call would
// swap the pins back.
void CakeMapVisuals::Setup(bool flipSides) {
  GetTransform()->SetLocalAngles({0, flipSides ? _yFlip : _yDefault, 0});
  if (flipSides)
    for (const auto& pair : _pinsFlipSettings) SwapPlaces(*pair.groupPlayer, *pair.groupEnemy);

  for (const auto& model : GetComponentsInChildren<Model>()) {
    if (!model->ModelName().starts_with(_headquartersModel)) continue;  // in winter its snow is named behind it
    // The side is measured in the model's own space, so the turn made above doesn't affect it.
    const bool isFirstTeam = GetTransform()->InverseTransformPoint(model->GetTransform()->Position()).z < 0;
    // A base at z = -3 gets the player's colour unflipped and the enemy's when flipped; at z = 3
    // it is the other way round.
    model->SetTeamColor(isFirstTeam != flipSides ? _colorPlayerBase : _colorEnemyBase);
  }
}

void CakeMapVisuals::AnimatePins(const PinAnimationSetting& timing) {
  s_log.Information("CakeMapVisuals.AnimatePins(commonDelay = '{0}', groupDelay = '{1}',itemDelay = '{2}')...",
                    timing.CommonDelay, timing.GroupDelay, timing.ItemDelay);
  // Clearing first lets a replay start without pins from the run before.
  ResetPins();
  // The check is made once, so the whole run follows one answer. The caller doesn't wait for the
  // pins.
  PlayGroups(timing, HasStrategyPoints()).Forget();
}

void CakeMapVisuals::ResetPins() {
  for (const auto& group : _pinsGroups) group->Clear();
}

// The timing is taken by value because the coroutine goes on after AnimatePins has returned, when
// a reference might no longer be valid.
Task<> CakeMapVisuals::PlayGroups(PinAnimationSetting timing, bool hasStrategyPoints) {
  const auto disabled = DisableToken();
  for (const auto& group : _pinsGroups) {
    // With a common delay of 1 and a group delay of 0.5, groups start at 1, 1.5 and 2 seconds.
    const auto delay = group == _pinsGroups.front() ? timing.CommonDelay : timing.GroupDelay;
    if (delay > 0) co_await DelaySeconds(delay, disabled);
    // A group that is left out has still used its delay. Groups aren't awaited, so the next delay
    // counts from the start of this one and their pins may overlap.
    if (group->GetGameObject()->IsActive() &&
        (hasStrategyPoints || group->Type() != CakeMapPinGroupType::StrategyPoints))
      group->Animate(timing.ItemDelay).Forget();
  }
}

void CakeMapKit::Visit(Fields& fields) {
  fields("_visualsPivot", _visualsPivot);
  fields("_camera", _camera);
  fields("_cameraPivotGeneric", _cameraPivotGeneric);
  fields("_cameraPivotClose", _cameraPivotClose);
  fields("_cameraAnimEase", _cameraAnimEase);
  fields("_cameraAnimDuration", _cameraAnimDuration);
  fields("_pinsAnimSettings_Generic", _pinsAnimSettings_Generic);
  fields("_pinsAnimSettings_Tutorial", _pinsAnimSettings_Tutorial);
  fields("_textureWidth", _textureWidth);
  fields("_textureHeight", _textureHeight);
}

Task<> CakeMapKit::Setup(const MapResource& mapSettings, bool createRenderTexture, bool flipSides) {
  // Without a render texture nothing is loaded, and the finished task lets callers await either
  // case alike.
  if (!createRenderTexture) return CompletedTask();
  _camera->RenderToTexture(_textureWidth, _textureHeight);
  SetVisible(_camera, true);
  return CreateModel(mapSettings.CakeMapPref.Reference(), flipSides);
}

// The address is a copy, so it stays valid while the coroutine is suspended.
Task<> CakeMapKit::CreateModel(std::string address, bool flipSides) {
  DestroyModel();
  // DestroyModel has already cancelled any earlier load, so from here only the newest request can
  // pass the check below.
  const auto load = _load.Begin(DestroyToken());
  const auto model = co_await Assets::Instantiate<CakeMapVisuals>(address, _visualsPivot);
  // Cancelling doesn't stop the instantiation itself. A model that arrives late, after Clear or a
  // newer Setup, is destroyed here instead of being put on show.
  if (load.IsCancelled()) {
    if (model) Destroy(model->GetGameObject());
    co_return;
  }
  _currentVisuals = model;
  model->Setup(flipSides);
  _isSetup = true;
}

void CakeMapKit::DestroyModel() {
  // Loads are cancelled as well as the finished model removed, or one in progress would still
  // appear later.
  _load.Cancel();
  if (const auto model = std::exchange(_currentVisuals, nullptr)) Destroy(model->GetGameObject());
}

void CakeMapKit::Clear() {
  _isSetup = false;
  DestroyModel();
  ResetCamera();
  ReleaseRenderTexture();
}

void CakeMapKit::ReleaseRenderTexture() {
  SetVisible(_camera, false);
  _camera->ReleaseTexture();
}

void CakeMapKit::ResetCamera() {
  // A glide still running would move the camera away from the pivot again.
  _cameraTween.Kill();
  _camera->GetTransform()->SetLocalPosition(_cameraPivotGeneric->LocalPosition());
  _camera->GetTransform()->SetLocalRotation(_cameraPivotGeneric->LocalRotation());
}

void CakeMapKit::AnimateCamera(Ref<Transform> target, float duration) {
  _cameraTween.Kill();
  const auto camera = _camera->GetTransform();
  // The start is captured once, but the target is read at each step, so a target that moves is
  // still reached. A glide that interrupts another sets out from wherever the camera is.
  const auto glide = [camera, target, position = camera->LocalPosition(),
                      rotation = camera->LocalRotation()](float part) {
    camera->SetLocalPosition(Lerp(position, target->LocalPosition(), part));
    camera->SetLocalRotation(Slerp(rotation, target->LocalRotation(), part));
  };
  // The tween runs from 0 to 1 as the share of the way, so one easing shapes both position and
  // rotation. It is bound to the camera's transform, which glide uses.
  _cameraTween = TweenTo([] { return 0.f; }, glide, 1.f, duration).SetEase(_cameraAnimEase).BindTo(camera);
}

void CakeMapKit::AnimatePinsGeneric() {
  if (_isSetup) _currentVisuals->AnimatePins(_pinsAnimSettings_Generic);
}

void CakeMapKit::AnimatePinsTutorial() {
  if (_isSetup) _currentVisuals->AnimatePins(_pinsAnimSettings_Tutorial);
}

}  // namespace game::team_hub
