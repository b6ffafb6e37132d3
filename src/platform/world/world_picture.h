// The world as one camera sees it, in lists that a graphics card can draw. Renderers add themselves; nothing here needs
// a card.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

#include "platform/graphics/material.h"
#include "platform/world/camera.h"
#include "platform/world/mesh.h"
#include "platform/world/sprite_sheet.h"

namespace game {

class ObjectRenderer;

// All that tells one drawing of a lit mesh from another, so that own materials don't split a batch.
struct MeshLook {
  Color32 team;                // alpha: damage
  Color32 tint;                // alpha: how much it pulses
  Color32 coat{0, 0, 0, 0};    // alpha: how much it covers
  Color32 detail{0, 0, 0, 0};  // red: how far tracks have slid; green: the letter, from 1
};

struct MeshInstance {
  MeshInstance(const Matrix4& place, const MeshLook& look);

  float rows[3][4];
  MeshLook look;
};

// Its colour is multiplied by its alpha, so that one with less alpha than that adds light.
struct SpriteVertex {
  Vector3 position;
  Vector2 uv;
  Color32 color;
};

Color32 SpriteColor(const Color& color, float glow = 0);

class WorldPicture {
 public:
  struct Batch {
    Ref<Mesh> mesh;
    bool castsShadow = false;
    std::vector<MeshInstance> instances;
  };

  // A mesh with a shader other than the lit one.
  struct Surface {
    Mesh* mesh = nullptr;
    const Material* material = nullptr;
    const ObjectRenderer* renderer = nullptr;
    Matrix4 place;
    Color tint;
    float depth = 0;
  };

  struct Fog {
    Ref<Texture> texture;
    Rect area;  // on the ground, where the texture lies
    float strength = 0;
  };

  // All marks of one order. The bands lie on the quads; the second column of their places is their width and ends.
  struct Marks {
    int order;
    std::vector<SpriteVertex> quads;
    std::vector<MeshInstance> bands;
  };

  // Begins anew and lets every renderer that the camera may see add itself. What is in the lists stays valid until the
  // scene changes.
  void Compose(const Camera& camera, WorldQuality quality);

  WorldQuality Quality() const { return _quality; }
  const Vector3& Sun() const { return _sun; }  // points to it
  const Color& SunColor() const { return _sunColor; }
  const Vector3& Eye() const { return _eye; }
  bool Sees(const Vector3& center, float radius) const;
  float DepthOf(const Vector3& point) const { return Dot(point - _eye, _forward); }

  void AddMesh(Mesh& mesh, const Matrix4& place, const MeshLook& look, bool castsShadow);
  void AddSurface(Surface surface);
  void SetFog(const Fog& fog) { _fog = fog; }

  // The corners go round from the picture's bottom left over its top left. The second colour is that of its top.
  using Corners = std::array<Vector3, 4>;
  struct Quad {
    Corners corners;
    WorldSprite sprite = WorldSprite::Solid;
    Color32 bottom;
    Color32 top;
  };
  // Marks lie on the ground and are drawn first, by their order; sprites by their order, then from back to front.
  void AddMark(const Quad& quad, int order);
  // The edge of a ring, or a part of it, between two fractions of the turn that leads from `along` over `across`.
  struct Band {
    Vector3 center;
    Vector3 across;
    Vector3 along;
    float halfWidth;
    float from;
    float to;
    Color32 color;
  };
  void AddBand(const Band& band, int order);
  void AddSprite(const Quad& quad, int order, float nearer = 0);
  Corners FacingCamera(const Vector3& center, float halfSize, float degrees) const;
  static Corners OnGround(const Vector3& center, const Vector3& halfAcross, const Vector3& halfAlong);
  static constexpr int kShadowOrder = -100;

  std::span<const Batch> Batches() const { return _batches; }
  std::span<const Surface> Surfaces() const { return _surfaces; }  // from back to front
  std::span<const Marks> MarksByOrder() const { return _marks; }
  std::span<const SpriteVertex> Vertices() const { return _vertices; }  // four for each mark, then for each sprite
  const Fog& GetFog() const { return _fog; }

 private:
  struct SortedSprite {
    int order;
    float depth;
    std::uint32_t quad;
    auto operator<=>(const SortedSprite&) const = default;
  };

  void Begin(const Camera& camera, WorldQuality quality);
  Marks& MarksAt(int order);
  void AddLights();
  void Finish();
  bool Shows(const SceneObject& object) const;

  Vector3 _eye;
  Vector3 _right;
  Vector3 _up;
  Vector3 _forward;
  Vector2 _halfSize;  // at the camera
  Vector2 _spread;    // how much that grows with each metre ahead
  Vector2 _slant;     // how far a sphere of radius 1 reaches through the sides
  LayerMask _mask = 0;
  Ref<Transform> _subject;
  WorldQuality _quality = WorldQuality::High;
  Vector3 _sun;
  Color _sunColor;
  Fog _fog;

  std::vector<Batch> _batches;
  std::unordered_map<InstanceId, std::size_t> _batchOfMesh;
  std::vector<Surface> _surfaces;
  std::vector<Marks> _marks;
  std::vector<Quad> _spriteQuads;
  std::vector<SortedSprite> _sprites;
  std::vector<SpriteVertex> _vertices;
};

}  // namespace game
