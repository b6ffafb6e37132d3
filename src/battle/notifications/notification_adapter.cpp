/*
 * Turns the simulation's events into notifications for the local player, for the length of one
 * game. A handler reads the verified frame, works out whose side a player or entity is on, picks a
 * kind and passes it with a place to the controller through Send. Lockdowns, the first-blood flag
 * and the announced points hold repeats back; they live in the Listener, so Init starts them anew.
 * Victory points come by two ways: the simulation's event opens the final countdown, and the score
 * widget's event moves its number and announces chosen values.
 */
#include "battle/notifications/notification_adapter.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "battle/contracts/owner_type.h"
#include "battle/notifications/ui_gameplay_notifications_controller.h"
#include "battle/notifications/ui_minimap_notifications.h"
#include "battle/plates/score_widgets.h"
#include "battle/views/view_helpers.h"
#include "battle/widgets/former_squads.h"
#include "framework/logging/log_manager.h"
#include "platform/lockstep/event_dispatcher.h"
#include "platform/lockstep/session.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/logging/logger.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/events.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/events.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/events.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/model/markers.h"
#include "simulation/skills/events.h"
#include "simulation/skills/general.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/unit.h"
#include "ui/visual/visual_config.h"

namespace game::notifications {
namespace {

using namespace simulation;
using enum NotificationType;
using battle::OwnerType;
using lockstep::EntityRef;
using lockstep::FP;
using lockstep::Frame;
using lockstep::PlayerRef;
using lockstep::Session;

const LoggerOf<NotificationAdapter> s_log;

// Compared after rounding up: 10.0 points left open the countdown, while 10.1 count as 11 and
// don't.
constexpr int kFinalCountdownPoints = 10;
// For a skill message without a place, which doesn't take its priority from the settings.
constexpr int kPlainSkillPriority = 10;

// The kind to send when something befalls the local side, and the one for the other side.
struct BySide {
  NotificationType own, enemy;
};

// Values listed here are announced even if the settings don't name them. Any other value has to be
// in the settings, and shares the general pair PlayerVictoryPointsLeft and EnemyVictoryPointsLeft.
const std::map<int, BySide> kVictoryPointKinds = {{450, {PlayerVictoryPoints450Left, EnemyVictoryPoints450Left}},
                                                  {350, {PlayerVictoryPoints350Left, EnemyVictoryPoints350Left}},
                                                  {250, {PlayerVictoryPoints250Left, EnemyVictoryPoints250Left}},
                                                  {150, {PlayerVictoryPoints150Left, EnemyVictoryPoints150Left}},
                                                  {50, {PlayerVictoryPoints50Left, EnemyVictoryPoints50Left}}};

// Nullopt when the type is neither infantry nor a vehicle.
std::optional<BySide> LossOf(UnitType type) {
  // Also decides which squads are reported as ready when they appear, so a type added here gets
  // that message too. The grouping isn't by name alone: ArtilleryVehicle counts as light,
  // AntiVehicleArtillery as medium.
  switch (type) {
    case UnitType::Infantry:
    case UnitType::AntiVehicleInfantry:
    case UnitType::AntiPersonnelInfantry: return BySide{PlayerSquadDead, EnemySquadDead};
    case UnitType::LightVehicle:
    case UnitType::ArmoredCar:
    case UnitType::ArtilleryVehicle: return BySide{PlayerLostLightVehicle, EnemyLostLightVehicle};
    case UnitType::MediumVehicle:
    case UnitType::AntiVehicleArtillery: return BySide{PlayerLostMediumVehicle, EnemyLostMediumVehicle};
    case UnitType::HeavyVehicle:
    case UnitType::UltraHeavyVehicle: return BySide{PlayerLostHeavyVehicle, EnemyLostHeavyVehicle};
    default: return std::nullopt;
  }
}

// An asset that can't be found gives NoType, for which LossOf has no message.
UnitType TypeOf(const Frame& frame, lockstep::AssetRef<SquadData> squad) {
  const auto* const data = frame.Find(squad);
  return data ? data->UnitType : UnitType::NoType;
}

UnitType TypeOfSquad(const Frame& frame, EntityRef entity) {
  const auto* const squad = frame.Get<Squad>(entity);
  return squad ? TypeOf(frame, squad->assetConf) : UnitType::NoType;
}

// Without a transform there is no place, but the message itself can still be sent.
std::optional<Vector3> PositionOf(const Frame& frame, EntityRef entity) {
  const auto* const transform = frame.Get<lockstep::Transform3D>(entity);
  return transform ? std::optional(lockstep::ToVector3(transform->position)) : std::nullopt;
}

// An unset player gives None without asking GetOwnerType.
OwnerType SideOf(const Session& game, PlayerRef player) {
  return player ? battle::GetOwnerType(game, player) : OwnerType::None;
}

OwnerType SideOf(const Session& game, EntityRef entity) {
  const auto* const owner = game.VerifiedFrame().Get<PlayerComponent>(entity);
  return SideOf(game, owner ? owner->value : PlayerRef());
}

// Also before the connection was lost, when the game goes on from a snapshot.
bool HasBloodFlown() {
  // The count is kept in the frame's globals, so it includes deaths that this listener never heard
  // of. Without a running game the answer is false.
  const auto* const game = views::RunningGame();
  return game && game->VerifiedFrame().Globals<Globals>().killedSquadsCount > 0;
}

// Lets one notification about an entity through, and then none for a while.
class Lockdown {
 public:
  explicit Lockdown(FP seconds) : _seconds(seconds) {}

