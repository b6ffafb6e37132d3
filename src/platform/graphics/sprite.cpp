/*
 * Sets up sprites over a shared texture and turns their pixel areas into texture coordinates.
 */
#include "platform/graphics/sprite.h"

#include <utility>

#include "platform/core/fields.h"

namespace game {

void Padding::Visit(Fields& fields) {
  fields("left", Left);
  fields("right", Right);
  fields("top", Top);
  fields("bottom", Bottom);
}

// The size is read from the member, as the parameter has been moved from by then; so _texture must
// stay declared before _area, and the texture can't be null.
Sprite::Sprite(std::string name, std::shared_ptr<Texture> texture, Padding border)
    : Asset(std::move(name)),
      _texture(std::move(texture)),
      _area{0, 0, static_cast<float>(_texture->Width()), static_cast<float>(_texture->Height())},
      _border(border) {}

Sprite::Sprite(std::string name, std::shared_ptr<Texture> texture, const Rect& area, Padding border)
    : Asset(std::move(name)), _texture(std::move(texture)), _area(area), _border(border) {}

// An area at x 64 that is 32 wide, in a texture 256 wide, gives 0.25 and 0.125.
Rect Sprite::OuterUv() const {
  const auto width = static_cast<float>(_texture->Width());
  const auto height = static_cast<float>(_texture->Height());
  return {_area.x / width, _area.y / height, _area.width / width, _area.height / height};
}

}  // namespace game
