/*
 * Keeps icons on the minimap for the entities of a battle and outlines the ground that the camera
 * sees. Icons come from two sources, a scan of the verified frame when the battle starts or after
 * a resync, and the creation events that follow. Both meet in the Add methods, where Lacks stops
 * an entity from getting a second icon. Icons that are no longer active stay in _items and are
 * handed out again within their layer. The outline works apart from the widget and asks for a new
 * mesh only when its corners have changed.
 */
#include "battle/minimap/ui_minimap_widget.h"

#include <algorithm>
#include <utility>

#include "battle/camera/camera_extensions.h"
#include "battle/contracts/map_settings_holder.h"
#include "battle/minimap/minimap_team_signal_visualizer.h"
#include "battle/minimap/ui_minimap_input_controller.h"
#include "battle/notifications/ui_minimap_notifications.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/space_math.h"
#include "platform/scene/template.h"
#include "platform/ui/image.h"
#include "platform/world/camera.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/events.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/events.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/events.h"
#include "simulation/model/markers.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"
#include "ui/visual/map_looks.h"

namespace game::minimap {
namespace {

using battle::IMapSettingsHolder;

// The corners go round the rectangle, since BuildMesh joins each one to the next and the last to
// the first. In another order the outline would cross itself.
constexpr std::array<Vector2, 4> kViewportCorners{{{0, 0}, {0, 1}, {1, 1}, {1, 0}}};

// AddQuad appends four vertices with an empty shape, and their positions are then overwritten, so
// the polygon can be any quadrilateral and not just an upright rectangle.
void AddPolygon(UIMesh& mesh, const std::array<Vector2, 4>& corners, const Color& color) {
  mesh.AddQuad(nullptr, {}, {}, Color32::From(color));
  auto vertex = mesh.Vertices.end() - 4;
  for (const auto corner : corners) (vertex++)->position = corner;
}

}  // namespace

// The camera's outline

void UiMinimapCameraFrustum::Visit(Fields& fields) {
  Graphic::Visit(fields);
  fields("_lineWidth", _lineWidth);
  fields("_fillAlpha", _fillAlpha);
}

// Sends a ray through each corner of the view and takes the point where it meets a level plane at
// ground height. A ray that misses the plane, as when the camera sees the horizon, ends at the far
// clip distance instead, so the corner stays finite.
void UiMinimapCameraFrustum::OnLateFrame() {
  const auto camera = camera::CameraExtensions::GetCamera();
  const auto map = FindService<IMapSettingsHolder>();
  if (!camera || !map) return;
  const Plane ground{kVectorUp, {0, map->GetGroundHeight(), 0}};
  std::array<Vector2, 4> corners;
  std::ranges::transform(kViewportCorners, corners.begin(), [&](Vector2 corner) {
    const auto ray = camera->ViewportPointToRay(corner);
    return notifications::ToMapFraction(map->GetBounds(), ray.GetPoint(ground.Raycast(ray).value_or(camera->FarClip)));
  });
  // The new corners are stored and the old ones compared in one step, so a camera at rest causes
  // no rebuild.
  if (std::exchange(_corners, corners) != corners) SetVerticesDirty();
}

// Fractions become local positions here: in a rectangle 200 wide that starts at -100, a fraction
// of 0.25 lands at -50. Nothing is clamped in this step.
void UiMinimapCameraFrustum::BuildMesh(UIMesh& mesh) {
  const auto rect = GetRect()->LocalRect();
  std::array<Vector2, 4> corners;
  std::ranges::transform(_corners, corners.begin(), [&](Vector2 corner) {
    return rect.Min() + Vector2{corner.x * rect.width, corner.y * rect.height};
  });
  // The fill goes into the mesh before the edges, so that the lines lie over it.
  AddPolygon(mesh, corners, WithAlpha(GetColor(), _fillAlpha));
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const auto from = corners[i], to = corners[(i + 1) % corners.size()];
    // Two equal corners have no direction between them, and the next line would divide by a
    // distance of zero.
    if (from == to) continue;
    // This is the edge turned by a right angle and scaled to half the line's width. From (0, 0) to
    // (10, 0) with a width of 2 it is (0, 10) * 0.1 = (0, 1), so the strip reaches from -1 to 1
    // across the edge.
    const auto side = Vector2{from.y - to.y, to.x - from.x} * (_lineWidth / 2 / Distance(from, to));
    AddPolygon(mesh, {from - side, from + side, to + side, to - side}, GetColor());
  }
}

