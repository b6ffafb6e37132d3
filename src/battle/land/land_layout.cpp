/*
 * Turns a map's colliders and entities, together with its look, into lists of areas, roads and
 * props to be drawn. LandLayout::Of runs the steps in a fixed order: colliders first, which also
 * yield the joined and extended waters, then places, farmland and forest, and last the season's
 * models. The waters must be final before the first call of PropAt, because it takes its height
 * from HeightAt, which measures the distance to water. Variety comes from ChanceAt, a hash of the
 * position, so the same input gives the same layout again.
 */
#include "battle/land/land_layout.h"

#include <algorithm>
#include <map>

#include "battle/land/land_files.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/world/layers.h"
#include "platform/world/noise.h"

namespace game::land {
namespace {

constexpr float kLongestBridge = 30;
constexpr Vector2 kDeckHalf{9, 7};  // of the model
constexpr float kPieceLength = 2;
constexpr float kForestStep = 4.4f;

// How a collider of one name, or a place of one base, looks.
struct Kind {
  std::vector<std::string> models;  // one of them stands on it
  bool moves = false;
  std::string row;                // pieces along it
  std::vector<std::string> fill;  // these stand all over it, a step apart
  float step = 3;
  float inset = 0;  // how far inside the edge the last ones stand
  float scale = 1;
  float yard = 0;  // the radius of trodden earth
  Vector2 walls;   // of a place

  void Visit(Fields& fields) {
    fields("models", models);
    fields("moves", moves);
    fields("row", row);
    fields("fill", fill);
    fields("step", step);
    fields("inset", inset);
    fields("scale", scale);
    fields("yard", yard);
    fields("walls", walls);
  }
};

struct Kinds {
  std::map<std::string, Kind> colliders;
  std::map<std::string, Kind> places;
  std::map<std::string, Crop> crops;

  // Fences and the like have names of their own, because each closes a region of the map: "west fence" is a "fence".
  const Kind* FindCollider(const std::string& name) const {
    // The whole name is tried first, so a full name can have a look of its own. Without a space
    // find_last_of gives npos, and npos + 1 wraps to 0, so the same name is merely tried again.
    auto found = colliders.find(name);
    if (found == colliders.end()) found = colliders.find(name.substr(name.find_last_of(' ') + 1));
    return found == colliders.end() ? nullptr : &found->second;
  }

  void Visit(Fields& fields) {
    fields("colliders", colliders);
    fields("places", places);
    fields("crops", crops);
  }
};

struct FieldLook {
  std::string crop;
  Vector2 at;
  Vector2 size;

  void Visit(Fields& fields) {
    fields("crop", crop);
    fields("at", at);
    fields("size", size);
  }
};

// All of it stands a second time, turned about the map's middle.
struct MapLook {
  std::vector<Road> roads;
  std::vector<FieldLook> farmland;

