// A battle that is only put up to be looked at: land, models and effects, without a simulation.
#pragma once

#include <string>
#include <vector>

#include "battle/effects/effect_classes.h"
#include "battle/land/map_land.h"
#include "framework/pools/game_object_pool.h"
#include "platform/assets/assets.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/testing/frames.h"
#include "platform/world/camera.h"
#include "platform/world/model.h"

namespace game::land {

// Its destructor clears the scenes, so what Look, Put and Effect return must not be used after it,
// and a second stage can't stand beside it. That is also why it can't be copied.
class Stage {
 public:
  static constexpr Color kBlue{0.16f, 0.5f, 1, 1};
  static constexpr Color kRed{0.95f, 0.22f, 0.16f, 1};

  // There must be a renderer.
  explicit Stage(const std::string& map, const std::string& season = {}) {
    effects::RegisterEffectClasses();
    RegisterLandClasses();
    const auto land = GameObject::Create("Land")->AddComponent<MapLand>(map, season);
    // Without a renderer MapLand stops before it paints, and this wait would have no end.
    Finish(Start([land]() -> Task<> { co_await WaitUntil([land] { return land->IsPainted(); }); }));
    _camera = GameObject::Create("Camera")->AddComponent<Camera>();
  }
  Stage(const Stage&) = delete;
  ~Stage() { Scenes::Clear(); }

  Camera& Look(Vector2 at, float distance, float pitch = 48, float yaw = 24) {
    const auto transform = _camera->GetTransform();
    transform->SetAngles({pitch, yaw, 0});
    // Steps back along the view, so the angles must be set first. At pitch 48 and distance 100 the
    // camera stands about 74 high and 67 away over the ground.
    transform->SetPosition(Vector3{at.x, 0, at.y} - transform->Forward() * distance);
    return *_camera;
  }

  Ref<Model> Put(const std::string& name, Vector2 at, float yaw = 0) {
    const auto model = GameObject::Create(name)->AddComponent<Model>(name);
    model->SetTeamColor(name.starts_with("germany") ? kRed : kBlue);
    model->GetTransform()->SetPosition({at.x, 0, at.y});
    model->GetTransform()->SetAngles({0, yaw, 0});
    return model;
  }

  Ref<GameObject> Effect(const std::string& name, const Vector3& at, Ref<Transform> parent = {}) {
    // The handle is kept as long as the stage stands. The reference to it holds only until the
    // next call adds another.
    const auto& original = _templates.emplace_back(Assets::Load<GameObject>("Effects/" + name));
    original.Wait();
    const auto copy = Instantiate(original.Result(), parent);
    copy->GetTransform()->SetLocalPosition(at);
    // No pool hands out this copy, so it is activated by hand.
    if (const auto pooled = copy->GetComponent<PoolGameObject>()) pooled->Activate();
    return copy;
  }

  // Everything is in the fog but a circle.
  void Fog(Vector2 center, float radius) {
    constexpr int kTexels = 128;
    constexpr float kHalf = 150;
    _fog = New<Texture>("Fog", kTexels, kTexels);
    // Texel 0 lies at -150, texel 64 at 0 and texel 127 at about 147.7.
    const auto placeOf = [](int texel) { return (static_cast<float>(texel) / kTexels * 2 - 1) * kHalf; };
    for (int i = 0; auto& texel : _fog->Edit()) {
      // Rises from 0 at the radius to 1 at 15 within it: for a radius of 50, a distance of 42.5
      // gives 0.5.
      const auto seen =
          InverseLerp(radius, radius - 15, Distance({placeOf(i % kTexels), placeOf(i / kTexels)}, center));
      texel = Color32::From({seen, seen, seen, 1});
      ++i;
    }
    Geometry plane;
    plane.AddQuad({{-3 * kHalf, 0, -3 * kHalf}}, {{-3 * kHalf, 0, 3 * kHalf}}, {{3 * kHalf, 0, 3 * kHalf}},
                  {{3 * kHalf, 0, -3 * kHalf}});
    _fogMaterial = New<Material>(std::string(WorldShaders::kFogOfWar));
    _fogMaterial->Set(PropertyId("_MainTex"), Ref(_fog.get()));
    const auto renderer = GameObject::Create("Fog")->AddComponent<MeshRenderer>();
    renderer->SetMesh(New<Mesh>("Fog", plane));
    renderer->SetSharedMaterial(_fogMaterial.get());
  }

 private:
  Ref<Camera> _camera;
  std::vector<AssetHandle<GameObject>> _templates;
  // The fog's renderer and material get only plain pointers or Refs, so the stage owns both
  // objects.
  std::shared_ptr<Texture> _fog;
  std::shared_ptr<Material> _fogMaterial;
};

}  // namespace game::land
