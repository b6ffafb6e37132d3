/*
 * Turns what happens in a battle into answers for tutorial graphs that wait for something.
 * AllTriggerActivators makes an Activators object on waking, which subscribes to the battle input
 * and the session's events and fires them into GameTriggersManager. Each trigger class is bound to
 * one event type, reads its conditions in Visit and, where it has conditions, compares them in
 * CheckEventParameters, often against the verified frame. Those that are also an ILastingTrigger
 * can answer from the present state, without an event. A new trigger has to be listed in
 * RegisterTriggers, and its event in Activators unless something else fires it.
 */
#include "tutorial/triggers/battle_triggers.h"

#include <algorithm>
#include <vector>

#include "battle/contracts/battle_input.h"
#include "battle/input/input_commands.h"
#include "battle/views/building_spot_view.h"
#include "battle/views/building_view.h"
#include "battle/views/squad_view.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "framework/logging/log_manager.h"
#include "platform/graph/ports.h"
#include "platform/lockstep/event_dispatcher.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/component_classes.h"
#include "platform/world/mesh_renderer.h"
#include "services/guidance/triggers_helper.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/events.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/events.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/events.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/scenario/events.h"
#include "simulation/scenario/tags.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"

namespace game::tutorial {
namespace {

using namespace simulation;  // NOLINT: nearly every line names something of the battle
using lockstep::Session;
using views::RunningGame;

// Only the first local player counts. Without a running battle, or with no local players, the
// answer is false and the triggers that ask don't match.
bool IsLocalPlayer(PlayerRef player) {
  const auto* const game = RunningGame();
  return game && !game->LocalPlayers().empty() && game->LocalPlayers()[0] == player;
}

// A missing squad doesn't match, even when the tag asked for is empty.
bool HasTag(const Ref<views::SquadView>& squad, const std::string& tag) { return squad && squad->TutorialTag() == tag; }

// Gives the first match in the filter's order, and an empty EntityRef when there is none. The
// isAlive test matters because a fallen squad can still have its entity in the frame.
EntityRef FindLivingSquad(const lockstep::Frame& frame, const std::string& tag) {
  for (auto [entity, squad, own] : frame.Filter<Squad, TutorialStringTag>())
    if (own.tag == tag && squad.isAlive) return entity;
  return {};
}

// Waits for a squad with a tag, on whatever it does.
template <class Event>
class SquadTrigger : public GameTriggerOf<Event> {
 public:
  void Visit(Fields& fields) override {
    GameTrigger::Visit(fields);
    fields("SquadTag", SquadTag);
  }

 protected:
  std::string SquadTag;
};

// An event that has no parameters to look at.
template <class Event>
class PlainTrigger : public GameTriggerOf<Event> {};

// These four add no check of their own, so whether an event matches is left to GameTriggerOf.
class NewUnitWindowClosedTrigger final : public PlainTrigger<NewUnitWindowClosed> {};
class DrawRewardCollectedTrigger final : public PlainTrigger<DrawRewardCollected> {};
class RetreatedCommandExecutionStartedTrigger final : public PlainTrigger<RetreatedCommandExecutionStarted> {};
class PlayerSurrenderedTrigger final : public PlainTrigger<EventOnPlayerSurrendered> {};

// The state has to be equal; no value stands for any state.
class LootboxRewardsStateChangedTrigger final : public GameTriggerOf<LootboxRewardsStateChanged> {
 public:
  void Visit(Fields& fields) override {
    GameTrigger::Visit(fields);
    fields("State", _state);
  }

 protected:
  bool CheckEventParameters(const LootboxRewardsStateChanged& event) override { return event.State == _state; }

 private:
  ShowingState _state{};
};

// Actions of the player

class AttackSquadTrigger final : public GameTriggerOf<input::AttackSquadInputEvent> {
 public:
  void Visit(Fields& fields) override {
    GameTrigger::Visit(fields);
    fields("_tag", _tag);
  }

 protected:
  bool CheckEventParameters(const input::AttackSquadInputEvent& event) override { return HasTag(event.Squad, _tag); }

 private:
  std::string _tag;
};

class SquadSelectedTrigger final : public SquadTrigger<battle::SquadSelectionChangedEvent>, public ILastingTrigger {
 public:
  // Reads the selection from the input service, because a squad that was picked earlier brings no
  // new event. Without the service the answer is false.
  bool IsSoAlready() const override {
    const auto input = FindService<battle::IBattleInput>();
    return input && IsAmong(input->SelectedSquads());
  }

