/*
 * Paints a map's ground into a square of texels and gathers the small plants that stand on it. The
 * painter lays its layers in a fixed order, each blending over the colours left by those before,
 * while a second array marks the texels that must stay bare. WithShadows flattens the scenery's
 * triangles along the sunlight and darkens the texels they cover. The minimap starts from a
 * painting of its own and draws the props over it, keeping the highest surface at each texel.
 */
#include "battle/land/ground_painting.h"

#include <algorithm>
#include <cstdint>

#include "platform/world/camera.h"
#include "platform/world/models.h"
#include "platform/world/noise.h"

namespace game::land {
namespace {

using Rgb = Vector3;

constexpr int kMinimapTexels = 384;
constexpr float kFurrowStep = 1.4f;
constexpr float kPlantStep = 2.9f;
constexpr int kPiecesOfCurve = 8;
// Roads count only up to 2 from their side, so a texel that keeps this value is left as it was.
constexpr float kFarAway = 99;
// What a texel in full shadow is multiplied by. Blue loses least, so shadows look cool.
constexpr Rgb kShade{0.6f, 0.67f, 0.77f};

Rgb RgbOf(const Color& color) { return {color.r, color.g, color.b}; }
Rgb RgbOf(Color32 color) {
  return Rgb{static_cast<float>(color.r), static_cast<float>(color.g), static_cast<float>(color.b)} / 255;
}

Color32 Packed(const Rgb& color, float alpha = 1) {
  // Adding a half rounds to the nearest byte: 0.5 gives 127.5 + 0.5 = 128.
  const auto byte = [](float part) { return static_cast<std::uint8_t>(Clamp01(part) * 255 + 0.5f); };
  return {byte(color.x), byte(color.y), byte(color.z), byte(alpha)};
}

// 1 where the distance is negative, with a soft edge.
float Within(float distance, float softness = 0.1f) { return SmoothStep(softness, -softness, distance); }

// Texels over a square of the ground.
struct Grid {
  // Half the square's side: the ground runs from -reach to reach on both axes.
  float reach;
  int texels;

  std::size_t Count() const { return static_cast<std::size_t>(texels) * static_cast<std::size_t>(texels); }
  int TexelOf(float coordinate) const {
    // With a reach of 10 and 100 texels, 0 falls in texel 50. The far edge, 10, would give 100 and
    // is held at 99; points outside the square get the nearest border texel.
    return std::clamp(static_cast<int>((coordinate + reach) / (2 * reach) * static_cast<float>(texels)), 0, texels - 1);
  }
  std::size_t IndexOf(Vector2 point) const {
    return static_cast<std::size_t>(TexelOf(point.y) * texels + TexelOf(point.x));
  }

