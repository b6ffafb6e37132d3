// The whole interface as the renderer gets it: quads in painter's order, in pixels of the screen from the bottom
// left.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/graphics/material.h"
#include "platform/scene/game_object.h"
#include "platform/ui/mesh.h"

namespace game {

class UIPicture {
 public:
  // Vertices that are drawn in one go.
  struct Range {
    Ref<Material> material;  // null is the plain way: the vertex's colour times the texture's
    Ref<Texture> texture;
    std::size_t first = 0;  // in the list of its kind of vertices
    std::size_t end = 0;

    bool IsLayered() const { return material.Id() != 0; }  // even when the material has been destroyed since
  };

  // Brings it up to date with the scene. The end of every frame does so; when nothing has changed it only looks.
  static void Update();

  static const std::vector<UIVertex>& Vertices();
  static const std::vector<UILayeredVertex>& LayeredVertices();  // of the ranges with a material
  static const std::vector<Range>& Ranges();
  static std::uint64_t Version();  // rises with every change

  // The objects that pointers hit at this point of the screen, the uppermost first.
  static std::vector<Ref<GameObject>> ObjectsAt(Vector2 point);
  // The uppermost of them, as the last frame has left the interface: for pointers that move, since it costs little.
  static Ref<GameObject> LastSeenAt(Vector2 point);

  // The upright rectangle in which what pointers hit can be seen. A popup above it may cover it all the same.
  struct Target {
    Ref<GameObject> object;
    Vector2 min;
    Vector2 max;
  };
  // Those that come so close to the point, the uppermost first, as the last frame has left the interface.
  static std::vector<Target> LastSeenAround(Vector2 point, float distance);
};

}  // namespace game
