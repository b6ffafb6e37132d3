/*
 * Turns a model's JSON into parts with vertices and indices, in a fine and a coarse form. Build
 * merges the palettes and goes through the parts in file order; AddPart runs a PartBuilder for
 * both forms, which follows repeats, mirrors and uses of other models. A solid becomes a Stack of
 * rings, is deformed and placed, gets its Skin, and is split into faces that are welded, shaded
 * and triangulated. Sources holds what the whole build shares. A part must come after the one it
 * joins or names as its parent, and the first part stands on the ground.
 */
#include "platform/world/solids.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <nlohmann/json.hpp>
#include <numeric>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json_document.h"
#include "platform/world/noise.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;
using Ring = std::vector<Vector3>;
using Outline = std::vector<Vector2>;

constexpr float kFullTurn = 360 * kRadiansPerDegree;
constexpr int kDeepestUse = 8;

Vector2 PairOf(const Json& json) { return {json.at(0).get<float>(), json.at(1).get<float>()}; }
Vector3 TripleOf(const Json& json) {
  return {json.at(0).get<float>(), json.at(1).get<float>(), json.at(2).get<float>()};
}
Vector3 TripleOf(const Json& json, const char* key) { return json.contains(key) ? TripleOf(json[key]) : Vector3(); }

Color ColorOf(const std::string& hex) {
  unsigned value = 0;
  // Six hex digits must follow the first character, and parsing has to reach the very end, so
  // "#12345g" is refused. "#ff8000" gives red 1, green 128 / 255 and blue 0.
  if (hex.size() != 7 || std::from_chars(hex.data() + 1, hex.data() + 7, value, 16).ptr != hex.data() + 7)
    throw FormatException(Format("\"{0}\" isn't a colour.", hex));
  const auto part = [&](int shift) { return static_cast<float>((value >> shift) & 255) / 255; };
  return {part(16), part(8), part(0), 1};
}

// A mirrored matrix also turns the winding of faces round, which SkinOf detects and AddFace
// undoes.
Matrix4 Mirror(bool isMirrored) { return Matrix4::FromPlacement({}, {}, {isMirrored ? -1.0f : 1.0f, 1, 1}); }
// The lower limit on the length keeps a zero vector zero instead of dividing by zero.
Vector2 Unit(Vector2 v) { return v * (1 / std::max(Length(v), 1e-9f)); }

Outline Circle(float radius, int sides) {
  Outline outline;
  for (int i = 0; i < sides; ++i) {
    // The half step puts flat sides across the axes: with 4 sides the corners lie at 45, 135, 225
    // and 315 degrees. Corners lie on the radius, so the sides' middles are nearer than that.
    const auto angle = (static_cast<float>(i) + 0.5f) * kFullTurn / static_cast<float>(sides);
    outline.push_back(Vector2{std::cos(angle), std::sin(angle)} * radius);
  }
  return outline;
}

// Every solid is a stack of rings along its own y axis, which `axes` turns into the model's.
struct Stack {
  // From bottom to top. Neighbouring rings need the same number of corners, because AddSolid joins
  // them index by index, and they turn from x towards z, which makes the faces look outwards.
  std::vector<Ring> rings;
  Matrix4 axes;
};

Stack Ball(const Vector3& radii, int sides, bool isDome) {
  Stack stack;
  // A ball of 8 sides gets 5 steps and so 6 rings, from -90 to 90 degrees; a dome starts at its
  // equator and gets 4. The rings at the poles shrink to a point, and AddFace then turns the quads
  // beside them into triangles and drops their caps.
  const int steps = isDome ? (sides > 6 ? 3 : 2) : sides / 2 + 1;
  for (int i = 0; i <= steps; ++i) {
    const auto angle =
        Lerp(isDome ? 0.0f : -0.25f, 0.25f, static_cast<float>(i) / static_cast<float>(steps)) * kFullTurn;
    auto& ring = stack.rings.emplace_back();
    for (const auto point : Circle(std::max(std::cos(angle), 0.0f), sides))
      ring.push_back(Scaled({point.x, std::sin(angle), point.y}, radii));
  }
  return stack;
}

// An outline that is pulled along the y axis.
struct Prism {
  Outline outline;
  float from = 0;
  float to = 0;
  // The scale at the upper end; the lower end keeps the outline's own size.
  float narrowing = 1;
  bool hasCutCorners = false;
  Matrix4 axes;

