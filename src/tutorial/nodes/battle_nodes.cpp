// Nodes that script the battlefield: they send the scenario's commands and read the battle's last tick.
#include <algorithm>
#include <array>
#include <span>

#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/battle_objects_container.h"
#include "battle/input/input_controller.h"
#include "battle/views/squad_view.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "platform/lockstep/session.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/conversions.h"
#include "services/guidance/tutorial_facade.h"
#include "simulation/buildings/building.h"
#include "simulation/economy/commands.h"
#include "simulation/economy/resource_system.h"
#include "simulation/scenario/commands.h"
#include "simulation/scenario/tags.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"
#include "telemetry/analytics/zell_analytics.h"
#include "tutorial/nodes/node_bases.h"
#include "tutorial/triggers/battle_triggers.h"

namespace game::tutorial {
namespace {

using lockstep::ToFP;
using simulation::BattleResourceType;
using simulation::EventOnSquadCreated;
using simulation::Squad;
using simulation::TutorialStringTag;

// Only sends a command, whose fields are its settings.
template <class Command, auto VisitFields>
class CommandNode final : public FlowNode {
 public:
  // The fields are bound straight to the members of _command, so Run sends exactly what the graph
  // filled in. VisitFields is a template argument, so each pairing of a command with a visitor
  // becomes a node class of its own.
  void Visit(Fields& fields) override { VisitFields(fields, _command); }

 protected:
  void Run() override { SendToBattle(_command); }

 private:
  Command _command;
};

// Activates a spawn point and holds the flow until a squad carrying the same tag has been created.
// The command only asks for the spawn; the wait is ended by the creation event, not by the
// sending.
class SpawnUnit final : public WaitingNode {
 public:
  void Visit(Fields& fields) override { fields("_tag", _tag); }

 protected:
  Task<> Run(CancellationToken token) override {
    const auto trigger = New<SquadSpawnedTrigger>();
    // The flag is shared by the event handler and the wait condition, so neither of them refers to
    // a local of this coroutine.
    const auto isThere = std::make_shared<bool>(false);
    trigger->AddTypedCallbackHandler([isThere, tag = _tag](const EventOnSquadCreated& event) {
      // The event names the squad only by its entity, so the tag is looked up in the verified
      // frame of the event's session. An event without a session, or a squad without a tag, leaves
      // this null and the wait goes on.
      const auto* const own =
          event.session ? event.session->VerifiedFrame().Get<TutorialStringTag>(event.entityRef) : nullptr;
      if (own && own->tag == tag) *isThere = true;
    });
    // The trigger has to be listening before the command goes out, or a squad created promptly
    // could be missed and the flow would wait on.
    GameTriggersManager::Subscribe(trigger);
    // Held by a local, so the trigger is unsubscribed however the wait ends, be it by the squad's
    // arrival or by cancellation.
    const Subscription end([trigger] { GameTriggersManager::Unsubscribe(*trigger); });
    LoggerOf<SpawnUnit>().Information("Activating unit spawn point with tag {0}", _tag);
    simulation::ActivateUnitSpawnPointCommand command;
    command.Tag = _tag;
    SendToBattle(command);
    co_await WaitUntil([isThere] { return *isThere; }, std::move(token));
  }

 private:
  std::string _tag;
};

// Tags a squad after it was created, taking the squad from the event's data. That data is a
// std::any, the same type that GameTriggerEvent puts out as TriggerData.
class SetTagForSpawnedSquad final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("Tag", _tag);
    fields("TriggerData", _event);
  }

 protected:
  void Run() override {
    // This copy must outlive the pointer below, because any_cast on a pointer returns an address
    // inside the std::any.
    const auto value = _event.Get();
    // The pointer form of any_cast gives null instead of throwing when the data is empty or of
    // another type. Only EventOnSquadCreated itself passes; the other squad events end in the
    // error below.
    const auto* const event = std::any_cast<EventOnSquadCreated>(&value);
    if (_tag.Get().empty()) return LoggerOf<SetTagForSpawnedSquad>().Error("Tag is null or empty");
    if (!event) return LoggerOf<SetTagForSpawnedSquad>().Error("Trigger data is null");
    simulation::AddTagToSquadCommand command;
    command.Tag = _tag.Get();
    command.SquadRef = event->entityRef;
    SendToBattle(command);
  }

 private:
  Input<std::string> _tag;
  Input<std::any> _event;
};

class AddResourcesNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("ResourceType", _type);
    fields("Amount", _command.amount);
  }

 protected:
  void Run() override {
    // The command carries the type as a plain number, so the enum set in the graph is converted
    // just before sending. The amount needs no such step, since it is bound to the command
    // directly.
    _command.resourceType = static_cast<std::int32_t>(_type);
    SendToBattle(_command);
  }

 private:
  BattleResourceType _type{};
  simulation::TutorialAddResourceCommand _command;
};

