/*
 * Keeps the labels of supply and team points in step with the local player's state, and plays
 * animations on events. UIResourcesWidget polls the state every few ticks and rewrites a label
 * when its number has changed. The two listeners wait for events instead and drop those of other
 * players through IsLocal, which is also false when there is no battle.
 */
#include "battle/hud/resources_widget.h"

#include "battle/hud/hud_helpers.h"
#include "battle/plates/economy_elements.h"
#include "framework/scene/view_extensions.h"
#include "platform/animation/animator.h"
#include "platform/core/format.h"
#include "platform/ui/label.h"
#include "simulation/economy/events.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/players.h"
#include "simulation/squads/events.h"

namespace game::hud {
namespace {

constexpr int kTicksBetweenUpdates = 3;

// Says whether the value was another one.
bool Write(Label& label, std::string_view format, int value, int& written) {
  // The new value is stored in the same step as the comparison. The fields start at -1, so a first
  // value of 0 still counts as a change and is written.
  if (std::exchange(written, value) == value) return false;
  label.SetText(Format(format, value));
  return true;
}

// An entity without an owner gives a default PlayerRef instead of failing.
lockstep::PlayerRef OwnerOf(const lockstep::Frame& frame, lockstep::EntityRef entity) {
  const auto* const owner = frame.Get<simulation::PlayerComponent>(entity);
  return owner ? owner->value : lockstep::PlayerRef();
}

bool IsLocal(lockstep::PlayerRef player) {
  const auto battle = LocalBattle::Find();
  return battle && battle->player == player;
}

}  // namespace

void UIResourcesWidget::Visit(Fields& fields) {
  fields("_supply", _supply);
  fields("_teamPoints", _teamPoints);
  fields("_teamPointsMax", _teamPointsMax);
  fields("_debuffEconomyUIElement", _debuffEconomyUIElement);
}

void UIResourcesWidget::OnLateFrame() {
  const auto battle = LocalBattle::FindFought();
  const auto* const state = battle ? battle->State() : nullptr;
  // The state is checked first, so IsDue isn't asked, and the battle isn't read, when there is
  // none.
  if (!state || !_updates.IsDue(battle->frame, kTicksBetweenUpdates)) return;
  Write(*_supply, "{0}", state->supply.ToInt(), _oldSupply);
  // Write must come before ShowDebuff, which reads the new number from _oldTeamPoints. The debuff
  // is worked out anew only when the team points change.
  if (Write(*_teamPoints, "{0}", state->teamPoints, _oldTeamPoints)) ShowDebuff(*battle);
  Write(*_teamPointsMax, "/{0}", state->teamPointsMax, _oldTeamPointsMax);
}

void UIResourcesWidget::ShowDebuff(const LocalBattle& battle) const {
  const auto [base, debuffed] = simulation::CalculateResourcesByPlayer(battle.frame, battle.player);
  const bool isReduced = debuffed.supply < base.supply;
  SetVisible(_debuffEconomyUIElement, isReduced);
  // The element gets the share that is left: 8 of a base of 10 gives 0.8. Equal incomes, two zeros
  // among them, never reach the division.
  if (isReduced) _debuffEconomyUIElement->Init(ToFloat(debuffed.supply / base.supply), _oldTeamPoints);
}

void TeamPointsChangeEventListener::Visit(Fields& fields) { fields("_animator", _animator, "."); }

void TeamPointsChangeEventListener::OnWake() {
  using Self = TeamPointsChangeEventListener;
  // This must exist before the subscriptions, because OnSquadDisband reads it without a check.
  _formerSquads.emplace();
  BattleEvents().Subscribe(this, &Self::OnSquadCreated);
  BattleEvents().Subscribe(this, &Self::OnSquadDisband);
  BattleEvents().Subscribe(this, &Self::OnTierUp);
}

void TeamPointsChangeEventListener::OnSquadCreated(const simulation::EventOnSquadCreated& event) {
  PlayFor(OwnerOf(event.session->VerifiedFrame(), event.entityRef));
}

void TeamPointsChangeEventListener::OnSquadDisband(const simulation::EventOnSquadDisband& event) {
  // The owner comes from _formerSquads here, not from the frame as in OnSquadCreated. A squad that
  // isn't found there plays nothing.
  if (const auto* const squad = _formerSquads->Find(event.entityRef)) PlayFor(squad->owner);
}

void TeamPointsChangeEventListener::OnTierUp(const simulation::EventOnPlayerTierUp& event) { PlayFor(event.player); }

void TeamPointsChangeEventListener::PlayFor(lockstep::PlayerRef player) {
  if (IsLocal(player)) _animator->Play("Change");
}

void SupplyDecreaseEventListener::Visit(Fields& fields) {
  fields("_animator", _animator, ".");
  fields("_decrease", _decrease);
}

void SupplyDecreaseEventListener::CheckNeedEvent(simulation::NeedType type, const NeedParam* param) {
  // The parameter may be null, so it is tested before its player is read. Other needs are ignored.
  if (type != simulation::NeedType::SpendSupply || !param || !IsLocal(param->playerRef)) return;
  _decrease->SetText(Format("-{0}", param->value));
  _animator->Play("Decrease");
}

}  // namespace game::hud
