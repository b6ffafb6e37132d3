// The pictures of the icon font, by their names.
#pragma once

#include <string>

#include "platform/graphics/texture.h"

namespace game {

// White on a clear square of that many pixels. Raises a KeyNotFoundException when the font has no such icon.
Texture::Picture DrawIcon(const std::string& name, int size);

}  // namespace game
