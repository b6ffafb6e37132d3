/*
 * Builds triangle data and holds it as a mesh in a fine and a coarse form, with bounds and a
 * version that follow each Set.
 */
#include "platform/world/mesh.h"

#include <algorithm>
#include <utility>

namespace game {

void Geometry::AddQuad(const MeshVertex& a, const MeshVertex& b, const MeshVertex& c, const MeshVertex& d) {
  const auto first = static_cast<std::uint32_t>(vertices.size());
  vertices.insert(vertices.end(), {a, b, c, d});
  // Two triangles, a b c and a c d, counted from the vertices already there.
  indices.insert(indices.end(), {first, first + 1, first + 2, first, first + 2, first + 3});
}

Bounds Geometry::GetBounds() const {
  if (vertices.empty()) return {};
  // Starting from a vertex keeps the origin out of the bounds.
  auto low = vertices.front().position;
  auto high = low;
  for (const auto& vertex : vertices) {
    const auto& at = vertex.position;
    low = {std::min(low.x, at.x), std::min(low.y, at.y), std::min(low.z, at.z)};
    high = {std::max(high.x, at.x), std::max(high.y, at.y), std::max(high.z, at.z)};
  }
  return {(low + high) * 0.5f, (high - low) * 0.5f};
}

Mesh::Mesh(std::string name, Geometry fine, Geometry coarse) : Asset(std::move(name)) {
  Set(std::move(fine), std::move(coarse));
}

void Mesh::Set(Geometry fine, Geometry coarse) {
  _fine = std::move(fine);
  _coarse = std::move(coarse);
  // Replaces bounds given by SetBounds, and looks at the fine form alone.
  _bounds = _fine.GetBounds();
  ++_version;
}

}  // namespace game
