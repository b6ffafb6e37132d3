// The graphics card's copies of the world's meshes and sprites. Only for this folder's files.
#pragma once

#include <Ogre.h>

#include <array>
#include <initializer_list>
#include <optional>
#include <span>

#include "platform/world/world_picture.h"

namespace game {

// Vertices that are others in every frame. Buffers take turns, so that the driver needs no new memory for each frame;
// the card has long drawn the oldest one when it is written again.
class CardStream {
 public:
  static constexpr std::size_t kBuffers = 6;

  const Ogre::HardwareVertexBufferSharedPtr& Write(const void* vertices, std::size_t count, std::size_t vertexSize);
  // The buffer that was written last.
  const Ogre::HardwareVertexBufferSharedPtr& Buffer() const { return _buffers[_turn]; }
  std::size_t Turn() const { return _turn; }

 private:
  std::array<Ogre::HardwareVertexBufferSharedPtr, kBuffers> _buffers;
  std::size_t _turn = 0;
};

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
    std::array<Ogre::VertexData, CardStream::kBuffers> instanced;  // one for each buffer, which the driver then knows
    Ogre::IndexData indices;
  };

  Form& FormOf(bool isCoarse);

  const Ref<Mesh> _original;
  std::optional<Form> _forms[2];
  CardStream _instances;
  std::size_t _instanceCount = 0;
};

// Quads that are others in every frame, of four vertices each.
class CardQuads {
 public:
  struct Element {
    std::size_t offset;
    Ogre::VertexElementType type;
    Ogre::VertexElementSemantic semantic;
    unsigned short index = 0;
  };
  explicit CardQuads(std::initializer_list<Element> layout);

  template <class Vertex>
  void Set(std::span<const Vertex> vertices) {
    Set(vertices.data(), vertices.size(), sizeof(Vertex));
  }
  Ogre::RenderOperation Range(std::size_t first, std::size_t end);

 private:
  void Set(const void* vertices, std::size_t count, std::size_t vertexSize);

  Ogre::VertexData _vertices;
  Ogre::IndexData _indices;
  CardStream _stream;
  std::size_t _capacity = 0;
};

}  // namespace game
