// The triangles of the interface, as quads: four vertices around each, in one sense or the other.
#pragma once

#include <cstddef>
#include <vector>

#include "platform/graphics/texture.h"

namespace game {

struct UIVertex {
  Vector2 position;
  Vector2 uv;
  Color32 color;
};

// More texture coordinates, for the shaders of materials.
struct UILayers {
  Vector2 uv1;
  Vector2 uv2;
};
struct UILayeredVertex : UIVertex, UILayers {};

// The mesh of one element, in its rectangle's own space.
class UIMesh {
 public:
  struct Part {
    Ref<Texture> texture;
    std::size_t end;  // its quads' vertices, up to here
  };

  std::vector<UIVertex> Vertices;
  std::vector<UILayers> Layers;  // one for each vertex, or none at all
  std::vector<Part> Parts;

  void Clear();
  // Without a texture it is plain. Texture coordinates count from the top, places from the bottom.
  void AddQuad(Ref<Texture> texture, const Rect& place, const Rect& uv, Color32 color);
  void AddConvex(Ref<Texture> texture, const std::vector<UIVertex>& polygon);

 private:
  void EndPart(Ref<Texture> texture);
};

// The side of a line that its normal points to.
struct HalfPlane {
  Vector2 normal;
  float distance = 0;  // along the normal from (0, 0) to the line

  float DistanceTo(Vector2 point) const { return Dot(normal, point) - distance; }
};

// Leaves what of the convex polygon lies there. Vertices are of either kind, here and below.
template <class Vertex>
void Cut(std::vector<Vertex>& polygon, const HalfPlane& side);
// Adds the convex polygon as quads.
template <class Vertex>
void AppendConvex(std::vector<Vertex>& quads, const std::vector<Vertex>& polygon);

}  // namespace game