// The widget

void UIMinimapWidget::Visit(Fields& fields) {
  fields("_rotateObject", _rotateObject);
  fields("_itemTemplate", _itemTemplate);
  fields("_capturePointMapItem", _capturePointMapItem);
  fields("_resourcePackagePointMinimapItem", _resourcePackagePointMinimapItem);
  fields("_background", _background);
  fields("_layers", _layers);
}

// Creation events can arrive before the battle state. Lacks turns them down until Initialize has
// run, and its scan then finds those entities in the frame.
void UIMinimapWidget::OnWake() {
  auto& events = *lockstep::SessionRunner::Events();
  events.resynced.Subscribe(this, &UIMinimapWidget::OnResynced);
  events.destroyed.Subscribe(this, &UIMinimapWidget::OnGameDestroyed);
  events.Subscribe(this, &UIMinimapWidget::OnGameStateChanged);
  events.Subscribe(this, &UIMinimapWidget::OnSquadCreated);
  events.Subscribe(this, &UIMinimapWidget::OnBuildingCreated);
  events.Subscribe(this, &UIMinimapWidget::OnCoverCreated);
  events.Subscribe(this, &UIMinimapWidget::OnPackageCreated);
}

// The flag keeps a repeated Battle event from scanning again, which would double the capture
// points, as they are added without asking Lacks.
void UIMinimapWidget::OnGameStateChanged(const simulation::EventOnGameStateChanged& event) {
  if (!_initialized && simulation::GameState(event.gameState) == simulation::GameState::Battle)
    Initialize(*event.session);
}

// The icons are let go and made anew from the resynced frame. Outside the battle state the map
// stays empty until OnGameStateChanged starts it.
void UIMinimapWidget::OnResynced(Session& game) {
  CleanUp();
  if (views::IsInBattleState(game.VerifiedFrame())) Initialize(game);
}

void UIMinimapWidget::Initialize(const Session& game) {
  const auto map = BattleServices::Get<IMapSettingsHolder>();
  if (const auto picture = map->MinimapBackground()) _background->SetSprite(picture);
  _map = {map->GetBounds(), ToScale(MapViewDataResolver::GetMinimapRotation(game))};
  _rotateObject->Flip(_map.mirror.x < 0, _map.mirror.y < 0);
  // Both _map and this flag must be set before the scans: the icons are placed with _map, and
  // while the flag is false the Add methods add nothing.
  _initialized = true;

  const auto& frame = game.VerifiedFrame();
  for (const auto [entity, squad] : frame.Filter<simulation::Squad>()) AddSquad(game, entity);
  for (const auto [entity, building] : frame.Filter<simulation::Building>()) AddBuilding(game, entity);
  // Capture points get their icons only from this scan, as the widget subscribes to no creation
  // event for them.
  for (const auto [entity, point] : frame.Filter<simulation::CapturePoint>())
    GetOrCreateItem(_capturePointMapItem, Layer::CapturePoints)->Activate(game, entity, _map, point);
  for (const auto [entity, cover] : frame.Filter<simulation::Cover>()) AddCover(game, entity);
  for (const auto [entity, package] : frame.Filter<simulation::ResourcePackagePoint>()) AddPackage(game, entity);
}

// Clearing the flag also makes the Add methods ignore later creation events until the next
// Initialize. The items are kept for reuse.
void UIMinimapWidget::CleanUp() {
  _initialized = false;
  for (const auto& item : _items)
    if (item) item->Deactivate();
}

