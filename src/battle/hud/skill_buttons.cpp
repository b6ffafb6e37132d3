/*
 * Turns clicks and key presses on a general's skill buttons into simulation commands or into
 * aiming, and shows each skill's state, cost and cooldown. Init must come first, since it finds
 * the skill's data and sets up the looks and the key. From then on OnLateFrame reads the battle's
 * state and passes it through SetState, which changes the looks and announces what is new. InUse
 * belongs to the buttons alone: it is entered by a click, halts the frame updates, and lasts until
 * the aiming is confirmed or cancelled. The two kinds of button share this base and differ in how
 * they treat clicks and looks.
 */
#include "battle/hud/skill_buttons.h"

#include "battle/contracts/skill_events.h"
#include "battle/hud/hud_helpers.h"
#include "battle/widgets/long_tap.h"
#include "framework/localisation/localized_time.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/rich_text.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "platform/audio/sound.h"
#include "platform/input/input_action.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/pending_click.h"
#include "services/guidance/game_triggers.h"
#include "simulation/model/runtime_player.h"
#include "simulation/skills/commands.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_lookup.h"
#include "ui/hotkeys/ui_hotkey_hint.h"
#include "ui/tooltips/families/skill_tooltip.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/button.h"
#include "ui/widgets/hold_button.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::hud {
namespace {

using enum SkillStateType;

const LoggerOf<UISkillInfoBattleBody> s_log;

template <class SkillEvent>
void RaiseFor(const SkillButtonBase& button) {
  UIService::RaiseNew<SkillEvent>([&](auto& event) { event.skillIdx = button.ListIdx(); });
}

// DoubleStateSkillButton listens to this event as well as raising it, so a button that calls this
// also reaches its own OnAimingCancelled.
void CancelAiming() { UIService::RaiseNew<battle::OnGeneralSkillCancelClick>(); }

}  // namespace

void SkillButtonBase::Visit(Fields& fields) {
  fields("_icons", _icons);
  fields("_costText", _costText);
  fields("_cooldownText", _cooldownText);
  fields("_cancelButtons", _cancelButtons);
  fields("_useButtons", _useButtons);
  fields("_uiObject", _uiObject, ".");
  fields("_hotkeyHint", _hotkeyHint, "");
  fields("_tooltipOffset", _tooltipOffset);
}

void SkillButtonBase::OnWake() {
  SelectableButton::OnWake();
  for (const auto& button : _cancelButtons) button->Clicked.Subscribe(this, &SkillButtonBase::OnCancel);
  for (const auto& button : _useButtons) button->Clicked.Subscribe(this, &SkillButtonBase::OnClick);
  // _prevSecs starts at -1, so this first call isn't taken for a repeat; it hides the number and
  // gives the icons their full alpha.
  ShowCooldown(0);
}

void SkillButtonBase::Init(const LocalBattle& battle, int index, const std::string& skillId,
                           const std::string& generalId) {
  _id = skillId;
  _listIdx = index;
  _idHashcode = IdHash(skillId);
  _generalId = generalId;
  _generalLevel = battle.Setup()->general.level;
  _skillData = simulation::GetSkillDataByHashcode(battle.frame, _idHashcode);
  // Thrown before any look is changed. On a new button _skillData stays null, and OnLateFrame,
  // StateInBattle and the clicks of both kinds of button test for that.
  if (!_skillData) throw KeyNotFoundException(Format("The battle doesn't know the skill {0}.", skillId));

  auto& look = VisualConfigProvider::SkillResourcesConfig().GetSkillSettings(skillId);
  for (const auto& icon : _icons) ShowWhenLoaded(icon, look.LoadMetaIcon()).Forget();
  _costText->SetText(std::to_string(_skillData->cost));
  // Both ids share one UI element id, which OnClick later reports; the other skills get the
  // general one.
  const bool isMissileStrike = skillId == "missile_strike" || skillId == "tutorial_missile_strike";
  _uiObject->UpdateId(isMissileStrike ? UIElementId::SkillButton_MissileStrike : UIElementId::GeneralPanel_SkillButton);
  // The subclasses read _skillData, _generalLevel and the skill's id in here, so this has to
  // follow the assignments above.
  OnSetUp();
  // A new button is in NotActivate already, so this raises nothing, but both versions of SetState
  // refresh the looks before they compare the states.
  SetState(NotActivate);
  TakeKeys();
}