  // Calls with each texel's middle and index.
  template <class Function>
  void Over(Vector2 low, Vector2 high, Function function) const {
    const auto size = 2 * reach / static_cast<float>(texels);
    // Both ends are included. As the corners are clamped, a rectangle wholly outside the square
    // still visits border texels, so the function must judge by the point it is given.
    for (int j = TexelOf(low.y), lastRow = TexelOf(high.y); j <= lastRow; ++j)
      for (int i = TexelOf(low.x), last = TexelOf(high.x); i <= last; ++i)
        function(Vector2{(static_cast<float>(i) + 0.5f) * size - reach, (static_cast<float>(j) + 0.5f) * size - reach},
                 static_cast<std::size_t>(j * texels + i));
  }
  template <class Function>
  void Over(const Area& area, float margin, Function function) const {
    // A turned area is searched as a square that holds it at any angle: a half size of 3 by 4
    // becomes 5 by 5. The function gets texels outside the area too.
    const auto half = (area.yaw != 0 ? Vector2{1, 1} * Length(area.half) : area.half) + Vector2{margin, margin};
    Over(area.center - half, area.center + half, function);
  }
};

// A point of a smooth curve through the road's points.
Vector2 PointOf(const Road& road, int piece) {
  const auto at = [&](int offset) {
    // Beyond either end the end point is repeated, so the curve starts at the first point and
    // stops at the last. Piece 12 lies halfway between points 1 and 2; for three points, piece 16
    // is the last point itself.
    const auto last = static_cast<int>(road.through.size()) - 1;
    return road.through[static_cast<std::size_t>(std::clamp(piece / kPiecesOfCurve + offset, 0, last))];
  };
  const auto u = static_cast<float>(piece % kPiecesOfCurve) / kPiecesOfCurve;
  // These are the Catmull-Rom coefficients: the curve passes through each of the road's points,
  // and neighbouring stretches meet there without a kink.
  const auto cubic = at(0) * 3 - at(-1) - at(1) * 3 + at(2);
  const auto square = at(-1) * 2 - at(0) * 5 + at(1) * 4 - at(2);
  return at(0) + (at(1) - at(-1) + (square + cubic * u) * u) * (u / 2);
}

// Calls with the corners of each triangle of the prop's coarse form, in the land's space, and with its first vertex.
template <class Function>
void ForEachTriangle(const Prop& prop, Function function) {
  const auto& shape = Models::Shape(prop.model);
  // Flat shapes neither cast a painted shadow nor appear on the minimap.
  if (shape.isFlat) return;
  const auto place = prop.Place();
  for (const auto& part : shape.parts) {
    const auto& [vertices, indices] = part.coarse;
    const auto corner = [&](std::size_t i) {
      // The pivot is added before scaling, since it is in the model's own units like the vertices.
      return place.TransformPoint((vertices[indices[i]].position + part.pivot) * shape.scale);
    };
    for (std::size_t i = 0; i < indices.size(); i += 3)
      function(std::array{corner(i), corner(i + 1), corner(i + 2)}, vertices[indices[i]]);
  }
}

// Calls with the index of each texel within a triangle that faces up.
template <class Function>
void FillTriangle(const Grid& grid, const std::array<Vector3, 3>& corners, Function function) {
  const Vector2 a{corners[0].x, corners[0].z};
  const Vector2 b{corners[1].x, corners[1].z};
  const Vector2 c{corners[2].x, corners[2].z};
  const auto turn = [](Vector2 from, Vector2 to, Vector2 point) {
    return (to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x);
  };
  // Seen in x and z, a triangle that faces up turns negative: (0,0), (0,1), (1,0) gives -1. Those
  // that face down or stand on edge are dropped here.
  if (turn(a, b, c) >= 0) return;
  grid.Over({std::min({a.x, b.x, c.x}), std::min({a.y, b.y, c.y})},
            {std::max({a.x, b.x, c.x}), std::max({a.y, b.y, c.y})}, [&](Vector2 point, std::size_t index) {
              // Zero counts as inside, so triangles that share an edge leave no gap. A texel on
              // that edge is reported for both, which the function must bear.
              if (turn(a, b, point) <= 0 && turn(b, c, point) <= 0 && turn(c, a, point) <= 0) function(index);
            });
}

// Good for one painting, as Paint moves the colours and plants out. It keeps a reference to the
// land, which must outlive it.
class GroundPainter {
 public:
  GroundPainter(const LandLayout& land, Grid grid)
      : _land(land), _grid(grid), _colors(grid.Count()), _isBare(grid.Count()) {}

  GroundPainting Paint() {
    // The order decides what covers what: roads run over fields and yards, and water over all of
    // them. Scatter has to follow every layer that marks texels as bare.
    PaintMeadows();
    for (const auto& field : _land.fields) PaintField(field);
    for (const auto& yard : _land.yards) PaintYard(yard);
    PaintRoads();
    for (const auto& wall : _land.walls) PaintFoot(wall);
    for (const auto& prop : _land.scenery) PaintUndergrowth(prop);
    for (const auto& water : _land.waters) PaintWater(water);
    for (const auto& field : _land.fields) Sow(field);
    Scatter();
    return {{_grid.texels, _grid.texels, std::move(_colors)}, std::move(_plants)};
  }

 private:
  // The function changes a texel's colour, and says whether nothing grows there any more.
  template <class Function>
  void Paint(const Area& area, float margin, Function function) {
    _grid.Over(area, margin, [&](Vector2 point, std::size_t index) {
      auto color = RgbOf(_colors[index]);
      // A mark is only ever set, so a later layer can't make a bare texel grow again.
      if (function(point, color)) _isBare[index] = 1;
      _colors[index] = Packed(color);
    });
  }