 protected:
  // One squad with the tag is enough; others may be selected along with it.
  bool CheckEventParameters(const battle::SquadSelectionChangedEvent& event) override { return IsAmong(event.views); }

 private:
  bool IsAmong(const std::vector<Ref<views::SquadView>>& squads) const {
    return std::ranges::any_of(squads, [this](const auto& squad) { return HasTag(squad, SquadTag); });
  }
};

// A target for which the cast to SquadView gives nothing is turned down in HasTag.
class ButtonRepairClickedTrigger final : public SquadTrigger<battle::RepairToEvent> {
 protected:
  bool CheckEventParameters(const battle::RepairToEvent& event) override {
    return event.Target && HasTag(event.Target->As<views::SquadView>(), SquadTag);
  }
};

class BuildingSelectionChangedTrigger final : public GameTriggerOf<battle::BuildingSelectionChangedEvent> {
 public:
  void Visit(Fields& fields) override {
    GameTrigger::Visit(fields);
    // Only two of the record's fields are read here. SpecializationType stays empty, so a building
    // matches whatever its specialisation.
    fields("ConstructionType", _data.ConstructionType);
    fields("CapturePointId", _data.CapturePointId);
  }

 protected:
  // Without a building the player has let go of one: that matches when no building is named.
  bool CheckEventParameters(const battle::BuildingSelectionChangedEvent& event) override {
    // The frame is asked for before the view, so letting go of a building matches only while a
    // battle runs.
    const auto* const frame = VerifiedFrame();
    if (!frame) return false;
    if (!event.view)
      return _data.ConstructionType == ConstructionType{} && _data.CapturePointId == CapturePointId::none;
    return _data.IsConstructionValid(*frame, event.view->Entity());
  }

 private:
  BuildingTriggerData _data;
};

// The site may take more kinds of buildings than the ones that are waited for.
class ConstructionPointIsSelectedTrigger final : public GameTriggerOf<ConstructionPointSelectedEvent> {
 public:
  void Visit(Fields& fields) override {
    GameTrigger::Visit(fields);
    fields("ConstructionType", _constructionType);
    fields("CapturePointId", _capturePointId);
  }

 protected:
  bool CheckEventParameters(const ConstructionPointSelectedEvent& event) override {
    const auto* const point = event.BuildingSpot ? event.BuildingSpot->TryGetConstructionPoint() : nullptr;
    // The id has to be equal, so none matches only a spot whose own id is none, while in
    // BuildingTriggerData none means any. The mask asks that all wanted bits are in the filter:
    // with a filter of 0b110, a wanted 0b010 gives 0b010 and matches, but 0b011 gives 0b010 as
    // well and doesn't.
    return point && point->capturePointId == _capturePointId &&
           (point->constructionsFilter & _constructionType) == _constructionType;
  }

 private:
  ConstructionTypeMask _constructionType{};
  CapturePointId _capturePointId = CapturePointId::none;
};

// Events in the battle

class TierUpgradedTrigger final : public GameTriggerOf<EventOnPlayerTierUp> {
 public:
  void Visit(Fields& fields) override {
    GameTrigger::Visit(fields);
    fields("_tier", _tier);
  }

 protected:
  bool CheckEventParameters(const EventOnPlayerTierUp& event) override {
    // Tier-ups of other players are passed over. A _tier of 2 matches only the step to tier 2, not
    // one to 3; -1 takes them all.
    return IsLocalPlayer(event.player) && (_tier == kAnyTier || _tier == event.tier);
  }

 private:
  static constexpr int kAnyTier = -1;
  int _tier = kAnyTier;
};

// A flow that waits for the end of a squad has seen it come, so a squad that isn't there has fallen.
class SquadDestroyedTrigger final : public SquadTrigger<EventSquadDestroyedTriggerEvent>, public ILastingTrigger {
 public:
  // A squad counts as fallen once isAlive is false, even if its entity remains. Without a battle
  // the answer is false, so a missing frame isn't taken for a missing squad.
  bool IsSoAlready() const override {
    const auto* const frame = VerifiedFrame();
    return frame && !FindLivingSquad(*frame, SquadTag);
  }