// The key counts when it goes down, because fast fingers click before they let go of it.
void SkillButtonBase::TakeKeys() {
  const auto desktop = StandaloneInputController::Find();
  if (!desktop) return;
  const auto onPress = [this] {
    // ShowPressed picks its look by _state, so it goes before OnClick, which may change the state.
    ShowPressed(true);
    OnClick();
  };
  // Both callbacks hold a bare this, so the registration is kept in _key, which OnDestroy clears.
  // The index that events carry as skillIdx also chooses the key here.
  _key = desktop->GeneralSkills().RegisterAction(_listIdx, [this] { ShowPressed(false); }, onPress);
  if (_hotkeyHint) _hotkeyHint->SetHint(_key.action);
}

void SkillButtonBase::OnLateFrame() {
  // While the skill is aimed the frame update must not run: its UpdateState would replace InUse
  // with the battle's own state and end the aiming.
  if (!_skillData || _state == InUse) return;
  if (const auto battle = LocalBattle::Find(); battle && !battle->game.IsPaused()) OnUpdate(*battle);
}

SkillStateType SkillButtonBase::StateInBattle() const {
  const auto battle = LocalBattle::Find();
  return battle && _skillData ? simulation::GetSkillState(battle->frame, battle->player, _idHashcode) : NotActivate;
}

// The overrides do their own work first and call this last, so a click is reported even if the
// skill wasn't ready.
void SkillButtonBase::OnClick() { ReportButtonClick(_uiObject->Id()); }

void SkillButtonBase::OnConfirm() {
  // Takes the button out of InUse, which also lets OnLateFrame update it again.
  UpdateState();
  PlayVoice();
}

void SkillButtonBase::AnnounceAiming() {
  UIService::RaiseNew<battle::OnGeneralSkillUseClick>([this](auto& event) {
    event.skillData = _skillData;
    event.button = this;
    // The aiming may finish after the button is gone, so the callback holds a Ref and tests it
    // instead of keeping a bare this.
    event.callback = [self = Ref(this)] {
      if (self) self->OnConfirm();
    };
  });
}

void SkillButtonBase::SendWithoutTarget() const {
  simulation::ActivateSkillCommand command;
  command.skillHashCode = _idHashcode;
  Send(command);
}

void SkillButtonBase::PlayVoice() const {
  auto* const general = VisualConfigProvider::GeneralResourcesConfig().GetGeneralSettings(_generalId);
  if (general && general->VoiceSettings()) general->VoiceSettings()->PlaySound(_idHashcode);
}

void SkillButtonBase::ShowCooldown(int seconds) {
  // Called in every updated frame, but the label and icons are touched only when the whole number
  // changes. From 12 to 11 the text is rewritten; from 1 to 0 the label is hidden and the icons go
  // from 0.25 back to 1.
  if (std::exchange(_prevSecs, seconds) == seconds) return;
  SetVisible(_cooldownText, seconds >= 1);
  _cooldownText->SetText(widgets::FormatPaddedMinutes(seconds));
  constexpr float kBehindNumber = 0.25f;
  for (const auto& icon : _icons) icon->SetAlpha(seconds >= 1 ? kBehindNumber : 1);
}

// A phone's buttons explain themselves by other means.
void SkillButtonBase::OnPointerEnter(PointerEvent& /*event*/) {
  if (StandaloneInputController::IsEnabled())
    _explanation.OnPointerEnter(DestroyToken(), [this](TooltipCause cause) { return Explain(cause); });
}

// Returns false when there is nothing to explain: outside a battle, before Init, or during aiming.
bool SkillButtonBase::Explain(TooltipCause cause) const {
  const auto battle = LocalBattle::Find();
  if (!battle || !_skillData || _state == InUse) return false;
  ShowTooltip<SkillTooltip, SkillTooltipModel>(
      cause, TooltipPosition(*this, _tooltipOffset), [&](SkillTooltipValues& model) {
        model.SetupActiveSkill(_id, _generalLevel, *_skillData);
        model.NotEnoughBattlePoints = !simulation::HasEnoughBPToUseSkill(battle->frame, battle->player, _idHashcode);
      });
  return true;
}

