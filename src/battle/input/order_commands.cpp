// The commands that send something to the simulation.
#include <algorithm>
#include <array>

#include "battle/input/input_commands.h"
#include "battle/input/input_components.h"
#include "battle/input/input_helper.h"
#include "battle/input/raise.h"
#include "battle/views/building_view.h"
#include "battle/views/cover_view.h"
#include "battle/views/select_view.h"
#include "battle/views/squad_view.h"
#include "battle/views/unit_view.h"
#include "framework/scene/scene_extensions.h"
#include "framework/ui/ui_element_id.h"
#include "meta/needs/need_event_sender.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/world/collider.h"
#include "services/guidance/game_triggers.h"
#include "simulation/combat/commands.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/commands.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/need.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/unit.h"
#include "telemetry/analytics/battle_analytics.h"

namespace game::input {
namespace {

using battle::AttackType;
using lockstep::EntityRef;
using simulation::NeedType;

Vector3 PositionOf(const Component& view) { return view.GetTransform()->Position(); }

// There is no game for a moment while a battle reconnects.
void Send(const lockstep::Command& command) {
  // A command raised in that gap is dropped, not queued, and the caller gets no sign of it.
  if (const auto runner = lockstep::SessionRunner::Default(); runner && runner->IsRunning())
    runner->Game().SendCommand(command);
}

// Returns false, and sends nothing, when no squad is selected. Otherwise the selection has a first squad.
bool SendToSelection(InputComponents& input, simulation::AbstractUnitsCommand&& order) {
  // Fills the selection into the caller's order, so fields such as unitRef must be set before the
  // call. The result tells whether squads were selected, not whether a running game took the
  // command.
  order.selected = input.selector.SelectedSquadRefs();
  if (!order.selected.empty()) Send(order);
  return !order.selected.empty();
}

void AnnounceAttack(InputComponents& input, const Vector3& point, AttackType type) {
  Raise<battle::AttackedEvent>(input.dispatcher, [&](auto& event) {
    event.point = point;
    event.type = type;
  });
}

// Shared path of the unit, building and cover attacks. With an empty selection it returns false
// before any mark, state change or event, so callers can hang their own follow-ups on the result.
// The target may differ from the marked view, and marked may be null.
bool Attack(InputComponents& input, EntityRef target, Ref<views::SelectView> marked, const Vector3& point,
            AttackType type) {
  simulation::AttackUnit order;
  order.unitRef = target;
  if (!SendToSelection(input, std::move(order))) return false;
  // FirstSelectedSquad() relies on the check above, which has shown that the selection isn't
  // empty.
  input.selector.FirstSelectedSquad()->OnAttack();
  if (marked) marked->ShowAttackMark();
  input.stateChanger.ChangeState(InputState::Default);
  AnnounceAttack(input, point, type);
  return true;
}

// The ray starts one kVectorUp above the point, so ground level with the point is still met. Hits
// without the Ground tag are passed over, and the point comes back unchanged if none of the hits
// in the buffer has it.
Vector3 GroundBelow(const Vector3& point) {
  std::array<RaycastHit, 10> buffer;
  for (const auto& hit : Raycasts::All({point + kVectorUp, -kVectorUp}, buffer))
    if (hit.collider->GetGameObject()->Tag == TagName::Ground.Value) return hit.point;
  return point;
}

}  // namespace

void MoveToInputCommand::Execute(InputComponents& input) const {
  const bool isDoubleTapOnly = InputHelper::HasTapMode(TapModeType::DoubleTapOnly);
  if (input.selector.SelectedSquadRefs().empty() || (isDoubleTapOnly && !doubleClick)) return;
  // A double tap flips the mode: normally one tap moves and two allow attack, while Inverted swaps
  // them. Under DoubleTapOnly the second tap is needed just to move, so it flips nothing, and
  // attackAllowed is then simply whether Inverted is set.
  const bool attackAllowed = InputHelper::HasTapMode(TapModeType::Inverted) != (doubleClick && !isDoubleTapOnly);
  if (!input.blocker.AllowsMoveTo(point, attackAllowed ? MoveMode::Attack : MoveMode::Move)) return;

  simulation::MoveCommand order;
  order.target = lockstep::ToFPVector3(point);
  order.lookDirection = lockstep::ToFPVector3(direction);
  order.attackAllowed = attackAllowed;
  // Squads already in the tapped cover are left out, which is why the list is built here and not
  // by SendToSelection. Without a cover the whole selection goes.
  for (const auto squad : input.selector.SelectedSquads())
    if (!cover || !squad->IsInCover(cover)) order.selected.push_back(squad->Entity());
  Send(order);
  // Stops at the first squad whose OnMove() returns true, so the squads after it aren't asked.
  for (const auto squad : input.selector.SelectedSquads())
    if (squad->OnMove()) break;
  Raise<battle::MoveToEvent>(input.dispatcher, [&](auto& event) {
    event.point = point;
    event.attackAllowed = attackAllowed;
  });
  if (attackAllowed) InputHelper::SendButtonClicked(UIElementId::MoveWithAttack);
}

void AttackUnitInputCommand::Execute(InputComponents& input) const {
  if (!input.blocker.allowSquadSelectionEnemyPredicate.Invoke() || !unit || !unit->IsVisibleOnMap()) return;
  const auto& frame = unit->Game()->PredictedFrame();
  const auto* const target = frame.Get<simulation::Unit>(unit->Entity());
  // An entity without a Unit in the predicted frame, or one whose squad is still to appear, can't
  // be made a target.
  if (!target || frame.Has<simulation::DelayedAppearingSquad>(target->squad)) return;

  if (const auto* const coverable = frame.Get<simulation::Coverable>(target->squad);
      coverable && coverable->isInCover) {
    // A squad in cover is attacked through its cover: the order names the cover entity, but the
    // mark and the event position stay on the tapped unit. Returning here also skips the unit
    // event, trigger and need event below.
    Attack(input, coverable->cover, unit->GetSelectView(), PositionOf(*unit), AttackType::Cover);
    return;
  }
  if (!Attack(input, unit->Entity(), unit->GetSelectView(), PositionOf(*unit), AttackType::Unit)) return;
  Raise<battle::UnitAttackedEvent>(input.dispatcher, [this](auto& event) { event.view = unit; });
  // A unit may have no squad; the event above is still raised then, but the trigger and need event
  // are not.
  if (const auto squad = unit->TryGetSquad()) {
    GameTriggersManager::Fire(AttackSquadInputEvent{squad});
    NeedEventSender::SendNeedEvent(NeedType::SquadSelected, NeedParam{.value = static_cast<int>(unit->UnitType()),
                                                                      .entityRef = squad->Entity(),
                                                                      .playerRef = unit->GetPlayerNumber()});
  }
}

// The announced point is the one given to the command, not the building's own position.
void AttackBuildingInputCommand::Execute(InputComponents& input) const {
  if (building->IsVisibleOnMap())
    Attack(input, building->Entity(), building->GetSelectView(), point, AttackType::Building);
}

void AttackCoverInputCommand::Execute(InputComponents& input) const {
  Attack(input, coverView->Entity(), coverView->GetSelectView(), point, AttackType::Cover);
}

// Doesn't go through Attack() because the order holds an area instead of an entity, and there is
// no view to mark.
void AttackOnAreaInputCommand::Execute(InputComponents& input) const {
  simulation::AttackOnArea order;
  order.area = lockstep::ToFPVector3(point);
  if (!SendToSelection(input, std::move(order))) return;
  input.selector.FirstSelectedSquad()->OnAttack();
  input.stateChanger.ChangeState(InputState::Default);
  input.selector.DeselectBuilding();
  // The order keeps the point as given; just the announcement is brought down to the ground.
  AnnounceAttack(input, GroundBelow(point), AttackType::Area);
}

void InCoverInputCommand::Execute(InputComponents& input) const {
  const auto* const cover = coverView->Read<simulation::Cover>();
  if (!cover) return;
  const auto& frame = coverView->Game()->VerifiedFrame();
  const bool isSoftTutorial =
      frame.Setup<simulation::RuntimeConfig>().currentTutorialId == static_cast<int>(simulation::TutorialId::FTUE2);
  const auto house = coverView->As<views::CoverView>();
  // Full means the count has reached capacity: with a capacity of 4, 3 leaves room and 4 doesn't.
  // A house that hides enemies is never treated as full here, so the order goes out whatever the
  // count.
  const bool isFull = !(house && house->HidesEnemies()) && frame.Resolve(cover->squad).Count() >= cover->squadCapacity;
  if (isSoftTutorial || isFull) return;

  simulation::InCoverCommand order;
  order.coverEntity = coverView->Entity();
  if (!SendToSelection(input, std::move(order))) return;
  Raise<battle::CoverToEvent>(input.dispatcher, [this](auto& event) { event.point = PositionOf(*coverView); });
  coverView->TrySelect(false);
}

// The result is ignored since nothing follows the order; an empty selection sends nothing.
void OutOfCoverInputCommand::Execute(InputComponents& input) const {
  SendToSelection(input, simulation::OutOfCoverCommand());
}

void RepairUnitInputCommand::Execute(InputComponents& input) const {
  simulation::RepairSquad order;
  order.targetRef = target->Entity();
  if (!SendToSelection(input, std::move(order))) return;
  Raise<battle::RepairToEvent>(input.dispatcher, [this](auto& event) {
    event.Target = target;
    event.point = PositionOf(*target);
  });
}

void RetreatInputCommand::Execute(InputComponents& input) const {
  if (!SendToSelection(input, simulation::RetreatCommand())) return;
  input.selector.FirstSelectedSquad()->OnRetreatByCommand();
  input.stateChanger.ChangeState(InputState::Default);
  // Reached only with a selection, so a retreat press with no squads selected isn't counted.
  ++BattleAnalytics::BattleStats().buttonClicked.retreat;
}

void StopSquadsInputCommand::Execute(InputComponents& input) const {
  if (!SendToSelection(input, simulation::StopCommand())) return;
  input.selector.FirstSelectedSquad()->OnStopByCommand();
  input.stateChanger.ChangeState(InputState::Default);
}

void DisbandSquadsInputCommand::Execute(InputComponents& input) const {
  if (!SendToSelection(input, simulation::DisbandCommand())) return;
  // Must come before DeselectAllUnits(), as it needs the first squad of the selection that call
  // clears.
  input.selector.FirstSelectedSquad()->OnDisbandByCommand();
  input.groupDispatcher.SelectGroup(GroupDispatcher::kNoGroup);
  input.selector.DeselectAllUnits();
}

// The order carries the wanted deployed value, one for the whole selection, rather than asking
// each squad to toggle.
void SwitchDeploymentModeInputCommand::Execute(InputComponents& input) const {
  simulation::SwitchDeploymentModeCommand order;
  order.deployed = deployed;
  SendToSelection(input, std::move(order));
}

// Doesn't depend on the selection, so it uses Send() directly. The click is reported even if no
// game is running to take the command.
void UpgradeEconomyInputCommand::Execute(InputComponents& /*input*/) const {
  Send(simulation::TierUpgradeCommand());
  InputHelper::SendButtonClicked(UIElementId::UpgradeEconomyPanel);
}

void CancelUpgradeEconomyInputCommand::CancelTierUpgrade() {
  Send(simulation::TierUpgradeCancelCommand());
  NeedEventSender::SendNeedEvent(NeedType::TierUpgrading);
}

// The building comes from entityRef, so neither the selection nor the input state is read or
// changed.
void CancelConstructionInputCommand::Execute(InputComponents& /*input*/) const {
  simulation::CancelConstructBuildingCommand command;
  command.buildingRef = entityRef;
  Send(command);
}

}  // namespace game::input