  void PaintMeadows() {
    // An empty area with the reach as its margin covers the whole square.
    _grid.Over(Area{}, _grid.reach, [&](Vector2 p, std::size_t index) {
      // The weights add up to 1. The slow noise makes the large patches, and the quick one only
      // frays their borders.
      const auto dryness = ValueNoise(p * 0.045f) * 0.62f + ValueNoise(Vector2{p.x + p.y, p.y - p.x} * 0.12f) * 0.28f +
                           ValueNoise(p * 0.6f) * 0.1f;
      // The steps are narrow, so patches have clear borders: a dryness of 0.5 is plain dry meadow,
      // past both ends of this step and short of the next.
      auto color = Lerp(RgbOf(_season.meadow), RgbOf(_season.dryMeadow), InverseLerp(0.385f, 0.4f, dryness));
      color = Lerp(color, RgbOf(_season.driestMeadow), InverseLerp(0.59f, 0.605f, dryness));
      // Negative inside the playable square. The forest's colour begins 2 before the edge, reaches
      // 0.8 at 3 beyond it, and is complete at 38.
      const auto outside = std::max(std::abs(p.x), std::abs(p.y)) - _land.edge;
      if (outside > -2)  // the last texels are of one colour, which goes on to the horizon
        color =
            Lerp(color, RgbOf(_season.forest), 0.8f * SmoothStep(-2, 3, outside) + 0.2f * SmoothStep(25, 38, outside));
      _colors[index] = Packed(color);
    });
  }

  // 0 in the furrows between a field's rows. Paving has joints along its rows too, and no two stones are quite alike.
  static float RidgeAt(const Crop& crop, Vector2 own) {
    const auto wave = [](float turns) { return std::cos(turns * 360 * kRadiansPerDegree); };
    // The position is counted from the field's corner, and the first ridge is at 1, where Sow puts
    // its first row. At 1.7, half a step on, the wave is -1 and the furrow deepest.
    const auto row = (own.x - 1) / kFurrowStep;
    // This also keeps a stone length of zero out of the division below.
    if (crop.stone <= 0) return SmoothStep(-0.6f, 0.1f, wave(row));
    // Each row is shifted by half a stone against the one before, like bricks.
    const auto along = own.y / crop.stone + std::round(row) * 0.5f;
    // The rounded numbers change just where the joints are, so the shade is the same all over one
    // stone.
    return SmoothStep(-1, -0.75f, std::min(wave(row), wave(along))) *
           (0.55f + 0.45f * ChanceAt({std::round(row), std::round(along)}, 13));
  }

  void PaintField(const LandLayout::Field& field) {
    Paint(field.area, 2, [&](Vector2 point, Rgb& color) {
      const auto distance = field.area.DistanceTo(point) + 0.35f * ValueNoise(point * 0.8f);
      const auto ridge = RidgeAt(field.crop, field.area.OwnOf(point) + field.area.half);
      // Ridges take the full share of the season's snow, furrows 0.7 of it, so the rows still
      // show.
      const auto soil = Lerp(Lerp(RgbOf(field.crop.furrow), RgbOf(field.crop.ridge), ridge), RgbOf(_season.dryMeadow),
                             _season.snowOnFields * Lerp(0.7f, 1.0f, ridge)) *
                        (0.95f + 0.1f * ValueNoise(point * 0.25f));
      color =
          Lerp(Lerp(color, RgbOf(_season.fieldVerge), 0.7f * Within(distance - 0.95f, 0.15f)), soil, Within(distance));
      // Bare a little past the border, so that wild grass keeps off it. Sow doesn't ask for the
      // mark, and crops stand here all the same.
      return distance < 0.5f;
    });
  }

  void PaintYard(const LandLayout::Yard& yard) {
    Paint({yard.center, {}}, yard.radius + 2, [&](Vector2 point, Rgb& color) {
      // Where both noises are 0 the yard reaches 1.2 past its radius, which the margin of 2 still
      // holds.
      const auto distance = Distance(point, yard.center) - yard.radius - 1.2f + 2.4f * ValueNoise(point * 0.35f) +
                            0.7f * ValueNoise(point * 1.3f);
      const auto earth = Lerp(RgbOf(_season.yardVerge), RgbOf(_season.yard), Within(distance + 0.85f, 0.15f));
      color = Lerp(color, earth, Within(distance));
      return distance < 0;
    });
  }

