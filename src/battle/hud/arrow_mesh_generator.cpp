/*
 * Builds a flat arrow mesh from a payload's four sizes and keeps it in a map under those sizes, so
 * equal payloads share one mesh until Dispose.
 */
#include "battle/hud/arrow_mesh_generator.h"

#include "platform/world/mesh.h"

namespace game::hud {

std::shared_ptr<Mesh> ArrowMeshGenerator::GenerateMesh(const ArrowMeshGeneratorPayload& payload) {
  auto& mesh = _cache[payload];
  if (mesh) return mesh;
  const float stem = payload.StemWidth / 2;
  const float tip = payload.TipWidth / 2;
  const float neck = payload.StemLength;
  const Vector2 corners[] = {
      {0, -stem}, {0, stem}, {neck, -stem}, {neck, stem}, {neck, tip}, {neck, -tip}, {neck + payload.TipLength, 0}};
  // Corners 0 to 3 make the stem and 4 to 6 the head; all three triangles wind the same way,
  // matching the normal.
  Geometry arrow{.indices = {0, 1, 3, 0, 3, 2, 4, 6, 5}};
  // The picture is as long as the stem is wide, and follows again and again.
  for (const auto corner : corners)
    arrow.vertices.push_back({.position = {corner.x, corner.y, 0},
                              .normal = {0, 0, -1},
                              .uv = {corner.x / payload.StemWidth, corner.y / payload.StemWidth + 0.5f, 0}});
  return mesh = New<Mesh>("Arrow", std::move(arrow));
}

void ArrowMeshGenerator::Dispose() {
  // The map is emptied first, so a later GenerateMesh builds afresh.
  for (const auto& [payload, mesh] : std::exchange(_cache, {})) mesh->Clear();
}

}  // namespace game::hud
