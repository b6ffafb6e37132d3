#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "platform/world/mesh.h"
#include "platform/world/object_renderer.h"

namespace game {

struct MeshLook;

// The shaders that the world's materials can name, and what each reads. Any other name is drawn as "Lit".
struct WorldShaders {
  // Opaque, in the vertices' colours. "_Color" is the team's colour, "_BaseColor" tints everything, "_CoatColor" and,
  // over it, "_vfx_tint" repaint hulls and uniforms by their alpha, "_DamageFactor" blackens, "_PulsationEffect" makes
  // it pulse, "_Letter" chooses a flag's letter from 0, and the offset of "_BaseMap" slides tracks.
  static constexpr std::string_view kLit = "Lit";
  // Transparent: the tint times the vertices' colours times "_MainTex", "_Texture0" or "_VerticalGradient", which is
  // moved by its offset and scale. "_Progress" reveals it along u, "_Position" bends its top, "_Glow" makes it add
  // light.
  static constexpr std::string_view kUnlit = "Unlit";
  // For further materials of a renderer: the mesh once more as a glow of "_Color", by "_Fade", rippling by "_Progress".
  static constexpr std::string_view kOverlay = "Overlay";
  // Isn't drawn: everything else is darkened where "_MainTex" is black. The texture lies over the middle third of the
  // mesh, its first row at the lowest z. "_Alpha" weakens the fog.
  static constexpr std::string_view kFogOfWar = "FogOfWar";
  // Land and water, in the colours of "_MainTex".
  static constexpr std::string_view kGround = "Ground";
  static constexpr std::string_view kWater = "Water";
  // Clear but for the shadows that fall on it.
  static constexpr std::string_view kShadowCatcher = "ShadowCatcher";
  static constexpr std::string_view kClouds = "Clouds";
  // Points that fall: see PrecipitationManager for their values.
  static constexpr std::string_view kRain = "Rain";
  static constexpr std::string_view kSnow = "Snow";

  static bool IsOpaque(std::string_view shader) { return shader == kGround || shader == kWater; }  // of those not lit
};

// The painted shadow where there is no shadow map.
enum class PaintedShadow : std::uint8_t { None, Blob, Outline };

class MeshRenderer : public ObjectRenderer {
 public:
  Ref<Mesh> GetMesh() const { return _mesh; }
  void SetMesh(Ref<Mesh> mesh);
  void SetMesh(std::shared_ptr<Mesh> mesh);  // and keeps it

  Color TeamColor{0.9f, 0.9f, 0.88f, 1};  // where no "_Color" is set
  bool CastsShadow = true;
  PaintedShadow LowShadow = PaintedShadow::None;
  // When there are any, the mesh is drawn once at each of these places within its object.
  std::vector<Matrix4> Instances;

  Bounds LocalBounds() const override;
  void Visit(Fields& fields) override;

 protected:
  bool Draw(WorldPicture& picture) override;

 private:
  MeshLook Look() const;
  void DrawFog(WorldPicture& picture) const;
  float GroundHeight() const;
  void PaintBlob(WorldPicture& picture, const Matrix4& place) const;
  void PaintOutline(WorldPicture& picture, const Matrix4& place);

  Ref<Mesh> _mesh;
  std::shared_ptr<Mesh> _ownMesh;
  std::vector<Vector3> _shadowOutline;
  Matrix4 _shadowPlace;  // where it stood when the outline was found
};

}  // namespace game
