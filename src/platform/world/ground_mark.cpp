/*
 * Draws flat signs on the ground. Draw turns the object's place, spin and size into a centre and
 * two half axes, and leaves early if the picture doesn't see them. It then takes colours from the
 * tint and the renderer's properties, and a MarkPainter adds the pieces: for a ring or rectangle
 * the inside first, then the wave, the edge last. The colour for pale signs is one static value
 * that all marks share.
 */
#include "platform/world/ground_mark.h"

#include <algorithm>

#include "platform/scene/transform.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/world_picture.h"

namespace game {
namespace {

const PropertyId kFill("_fill");
const PropertyId kRotation("_rotation");
const PropertyId kPower("_power");
const PropertyId kFade("_Fade");
const PropertyId kFadeColor("_FadeColor");
const PropertyId kPulsationColor("_PulsationColor");

constexpr float kPale = 0.8f;
constexpr float kWaveSeconds = 1.4f;
constexpr float kWaveWidth = 0.6f;

Color s_colorOfPaleSigns{0, 0, 0, 0};

// Draws around a centre, within two half axes.
struct MarkPainter {
  WorldPicture& picture;
  int order;
  Vector3 center;
  Vector3 across;
  Vector3 along;

  void Add(const WorldPicture::Corners& corners, WorldSprite sprite, Color32 color) const {
    // Skips only a colour whose four channels are all zero; one with alpha 0 but some red is still
    // added.
    if (color != Color32{0, 0, 0, 0}) picture.AddMark({corners, sprite, color, color}, order);
  }

  int Pieces() const { return Length(across) > 4 ? 64 : 32; }

  Vector3 Spoke(float turns) const {
    // Turn 0 points along and a quarter turn points across.
    const auto angle = turns * 360 * kRadiansPerDegree;
    return across * std::sin(angle) + along * std::cos(angle);
  }

  // Only the band has pixels, and the soft sides of its picture smooth it.
  void Band(float from, float to, float width, Color32 color) const {
    if (color != Color32{0, 0, 0, 0} && from < to)
      picture.AddBand({center, across, along, width * kWidthWithSoftSides / 2, from, to, color}, order);
  }

  // Hundreds of soldiers may stand in small ones, whose edges nobody sees.
  void Disc(Color32 color) const {
    if (Length(across) < 1.5f) return Fill(WorldSprite::Disc, color);
    // Each quad takes the centre and three points of the rim, so it covers two steps: 32 pieces
    // make 16 quads. The number must stay even for the last quad to end at turn 1.
    const auto step = 1 / static_cast<float>(Pieces());
    for (int i = 0; i < Pieces() && color != Color32{0, 0, 0, 0}; i += 2) {
      const auto turns = static_cast<float>(i) * step;
      Add({center, center + Spoke(turns), center + Spoke(turns + step), center + Spoke(turns + 2 * step)},
          WorldSprite::Solid, color);
    }
  }

  void Frame(float width, Color32 color) const {
    // Half the width goes inwards from the edge and half outwards. Normalized axes keep all four
    // sides equally wide, however long the rectangle is.
    const auto half = width * kWidthWithSoftSides / 2;
    const auto x = Normalized(across) * half;
    const auto z = Normalized(along) * half;
    const auto inner = WorldPicture::OnGround(center, across - x, along - z);
    const auto outer = WorldPicture::OnGround(center, across + x, along + z);
    for (std::size_t i = 0; i < 4; ++i)
      Add({inner[i], inner[(i + 1) % 4], outer[(i + 1) % 4], outer[i]}, WorldSprite::Line, color);
  }

  void Fill(WorldSprite sprite, Color32 color) const {
    Add(WorldPicture::OnGround(center, across, along), sprite, color);
  }

  MarkPainter Shrunk(float part) const { return {picture, order, center, across * part, along * part}; }
};

}  // namespace

void GroundMark::SetColorOfPaleSigns(const Color& color) { s_colorOfPaleSigns = color; }

Color GroundMark::ReadableOnGround(const Color& sign) {
  // All three channels must exceed 0.8, so {1, 1, 0.7} keeps its colour. A replaced sign keeps its
  // own alpha, and a stored colour with alpha 0 turns the replacement off.
  const bool isPale = s_colorOfPaleSigns.a > 0 && std::min({sign.r, sign.g, sign.b}) > kPale;
  return isPale ? WithAlpha(s_colorOfPaleSigns, sign.a) : sign;
}

void GroundMark::Visit(Fields& fields) {
  ObjectRenderer::Visit(fields);
  fields("shape", Shape);
  fields("size", Size);
  fields("bandWidth", BandWidth);
  fields("dashes", Dashes);
  fields("insideAlpha", InsideAlpha);
  fields("spin", Spin);
  fields("lift", Lift);
  fields("glow", Glow);
  fields("picture", Picture);
}

bool GroundMark::Draw(WorldPicture& picture) {
  const auto& place = GetTransform()->LocalToWorld();
  // A spin of 90 after 5 seconds gives 450, wrapped to 90 degrees, and the set rotation is added
  // to that.
  const auto turn = Quaternion::FromAxis(kVectorUp, Repeat(Spin * GameTime::Now(), 360) + Number(kRotation, 0));
  const MarkPainter painter{picture, SortingOrder, place.Column(3) + kVectorUp * Lift,
                            place.TransformVector(turn * kVectorRight * (Size.x / 2)),
                            place.TransformVector(turn * kVectorForward * (Size.y / 2))};
  if (!picture.Sees(painter.center, Length(painter.across + painter.along) + BandWidth)) return false;

  const auto tint = ReadableOnGround(Tint());
  const auto color = SpriteColor(tint, Glow);
  if (Shape == MarkShape::Picture) {
    painter.Fill(Picture, color);
    return true;
  }

  const Color fade{1, 1, 1, Number(kFade, 1) * BaseColor.a};
  const auto inside = FindProperty(kFadeColor) ? ColorOf(kFadeColor, {}) * fade : WithAlpha(tint, tint.a * InsideAlpha);
  // Runs from 0 to 1 every 1.4 seconds. Halfway through, the wave has half the sign's size and a
  // width of 0.3, as both grow with this part.
  const auto wavePart = Repeat(GameTime::Now() / kWaveSeconds, 1);
  const auto wave = ColorOf(kPulsationColor, {0, 0, 0, 0}) * WithAlpha(fade, fade.a * SmoothStep(1, 0.6f, wavePart));
  const auto width = BandWidth * Number(kPower, 1);
  if (Shape == MarkShape::Rectangle) {
    painter.Fill(WorldSprite::Solid, SpriteColor(inside, Glow));
    painter.Shrunk(wavePart).Frame(kWaveWidth * wavePart, SpriteColor(wave, Glow));
    painter.Frame(width, color);
    return true;
  }

  painter.Disc(SpriteColor(inside, Glow));
  if (wave.a > 0) painter.Shrunk(wavePart).Band(0, 1, kWaveWidth * wavePart, SpriteColor(wave, Glow));
  const auto fill = Clamp01(Number(kFill, 1));
  if (Dashes <= 0) painter.Band(0, fill, width, color);
  for (int i = 0; i < Dashes; ++i) {
    // With 4 dashes and a fill of 0.5 the bands run from 0 to 0.15 and from 0.25 to 0.4. The third
    // would run from 0.5 to 0.5, and Band drops it.
    const auto from = static_cast<float>(i) / static_cast<float>(Dashes);
    painter.Band(from, std::min(fill, from + 0.6f / static_cast<float>(Dashes)), width, color);
  }
  return true;
}

}  // namespace game
