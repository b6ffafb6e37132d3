/*
 * Adds a glowing material to a target's meshes and drives its strength frame by frame through
 * delay, fade-in, hold and fade-out. SetTarget collects the meshes and copies the material, so it
 * comes before Play, which puts the copy on and starts the clock. Ignition chooses between two
 * such decorators and uses the length returned by Play to know when to report the end.
 */
#include "battle/effects/ignition.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "framework/scene/scene_extensions.h"
#include "framework/scene/view_extensions.h"
#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/mesh_renderer.h"
#include "platform/world/particle_system.h"

namespace game::effects {
namespace {

const LoggerOf<ExtraMaterialDecorator> s_log;
const PropertyId kFadeId("_Fade");
const PropertyId kBurningId("_Progress");

// A length of zero counts as complete, which avoids dividing by it. The result may exceed 1, so
// callers clamp it where that matters.
float PartOf(float time, float length) { return length > 0 ? time / length : 1; }

}  // namespace

void ExtraMaterialDecorator::SetTarget(Ref<Transform> parent) {
  if (parent == _root) return;
  // Has to run while _renderers and the material copy still belong to the old target, since it
  // uses both to find what to take off.
  RemoveMaterial();
  _root = parent;
  _renderers = parent->GetComponentsInChildren<MeshRenderer>();
  std::erase_if(_renderers, [this](const auto& one) { return std::ranges::count(_excludeRenderersName, one->Name()); });
  if (!_illuminatingMeshMaterial) {
    s_log.Warning("{0}", "No Extra Material {gameObject.name}");
    return;
  }
  // Each target gets its own copy, so fading one does not change others made from the same
  // material.
  _illuminatingMeshMaterialInstance = Material::CopyOf(*_illuminatingMeshMaterial);
  AddEmitter();
}

float ExtraMaterialDecorator::Play() {
  // Past the fade-in, the clock returns to the start of the hold. With the default times this
  // returns 1.5 seconds, against 2 for a full run.
  if (_step > _fadeStartDuration && GetGameObject()->IsActive()) {
    for (const auto& system : _particleSystems) system->Play();  // the fade-out has stopped them
    _step = _fadeStartDuration;
    _fadeStep = 0;
    AddMaterial();
    return _duration + _fadeFinishDuration;
  }
  SetVisible(this, true);
  AddMaterial();
  Reset();
  return _fadeStartDuration + _duration + _fadeFinishDuration;
}

void ExtraMaterialDecorator::SetActive(bool active) {
  // Once the fade-out has begun, `false` hides at once. Otherwise the clock jumps to the end of
  // the hold, and as OnFrame tests for strictly greater, the fade-out begins one frame after the
  // next.
  if (active || _fadeStep > 0)
    SetVisible(this, active);
  else
    _step = _duration + _fadeStartDuration;
}

void ExtraMaterialDecorator::Visit(Fields& fields) {
  fields("_excludeRenderersName", _excludeRenderersName);
  fields("_particleSystems", _particleSystems);
  fields("_emitterMeshFromRenderers", _emitterMeshFromRenderers);
  fields("_illuminatingMeshMaterial", _illuminatingMeshMaterial);
  fields("_fadeStartDuration", _fadeStartDuration);
  fields("_fadeFinishDuration", _fadeFinishDuration);
  fields("_duration", _duration);
  fields("_delay", _delay);
  fields("_fadeStart", _fadeStart);
  fields("_fadeEnd", _fadeEnd);
}

void ExtraMaterialDecorator::OnFrame() {
  const auto seconds = GameTime::Delta();
  _delayStep += seconds;
  if (_delayStep < _delay || !_illuminatingMeshMaterialInstance) return;

  // Runs from _fadeEnd up to _fadeStart, which is the full strength. With the defaults, 0.25
  // seconds in gives 0.5.
  auto fade = Lerp(_fadeEnd, _fadeStart, Clamp01(PartOf(_step, _fadeStartDuration)));
  if (_step > _fadeStartDuration + _duration) {
    // Still zero on the first frame of the fade-out, which is when the particles are told to stop.
    if (_fadeStep == 0)
      for (const auto& system : _particleSystems) system->Stop();
    _fadeStep += PartOf(seconds, _fadeFinishDuration);
    // _fadeStep is above zero here, so this call hides the decorator instead of starting another
    // fade.
    if (_fadeStep >= 1) return SetActive(false);
    fade = Lerp(_fadeStart, _fadeEnd, _fadeStep);
  }
  _step += seconds;
  _illuminatingMeshMaterialInstance->Set(kFadeId, fade);
  _illuminatingMeshMaterialInstance->Set(kBurningId, PartOf(_step, _fadeStartDuration + _duration));
}

// The next target may be the same one with another model.
void ExtraMaterialDecorator::OnDisable() {
  RemoveMaterial();
  _root = nullptr;
}

void ExtraMaterialDecorator::AddMaterial() {
  // The flag is set only when there is a copy to add, and it keeps a repeated Play from adding a
  // second one.
  if (!_illuminatingMeshMaterialInstance || std::exchange(_materialAdded, true)) return;
  for (const auto& renderer : _renderers) {
    if (!renderer) continue;
    auto& materials = renderer->SharedMaterials;
    if (materials.empty()) materials.emplace_back();  // the first place is the main material's
    materials.emplace_back(_illuminatingMeshMaterialInstance.get());
  }
}

void ExtraMaterialDecorator::RemoveMaterial() {
  if (!std::exchange(_materialAdded, false)) return;
  for (const auto& renderer : _renderers)
    if (renderer) std::erase(renderer->SharedMaterials, Ref(_illuminatingMeshMaterialInstance.get()));
}

// The index counts the renderers left after the exclusions. A negative setting turns into a huge
// index and, like one past the end, gives no renderer.
void ExtraMaterialDecorator::AddEmitter() {
  const auto index = static_cast<std::size_t>(_emitterMeshFromRenderers);
  for (const auto& system : _particleSystems)
    system->ShapeRenderer = index < _renderers.size() ? _renderers[index] : nullptr;
}

void ExtraMaterialDecorator::Reset() {
  _delayStep = _step = _fadeStep = 0;
  // Otherwise the strength left from the last run would show until the delay has passed.
  if (_illuminatingMeshMaterialInstance) _illuminatingMeshMaterialInstance->Set(kFadeId, 0.0f);
}

void Ignition::SetEffectType(simulation::EffectType type) {
  // Every type other than ThermiteMixture gets the burning effect.
  _current = type == simulation::EffectType::ThermiteMixture ? _thermiteMixtureEffect : _burningEffect;
  for (const auto& decorator : {_burningEffect, _thermiteMixtureEffect}) SetVisible(decorator, decorator == _current);
}

void Ignition::Play() { _endTime = Current().Play() + GameTime::Now(); }

void Ignition::Visit(Fields& fields) {
  fields("_burningEffect", _burningEffect);
  fields("_thermiteMixtureEffect", _thermiteMixtureEffect);
}

void Ignition::OnFrame() {
  // _endTime starts at 0, so Play has to come before the first frame.
  if (GameTime::Now() >= _endTime) IsFinished.Raise();
}

ExtraMaterialDecorator& Ignition::Current() {
  // Burning is the default when no type has been set.
  if (!_current) _current = _burningEffect;
  return *_current;
}

}  // namespace game::effects
