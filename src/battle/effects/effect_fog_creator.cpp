/*
 * Samples a circle into points and turns them into a ring mesh that fades out at one edge, with
 * its middle filled on request. The mesh exists only between enabling and disabling the component,
 * and UpdateMesh rebuilds it from the current fields during that time. Separately, the values of a
 * fog asset are copied into global shader properties.
 */
#include "battle/effects/effect_fog_creator.h"

#include <cmath>
#include <utility>

#include "platform/scene/space_math.h"

namespace game::effects {

void EffectFogCreator::UpdateMesh() {
  if (_combMeshFog) UpdateFogMesh(*_combMeshFog, CurveCreator());
}

std::vector<Vector3> EffectFogCreator::CurveCreator() const {
  std::vector<Vector3> points;
  // The last sample stops short of a full turn, because UpdateFogMesh joins it to the first. Three
  // segments give 0, -120 and -240 degrees.
  for (int i = 0; i < segments; ++i) {
    const auto part = static_cast<float>(i) / static_cast<float>(segments);
    points.push_back(Quaternion::FromAxis(kVectorUp, -360 * part) * kVectorForward *
                     (radius * radiusCurve.Evaluate(part)));
  }
  return points;
}

void EffectFogCreator::UpdateFogMesh(Mesh& meshGen, std::span<const Vector3> points) const {
  Geometry ring;
  const auto count = static_cast<std::uint32_t>(points.size());
  // The ring's vertices come in pairs, so this is both where their indices wrap and the index of
  // the centre vertex that follows them.
  const auto middle = 2 * count;
  for (std::uint32_t j = 0; j < count; ++j) {
    const auto normal = GetNormal(j, points);
    const auto part = InverseLerp(0, static_cast<float>(count - 1), static_cast<float>(j));
    // The axis runs along the circle, so the roll tilts the edge out of the ring's plane; at 0 it
    // stays flat.
    const auto edge =
        Quaternion::FromAxis(Cross(normal, kVectorUp), roll) * normal * (edgeCurveMult * edgeCurve.Evaluate(part));
    const auto u = std::abs(1 - 2 * static_cast<float>(j) / static_cast<float>(count));  // there and back: no seam
    ring.vertices.push_back({.position = points[j], .uv = {u, 0, 0}});
    ring.vertices.push_back({.position = points[j] - edge, .color = {0, 0, 0, 0}, .uv = {u, 1, 0}});
    const auto i = 2 * j;
    // With three points the last pair starts at 4 and is followed by 0, which closes the ring.
    const auto next = (i + 2) % middle;
    ring.indices.insert(ring.indices.end(), {i, next, i + 1, i + 1, next, next + 1});
    if (cap) ring.indices.insert(ring.indices.end(), {i, middle, next});
  }
  // The cap's triangles already refer to this vertex, so it has to come directly after the ring's
  // own.
  if (cap) ring.vertices.emplace_back();
  meshGen.Set(std::move(ring));
}

// Uses the two neighbours of a point, wrapping at both ends. Adding the size before subtracting 1
// keeps the unsigned index from going below zero. The points must not be empty.
Vector3 EffectFogCreator::GetForward(std::size_t i, std::span<const Vector3> points) {
  return DirectionOf(points[(i + 1) % points.size()] - points[(i + points.size() - 1) % points.size()]);
}

Vector3 EffectFogCreator::GetNormal(std::size_t i, std::span<const Vector3> points) {
  return DirectionOf(Cross(GetForward(i, points), kVectorUp));
}

void EffectFogCreator::Visit(Fields& fields) {
  fields("radius", radius);
  fields("roll", roll);
  fields("radiusCurve", radiusCurve);
  fields("edgeCurve", edgeCurve);
  fields("edgeCurveMult", edgeCurveMult);
  fields("segments", segments);
  fields("cap", cap);
  fields("fog_", fog_);
}

void EffectFogCreator::OnEnable() {
  _combMeshFog = New<Mesh>("Fog");
  // The renderer gets a mere reference; the component owns the mesh.
  GetComponent<MeshRenderer>()->SetMesh(Ref(_combMeshFog.get()));
  UpdateMesh();
}

void FXFogParameters::Visit(Fields& fields) {
  fields("fogTexture", fogTexture);
  fields("texFogScale", texFogScale);
  fields("texFogRowsColumns", texFogRowsColumns);
  fields("texFogSpeed", texFogSpeed);
  fields("rampFogTexture", rampFogTexture);
  fields("fogHeight", fogHeight);
  fields("fogHeightBlur", fogHeightBlur);
  fields("fogPosition", fogPosition);
  fields("fogBlur", fogBlur);
  fields("tintFogColor", tintFogColor);
  fields("tintFogPosition", tintFogPosition);
  fields("tintFogBlur", tintFogBlur);
  fields("alphaFogPosition", alphaFogPosition);
  fields("alphaFogBlur", alphaFogBlur);
  fields("alphaFogMultiplier", alphaFogMultiplier);
  fields("rgbFogMultiplier", rgbFogMultiplier);
}

// Copies the values as they are now, so a later change to the asset reaches the shaders only when
// this runs again.
void RenderManager::UpdateShaderVariables() const {
  const auto& fog = *fogParameters;
  const std::pair<const char*, PropertyValue> values[] = {
      {"_fogTexture", fog.fogTexture},
      {"_texFogScale", fog.texFogScale},
      {"_texFogRowsColumns", Vector4{fog.texFogRowsColumns.x, fog.texFogRowsColumns.y, 0, 0}},
      {"_texFogSpeed", fog.texFogSpeed},
      {"_rampFogTexture", fog.rampFogTexture},
      {"_fogHeight", fog.fogHeight},
      {"_fogHeightBlur", fog.fogHeightBlur},
      {"_fogPosition", fog.fogPosition},
      {"_fogBlur", fog.fogBlur},
      {"_tintFogColor", fog.tintFogColor},
      {"_tintFogPosition", fog.tintFogPosition},
      {"_tintFogBlur", fog.tintFogBlur},
      {"_alphaFogPosition", fog.alphaFogPosition},
      {"_alphaFogBlur", fog.alphaFogBlur},
      {"_alphaFogMultiplier", fog.alphaFogMultiplier},
      {"_rgbFogMultiplier", fog.rgbFogMultiplier},
  };
  for (const auto& [name, value] : values) Material::SetGlobal(PropertyId(name), value);
}

void RenderManager::Visit(Fields& fields) { fields("fogParameters", fogParameters); }

}  // namespace game::effects
