// The graphics card's copies of the world's meshes and sprites. Only for this folder's files.
#pragma once

#include <Ogre.h>

#include <optional>
#include <span>

#include "platform/world/world_picture.h"

namespace game {

class CardMesh {
 public:
  explicit CardMesh(Mesh& original) : _original(&original) {}

  bool IsOrphan() const { return !_original; }
  void SetInstances(std::span<const MeshInstance> instances);

  // Each copies the form that it draws when the original has changed.
  Ogre::RenderOperation Once(bool isCoarse);
  Ogre::RenderOperation Instanced(bool isCoarse);

 private:
  struct Form {
    Form(const Geometry& geometry, std::uint32_t version);

    const std::uint32_t version;
    Ogre::VertexData once;
    Ogre::VertexData instanced;
    Ogre::IndexData indices;
  };

  Form& FormOf(bool isCoarse);

  const Ref<Mesh> _original;
  std::optional<Form> _forms[2];
  Ogre::HardwareVertexBufferSharedPtr _instances;
  std::size_t _instanceCount = 0;
};

// Quads that are others in every frame.
class CardQuads {
 public:
  CardQuads();

  void Set(std::span<const SpriteVertex> vertices);  // four for each
  Ogre::RenderOperation Range(std::size_t first, std::size_t end);

 private:
  Ogre::VertexData _vertices;
  Ogre::IndexData _indices;
  std::size_t _capacity = 0;
};

}  // namespace game