  // Gives the outline at one height, moved inwards by the inset. It takes a counterclockwise
  // outline, as Stacked makes sure, because inwards is to the left of an edge.
  Ring RingAt(float height, float inset, float bevel) const {
    Ring ring;
    const auto scale = Lerp(1.0f, narrowing, InverseLerp(from, to, height));
    const auto add = [&](Vector2 point) { ring.push_back({point.x * scale, height, point.y * scale}); };
    for (std::size_t i = 0, count = outline.size(); i < count; ++i) {
      const auto before = Unit(outline[i] - outline[(i + count - 1) % count]);
      const auto after = Unit(outline[(i + 1) % count] - outline[i]);
      const auto sum = before + after;
      // Dividing by 1 + Dot keeps the distance to both edges equal to the inset. At a right angle
      // with edges (1, 0) and (0, 1), an inset of 0.1 moves the corner by (-0.1, 0.1).
      const auto corner = outline[i] + Vector2{-sum.y, sum.x} * (inset / (1 + Dot(before, after)));
      if (bevel > 0 && hasCutCorners) {
        // One corner becomes two, set back along both edges. With a bevel of 0.1 the setback is
        // 0.1 on the walls and 0.04 on the inset end rings, so a box has 8 corners in all four
        // rings.
        add(corner - before * (bevel - inset * 0.6f));
        add(corner + after * (bevel - inset * 0.6f));
      } else {
        add(corner);
      }
    }
    return ring;
  }

  Stack Stacked(float bevel) {
    float area = 0;
    for (std::size_t i = 0; i < outline.size(); ++i) {
      const auto next = outline[(i + 1) % outline.size()];
      area += outline[i].x * next.y - outline[i].y * next.x;
    }
    // A negative area means a clockwise outline. Left like that, the inset would grow the shape
    // and its faces would look inwards.
    if (area < 0) std::ranges::reverse(outline);
    // Without a bevel there are two rings. With one there are four: for heights 0 to 1 and a bevel
    // of 0.1 they lie at 0, 0.1, 0.9 and 1, so level 1 is the wall and levels 0 and 2 are the
    // bevels. AddSolid relies on this when it brightens them.
    if (bevel <= 0) return {{RingAt(from, 0, 0), RingAt(to, 0, 0)}, axes};
    return {{RingAt(from, bevel, bevel), RingAt(from + bevel, 0, bevel), RingAt(to - bevel, 0, bevel),
             RingAt(to, bevel, bevel)},
            axes};
  }
};

// The first key found decides the form, in the order below, and what has none of them must be a
// rod. Boxes and tops start at height 0, while sides and fronts reach half their width or length
// to both sides of the middle.
Prism PrismOf(const Json& solid, int sides) {
  const auto outlineOf = [&](const char* key) {
    Outline outline;
    for (const auto& point : solid[key]) outline.push_back(PairOf(point));
    if (outline.size() < 3) throw FormatException("An outline needs three points.");
    return outline;
  };
  if (solid.contains("box")) {
    const auto [x, y, z] = TripleOf(solid["box"]) * 0.5f;
    // A box of [2, 3, 4] reaches from -1 to 1 in x, from 0 to 3 in y and from -2 to 2 in z, so its
    // position names the middle of its foot.
    return {.outline = {{x, z}, {-x, z}, {-x, -z}, {x, -z}}, .to = y * 2, .hasCutCorners = true};
  }
  if (solid.contains("top")) return {.outline = outlineOf("top"), .to = solid.at("height")};
  if (solid.contains("side")) {
    const auto half = solid.at("width").get<float>() / 2;
    return {outlineOf("side"), -half, half, 1, false, {{{0, 0, 1, 0}, {1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0, 1}}}};
  }
  if (solid.contains("front")) {
    const auto half = solid.at("length").get<float>() / 2;
    // Swapping y and z is a reflection, so these solids count as flipped in SkinOf unless a mirror
    // cancels it.
    return {outlineOf("front"), -half, half, 1, false, {{{1, 0, 0, 0}, {0, 0, 1, 0}, {0, 1, 0, 0}, {0, 0, 0, 1}}}};
  }
  const auto start = TripleOf(solid.at("rod").at(0));
  const auto way = TripleOf(solid["rod"].at(1)) - start;
  // The rod is built upright from 0 to its length; its axes then turn it towards the second point
  // and move it to the first. Its taper is a single number, unlike the pair that Deform reads.
  return {.outline = Circle(solid.at("radius"), sides),
          .to = Length(way),
          .narrowing = solid.value("taper", 1.0f),
          .axes = Matrix4::FromPlacement(start, FromToRotation(kVectorUp, way), kVectorOne)};
}

