/*
 * Keeps the minimap's icons for squads, buildings, covers, capture points and resource packages in
 * step with the battle. An Activate chooses the icon, subscribes to the events that end the item,
 * and calls Follow, which places it and decides for the first time whether it is seen. From then
 * on OnLateFrame looks at visibility at intervals and refreshes visible items each frame, until
 * the entity is gone and the item deactivates itself. Kinds of items differ in IsSeen and Refresh;
 * what they know of the battle's state comes from the verified frame.
 */
#include "battle/minimap/ui_minimap_item.h"

#include <utility>

#include "battle/contracts/capture_point_utils.h"
#include "battle/notifications/ui_minimap_notifications.h"
#include "battle/plates/plate_elements.h"
#include "battle/views/game_appearance.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/squad_view.h"
#include "battle/widgets/battle_frame.h"
#include "framework/locators/find_service.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/lockstep/transform.h"
#include "platform/logging/logger.h"
#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/events.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/cover_data.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/players.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::minimap {
namespace {

using battle::CapturePointUtils;
using battle::OwnerType;
using lockstep::Transform3D;
using simulation::ConstructionType;
using views::GameAppearance;

const LoggerOf<UiMinimapItem> s_log;

// Between two looks the last answer stands, so an icon may stay, or be missing, for about this
// long after detection has changed.
constexpr float kVisibilityUpdateRate = 0.3f;  // seconds

// An entity without a view range counts as undetected.
bool IsDetected(const Session& game, EntityRef entity) {
  const auto* const range = game.VerifiedFrame().Get<simulation::ViewRange>(entity);
  return range && range->IsDetectedBy(game.VerifiedFrame(), battle::LocalPlayerOf(game));
}

// Gives an empty reference for an entity that isn't a squad.
EntityRef LeaderOf(const Frame& frame, EntityRef entity) {
  const auto* const squad = frame.Get<simulation::Squad>(entity);
  return squad ? squad->leader : EntityRef();
}

}  // namespace

// All items

void UIMinimapItemBase::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_canvasGroup", _canvasGroup, ".");
}

// Being hidden is an alpha of 0 with the object still active, so OnLateFrame goes on running and
// can bring the icon back.
bool UIMinimapItemBase::IsVisible() const { return _canvasGroup->Alpha() > 0; }

// Call it last in an Activate: it runs IsSeen and Refresh, which read the kind and the flags set
// there. Entity, view and map are stored first, because the placing and the mirroring below use
// them.
void UIMinimapItemBase::Follow(const Session& game, EntityRef entity, const MapFrame& map, const Vector3& shift) {
  const auto updater = FindService<views::PooledEntityViewUpdater>();
  _entityRef = entity;
  _entityView = updater ? updater->GetView<views::GameplayObjectView>(entity) : nullptr;
  _map = map;
  GetGameObject()->SetActive(true);
  StandUpright();
  UpdatePosition(game, shift);
  UpdateVisibility(game);
  // The visibility check may have deactivated the item, as it does for a collected package.
  if (IsActive()) Refresh(game);
}

void UIMinimapItemBase::Deactivate() {
  // Without this, events of the old entity's kind would still reach an item that has none.
  _events.Clear();
  _entityRef = {};
  GetGameObject()->SetActive(false);
}

void UIMinimapItemBase::OnLateFrame() {
  const auto* const game = views::RunningGame();
  // In a paused battle the items stay as they are, and the timer stands still.
  if (!game || game->IsPaused()) return;
  // Checked before anything else, since the steps below read components of the entity.
  if (!game->VerifiedFrame().IsValid(_entityRef)) return Deactivate();
  _visibilityUpdateTimer += GameTime::Delta();
  if (_visibilityUpdateTimer >= kVisibilityUpdateRate) UpdateVisibility(*game);
  // Asks for activity again, because the check just above may have ended the item. Hidden items
  // skip the refresh and catch up once they are seen.
  if (IsActive() && IsVisible()) Refresh(*game);
}