 protected:
  // The tag comes with the event, so the check needs neither a frame nor an entity that may be
  // gone by now.
  bool CheckEventParameters(const EventSquadDestroyedTriggerEvent& event) override {
    return event.squadTag == SquadTag;
  }
};

// An empty SquadTag takes damage to any squad. The event names the squad itself, so its tag is
// read directly.
class SquadDamagedTrigger final : public SquadTrigger<EventOnSquadDamaged> {
 protected:
  bool CheckEventParameters(const EventOnSquadDamaged& event) override {
    const auto* const frame = VerifiedFrame();
    return frame && (SquadTag.empty() || TriggersHelper::GetTutorialTag(*frame, event.entityRef) == SquadTag);
  }
};

// The event names a unit and not its squad, so the tag is looked up by way of the unit. An empty
// SquadTag takes any healing.
class SquadHealingTrigger final : public SquadTrigger<EventOnHeal> {
 protected:
  bool CheckEventParameters(const EventOnHeal& event) override {
    const auto* const frame = VerifiedFrame();
    return frame && (SquadTag.empty() || TriggersHelper::GetTutorialTagFromUnit(*frame, event.entity) == SquadTag);
  }
};

// The squad has to have a tag.
template <class Event>
class TaggedSquadTrigger : public SquadTrigger<Event> {
 protected:
  // An empty SquadTag is no wildcard here: a squad without a TutorialStringTag doesn't match,
  // whatever is asked for.
  bool CheckEventParameters(const Event& event) override {
    const auto* const frame = VerifiedFrame();
    const auto* const tag = frame ? frame->Get<TutorialStringTag>(event.entityRef) : nullptr;
    // SquadTag sits in a base class that depends on Event, so the bare name wouldn't be found
    // without this->.
    return tag && tag->tag == this->SquadTag;
  }
};
class SquadHealedTrigger final : public TaggedSquadTrigger<EventOnSquadHealed> {};
class SquadCoverInTrigger final : public TaggedSquadTrigger<EventOnSquadCoverIn>, public ILastingTrigger {
 public:
  bool IsSoAlready() const override {
    const auto* const frame = VerifiedFrame();
    // Looks at the first living squad with the tag. One without a Coverable counts as being out of
    // cover.
    const auto* const squad = frame ? frame->Get<Coverable>(FindLivingSquad(*frame, SquadTag)) : nullptr;
    return squad && squad->isInCover;
  }
};
class SquadCoverOutTrigger final : public TaggedSquadTrigger<EventOnSquadCoverOut> {};

class UnitDamagedTrigger final : public SquadTrigger<EventOnDamage> {
 public:
  void Visit(Fields& fields) override {
    SquadTrigger::Visit(fields);
    fields("AttackerTag", _attackerTag);
  }

 protected:
  // Hits that take nothing are left out, so a finalDamage of 0 doesn't match. SquadTag is for the
  // one hit and _attackerTag for the one shooting; either may be empty to allow anyone, and with
  // both empty any hit above 0 matches.
  bool CheckEventParameters(const EventOnDamage& event) override {
    const auto* const frame = VerifiedFrame();
    if (!frame || event.customHit.finalDamage <= 0) return false;
    const auto isOf = [frame](EntityRef unit, const std::string& tag) {
      return tag.empty() || TriggersHelper::GetTutorialTagFromUnit(*frame, unit) == tag;
    };
    return isOf(event.customHit.victimRef, SquadTag) && isOf(event.customHit.shooterRef, _attackerTag);
  }

 private:
  std::string _attackerTag;
};

class BuildingDamagedTrigger final : public GameTriggerOf<EventOnDamage> {
 public:
  void Visit(Fields& fields) override {
    GameTrigger::Visit(fields);
    fields("_buildingType", _buildingType);
    fields("_teamIndex", _teamIndex);
  }

 protected:
  // The victim needs a team and a Building component, so a hit on anything else fails. The type
  // isn't in the component but in the asset it refers to, hence the second lookup. Team and type
  // must both be equal: an unset _teamIndex means team 0, not any team.
  bool CheckEventParameters(const EventOnDamage& event) override {
    const auto* const frame = VerifiedFrame();
    if (!frame) return false;
    const auto* const team = frame->Get<TeamComponent>(event.customHit.victimRef);
    const auto* const building = frame->Get<Building>(event.customHit.victimRef);
    const auto* const data = building ? frame->Find(building->assetConf) : nullptr;
    return team && team->index == _teamIndex && data && data->buildingType == _buildingType;
  }

