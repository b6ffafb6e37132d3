/*
 * Fills and times the tooltips of the resource counters. A press on a TooltipActivator closes the
 * one that s_open names, takes its place, asks the subclass's GetTooltipData for the numbers and
 * hands them to the tooltip's UpdateData, which writes the labels. OnFrame repeats the filling
 * every few ticks until the time is up; a second press, a tap elsewhere or a cancel from the
 * current actions ends it sooner. Closing goes through HideTooltip, which also frees s_open.
 */
#include "battle/hud/resource_tooltips.h"

#include "battle/contracts/current_action.h"
#include "battle/hud/hud_helpers.h"
#include "battle/plates/economy_elements.h"
#include "framework/scene/view_extensions.h"
#include "platform/audio/sound.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_system.h"
#include "simulation/economy/tier_system.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_config.h"
#include "simulation/skills/skill_lookup.h"
#include "telemetry/analytics/battle_analytics.h"
#include "ui/screens/screen_events.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::hud {
namespace {

constexpr int kTicksBetweenRefreshes = 3;

// Shared by the activators of all kinds. It names the one whose tooltip is open and is null when
// none is, and OnFrame and OnMissClick do nothing for the others.
Ref<TooltipActivator> s_open;

int TierOf(const LocalBattle& battle) { return battle.State() ? battle.State()->tier : 0; }

// An entity without a building, or with one that is still unfinished, is no observation post; the
// asset is looked up only after both checks.
bool IsObservationPost(const lockstep::Frame& frame, lockstep::EntityRef entity) {
  const auto* const building = frame.Get<simulation::Building>(entity);
  return building && building->isBuilt &&
         frame.Find(building->assetConf)->buildingType == simulation::ConstructionType::Infrastructure;
}

}  // namespace

void IncomeTooltip::Visit(Fields& fields) {
  fields("_totalIncomeLoc", _totalIncomeLoc);
  fields("_economyTierSourceLoc", _economyTierSourceLoc);
  fields("_positiveIncome", _positiveIncome);
  fields("_totalIncome", _totalIncome);
  fields("_economyTierSource", _economyTierSource);
  fields("_economyTierSourceIncome", _economyTierSourceIncome);
  fields("_tierIcon", _tierIcon);
}

void IncomeTooltip::UpdateData(const ResourceTooltipData& data) {
  _totalIncome->SetText(TranslateWith(_totalIncomeLoc, data.totalSupplyIncome));
  _economyTierSource->SetText(TranslateWith(_economyTierSourceLoc, data.tier));
  _economyTierSourceIncome->SetText(TranslateWith(_positiveIncome, data.headquartersGain));
  // TierOf gives 0 when the player has no state, and the icon is then set up for tier 1.
  _tierIcon->Init(std::max(data.tier, 1));
}

void SupplyResourceTooltip::Visit(Fields& fields) {
  IncomeTooltip::Visit(fields);
  fields("_troopsLimitLoc", _troopsLimitLoc);
  fields("_negativeIncome", _negativeIncome);
  fields("_noDebuffLoc", _noDebuffLoc);
  fields("_resourcePointsSourceIncome", _resourcePointsSourceIncome);
  fields("_observationPostsSourceIncome", _observationPostsSourceIncome);
  fields("_troopsLimit", _troopsLimit);
  fields("_troopsLimitIncome", _troopsLimitIncome);
  fields("_teamPointsLimit", _teamPointsLimit);
}

void SupplyResourceTooltip::UpdateData(const ResourceTooltipData& data) {
  // The base writes the total and the tier's share; what follows adds the lines that supply alone
  // has.
  IncomeTooltip::UpdateData(data);
  ShowGain(_resourcePointsSourceIncome, data.resourcePointsGain);
  ShowGain(_observationPostsSourceIncome, data.observationPostsGain);
  const auto band = VisualConfigProvider::DebuffEconomyResourceConfig().GetSetting(data.teamPointsLimit);
  _troopsLimit->SetText(TranslateWith(_troopsLimitLoc, band.GetTeamPointsText()));
  // A debuff of 0 picks another term, so the line says that there is none instead of showing a
  // loss of 0.
  _troopsLimitIncome->SetText(
      TranslateWith(data.supplyDebuff != 0 ? _negativeIncome : _noDebuffLoc, data.supplyDebuff));
  _teamPointsLimit->Init(band);
}

// A source that brings nothing loses its line. The text is written even then, so it is right once
// the label shows again.
void SupplyResourceTooltip::ShowGain(Ref<Label> label, int gain) const {
  SetVisible(label, gain != 0);
  label->SetText(TranslateWith(_positiveIncome, gain));
}

void TeamPointsTooltip::Visit(Fields& fields) {
  fields("_currentTeamPointsLimitLoc", _currentTeamPointsLimitLoc);
  fields("_maxTeamPointsLimitLoc", _maxTeamPointsLimitLoc);
  fields("_currentTeamPointsLimit", _currentTeamPointsLimit);
  fields("_maxTeamPointsLimit", _maxTeamPointsLimit);
  fields("_debuffExplanation", _debuffExplanation);
}

void TeamPointsTooltip::UpdateData(const ResourceTooltipData& data) {
  _currentTeamPointsLimit->SetText(
      TranslateWith(_currentTeamPointsLimitLoc, data.teamPointsLimit, data.teamPointsLimitCurrentMax));
  _maxTeamPointsLimit->SetText(TranslateWith(_maxTeamPointsLimitLoc, data.maxTier, data.teamPointsLimitMax));
}

// Counts in the statistics whenever the tooltip is enabled, not when its numbers are refreshed.
void TeamPointsTooltip::OnEnable() {
  _debuffExplanation->Init();
  ++BattleAnalytics::BattleStats().buttonClicked.limitUnits;
}

