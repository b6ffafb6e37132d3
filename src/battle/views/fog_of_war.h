// Darkens what the local player's team can't see, on the map and on the minimap.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "framework/locators/battle_services.h"
#include "platform/graphics/texture.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/parallel_job.h"

namespace game {
class MeshRenderer;
class RawImage;
}  // namespace game
namespace game::lockstep {
class Session;
}

namespace game::views {

// Computes the fog's texture row by row: clear white in full sight, opaque black out of it, and a soft edge between.
struct ConstructFowJob {
  static constexpr float kSpotRadiusOffset = 15;  // the width of the edge

  struct Source {
    Vector2 position;  // x and z
    float radius = 0;
  };

  Rect field;  // what the texture covers, its first row at the lowest z
  int textureWidth = 0;
  int textureHeight = 0;
  std::span<Color32> textureData;
  std::vector<Source> sources;

  void Execute(int y) const;
};

class FoWController final : public Component {
 public:
  // Whether a unit of the local player's team sees that place. Without fog all is seen.
  static bool IsRevealed(const Vector3& position);

  Ref<Texture> FogTexture() const { return _texture.get(); }  // null until a battle has started

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  void OnLateFrame() override { _job.Complete(); }
  void OnDestroy() override { _job.Complete(); }

 private:
  void OnGameStarted(lockstep::Session& game);
  void OnGameDestroyed(lockstep::Session& game);
  void CreatePlane();
  void CollectSources();

  Vector2 _levelSize{153, 153};  // half of its extent along x and z
  int _textureSize = 128;
  Ref<MeshRenderer> _fowPlaneTemplate;

  lockstep::Session* _game = nullptr;
  std::int32_t _shownTick = -1;
  std::shared_ptr<Texture> _texture;
  ConstructFowJob _fog;
  ParallelJob _job{[this](int y) { _fog.Execute(y); }};
};

// The minimap's picture of the fog. It is a service of the battle, and must be awake before the battle starts.
class MinimapFoWLayerUI final : public Component, public Implements<IBattleService> {
 public:
  void SetTexture(Ref<Texture> texture, const Rect& field);  // the field is the ground that the texture covers

  void Visit(Fields& fields) override;

 protected:
  void Validate() override;
  void OnWake() override;
  void OnDestroy() override { BattleServices::Unregister<MinimapFoWLayerUI>(); }

 private:
  Ref<RawImage> _minimapFoWLayer;
};

}  // namespace game::views
