// Parts of textures that the interface shows.
#pragma once

#include <memory>
#include <string>

#include "platform/graphics/texture.h"

namespace game {

// Room along the four edges of a rectangle.
struct Padding {
  int Left = 0;
  int Right = 0;
  int Top = 0;
  int Bottom = 0;

  void Visit(Fields& fields);
  bool operator==(const Padding&) const = default;
};

class Sprite final : public Asset {
 public:
  // The whole texture, or an area of it in pixels from its top left. What lies in the border keeps its size when the
  // sprite is drawn sliced.
  Sprite(std::string name, std::shared_ptr<Texture> texture, Padding border = {});
  Sprite(std::string name, std::shared_ptr<Texture> texture, const Rect& area, Padding border = {});

  Ref<Texture> GetTexture() const { return _texture.get(); }
  Vector2 Size() const { return {_area.width, _area.height}; }
  const Padding& Border() const { return _border; }
  Rect OuterUv() const;

 private:
  std::shared_ptr<Texture> _texture;
  Rect _area;
  Padding _border;
};

}  // namespace game