void UISkillInfoBattleBody::Visit(Fields& fields) {
  fields("_name", _name);
  fields("_desc", _desc);
  fields("_cost", _cost);
  fields("_error", _error);
  fields("_level", _level);
  fields("_cooldown", _cooldown);
  fields("_notEnoughPoints", _notEnoughPoints);
  fields("_inCooldown", _inCooldown);
}

void UISkillInfoBattleBody::SetUp(const simulation::SkillData& skill, int generalLevel) {
  auto& looks = VisualConfigProvider::SkillResourcesConfig();
  const auto& look = looks.GetSkillSettings(skill.id.id);
  _name->SetText(Translate(look.nameLoc));
  // A general of level 0 is shown as level 1.
  _level->SetText(Format("{0} {1}", Translate(looks.levelLoc), std::max(generalLevel, 1)));
  _cost->SetText(std::to_string(skill.cost));

  SkillTooltipValues values;
  values.SetupActiveSkill(skill.id.id, generalLevel, skill);
  _cooldown->SetText(GetLocalizedTime(std::chrono::seconds(values.Cooldown.value_or(0))));
  const auto& arguments = ToBoldWithColor(values.DescriptionArgs, looks.tooltipParamsColor);
  // The extended description needs its arguments filled in. If that fails, the plain one is shown
  // instead, and an error is logged only if there were arguments to fill in.
  const auto description =
      TryFormatSpan(Translate(look.descExtLoc), std::vector<FormatArgument>(arguments.begin(), arguments.end()));
  if (!description && !arguments.empty()) s_log.Error("Failed to update description for skill: {0}", skill.id.id);
  _desc->SetText(description.value_or(Translate(look.descLoc)));
}

void UISkillInfoBattleBody::UpdateState(SkillStateType state) {
  // _state is empty at first, so the first call gets through whatever the state, NotActivate
  // included.
  if (std::exchange(_state, state) == state) return;
  SetVisible(_error, state != ReadyToUse && state != InUse);
  // NotActivate is put down to missing points and the other states to the cooldown, Active among
  // them. For ReadyToUse and InUse the text is set too, but the label is hidden.
  _error->SetText(Translate(state == NotActivate ? _notEnoughPoints : _inCooldown));
}

void DoubleStateSkillButton::Visit(Fields& fields) {
  SkillButtonBase::Visit(fields);
  fields("_availableNotSelected", _availableNotSelected);
  fields("_availableSelected", _availableSelected, "");
  fields("_notAvailableNotSelected", _notAvailableNotSelected);
  fields("_notAvailableSelected", _notAvailableSelected, "");
  fields("_selectionMode", _selectionMode);
  fields("_wait", _wait);
  fields("_skillInfoBattleTooltip", _skillInfoBattleTooltip, "");
  fields("_doubleClick", _doubleClick);
}

void DoubleStateSkillButton::OnWake() {
  using Self = DoubleStateSkillButton;
  SkillButtonBase::OnWake();
  UIService::Subscribe<battle::RecruitmentTargetingNeededEvent>(this, &Self::OnRecruitmentTargeting);
  UIService::Subscribe<battle::OnGeneralSkillCancelClick>(this, &Self::OnAimingCancelled);
}

void DoubleStateSkillButton::OnSetUp() {
  if (_skillInfoBattleTooltip) _skillInfoBattleTooltip->SetUp(*_skillData, _generalLevel);
}

