/*
 * Runs the panel of the general's skills and battle points. The panel waits frame by frame for the
 * battle's setup, then fills its portrait and skill buttons once. A click on an aimed skill opens
 * the aiming controls and blocks move orders until a confirm or cancel event arrives. The bar and
 * the flashes work apart from it: the bar reads the points from the battle's state in each late
 * frame, and the flashes answer skill events.
 */
#include "battle/hud/general_widget.h"

#include "battle/contracts/skill_events.h"
#include "battle/hud/hud_helpers.h"
#include "battle/hud/skill_aiming.h"
#include "battle/hud/skill_buttons.h"
#include "battle/statistics/hashcode_cachers.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/animation/animator.h"
#include "simulation/economy/player_state.h"
#include "simulation/model/runtime_player.h"
#include "simulation/skills/skill_data.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/ui_service.h"

namespace game::hud {
namespace {

const LoggerOf<WidgetGeneralInBattle> s_log;

void Flash(const std::vector<Ref<Animator>>& overlays, int skillIdx) {
  // The index comes from an event and may not fit the list of overlays; a bad one is logged and
  // nothing plays.
  if (skillIdx < 0 || skillIdx >= std::ssize(overlays)) return s_log.Error("Unacceptable skill idx {0}", skillIdx);
  overlays[static_cast<std::size_t>(skillIdx)]->Play("Flash");
}

float PartOfBar(int battlePoints) {
  // 35 points give 0.35, and 120 points are held at 1.
  return Clamp01(static_cast<float>(battlePoints) / BattlePointsProgressBar::kMaxBattlePoints);
}

}  // namespace

void GeneralButton::Visit(Fields& fields) { fields("_icon", _icon); }

void GeneralButton::Init(const std::string& generalId) {
  if (auto* const look = VisualConfigProvider::GeneralResourcesConfig().GetGeneralSettings(generalId))
    ShowWhenLoaded(_icon, look->LoadIcon()).Forget();
}

void WidgetGeneralInBattle::Visit(Fields& fields) {
  fields("_skills", _skills);
  fields("_general", _general);
  fields("_skillInputUI", _skillInputUI);
}

void WidgetGeneralInBattle::OnWake() {
  using Self = WidgetGeneralInBattle;
  UIService::Subscribe<battle::OnGeneralSkillUseClick>(this, &Self::OnUseClick);
  UIService::Subscribe<battle::OnGeneralSkillCancelClick>(this, &Self::OnCancelled);
  UIService::Subscribe<battle::OnGeneralSkillConfirmed>(this, &Self::OnConfirmed);
  BattleEvents().destroyed.Subscribe(this, &Self::OnGameDestroyed);
}

void WidgetGeneralInBattle::OnFrame() {
  if (_initialized) return;
  if (const auto battle = LocalBattle::Find(); battle && battle->Setup()) SetUp(*battle);
}

void WidgetGeneralInBattle::SetUp(const LocalBattle& battle) {
  // Set before the lookups below can fail, so an unknown general hides the panel once instead of
  // being looked up again in each frame.
  _initialized = true;
  const auto id = GlobalServices::Get<statistics::GeneralHashcodeToIdsCacher>()->TryGetStringByHashCode(
      battle.Setup()->general.idHash);
  const auto config = MetaServer::Config();
  const auto* const card = id ? config->generalCards.Find(*id) : nullptr;
  if (!card) return SetVisible(this, false);
  _general->Init(*id);
  const auto& skillIds = (*card)->skillIds;
  for (std::size_t i = 0; i < _skills.size(); ++i) {
    // Slots without a skill are hidden, and skills beyond the last slot get no button: with three
    // slots and two skills, the third slot disappears.
    if (i < skillIds.size())
      _skills[i]->Init(battle, static_cast<int>(i), skillIds[i], *id);
    else
      SetVisible(_skills[i], false);
  }
}

void WidgetGeneralInBattle::OnUseClick(const battle::OnGeneralSkillUseClick& event) {
  using enum simulation::SkillData::TargetType;
  // Skills of other target types open no controls here and leave movement free.
  if (event.skillData->targetType != Aim && event.skillData->targetType != CarpetBombing) return;
  _skillInputUI->Init(*event.skillData, event.button, event.callback);
  if (const auto input = InputController::Find())
    _movementLock =
        input->componentsBlocker->allowMoveTo.Subscribe([](const Vector3&, input::MoveMode) { return false; });
}

// Aiming doesn't outlast a reconnection.
void WidgetGeneralInBattle::OnGameDestroyed(lockstep::Session& /*game*/) {
  // Raises the cancel event instead of calling HideConfirmation, so that any other listener hears
  // it too; OnCancelled then hides the controls here.
  UIService::RaiseNew<battle::OnGeneralSkillCancelClick>();
}

void WidgetGeneralInBattle::HideConfirmation() {
  _skillInputUI->Hide();
  _movementLock.End();
}

void BattlePointsProgressBar::Visit(Fields& fields) {
  fields("_battlePointsText", _battlePointsText);
  fields("_progressBar", _progressBar);
  fields("_skillBorder", _skillBorder);
  fields("_barDecreaseTime", _barDecreaseTime);
  fields("_barDecreaseEase", _barDecreaseEase);
}

void BattlePointsProgressBar::OnLateFrame() {
  const auto battle = LocalBattle::Find();
  if (!battle || !battle->Setup() || !battle->State()) return;
  // The cached value is -1 until the first Show, so the borders are set once, and this must come
  // before Show overwrites it.
  if (_cachedBattlePoints < 0) SetSkillBorders(*battle);
  Show(battle->State()->battlePoints.ToInt());
}

void BattlePointsProgressBar::SetSkillBorders(const LocalBattle& battle) {
  const auto& skillIds = battle.Setup()->general.skillIds;
  // With costs of 30, 50 and 80 the segments reach from 0 to 0.3, 0.3 to 0.5 and 0.5 to 0.8. An
  // unknown skill leaves bottom alone, so the next segment starts where the last known one ended.
  float bottom = 0;
  for (std::size_t i = 0; i < std::min(skillIds.size(), _skillBorder.size()); ++i) {
    const auto* const skill = simulation::GetSkillDataByHashcode(battle.frame, skillIds[i]);
    SetVisible(_skillBorder[i], skill != nullptr);
    if (!skill) continue;
    const float top = PartOfBar(skill->cost);
    // If a skill costs less than the one before it, min keeps the anchors in order: after 50, a
    // cost of 30 gives an empty segment at 0.3.
    _skillBorder[i]->SetAnchors({0, std::min(bottom, top)}, {1, top});
    bottom = top;
  }
}

void BattlePointsProgressBar::Show(int battlePoints) {
  if (std::exchange(_cachedBattlePoints, battlePoints) == battlePoints) return;
  _battlePointsText->SetText(std::to_string(battlePoints));
  // A fall still running would go on writing the fill over the new value.
  _decrease.Kill();
  const float target = PartOfBar(battlePoints);
  // Compares with what the bar shows now, not with the former points. If a fall from 80 to 30 has
  // reached 0.35 when the points become 40, the bar jumps up to 0.4.
  if (_progressBar->FillAmount() > target)
    _decrease = FillTo(_progressBar, target, _barDecreaseTime).SetEase(_barDecreaseEase);
  else
    _progressBar->SetFillAmount(target);
}

void WidgetGeneralInBattleAnimationController::Visit(Fields& fields) {
  fields("_whitener", _whitener);
  fields("_skillsWhiteners", _skillsWhiteners);
  fields("_skillsNotAvailableWhiteners", _skillsNotAvailableWhiteners);
  fields("_manaBarWhiteners", _manaBarWhiteners);
  fields("_manaNumberWhitener", _manaNumberWhitener);
  fields("_fullStateManaBarWhitener", _fullStateManaBarWhitener);
}

void WidgetGeneralInBattleAnimationController::OnWake() {
  using Self = WidgetGeneralInBattleAnimationController;
  UIService::Subscribe<battle::OnGeneralSkillEnoughBattlePoints>(this, &Self::OnEnoughBattlePoints);
  UIService::Subscribe<battle::OnGeneralSkillReady>(this, &Self::OnReady);
  UIService::Subscribe<battle::OnGeneralSkillConfirmed>(this, &Self::OnConfirmed);
}

void WidgetGeneralInBattleAnimationController::OnLateFrame() {
  const auto battle = LocalBattle::Find();
  // Without a battle or its state this is false, and both objects are hidden.
  const bool isFull =
      battle && battle->State() && battle->State()->battlePoints >= BattlePointsProgressBar::kMaxBattlePoints;
  SetVisible(_manaNumberWhitener, isFull);
  SetVisible(_fullStateManaBarWhitener, isFull);
}

void WidgetGeneralInBattleAnimationController::OnEnoughBattlePoints(
    const battle::OnGeneralSkillEnoughBattlePoints& event) {
  _whitener->Play("Flash");
  Flash(_skillsWhiteners, event.skillIdx);
  // The segments up to the skill's own flash together: index 2 lights 0, 1 and 2.
  for (int segment = 0; segment <= event.skillIdx; ++segment) Flash(_manaBarWhiteners, segment);
}

void WidgetGeneralInBattleAnimationController::OnReady(const battle::OnGeneralSkillReady& event) {
  Flash(_skillsWhiteners, event.skillIdx);
}

void WidgetGeneralInBattleAnimationController::OnConfirmed(const battle::OnGeneralSkillConfirmed& event) {
  Flash(_skillsNotAvailableWhiteners, event.skillIdx);
}

}  // namespace game::hud
