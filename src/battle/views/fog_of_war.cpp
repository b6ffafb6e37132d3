/*
 * Turns the view circles of the local team into a texture, which a plane over the level and the
 * minimap both show. When the verified frame has a new number, OnFrame gathers the circles and
 * schedules a job that fills the rows in parallel, and OnLateFrame waits for it. The job and
 * IsRevealed read the same list of sources, so that list may change only while no job runs.
 * OnGameStarted and OnGameDestroyed set and clear the session on which all this depends.
 */
#include "battle/views/fog_of_war.h"

#include <algorithm>

#include "battle/contracts/battle_hud.h"
#include "battle/contracts/map_settings_holder.h"
#include "battle/contracts/owner_type.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/vector_extensions.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/template.h"
#include "platform/ui/image.h"
#include "platform/world/mesh.h"
#include "platform/world/mesh_renderer.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/detection_systems.h"
#include "simulation/flow/players.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"

namespace game::views {

using namespace simulation;

namespace {

const LoggerOf<FoWController> s_log;

// Both the reserved size and the cap of the source list, so filling it doesn't reallocate. Units
// found after the 99th give no sight in that tick.
constexpr std::size_t kMostSources = 99;
constexpr int kRowsPerBatch = 16;

Ref<FoWController> s_fogController;

// A squad sees through its leader alone.
bool IsViewSource(const Frame& frame, EntityRef entity) {
  if (const auto* const damageable = frame.Get<Damageable>(entity); damageable && !IsAlive(*damageable)) return false;
  const auto* const unit = frame.Get<Unit>(entity);
  const auto* const squad = unit ? frame.Get<Squad>(unit->squad) : nullptr;
  // An entity without a unit, or whose squad isn't in the frame, counts as a source of its own.
  return !squad || squad->leader == entity;
}

}  // namespace

// Writes only its own row and just reads the sources, so rows can run at the same time.
void ConstructFowJob::Execute(int y) const {
  const auto row =
      textureData.subspan(static_cast<std::size_t>(y * textureWidth), static_cast<std::size_t>(textureWidth));
  // The ground that one texel covers: 306 / 128, about 2.4, with the default sizes.
  const auto step = field.width / static_cast<float>(textureWidth);
  const auto z = field.y + field.height / static_cast<float>(textureHeight) * static_cast<float>(y);
  // Red holds the best sight found so far and alpha the rest up to 255, so each row starts unseen.
  std::ranges::fill(row, Color32{0, 0, 0, 255});
  for (const auto& [position, radius] : sources) {
    const auto dz = position.y - z;
    if (std::abs(dz) > radius) continue;
    // Half the chord that the circle cuts from this row: radius 25 and dz 15 give 20. The check
    // above keeps the root's argument from being negative.
    const auto reach = std::sqrt(radius * radius - dz * dz);
    const auto first = std::max(0, static_cast<int>((position.x - reach - field.x) / step));
    const auto last = std::min(textureWidth - 1, static_cast<int>((position.x + reach - field.x) / step));
    for (int i = first; i <= last; ++i) {
      auto& texel = row[static_cast<std::size_t>(i)];
      if (texel.r == 255) continue;
      const auto distance = Length(Vector2{position.x - field.x - step * static_cast<float>(i), dz});
      // With radius 40 sight is full up to distance 25, 127 at 32.5 and 0 at 40. A radius below 15
      // doesn't reach full sight even at its centre.
      const auto sight = static_cast<std::uint8_t>(Clamp01((radius - distance) / kSpotRadiusOffset) * 255);
      // Where circles overlap the strongest sight wins; they don't add up.
      if (sight > texel.r) texel = {sight, sight, sight, static_cast<std::uint8_t>(255 - sight)};
    }
  }
}

// Tests against the whole radius, so a place in the soft edge counts as revealed although the
// texture is still dark there.
bool FoWController::IsRevealed(const Vector3& position) {
  if (!s_fogController || !s_fogController->_game) return true;
  return std::ranges::any_of(s_fogController->_fog.sources, [&](const ConstructFowJob::Source& source) {
    return Distance(source.position, XZ(position)) <= source.radius;
  });
}

void FoWController::Visit(Fields& fields) {
  fields("_levelSize", _levelSize);
  fields("_textureSize", _textureSize);
  fields("_fowPlaneTemplate", _fowPlaneTemplate);
}

void FoWController::OnWake() {
  s_fogController = this;
  lockstep::SessionRunner::Events()->started.Subscribe(this, &FoWController::OnGameStarted);
  lockstep::SessionRunner::Events()->destroyed.Subscribe(this, &FoWController::OnGameDestroyed);
}

void FoWController::OnGameStarted(Session& game) {
  _game = &game;
  // Makes the first frame of a new battle draw, even if its number equals the last one shown.
  _shownTick = -1;
  if (!_texture) CreatePlane();
}

void FoWController::OnGameDestroyed(Session& game) {
  if (&game != _game) return;
  // The job has to end before the session is let go. From then on IsRevealed answers true.
  _job.Complete();
  _game = nullptr;
}

void FoWController::CreatePlane() {
  _texture = New<Texture>("FogOfWar", _textureSize, _textureSize, Color32{0, 0, 0, 255});
  _fog.field = {-_levelSize.x, -_levelSize.y, 2 * _levelSize.x, 2 * _levelSize.y};
  _fog.textureWidth = _fog.textureHeight = _textureSize;
  _fog.sources.reserve(kMostSources);

  const auto corner = [this](float u, float v) {
    return MeshVertex{.position = {(6 * u - 3) * _levelSize.x, 0, (6 * v - 3) * _levelSize.y}, .uv = {u, v, 0}};
  };
  const auto plane = Instantiate(_fowPlaneTemplate, GetTransform());
  // Both triangles share the diagonal from corner 0 to corner 3 and turn the same way, so they
  // face the same side.
  plane->SetMesh(
      New<Mesh>("FogOfWar", Geometry{{corner(0, 0), corner(0, 1), corner(1, 0), corner(1, 1)}, {0, 1, 3, 0, 3, 2}}));
  plane->OwnMaterial().Set(PropertyId("_MainTex"), FogTexture());

  // A missing minimap layer is an error only if there is a HUD.
  if (const auto minimap = FindService<MinimapFoWLayerUI>())
    minimap->SetTexture(FogTexture(), _fog.field);
  else if (battle::IBattleHud::Find())
    s_log.Error("Cannot get MinimapFoWLayerUI from BattleServices, the minimap might not work.");
}

// What is seen changes only with a tick.
void FoWController::OnFrame() {
  // The exchange stores the new number and yields the old one, so a second frame within the same
  // tick stops here.
  if (!_game || std::exchange(_shownTick, _game->VerifiedFrame().Number()) == _game->VerifiedFrame().Number()) return;
  CollectSources();
  // Sources and texture data must be in place before Schedule, because the job reads them through
  // _fog.
  _fog.textureData = _texture->Edit();
  _job.Schedule(_fog.textureHeight, kRowsPerBatch);
}

void FoWController::CollectSources() {
  const auto& frame = _game->VerifiedFrame();
  _fog.sources.clear();
  for (const auto [entity, range, owner, transform] : frame.Filter<ViewRange, PlayerComponent, Transform3D>()) {
    if (!IsOwnTeam(battle::GetOwnerType(*_game, owner.value)) || !IsViewSource(frame, entity)) continue;
    _fog.sources.push_back({XZ(ToVector3(transform.position)), ToFloat(GetModifiedRadius(frame, entity))});
    if (_fog.sources.size() == kMostSources) break;
  }
}

void MinimapFoWLayerUI::Visit(Fields& fields) { fields("_minimapFoWLayer", _minimapFoWLayer); }

void MinimapFoWLayerUI::Validate() {
  if (!_minimapFoWLayer) _minimapFoWLayer = GetComponent<RawImage>();
}

void MinimapFoWLayerUI::OnWake() { BattleServices::Register(SharedOf(this)); }

// The minimap shows only the playable area, and has the highest z at its top.
void MinimapFoWLayerUI::SetTexture(Ref<Texture> texture, const Rect& field) {
  const auto map = BattleServices::Get<battle::IMapSettingsHolder>()->GetBounds();
  _minimapFoWLayer->SetTexture(texture);
  // If the field runs from -153 to 153 and the map from -76.5 to 76.5, this gives u 0.25, v 0.75,
  // width 0.5 and height -0.5. The negative height makes v fall from the top of the picture to its
  // bottom.
  _minimapFoWLayer->SetUv({(map.Min().x - field.x) / field.width, (map.Max().z - field.y) / field.height,
                           2 * map.extents.x / field.width, -2 * map.extents.z / field.height});
}

}  // namespace game::views