void DoubleStateSkillButton::OnUpdate(const LocalBattle& battle) {
  UpdateState();
  const bool isSpent = _state == Active || _state == OnCooldown;
  const auto cooldown = simulation::IsSkillOnCooldown(battle.frame, battle.player, _idHashcode);
  // Outside Active and OnCooldown this is zero, which clears both the number and the wait image.
  const auto left = isSpent ? cooldown.value_or(0) : lockstep::FP();
  ShowCooldown(widgets::WholeSecondsUp(left));
  widgets::SetFill(_wait, views::Ratio(left, simulation::GetSkillCooldown(battle.frame, *_skillData)));
  if (!isSpent) return;
  const bool hasEnough = simulation::HasEnoughBPToUseSkill(battle.frame, battle.player, _idHashcode);
  // Raises the event only on the step from too few points to enough: with false, false, true, true
  // it goes out once, at the third. The flag is renewed only while the skill is active or cooling
  // down, and keeps its last value in between.
  if (!std::exchange(_hadEnoughPoints, hasEnough) && hasEnough)
    RaiseFor<battle::OnGeneralSkillEnoughBattlePoints>(*this);
}

void DoubleStateSkillButton::SetState(SkillStateType state) {
  const auto old = std::exchange(_state, state);
  // Comes before the test for an unchanged state, because ShowLooks may have put off an earlier
  // change for a pending click and needs the later calls to catch up.
  ShowLooks();
  if (_skillInfoBattleTooltip) _skillInfoBattleTooltip->UpdateState(state);
  if (state == old) return;
  if (state == InUse) AnnounceAiming();
  // Coming back from InUse isn't news, as the skill was ready before the aiming began. From
  // OnCooldown it counts as ready again; from NotActivate or Active the event about points is
  // raised.
  if (state != ReadyToUse || old == InUse) return;
  if (old == OnCooldown)
    RaiseFor<battle::OnGeneralSkillReady>(*this);
  else
    RaiseFor<battle::OnGeneralSkillEnoughBattlePoints>(*this);
}

// Each look takes its own clicks. One that is pressed stays until then, though the skill has become ready meanwhile.
void DoubleStateSkillButton::ShowLooks() const {
  // InUse doesn't wait for the click, so the selection look replaces the others at once.
  if (_state != InUse && HasPendingClick(*GetGameObject())) return;
  SetVisible(_selectionMode, _state == InUse);
  const bool isReady = _state == ReadyToUse;
  // The three conditions exclude each other, so one look of the five is meant to show. NotActivate
  // on a selected button, for example, gives _notAvailableSelected.
  const bool isNotReady = !isReady && _state != InUse;
  SetVisible(_availableNotSelected, isReady && !_selected);
  SetVisible(_availableSelected, isReady && _selected);
  SetVisible(_notAvailableNotSelected, isNotReady && !_selected);
  SetVisible(_notAvailableSelected, isNotReady && _selected);
}

void DoubleStateSkillButton::SetSelected(bool isSelected) {
  _selected = isSelected;
  ShowLooks();
  SetVisible(_skillInfoBattleTooltip, isSelected);
}

void DoubleStateSkillButton::OnClick() {
  if (!_skillData) return;
  // With _doubleClick the first click turns _selected from false to true and the second turns it
  // back, which leads to Use. Without it _selected is false after each click, so the first one
  // already uses the skill.
  SetSelected(_doubleClick && !_selected);
  if (_selected) {
    AnnounceSelected(this);
  } else {
    // Asks the battle again, because _state may date from an earlier frame or be held at InUse.
    if (StateInBattle() == ReadyToUse) Use();
    GameTriggersManager::Fire(ButtonClicked{UIElementId::SkillButton_Confirm});
  }
  SkillButtonBase::OnClick();
}

void DoubleStateSkillButton::Use() {
  HideHoverTooltips();
  if (_skillData->targetType != simulation::SkillData::TargetType::None) {
    UIService::RaiseNew<battle::RecruitmentTargetingCancelledEvent>();
    // Must precede SetState(InUse). This button hears the event too, and OnAimingCancelled would
    // take it straight out of the aiming it had just begun.
    CancelAiming();
    SetState(InUse);
    return Sound::PlayOneShot("event:/META/MetaTap");
  }
  PlayVoice();
  // A button without _doubleClick never gets to AnnounceSelected in OnClick, so it ends any other
  // button's aiming here.
  if (!_doubleClick) CancelAiming();
  SendWithoutTarget();
  // Nothing calls back for a skill without a target, so the confirmation is raised here; for an
  // aimed one OnConfirm does it.
  RaiseFor<battle::OnGeneralSkillConfirmed>(*this);
}