void UIMinimapItemBase::UpdateVisibility(const Session& game) {
  // Reset here and not in OnLateFrame, so the check made by Follow also starts a full interval.
  _visibilityUpdateTimer = 0;
  _canvasGroup->SetAlpha(IsSeen(game) ? 1 : 0);
}

void UIMinimapItemBase::UpdatePosition(const Session& game, const Vector3& shift) const {
  Vector3 position;
  // The view's place is preferred to the simulation's, so the icon moves with what is on the
  // screen. The stored view may have passed to another entity in the meantime, hence the
  // comparison; then the transform in the frame is used.
  if (_entityView && _entityView->Entity() == _entityRef)
    position = _entityView->GetTransform()->Position();
  else if (const auto* const transform = game.VerifiedFrame().Get<Transform3D>(_entityRef))
    position = views::ToVector3(transform->position);
  notifications::PlaceOnMap(*GetRect(), notifications::ToMapFraction(_map.bounds, position + shift));
}

// The minimap is mirrored for one of the two sides. Mirroring the icon as well makes it look as it was drawn.
void UIMinimapItemBase::StandUpright() const {
  // Also wipes out the heading and scale that UpdateRotation may have left from an earlier squad.
  GetTransform()->SetLocalRotation({});
  GetTransform()->SetLocalScale({_map.mirror.x, _map.mirror.y, 1});
}

// Returns at once; the icon is shown when its sprite has loaded.
void UIMinimapItemBase::SetupIcon(Task<Ref<Sprite>> sprite) { ShowWhenLoaded(_icon, std::move(sprite)).Forget(); }

// Empty for an entity without a player component; the colour code takes that as neutral.
lockstep::PlayerRef UIMinimapItemBase::Owner(const Session& game) const {
  const auto* const owner = game.VerifiedFrame().Get<simulation::PlayerComponent>(_entityRef);
  return owner ? owner->value : lockstep::PlayerRef();
}

// Squads, buildings and covers

void UiMinimapItem::Visit(Fields& fields) {
  UIMinimapItemBase::Visit(fields);
  fields("_watchTowerIconShift", _watchTowerIconShift);
  fields("_paratrooperIcon", _paratrooperIcon);
  fields("_uncontrollableSquadItemScale", _uncontrollableSquadItemScale);
}

void UiMinimapItem::Activate(const Session& game, EntityRef entity, const MapFrame& map,
                             const simulation::Squad& squad) {
  _kind = Kind::Squad;
  // Set before ShowSquadIcon, which chooses between the squad's own icon and the paratrooper by
  // it.
  _isLanding = game.VerifiedFrame().Has<simulation::DelayedAppearingSquad>(entity);
  ShowSquadIcon(game.VerifiedFrame(), squad);
  _events.On<&UiMinimapItem::OnGone<simulation::EventOnSquadDeath>>(entity);
  _events.On<&UiMinimapItem::OnGone<simulation::EventOnSquadDisband>>(entity);
  // Needed only while the squad is still to land. The subscription names no entity, so the handler
  // has to pick out its own squad.
  if (_isLanding) _events.On<&UiMinimapItem::OnSquadAppeared>();
  Follow(game, entity, map);
}

void UiMinimapItem::Activate(const Session& game, EntityRef entity, const MapFrame& map,
                             const simulation::BuildingData& data) {
  _kind = data.buildingType == ConstructionType::Headquarters ? Kind::Headquarters : Kind::Building;
  if (auto* const look = plates::FindBuildingLook(data)) SetupIcon(look->LoadMinimapIcon());
  _events.On<&UiMinimapItem::OnGone<simulation::EventOnBuildingDestroy>>(entity);
  // Infrastructure is drawn beside its true place; other buildings get no shift.
  const auto shift = data.buildingType == ConstructionType::Infrastructure ? _watchTowerIconShift : Vector2();
  // The shift is mirrored with the map, so that it points the same way on the screen for both
  // sides: (2, 3) with a mirror of (-1, -1) becomes (-2, 0, -3).
  Follow(game, entity, map, {shift.x * map.mirror.x, 0, shift.y * map.mirror.y});
}

