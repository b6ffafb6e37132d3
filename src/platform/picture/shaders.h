// Shaders of the interface's materials.
#pragma once

#include <string>

namespace game {

class Material;

// A material's shader gets its values under their properties' names, its keywords as definitions, and the element's
// texture as "picture". One that isn't known looks like none: the vertex's colour times the texture's.
class Shaders {
 public:
  static std::string ForVertices();
  static std::string ForFragments(const Material* material);
};

}  // namespace game
