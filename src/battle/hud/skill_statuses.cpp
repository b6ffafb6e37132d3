/*
 * Shows the skills in force as two rows of icons, one for the player's team and one for the enemy.
 * Skills arrive in two ways: a scan of the players on the first late frame of a fought battle and
 * again after a resync, and an event when a skill is activated. Both ways pass the same test for
 * duplicates, so they may overlap. From then on the late frame does the work: it refreshes the
 * bars, gives ended views back to the pool and scales the rows to the room they have.
 */
#include "battle/hud/skill_statuses.h"

#include "battle/contracts/owner_type.h"
#include "battle/hud/hud_helpers.h"
#include "battle/views/game_appearance.h"
#include "platform/ui/layout.h"
#include "platform/ui/rect_transform.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_player.h"
#include "simulation/skills/events.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_lookup.h"
#include "ui/tooltips/families/skill_tooltip.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/button.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::hud {

using simulation::RuntimePlayer;

void SkillStatusView::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_progressBar", _progressBar);
  fields("_tooltipButton", _tooltipButton, ".");
}

void SkillStatusView::OnWake() {
  _tooltipButton->Clicked.Subscribe(this, &SkillStatusView::OnClick);
  _tooltipButton->PointerEntered.Subscribe(this, &SkillStatusView::OnEntered);
  _tooltipButton->PointerExited.Subscribe(this, &SkillStatusView::OnExited);
}

// Under a mouse it is there already, and one that a touch closes would only take its place for a moment.
void SkillStatusView::OnClick() {
  if (!_isHovered) ShowTooltip(TooltipCause::Click);
}

void SkillStatusView::OnEntered() {
  // Without the mouse controls _isHovered stays false, and so a click still opens the tooltip
  // there.
  if (!StandaloneInputController::IsEnabled()) return;
  _isHovered = true;
  ShowTooltip(TooltipCause::Hover);
}

void SkillStatusView::OnExited() {
  // OnDisable comes here too, hovered or not. Reading and clearing the flag in one step hides the
  // tooltip once, and a view that wasn't hovered leaves the hover tooltips of others alone.
  if (std::exchange(_isHovered, false)) HideHoverTooltips();
}

void SkillStatusView::Initialize(const LocalBattle& battle, SkillStatus status) {
  // This has to come first: the lines below read _status, and the parameter is moved from here on.
  _status = std::move(status);
  auto& look = VisualConfigProvider::SkillResourcesConfig().GetSkillSettings(_status.id);
  ShowWhenLoaded(_icon, look.LoadIcon()).Forget();
  _progressBar->SetColor(
      views::GameAppearance::GetOwnerTypeUiColor(battle::GetOwnerType(battle.frame, _status.player, battle.player)));
  // Views are reused, and UpdateProgressBar leaves the bar of a passive skill alone, so the fill
  // of an earlier skill would stay without this.
  _progressBar->SetFillAmount(1);
}

bool SkillStatusView::UpdateProgressBar(const lockstep::Frame& frame) {
  // A passive skill has no duration and counts as in force for good, so its view isn't removed by
  // UpdateInternal.
  if (!_status.duration) return true;
  const auto left = simulation::IsSkillActive(frame, _status.player, _status.idHashcode);
  // With 2 seconds left of 8 the bar is a quarter full. A duration of zero would be a division by
  // zero, so the bar then keeps its fill and the skill still ends when the simulation says so.
  if (left && *_status.duration != 0) widgets::SetFill(_progressBar, views::Ratio(*left, *_status.duration));
  return left.has_value();
}

void SkillStatusView::ShowTooltip(TooltipCause cause) {
  const auto battle = LocalBattle::Find();
  if (!battle) return;
  // The status doesn't say outright which kind of skill it is, so both tables are asked. A passive
  // match wins, and without a match no tooltip opens.
  const auto* const passive = simulation::GetPassiveSkillDataByHashcode(battle->frame, _status.idHashcode);
  const auto* const active = simulation::GetSkillDataByHashcode(battle->frame, _status.idHashcode);
  if (!passive && !active) return;
  hud::ShowTooltip<SkillTooltip, SkillTooltipModel>(cause, GetTransform()->Position(), [&](SkillTooltipValues& model) {
    if (passive)
      model.SetupPassiveSkill(_status.id, _status.generalLevel, *passive);
    else
      model.SetupActiveSkill(_status.id, _status.generalLevel, *active);
    model.StatusTooltip = true;
  });
}

void SkillStatusList::Visit(Fields& fields) {
  fields("_statusViewPool", _statusViewPool, ".");
  fields("_container", _container, ".");
}

bool SkillStatusList::IsSkillActive(lockstep::PlayerRef player, int idHashcode) const {
  return std::ranges::any_of(_views, [&](const auto& view) {
    return view->Status().player == player && view->Status().idHashcode == idHashcode;
  });
}

void SkillStatusList::InitializeSkill(const LocalBattle& battle, SkillStatus status) {
  // After a resync Fill offers skills that are listed already, and an activation event may name
  // one that Fill has found. The pair of player and hash tells them apart, so two players can show
  // the same skill.
  if (IsSkillActive(status.player, status.idHashcode)) return;
  _views.push_back(_statusViewPool->GetOrCreate(_container));
  _views.back()->Initialize(battle, std::move(status));
  Measure();
}

