/*
 * Finds points on the terrain, decides which one of several competing objects is visible, sets
 * objects down on what lies below, and starts or stops particle effects. In the priority group,
 * waking sorts the entries, UpdateValue only records wishes, and UpdateState applies them, relying
 * on the sorted order.
 */
#include "services/app/scene_tools.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "framework/utils/stable_sort.h"
#include "platform/world/camera.h"
#include "platform/world/collider.h"
#include "platform/world/layers.h"
#include "platform/world/particle_system.h"

namespace game {

std::optional<Vector3> RaycastUtils::TryRaycastGround(Vector2 screenPoint) {
  const auto camera = Camera::Main();
  return camera ? TryRaycastGround(camera->ScreenPointToRay(screenPoint)) : std::nullopt;
}

std::optional<Vector3> RaycastUtils::TryRaycastGround(const Ray& ray) {
  const auto hit = Raycasts::Nearest(ray, Layers::MaskOf(Layers::kTerrain));
  return hit ? std::optional(hit->point) : std::nullopt;
}

void ObjectPriorityGroup::UpdateValue(Ref<SceneObject> object, bool wantsToBeActive) {
  const auto entry = std::ranges::find(_entries, object ? object->GetGameObject() : nullptr, &Entry::Object);
  if (entry == _entries.end()) return LoggerOf<ObjectPriorityGroup>().Warning("Entry is null.");
  entry->wantsToBeActive = wantsToBeActive;
}

void ObjectPriorityGroup::UpdateState() {
  // The entries stand with the highest priority first, so the first that wants to be active wins.
  // If none does, this is the end and every object is hidden.
  const auto shown = std::ranges::find_if(_entries, &Entry::wantsToBeActive);
  for (auto entry = _entries.begin(); entry != _entries.end(); ++entry)
    if (entry->Object) entry->Object->SetActive(entry == shown);
}

void ObjectPriorityGroup::Visit(Fields& fields) { fields("_entries", _entries); }

void ObjectPriorityGroup::OnWake() {
  // The minus puts high priorities first, and the stable sort keeps equals in their given order.
  StableSortBy(_entries, [](const Entry& entry) { return -entry.Priority; });
}

void ObjectPriorityGroup::Entry::Visit(Fields& fields) {
  fields("Object", Object);
  fields("Priority", Priority);
}

void ObjectSnap::Snap() {
  constexpr float kReach = 1000;
  // Without a hit within reach the object stays where it is.
  if (const auto hit = Raycasts::Nearest({GetTransform()->Position(), -kVectorUp}, Layers::kAll, kReach))
    GetTransform()->SetPosition(hit->point + kVectorUp * _offset);
}

void ObjectSnap::Visit(Fields& fields) { fields("_offset", _offset); }

void ParticleStarter::PartPaly() {
  if (const auto effect = GetComponent<ParticleSystem>()) effect->Play();
}

void ParticleStarter::PartStop() {
  if (const auto effect = GetComponent<ParticleSystem>()) effect->Stop();
}

}  // namespace game
