#pragma once

#include "platform/graphics/texture.h"

namespace game {

// The picture of the mouse pointer, which the window shows. Its tip is the picture's top left corner.
class Cursor {
 public:
  static Ref<Texture> Picture() { return s_picture; }  // Null stands for the system's own arrow.
  static void SetPicture(Ref<Texture> picture) { s_picture = picture; }

 private:
  static inline Ref<Texture> s_picture;
};

}  // namespace game