  // First the distances to the nearest road, so that roads join without a seam.
  void PaintRoads() {
    struct Nearest {
      float toSide = kFarAway;
      float toMiddle = kFarAway;
    };
    // One entry for each texel, shared by all roads, so nothing is coloured until the last of them
    // has been measured.
    std::vector<Nearest> nearest(_grid.Count());
    for (const auto& road : _land.roads) {
      // A road with fewer than two points has no pieces.
      for (int piece = 0; piece < (static_cast<int>(road.through.size()) - 1) * kPiecesOfCurve; ++piece) {
        const auto from = PointOf(road, piece);
        const auto way = PointOf(road, piece + 1) - from;
        // The margin must hold half the width and the 2 up to which the second pass colours, or
        // the verge would be cut off.
        _grid.Over(Area{from + way * 0.5f, {}}, Length(way) / 2 + road.width / 2 + 2,
                   [&](Vector2 point, std::size_t index) {
                     // The nearest point is kept between the piece's ends. The tiny addend avoids
                     // a division by zero where two points coincide.
                     const auto distance =
                         Distance(point, from + way * Clamp01(Dot(point - from, way) / (Dot(way, way) + 1e-6f)));
                     // The two are kept apart because roads differ in width: the nearest side may
                     // belong to another road than the nearest middle.
                     nearest[index] = {std::min(nearest[index].toSide, distance - road.width / 2),
                                       std::min(nearest[index].toMiddle, distance)};
                   });
      }
    }
    _grid.Over(Area{}, _grid.reach, [&](Vector2 point, std::size_t index) {
      const auto [toSide, toMiddle] = nearest[index];
      if (toSide > 2) return;
      const auto distance = toSide + 0.7f * ValueNoise(point * 0.5f) + 0.3f * ValueNoise(point * 1.7f) - 0.5f;
      // Two wheel tracks, 0.95 to either side of the middle; the slow noise lets them fade in
      // places.
      const auto rut =
          SmoothStep(0.38f, 0.15f, std::abs(toMiddle - 0.95f)) * SmoothStep(0.1f, 0.6f, ValueNoise(point * 0.3f));
      const auto verge = Lerp(RgbOf(_colors[index]), RgbOf(_season.roadVerge), 0.8f * Within(distance - 0.72f));
      _colors[index] = Packed(Lerp(verge, Lerp(RgbOf(_season.road), RgbOf(_season.rut), rut), Within(distance)));
      if (distance < 0.5f) _isBare[index] = 1;
    });
  }

  void PaintFoot(const Area& wall) {
    Paint(wall, 2.5f, [&](Vector2 point, Rgb& color) {
      // Darkest under the wall itself and back to full colour 1.6 away from it. Grass may still
      // grow there, hence the false.
      color = color * Lerp(0.76f, 1.0f, SmoothStep(-0.6f, 1.6f, wall.DistanceTo(point)));
      return false;
    });
  }

  void PaintUndergrowth(const Prop& prop) {
    constexpr float kRadius = 3.5f;
    const Vector2 center{prop.position.x, prop.position.z};
    Paint({center, {}}, kRadius, [&](Vector2 point, Rgb& color) {
      // The factors of neighbouring props multiply, so the ground gets darker where they stand
      // close together.
      color = Scaled(color, Lerp(Rgb{0.8f, 0.84f, 0.84f}, kVectorOne, SmoothStep(0, kRadius, Distance(point, center))));
      return false;
    });
  }

  // The picture's alpha says how freely the water moves.
  void PaintWater(const Area& water) {
    constexpr float kLevel = LandLayout::kWaterLevel;
    _grid.Over(water, 2.5f, [&](Vector2 point, std::size_t index) {
      auto color = RgbOf(_colors[index]);
      const auto distance = _land.DistanceToWater(point);
      const auto height = _land.HeightAt(point);
      const auto depths = Lerp(RgbOf(_season.shallows), RgbOf(_season.depths), SmoothStep(-0.8f, -2.1f, height));
      // From dry to deep: the beach follows a ragged line along the bank, while wet sand, water
      // and foam follow the height. Each covers the one before, so their order matters.
      color = Lerp(color, RgbOf(_season.beach), Within(distance - 1.6f * ValueNoise(point * 0.3f) + 0.5f, 0.15f));
      color = Lerp(color, RgbOf(_season.wetBeach), SmoothStep(-0.25f, -0.6f, height));
      color = Lerp(color, depths, SmoothStep(kLevel + 0.1f, kLevel, height));
      // Foam is a thin line just under the water level, strongest 0.06 below it and gone 0.2 to
      // either side of that.
      color = Lerp(color, RgbOf(_season.foam), 0.7f * SmoothStep(0.2f, 0.05f, std::abs(height - kLevel + 0.06f)));
      const auto frozen = height < kLevel ? IceAt(point, -distance, color) : 0;
      // Fully frozen water gets an alpha of 0 and lies still.
      _colors[index] = Packed(color, 1 - frozen);
      if (distance < 1) _isBare[index] = 1;
    });
  }