  // The first call for an entity passes. With 10 seconds and a pass at 100, calls at 105 and 109
  // are refused, and one at 110 passes and starts the next wait. Refused calls don't move the
  // time, so under steady fire a message still gets through now and then.
  bool TryPass(const Frame& frame, EntityRef entity) {
    // The version belongs to the key so that a later entity with the same index doesn't inherit
    // the wait.
    const auto [last, isNew] = _times.try_emplace({entity.index, entity.version});
    if (!isNew && last->second + _seconds > frame.GameTime()) return false;
    last->second = frame.GameTime();
    return true;
  }

 private:
  const FP _seconds;
  std::map<std::pair<std::int32_t, std::int32_t>, FP> _times;
};

}  // namespace

// Listens to one game.
class NotificationAdapter::Listener {
 public:
  // The lockdown lengths are copied, so a change to them counts from the next Init. The settings
  // themselves are held by reference, which works because the adapter owns its listener.
  Listener(const NotificationAdapter& settings, Ref<UIGameplayNotificationsController> controller)
      : _settings(settings),
        _controller(controller),
        _attacks(settings._attackNotificationLockdown),
        _detections(settings._detectionNotificationLockdown) {
    // Each event type named here needs an On overload below.
    Listen<EventOnDamage, EventOnBuildingDestroy, EventOnSquadHealed, EventOnSquadDetected, EventOnBuildingBuilt,
           EventOnSquadDeath, EventOnResourcePackagePointSpawnSucceed, EventOnResourcePackagePointCollected,
           EventOnCapturePointInvaded, EventOnCapturePointOwnerChanged, EventOnSkillActivated,
           EventOnPlayerVictoryPointChange, EventOnPlayerSurrendered, EventOnSquadAppeared>();
    // Without the widget no victory point values are announced, and an open countdown keeps its
    // number. The cast cuts the fraction off, so 50.9 arrives as 50.
    if (const auto score = settings._victoryPointsWidget)
      _subscriptions.push_back(score->OnVictoryPointChargeEvent.Subscribe(
          [this](bool isOwn, float value) { OnVictoryPointCharge(isOwn, static_cast<int>(value)); }));
  }

 private:
  static lockstep::EventDispatcher& Events() { return *lockstep::SessionRunner::Events(); }

  template <class... E>
  void Listen() {
    (_subscriptions.push_back(Events().Subscribe<E>([this](const E& event) { On(*event.session, event); })), ...);
  }

  // A kind without an entry in the settings is dropped here, so callers needn't check. The entry
  // is copied into the notification, and changes made to that copy don't reach the settings.
  void Send(NotificationType kind, const std::optional<Vector3>& position = {}, int argument = 0) const {
    if (const auto* const data = Notifications::Instance().TryGetNotification(kind))
      _controller->ShowNotification({*data, argument, position});
  }

  void SendAt(NotificationType kind, const Session& game, EntityRef entity) const {
    Send(kind, PositionOf(game.VerifiedFrame(), entity));
  }

  // Fights