void UIMinimapWidget::OnSquadCreated(const simulation::EventOnSquadCreated& event) {
  AddSquad(*event.session, event.entityRef);
}

void UIMinimapWidget::OnBuildingCreated(const simulation::EventOnBuildingCreated& event) {
  AddBuilding(*event.session, event.building);
}

void UIMinimapWidget::OnCoverCreated(const simulation::EventOnCoverCreated& event) {
  AddCover(*event.session, event.entityRef);
}

void UIMinimapWidget::OnPackageCreated(const simulation::EventOnResourcePackagePointCreated& event) {
  AddPackage(*event.session, event.entityRef);
}

// An entity without a squad, or with the HiddenOnMinimap marker at this moment, gets no icon.
void UIMinimapWidget::AddSquad(const Session& game, EntityRef entity) {
  const auto* const squad = game.VerifiedFrame().Get<simulation::Squad>(entity);
  if (squad && !game.VerifiedFrame().Has<simulation::HiddenOnMinimap>(entity) && Lacks(entity))
    GetOrCreateItem(_itemTemplate, Layer::Squads)->Activate(game, entity, _map, *squad);
}

void UIMinimapWidget::AddBuilding(const Session& game, EntityRef entity) {
  const auto* const building = game.VerifiedFrame().Get<simulation::Building>(entity);
  const auto* const data = building ? game.VerifiedFrame().Find(building->assetConf) : nullptr;
  if (data && data->buildingType != simulation::ConstructionType::None && Lacks(entity))
    GetOrCreateItem(_itemTemplate, Layer::Buildings)->Activate(game, entity, _map, *data);
}

// Covers share the template and layer of buildings, so either can take over the other's idle icon.
// An entity that is both gets the building's icon in Initialize, because buildings are scanned
// first.
void UIMinimapWidget::AddCover(const Session& game, EntityRef entity) {
  const auto* const cover = game.VerifiedFrame().Get<simulation::Cover>(entity);
  if (cover && !game.VerifiedFrame().Has<simulation::Unit>(entity) && Lacks(entity))
    GetOrCreateItem(_itemTemplate, Layer::Buildings)->Activate(game, entity, _map, *cover);
}

void UIMinimapWidget::AddPackage(const Session& game, EntityRef entity) {
  if (Lacks(entity)) GetOrCreateItem(_resourcePackagePointMinimapItem, Layer::Packages)->Activate(game, entity, _map);
}

// Entities made in the tick in which the fight begins are both found in the frame and announced.
bool UIMinimapWidget::Lacks(EntityRef entity) const {
  // Before Initialize the answer is false for any entity, which reads as "don't add it".
  return _initialized && std::ranges::none_of(_items, [&](const auto& item) { return item->Entity() == entity; });
}

// An idle item is reused only under the same parent, since the layer sets both the drawing order
// and the item's class; the cast relies on each layer holding one class. The caller must activate
// the result at once, or the next call for that layer could return the same item.
template <class Item>
Ref<Item> UIMinimapWidget::GetOrCreateItem(Ref<Item> original, Layer layer) {
  const Ref<Transform> parent = _layers[static_cast<std::size_t>(layer)];
  for (const auto& item : _items)
    if (!item->IsActive() && item->GetTransform()->Parent() == parent) return item->template As<Item>();
  const auto item = Instantiate(original, parent);
  _items.emplace_back(item);
  return item;
}

void RegisterMinimapClasses() {
  ComponentClasses::Register<UIMinimapWidget, UiMinimapCameraFrustum, UiMinimapItem, UiCapturePointMapItem,
                             UIResourcePackagePointMinimapItem, UiMinimapInputController, MinimapTeamSignalVisualizer,
                             MinimapTeamSignalView, MinimapTeamSignalViewPool>();
}

}  // namespace game::minimap
