/*
 * Builds the mesh of a box with shaped corners, a border, a glow and a gradient. Box::Build fits
 * the place to whole pixels and then either adds the shapes directly or offers them to BoxPictures
 * together with a description of the look, and adds them directly if that declines. AddQuads makes
 * the shapes: OutlineOf gives the points around the box, and Brush moves them in or out to fill
 * the area or to lay rings along it.
 */
#include "platform/ui/box.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <tuple>
#include <vector>

#include "platform/core/fields.h"
#include "platform/text/glyph_atlas.h"
#include "platform/ui/box_pictures.h"

namespace game {
namespace {

// The glow falls off in two straight steps; this is where they meet.
constexpr float kGlowKnee = 0.4f;
// A glow of 20 has 30 percent of its opacity left at a distance of 8 and none at 20.
constexpr float kGlowAtKnee = 0.3f;
// The knee of a narrow glow can't be seen: one step that is a little shorter looks the same.
constexpr float kNarrowGlow = 10;
constexpr float kNarrowGlowReach = 0.75f;

struct OutlinePoint {
  Vector2 at;
  // Longer than 1 at pointed corners, so that the edges on both sides move by a full unit.
  Vector2 outwards;  // a step that moves the outline out by one unit
};
using Outline = std::vector<OutlinePoint>;

// How an outline that is moved outwards goes around a right angle. Cut corners are blunt enough to stay pointed.
enum class Join : std::uint8_t { Pointed, Bowed };

void AddSharpCorner(Outline& outline, Vector2 at, Vector2 normalBefore, Vector2 normalAfter, Join join) {
  const auto sum = normalBefore + normalAfter;
  // The two normals must not be opposite, or their sum would have no length to divide by.
  const auto middle = sum * (1 / Length(sum));
  // The three points lie on each other until the outline is moved; then they spread and cut off
  // the tip. A pointed right angle gets one step of length 1.41 instead, which is 1 along each
  // side.
  if (join == Join::Bowed)
    outline.insert(outline.end(), {{at, normalBefore}, {at, middle}, {at, normalAfter}});
  else
    outline.push_back({at, middle * (1 / Dot(middle, normalBefore))});
}

// Clockwise from the top left.
Outline OutlineOf(const Box& box, const Rect& place, Join join) {
  const auto min = place.Min();
  const auto max = place.Max();
  // The order of box.corners as well: top left, top right, bottom right, bottom left.
  const Vector2 corners[] = {{min.x, max.y}, max, {max.x, min.y}, min};
  const Vector2 inwards[] = {{1, -1}, {-1, -1}, {-1, 1}, {1, 1}};
  Outline outline;
  for (std::size_t i = 0; i < 4; ++i) {
    // Held to half the shorter side so that neighbouring corners can't overlap: in a place of 100
    // by 30, a corner of 40 becomes 15.
    const auto size = std::min({box.corners[i], place.width / 2, place.height / 2});
    const auto center = corners[i] + inwards[i] * size;
    const auto ray = [i](float partOfCorner) {
      // Each corner turns clockwise by a quarter: the first from pointing left to pointing up, the
      // next from there to pointing right.
      const auto angle = std::numbers::pi_v<float> * (1 - (static_cast<float>(i) + partOfCorner) / 2);
      return Vector2{std::cos(angle), std::sin(angle)};
    };
    if (size <= 0) {
      AddSharpCorner(outline, center, ray(0), ray(1), join);
    } else if (!box.round) {
      // A cut runs between the two points where a round corner would begin and end, and each of
      // them is a blunt corner of its own.
      AddSharpCorner(outline, center + ray(0) * size, ray(0), ray(0.5f), Join::Pointed);
      AddSharpCorner(outline, center + ray(1) * size, ray(0.5f), ray(1), Join::Pointed);
    } else {
      // Larger corners get more steps, but not in proportion: 4 gives 3 steps and 16 gives 6. The
      // size is above 0 here, so there is at least one step to divide by.
      const auto steps = static_cast<int>(std::ceil(1.5f * std::sqrt(size)));
      for (int step = 0; step <= steps; ++step) {
        const auto direction = ray(static_cast<float>(step) / static_cast<float>(steps));
        outline.push_back({center + direction * size, direction});
      }
    }
  }
  return outline;
}

Color Faded(Color color, float opacity) { return {color.r, color.g, color.b, color.a * opacity}; }

// Adds areas in and around an outline to a mesh, all under the same gradient.
class Brush {
 public:
  // The outline moved outwards by a distance, and the colour there.
  struct Edge {
    // Negative distances lie inside the outline.
    float distance;
    Color color;
  };