  // Paints the ice along the shore, and returns how much of it there is.
  float IceAt(Vector2 point, float fromBank, Rgb& color) const {
    if (_season.iceReach <= 0) return 0;
    // Negative on the ice. With an ice reach of 10 and both noises at 0.5, the edge lies 2.5 + 8 +
    // 0.6 = 11.1 from the bank.
    const auto toEdge =
        fromBank - 2.5f - _season.iceReach * (0.3f + ValueNoise(point * 0.16f)) - 1.2f * ValueNoise(point * 0.55f);
    const auto ice = RgbOf(_season.ice) * (0.94f + 0.1f * ValueNoise(point * 0.4f));
    color = Lerp(color, ice * 0.8f, 0.6f * Within(toEdge - 0.7f, 0.15f));
    color = Lerp(color, ice, Within(toEdge));
    // Reaches 0.7 past the ice, as far as the dark rim painted above, so the rim doesn't move with
    // the water.
    return Within(toEdge - 0.7f);
  }

  void Plant(const std::string& model, Vector2 point, float smallest, float largest) {
    // The turn and the size come from different seeds, so that they don't go together.
    _plants.push_back(_land.PropAt(_season.Covered(model), point, ChanceAt(point, 7) * 360,
                                   Lerp(smallest, largest, ChanceAt(point, 8))));
  }

  void Sow(const LandLayout::Field& field) {
    constexpr float kAlongRow = 1.2f;
    if (field.crop.model.empty()) return;
    const auto half = field.area.half;
    // A field 10 wide gets seven rows, the last at 8.4 + 1 = 9.4, so crops stay at least 0.5
    // inside the far side.
    for (int row = 0; static_cast<float>(row) * kFurrowStep < 2 * half.x - 1.5f; ++row) {
      for (int i = 0; static_cast<float>(i) * kAlongRow < 2 * half.y - 1.5f; ++i) {
        const Vector2 own{static_cast<float>(row) * kFurrowStep + 1, static_cast<float>(i) * kAlongRow + 1};
        const auto point = field.area.PointAt(own - half);
        // Crops thin out in patches: where the noise is 0.3, only a chance above 0.84 plants one.
        if (ValueNoise(point * 0.3f) + ChanceAt(point, 9) * 0.5f > 0.72f) Plant(field.crop.model, point, 0.8f, 1.2f);
      }
    }
  }

  void Scatter() {
    const auto steps = static_cast<int>(_land.edge / kPlantStep);
    for (int i = -steps; i <= steps; ++i) {
      for (int j = -steps; j <= steps; ++j) {
        const auto cell = Vector2{static_cast<float>(i), static_cast<float>(j)} * kPlantStep;
        // Moves the point by up to half a step each way, which hides the lattice but keeps one
        // point to a cell.
        ScatterAt(cell + Vector2{ChanceAt(cell, 10) - 0.5f, ChanceAt(cell, 11) - 0.5f} * kPlantStep);
      }
    }
  }

  void ScatterAt(Vector2 point) {
    const auto kind = ChanceAt(point, 12);
    const auto toWater = _land.DistanceToWater(point);
    const auto isNear = [&](const Area& bridge) { return bridge.DistanceTo(point) < 2; };
    // A strip just inside the water's border. PaintWater has marked it bare, so it is handled
    // before the mark is asked.
    if (toWater < -0.3f && toWater > -2.2f) {
      if (std::ranges::none_of(_land.bridges, isNear)) Plant(kind < 0.5f ? "rock" : "bush", point, 0.8f, 1.5f);
    } else if (!_isBare[_grid.IndexOf(point)] && ValueNoise(point * 0.1f) > 0.35f) {
      if (kind >= 0.93f)
        Plant(kind < 0.97f ? "bush" : "rock", point, 0.65f, 0.65f);
      else if (ChanceAt(point, 13) < _season.grass)
        Plant(kind < 0.72f ? "tuft" : "flowers", point, 0.9f, 1.4f);
    }
  }

