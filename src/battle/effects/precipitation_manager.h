// Rain and snow, which fall only around the battle's camera.
#pragma once

#include <array>
#include <memory>
#include <span>

#include "platform/core/event.h"
#include "platform/world/mesh_renderer.h"

namespace game {
struct Particle;
}

namespace game::effects {

// Tells when the camera enters another cell of a grid of cubes.
class GridHandler final : public Component {
 public:
  using Cell = std::array<int, 3>;

  float gridSize = 10;
  Event<Cell> onPlayerGridChange;
  Vector3 offsetCenter;  // in cells

  Vector3 GetGridCenter(Cell cell) const;
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  Cell _lastPlayerGrid{-99999, -99999, -99999};
  bool _hasWarned = false;
};

struct EnvironmentParticlesSettings {
  float amount = 1;  // the part of the points that fall; with 0 nothing is drawn
  Color color;
  Color colorVariation;
  float fallSpeed = 3;         // cells a second
  Vector2 cameraRange{0, 15};  // they fade from the first distance on, over the second
  Vector2 flutterFrequency{0.988f, 1.234f};
  Vector2 flutterSpeed{0.01f, 0.01f};
  Vector2 flutterMagnitude{0.35f, 0.25f};
  Vector2 sizeRange{0.5f, 1};

  void Visit(Fields& fields);
};

// Draws a flat mesh of points in the camera's cell and in its 26 neighbours. The materials' shaders let them fall.
class PrecipitationManager final : public Component {
 public:
  using Needs = Components<GridHandler>;

  Ref<Texture> mainTexture;
  Ref<Texture> noiseTexture;
  Ref<Material> SnowMaterial;
  Ref<Material> RainMaterial;
  float windStrength = 0;  // from 0 to 1, which tilts the fall by 45 degrees
  float windYRotation = 0;
  int meshSubdivisions = 200;
  EnvironmentParticlesSettings rain;
  EnvironmentParticlesSettings snow{
      .fallSpeed = 0.25f, .cameraRange = {0, 10}, .flutterSpeed = {1, 0.5f}, .sizeRange = {0.05f, 0.025f}};

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  void OnPlayerGridChange(GridHandler::Cell cell);
  void RebuildPrecipitationMesh();
  void Show(Ref<MeshRenderer>& renderer, Ref<Material> material, const EnvironmentParticlesSettings& settings);

  Ref<GridHandler> _gridHandler;
  std::array<Matrix4, 27> _renderMatrices;
  std::shared_ptr<Mesh> _meshToDraw;
  Ref<MeshRenderer> _rainRenderer;
  Ref<MeshRenderer> _snowRenderer;
};

// Gives each place in the list of particles the same velocity in every step.
struct UpdateParticlesVelocitiesJob {
  void operator()(std::span<Particle> particles) const;
};

// Makes snow of the particle system beside it.
class CameraSnowVFXJobBehaviour final : public Component {
 protected:
  void OnFirstFrame() override;
};

}  // namespace game::effects