  Brush(UIMesh& mesh, const Rect& place, const Color& shade, bool isAcross)
      : _mesh(mesh), _place(place), _shade(shade), _isAcross(isAcross) {
    std::tie(_texture, _white) = GlyphAtlas::White();
  }

  void Fill(const Outline& outline, const Edge& edge) {
    _polygon.clear();
    for (const auto& point : outline) _polygon.push_back(VertexAt(point, edge));
    _mesh.AddConvex(_texture, _polygon);
  }

  void Ring(const Outline& outline, const Edge& inner, const Edge& outer) {
    // Skips rings without width, such as the soft edges of a plain rectangle, where half is 0.
    if (inner.distance == outer.distance) return;
    for (std::size_t i = 0; i < outline.size(); ++i) {
      const auto& from = outline[i];
      // The last point joins up with the first, which closes the ring.
      const auto& to = outline[(i + 1) % outline.size()];
      _polygon = {VertexAt(from, inner), VertexAt(from, outer), VertexAt(to, outer), VertexAt(to, inner)};
      _mesh.AddConvex(_texture, _polygon);
    }
  }

 private:
  UIVertex VertexAt(const OutlinePoint& point, const Edge& edge) const {
    const auto at = point.at + point.outwards * edge.distance;
    // From 0 at the left or top to 1 at the right or bottom. Points moved out of the place go
    // beyond that, hence the clamp below.
    const auto way = _isAcross ? (at.x - _place.x) / _place.width : (_place.Max().y - at.y) / _place.height;
    const auto shaded = [part = std::clamp(way, 0.0f, 1.0f)](float own, float shade) {
      // The colour is unchanged at the start and multiplied by the shade at the end: with a shade
      // of 0.5, three quarters are left halfway.
      return own * std::lerp(1.0f, shade, part);
    };
    const auto& own = edge.color;
    return {at, _white.Min(),
            Color32::From(
                {shaded(own.r, _shade.r), shaded(own.g, _shade.g), shaded(own.b, _shade.b), shaded(own.a, _shade.a)})};
  }

