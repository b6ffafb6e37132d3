/*
 * Keeps one squad's state at hand for HUD and input, and gives the squad a voice. A copy of the
 * squad component, refreshed in each battle tick, answers for health and life; cover and
 * membership are read afresh when asked, and questions about what the squad is doing go to its
 * leader's view. Simulation events on the squad and its deployable units become lines spoken by
 * the leader, with statistics and rank effects beside them. The view stays registered with the HUD
 * and the objects container until its entity is destroyed.
 */
#include "battle/views/squad_view.h"

#include <algorithm>

#include "battle/contracts/battle_hud.h"
#include "battle/contracts/battle_input.h"
#include "battle/contracts/battle_objects_container.h"
#include "battle/sound/voice_manager.h"
#include "battle/views/buff_markers.h"
#include "battle/views/cover_view.h"
#include "battle/views/explosive_unit_view.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/unit_view.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "framework/scene/view_extensions.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/economy/capture_point.h"
#include "simulation/model/runtime_player.h"
#include "simulation/scenario/tags.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/unit.h"
#include "telemetry/analytics/battle_analytics.h"

namespace game::views {

using namespace simulation;
using sound::Voice;

namespace {

// A null leader gives false, so the questions built on this need no check of their own.
bool Ask(Ref<UnitView> leader, bool (UnitView::*question)() const) { return leader && (leader.Get()->*question)(); }

}  // namespace

void SquadView::Visit(Fields& fields) {
  GameplayObjectView::Visit(fields);
  fields("_dontDisplayAtTroopsList", _dontDisplayAtTroopsList);
  fields("_dontHaveShield", _dontHaveShield);
  fields("_buffMarkers", _buffMarkers);
}

// The order counts. Refresh() comes first because config, units and leader are taken from the copy
// it makes, _isSkillApplier has to be known before Listen() chooses its events, and the HUD and
// the container receive the view last, with its fields filled in.
void SquadView::OnEntityRefInstantiated(Session& game) {
  GameplayObjectView::OnEntityRefInstantiated(game);
  const auto& frame = game.VerifiedFrame();
  Refresh();
  // With minus infinity the first hit comes more than 15 seconds after the last one by any clock,
  // so OnUnitHit() clears _hasToldOfAttack even if an earlier use of the view left it set.
  _lastHitTime = _lastHealTime = -std::numeric_limits<double>::infinity();
  _conf = frame.Find(_squad.assetConf);
  _canCapturePoints = Read<Conqueror>() != nullptr;
  _isSkillApplier = Read<SquadSkillApplier>() != nullptr;
  _canDeploy =
      std::ranges::any_of(frame.Resolve(_squad.units), [&](EntityRef unit) { return frame.Has<UnitDeployment>(unit); });
  const auto* const body = GetDamageableData(frame, _squad.leader);
  _isHuman = body && body->colliderTag == ColliderTag::Human;
  _isVehicle = body && body->colliderTag == ColliderTag::Vehicle;
  const auto* const tag = Read<TutorialStringTag>();
  _tutorialTag = tag ? std::string_view(tag->tag) : std::string_view();
  _level = ReadLevel(frame);

  Listen(frame);
  if (_buffMarkers) _buffMarkers->Init(Entity());
  if (const auto hud = battle::IBattleHud::Find()) hud->AddPlate(game, *this);
  if (const auto objects = FindService<battle::BattleObjectsContainer>()) objects->RegisterSquadView(this);
}

void SquadView::Listen(const Frame& frame) {
  const auto squad = Entity();
  _events.On<&SquadView::OnRecruited>(squad);
  _events.On<&SquadView::OnRankUp>(squad);
  _events.On<&SquadView::OnHealed>(squad);
  _events.On<&SquadView::OnCoverIn>(squad);
  _events.On<&SquadView::OnCoverOut>(squad);
  if (_isSkillApplier) _events.On<&SquadView::OnSquadSkillActivated>(squad);
  for (const auto unit : frame.Resolve(_squad.units)) {
    if (!frame.Has<UnitDeployment>(unit)) continue;
    _events.On<&SquadView::OnDeploymentModeSwitchStarted>(unit);
    _events.On<&SquadView::OnDeploymentModeSwitchFinished>(unit);
  }
}

// Finds the owner's card by the hash of the squad's modifier id. Without a runtime player or such
// a card the level is 0.
int SquadView::ReadLevel(const Frame& frame) const {
  const auto* const player = frame.PlayerData<RuntimePlayer>(GetPlayerNumber());
  if (!player) return 0;
  const auto card =
      std::ranges::find(player->cards, GetUnitMetaModifierIdHash(frame, Entity()), &RuntimePlayerCard::idModifierHash);
  return card == player->cards.end() ? 0 : card->level;
}

void SquadView::OnEntityRefDestroyed(Session& /*game*/) {
  // Cleared by hand before anyone is told, so that IsAlive() already answers false while the
  // container, the input and the HUD let go of the squad.
  _squad.isAlive = false;
  if (const auto objects = FindService<battle::BattleObjectsContainer>()) objects->UnRegisterSquadView(this);
  if (const auto input = FindService<battle::IBattleInput>()) input->OnSquadDied(this);
  if (const auto hud = battle::IBattleHud::Find()) hud->RemovePlate(*this);
  _isSkillApplier = false;
}

void SquadView::OnBattleStateTick(Session& /*game*/, const Frame& /*frame*/) {
  Refresh();
  if (!_buffMarkers) return;
  SetVisible(_buffMarkers, IsVisibleOnMap());
  _buffMarkers->UpdateWith(*this);
}

void SquadView::Refresh() {
  const auto* const squad = Read<Squad>();
  _squad = squad ? *squad : Squad();
  _isUndeployingAndRetreating = Read<DeployedSquadDelayedRetreat>() != nullptr;
  _isDelayedAppearing = Read<DelayedAppearingSquad>() != nullptr;
}

const std::string& SquadView::GetUnitsSkin() const { return Updater()->GetCardSkin(0, _conf->metaConnector.id); }

float SquadView::GetHealthPercentage() const { return Ratio(_squad.health, _squad.maxHealth); }

std::string SquadView::GetHealthStringValue() const { return HealthText(_squad.health, _squad.maxHealth); }

bool SquadView::IsVisibleOnMap() const {
  const auto leader = Updater() ? Updater()->GetView<GameplayObjectView>(_squad.leader) : nullptr;
  return leader && leader->IsVisibleOnMap();
}

bool SquadView::IsInCover() const {
  const auto* const coverable = Read<Coverable>();
  return coverable && coverable->isInCover;
}

// The left side has to come first: once IsInCover() is true, Coverable is known to exist and the
// second Read can be dereferenced.
bool SquadView::IsInCover(EntityRef cover) const { return IsInCover() && Read<Coverable>()->cover == cover; }

bool SquadView::IsInCarrier() const {
  if (!IsInCover()) return false;
  const auto cover = Read<Coverable>()->cover;
  // A carrier is a cover that is also a unit; a plain cover has no Unit and gives false.
  return Game()->VerifiedFrame().Has<Cover>(cover) && Game()->VerifiedFrame().Has<Unit>(cover);
}

bool SquadView::IsInSquad(EntityRef unit) const {
  const auto* const member = Game() ? Game()->VerifiedFrame().Get<Unit>(unit) : nullptr;
  return member && member->squad == Entity();
}

Ref<UnitView> SquadView::TryGetSquadLeader() const {
  return Updater() ? Updater()->GetView<UnitView>(_squad.leader) : nullptr;
}

Ref<LandmineUnitView> SquadView::TryGetLandmineUnit() const {
  return Updater() ? Updater()->GetView<LandmineUnitView>(_squad.leader) : nullptr;
}

bool SquadView::IsLandmine() const { return static_cast<bool>(TryGetLandmineUnit()); }
bool SquadView::IsRepairer() const { return Ask(TryGetSquadLeader(), &UnitView::IsRepairer); }
bool SquadView::IsArming() const { return Ask(TryGetSquadLeader(), &UnitView::IsArming); }
bool SquadView::IsShadowReloading() const { return Ask(TryGetSquadLeader(), &UnitView::IsShadowReloading); }
bool SquadView::IsMoving() const { return Ask(TryGetSquadLeader(), &UnitView::IsMoving); }
bool SquadView::IsRetreating() const { return Ask(TryGetSquadLeader(), &UnitView::IsRetreating); }

bool SquadView::TrySelect(bool freshSelection) {
  // Tested before the life check, so selecting a selected squad again succeeds without another
  // voice line.
  if (_isSelected) return true;
  if (!IsAlive() || _isDelayedAppearing) return false;
  _isSelected = true;
  EntityEvents::UpdateSoon();  // its units show it too
  if (!freshSelection) ActivateLeaderVoice(Voice::Select);
  return true;
}

bool SquadView::TryDeselect() {
  _isSelected = false;
  EntityEvents::UpdateSoon();
  return IsAlive();
}

void SquadView::ActivateLeaderVoice(Voice voice) const {
  // Ownership is tested here, so handlers can pass on events from any squad and those of other
  // players stay silent.
  if (const auto leader = TryGetSquadLeader(); leader && IsOwnedByPlayer()) leader->PlayVoice(voice);
}

void SquadView::OnUnitHit() {
  constexpr float kAttackEndsAfterSeconds = 15;
  // The pause is measured from the previous hit, so it has to be compared before _lastHitTime is
  // overwritten. Hits at 100, 110 and 120 seconds are one attack; the next at 136 comes 16 seconds
  // later and opens a new one, which may be announced again.
  if (GameTime::Now() - _lastHitTime > kAttackEndsAfterSeconds) _hasToldOfAttack = false;
  _lastHitTime = GameTime::Now();
}

void SquadView::TellOfAttack(const UnitView& unit) {
  // Once told, the left side is true and PlayVoice() isn't called. If it returns false, the flag
  // stays clear and the next call tries again.
  _hasToldOfAttack = _hasToldOfAttack || unit.PlayVoice(Voice::UnderAttack);
}

bool SquadView::OnMove() const {
  const auto leader = TryGetSquadLeader();
  if (!leader || leader->IsDeployedOrDeploying()) return false;
  leader->PlayVoice(Voice::Move);
  return true;
}

void SquadView::OnAttack() const { ActivateLeaderVoice(Voice::Attack); }
void SquadView::OnStopByCommand() const { ActivateLeaderVoice(Voice::Stop); }
void SquadView::OnRetreatByCommand() const { ActivateLeaderVoice(Voice::Retreat); }
void SquadView::OnDisbandByCommand() const { ActivateLeaderVoice(Voice::Disband); }
void SquadView::OnRecruited(const EventOnSquadRecruited& /*event*/) { ActivateLeaderVoice(Voice::Created); }
void SquadView::OnHealed(const EventOnSquadHealed& /*event*/) { ActivateLeaderVoice(Voice::Healed); }
void SquadView::OnCoverOut(const EventOnSquadCoverOut& /*event*/) { ActivateLeaderVoice(Voice::CoverOut); }

void SquadView::OnSquadSkillActivated(const EventSquadSkillActivated& /*event*/) {
  ActivateLeaderVoice(Voice::ActivateSkill);
}

void SquadView::OnDeploymentModeSwitchStarted(const EventUnitDeploymentModeSwitchStarted& event) {
  // modeIdx is the mode being entered, and 0 is the undeployed one, so a switch to 0 is spoken of
  // as leaving deployment.
  ActivateLeaderVoice(event.modeIdx == 0 ? Voice::StartedDeployedToDefault : Voice::StartedDefaultToDeployed);
}

void SquadView::OnDeploymentModeSwitchFinished(const EventUnitDeploymentModeSwitchFinished& event) {
  ActivateLeaderVoice(event.modeIdx == 0 ? Voice::FinishedDeployedToDefault : Voice::FinishedDefaultToDeployed);
}

void SquadView::OnCoverIn(const EventOnSquadCoverIn& event) {
  auto& stats = BattleAnalytics::BattleStats();
  // Entering a unit is counted apart and returns before the voice line and the cover totals.
  if (Game()->VerifiedFrame().Has<Unit>(event.coverRef)) {
    ++stats.unitAsCoverUsages;
    return;
  }
  ActivateLeaderVoice(Voice::CoverIn);
  if (!Updater()->GetView<CoverView>(event.coverRef)) return;
  // The total counts squads of any owner, captured the local player's own: if an enemy squad and
  // then one of ours enter covers, total grows by 2 and captured by 1. A cover without a CoverView
  // counts in neither, though the voice line was already asked for.
  ++stats.capturedStat.covers.total;
  if (IsOwnedByPlayer()) ++stats.capturedStat.covers.captured;
}

template <class Function>
void SquadView::ForEachUnitView(Function function) const {
  // Reads the component afresh instead of using _squad, which is as old as the last refresh. Units
  // without a UnitView are skipped.
  const auto* const squad = Read<Squad>();
  if (!squad) return;
  for (const auto unit : Game()->VerifiedFrame().Resolve(squad->units))
    if (const auto view = Updater()->GetView<UnitView>(unit)) function(*view);
}

void SquadView::OnRankUp(const EventOnRankUp& /*event*/) {
  ActivateLeaderVoice(Voice::RankUp);
  const auto type = _isHuman ? PoolGameObjectType::VeterancySoldier : PoolGameObjectType::VeterancyTechnic;
  ForEachUnitView([type](UnitView& unit) {
    // Hidden units get no effect, so a rank-up doesn't show where an unseen unit stands.
    if (!GameObjectPool::Instance || !unit.IsVisibleOnMap()) return;
    if (const auto effect = GameObjectPool::Instance->CreateByType(type, unit.GetTransform()))
      effect->GetTransform()->SetLocalPosition({});
  });
}

}  // namespace game::views
