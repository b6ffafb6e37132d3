// Still pictures of things of the world, on a clear ground, for the interface.
#pragma once

#include <span>
#include <string>

#include "platform/graphics/texture.h"
#include "platform/scene/ref.h"

namespace game {

class GameObject;

struct Shot {
  int width = 384;
  int height = 384;
  float yaw = 0;
  float pitch = 0;
  float fill = 0.9f;  // how much of the picture the points take
};

// The film on which a shot is taken. It is large, and best made on another thread.
Texture::Picture FilmFor(const Shot& shot);
// Frames the points, draws the subject and destroys it. The subject stands at the origin and brings its own light.
Texture::Picture Photograph(Ref<GameObject> subject, std::span<const Vector3> points, const Shot& shot,
                            Texture::Picture film);

// The stand-in for a photograph of that shape without a renderer.
Texture::Picture PlainPicture(const Shot& shot);

// Raises a KeyNotFoundException when there is no such model.
Texture::Picture PictureOfModel(const std::string& name, Texture::Picture film = FilmFor({}));

}  // namespace game