// Reads how much of a resource the first local player has. The output is built on a function that
// calls Read, so the node stores no number of its own.
class GetResourcesNode final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("ResourceType", _type);
    fields("Amount", _amount);
  }

 private:
  // For team points this is how many his units take up, not how many are left.
  int Read() const {
    const auto* const game = views::RunningGame();
    // Without a running battle there is no frame to read, and the answer is 0 rather than an
    // error.
    if (!game) return 0;
    const auto player = game->LocalPlayers().at(0);
    // Team points come from a calculation of their own, the other types from the player's stock.
    // The stock is cut off at zero, so a reading of -1 comes out as 0 and one of 30 stays 30.
    return _type == BattleResourceType::Teampoints
               ? simulation::GetCurrentTeamPointsAmount(game->VerifiedFrame(), player)
               : std::max(simulation::GetBattleResource(game->VerifiedFrame(), player, _type), 0);
  }

  BattleResourceType _type{};
  Output<int> _amount{[this] { return Read(); }};
};

// Activates a tagged spawn point for a resource package. All of its settings are inputs read in
// Run, so the command holds the values of that moment.
class ActiveResourceDropPointNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("Tag", _tag);
    fields("UseCustomConquerParams", _usesCustomSpeeds);
    fields("CaptureSpeed", _captureSpeed);
    fields("RecoverSpeed", _recoverSpeed);
    fields("InvadeSpeed", _invadeSpeed);
    fields("Amount", _amount);
  }

 protected:
  void Run() override {
    simulation::ActivateCustomResourcePackageSpawnPoint command;
    command.Tag = _tag.Get();
    command.Supply = _amount.Get();
    command.UseCustomConquerParams = _usesCustomSpeeds.Get();
    // The speeds are edited as floats, while the command takes the simulation's fixed-point
    // numbers. They are sent even when custom parameters are off; the flag above travels with
    // them.
    command.CaptureSpeed = ToFP(_captureSpeed.Get());
    command.RecoverSpeed = ToFP(_recoverSpeed.Get());
    command.InvadeSpeed = ToFP(_invadeSpeed.Get());
    SendToBattle(command);
  }

 private:
  Input<std::string> _tag;
  Input<bool> _usesCustomSpeeds;
  Input<float> _captureSpeed;
  Input<float> _recoverSpeed;
  Input<float> _invadeSpeed;
  Input<int> _amount;
};

class MoveTaggedUnitToPosition final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("_tag", _tag);
    fields("TargetObject", _target);
  }

 protected:
  void Run() override {
    const auto target = _target.Get();
    if (!target) return LoggerOf<MoveTaggedUnitToPosition>().Error("The target object is null");
    simulation::MoveSquadWithTagCommand command;
    command.Tag = _tag;
    // The target's position is taken once, here. If the object moves afterwards, the squad's order
    // does not follow it until the node runs again.
    command.Target = lockstep::ToFPVector3(target->GetTransform()->Position());
    SendToBattle(command);
  }

 private:
  std::string _tag;
  Input<Ref<GameObject>> _target;
};

// Disbands all squads that carry the tag in the current verified frame, with a single command.
class DisbandSquad final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("Tag", _tag); }

 protected:
  void Run() override {
    const auto tag = _tag.Get();
    // An empty tag is treated like a missing battle, so that both leave by the same return.
    // Otherwise an empty input would pick out squads whose tag component holds an empty string.
    const auto* const frame = tag.empty() ? nullptr : VerifiedFrame();
    if (!frame) return;
    simulation::DisbandCommand command;
    // The filter yields only entities that have both components, so a squad without a tag
    // component is never compared. Entities are gathered first and sent together.
    for (auto [entity, squad, own] : frame->Filter<Squad, TutorialStringTag>())
      if (own.tag == tag) command.selected.push_back(entity);
    SendToBattle(command);
  }

 private:
  Input<std::string> _tag;
};

// Sets the threshold on the units of a tagged squad. The command lists the unit entities, not the
// squad's own entity.
class SetInvulnerabilityHpThreshold final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("_tag", _tag);
    fields("_threshold", _threshold);
  }

 protected:
  void Run() override {
    const auto squad = FindSquad(_tag);
    if (!squad) return LoggerOf<SetInvulnerabilityHpThreshold>().Error("No entities found for tag '{0}'", _tag);
    const auto* const frame = VerifiedFrame();
    // The squad keeps only a reference to its list of units, and the list itself lives in the
    // frame. It must be resolved against the same frame the squad was read from, and is then
    // copied into the command.
    const auto units = frame->Resolve(frame->Get<Squad>(squad)->units);
    simulation::SetInvulnerabilityThresholdCommand command;
    command.Entities.assign(units.begin(), units.end());
    command.HpRatio = ToFP(_threshold);
    SendToBattle(command);
  }

 private:
  std::string _tag;
  float _threshold = 0;
};

