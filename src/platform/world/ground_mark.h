#pragma once

#include <cstdint>

#include "platform/world/object_renderer.h"
#include "platform/world/sprite_sheet.h"

namespace game {

enum class MarkShape : std::uint8_t { Ring, Rectangle, Picture };

// A flat sign in the plane of its object's x and z axes: a selection, a zone, a capture ring. Its size follows the
// object's scale, so that by default a scale of 2r gives the radius r; the band keeps its width in metres.
//
// Beside the tint it reads: "_fill", the part of a ring's band that is drawn, clockwise from "_rotation" in degrees;
// "_power", which widens the band; "_FadeColor" for the inside; "_PulsationColor" for a wave that runs outwards.
class GroundMark final : public ObjectRenderer {
 public:
  MarkShape Shape = MarkShape::Ring;
  Vector2 Size{1, 1};  // across and along
  float BandWidth = 0.25f;
  int Dashes = 0;         // how many a ring's band is cut into
  float InsideAlpha = 0;  // how strongly the tint fills the inside, where no "_FadeColor" is set
  float Spin = 0;         // degrees a second
  float Lift = 0.12f;     // above the object
  float Glow = 0;         // from 0, which covers the ground, to 1, which only adds light
  WorldSprite Picture = WorldSprite::Disc;

  // Pale signs on the ground, lines too, are drawn in this colour where snow would hide them. Clear for their own.
  static void SetColorOfPaleSigns(const Color& color);
  static Color ReadableOnGround(const Color& sign);

  Bounds LocalBounds() const override { return {{}, {Size.x / 2, 0, Size.y / 2}}; }
  void Visit(Fields& fields) override;

 protected:
  bool Draw(WorldPicture& picture) override;
};

}  // namespace game