void UiMinimapItem::Activate(const Session& game, EntityRef entity, const MapFrame& map,
                             const simulation::Cover& cover) {
  _kind = Kind::Cover;
  const auto* const data = game.VerifiedFrame().Find(cover.coverData);
  // The adapter is a member, so it outlives this call while the sprite is loading.
  _coverIcon = AssetReferenceSpriteAdapter(data ? data->MinimapIcon : "");
  SetupIcon(_coverIcon.LoadAsync());
  _events.On<&UiMinimapItem::OnGone<simulation::EventOnCoverDestroyed>>(entity);
  Follow(game, entity, map);
  // Has to come after Follow, whose own visibility check sets the alpha.
  _canvasGroup->SetAlpha(0);  // until the next look tells who is in it
}

void UiMinimapItem::ShowSquadIcon(const Frame& frame, const simulation::Squad& squad) {
  const auto idHash = frame.Find(squad.assetConf)->metaConnector.idHashcode;
  auto* const look = VisualConfigProvider::SquadResourcesConfig().GetResource(idHash);
  // A landing squad needs its look as well, although its icon doesn't come from it; without one
  // the icon is left alone.
  if (!look) return s_log.Error("Minimap item {0} resource is null", idHash);
  // The paratrooper sprite is already at hand; FromResult wraps it, so both choices are tasks.
  SetupIcon(_isLanding ? FromResult(_paratrooperIcon) : look->LoadMinimapIcon());
}

void UiMinimapItem::OnSquadAppeared(const simulation::EventOnSquadAppeared& event) {
  const auto& frame = event.session->VerifiedFrame();
  // The event arrives for any squad that appears, and this item's squad may have died in the
  // meantime.
  if (event.e != _entityRef || !frame.Has<simulation::Squad>(_entityRef)) return;
  // Cleared first, or ShowSquadIcon would choose the paratrooper again. From the next refresh the
  // icon also turns with the squad.
  _isLanding = false;
  ShowSquadIcon(frame, *frame.Get<simulation::Squad>(_entityRef));
}

bool UiMinimapItem::IsSeen(const Session& game) {
  const auto& frame = game.VerifiedFrame();
  // A cover shows only while it has an owner and a squad whose leader is detected; the first squad
  // in it decides. An empty cover therefore stays off the map.
  if (_kind == Kind::Cover) {
    const auto* const cover = frame.Get<simulation::Cover>(_entityRef);
    if (!cover || !Owner(game)) return false;
    const auto squads = frame.Resolve(cover->squad);
    return squads.Count() > 0 && IsDetected(game, LeaderOf(frame, squads[0]));
  }
  // Headquarters are shown for both sides, and so is whatever belongs to the own team, with no
  // question of detection.
  if (_kind == Kind::Headquarters || IsOwnTeam(battle::GetOwnerType(game, Owner(game)))) return true;
  if (_kind == Kind::Building) return IsDetected(game, _entityRef);
  const auto leader = LeaderOf(frame, _entityRef);
  const auto* const highlight = frame.Get<simulation::Highlightable>(leader);
  // A highlighted leader shows its squad even when nobody detects it.
  return IsDetected(game, leader) || (highlight && highlight->highlighted);
}

void UiMinimapItem::Refresh(const Session& game) {
  _icon->SetColor(CurrentColor(game));
  // Buildings and covers keep the place that Follow gave them. Updating it here would also lose
  // the building's shift, which isn't passed again.
  if (_kind != Kind::Squad) return;
  UpdatePosition(game);
  // The paratrooper icon has no heading and stays upright.
  if (!_isLanding) UpdateRotation(game.VerifiedFrame());
}