std::pair<float, float> HeightsOf(const Stack& stack) {
  // Starts from a real point, so the stack must have one; starting from 0 would stretch the range
  // of solids that float.
  std::pair heights(stack.rings[0][0].y, stack.rings[0][0].y);
  for (const auto& ring : stack.rings)
    for (const auto& point : ring) heights = {std::min(heights.first, point.y), std::max(heights.second, point.y)};
  return heights;
}

// Cuts off one ear after another.
void Triangulate(const Ring& corners, const Vector3& normal, std::uint32_t first, std::vector<std::uint32_t>& indices) {
  std::vector<std::uint32_t> left(corners.size());
  std::iota(left.begin(), left.end(), 0u);
  // Points on the line count as left. Straight corners can therefore be cut off as flat ears, and
  // a corner on a triangle's edge blocks that triangle.
  const auto isLeftOf = [&](std::uint32_t a, std::uint32_t b, std::uint32_t point) {
    return Dot(Cross(corners[b] - corners[a], corners[point] - corners[a]), normal) >= 0;
  };
  // Ends at two corners, or after the square of their number in tries if no ear can be found. The
  // start moves on after a cut too: a square gives (0, 1, 2) and then (2, 3, 0).
  for (std::size_t i = 0; left.size() > 2 && i < corners.size() * corners.size(); ++i) {
    const auto a = left[i % left.size()];
    const auto b = left[(i + 1) % left.size()];
    const auto c = left[(i + 2) % left.size()];
    const auto isInside = [&](std::uint32_t other) {
      return other != a && other != b && other != c && isLeftOf(a, b, other) && isLeftOf(b, c, other) &&
             isLeftOf(c, a, other);
    };
    // Corner b is no ear when the outline bends inwards there, or when another remaining corner
    // lies in the triangle.
    if (!isLeftOf(a, b, c) || std::ranges::any_of(left, isInside)) continue;
    indices.insert(indices.end(), {first + a, first + b, first + c});
    std::erase(left, b);
  }
}

// What lies on all that looks up, such as snow.
struct Cover {
  Color color;
  Vector2 slopes{1, 1};  // how far up a face has to look to hold any of it, and to be white all over

  explicit Cover(const Json& json, const Json& palette) {
    // With no cover the slopes stay at 1, which makes On return the ground as it is.
    if (json.is_null()) return;
    color = ColorOf(palette.at(json.at("paint").get_ref<const std::string&>()));
    slopes = PairOf(json.at("slopes"));
  }
  Color On(const Color& ground, float up) const {
    // SkinOf gives alpha above 0 to the team's paint alone, and the cover leaves that visible. On
    // other paints, slopes of 0.5 and 0.9 give nothing at 0.5, half at 0.7 and full cover from 0.9
    // up.
    const bool isOwners = ground.a > 0;
    return slopes.x < 1 && !isOwners ? Lerp(ground, WithAlpha(color, 0), SmoothStep(slopes.x, slopes.y, up)) : ground;
  }
};

// The files that one model is made of.
struct Sources {
  const ModelFiles& files;
  Json palette;
  Json coats;  // the paints that a skin's coat covers, and how brightly
  Cover cover;
  // Solids by model name, so that a model used many times is read once.
  std::map<std::string, Json> used;

  // All solids of another model, whatever part they belong to.
  const Json& SolidsOf(const std::string& name) {
    // References into a map stay valid when others are added. Add depends on that, as it walks
    // through one model's solids while those may bring in further models.
    const auto [known, isNew] = used.try_emplace(name, Json::array());
    if (!isNew) return known->second;
    const auto parts = files(name).at("parts");
    for (const auto& part : parts) {
      for (auto solid : part.value("solids", Json::array())) {
        // The parts are dissolved here, so a part's mirror has to move to its solids. Their pivots
        // and parents play no role.
        if (part.value("mirror", false)) solid["mirror"] = true;
        known->second.push_back(std::move(solid));
      }
    }
    return known->second;
  }
};

// Adds solids to one form of one part.
class PartBuilder {
 public:
  PartBuilder(Sources& sources, ModelShape::Part& part, bool isCoarse, bool stands)
      : _sources(sources),
        _geometry(isCoarse ? part.coarse : part.fine),
        _pivot(part.pivot),
        _isCoarse(isCoarse),
        _stands(stands) {}

