// Cameras, and the light of the world.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>

#include "platform/graphics/texture.h"
#include "platform/scene/component.h"
#include "platform/scene/space_math.h"
#include "platform/world/layers.h"

namespace game {

// Looks along its object's z axis. Screen points are pixels from the bottom left, viewport points go from 0 to 1; the
// z of either is the distance ahead, which is negative behind the camera.
class Camera final : public Component {
 public:
  // The one that the screen shows: of those that are on and have no texture, the last that was switched on.
  static Ref<Camera> Main();
  static std::span<Camera* const> All();  // those that are on

  float FieldOfView = 30;  // in degrees, from bottom to top
  bool IsOrthographic = false;
  float OrthographicSize = 5;  // half of the height that it sees
  float NearClip = 1;
  float FarClip = 600;
  Color Background{0.07f, 0.09f, 0.12f, 1};  // with alpha 0 a texture is clear around what it shows
  LayerMask CullingMask = Layers::kAll;
  Ref<Transform> Subject;  // when set, it sees only this object and what stands below it

  // From now on it draws into a texture, for a RawImage, in place of the screen. The camera owns the texture; its
  // pixels stay on the graphics card. A call with another size replaces it.
  Ref<Texture> RenderToTexture(int width, int height);
  void RenderToTexture(std::shared_ptr<Texture> texture) { _target = std::move(texture); }
  void ReleaseTexture() { _target = nullptr; }
  Ref<Texture> TargetTexture() const { return _target.get(); }
  // Draws the texture now and fetches its pixels. Returns false, and leaves them alone, without a renderer.
  bool Capture();
  static bool IsDrawn();  // whether there is a renderer

  Rect PixelRect() const;
  float Aspect() const;

  Ray ViewportPointToRay(Vector2 point) const;  // begins at the near plane
  Ray ScreenPointToRay(Vector2 point) const { return ViewportPointToRay(ScreenToViewportPoint(point)); }
  Vector3 WorldToViewportPoint(const Vector3& point) const;
  Vector3 WorldToScreenPoint(const Vector3& point) const;
  Vector3 ViewportToWorldPoint(const Vector3& point) const;
  Vector2 ScreenToViewportPoint(Vector2 point) const;

  // For the renderer: from the world into the camera's own axes, and from there into the cube from -1 to 1.
  Matrix4 WorldToCamera() const;
  Matrix4 Projection() const { return Projection(FieldOfView); }
  Matrix4 Projection(float fieldOfView) const;
  // Half of the width and height that it sees at that distance.
  Vector2 HalfSizeAt(float distance) const;
  static void SetCapture(std::function<void(Camera&)> capture);

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  std::shared_ptr<Texture> _target;
};

enum class LightType : std::uint8_t { Directional, Point };

// A directional light is the sun, and shines along its object's z axis; without one the default sun shines. A point
// light brightens the ground around it.
class WorldLight final : public Component {
 public:
  static std::span<WorldLight* const> All();  // those that are on
  // Points to the sun. It stands to the side, so that the game's camera sees the shadows.
  static Vector3 DefaultSun() { return Normalized({-0.72f, 0.68f, 0.14f}); }

  LightType Kind = LightType::Directional;
  Color LightColor;
  float Intensity = 1;
  float Range = 10;

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;
};

// Low has coarse meshes and painted shadows; Medium has fine meshes and a small shadow map; High has a large one, and
// smooth edges.
enum class WorldQuality : std::uint8_t { Low, Medium, High };

// How the screen's camera draws. Cameras with a texture always draw in High.
struct WorldSettings {
  static WorldQuality Quality();  // the chosen one, or else the one that suits the graphics card
  static void SetQuality(WorldQuality quality);
  static void Recommend(WorldQuality quality);  // called by the renderer
};

}  // namespace game
