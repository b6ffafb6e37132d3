/*
 * Drives the look of a building from scaffolding to ruin. The scaffolding plays its animation and
 * particles at a speed fitted to the building time, a separate component lifts the model to its
 * local origin, and the ruin and its rocket are objects switched on or off. Scaffolding is pooled,
 * so what one use sets has to be undone in Complete and Deactivate before the next.
 */
#include "battle/views/construction_visuals.h"

#include "battle/views/building_view.h"
#include "battle/views/render_detected_view.h"
#include "battle/views/team_materials.h"
#include "battle/views/view_helpers.h"
#include "framework/scene/scene_extensions.h"
#include "framework/scene/view_extensions.h"
#include "platform/animation/animator.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/particle_system.h"

namespace game::views {
namespace {

constexpr AnimationId kBuild = "build", kSpeed = "speed";

}  // namespace

void ScaffoldingPoolObject::Visit(Fields& fields) {
  fields("_particles", _particles);
  fields("_animator", _animator);
  fields("_animationTime", _animationTime);
}

void ScaffoldingPoolObject::OnWake() {
  if (_particles) _vfx = _particles->GetComponentsInChildren<ParticleSystem>();
}

void ScaffoldingPoolObject::Activate() { SetVisible(this, true); }

void ScaffoldingPoolObject::Deactivate() {
  SetVisible(this, false);
  // Clears a build trigger that hasn't been used up, so that it can't start the animation on the
  // next use.
  _animator->ResetTrigger(kBuild);
}

void ScaffoldingPoolObject::StartAnimation(float buildingTime) {
  // An _animationTime of 6 over 12 seconds of building gives 0.5. A building time of zero or less
  // gives 1 and avoids the division.
  const auto speed = buildingTime > 0 ? _animationTime / buildingTime : 1;
  _animator->SetFloat(kSpeed, speed);
  _animator->SetSpeed(speed);
  _animator->SetTrigger(kBuild);
  for (const auto& particles : _vfx) {
    particles->Settings.SimulationSpeed = speed;
    particles->Play();
  }
}

void ScaffoldingPoolObject::InheritVisibility(Ref<GameplayObjectView> view) {
  // The component stays on the pooled object and is found again on a later use, which is why
  // Complete resets it instead of removing it.
  FindOrAddComponent(this, _renderDetectedView)->Init(view);
}

void ScaffoldingPoolObject::Complete() {
  BuildingView = nullptr;
  if (_renderDetectedView) _renderDetectedView->Reset();
  GameObjectPool::Release(this);
}

void ConstructionModelRaiseAnimation::Visit(Fields& fields) {
  fields("_startVector", _startVector);
  fields("_animationTime", _animationTime);
}

void ConstructionModelRaiseAnimation::OnFrame() {
  _timer += GameTime::Delta();
  const auto hasArrived = _timer >= _animationTime;
  // Halfway through, a start of -8 has come up to -4. Arrival is tested first, so an
  // _animationTime of 0 ends on the first frame without a division.
  GetTransform()->SetLocalPosition(hasArrived ? Vector3() : _startVector * (1 - _timer / _animationTime));
  // Only this component goes; the model stays.
  if (hasArrived) Destroy(Ref<Component>(this));
}

void CommandCenterDestructionPlayer::Visit(Fields& fields) {
  fields("_destructionAppearance", _destructionAppearance);
  fields("_rocket", _rocket);
}

void CommandCenterDestructionPlayer::ApplyCustomization(bool isOwnedByTeam, const TeamMaterialConfig* config,
                                                        const Color& color) {
  if (const auto customization = GetComponent<CustomizationBuilding>())
    customization->Apply(isOwnedByTeam, config, color);
}

CommandCenterDestructionPlayer& CommandCenterDestructionPlayer::WithRockets(bool withRockets) {
  // Sets the rocket either way, so an earlier choice doesn't linger.
  SetVisible(_rocket, withRockets);
  return *this;
}

void CommandCenterDestructionPlayer::Play() { SetVisible(_destructionAppearance, true); }

void CommandCenterDestructionPlayer::Stop() { SetVisible(_destructionAppearance, false); }

}  // namespace game::views