// The counterpart for buildings: it looks for a building that satisfies the settings in _building
// and sends the same kind of command for that one entity.
class SetBuildingInvulnerabilityHpThreshold final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("BuildingData", _building);
    fields("Threshold", _threshold);
  }

 protected:
  void Run() override {
    const auto* const frame = VerifiedFrame();
    if (!frame) return;
    for (auto [entity, building] : frame->Filter<simulation::Building>()) {
      // BuildingTriggerData makes the choice, so this node has no matching rules of its own.
      if (!_building.IsConstructionValid(*frame, entity)) continue;
      simulation::SetInvulnerabilityThresholdCommand command;
      command.Entities = {entity};
      command.HpRatio = ToFP(_threshold);
      // Returning here ends the search. If two buildings match, only the first in the filter's
      // order gets the threshold; if none does, nothing is sent.
      return SendToBattle(command);
    }
  }

 private:
  BuildingTriggerData _building;
  float _threshold = 0;
};

class SetScoresNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("_teamIndex", _team);
    fields("_scores", _scores);
  }

 protected:
  void Run() override {
    simulation::SetScoresCommand command;
    command.TeamIndex = _team.Get();
    command.Scores = _scores.Get();
    SendToBattle(command);
  }

 private:
  Input<std::uint8_t> _team;
  Input<int> _scores;
};

// As if the player had done it himself, unless just these squads are selected already. Each of its inputs names a tag;
// an empty one means the squads without any.
class SelectSquadsNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    constexpr const char* kNames[] = {"0", "1", "2", "3", "4", "5", "6", "7", "8", "9"};
    // The number of inputs has to be visited before the tags, because Count reads it in the loop
    // below. With 3, the ports "0", "1" and "2" are visited.
    fields("InputControl", _inputControl);
    for (std::size_t i = 0; i < Count(); ++i) fields(kNames[i], _tags[i]);
  }

 protected:
  void Run() override {
    const auto input = input::InputController::Find();
    const auto objects = FindService<battle::BattleObjectsContainer>();
    // The views come from one object and the selection from another, so both must be present
    // before anything is compared.
    if (!input || !objects) return;
    input::SelectSquadsInputCommand command;
    // A squad is taken once if its tag equals any of the inputs in use, even when two inputs name
    // the same tag. Inputs past Count are left out, so their empty tags don't match untagged
    // squads.
    for (const auto& squad : objects->SquadViews())
      if (std::ranges::any_of(std::span(_tags).first(Count()),
                              [&](const auto& tag) { return tag.Get() == squad->TutorialTag(); }))
        command.views.push_back(squad);
    // The comparison ignores order: squads A and B count as selected already if the controller
    // lists them as B and A. In that case no command is executed.
    if (!std::ranges::is_permutation(command.views, input->SelectedSquads())) input->ExecuteCommand(command);
  }

 private:
  // Keeps the number within the size of _tags whatever the graph says: 0 becomes 1 and 12 becomes
  // 10. Visiting and running both rely on it to stay inside the array.
  std::size_t Count() const { return static_cast<std::size_t>(std::clamp(_inputControl, 1, 10)); }

  int _inputControl = 1;
  std::array<Input<std::string>, 10> _tags;
};

// Does nothing when there is no input controller. It is a plain function because Does makes a node
// of it at registration.
void DeselectAll() {
  if (const auto input = input::InputController::Find()) input->ExecuteCommand(input::DeselectAllInputCommand());
}

// A std::any can be cast only to the exact type it holds, not to a base class, so each listed type
// is tried in turn and a hit is converted to SquadEvent. The first hit is kept, and null means
// none fitted. The result points into the given std::any and is valid only as long as that is.
template <class... TEvents>
const simulation::SquadEvent* FirstOf(const std::any& event) {
  const simulation::SquadEvent* found = nullptr;
  ((found = found ? found : std::any_cast<TEvents>(&event)), ...);
  return found;
}

// The list decides which events GetSquadTier understands. A squad event that is not in it yields
// null here, and so tier 0 there.
const simulation::SquadEvent* AsSquadEvent(const std::any& event) {
  using namespace simulation;  // NOLINT: its events
  return FirstOf<EventOnSquadCreated, EventOnSquadDeath, EventOnSquadDisband, EventOnSquadHealNotEnoughTeamPoints,
                 EventOnSquadHealed, EventOnSquadReinforce, EventOnSquadDamaged, EventOnSquadDetected,
                 EventOnSquadCoverIn, EventOnSquadCoverOut>(event);
}