 private:
  ConstructionType _buildingType{};
  int _teamIndex = 0;
};

class CapturePointStateChangedTrigger final : public GameTriggerOf<EventOnCapturePointStatusChanged>,
                                              public ILastingTrigger {
 public:
  // Goes through all capture points, since there is no event to name one. IsHeldAsWanted is shared
  // with the event's check, so both ways follow the same rule about point and team.
  bool IsSoAlready() const override {
    const auto* const frame = VerifiedFrame();
    if (!frame) return false;
    for (auto [entity, point] : frame->Filter<CapturePoint>())
      if (point.state == _state && IsHeldAsWanted(*frame, entity, point)) return true;
    return false;
  }
  void Visit(Fields& fields) override {
    GameTrigger::Visit(fields);
    fields("State", _state);
    fields("Point", _point);
    fields("Team", _team);
  }

 protected:
  bool CheckEventParameters(const EventOnCapturePointStatusChanged& event) override {
    const auto* const frame = VerifiedFrame();
    // The event's newState decides whether the point is looked up at all; what the point is like
    // now is then judged by IsHeldAsWanted.
    const auto* const point = frame && event.newState == _state ? frame->Get<CapturePoint>(event.entityRef) : nullptr;
    return point && IsHeldAsWanted(*frame, event.entityRef, *point);
  }

 private:
  // The point may have changed again since its event.
  bool IsHeldAsWanted(const lockstep::Frame& frame, EntityRef entity, const CapturePoint& point) const {
    if (point.idForFirstPlayer != _point) return false;
    // The branches go by the point's present state, not by the wanted one. Say _state is
    // Capturing, _team is 1 and the point is already Captured when its event arrives: it still
    // matches if its TeamComponent has index 1, and fails if it has 0. While a point is being
    // captured, the team is that of the capturing player instead.
    if (point.state == CaptureState::Captured) {
      const auto* const team = frame.Get<TeamComponent>(entity);
      return team && team->index == _team;
    }
    if (point.state == CaptureState::Capturing) return GetPlayerTeamIdx(frame, point.capturingPlayer) == _team;
    // In the remaining states the team isn't asked for. The state is compared again because the
    // event's newState may be out of date.
    return point.state == _state;
  }

  CaptureState _state{};
  CapturePointId _point{};
  int _team = 0;
};

class ResourcePackStateChangedTrigger final : public GameTriggerOf<EventOnResourcePackagePointStatusChanged> {
 public:
  void Visit(Fields& fields) override {
    GameTrigger::Visit(fields);
    fields("State", _state);
    fields("Tag", _tag);
  }

 protected:
  // Compares the state that the point has in the frame, not one from the event, so a point that
  // has moved on since no longer matches. An empty _tag takes any point.
  bool CheckEventParameters(const EventOnResourcePackagePointStatusChanged& event) override {
    const auto* const frame = VerifiedFrame();
    const auto* const point = frame ? frame->Get<ResourcePackagePoint>(event.entityRef) : nullptr;
    return point && point->state == _state &&
           (_tag.empty() || TriggersHelper::GetTutorialTag(*frame, event.entityRef) == _tag);
  }

 private:
  ResourcePackagePointState _state{};
  std::string _tag;
};

template <class Event>
class BuildingTrigger : public GameTriggerOf<Event> {
 public:
  void Visit(Fields& fields) override {
    GameTrigger::Visit(fields);
    // The record is visited whole, so a specialisation can be asked for here, unlike in
    // BuildingSelectionChangedTrigger.
    fields("_data", _data);
  }

 protected:
  // Buildings of other players don't count, whatever their type or place.
  bool CheckEventParameters(const Event& event) override {
    const auto* const frame = VerifiedFrame();
    return frame && IsLocalPlayer(event.player) && Fits(*frame, event.building);
  }
  // Lets derived triggers put the same question to a building they found themselves, as _data is
  // private.
  bool Fits(const lockstep::Frame& frame, EntityRef building) const {
    return _data.IsConstructionValid(frame, building);
  }

