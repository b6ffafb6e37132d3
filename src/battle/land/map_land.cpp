/*
 * Turns the layout of a map into scene objects: painted ground and water, scenery, obstacles and
 * the floors of some of them. Waking places the obstacles at once. Pictures and meshes follow if
 * there is a renderer, within the same call for a cut-out and from a background task for a battle.
 * Both ways end in Show, which makes the materials that later frames keep up to date. A battle's
 * land also stands in s_battleLand, from which the static look-ups answer. The scheme for map
 * pictures wakes a cut-out and photographs it.
 */
#include "battle/land/map_land.h"

#include <map>
#include <utility>

#include "battle/land/ground_painting.h"
#include "battle/land/land_meshes.h"
#include "platform/assets/drawn_pictures.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/background.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/camera.h"
#include "platform/world/collider.h"
#include "platform/world/ground_mark.h"
#include "platform/world/model.h"
#include "platform/world/model_pictures.h"
#include "platform/world/models.h"
#include "platform/world/world_classes.h"

namespace game::land {
namespace {

constexpr int kTexels = 2048;
constexpr int kTexelsOfCutOut = 1024;
// Added to the edge where the meshes are made, where scenery is clipped and where the photograph
// is framed. The three must agree: an edge of 100 gives a reach of 108.
constexpr float kMarginOfCutOut = 8;
constexpr float kSailSpeed = 20;  // degrees a second
// Indexed by a prop's team modulo their number, so team 4 takes the second colour, 4 % 3 = 1.
constexpr Color kTeamColors[] = {{0.9f, 0.9f, 0.88f, 1}, {0.16f, 0.5f, 1, 1}, {0.95f, 0.22f, 0.16f, 1}};
constexpr Shot kMapShot{.width = 1024, .height = 768, .yaw = 24, .pitch = 46, .fill = 0.96f};

Ref<MapLand> s_battleLand;

Ref<MeshRenderer> AddRenderer(Ref<Transform> parent, const std::string& name) {
  const auto object = GameObject::Create(name, parent);
  object->Layer = parent->GetGameObject()->Layer;
  return object->AddComponent<MeshRenderer>();
}

// All tiles share the one material through a plain pointer. MapLand owns it in _ground or _water,
// and a picture set there later shows on every tile.
void AddTiles(Ref<Transform> parent, std::vector<Geometry> tiles, Material& material) {
  for (auto& tile : tiles) {
    const auto renderer = AddRenderer(parent, material.Shader());
    renderer->SetMesh(New<Mesh>(material.Shader(), std::move(tile)));
    renderer->SetSharedMaterial(&material);
  }
}

// Its top lies at the object's height.
void AddFloor(GameObject& object, Vector2 half) {
  const auto box = object.AddComponent<BoxCollider>();
  // One unit thick and centred half a unit down, the box spans the heights from -1 to 0.
  box->Size = {half.x * 2, 1, half.y * 2};
  box->Center = {0, -0.5f, 0};
}

// A picture's name holds the map's and the season's.
std::string WithSeason(const std::string& name) {
  // A name that has a plus stays as it is, so a second pass adds nothing. While the present season
  // is Winter, "Coastlane" becomes "Coastlane+Winter".
  return name.find('+') == std::string::npos ? name + "+" + Season::Current(name) : name;
}
std::pair<std::string, std::string> MapAndSeasonOf(const std::string& name) {
  const auto plus = name.find('+');
  // Without a plus, substr(0, npos) takes the whole name as the map's, and the season is summer.
  return {name.substr(0, plus), plus == std::string::npos ? Season::kSummer : name.substr(plus + 1)};
}

PictureSchemes::Finish PictureOfMap(const std::string& name) {
  const auto [map, season] = MapAndSeasonOf(name);
  const auto reach = LandLayout::Of(map).edge + kMarginOfCutOut;
  if (!Camera::IsDrawn()) return [] { return PlainPicture(kMapShot); };
  // Shared, so that the closure can move the picture out although its captures are const. The film
  // and the sights are both used up by the finish step, which is therefore good for one call.
  const auto film = std::make_shared<Texture::Picture>(FilmFor(kMapShot));
  return [map, season, reach, film, land = MapLand::PrepareCutOut(map, season)] {
    const auto subject = GameObject::Create("Map");
    subject->AddComponent<MapLand>(map, season, land);
    // The eight corners of the box to be framed: four points at the reach, each at kCutDepth below
    // the ground and at 10 above it.
    std::vector<Vector3> corners;
    for (const auto x : {-reach, reach})
      for (const auto z : {-reach, reach}) corners.insert(corners.end(), {{x, -LandMeshes::kCutDepth, z}, {x, 10, z}});
    return Photograph(subject, corners, kMapShot, std::move(*film));
  };
}

PictureSchemes::Finish PictureOfMinimap(const std::string& name) {
  const auto [map, season] = MapAndSeasonOf(name);
  return [picture = MinimapOf(LandLayout::Of(map, "", season))] { return picture; };
}

}  // namespace

struct MapLand::Sights {
  GroundPainting painting;
  // Stays empty for a cut-out, where Show uses the plain picture in its place.
  Texture::Picture shaded;
  LandMeshes meshes;
};

Ref<GameObject> MapLand::ColliderObject(int index) {
  // A negative index turns into a huge number here and fails the same test as one past the end:
  // both give null.
  const auto place = static_cast<std::size_t>(index);
  return s_battleLand && place < s_battleLand->_obstacles.size() ? s_battleLand->_obstacles[place] : nullptr;
}

std::string MapLand::Covered(const std::string& model) {
  return s_battleLand ? s_battleLand->_season.Covered(model) : model;
}

void MapLand::Visit(Fields& fields) {
  fields("map", _map);
  fields("scenario", _scenario);
  fields("season", _seasonName);
  // A template can ask for a cut-out without prepared sights; OnWake then makes them itself.
  fields("cutOut", _isCutOut);
}

void MapLand::OnWake() {
  // Settled here because Season::Current is only for the main thread; the background task gets the
  // season with the layout.
  if (_seasonName.empty()) _seasonName = Season::Current(_map);
  // Shared with the background task, which may still read it when this component is gone.
  const auto land = std::make_shared<const LandLayout>(LandLayout::Of(_map, _scenario, _seasonName));
  _season = land->season;
  _reach = _isCutOut ? land->edge + kMarginOfCutOut : land->Reach();
  // Comes before the check for a renderer, since ColliderObject and the floors have to work
  // without one.
  AddObstacles(*land);
  if (!_isCutOut) {
    s_battleLand = this;
    GroundMark::SetColorOfPaleSigns(_season.signs);
  }
  if (!Camera::IsDrawn()) return;
  if (_isCutOut)
    Show(*land, std::move(*(_prepared ? _prepared : PrepareCutOut(_map, _seasonName))));
  else
    PrepareAndShow(land).Forget();
}

void MapLand::OnDestroy() {
  // The next battle's land may wake before this one is destroyed. The colour of the signs is then
  // already that land's and must stay.
  const bool isNextThere = s_battleLand && s_battleLand.Get() != this;
  if (!_isCutOut && !isNextThere) GroundMark::SetColorOfPaleSigns({0, 0, 0, 0});
}

void MapLand::OnFrame() {
  // A full turn takes 360 / 20 = 18 seconds. After 20 seconds the angle is 400, which Repeat
  // brings back to 40.
  for (const auto& sails : _sails)
    if (sails) sails->SetLocalAngles({0, 0, Repeat(GameTime::Now() * kSailSpeed, 360)});
  // Asked each frame, so that a change of quality shows at once. Before Show has run there are no
  // materials to set.
  if (IsPainted()) ChoosePicture();
}

MapLand::Sights MapLand::Prepare(const LandLayout& land, float reach, bool isCutOut) {
  if (isCutOut) return {GroundPainting::Of(land, reach, kTexelsOfCutOut), {}, LandMeshes::CutOut(land, reach)};
  Sights sights{GroundPainting::Of(land, reach, kTexels), {}, LandMeshes::ToHorizon(land, reach)};
  // Made from the finished plain picture, so it can't be part of the initializer above.
  sights.shaded = WithShadows(sights.painting.plain, land, reach);
  return sights;
}

std::shared_ptr<MapLand::Sights> MapLand::PrepareCutOut(const std::string& map, const std::string& season) {
  const auto land = LandLayout::Of(map, "", season);
  for (const auto& place : land.places) Models::Shape(place.model);  // reads its file on this thread
  for (const auto& obstacle : land.obstacles)
    for (const auto& piece : obstacle.pieces) Models::Shape(piece.model);
  return std::make_shared<Sights>(Prepare(land, land.edge + kMarginOfCutOut, true));
}

Task<> MapLand::PrepareAndShow(std::shared_ptr<const LandLayout> land) {
  // Taken before the wait: the component may be destroyed meanwhile, and then no member may be
  // touched. The background work reads only its own copies for the same reason.
  const auto token = DestroyToken();
  const auto sights = co_await RunInBackground(
      [land, reach = _reach] { return std::make_shared<Sights>(Prepare(*land, reach, false)); });
  if (!token.IsCancelled()) Show(*land, std::move(*sights));
}

void MapLand::Show(const LandLayout& land, Sights sights) {
  // From here on IsPainted is true. Nothing in this method waits, so whoever polls it on the main
  // thread finds the land complete.
  _picture = New<Texture>(_map, std::move(sights.painting.plain));
  _shadedPicture = _isCutOut ? _picture : New<Texture>(_map, std::move(sights.shaded));
  _ground = New<Material>(std::string(WorldShaders::kGround));
  _water = New<Material>(std::string(WorldShaders::kWater));
  ChoosePicture();
  AddTiles(GetTransform(), std::move(sights.meshes.ground), *_ground);
  AddTiles(GetTransform(), std::move(sights.meshes.water), *_water);
  AddScenery(land.scenery);
  // A battle's land ends with the painted plants; the sides and the places are for the cut-out
  // alone.
  if (!_isCutOut) return AddScenery(sights.painting.plants);

  AddRenderer(GetTransform(), "Sides")->SetMesh(New<Mesh>("Sides", std::move(sights.meshes.sides)));
  for (const auto& place : land.places) AddObject(place, GetTransform());
}

void MapLand::AddObstacles(const LandLayout& land) {
  for (const auto& obstacle : land.obstacles) {
    // One object for each obstacle, in the layout's order, because ColliderObject finds them by
    // index. Skipping one would shift all that follow.
    const auto object = _obstacles.emplace_back(GameObject::Create(obstacle.name, GetTransform()));
    const auto& [center, half, yaw] = obstacle.area;
    object->GetTransform()->SetLocalPosition({center.x, 0, center.y});
    object->GetTransform()->SetLocalAngles({0, yaw, 0});
    object->Layer = GetGameObject()->Layer;
    // Terrain is "Ground" whatever tag it names; any other obstacle keeps its own tag, or gets
    // "Environment" if that is empty.
    object->Tag = obstacle.layer == Layers::kTerrain ? "Ground" : obstacle.tag.empty() ? "Environment" : obstacle.tag;
    for (const auto& piece : obstacle.pieces) AddObject(piece, object->GetTransform());
    if (_isCutOut || (obstacle.layer != Layers::kTerrain && obstacle.layer != Layers::kWater)) continue;
    object->Layer = obstacle.layer;
    AddFloor(*object, half);
  }
}

// One renderer for each part of each model draws it at all its places.
void MapLand::AddScenery(std::span<const Prop> props) {
  // Keyed by the part's address: 100 trees of one model with two parts make two renderers with 100
  // instances each.
  std::map<const ModelShape::Part*, Ref<MeshRenderer>> renderers;
  for (const auto& prop : props) {
    // Drops what stands within 1 of the border or beyond it: at a reach of 108, x = 107 stays and
    // 107.5 goes.
    if (std::max(std::abs(prop.position.x), std::abs(prop.position.z)) > _reach - 1) continue;
    const auto& shape = Models::Shape(prop.model);
    for (const auto& part : shape.parts) {
      auto& renderer = renderers[&part];
      if (!renderer) {
        renderer = AddRenderer(GetTransform(), prop.model);
        renderer->SetMesh(Models::MeshOf(part));
        renderer->CastsShadow = !shape.isFlat;
      }
      // The right-hand matrix sets the part within its model, the left-hand one sets the model on
      // the land. The pivot is scaled too: 4 at a scale of 0.5 becomes 2.
      renderer->Instances.push_back(prop.Place() *
                                    Matrix4::FromPlacement(part.pivot * shape.scale, {}, kVectorOne * shape.scale));
    }
  }
}

void MapLand::AddObject(const Prop& prop, Ref<Transform> parent) {
  const auto object = GameObject::Create(prop.model, GetTransform());
  object->Layer = GetGameObject()->Layer;
  const auto transform = object->GetTransform();
  // The prop's numbers are relative to the land, so they are set before SetParent. Afterwards they
  // would be measured from the obstacle's centre and yaw.
  transform->SetLocalPosition(prop.position);
  transform->SetLocalAngles({0, prop.yaw, 0});
  transform->SetLocalScale(prop.scale);
  transform->SetParent(parent);
  const auto model = object->AddComponent<Model>(prop.model);
  model->SetTeamColor(kTeamColors[static_cast<std::size_t>(prop.team) % std::size(kTeamColors)]);
  if (const auto sails = model->FindPart("Sails")) _sails.push_back(sails);
}

void MapLand::ChoosePicture() {
  static const PropertyId kMainTex("_MainTex");
  // A cut-out has the same texture in both members, so the quality makes no difference to it.
  const Ref<Texture> picture = (WorldSettings::Quality() == WorldQuality::Low ? _shadedPicture : _picture).get();
  _ground->Set(kMainTex, picture);
  _water->Set(kMainTex, picture);
}

void SeasonalModel::OnWake() {
  const auto model = GetGameObject()->GetComponent<Model>();
  // Reads the battle's land at this moment: a model that wakes before the land keeps its plain
  // name.
  model->SetModel(MapLand::Covered(model->ModelName()));
}

void RegisterLandClasses() {
  RegisterWorldClasses();
  ComponentClasses::Register<MapLand>();
  PictureSchemes::Register("map", &PictureOfMap, &WithSeason);
  PictureSchemes::Register("minimap", &PictureOfMinimap, &WithSeason);
}

}  // namespace game::land