// The heading is mirrored with the map.
void UiMinimapItem::UpdateRotation(const Frame& frame) const {
  const auto* const leader = frame.Get<Transform3D>(LeaderOf(frame, _entityRef));
  // Without the leader's transform the last heading stays.
  if (!leader) return;
  const auto squad = _entityView ? _entityView->As<views::SquadView>() : nullptr;
  const auto scale = squad && squad->DontDisplayAtTroopsList() ? _uncontrollableSquadItemScale : 1;
  // The heading is a turn about the world's y axis and becomes one about the icon's z axis with
  // the opposite sign: 90 degrees turn into -90.
  GetTransform()->SetLocalAngles({0, 0, -AnglesOf(views::ToQuaternion(leader->rotation)).y});
  // Replaces the mirrored scale from StandUpright. A squad's icon must not undo the map's
  // mirroring, or its heading would point the wrong way.
  GetTransform()->SetLocalScale({scale, scale, 1});
}

Color UiMinimapItem::CurrentColor(const Session& game) const {
  if (!Owner(game)) return GameAppearance::NeutralUiColor();
  const auto side = battle::GetOwnerType(game, Owner(game));
  // Buildings and covers of allies take the player's colour, while a squad keeps the colour of its
  // own side.
  if (_kind != Kind::Squad) return GameAppearance::GetOwnerTypeUiColor(IsOwnTeam(side) ? OwnerType::Player : side);
  // The player's own selected squads turn white, so the selection can be found on the map.
  if (side == OwnerType::Player && _entityView && _entityView->IsSelected()) return {1, 1, 1, 1};
  return GameAppearance::GetOwnerTypeUiColor(side);
}

// Points and packages

void UiCapturePointMapItem::Visit(Fields& fields) {
  UIMinimapItemBase::Visit(fields);
  fields("_strategicIcon", _strategicIcon);
  fields("_supplyIcon", _supplyIcon);
  fields("_letter", _letter);
  fields("_strategyPointNeutralColor", _strategyPointNeutralColor);
}

void UiCapturePointMapItem::Activate(const Session& game, EntityRef entity, const MapFrame& map,
                                     const simulation::CapturePoint& point) {
  // Set before Follow, whose refresh picks the neutral colour by it.
  _isStrategyPoint = CapturePointUtils::IsStrategyPoint(point.idForFirstPlayer);
  _icon->SetSprite(_isStrategyPoint ? _strategicIcon : _supplyIcon);
  // Supply points have no letter, so the label is hidden and its text left as it was.
  SetVisible(_letter, _isStrategyPoint);
  if (_isStrategyPoint)
    _letter->SetText(Format("{0}", CapturePointUtils::ToStrategyPointLetter(point.idForFirstPlayer)));
  Follow(game, entity, map);
}

void UiCapturePointMapItem::Refresh(const Session& game) {
  // Allies count as the player here, and everybody else as the enemy. For a point without an owner
  // this result isn't used: the neutral colour wins below.
  const auto side = IsOwnTeam(battle::GetOwnerType(game, Owner(game))) ? OwnerType::Player : OwnerType::Enemy;
  const auto neutral = _isStrategyPoint ? _strategyPointNeutralColor : GameAppearance::NeutralUiColor();
  _icon->SetColor(Owner(game) ? GameAppearance::GetOwnerTypeUiColor(side) : neutral);
}

bool UIResourcePackagePointMinimapItem::IsSeen(const Session& game) {
  const auto* const point = game.VerifiedFrame().Get<simulation::ResourcePackagePoint>(_entityRef);
  // Ends the item from inside the visibility check, which is why the callers ask IsActive again
  // afterwards.
  if (!point || point->state == simulation::ResourcePackagePointState::Collected) Deactivate();
  return IsActive();
}

}  // namespace game::minimap