  const LandLayout& _land;
  // Taken from _land, so it must stay declared after it.
  const Season& _season = _land.season;
  const Grid _grid;
  std::vector<Color32> _colors;
  std::vector<std::uint8_t> _isBare;
  std::vector<Prop> _plants;
};

}  // namespace

GroundPainting GroundPainting::Of(const LandLayout& land, float reach, int texels) {
  return GroundPainter(land, {reach, texels}).Paint();
}

Texture::Picture WithShadows(Texture::Picture ground, const LandLayout& land, float reach) {
  // The picture must be square, and painted with this same reach, or the shadows would land in the
  // wrong place.
  const Grid grid{reach, ground.width};
  const auto sun = WorldLight::DefaultSun();
  // Bytes, so that neighbours can be added up below.
  std::vector<std::uint8_t> isDark(grid.Count());
  for (const auto& prop : land.scenery) {
    ForEachTriangle(prop, [&](std::array<Vector3, 3> corners, const MeshVertex&) {
      // Slides each corner along the light down to the height of the prop's foot. With a sun of
      // (1, -2, 0), a corner 4 above it moves by 2 in x. Corners below the foot stay.
      for (auto& corner : corners) corner -= sun * (std::max(corner.y - prop.position.y, 0.0f) / sun.y);
      FillTriangle(grid, corners, [&](std::size_t index) { isDark[index] = 1; });
    });
  }
  const auto row = static_cast<std::size_t>(grid.texels);
  // The first and last rows are left out, as they lack a neighbour above or below.
  for (auto i = row; i + row < isDark.size(); ++i) {
    // Counting the texel and its four neighbours softens the edge in fifths: with two dark ones,
    // red is multiplied by 0.84.
    const auto dark = isDark[i] + isDark[i - 1] + isDark[i + 1] + isDark[i - row] + isDark[i + row];
    if (dark > 0)
      ground.pixels[i] = Packed(Scaled(RgbOf(ground.pixels[i]), Lerp(kVectorOne, kShade, static_cast<float>(dark) / 5)),
                                static_cast<float>(ground.pixels[i].a) / 255);
  }
  return ground;
}

Texture::Picture MinimapOf(const LandLayout& land) {
  const Grid grid{land.edge, kMinimapTexels};
  auto picture = GroundPainting::Of(land, grid.reach, grid.texels).plain;
  // The water's alpha has no meaning on the minimap and would let it show through.
  for (auto& pixel : picture.pixels) pixel.a = 255;
  // The highest surface so far at each texel. Triangles whose mean height is -1 or less never
  // show.
  std::vector<float> heights(grid.Count(), -1);
  const auto paint = [&](const Prop& prop) {
    if (land.DistanceOutside({prop.position.x, prop.position.z}) > 0) return;
    ForEachTriangle(prop, [&](const std::array<Vector3, 3>& corners, const MeshVertex& vertex) {
      const auto height = (corners[0].y + corners[1].y + corners[2].y) / 3;
      // Level faces keep their colour, and upright ones get 0.75 of it.
      const auto color = Packed(RgbOf(vertex.color) * (0.75f + 0.25f * vertex.normal.y));
      FillTriangle(grid, corners, [&](std::size_t index) {
        // At equal heights the one drawn first stays.
        if (height <= heights[index]) return;
        heights[index] = height;
        picture.pixels[index] = color;
      });
    });
  };
  std::ranges::for_each(land.scenery, paint);
  for (const auto& obstacle : land.obstacles) std::ranges::for_each(obstacle.pieces, paint);

  const auto rowAt = [&](int row) { return picture.pixels.begin() + std::ptrdiff_t{row} * grid.texels; };
  // Turns the picture upside down, since the painting begins at the lowest z and the minimap at
  // the highest.
  for (int row = 0; row < grid.texels / 2; ++row)
    std::swap_ranges(rowAt(row), rowAt(row + 1), rowAt(grid.texels - 1 - row));
  return picture;
}

}  // namespace game::land
