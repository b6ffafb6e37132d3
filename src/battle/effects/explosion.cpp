/*
 * Takes pooled explosions, puts them at a point and starts them, with a crater and a damage ring
 * laid on the ground beneath. A projectile hit picks its template by ricochet or collider tag,
 * while a container picks one by text tag and then at random. Both paths share the same order:
 * place, set the ring, activate. Activation only raises a flag, and the late frame turns that flag
 * into camera shake and sound.
 */
#include "battle/effects/explosion.h"

#include <algorithm>

#include "battle/camera/camera_extensions.h"
#include "platform/audio/sound.h"
#include "platform/core/random.h"
#include "platform/logging/console.h"
#include "platform/world/collider.h"
#include "platform/world/particle_system.h"

namespace game::effects {
namespace {

constexpr Vector3 kAboveGround{0, 0.1f, 0};

// The ray starts above the position, so a point lying right on the surface still finds it. The
// nearest hit can also be a unit, which UpdateCrater checks for.
std::optional<RaycastHit> GroundBelow(const Transform& transform) {
  return Raycasts::Nearest({transform.Position() + kVectorUp, -kVectorUp});
}

// A missing template or pool gives null, so callers test the result before they use it.
Ref<Explosion> Place(Ref<Explosion> original, const Vector3& position) {
  const auto pool = GameObjectPool::Instance;
  const auto explosion = original && pool ? pool->Create(original) : nullptr;
  if (explosion) explosion->GetTransform()->SetPosition(position);
  return explosion;
}

}  // namespace

Ref<Explosion> Explosion::Spawn(Ref<Explosion> original, const Vector3& position, const ProjectileHitInfo& info) {
  const auto explosion = Place(original, position);
  if (!explosion) return {};
  explosion->GetTransform()->SetParent(nullptr);
  explosion->SetAOE(info);
  explosion->Activate();
  return explosion;
}

void Explosion::Activate() {
  PlayableParticlesVFX::Activate();
  UpdateCrater();
  // Set again by a second activation in the same frame, yet OnLateFrame still fires just once.
  _isJustActivated = true;
}

void Explosion::SetAOE(const ProjectileHitInfo& info) {
  if (!_aoeIndicator) {
    // A template without a ring is an error only when the hit asked for one.
    if (info.showAOE) Console::Error("There is no aoe for explosion: {0}", Name());
    return;
  }
  _aoeIndicator->GetGameObject()->SetActive(info.showAOE);
  // The scale is a diameter: a radius of 3 gives 6 along x and z.
  _aoeIndicator->SetLocalScale({2 * info.radius, 1, 2 * info.radius});
  // This stays in force when no ground is found, and it clears the place left by an earlier use.
  _aoeIndicator->SetLocalPosition(kAboveGround);
  if (const auto ground = GroundBelow(*GetTransform())) _aoeIndicator->SetPosition(ground->point + kAboveGround);
}

void Explosion::UpdateCrater() {
  const auto ground = _crater ? GroundBelow(*GetTransform()) : std::nullopt;
  if (!ground) return;
  // No crater is shown on a unit, which could walk away from under it.
  _crater->GetGameObject()->SetActive(ground->object->Tag != TagName::Unit.Value);
  _crater->GetTransform()->SetPosition(ground->point + kAboveGround);
}

void Explosion::Visit(Fields& fields) {
  PlayableParticlesVFX::Visit(fields);
  fields("_crater", _crater);
  fields("_shake", _shake);
  fields("_emitter", _emitter);
  fields("_aoeIndicator", _aoeIndicator);
}

void Explosion::OnLateFrame() {
  // The flag is cleared before the screen test, so an explosion out of view loses its shake and
  // sound instead of having them later.
  if (!std::exchange(_isJustActivated, false)) return;
  if (!camera::CameraExtensions::IsObjectOnScreen(GetTransform()->Position(), true)) return;
  if (_shake) camera::CameraExtensions::Shake();
  if (_emitter) _emitter->Play();
}

void CollisionExplosion::Show(const HitInfo& hitInfo, const ProjectileHitInfo& projectileHitInfo,
                              bool isRicochet) const {
  Explosion::Spawn(isRicochet ? _ricochetExplosion : TemplateFor(hitInfo.ColliderTag), hitInfo.Target,
                   projectileHitInfo);
}

Ref<Explosion> CollisionExplosion::TemplateFor(simulation::ColliderTag tag) const {
  switch (tag) {
    case simulation::ColliderTag::Terrain: return _terrainExplosion;
    case simulation::ColliderTag::Building: return _buildingExplosion;
    case simulation::ColliderTag::Human: return _humanExplosion;
    case simulation::ColliderTag::Vehicle: return _vehicleExplosion;
  }
  // Only a tag outside the four cases throws; a known tag with no template gives null, and Spawn
  // then does nothing.
  throw ArgumentOutOfRangeException("hitInfo");
}

void CollisionExplosion::Visit(Fields& fields) {
  fields("_terrainExplosion", _terrainExplosion);
  fields("_buildingExplosion", _buildingExplosion);
  fields("_humanExplosion", _humanExplosion);
  fields("_vehicleExplosion", _vehicleExplosion);
  fields("_ricochetExplosion", _ricochetExplosion);
}

Ref<Explosion> VFXReference::GetEffect() const { return GetRandom(effectList); }

void VFXReference::Visit(Fields& fields) {
  fields("tag", tag);
  fields("effectList", effectList);
  fields("isDefault", isDefault);
}

const VFXReference* VFXContainer::GetVfxDefaultReference() const {
  const auto found = std::ranges::find(_vfxReferences, true, &VFXReference::isDefault);
  return found == _vfxReferences.end() ? nullptr : &*found;
}

// An empty tag goes to the default even if some reference has an empty tag itself.
const VFXReference* VFXContainer::GetVfxReference(std::string_view tag) const {
  const auto found = std::ranges::find_if(_vfxReferences, [&](const auto& one) { return one.tag.Value == tag; });
  return tag.empty() || found == _vfxReferences.end() ? GetVfxDefaultReference() : &*found;
}

Ref<Explosion> VFXContainer::GetEffect(std::string_view tag) const {
  const auto* const reference = GetVfxReference(tag);
  if (!reference) throw InvalidOperationException("The effect container has no default reference.");
  return reference->GetEffect();
}

void VFXContainer::SpawnEffect(const VFXContainer& container, std::string_view tag, const Vector3& position,
                               const Vector3& normal) {
  // With a chance of 0.25, a draw of 0.6 spawns nothing and a draw of 0.2 goes on. The template is
  // looked up only after the draw succeeds.
  if (Random::Between(0.0f, 1.0f) > container.chanceToSpawn) return;
  const auto explosion = Place(container.GetEffect(tag), position);
  if (!explosion) return;
  // Turned before Activate, which then sets the crater's position in world space.
  explosion->GetTransform()->SetRotation(FromToRotation(kVectorUp, normal));
  explosion->SetAOE({});  // its last use may have left a ring
  explosion->Activate();
}

void VFXContainer::Visit(Fields& fields) {
  fields("_vfxReferences", _vfxReferences);
  fields("chanceToSpawn", chanceToSpawn);
}

}  // namespace game::effects