void DoubleStateSkillButton::OnConfirm() {
  SkillButtonBase::OnConfirm();
  RaiseFor<battle::OnGeneralSkillConfirmed>(*this);
}

void DoubleStateSkillButton::OnCancel() {
  // Doesn't change the state itself: the event brings the button to OnAimingCancelled, which does.
  // The test keeps a button that isn't aiming from cancelling the aiming of another.
  if (_state == InUse) CancelAiming();
}

void DoubleStateSkillButton::ShowPressed(bool isPressed) {
  if (isPressed) {
    const auto look = _state == ReadyToUse ? _availableNotSelected : _notAvailableNotSelected;
    // The trigger is remembered because the state may change while the key is held; the release
    // must go to the look that was pressed. The exchange below makes a release without a press do
    // nothing.
    _pressed = look->GetComponent<ButtonVisualTrigger>();
    if (_pressed) _pressed->TriggerDown();
  } else if (const auto pressed = std::exchange(_pressed, nullptr)) {
    pressed->TriggerUp();
  }
}

void DoubleStateSkillButton::Unselect() {
  if (_selected && MayUnselect(*this)) SetSelected(false);
}

void DoubleStateSkillButton::OnOtherSelected() {
  OnCancel();
  Unselect();
}

void DoubleStateSkillButton::OnRecruitmentTargeting(const battle::RecruitmentTargetingNeededEvent& /*event*/) {
  OnOtherSelected();
}

void DoubleStateSkillButton::OnAimingCancelled(const battle::OnGeneralSkillCancelClick& /*event*/) {
  // The event reaches the buttons that aren't aiming as well, so only one in InUse rereads its
  // state, while the pressed visuals are reset on all of them.
  if (_state == InUse) UpdateState();
  for (const auto& trigger : GetComponentsInChildren<ButtonVisualTrigger>()) trigger->ResetVisual();
}

void SkillButton::Visit(Fields& fields) {
  SkillButtonBase::Visit(fields);
  fields("notAvailableState", _notAvailableState);
  fields("availableState", _availableState);
  fields("selectionModeState", _selectionModeState);
  fields("activatedState", _activatedState);
  fields("onCooldownState", _onCooldownState);
  fields("progressImage", _progressImage);
  fields("longTaps", _longTaps);
}

void SkillButton::OnSetUp() {
  for (const auto& longTap : _longTaps) longTap->Init(nullptr, SkillId());
}

void SkillButton::SetState(SkillStateType state) {
  // The state selects the one to show, so the order of this list matters. It runs before the
  // comparison so that the first call from Init sets the looks too.
  ShowOnly({_notAvailableState, _availableState, _selectionModeState, _activatedState, _onCooldownState}, state);
  if (std::exchange(_state, state) == state) return;
  _progressImage->SetFillAmount(0);
  if (state == InUse) AnnounceAiming();
}

void SkillButton::OnUpdate(const LocalBattle& battle) {
  // Has to come before the fill is set below, since a change of state puts the progress image back
  // to 0.
  UpdateState();
  const auto cooldown = simulation::IsSkillOnCooldown(battle.frame, battle.player, _idHashcode);
  ShowCooldown(_state == OnCooldown ? cooldown.value_or(0).ToInt() : 0);
  if (const auto left = simulation::IsSkillActive(battle.frame, battle.player, _idHashcode))
    widgets::SetFill(_progressImage, views::Ratio(*left, _skillData->GetDuration(battle.frame, battle.player).seconds));
}

void SkillButton::OnClick() {
  using enum simulation::SkillType;
  if (!_skillData) return;
  const auto type = _skillData->type;
  // These three types are aimed, and only if the battle says they are ready. The others are sent
  // without asking for the state here.
  if (type != MissileStrike && type != ImmortalityZoned && type != DirectStrike)
    SendWithoutTarget();
  else if (StateInBattle() == ReadyToUse)
    SetState(InUse);
  SkillButtonBase::OnClick();
}

}  // namespace game::hud