 private:
  BuildingTriggerData _data;
};
class BuidlingBuiltTrigger final : public BuildingTrigger<EventOnBuildingBuilt>, public ILastingTrigger {
 public:
  bool IsSoAlready() const override {
    const auto* const frame = VerifiedFrame();
    if (!frame) return false;
    // Repeats the event's conditions on the frame: the owner comes from PlayerComponent, and
    // isBuilt keeps out buildings that are still going up.
    for (auto [entity, building, player] : frame->Filter<Building, PlayerComponent>())
      if (building.isBuilt && IsLocalPlayer(player.value) && Fits(*frame, entity)) return true;
    return false;
  }
};
class BuidlingReconstructionFinishedTrigger final : public BuildingTrigger<EventOnBuildingReconstructionFinished> {};

// The squad is inside a circle: that of the object, when there is one. It may stand there already.
class SquadInZoneTrigger final : public GameTriggerOf<EventSquadMovedTriggerEvent> {
 public:
  void Visit(Fields& fields) override {
    GameTrigger::Visit(fields);
    fields("TargetObject", _targetObject);
    fields("Position", _position);
    fields("Radius", _radius);
    fields("Tag", _tag);
  }

 protected:
  bool CheckEventParameters(const EventSquadMovedTriggerEvent& event) override {
    // Has to come before the distance is taken, as it may replace _position and _radius.
    FindZone();
    const Vector2 position{lockstep::ToFloat(event.position.x), lockstep::ToFloat(event.position.z)};
    // The zone is flat: the y of these vectors holds the world's z, and height is ignored. Squares
    // are compared, which saves the root, and the edge belongs to the zone: 3 and 4 away with a
    // radius of 5 gives 25 <= 25.
    const auto way = position - _position;
    return event.squadTag == _tag && way.x * way.x + way.y * way.y <= _radius * _radius;
  }
  // A squad that already stands still sends no move, so one is made up from its present position.
  // The first squad with the tag is taken wherever it is; the distance is left to
  // CheckEventParameters.
  std::optional<EventSquadMovedTriggerEvent> GenerateTypedEventOnStart() override {
    const auto* const frame = VerifiedFrame();
    if (!frame) return std::nullopt;
    for (auto [entity, squad, tag, transform] : frame->Filter<Squad, TutorialStringTag, lockstep::Transform3D>())
      if (tag.tag == _tag) {
        EventSquadMovedTriggerEvent event;
        event.position = transform.position;
        event.squadTag = tag.tag;
        return event;
      }
    return std::nullopt;
  }

 private:
  void FindZone() {
    // The flag is set before anything can fail, so the object is looked at once and its later
    // moves aren't followed. Without an object, or without a renderer on it, the Position and
    // Radius from the data stay in force.
    if (std::exchange(_isZoneKnown, true) || !_targetObject) return;
    const auto renderer = _targetObject->GetComponent<ObjectRenderer>();
    if (!renderer) return LoggerOf<SquadInZoneTrigger>().Error("Can't get Renderer from object for bounds");
    const auto place = _targetObject->GetTransform()->Position();
    // The extents are half sizes. The circle fits inside the shorter side: extents of 3 and 5 give
    // sizes of 6 and 10, and a radius of 3.
    const auto size = renderer->WorldBounds().extents * 2;
    _position = {place.x, place.z};
    _radius = std::min(size.x, size.z) / 2;
  }

  Ref<GameObject> _targetObject;
  Vector2 _position;
  float _radius = 0;
  std::string _tag;
  bool _isZoneKnown = false;
};

// Passes the events on unchanged.
class Activators final : public Object {
 public:
  void Enable() {
    // The input service may be missing; the session's events are then still subscribed.
    if (const auto input = FindService<battle::IBattleInput>()) {
      input->Subscribe<battle::SquadSelectionChangedEvent>(this, &Activators::Pass<battle::SquadSelectionChangedEvent>);
      input->Subscribe<battle::BuildingSelectionChangedEvent>(this,
                                                              &Activators::Pass<battle::BuildingSelectionChangedEvent>);
      input->Subscribe<battle::RepairToEvent>(this, &Activators::Pass<battle::RepairToEvent>);
    }
    // An event type left out of this list doesn't reach the triggers through this class.
    Hear<EventOnCapturePointStatusChanged, EventOnSquadCreated, EventOnPlayerTierUp, EventOnBuildingBuilt,
         EventOnBuildingReconstructionFinished, EventOnDamage, EventSquadMovedTriggerEvent,
         EventSquadDestroyedTriggerEvent, EventOnSquadCoverIn, EventOnSquadCoverOut, EventOnSquadHealed,
         EventOnResourcePackagePointStatusChanged, EventOnSquadDamaged, EventOnHeal, EventOnPlayerSurrendered>();
  }
  // Undoes both halves of Enable: the session's events hang on the kept Subscription objects, the
  // input's on this object as listener.
  void Disable() {
    _battleEvents.clear();
    if (const auto input = FindService<battle::IBattleInput>()) input->UnsubscribeListener(this);
  }

