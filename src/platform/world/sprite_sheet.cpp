/*
 * Paints the world's sprites by formula into one sheet of 4 by 4 cells, and tells where a sprite
 * lies in it. Picture paints on its first call: a parallel job goes through the rows, finds the
 * sprite of a pixel's cell and asks TexelOf for its alpha and light. UvOf derives the cell from
 * the sprite's number in the same way, so both must keep to one layout.
 */
#include "platform/world/sprite_sheet.h"

#include "platform/tasks/parallel_job.h"
#include "platform/world/noise.h"

namespace game {
namespace {

constexpr int kCell = 128;
constexpr int kColumns = 4;
constexpr float kSide = kCell * kColumns;

struct Texel {
  float alpha = 0;
  float light = 1;
};

// A lumpy ball, lit from the sun's side.
Texel Puff(Vector2 at, float variant) {
  const auto angle = std::atan2(at.y, at.x);
  const auto rim =
      0.8f + 0.13f * std::abs(std::sin(angle * 2.5f + variant * 2)) + 0.06f * std::sin(angle * 2 + variant);
  const auto lumps = 0.35f * (ValueNoise(at * 2.2f + Vector2{7, 7} * variant) - 0.5f);
  // The edges are given backwards, so alpha is 1 up to 0.62 of the rim's radius and falls to 0 at
  // the rim.
  return {SmoothStep(1, 0.62f, Length(at) / rim),
          Lerp(0.76f, 1.0f, SmoothStep(-0.55f, 0.5f, at.y * 0.75f - at.x * 0.5f + lumps))};
}

// Thrown earth, a rim, and a pit with its shadow.
Texel Crater(Vector2 at) {
  const auto radius = Length(at);
  // Dividing by the radius makes the noise depend almost wholly on the direction, which draws it
  // out into rays.
  const auto rays = ValueNoise(at * (5 / (radius + 0.001f)));
  const auto distance = radius + 0.09f * ValueNoise(at * 4);
  const auto outside = distance < 0.6f ? 0.85f - 0.15f * at.x / (radius + 0.01f) : 0.6f;
  const auto pit = Lerp(0.36f, 0.62f, SmoothStep(0.4f, 0.34f, Distance(at, {0.17f, 0.04f})));
  return {std::max(SmoothStep(0.62f, 0.57f, distance), 0.45f * SmoothStep(0.04f, -0.04f, radius - 0.6f - 0.38f * rays)),
          Lerp(outside, pit, SmoothStep(0.44f, 0.4f, distance))};
}

// Opaque where the distance to a shape's edge is negative.
float Inside(float distance) { return SmoothStep(0.03f, -0.03f, distance); }

// The point goes from -1 to 1 across the cell, with y up.
Texel TexelOf(WorldSprite sprite, Vector2 at) {
  const auto radius = Length(at);
  // With x before y the angle starts at the top, so the star and the flash have a point facing up.
  const auto angle = std::atan2(at.x, at.y);
  const auto x = std::abs(at.x);
  const auto y = std::abs(at.y);
  const auto spikes = [&](float count, float sharpness) {
    // Halving the angle under the absolute value gives as many spikes as the count; a higher
    // sharpness makes them thinner.
    return std::pow(std::abs(std::cos(angle * count / 2)), sharpness);
  };
  switch (sprite) {
    case WorldSprite::Puff: return Puff(at, 0);
    case WorldSprite::OtherPuff: return Puff(at, 1);
    case WorldSprite::Glow: return {std::pow(std::max(1 - radius, 0.0f), 2.0f)};
    case WorldSprite::Line: return {y < 0.9f ? SmoothStep(1, 0.45f, x) : 0};
    case WorldSprite::Crater: return Crater(at);
    case WorldSprite::Chunk: return {SmoothStep(0.9f, 0.75f, x + y * 1.3f)};
    case WorldSprite::Flash: return {SmoothStep(1, 0.35f, radius / (0.42f + 0.58f * spikes(7, 5)))};
    case WorldSprite::Disc: return {SmoothStep(1, 0.4f, radius)};
    case WorldSprite::Solid: return {std::max(x, y) < 0.9f ? 1.0f : 0.0f};
    case WorldSprite::Ring: return {SmoothStep(0.1f, 0.03f, std::abs(radius - 0.87f))};
    case WorldSprite::Cross: return {Inside(std::max(std::min(x, y) - 0.27f, std::max(x, y) - 0.85f))};
    case WorldSprite::Chevron: return {Inside(std::max(std::abs(at.y + x * 0.8f - 0.35f) - 0.33f, x - 0.85f))};
    case WorldSprite::Star: {
      // Folds the circle into five equal points: 0 at the middle of a point and 36 degrees halfway
      // to the next.
      const auto turn = std::abs(Repeat(angle / kRadiansPerDegree + 36, 72) - 36) * kRadiansPerDegree;
      return {Inside(radius * std::sin(turn + 0.36f) - 0.32f)};
    }
    case WorldSprite::Streak: {
      // The width grows from 0.3 at the tail to 1 at 0.6, then closes to 0 at the head.
      const auto width = at.y > 0.6f ? InverseLerp(1, 0.6f, at.y) : Lerp(0.3f, 1.0f, InverseLerp(-1, 0.6f, at.y));
      return {SmoothStep(1, 0.4f, x / (width + 0.001f)) * InverseLerp(-1, 0.4f, at.y)};
    }
    case WorldSprite::Crosshair:
      return {Inside(std::min(std::abs(radius - 0.65f) - 0.06f,
                              std::max(std::min(x, y) - 0.06f, std::abs(std::max(x, y) - 0.65f) - 0.28f)))};
    case WorldSprite::Shield:
      return {Inside(std::max(at.y - 0.85f + 0.25f * x, x - 0.72f + (at.y < 0 ? 0.85f * y * y : 0))),
              at.x < 0 ? 1 : 0.85f};
  }
  return {};
}

std::shared_ptr<Texture> Paint() {
  auto sheet = New<Texture>("World sprites", kCell * kColumns, kCell * kColumns);
  const auto pixels = sheet->Edit();
  // Pixels 0 and 127 land at about -1.02 and 1.02, just outside the shapes' range.
  const auto inCell = [](int pixel) { return (static_cast<float>(pixel % kCell) - 63.5f) / 62; };  // edges stay clear
  ParallelJob rows([&](int y) {
    for (int x = 0; x < sheet->Width(); ++x) {
      // Column 1 of row 2 is sprite 9.
      const auto sprite = static_cast<WorldSprite>(x / kCell + y / kCell * kColumns);
      const auto [alpha, light] = TexelOf(sprite, {inCell(x), -inCell(y)});
      // The colour is already multiplied by alpha, so blending must not do it again.
      pixels[sheet->IndexOf(x, y)] = Color32::From({light * alpha, light * alpha, light * alpha, alpha});
    }
  });
  rows.Schedule(sheet->Height(), 16);
  // The rows write into the sheet's pixels, so they have to be done before it is handed out.
  rows.Complete();
  return sheet;
}

}  // namespace

Ref<Texture> SpriteSheet::Picture() {
  static const auto sheet = Paint();
  return sheet.get();
}

// Pictures that are stretched take only their middle, so that their pieces join without a seam.
Rect SpriteSheet::UvOf(WorldSprite sprite) {
  constexpr float kSize = kCell / kSide;
  const auto cell = static_cast<int>(sprite);
  // A cell is 0.25 of the sheet; an inset of 0.075 on both sides leaves 0.1 from its evenly filled
  // middle.
  const auto insetX = sprite == WorldSprite::Solid ? 0.3f * kSize : 0;
  const auto insetY = sprite == WorldSprite::Solid || sprite == WorldSprite::Line ? 0.3f * kSize : 0;
  return {static_cast<float>(cell % kColumns) * kSize + insetX, static_cast<float>(cell / kColumns) * kSize + insetY,
          kSize - 2 * insetX, kSize - 2 * insetY};
}

}  // namespace game