  UIMesh& _mesh;
  const Rect _place;
  const Color _shade;
  const bool _isAcross;
  Ref<Texture> _texture;
  Rect _white;
  std::vector<UIVertex> _polygon;
};

// The edges of a box with shaped corners fade out over one pixel. Those of a plain rectangle lie between two pixels.
void AddQuads(UIMesh& mesh, const Box& box, const Rect& area, const Color& color, float pixel) {
  const auto outline = OutlineOf(box, area, Join::Pointed);
  // With a pixel of 1, the colour is full 0.5 inside the outline and gone 0.5 outside of it.
  const auto half = box.corners == decltype(box.corners)() ? 0 : pixel / 2;
  // The glow and the border go through this brush, so the box's own shade only reaches the filled
  // area. Glow, area and border are added in that order, each over the one before.
  Brush plain(mesh, area, Color(), false);

  if (box.glow > 0) {
    const auto bowed = OutlineOf(box, area, Join::Bowed);
    const Brush::Edge knee{box.glow * kGlowKnee, Faded(box.glowColor, kGlowAtKnee)};
    if (box.glow <= kNarrowGlow) {
      plain.Ring(bowed, {0, box.glowColor}, {box.glow * kNarrowGlowReach, Faded(box.glowColor, 0)});
    } else {
      plain.Ring(bowed, {0, box.glowColor}, knee);
      plain.Ring(bowed, knee, {box.glow, Faded(box.glowColor, 0)});
    }
  }
  if (color.a > 0) {
    Brush shaded(mesh, area, box.shade, box.across);
    shaded.Fill(outline, {-half, color});
    const bool isFramed = box.border > 0 && box.borderColor.a >= 1;  // then its edge isn't seen
    if (!isFramed) shaded.Ring(outline, {-half, color}, {half, Faded(color, 0)});
  }
  if (box.border > 0) {
    // Whole pixels, and at least one: with a pixel of 0.5, a border of 1.2 becomes 1 and one of
    // 0.1 becomes 0.5.
    const auto width = std::max(std::floor(box.border / pixel + 0.5f) * pixel, pixel);
    // The border lies inside the outline: a soft inner edge, the solid part and a soft outer edge.
    // When it is one pixel wide the solid part has no width, and Ring skips it.
    plain.Ring(outline, {-width - half, Faded(box.borderColor, 0)}, {-width + half, box.borderColor});
    plain.Ring(outline, {-width + half, box.borderColor}, {-half, box.borderColor});
    plain.Ring(outline, {-half, box.borderColor}, {half, Faded(box.borderColor, 0)});
  }
}

// Whatever changes the drawing has to be in here, or boxes that differ in it would pass for the
// same look. The position is left out, so equal boxes in different places share one.
BoxLook LookOf(const Box& box, const Rect& area, const Color& color, float pixel) {
  // Counted in pixels and rounded, so tiny errors from the division don't make two looks out of
  // one.
  const Vector2 size{std::round(area.width / pixel), std::round(area.height / pixel)};
  const auto& [shade, border, glow] = std::tie(box.shade, box.borderColor, box.glowColor);
  return {box.corners[0], box.corners[1], box.corners[2], box.corners[3], box.round ? 1.0f : 0.0f,
          shade.r,        shade.g,        shade.b,        shade.a,        box.across ? 1.0f : 0.0f,
          box.border,     border.r,       border.g,       border.b,       border.a,
          box.glow,       glow.r,         glow.g,         glow.b,         glow.a,
          size.x,         size.y,         color.r,        color.g,        color.b,
          color.a,        pixel};
}

}  // namespace

void Box::Visit(Fields& fields) {
  fields("corners", corners);
  fields("round", round);
  fields("shade", shade);
  fields("across", across);
  fields("border", border);
  fields("borderColor", borderColor);
  fields("glow", glow);
  fields("glowColor", glowColor);
}

void Box::Build(UIMesh& mesh, const Rect& place, const Color& color, float pixel) const {
  // Halves go down, because the middle's go up: a box of odd size would move by a whole pixel.
  const auto snap = [pixel](float value) { return std::ceil(value / pixel - 0.5f - 1.0f / 64) * pixel; };
  // With a pixel of 1, 2.5 and 2.51 become 2, and 2.6 becomes 3; the 64th keeps small errors from
  // tipping a half upwards.
  const Vector2 min{snap(place.x), snap(place.y)};
  // Both edges are snapped, not the size, so boxes that share an edge still meet. A very thin box
  // may shrink to nothing, and the next line drops it.
  const Rect area{min.x, min.y, snap(place.Max().x) - min.x, snap(place.Max().y) - min.y};
  if (area.width <= 0 || area.height <= 0) return;
  const bool isFramed = border > 0 || glow > 0;
  if (!isFramed && color.a <= 0) return;
  // Refers to variables of this call, so it mustn't be kept after Build returns.
  const auto build = [&](UIMesh& to) { AddQuads(to, *this, area, color, pixel); };
  // A plain rectangle without border or glow is just one filled shape, so it skips the pictures.
  if (!isFramed && corners == decltype(corners)()) return build(mesh);

  // Room for the glow in whole pixels and one more for the soft edge: a glow of 8 with a pixel of
  // 1 gives 9 on each side.
  const auto margin = (std::ceil(glow / pixel) + 1) * pixel;
  const Rect whole{area.x - margin, area.y - margin, area.width + 2 * margin, area.height + 2 * margin};
  if (!BoxPictures::TryAdd(mesh, LookOf(*this, area, color, pixel), whole, pixel, build)) build(mesh);
}

}  // namespace game
