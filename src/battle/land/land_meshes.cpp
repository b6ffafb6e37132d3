/*
 * Builds the triangles of ground and water by sampling LandLayout::HeightAt on a grid. EvenLines
 * gives the grid's lines, Tiled cuts them into tiles, and AddTile makes at most one ground and one
 * water mesh from each tile. ToHorizon surrounds the even grid with ever wider cells, while CutOut
 * ends at the reach and closes the edge with upright sides.
 */
#include "battle/land/land_meshes.h"

#include <algorithm>
#include <span>

#include "platform/scene/space_math.h"

namespace game::land {
namespace {

constexpr float kCell = 2;
constexpr std::size_t kCellsOfTile = 16;
constexpr Color32 kEarth{128, 94, 66, 0};

using Lines = std::vector<float>;  // where the grid's lines cross either axis

Lines EvenLines(float reach) {
  Lines lines;
  // Rounding the count keeps the outer lines on the reach itself: 45.5 gives 46 cells, each a
  // little under 2 wide.
  const auto count = static_cast<int>(std::round(2 * reach / kCell));
  for (int i = 0; i <= count; ++i)
    lines.push_back(Lerp(-reach, reach, static_cast<float>(i) / static_cast<float>(count)));
  return lines;
}

MeshVertex GroundVertex(const LandLayout& land, Vector2 point, float reach) {
  // The heights come from the layout and not from the tile's vertices, so neighbouring tiles get
  // equal normals along their shared line. Flat ground gives (0, 2, 0), straight up.
  const auto slope = [&](Vector2 step) { return land.HeightAt(point - step) - land.HeightAt(point + step); };
  return {{point.x, land.HeightAt(point), point.y},
          Normalized({slope({1, 0}), 2, slope({0, 1})}),
          {},
          {point.x / reach / 2 + 0.5f, point.y / reach / 2 + 0.5f, 0}};
}

void AddTile(LandMeshes& meshes, const LandLayout& land, float reach, std::span<const float> xs,
             std::span<const float> zs) {
  Geometry ground;
  Geometry water;
  for (const auto z : zs)
    for (const auto x : xs) ground.vertices.push_back(GroundVertex(land, {x, z}, reach));
  const auto row = static_cast<std::uint32_t>(xs.size());
  for (std::uint32_t first = 0; first + row < ground.vertices.size(); ++first) {
    if (first % row == row - 1) continue;
    const std::uint32_t cell[] = {first, first + row, first + row + 1, first, first + row + 1, first + 1};
    const auto isUnderWater = [&](std::uint32_t index) {
      return ground.vertices[index].position.y < LandLayout::kWaterLevel;
    };
    // A cell on the shore goes into both meshes, so that no gap opens between ground and water.
    if (std::ranges::any_of(cell, isUnderWater))
      water.indices.insert(water.indices.end(), std::begin(cell), std::end(cell));
    if (!std::ranges::all_of(cell, isUnderWater))
      ground.indices.insert(ground.indices.end(), std::begin(cell), std::end(cell));
  }
  if (!water.indices.empty()) {
    // Water takes all the vertices, so that indices made for the ground fit it unchanged.
    water.vertices = ground.vertices;
    for (auto& vertex : water.vertices) {
      vertex.position.y = LandLayout::kWaterLevel;
      vertex.normal = kVectorUp;
    }
    meshes.water.push_back(std::move(water));
  }
  if (!ground.indices.empty()) meshes.ground.push_back(std::move(ground));
}

LandMeshes Tiled(const LandLayout& land, float reach, const Lines& lines) {
  LandMeshes meshes;
  const auto linesFrom = [&](std::size_t first) {
    // One line more than cells, since neighbouring tiles share a line. Of 91 lines the last tile
    // gets the 11 from index 80 on.
    return std::span(lines).subspan(first, std::min(kCellsOfTile + 1, lines.size() - first));
  };
  for (std::size_t j = 0; j + 1 < lines.size(); j += kCellsOfTile)
    for (std::size_t i = 0; i + 1 < lines.size(); i += kCellsOfTile)
      AddTile(meshes, land, reach, linesFrom(i), linesFrom(j));
  return meshes;
}

}  // namespace

LandMeshes LandMeshes::ToHorizon(const LandLayout& land, float reach) {
  auto lines = EvenLines(reach);
  // The parts must rise, because each pair goes to the outside of lines that have to stay sorted.
  // The added cells are 10, 20, 30, 60 and 80 wide.
  for (const auto part : {0.05f, 0.15f, 0.3f, 0.6f, 1.0f}) {
    lines.insert(lines.begin(), -reach - part * LandLayout::kHorizon);
    lines.push_back(reach + part * LandLayout::kHorizon);
  }
  return Tiled(land, reach, lines);
}

LandMeshes LandMeshes::CutOut(const LandLayout& land, float reach) {
  const auto lines = EvenLines(reach);
  auto meshes = Tiled(land, reach, lines);
  for (const auto yaw : {0.0f, 90.0f, 180.0f, 270.0f}) {
    const auto turn = Quaternion::FromAxis(kVectorUp, yaw);
    const auto corner = [&](float along, bool isTop) {
      auto point = turn * Vector3{along, -kCutDepth, -reach};
      // The top follows the ground or, where that lies lower, the water's surface.
      if (isTop) point.y = std::max(land.HeightAt({point.x, point.z}), LandLayout::kWaterLevel);
      return MeshVertex{point, turn * -kVectorForward, kEarth, {}};
    };
    for (std::size_t i = 1; i < lines.size(); ++i)
      meshes.sides.AddQuad(corner(lines[i - 1], false), corner(lines[i - 1], true), corner(lines[i], true),
                           corner(lines[i], false));
  }
  return meshes;
}

}  // namespace game::land