  void On(const Session& game, const EventOnDamage& event) {
    const auto& frame = game.VerifiedFrame();
    const auto victim = event.customHit.victimRef;
    // The headquarters are the whole team's, whichever of them they are counted to.
    const auto side = SideOf(game, victim);
    // An ally's units and ordinary buildings stop here, and so does whatever belongs to an enemy
    // or to nobody.
    if (side != OwnerType::Player && !(side == OwnerType::Ally && frame.Has<Headquarters>(victim))) return;
    const auto* const unit = frame.Get<Unit>(victim);
    // The wait is counted per squad where the unit has one, so several soldiers of a squad hit in
    // a row make one message. It follows the side test, because passing it starts a new wait,
    // which damage of no interest mustn't do.
    if (!_attacks.TryPass(frame, unit && frame.Has<Squad>(unit->squad) ? unit->squad : victim)) return;
    const auto point = lockstep::ToVector3(event.customHit.hitPoint);
    if (unit) Send(PlayerUnderAttack, point);
    const auto* const building = frame.Get<Building>(victim);
    if (const auto* const data = building ? frame.Find(building->assetConf) : nullptr)  // houses have none
      SendBuildingAttack(data->buildingType, point);
  }

  // A new ConstructionType needs a branch here to warn the player; until then it only leaves an
  // error in the log. None is passed over without one.
  void SendBuildingAttack(ConstructionType type, const Vector3& point) const {
    if (type == ConstructionType::Headquarters || type == ConstructionType::HQFortification)
      Send(PlayerBaseUnderAttack, point);
    else if (type == ConstructionType::Infrastructure || type == ConstructionType::Fortification)
      Send(PlayerBuildingUnderAttack, point);
    else if (type != ConstructionType::None)
      s_log.Error("Unsupported building type {0}", type);
  }

  // The event names the unit that sees, and the owner of what it sees.
  void On(const Session& game, const EventOnSquadDetected& event) {
    // TryPass stands last so that only a sighting that meets both side tests starts the wait. The
    // wait belongs to event.entityRef, so two squads don't silence each other.
    if (SideOf(game, PlayerRef(event.observer)) == OwnerType::Enemy && IsOwnTeam(SideOf(game, event.entityRef)) &&
        _detections.TryPass(game.VerifiedFrame(), event.entityRef))
      SendAt(PlayerDetectedEnemy, game, event.entityRef);
  }

  void On(const Session& game, const EventOnSquadDeath& event) {
    // Place, owner and data come from the record of the former squad, not from the dead entity.
    // Without a record nothing is sent, and first blood stays open.
    const auto* const squad = _formerSquads.Find(event.entityRef);
    if (!squad) return;
    const auto position = lockstep::ToVector3(squad->position);
    // The exchange sets the flag and returns its old value, so one death at most gets this
    // message, whichever side it hits. The loss message below can follow for the same squad.
    if (!std::exchange(_isFirstBlood, true)) Send(FirstBlood, position);
    const auto side = SideOf(game, squad->owner);
    // An ally's loss has no kind of its own, though it can be the first blood.
    if (const auto loss = LossOf(TypeOf(game.VerifiedFrame(), squad->data)); loss && side != OwnerType::Ally)
      Send(side == OwnerType::Player ? loss->own : loss->enemy, position);
  }

  // Troops and buildings

  void On(const Session& game, const EventOnSquadHealed& event) const {
    if (SideOf(game, event.entityRef) == OwnerType::Player &&
        IsInfantry(TypeOfSquad(game.VerifiedFrame(), event.entityRef)))
      SendAt(PlayerInfantryHealed, game, event.entityRef);
  }

  void On(const Session& game, const EventOnSquadAppeared& event) const {
    const auto& frame = game.VerifiedFrame();
    if (!IsOwnTeam(SideOf(game, event.e)) || !frame.Has<Squad>(event.e)) return;
    // LossOf serves only as a test here: without it, a type that is neither infantry nor a vehicle
    // would be announced as a vehicle.
    if (const auto type = TypeOfSquad(frame, event.e); LossOf(type))
      SendAt(IsInfantry(type) ? PlayerInfantryReady : PlayerVehicleReady, game, event.e);
    // The points are the local player's, even if the squad is an ally's. At 20 of 20 the message
    // goes out, at 19 it doesn't, and it comes again with each squad that appears while the limit
    // is met.
    const auto* const player = TryGetPlayerState(frame, battle::LocalPlayerOf(game));
    if (player && player->teamPoints >= player->teamPointsMax) Send(PlayerTeamPointsLimitReached);
  }

  void On(const Session& game, const EventOnBuildingBuilt& event) const {
    if (IsOwnTeam(SideOf(game, event.building))) SendAt(PlayerBuildingComplete, game, event.building);
  }

  void On(const Session& game, const EventOnBuildingDestroy& event) const {
    if (event.wasCalledOff) return;
    // event.player decides the kind, not the owner of the building. The place comes with the
    // event, so the entity needn't exist any more.
    Send(IsOwnTeam(SideOf(game, PlayerRef(event.player))) ? PlayerDestroyedBuilding : EnemyDestroyedBuilding,
         lockstep::ToVector3(event.position));
  }