void SkillStatusList::UpdateInternal(const lockstep::Frame& frame) {
  // The test also releases the view, which works because erase_if asks once for each element. A
  // released view must leave _views in the same pass, or it would be updated while the pool may
  // hand it out again.
  const auto ended = std::erase_if(_views, [&](const auto& view) {
    const bool hasEnded = !view->UpdateProgressBar(frame);
    if (hasEnded) _statusViewPool->Release(view);
    return hasEnded;
  });
  // A rebuild of the layout is needed just when the number of views has changed.
  if (ended > 0) Measure();
}

// The row's new width is needed in this frame, and its layout would run at the end.
void SkillStatusList::Measure() const { Layout::RebuildNow(*GetComponent<RectTransform>()); }

void SkillStatusesWidget::Visit(Fields& fields) {
  fields("_myTeamSkillStatusList", _myTeamSkillStatusList);
  fields("_enemySkillStatusList", _enemySkillStatusList);
  fields("_leftNeighbour", _leftNeighbour);
}

void SkillStatusesWidget::OnWake() {
  BattleEvents().Subscribe(this, &SkillStatusesWidget::OnSkillActivated);
  BattleEvents().resynced.Subscribe(this, &SkillStatusesWidget::OnResynced);
}

void SkillStatusesWidget::OnLateFrame() {
  const auto battle = LocalBattle::FindFought();
  if (!battle) return;
  // The flag is spent after the battle has been found, so frames before the fight don't use up the
  // one scan. OnResynced clears it, and the next late frame scans again.
  if (!std::exchange(_isFilled, true)) Fill(*battle);
  _myTeamSkillStatusList->UpdateInternal(battle->frame);
  _enemySkillStatusList->UpdateInternal(battle->frame);
  // Comes last, because the updates above may have removed views and made a row narrower.
  FitRows();
}

// Signs that would reach the neighbour get smaller. The enemy's have as much room.
void SkillStatusesWidget::FitRows() const {
  constexpr float kGap = 8;
  const auto own = _myTeamSkillStatusList->GetComponent<RectTransform>();
  const float width = own->WorldCorners()[2].x - _leftNeighbour->WorldCorners()[2].x;
  // World units are divided by the scale of this widget to get the units of the rows. A world
  // width of 416 at a scale of 2 gives 208, less the gap of 8 leaves 200.
  const float room = width / GetTransform()->LossyScale().x - kGap;
  for (const auto& list : {_myTeamSkillStatusList, _enemySkillStatusList}) {
    const auto row = list->GetComponent<RectTransform>();
    // With a room of 200 a row of 250 shrinks to 0.8, and a row of 100 stays at 1 because signs
    // are never enlarged. The lower limit of 1 keeps an empty row from dividing by zero.
    row->SetLocalScale(kVectorOne * std::min(1.0f, room / std::max(row->Size().x, 1.0f)));
  }
}

void SkillStatusesWidget::Fill(const LocalBattle& battle) {
  for (int index = 0; index < battle.frame.PlayerCount(); ++index) {
    const lockstep::PlayerRef player(index);
    const auto* const setup = battle.frame.PlayerData<RuntimePlayer>(player);
    if (!setup) continue;
    AddPassiveSkills(battle, player);
    // All the active skills of the general are offered here. AddActiveSkill keeps those that are
    // running at this moment.
    for (const int skill : setup->general.skillIds) AddActiveSkill(battle, player, skill);
  }
}

void SkillStatusesWidget::OnSkillActivated(const simulation::EventOnSkillActivated& event) {
  if (const auto battle = LocalBattle::Find()) AddActiveSkill(*battle, event.player, event.idHashcode);
}

void SkillStatusesWidget::AddPassiveSkills(const LocalBattle& battle, lockstep::PlayerRef player) {
  const auto& general = battle.frame.PlayerData<RuntimePlayer>(player)->general;
  for (const auto& passive : general.passiveSkills) {
    const auto* const data = simulation::GetPassiveSkillDataByHashcode(battle.frame, passive.idHashcode);
    if (!data) return;
    // The missing duration is what marks the skill as passive for UpdateProgressBar.
    Add(battle, {player, data->id.id, passive.idHashcode, general.level, std::nullopt});
  }
}

void SkillStatusesWidget::AddActiveSkill(const LocalBattle& battle, lockstep::PlayerRef player, int idHashcode) {
  const auto* const setup = battle.frame.PlayerData<RuntimePlayer>(player);
  const auto* const data = simulation::GetSkillDataByHashcode(battle.frame, idHashcode);
  // The state is tested here and not by the callers, since Fill passes skills that may be idle or
  // cooling down.
  if (setup && data &&
      simulation::GetSkillState(battle.frame, player, idHashcode) == simulation::SkillStateType::Active)
    Add(battle,
        {player, data->id.id, idHashcode, setup->general.level, data->GetDuration(battle.frame, player).seconds});
}

void SkillStatusesWidget::Add(const LocalBattle& battle, SkillStatus status) {
  // The team is settled before the status is moved into the list, as it needs the player in it.
  const bool isOwnTeam = simulation::ArePlayersInSameTeam(battle.frame, battle.player, status.player);
  (isOwnTeam ? _myTeamSkillStatusList : _enemySkillStatusList)->InitializeSkill(battle, std::move(status));
}

}  // namespace game::hud
