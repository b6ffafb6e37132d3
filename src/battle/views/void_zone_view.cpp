/*
 * Shows zones from their announcement or start until their effects have died out. When an entity
 * is bound, the base view takes the size from the zone's data and starts the ground mark, and
 * derived views add their own effects. When the entity goes, the effects are stopped and the view
 * returns to the pool after a delay. The mark runs its fades in OnFrame and keeps itself enabled
 * only while a fade is in progress.
 */
#include "battle/views/void_zone_view.h"

#include <utility>

#include "battle/effects/vfx.h"
#include "battle/views/view_helpers.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/particle_system.h"
#include "simulation/combat/void_zone.h"

namespace game::views {

using namespace simulation;

namespace {

const LoggerOf<BaseVoidZoneView> s_log;

// Covers zones that are there, and those that are announced.
const VoidZoneData* DataOf(const Frame& frame, EntityRef entity) {
  // A zone that is already there takes precedence over an announcement. The result is null when
  // the entity has neither component.
  if (const auto* const zone = frame.Get<VoidZone>(entity)) return frame.Find(zone->assetConf);
  const auto* const coming = frame.Get<VoidZoneDelaySpawn>(entity);
  return coming ? frame.Find(coming->assetConf) : nullptr;
}

// A radius of 3 gives the scale {6, 1, 6}, which fits a model one unit wide. The height isn't
// scaled.
Vector3 ScaleOf(const VoidZoneData& data) { return {2 * ToFloat(data.radius), 1, 2 * ToFloat(data.radius)}; }

}  // namespace

void AoeIndicatorEffect::Visit(Fields& fields) {
  fields("_aoeEffect", _aoeEffect);
  fields("_aoeEffectRenderer", _aoeEffectRenderer);
  fields("_fadeInDuration", _fadeInDuration);
  fields("_fadeOutDuration", _fadeOutDuration);
  fields("_targetAlpha", _targetAlpha);
}

// Resets everything a former use may have left behind, since a pooled view plays its mark again.
// The renderer has to be set, while the particle effect is optional.
void AoeIndicatorEffect::Play(const Frame& frame, EntityRef entity) {
  Configure(frame, entity);
  _time = 0;
  _isFadingOut = false;
  // Without a fade-in the mark has its full alpha at once and doesn't start with a transparent
  // frame.
  _aoeEffectRenderer->Properties.Set(properties::kFade, _fadeInDuration > 0 ? 0 : _targetAlpha);
  SetEnabled(true);
  SetVisible(this, true);
}

void AoeIndicatorEffect::Configure(const Frame& frame, EntityRef entity) {
  const auto* const data = DataOf(frame, entity);
  if (!data) return s_log.Error("Void zone component not found at [{0}], name: [{1}]", entity, Name());
  GetTransform()->SetLocalScale(ScaleOf(*data));
  GetTransform()->SetLocalPosition(kVectorUp * 0.1f);
  if (!_aoeEffect) return;
  // The particles start when the fade-in ends, so they get what the two fades leave: a zone of 10
  // seconds with fades of 1 and 2 gives them 7.
  _aoeEffect->Settings.Duration = ToFloat(data->lifetime) - _fadeInDuration - _fadeOutDuration;
  _aoeEffect->Settings.Lifetime = _aoeEffect->Settings.Duration;
}

void AoeIndicatorEffect::Stop() {
  _time = 0;
  _isFadingOut = true;
  if (_aoeEffect) _aoeEffect->Pause();
  // OnFrame has switched the component off at the end of the fade-in, so it must be enabled again
  // for the fade-out to run.
  SetEnabled(true);
}

void AoeIndicatorEffect::OnFrame() {
  _time += GameTime::Delta();
  const auto duration = _isFadingOut ? _fadeOutDuration : _fadeInDuration;
  // A duration of 0 gives 1 without a division. With a target alpha of 0.8, a quarter of the way
  // through, the mark has 0.2 when fading in and 0.6 when fading out.
  const auto part = _time < duration ? _time / duration : 1;
  _aoeEffectRenderer->Properties.Set(properties::kFade, _targetAlpha * (_isFadingOut ? 1 - part : part));
  if (part < 1) return;
  // Reached once per fade: the end of the fade-in starts the particles, and the end of the
  // fade-out stops them and hides the mark.
  if (_aoeEffect) _isFadingOut ? _aoeEffect->Stop() : _aoeEffect->Play();
  SetEnabled(false);
  SetVisible(this, !_isFadingOut);
}

void BaseVoidZoneView::Visit(Fields& fields) {
  BattleEntityView::Visit(fields);
  fields("_returnToPoolDelay", _returnToPoolDelay);
  fields("_aoeIndicatorEffect", _aoeIndicatorEffect);
  fields("_scaledToZone", _scaledToZone);
}

void BaseVoidZoneView::OnEntityRefInstantiated(Session& game) {
  if (const auto* const data = DataOf(game.VerifiedFrame(), Entity()); data && _scaledToZone)
    _scaledToZone->SetLocalScale(ScaleOf(*data));
  if (_aoeIndicatorEffect) _aoeIndicatorEffect->Play(game.VerifiedFrame(), Entity());
}

// An entity that is still there means that the whole game is ending.
void BaseVoidZoneView::OnEntityRefDestroyed(Session& game) {
  if (_aoeIndicatorEffect) _aoeIndicatorEffect->Stop();
  BackToPoolAfter(game.VerifiedFrame().IsValid(Entity()) ? 0 : _returnToPoolDelay).Forget();
}

void BaseVoidZoneView::OnBattleStateTick(Session& game, const Frame& /*frame*/) {
  // The flag starts as false, so a zone that is seen from the beginning causes one update, and one
  // that isn't causes none until it is detected.
  const bool isDetected = ReadDetected(true);
  if (std::exchange(_isDetected, isDetected) != isDetected) UpdateVisualsByDetection(game, isDetected);
}

void DefaultVoidZoneView::Visit(Fields& fields) {
  BaseVoidZoneView::Visit(fields);
  fields("_vfx", _vfx);
}

void DefaultVoidZoneView::OnEntityRefInstantiated(Session& game) {
  BaseVoidZoneView::OnEntityRefInstantiated(game);
  if (_vfx) _vfx->Play();
}

void DefaultVoidZoneView::OnEntityRefDestroyed(Session& game) {
  if (_vfx) _vfx->Stop();
  BaseVoidZoneView::OnEntityRefDestroyed(game);
}

void OwnerDifferedVoidZoneView::Visit(Fields& fields) {
  BaseVoidZoneView::Visit(fields);
  fields("_allyVfx", _allyVfx);
  fields("_enemyVfx", _enemyVfx);
}

void OwnerDifferedVoidZoneView::OnEntityRefInstantiated(Session& game) {
  BaseVoidZoneView::OnEntityRefInstantiated(game);
  // The side is decided once, when the view is bound, and isn't looked at again during the zone's
  // life.
  const auto isAlly = IsOwnTeam(battle::GetOwnerType(game, ReadOwner()));
  SetVisible(_allyVfx, isAlly);
  SetVisible(_enemyVfx, !isAlly);
  _currentOwnerVfx = isAlly ? _allyVfx : _enemyVfx;
  _currentOwnerVfx->SetActive(true);
}

void OwnerDifferedVoidZoneView::OnEntityRefDestroyed(Session& game) {
  // Clearing the reference means that the effect is stopped only once, and that a reused view
  // doesn't hold on to its former side.
  if (const auto vfx = std::exchange(_currentOwnerVfx, nullptr)) vfx->Stop();
  BaseVoidZoneView::OnEntityRefDestroyed(game);
}

void ThermiteMixtureVoidZoneView::Visit(Fields& fields) {
  DefaultVoidZoneView::Visit(fields);
  fields("_addLifeTimeAddition", _addLifeTimeAddition);
  fields("_addLifetimeParticles", _addLifetimeParticles);
  fields("_addDurationParticles", _addDurationParticles);
}

void ThermiteMixtureVoidZoneView::OnEntityRefInstantiated(Session& game) {
  // An entity that is only announced has no VoidZone yet, so its particles keep the settings they
  // had.
  if (const auto* const zone = Read<VoidZone>()) {
    const auto emptied = [](Ref<ParticleSystem> particles) -> ParticleSettings& {
      // Particles already in the air are removed before the settings change, so none is left over
      // from an earlier use.
      particles->Stop();
      particles->Clear();
      return particles->Settings;
    };
    // A zone of 10 seconds with the default addition of 3 gives these particles a lifetime of 13,
    // and the ones below a duration of 10.
    for (const auto& one : _addLifetimeParticles)
      emptied(one).Lifetime = ToFloat(zone->lifetime) + _addLifeTimeAddition;
    for (const auto& one : _addDurationParticles) emptied(one).Duration = ToFloat(zone->lifetime);
  }
  // Comes last because it plays the effect, which has to start with the new settings.
  DefaultVoidZoneView::OnEntityRefInstantiated(game);
}

}  // namespace game::views