void TooltipActivator::Visit(Fields& fields) {
  fields("_secondsToHide", _secondsToHide);
  fields("_tooltip", _tooltip);
  fields("_parentRectTransform", _parentRectTransform, ".");
  fields("_audio", _audio, ".");
  fields("_uiObject", _uiObject, ".");
}

void TooltipActivator::OnWake() {
  UIService::Subscribe<MissClicked>(this, &TooltipActivator::OnMissClick);
  SetVisible(_tooltip, false);
}

void TooltipActivator::OnPointerDown(PointerEvent& /*event*/) {
  // This comes before the check for interactability, so a press can close the open tooltip even
  // while the element takes no other input.
  if (s_open.Get() == this) return HideTooltip();
  if (!UIService::IsUIElementInteractable(_uiObject->Id())) return;
  // The other tooltip must close before s_open is set, since HideTooltip clears s_open and would
  // wipe out the new entry.
  if (s_open) s_open->HideTooltip();
  s_open = this;
  _action = battle::CurrentActions::Begin({.cancel = [this] { HideTooltip(); }, .leavesOrders = true});
  // The texts are filled in before the tooltip is shown, so it doesn't appear with those of its
  // last opening.
  UpdateTooltipData();
  SetVisible(_tooltip, true);
  _hideTime = GameTime::Now() + _secondsToHide;
  if (_audio) _audio->Play();
}

void TooltipActivator::OnFrame() {
  if (s_open.Get() != this) return;
  // The time limit is checked before the battle is looked up, so the tooltip closes on time even
  // when no battle is being fought.
  if (GameTime::Now() >= _hideTime) return HideTooltip();
  const auto battle = LocalBattle::FindFought();
  if (battle && _updates.IsDue(battle->frame, kTicksBetweenRefreshes)) UpdateTooltipData();
}

void TooltipActivator::OnMissClick(const MissClicked& event) {
  // The event reaches each activator, so the closed ones leave here, and so does the open one for
  // a tap within its parent rectangle.
  if (s_open.Get() != this || _parentRectTransform->Contains(event.position)) return;
  if (event.consumeInput) event.consumeInput();
  HideTooltip();
}

void TooltipActivator::UpdateTooltipData() {
  const auto battle = LocalBattle::Find();
  // Without a battle the tooltip gets default data, which is all zeros.
  _tooltip->UpdateData(battle ? GetTooltipData(*battle) : ResourceTooltipData());
}

// It clears s_open without checking whom it names, so it must be called on the open activator.
void TooltipActivator::HideTooltip() {
  s_open = nullptr;
  _action.End();
  SetVisible(_tooltip, false);
}

ResourceTooltipData AmmoTooltipActivator::GetTooltipData(const LocalBattle& battle) const {
  return {.tier = TierOf(battle)};
}

// Splits the supply income by its source. Capture points count for the whole team, other
// generators for the player alone: if the player's point gives 2, an ally's point 3 and the ally's
// building 4, resourcePointsGain is 5 and the 4 is left out.
ResourceTooltipData SupplyTooltipActivator::GetTooltipData(const LocalBattle& battle) const {
  using namespace simulation;
  const auto& frame = battle.frame;
  const auto inThisMode = [&](FP income) {
    return frame.Setup<RuntimeConfig>().GlobalBattleModifiers.ApplyModifier(NumericModifierKey::SupplyIncomeModifier,
                                                                            income);
  };
  ResourceTooltipData data{.tier = TierOf(battle), .teamPointsLimit = GetCurrentTeamPointsAmount(frame, battle.player)};
  for (auto [entity, owner, generator] : frame.Filter<PlayerComponent, ResourceGenerator>()) {
    if (!generator.enabled || !ArePlayersInSameTeam(frame, owner.value, battle.player)) continue;
    if (IsSkillActive(frame, owner.value, SkillType::InstantResources)) continue;  // it has paid this income ahead
    // Gains are turned into whole numbers one by one, while the total comes from GetSupplyIncome,
    // so the parts needn't add up to it exactly.
    const int gain = inThisMode(generator.supplyPerSecond).ToInt();
    if (frame.Has<CapturePoint>(entity))
      data.resourcePointsGain += gain;
    else if (owner.value == battle.player)
      (IsObservationPost(frame, entity) ? data.observationPostsGain : data.headquartersGain) += gain;
  }
  const auto [base, debuffed] = CalculateResourcesByPlayer(frame, battle.player);
  // The loss is a positive number: a base of 10 that is debuffed to 8 gives 2, before the mode's
  // modifier. The sign is left to the tooltip's term.
  data.supplyDebuff = inThisMode(base.supply - debuffed.supply).ToInt();
  data.totalSupplyIncome = GetSupplyIncome(frame, battle.player).ToInt();
  return data;
}

// The first two numbers come ready from the simulation. The one for the highest tier is read from
// that tier's info, and the mode's modifier is applied to it here.
ResourceTooltipData TeamPointsTooltipActivator::GetTooltipData(const LocalBattle& battle) const {
  return {.teamPointsLimit = simulation::GetCurrentTeamPointsAmount(battle.frame, battle.player),
          .teamPointsLimitCurrentMax = simulation::GetCurrentMaxTeamPointsAmount(battle.frame, battle.player),
          .teamPointsLimitMax = battle.frame.Setup<simulation::RuntimeConfig>()
                                    .GlobalBattleModifiers
                                    .ApplyModifier(simulation::NumericModifierKey::TeampointsMaxModifier,
                                                   simulation::GetMaxTierInfo(battle.frame, battle.player).teamPoints)
                                    .ToInt(),
          .maxTier = simulation::GetMaxTier(battle.frame, battle.player)};
}

}  // namespace game::hud