  // Places the solids within the outer matrix and calls itself for those that use another model.
  // The depth limit ends a circle of models that use each other.
  void Add(const Json& solids, const Matrix4& outer, int depth = 0) {
    if (depth > kDeepestUse) throw FormatException("It uses itself.");
    for (const auto& solid : solids) {
      // The number of copies, then the step between them: [3, 0.5, 0, 0] sets copies at 0, 0.5 and
      // 1 along x from the solid's place.
      const auto repeat = solid.value("repeat", Json{1, 0, 0, 0});
      const Vector3 step{repeat.at(1), repeat.at(2), repeat.at(3)};
      for (int i = 0; i < repeat[0]; ++i) {
        for (int side = 0; side < (solid.value("mirror", false) ? 2 : 1); ++side) {
          // The mirror stands between the outer matrix and the solid's own place, so the copy
          // lands on the other side of the outer x = 0 plane rather than being mirrored on the
          // spot.
          const auto place = outer * Mirror(side == 1) *
                             Matrix4::FromPlacement(TripleOf(solid, "at") + step * static_cast<float>(i),
                                                    Quaternion::FromAngles(TripleOf(solid, "turn")),
                                                    kVectorOne * solid.value("scale", 1.0f));
          // Counts before the skip, so that a single fine solid left out of the coarse form
          // doesn't shift the chances of those after it, whose brightness would otherwise differ
          // between the forms.
          ++_seed;
          if (_isCoarse && solid.value("fine", false)) continue;
          if (solid.contains("use"))
            Add(_sources.SolidsOf(solid["use"]), place, depth + 1);
          else
            AddSolid(solid, place);
        }
      }
    }
  }

 private:
  // The skin that all faces of one solid share.
  struct Skin {
    // Alpha is 1 for the team's paint and 0 for others.
    Color color;
    // How much it slides, the brightness of the coat, and the letter plus one, where 0 means no
    // letter.
    Vector3 uv;
    float low = 0;
    float high = 0;
    bool isFlipped = false;
  };

  void AddSolid(const Json& solid, const Matrix4& place) {
    const auto bevel = _isCoarse ? 0 : solid.value("bevel", 0.0f);
    const bool isRough = solid.contains("rough");
    // The order counts: Deform moves the rings to their final place, and SkinOf measures the
    // heights there for the shading.
    auto stack = StackOf(solid, bevel);
    Deform(stack, solid, place);
    const auto skin = SkinOf(solid, stack, place);

    const auto& rings = stack.rings;
    for (std::size_t level = 0; level + 1 < rings.size(); ++level) {
      for (std::size_t i = 0; i < rings[level].size(); ++i) {
        const auto next = (i + 1) % rings[level].size();
        const Ring quad{rings[level][i], rings[level + 1][i], rings[level + 1][next], rings[level][next]};
        // Moved corners no longer lie in one plane, so a rough quad becomes two triangles with
        // normals of their own.
        if (isRough) {
          AddFace({quad[0], quad[1], quad[2]}, skin);
          AddFace({quad[0], quad[2], quad[3]}, skin);
        } else {
          AddFace(quad, skin, bevel > 0 && level != 1 ? 1.1f : 1);  // bevels are worn bright
        }
      }
    }
    // In its own order the lowest ring looks down; the highest has to be reversed to look up.
    AddFace(rings.front(), skin);
    AddFace({rings.back().rbegin(), rings.back().rend()}, skin);
  }

  Stack StackOf(const Json& solid, float bevel) const {
    auto sides = std::max(solid.value("sides", 8), 3);
    // 16 sides become 8, 8 become 6, and 6 or fewer become at most 4. Rough solids keep theirs,
    // because the roughness depends on where the corners are and fewer would give another shape.
    if (_isCoarse && !solid.contains("rough")) sides = sides > 6 ? std::max(6, sides / 2) : std::min(sides, 4);
    if (solid.contains("ball")) return Ball(TripleOf(solid["ball"]), sides, false);
    if (solid.contains("dome")) return Ball(TripleOf(solid["dome"]), sides, true);
    return PrismOf(solid, sides).Stacked(bevel);
  }