  void On(const Session& game, const EventOnPlayerSurrendered& event) const {
    if (SideOf(game, PlayerRef(event.player)) == OwnerType::Ally) Send(AllyLeftTheGame);
  }

  // Packages and points

  void On(const Session& /*game*/, const EventOnResourcePackagePointSpawnSucceed& event) const {
    // No side is asked, so a drop is announced whoever may collect it.
    Send(ResourcesPackageDrop, lockstep::ToVector3(event.location));
  }

  void On(const Session& game, const EventOnResourcePackagePointCollected& event) const {
    if (SideOf(game, event.player) == OwnerType::Player) SendAt(PlayerResourcesPackageCollected, game, event.entityRef);
  }

  // A point with VictoryPointsDebiting is strategic, any other one a supply point. Both kinds have
  // the same type, so the compiler won't notice if a caller swaps them.
  void SendAtPoint(NotificationType strategic, NotificationType supply, const Session& game, EntityRef point) const {
    SendAt(game.VerifiedFrame().Has<VictoryPointsDebiting>(point) ? strategic : supply, game, point);
  }

  void On(const Session& game, const EventOnCapturePointInvaded& event) const {
    if (IsOwnTeam(SideOf(game, event.entityRef)))
      SendAtPoint(EnemyCapturingPlayerStrategicPoint, EnemyCapturingPlayerResourcesPoint, game, event.entityRef);
  }

  void On(const Session& game, const EventOnCapturePointOwnerChanged& event) const {
    const auto* const point = game.VerifiedFrame().Get<CapturePoint>(event.entityRef);
    // The old owner is tested first, so a player who loses a point to an enemy gets the loss alone
    // and not the enemy's capture as well. A point that an ally loses falls through to the tests
    // of its new state.
    if (SideOf(game, PlayerRef(event.oldOwner)) == OwnerType::Player)
      SendAtPoint(PlayerLostStrategicPoint, PlayerLostResourcesPoint, game, event.entityRef);
    else if (point && IsOwnTeam(SideOf(game, event.entityRef)))
      SendAtPoint(PlayerCapturedStrategicPoint, PlayerCapturedResourcesPoint, game, event.entityRef);
    else if (point && point->state == CaptureState::Captured)
      SendAtPoint(EnemyCapturedStrategicPoint, EnemyCapturedResourcesPoint, game, event.entityRef);
  }

  // Victory points

  // Where both sides are near their end, the one counts that is nearer to it.
  void On(const Session& game, const EventOnPlayerVictoryPointChange& event) {
    // Rounded up, so 0.4 points still show as 1, and 0 appears only when none are left.
    const auto points = Ceiling(event.points).ToInt();
    // Compares the exact values, not the rounded ones: an event with 9.2 points is ignored while
    // another team has 8.7. Equal teams both pass, and the later event takes the countdown.
    const auto hasLess = [&](const Team& team) { return team.IsValid() && team.state.victoryPoints < event.points; };
    if (points > kFinalCountdownPoints || std::ranges::any_of(game.VerifiedFrame().Globals<Globals>().teams, hasLess))
      return;
    _isCountdownOwn = IsPlayerInTeam(game.VerifiedFrame(), battle::LocalPlayerOf(game), event.teamIdx);
    _controller->ShowFinalCountdown(points);
  }

  void OnVictoryPointCharge(bool isOwn, int points) {
    // Until a countdown has opened, _isCountdownOwn is empty and equals neither true nor false, so
    // nothing is changed.
    if (_isCountdownOwn == isOwn) _controller->ChangeFinalCountdown(points);
    const auto special = kVictoryPointKinds.find(points);
    if (special == kVictoryPointKinds.end() &&
        std::ranges::count(_settings._victoryPointsNotificationValues, points) == 0)
      return;
    // A pair that is already in the set isn't inserted again. A side that goes from 50.9 to 50.2
    // reaches this twice with 50 but is announced once.
    if (!_announcedPoints.emplace(isOwn, points).second) return;
    const auto kinds =
        special == kVictoryPointKinds.end() ? BySide{PlayerVictoryPointsLeft, EnemyVictoryPointsLeft} : special->second;
    Send(isOwn ? kinds.own : kinds.enemy, {}, points);
  }

  // Skills

