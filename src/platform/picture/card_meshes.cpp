/*
 * Copies meshes and sprites into buffers of the graphics card and hands out the render operations
 * that draw them. Data that changes often goes through a stream of buffers used in turn, while a
 * mesh's own vertices stay until its version changes. Instances or vertices must be set before an
 * operation is asked for. Operations only point into these objects, so they must be drawn before
 * the objects change or go.
 */
#include "platform/picture/card_meshes.h"

#include <cstddef>
#include <cstring>
#include <vector>

namespace game {
namespace {

constexpr auto kKept = Ogre::HardwareBuffer::HBU_STATIC_WRITE_ONLY;
constexpr auto kRewritten = Ogre::HardwareBuffer::HBU_DYNAMIC_WRITE_ONLY_DISCARDABLE;
constexpr unsigned short kInstanceSource = 1;

Ogre::HardwareBufferManager& Buffers() { return Ogre::HardwareBufferManager::getSingleton(); }

Ogre::HardwareIndexBufferSharedPtr IndexBufferOf(std::span<const std::uint32_t> indices) {
  const auto buffer = Buffers().createIndexBuffer(Ogre::HardwareIndexBuffer::IT_32BIT, indices.size(), kKept);
  buffer->writeData(0, indices.size_bytes(), indices.data(), true);
  return buffer;
}

Ogre::RenderOperation OperationOf(Ogre::VertexData& vertices, Ogre::IndexData& indices, std::size_t instances = 1) {
  Ogre::RenderOperation operation;
  operation.vertexData = &vertices;
  operation.indexData = &indices;
  operation.numberOfInstances = static_cast<Ogre::uint32>(instances);
  return operation;
}

// Each point becomes a quad without size, whose normals tell its corners apart for the shader that unfolds it.
Geometry QuadsOf(const Geometry& points) {
  Geometry quads;
  for (const auto index : points.indices) {
    // The normal that the point had is lost here; position, colour and uv are the same in all four
    // corners.
    const auto corner = [&](float x, float y) {
      auto vertex = points.vertices[index];
      vertex.normal = {x, y, 0};
      return vertex;
    };
    quads.AddQuad(corner(-1, -1), corner(-1, 1), corner(1, 1), corner(1, -1));
  }
  return quads;
}

}  // namespace

const Ogre::HardwareVertexBufferSharedPtr& CardStream::Write(const void* vertices, std::size_t count,
                                                             std::size_t vertexSize) {
  // The turn moves on before writing, so Buffer() and Turn() tell of this write until the next
  // one.
  _turn = (_turn + 1) % kBuffers;
  auto& buffer = _buffers[_turn];
  // Room grows by half: 100 vertices get a buffer for 151. Only the number of vertices is
  // compared, so a stream must keep to one vertex size.
  if (!buffer || buffer->getNumVertices() < count)
    buffer = Buffers().createVertexBuffer(vertexSize, count * 3 / 2 + 1, kRewritten);
  const auto size = count * vertexSize;
  // HBL_NO_OVERWRITE promises that the card no longer reads what is written here, which relies on
  // the buffers taking turns.
  std::memcpy(buffer->lock(0, size, Ogre::HardwareBuffer::HBL_NO_OVERWRITE), vertices, size);
  buffer->unlock();
  return buffer;
}

CardMesh::Form::Form(const Geometry& geometry, std::uint32_t version) : version(version) {
  const auto buffer = Buffers().createVertexBuffer(sizeof(MeshVertex), geometry.vertices.size(), kKept);
  buffer->writeData(0, std::span(geometry.vertices).size_bytes(), geometry.vertices.data(), true);
  const auto describe = [&](Ogre::VertexData& vertices) {
    auto& layout = *vertices.vertexDeclaration;
    layout.addElement(0, offsetof(MeshVertex, position), Ogre::VET_FLOAT3, Ogre::VES_POSITION);
    layout.addElement(0, offsetof(MeshVertex, normal), Ogre::VET_FLOAT3, Ogre::VES_NORMAL);
    layout.addElement(0, offsetof(MeshVertex, color), Ogre::VET_UBYTE4_NORM, Ogre::VES_DIFFUSE);
    layout.addElement(0, offsetof(MeshVertex, uv), Ogre::VET_FLOAT3, Ogre::VES_TEXTURE_COORDINATES, 0);
    vertices.vertexBufferBinding->setBinding(0, buffer);
    vertices.vertexCount = geometry.vertices.size();
  };
  // All seven descriptions share the one vertex buffer; only the instanced ones get a second
  // source.
  describe(once);
  for (auto& vertices : instanced) {
    describe(vertices);
    // An instance is three rows of its place and four colours of its look.
    std::size_t offset = 0;
    // The offset adds up to 3 * 16 + 4 * 4 = 64 bytes, which must match how MeshInstance lies in
    // memory.
    for (unsigned short index = 1; index <= 7; ++index) {
      const auto type = index <= 3 ? Ogre::VET_FLOAT4 : Ogre::VET_UBYTE4_NORM;
      offset +=
          vertices.vertexDeclaration->addElement(kInstanceSource, offset, type, Ogre::VES_TEXTURE_COORDINATES, index)
              .getSize();
    }
  }
  indices.indexBuffer = IndexBufferOf(geometry.indices);
  indices.indexCount = geometry.indices.size();
}

void CardMesh::SetInstances(std::span<const MeshInstance> instances) {
  // Write may have made a new buffer, so the mark is set every time.
  _instances.Write(instances.data(), instances.size(), sizeof(MeshInstance))->setIsInstanceData(true);
  _instanceCount = instances.size();
}

Ogre::RenderOperation CardMesh::Once(bool isCoarse) {
  auto& form = FormOf(isCoarse);
  return OperationOf(form.once, form.indices);
}

Ogre::RenderOperation CardMesh::Instanced(bool isCoarse) {
  auto& form = FormOf(isCoarse);
  auto& vertices = form.instanced[_instances.Turn()];
  auto& buffers = *vertices.vertexBufferBinding;
  // Each turn has its own description, so it needs a new binding only at first use or after its
  // buffer was replaced by a larger one.
  if (!buffers.isBufferBound(kInstanceSource) || buffers.getBuffer(kInstanceSource) != _instances.Buffer())
    buffers.setBinding(kInstanceSource, _instances.Buffer());
  return OperationOf(vertices, form.indices, _instanceCount);
}

CardMesh::Form& CardMesh::FormOf(bool isCoarse) {
  const auto& mesh = *_original;
  const auto& geometry = isCoarse ? mesh.Coarse() : mesh.Fine();
  // When Coarse() gives back the fine geometry itself, both wishes share the first form and it is
  // copied once.
  auto& form = _forms[&geometry == &mesh.Fine() ? 0 : 1];
  if (form && form->version == mesh.Version()) return *form;
  if (mesh.Topology == MeshTopology::Points) return form.emplace(QuadsOf(geometry), mesh.Version());
  // Replacing a form destroys its old buffers' descriptions, so operations made from it before
  // must not be used any more.
  return form.emplace(geometry, mesh.Version());
}

CardQuads::CardQuads(std::initializer_list<Element> layout) {
  for (const auto& [offset, type, semantic, index] : layout)
    _vertices.vertexDeclaration->addElement(0, offset, type, semantic, index);
}

void CardQuads::Set(const void* vertices, std::size_t count, std::size_t vertexSize) {
  // Nothing is written for an empty list, and the last buffer and count stay; no range of it may
  // then be drawn.
  if (count == 0) return;
  _vertices.vertexBufferBinding->setBinding(0, _stream.Write(vertices, count, vertexSize));
  _vertices.vertexCount = count;

  if (count <= _capacity) return;
  // Indices are the same for every list, so they are made anew only when it outgrows them. 100
  // vertices make room for 200, which is 50 quads and 300 indices.
  _capacity = count * 2;
  std::vector<std::uint32_t> indices;
  indices.reserve(_capacity / 4 * 6);
  for (std::uint32_t first = 0; first < _capacity; first += 4)
    indices.insert(indices.end(), {first, first + 1, first + 2, first, first + 2, first + 3});
  _indices.indexBuffer = IndexBufferOf(indices);
}

Ogre::RenderOperation CardQuads::Range(std::size_t first, std::size_t end) {
  // Counted in quads: from 2 to 5 starts at index 12 and takes 18. The next call changes the same
  // index data, so draw each range before asking for another.
  _indices.indexStart = first * 6;
  _indices.indexCount = (end - first) * 6;
  return OperationOf(_vertices, _indices);
}

}  // namespace game