 private:
  template <class Event>
  void Pass(const Event& event) {
    GameTriggersManager::Fire(event);
  }
  template <class... Events>
  void Hear() {
    // The fold makes one subscription for each type in the list, in the order given.
    auto& events = *lockstep::SessionRunner::Events();
    (_battleEvents.push_back(
         events.Subscribe<Events>(std::function<void(const Events&)>(&GameTriggersManager::Fire<Events>))),
     ...);
  }

  std::vector<Subscription> _battleEvents;
};

}  // namespace

// The pointer leads into the running session, so callers fetch it anew for each check and don't
// keep it.
const Frame* VerifiedFrame() {
  const auto* const game = RunningGame();
  return game ? &game->VerifiedFrame() : nullptr;
}

// Two filters in turn, each skipped when its field is unset; with both unset, any entity passes.
// The specialisation is compared only within a named type.
bool BuildingTriggerData::IsConstructionValid(const lockstep::Frame& frame, lockstep::EntityRef entity) const {
  // The type has to be written with its namespace, because the member of the same name hides it
  // here.
  if (ConstructionType != simulation::ConstructionType{}) {
    const auto* const building = frame.Get<Building>(entity);
    const auto* const data = building ? frame.Find(building->assetConf) : nullptr;
    if (!data || data->buildingType != ConstructionType) return false;
    if (SpecializationType && SpecializationType != building->assetConf) return false;
  }
  if (CapturePointId == simulation::CapturePointId::none) return true;
  // The site refers to its building and not the other way round, so the sites are searched. The
  // first that holds the building decides, and a building on no site fails.
  for (auto [site, point] : frame.Filter<ConstructionPoint>())
    if (point.construction == entity) return point.capturePointId == CapturePointId;
  return false;
}

void BuildingTriggerData::Visit(Fields& fields) {
  fields("ConstructionType", ConstructionType);
  fields("CapturePointId", CapturePointId);
  fields("SpecializationType", SpecializationType);
}

bool SquadSpawnedTrigger::CheckEventParameters(const EventOnSquadCreated& event) {
  const auto* const frame = VerifiedFrame();
  // Covers two cases at once: without a battle the result is false, and with a battle but no
  // squadRef any new squad matches.
  if (!frame || !squadRef) return frame != nullptr;
  const auto* const squad = frame->Get<Squad>(event.entityRef);
  return squad && squad->assetConf == squadRef;
}

void SquadSpawnedTrigger::Visit(Fields& fields) {
  GameTrigger::Visit(fields);
  fields("squadRef", squadRef);
}

void ButtonClickedTrigger::Visit(Fields& fields) {
  GameTrigger::Visit(fields);
  fields("ElementId", ElementId);
}

void AllTriggerActivators::OnWake() {
  // The lambda keeps a reference to the object, which therefore lives until OnDestroy ends the
  // subscription and Disable has run.
  const auto activators = New<Activators>();
  activators->Enable();
  _activators = Subscription([activators] { activators->Disable(); });
}

void RegisterTriggers() {
  ComponentClasses::Register<AllTriggerActivators>();
  // Graphs name their triggers in data, so a new trigger class needs its entry here as well.
  graph::ClassesOf<GameTrigger>::Register<
      ButtonClickedTrigger, AttackSquadTrigger, SquadSelectedTrigger, ButtonRepairClickedTrigger,
      BuildingSelectionChangedTrigger, ConstructionPointIsSelectedTrigger, NewUnitWindowClosedTrigger,
      DrawRewardCollectedTrigger, RetreatedCommandExecutionStartedTrigger, LootboxRewardsStateChangedTrigger,
      PlayerSurrenderedTrigger, TierUpgradedTrigger, SquadSpawnedTrigger, SquadDestroyedTrigger, SquadDamagedTrigger,
      SquadHealingTrigger, SquadHealedTrigger, SquadCoverInTrigger, SquadCoverOutTrigger, UnitDamagedTrigger,
      BuildingDamagedTrigger, CapturePointStateChangedTrigger, ResourcePackStateChangedTrigger, BuidlingBuiltTrigger,
      BuidlingReconstructionFinishedTrigger, SquadInZoneTrigger>();
}

}  // namespace game::tutorial