  // Roughens the rings, turns them upright, narrows and shifts their top, and puts them in their place.
  void Deform(Stack& stack, const Json& solid, const Matrix4& place) const {
    const auto rough = solid.value("rough", 0.0f) * (solid.contains("ball") || solid.contains("dome") ? 2.0f : 1.0f);
    // Rounds to a grid of 0.02, and the offset keeps numbers above about -19.9 positive. Corners
    // that coincide, as at a ball's poles, get the same chance and still coincide afterwards.
    const auto cell = [](float value) { return static_cast<std::uint32_t>(static_cast<int>(value * 50 + 999.5f)); };
    for (auto& ring : stack.rings) {
      for (auto& point : ring) {
        const auto chance = HashChance(cell(point.x) * 4099 + cell(point.z), cell(point.y) + _seed);
        // Scales the point from the solid's own origin before the axes turn it: with a roughness
        // of 0.2, a chance of 0.75 gives 1.05.
        point = stack.axes.TransformPoint(point * (1 + rough * (chance - 0.5f)));
      }
    }
    // A taper that is a plain number belongs to a rod and has already been used by PrismOf.
    const auto taper = solid.contains("taper") && solid["taper"].is_array() ? PairOf(solid["taper"]) : Vector2{1, 1};
    const auto shift = solid.contains("shift") ? PairOf(solid["shift"]) : Vector2();
    // Measured after the whole stack is roughened and upright, since taper and shift grow with
    // that height. Halfway up, a taper of [0.5, 1] leaves 0.75 of the width in x.
    const auto [low, high] = HeightsOf(stack);
    for (auto& ring : stack.rings) {
      for (auto& point : ring) {
        const auto part = InverseLerp(low, high, point.y);
        point = place.TransformPoint({point.x * Lerp(1.0f, taper.x, part) + shift.x * part, point.y,
                                      point.z * Lerp(1.0f, taper.y, part) + shift.y * part});
      }
    }
  }

  Skin SkinOf(const Json& solid, const Stack& stack, const Matrix4& place) const {
    const auto& paint = solid.at("paint").get_ref<const std::string&>();
    const auto& hex = _sources.palette.at(paint).get_ref<const std::string&>();
    const auto brightness = 1 + solid.value("vary", 0.0f) * 2 * (HashChance(_seed) - 0.5f);
    const auto color = hex == "team" ? Color{0.94f, 0.94f, 0.94f, 1} : WithAlpha(ColorOf(hex), 0);
    const auto [low, high] = HeightsOf(stack);
    const auto axes = place * stack.axes;
    // The last value is the sign of the determinant: negative after an odd number of reflections,
    // when the faces' order has to be reversed.
    return {color * Color{brightness, brightness, brightness, 1},
            {solid.value("slides", 0.0f), _sources.coats.value(paint, 0.0f), solid.value("letter", -1.0f) + 1},
            low,
            high,
            Dot(axes.Column(0), Cross(axes.Column(1), axes.Column(2))) < 0};
  }

  void AddFace(Ring corners, const Skin& skin, float light = 1) {
    const auto isSame = [](const Vector3& a, const Vector3& b) { return Distance(a, b) < 1e-4f; };
    // Welds corners that coincide, then compares the last with the first, as the ring is closed.
    // What has fewer than three left has no area and is dropped.
    corners.erase(std::unique(corners.begin(), corners.end(), isSame), corners.end());
    if (corners.size() > 1 && isSame(corners.front(), corners.back())) corners.pop_back();
    if (corners.size() < 3) return;
    // Has to come before the normal, which follows from the order of the corners.
    if (skin.isFlipped) std::ranges::reverse(corners);
    Vector3 normal;
    // The sum over a fan weighs triangles by their area and sign, so it also holds for outlines
    // that bend inwards.
    for (std::size_t i = 1; i + 1 < corners.size(); ++i)
      normal += Cross(corners[i] - corners[0], corners[i + 1] - corners[0]);
    normal = Normalized(normal);
    if (_stands && normal.y < -0.95f && corners[0].y < 0.05f) return;  // faces on the ground can't be seen

    const auto color = _sources.cover.On(skin.color, normal.y);
    // Faces share no vertices, which keeps their edges hard; the indices count from here.
    const auto first = static_cast<std::uint32_t>(_geometry.vertices.size());
    for (const auto& corner : corners) {  // darker towards the ground and towards each solid's foot
      auto shade = light * Lerp(0.84f, 1.0f, SmoothStep(0, 1.2f, std::abs(corner.y)));
      // A foot at height 0 gets 0.84 * 0.88, about 0.74, of the light. Solids of 0.25 or lower
      // skip this second step.
      if (skin.high - skin.low > 0.25f) shade *= Lerp(0.88f, 1.04f, InverseLerp(skin.low, skin.high, corner.y));
      // Positions are stored relative to the part's pivot, while the shading above needs heights
      // in the model. The coat's brightness takes the same shade as the colour.
      _geometry.vertices.push_back({corner - _pivot, normal, Color32::From(color * Color{shade, shade, shade, 1}),
                                    Scaled(skin.uv, {1, shade, 1})});
    }
    Triangulate(corners, normal, first, _geometry.indices);
  }

