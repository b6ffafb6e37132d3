// Small components and functions that scenes and screens share.
#pragma once

#include <optional>
#include <vector>

#include "platform/scene/game_object.h"
#include "platform/scene/space_math.h"

namespace game {

class ParticleSystem;

class RaycastUtils {
 public:
  // Only the layer "Terrain" counts. The screen point is seen through the main camera.
  static std::optional<Vector3> TryRaycastGround(Vector2 screenPoint);
  static std::optional<Vector3> TryRaycastGround(const Ray& ray);
};

// Shows only the most important of the objects that want to be shown.
class ObjectPriorityGroup final : public Component {
 public:
  // Takes effect with the next UpdateState. A component stands for its object.
  void UpdateValue(Ref<SceneObject> object, bool wantsToBeActive);
  void UpdateState();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  struct Entry {
    Ref<GameObject> Object;
    int Priority = 0;
    bool wantsToBeActive = false;
    void Visit(Fields& fields);
  };

  std::vector<Entry> _entries;
};

// Puts its object on whatever lies below it.
class ObjectSnap final : public Component {
 public:
  void Snap();
  void Visit(Fields& fields) override;

 private:
  float _offset = 0.1f;
};

// Keeps the effect beside it from playing until an animation asks for it.
class ParticleStarter final : public Component {
 public:
  void PartPaly();
  void PartStop();

 protected:
  void OnFirstFrame() override { PartStop(); }
};

}  // namespace game
