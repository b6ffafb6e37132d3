// Mist: a soft-edged ring to draw it on, and the values that shaders see of it.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "platform/animation/curve.h"
#include "platform/world/mesh_renderer.h"

namespace game::effects {

// Gives the renderer beside it a ring that is opaque on its circle and clear at its other edge, while it is enabled.
class EffectFogCreator final : public Component {
 public:
  using Needs = Components<MeshRenderer>;

  float radius = 1;
  float roll = 0;  // of the edge around the circle, in degrees
  AnimationCurve radiusCurve{{{0, 1}, {1, 1}}};
  AnimationCurve edgeCurve{{{0, 1}, {1, 1}}};
  float edgeCurveMult = 1;
  int segments = 3;
  bool cap = true;       // fills the circle
  Ref<GameObject> fog_;  // templates have it, and nothing reads it

  void UpdateMesh();
  std::vector<Vector3> CurveCreator() const;
  void UpdateFogMesh(Mesh& meshGen, std::span<const Vector3> points) const;
  static Vector3 GetForward(std::size_t i, std::span<const Vector3> points);
  static Vector3 GetNormal(std::size_t i, std::span<const Vector3> points);

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override { _combMeshFog = nullptr; }

 private:
  std::shared_ptr<Mesh> _combMeshFog;
};

// An asset. Clouds take its tint.
struct FXFogParameters {
  Ref<Texture> fogTexture;
  float texFogScale = 0;
  Vector2 texFogRowsColumns;
  float texFogSpeed = 0;
  Ref<Texture> rampFogTexture;
  float fogHeight = 0;
  float fogHeightBlur = 0;
  float fogPosition = 0;
  float fogBlur = 0;
  Color tintFogColor;
  float tintFogPosition = 0;
  float tintFogBlur = 0;
  float alphaFogPosition = 0;
  float alphaFogBlur = 0;
  float alphaFogMultiplier = 0;
  float rgbFogMultiplier = 0;

  void Visit(Fields& fields);
};

// Publishes the parameters as global values of shaders when it is enabled.
class RenderManager final : public Component {
 public:
  Ref<FXFogParameters> fogParameters;

  void UpdateShaderVariables() const;
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override { UpdateShaderVariables(); }
};

}  // namespace game::effects