  Sources& _sources;
  Geometry& _geometry;
  const Vector3 _pivot;
  const bool _isCoarse;
  const bool _stands;
  std::uint32_t _seed = 0;
};

int IndexOf(const ModelShape& shape, const std::string& name) {
  const auto found = std::ranges::find(shape.parts, name, &ModelShape::Part::name);
  return found == shape.parts.end() ? -1 : static_cast<int>(found - shape.parts.begin());
}

void AddPart(ModelShape& shape, Sources& sources, const std::string& name, const Json& json, bool isLeft) {
  // A part that joins another adds its solids there and keeps that one's pivot. IndexOf gives -1
  // for a name that isn't known yet, which makes a new part here and leaves a parent unset.
  auto index = IndexOf(shape, json.value("joins", ""));
  if (index < 0) {
    index = static_cast<int>(shape.parts.size());
    const auto parent = IndexOf(shape, json.value("parent", ""));
    shape.parts.push_back(
        {name + (isLeft ? "Left" : ""), parent, Mirror(isLeft).TransformPoint(TripleOf(json, "pivot")), {}, {}});
  }
  // A part without solids still stays in the shape, as a pivot that others can hang on.
  if (!json.contains("solids")) return;
  for (const bool isCoarse : {false, true})
    PartBuilder(sources, shape.parts[static_cast<std::size_t>(index)], isCoarse, index == 0)
        .Add(json["solids"], Mirror(isLeft));
}

Bounds BoundsOf(const ModelShape& shape) {
  std::optional<Bounds> all;
  for (const auto& part : shape.parts) {
    if (part.fine.vertices.empty()) continue;
    // Vertices are relative to their pivot, so it is added back before scaling.
    const auto own = part.fine.GetBounds();
    const Bounds placed{(own.center + part.pivot) * shape.scale, own.extents * shape.scale};
    if (!all) all = placed;
    all->Encapsulate(placed);
  }
  return all.value_or(Bounds());
}

ModelShape Build(const std::string& name, const ModelFiles& files) {
  const auto data = files(name);
  const auto shared = files("palette");
  auto palette = shared.at("palette");
  // The model's own paints replace shared ones of the same name, and a null removes one.
  palette.merge_patch(data.value("palette", Json::object()));
  // Must be made before the palette is moved into the sources. Thin models get no cover.
  const Cover cover(data.value("thin", false) ? Json() : data.value("cover", Json()), palette);
  Sources sources{files, std::move(palette), shared.at("coats"), cover, {}};

  ModelShape shape;
  shape.scale = data.value("scale", 1.0f);
  shape.isFlat = data.value("flat", false);
  if (data.contains("lowShadow")) ReadFields(data["lowShadow"], &shape.lowShadow, FieldTypeOf<PaintedShadow>(), {});
  const auto portrait = data.value("portrait", Json::object());
  shape.portrait.yaw = portrait.value("yaw", shape.portrait.yaw);
  shape.portrait.pitch = portrait.value("pitch", shape.portrait.pitch);
  shape.portrait.isBust = portrait.value("bust", false);
  shape.portrait.team = ColorOf(sources.palette.at("side"));
  // Ordered JSON keeps the file's order, which decides the first part and which names AddPart can
  // find.
  for (const auto& [partName, part] : data.at("parts").items()) {
    AddPart(shape, sources, partName, part, false);
    if (part.value("mirror", false)) AddPart(shape, sources, partName, part, true);
  }
  shape.bounds = BoundsOf(shape);
  return shape;
}

}  // namespace

ModelShape BuildModelShape(const std::string& name, const ModelFiles& files) {
  try {
    return Build(name, files);
  } catch (const Json::exception& error) {
    // Missing keys and wrong types surface as the JSON library's errors; callers get them as the
    // one kind of exception that the header names.
    throw FormatException(error.what());
  }
}

}  // namespace game
