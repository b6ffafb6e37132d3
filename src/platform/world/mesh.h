// Triangles in space. The renderer copies them when the version has changed.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/graphics/texture.h"
#include "platform/scene/asset.h"
#include "platform/scene/math.h"

namespace game {

// On a lit mesh the colour's alpha says how much of the team's colour the vertex takes, and `uv` holds how far a track
// slides, how much of a skin's coat it takes, and the letter that it belongs to, counted from 1.
struct MeshVertex {
  Vector3 position;
  Vector3 normal{0, 1, 0};
  Color32 color;
  Vector3 uv;
};

// Plain data, which any thread may build. Triangles are seen from the side where their corners go clockwise.
struct Geometry {
  std::vector<MeshVertex> vertices;
  std::vector<std::uint32_t> indices;

  void AddQuad(const MeshVertex& a, const MeshVertex& b, const MeshVertex& c, const MeshVertex& d);
  Bounds GetBounds() const;
};

enum class MeshTopology : std::uint8_t { Triangles, Points };

class Mesh final : public Asset {
 public:
  // The coarse form is drawn in Low quality and for rough shadows; without one the fine form serves there too.
  explicit Mesh(std::string name, Geometry fine = {}, Geometry coarse = {});

  const Geometry& Fine() const { return _fine; }
  const Geometry& Coarse() const { return _coarse.vertices.empty() ? _fine : _coarse; }
  void Set(Geometry fine, Geometry coarse = {});  // finds the bounds too
  void Clear() { Set({}); }

  const Bounds& GetBounds() const { return _bounds; }
  void SetBounds(const Bounds& bounds) { _bounds = bounds; }
  std::uint32_t Version() const { return _version; }

  MeshTopology Topology = MeshTopology::Triangles;

 private:
  Geometry _fine;
  Geometry _coarse;
  Bounds _bounds;
  std::uint32_t _version = 0;
};

}  // namespace game