  void Visit(Fields& fields) {
    fields("roads", roads);
    fields("fields", farmland);
  }
};

Vector2 OnGround(const Json& vector) { return {vector.at(0).get<float>(), vector.at(2).get<float>()}; }

// Colliders write their angles as an array, entities as a text.
float YawOf(const Json& holder) {
  // An entity's text such as "0, 90, 0" is put in brackets and parsed as an array, so both forms
  // give 90 from element 1. Without a rotation the yaw is 0.
  const auto angles = holder.value("rotation", Json{0, 0, 0});
  return (angles.is_string() ? ParseJson("[" + angles.get<std::string>() + "]") : angles).at(1).get<float>();
}

const std::string& AnyOf(const std::vector<std::string>& models, Vector2 point) {
  // The chance stays below 1, so the index stays below the size: 0.7 with three models gives 2.
  // The list mustn't be empty.
  return models[static_cast<std::size_t>(ChanceAt(point, 0) * static_cast<float>(models.size()))];
}

Vector2 Jittered(Vector2 point, float by) {
  return point + Vector2{ChanceAt(point, 1) - 0.5f, ChanceAt(point, 2) - 0.5f} * by;
}

void AddWild(LandLayout& land, const std::string& model, Vector2 point, float scale) {
  land.scenery.push_back(
      land.PropAt(model, point, ChanceAt(point, 3) * 360, scale * (0.8f + ChanceAt(point, 4) * 0.4f)));
}

void AddBridge(LandLayout& land, const Area& bridge) {
  land.bridges.push_back(bridge);
  const auto put = [&](const char* model, Vector2 own, const Vector3& scale) {
    const auto point = bridge.PointAt(own);
    // The height is 0 and not HeightAt's, because the parapets stand 0.35 beyond the deck's sides,
    // over water, where the ground may sink.
    land.scenery.push_back({model, {point.x, 0, point.y}, bridge.yaw, scale});
  };
  put("deck", {}, {bridge.half.x / kDeckHalf.x, 1, bridge.half.y / kDeckHalf.y});
  for (const auto side : {-1.0f, 1.0f})
    put("parapet", {side * (bridge.half.x + 0.35f), 0}, {1, 1, bridge.half.y / kDeckHalf.y});
}

// A short gap between two waters in a line is a bridge, and the water runs on under it.
void JoinWaters(LandLayout& land, float Vector2::* along, float Vector2::* across) {
  auto& waters = land.waters;
  // Sorting by the line across and then by the place along it makes neighbours in one line
  // adjacent, and the loop compares only adjacent waters.
  std::ranges::sort(waters, {}, [&](const Area& one) { return std::pair(one.center.*across, one.center.*along); });
  for (std::size_t i = 0; i + 1 < waters.size();) {
    auto& first = waters[i];
    const auto second = waters[i + 1];
    const auto from = first.center.*along + first.half.*along;
    const auto to = second.center.*along - second.half.*along;
    // The lines must match exactly. Waters that touch or overlap stay separate areas, as they
    // leave no gap to bridge.
    if (first.center.*across != second.center.*across || to <= from || to - from > kLongestBridge) {
      ++i;
      continue;
    }
    // The bridge's own x runs along the water and its own y across it. For water along the map's
    // y, a yaw of 90 turns the bridge to fit.
    Area bridge{first.center, {(to - from) / 2, first.half.*across}, along == &Vector2::x ? 0.0f : 90.0f};
    bridge.center.*along = (from + to) / 2;
    AddBridge(land, bridge);
    // The first water takes in the gap and the second water: -30 to -10 and -5 to 45 give a growth
    // of 2.5 + 25, so the centre goes from -20 to 7.5 and the half from 10 to 37.5. The index
    // stays, so that the longer water is compared with its next neighbour.
    const auto growth = (to - from) / 2 + second.half.*along;
    first.center.*along += growth;
    first.half.*along += growth;
    waters.erase(waters.begin() + static_cast<std::ptrdiff_t>(i) + 1);
  }
}

// Water that reaches the map's edge goes on to the horizon.
void ExtendWaters(LandLayout& land) {
  constexpr float kHalf = LandLayout::kHorizon;
  for (auto& water : land.waters) {
    for (const auto axis : {&Vector2::x, &Vector2::y}) {
      for (const auto side : {-1.0f, 1.0f}) {
        // With an edge of 50, a water from 30 to 50 becomes one from 30 to 450. Centre and half
        // change by the same amount, so the opposite side stays in place and its own test isn't
        // disturbed.
        if (side * water.center.*axis + water.half.*axis < land.edge) continue;
        water.center.*axis += side * kHalf;
        water.half.*axis += kHalf;
      }
    }
  }
}

void Dress(LandLayout& land, LandLayout::Obstacle& obstacle, const Kind& kind) {
  const auto& area = obstacle.area;
  if (kind.yard > 0) land.yards.push_back({area.center, kind.yard});
  if (!kind.models.empty()) {
    land.walls.push_back(area);
    (kind.moves ? obstacle.pieces : land.scenery)
        .push_back(land.PropAt(AnyOf(kind.models, area.center), area.center, area.yaw));
  }
  if (!kind.row.empty()) {
    const bool isWide = area.half.x > area.half.y;
    const auto half = std::max(area.half.x, area.half.y);
    // Only whole pieces are laid, from the negative end: a side of 11 holds five, centred from
    // -4.5 to 3.5, and the last 1 stays bare.
    for (int i = 0; static_cast<float>(i + 1) * kPieceLength <= 2 * half; ++i) {
      const auto along = (static_cast<float>(i) + 0.5f) * kPieceLength - half;
      obstacle.pieces.push_back(land.PropAt(kind.row, area.PointAt(isWide ? Vector2{along, 0} : Vector2{0, along}),
                                            area.yaw + (isWide ? 90.0f : 0.0f)));
    }
  }
  if (kind.fill.empty()) return;
  const auto room = area.half - Vector2{kind.inset, kind.inset};
  // With a half of 5, an inset of 1 and a step of 3, 8 / 3 rounds to 3 models, at -2.67, 0 and
  // 2.67. An inset larger than the half still gives one, in the middle, because the count is at
  // least 1.
  const auto countOver = [&](float half) { return std::max(static_cast<int>(std::round(2 * half / kind.step)), 1); };
  const auto middleOf = [&](int i, float half) {
    return (static_cast<float>(2 * i + 1) / static_cast<float>(countOver(half)) - 1) * half;
  };
  for (int i = 0; i < countOver(room.x); ++i) {
    for (int j = 0; j < countOver(room.y); ++j) {
      const auto point = Jittered(area.PointAt({middleOf(i, room.x), middleOf(j, room.y)}), kind.step * 0.45f);
      AddWild(land, AnyOf(kind.fill, point), point, kind.scale);
    }
  }
}

void AddObstacles(LandLayout& land, const Json& colliders, const Kinds& kinds) {
  for (const auto& collider : colliders) {
    const auto& shape = collider.at("shape");
    const auto radius = shape.value("radius", 0.0f);
    // Extents are whole sides, hence the halving. A collider with a radius becomes the square
    // around it.
    const auto half = shape.contains("extents") ? OnGround(shape["extents"]) * 0.5f : Vector2{radius, radius};
    const Area area{OnGround(collider.at("position")), half, YawOf(collider)};
    land.obstacles.push_back({collider.at("name"), collider.value("tag", ""), collider.value("layer", 0), area, {}});
    // The waters get a copy, which is joined and extended below, while the obstacle keeps the
    // collider's own area.
    if (land.obstacles.back().layer == Layers::kWater) land.waters.push_back(area);
  }
  JoinWaters(land, &Vector2::x, &Vector2::y);
  JoinWaters(land, &Vector2::y, &Vector2::x);
  ExtendWaters(land);

  for (auto& obstacle : land.obstacles) {
    if (obstacle.layer == Layers::kWater) continue;
    if (const auto* const kind = kinds.FindCollider(obstacle.name))
      Dress(land, obstacle, *kind);
    else if (obstacle.layer != Layers::kTerrain)
      throw FormatException(Format("The collider \"{0}\" has no look.", obstacle.name));
  }
}

void AddPlaces(LandLayout& land, const Json& entities, const Kinds& kinds) {
  for (const auto& entity : entities) {
    const auto found = kinds.places.find(entity.value("base", ""));
    // Unlike a collider, an entity without a look is passed over.
    if (found == kinds.places.end()) continue;
    const auto& kind = found->second;
    const auto& transform = entity.at("components").at("Transform3D");
    const Area area{OnGround(transform.at("position")), kind.walls * 0.5f, YawOf(transform)};
    if (kind.yard > 0) land.yards.push_back({area.center, kind.yard});
    if (kind.walls != Vector2()) land.walls.push_back(area);
    if (!kind.models.empty())
      land.places.push_back({AnyOf(kind.models, area.center),
                             {area.center.x, 0, area.center.y},
                             area.yaw,
                             kVectorOne * kind.scale,
                             entity.value("/components/TeamComponent/index"_json_pointer, 0)});
  }
}

void AddFarmland(LandLayout& land, const MapLook& look, const Kinds& kinds) {
  for (const auto side : {1.0f, -1.0f}) {
    for (auto road : look.roads) {
      // Negating both coordinates is a half turn about the origin: (10, 20) goes to (-10, -20).
      // The road is a copy, so the look stays as it was read for the second pass.
      for (auto& point : road.through) point = point * side;
      land.roads.push_back(std::move(road));
    }
    for (const auto& field : look.farmland) {
      const auto crop = kinds.crops.find(field.crop);
      if (crop == kinds.crops.end()) throw FormatException(Format("There is no crop \"{0}\".", field.crop));
      // The yaw stays 0, since a rectangle turned by 180 degrees about its centre covers the same
      // ground.
      land.fields.push_back({{field.at * side, field.size * 0.5f}, crop->second});
    }
  }
  // This has to follow AddObstacles and AddPlaces, which both add yards. A yard goes when its
  // centre lies inside a field whose crop has stone.
  const auto isPaved = [&](const auto& yard) {
    return std::ranges::any_of(
        land.fields, [&](const auto& field) { return field.crop.stone > 0 && field.area.DistanceTo(yard.center) < 0; });
  };
  std::erase_if(land.yards, isPaved);  // what stands on a paving has trodden nothing bare
}

// The trees stand beyond the map's edge, where they block no unit, and become fewer with the distance.
void AddForest(LandLayout& land) {
  // The outermost grid points lie within Reach() - 4 and the jitter adds at most 2.2, so the trees
  // stand at least 1.8 inside the reach.
  const auto steps = static_cast<int>((land.Reach() - 4) / kForestStep);
  for (int i = -steps; i <= steps; ++i) {
    for (int j = -steps; j <= steps; ++j) {
      const auto point = Jittered(Vector2{static_cast<float>(i), static_cast<float>(j)} * kForestStep, kForestStep);
      const auto outside = land.DistanceOutside(point);
      // A tree 2 outside the edge stays when its chance is at most 0.864, one 30 outside when it
      // is at most 0.36.
      if (outside < 2 || land.DistanceToWater(point) < 2 || ChanceAt(point, 5) > 0.9f - outside * 0.018f) continue;
      const auto* const leafy = ChanceAt(point, 6) < 0.12f ? "tree_autumn" : "tree";
      AddWild(land, ValueNoise(point * 0.05f) > 0.5f ? "pine" : leafy, point, 1.15f);
    }
  }
}

}  // namespace

// Beyond a corner it is the straight distance: a half of (3, 2) and an own point of (6, 6) leave 3
// and 4, so 5. Otherwise the larger value counts: own (1, 0) leaves -2 and -2, so -2.
float Area::DistanceTo(Vector2 point) const {
  const auto own = OwnOf(point);
  const auto x = std::abs(own.x) - half.x;
  const auto y = std::abs(own.y) - half.y;
  return x > 0 && y > 0 ? Length(Vector2{x, y}) : std::max(x, y);
}

Vector2 Area::OwnOf(Vector2 point) const {
  return yaw == 0 ? point - center : Area{{}, {}, -yaw}.PointAt(point - center);
}

Vector2 Area::PointAt(Vector2 own) const {
  const auto cosine = std::cos(yaw * kRadiansPerDegree);
  const auto sine = std::sin(yaw * kRadiansPerDegree);
  // From the centre, a yaw of 90 takes own (1, 0) to (0, -1) and own (0, 1) to (1, 0).
  return center + Vector2{own.x * cosine + own.y * sine, own.y * cosine - own.x * sine};
}

Matrix4 Prop::Place() const { return Matrix4::FromPlacement(position, Quaternion::FromAxis(kVectorUp, yaw), scale); }

void Road::Visit(Fields& fields) {
  fields("width", width);
  fields("through", through);
}

void Crop::Visit(Fields& fields) {
  fields("ridge", ridge);
  fields("furrow", furrow);
  fields("model", model);
  fields("stone", stone);
}

LandLayout LandLayout::Of(const std::string& map, const std::string& scenario, const std::string& season) {
  try {
    const auto data = ReadLandFile("Battle/Maps", map).at("Map");
    const auto kinds = ReadLook<Kinds>("Kinds");
    LandLayout land;
    land.season = Season::Named(season);
    land.edge = data.at("geometry").at("size").get<float>() / 2;
    AddObstacles(land, data["geometry"].at("colliders"), kinds);
    // A scenario's entities replace the map's altogether, while the colliders and the look stay
    // the map's.
    AddPlaces(land,
              scenario.empty() ? data.at("entities") : ReadLandFile("Battle/Maps", scenario).at("Map").at("entities"),
              kinds);
    AddFarmland(land, ReadLook<MapLook>(map), kinds);
    AddForest(land);
    // Renaming comes last, when all props are listed: one added later would keep its plain model
    // in every season.
    for (auto* const props : {&land.scenery, &land.places})
      for (auto& prop : *props) prop.model = land.season.Covered(prop.model);
    for (auto& obstacle : land.obstacles)
      for (auto& piece : obstacle.pieces) piece.model = land.season.Covered(piece.model);
    return land;
  } catch (const FormatException& error) {
    throw FormatException(Format("{0}: {1}", map, error.Message()));
  } catch (const Json::exception& error) {
    throw FormatException(Format("{0}: {1}", map, error.what()));
  }
}

float LandLayout::DistanceToWater(Vector2 point) const {
  auto distance = kHorizon;
  for (const auto& water : waters) distance = std::min(distance, water.DistanceTo(point));
  return distance;
}

float LandLayout::DistanceOutside(Vector2 point) const { return std::max(std::abs(point.x), std::abs(point.y)) - edge; }

float LandLayout::HeightAt(Vector2 point) const {
  const auto toWater = DistanceToWater(point);
  // The bed sinks from 0 towards -2 with the distance from the bank, and the noise shifts that
  // slope to make the shoreline waver. As the water level is -0.7, the visible shore lies inside
  // the area.
  if (toWater < 0) return -2 * SmoothStep(0, 4.5f, -toWater - 1.8f * ValueNoise(point * 0.13f));
  // The first factor is 0 up to 2 outside the edge and the second is 0 at the bank, so hills rise
  // beyond the map and away from water.
  const auto hilliness = SmoothStep(2, 30, DistanceOutside(point)) * SmoothStep(0, 22, toWater);
  return hilliness > 0 ? hilliness * (2 + 11 * ValueNoise(point * 0.035f)) : 0;
}

Prop LandLayout::PropAt(std::string model, Vector2 point, float yaw, float scale) const {
  return {std::move(model), {point.x, HeightAt(point), point.y}, yaw, kVectorOne * scale};
}

float ChanceAt(Vector2 point, unsigned question) {
  // Rounds to eighths, so close points can share a number: 3.0 and 3.05 both become 24. Negative
  // values wrap to unsigned. The factor 8191 keeps the small question numbers of one x apart from
  // those of its neighbours.
  const auto whole = [](float coordinate) { return static_cast<std::uint32_t>(std::lround(coordinate * 8)); };
  return HashChance(whole(point.x) * 8191 + question, whole(point.y));
}

}  // namespace game::land