  void On(const Session& game, const EventOnSkillActivated& event) const {
    const auto& frame = game.VerifiedFrame();
    const auto& settings = Notifications::Instance();
    const auto* const skill = GetSkillDataByHashcode(frame, event.idHashcode);
    // The entry for SkillActivated is the switch for all skill messages: without it, not even an
    // enemy's skill is shown.
    if (!skill || !settings.TryGetNotification(SkillActivated)) return;

    const auto side = battle::GetOwnerType(game, event.player);
    const auto& look = VisualConfigProvider::SkillResourcesConfig().GetSkillSettings(skill->id.id);
    // This text depends on who cast the skill, and replaces the one from the settings entry.
    const auto& term = side == OwnerType::Player ? look.myPlayerUseSkillNotifLoc
                       : side == OwnerType::Ally ? look.allyUseSkillNotifLoc
                                                 : look.enemyUseSkillNotifLoc;
    const auto* const entry = settings.TryGetNotification(IsOwnTeam(side) ? SkillActivated : DangerousSkillActivated);
    const bool isAimed = skill->targetType == SkillData::TargetType::Aim ||
                         skill->targetType == SkillData::TargetType::CapturePointsSelectableAll;
    // An aimed skill has one place, from the caster's input. If the enemy's kind has no entry, an
    // aimed skill goes through PlacesOf too, and can still get the plain message below.
    const auto places = isAimed && entry ? std::optional(std::vector{lockstep::ToVector3(event.skillInput.position)})
                                         : PlacesOf(frame, *skill, event.player);
    // No value means that the skill has no place, and the message goes out without a ping. An
    // empty list is another case: the loop below then shows nothing.
    if (!places.has_value())
      return _controller->ShowNotification(
          {{.id = SkillActivated_NoMinimapNotification, .localizationKey = term, .priority = kPlainSkillPriority}});
    if (!entry) return;

    Notification notification{*entry};
    notification.data.localizationKey = term;
    // Only the first place goes through the controller, so a skill with three places asks for one
    // slot and not three. The other two go straight to the minimap, whether or not the first got
    // its slot.
    for (bool isFirst = true; const auto& place : *places) {
      notification.position = place;
      if (std::exchange(isFirst, false))
        _controller->ShowNotification(notification);
      else if (const auto pings = _controller->MinimapNotification())
        pings->ShowNotification(notification);
    }
  }

  // Where a skill without an aim takes effect; nullopt for those that have no place.
  static std::optional<std::vector<Vector3>> PlacesOf(const Frame& frame, const SkillData& skill, PlayerRef caster) {
    std::vector<Vector3> places;
    if (skill.type == SkillType::CapturePointShelling) {
      for (const auto [entity, transform, generator, owner] :
           frame.Filter<lockstep::Transform3D, ResourceGenerator, PlayerComponent>())
        if (ArePlayersInSameTeam(frame, owner.value, caster)) places.push_back(lockstep::ToVector3(transform.position));
    } else if (skill.type == SkillType::SpawnSquads) {
      // The place is the headquarters of the caster's team; without a team or a transform the list
      // stays empty.
      const auto* const team = TryGetTeam(frame, GetPlayerTeamIdx(frame, caster));
      const auto place = team ? PositionOf(frame, team->state.headquartersRef) : std::nullopt;
      if (place) places.push_back(*place);
    } else {
      return std::nullopt;
    }
    return places;
  }

  const NotificationAdapter& _settings;
  const Ref<UIGameplayNotificationsController> _controller;
  const widgets::FormerSquads _formerSquads;
  Lockdown _attacks, _detections;
  // True once first blood is over, whether announced here or shed before.
  bool _isFirstBlood = HasBloodFlown();
  std::optional<bool> _isCountdownOwn;
  std::set<std::pair<bool, int>> _announcedPoints;
  // Declared last and so destroyed first, before the members that the handlers use.
  std::vector<Subscription> _subscriptions;
};

// Defined here because the unique_ptr needs the complete Listener to delete it.
NotificationAdapter::NotificationAdapter() = default;
NotificationAdapter::~NotificationAdapter() = default;

void NotificationAdapter::Visit(Fields& fields) {
  fields("AttackNotificationLockdown", _attackNotificationLockdown);
  fields("DetectionNotificationLockdown", _detectionNotificationLockdown);
  fields("victoryPointsNotificationValues", _victoryPointsNotificationValues);
  fields("_victoryPointsWidget", _victoryPointsWidget, "");
}

// The assignment also destroys the listener of an earlier game, so Close needn't come first.
void NotificationAdapter::Init(Ref<UIGameplayNotificationsController> controller) {
  _listener = std::make_unique<Listener>(*this, controller);
}

void NotificationAdapter::Close() { _listener = nullptr; }

}  // namespace game::notifications