class GetSquadTier final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("EventData", _event);
    fields("Tier", _tier);
  }

 private:
  Input<std::any> _event;
  Output<int> _tier{[this] {
    // Kept in a local because the event pointer below points into it.
    const auto value = _event.Get();
    const auto* const event = AsSquadEvent(value);
    const auto* const squad =
        event && event->session ? event->session->VerifiedFrame().Get<Squad>(event->entityRef) : nullptr;
    // The tier is read from the session's verified frame when the output is evaluated, not from
    // the event. 0 stands for data of another type, an event without a session, or an entity with
    // no squad in that frame.
    return squad ? squad->tier : 0;
  }};
};

// Gives the position of a tagged squad in the simulation, converted for the scene. The zero vector
// is returned when no squad has the tag or the squad has no transform.
class GetUnitPositionUnit final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("SquadTag", _tag);
    fields("SquadPosition", _position);
  }

 private:
  Input<std::string> _tag;
  Output<Vector3> _position{[this] {
    const auto squad = FindSquad(_tag.Get());
    const auto* const transform = squad ? VerifiedFrame()->Get<lockstep::Transform3D>(squad) : nullptr;
    return transform ? views::ToVector3(transform->position) : Vector3();
  }};
};

// Reports a tutorial step as completed, either for a battle or for the tutorial outside it. The
// same node serves both kinds of graph, and Run tells them apart.
class SendBattleAnalyticsNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("_stepName", _stepName); }

 protected:
  void Run() override {
    const auto step = _stepName.Get();
    std::shared_ptr<battle::IBattleModeProvider> battle;
    // A registered battle mode provider means a battle is on, and the step is then reported with
    // the battle's number and id. The return keeps it from being reported a second time below.
    if (BattleServices::TryGet(battle)) {
      ZellAnalytics::NewTutorialProgress(step, battle->TutorialBattleNumber, battle->TutorialBattleId,
                                         TutorialProgressState::Completed);
      return LoggerOf<SendBattleAnalyticsNode>().Information("Chapter tutorial progress: {0}", step);
    }
    // Reached only without a battle, when the step is reported under the id of the current
    // tutorial instead.
    const auto current = GlobalServices::Get<IMetaTutorialController>()->CurrentTutorialId();
    ZellAnalytics::TutorialProgress(step, current, TutorialProgressState::Completed);
    LoggerOf<SendBattleAnalyticsNode>().Information("Meta tutorial progress: {0}. Current tutorial {1} ", step,
                                                    current);
  }

 private:
  Input<std::string> _stepName{"start"};
};

}  // namespace

// The node classes above are local to their namespace, so this function is what makes them known
// to the rest of the program.
void RegisterBattleNodes() {
  ClassesOf<Node>::Register<SpawnUnit, SetTagForSpawnedSquad, AddResourcesNode, GetResourcesNode,
                            ActiveResourceDropPointNode, MoveTaggedUnitToPosition, DisbandSquad,
                            SetInvulnerabilityHpThreshold, SetBuildingInvulnerabilityHpThreshold, SetScoresNode,
                            SelectSquadsNode, GetSquadTier, GetUnitPositionUnit, SendBattleAnalyticsNode>();
  ClassesOf<Node>::RegisterAs<Does<&DeselectAll>>("DeselectAllNode");

  using namespace simulation;  // NOLINT: its commands
  // Classes made from templates are registered under a name spelled out here. The strings in the
  // visitor are the field names on the graph's side, and each is tied to a member of the command.
  ClassesOf<Node>::RegisterAs<CommandNode<SetDamagerTagRestrictionCommand, [](Fields& fields, auto& command) {
    fields("_target", command.TargetTag);
    fields("_whoCanDamage", command.DamagerTag);
  }>>("SetWhoCanDamage");
  ClassesOf<Node>::RegisterAs<CommandNode<AttackUnitWithTag, [](Fields& fields, auto& command) {
    fields("_tag", command.Tag);
    fields("_enemyTag", command.EnemyTag);
  }>>("AttackTaggedUnit");
  // Shared by the two commands below, which both have a Tag. It is constexpr so that it can be
  // passed as a template argument.
  constexpr auto visitTag = [](Fields& fields, auto& command) { fields("_tag", command.Tag); };
  ClassesOf<Node>::RegisterAs<CommandNode<ActivateDetectionPropsSpawnPointCommand, visitTag>>(
      "SpawnDetectionPropsNode");
  ClassesOf<Node>::RegisterAs<CommandNode<DestroyDetectionPropsCommand, visitTag>>("DestroyDetectionPropsNode");
}

}  // namespace game::tutorial
