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
  Vector2 uv1;  // for shaders that ask for more
  Vector2 uv2;
};

// What one element looks like, in its rectangle's own space.
class UIMesh {
 public:
  struct Part {
    Ref<Texture> texture;
    std::size_t end;  // its quads' vertices, up to here
  };

  std::vector<UIVertex> Vertices;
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

// Leaves what of the convex polygon lies there.
void Cut(std::vector<UIVertex>& polygon, const HalfPlane& side);
// Adds the convex polygon as quads.
void AppendConvex(std::vector<UIVertex>& quads, const std::vector<UIVertex>& polygon);

}  // namespace game
