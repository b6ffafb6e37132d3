/*
 * Drives one card of the troops list, from the tap on it to the look of its squad. Set ties the
 * card to a squad view and fills in what stays the same, such as portrait and level; the late
 * frame then refreshes health, reload, selection and skill colour until OnRelease cuts the tie and
 * leaves the card faded. Taps go through a handler that sorts them into single and double ones,
 * which the item turns into selecting the squad or moving the view to it. The squad view is shared
 * by nearly all of this, so it is set first and tested for null before each late update.
 */
#include "battle/hud/squad_item.h"

#include "battle/hud/hover_hint.h"
#include "battle/hud/hud_helpers.h"
#include "battle/hud/squad_item_battle_status.h"
#include "battle/input/input_helper.h"
#include "battle/plates/plate_elements.h"
#include "battle/plates/plate_indicators.h"
#include "battle/plates/ui_squad_effect_status_updater.h"
#include "battle/views/squad_view.h"
#include "battle/widgets/card_icons.h"
#include "framework/scene/view_extensions.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/covers/unit_deployment_data.h"
#include "simulation/skills/general.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/recruiter.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_evaluation.h"
#include "ui/hotkeys/ui_hotkey_hint.h"
#include "ui/tooltips/families/battle_tooltips.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/button.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::hud {
namespace {

// Looks for the squad by its hash among those the local player's recruiter offers. There is no
// tier without a battle, a recruiter or its configuration, or when the squad isn't on that list.
std::optional<int> RecruitTierOf(const simulation::SquadData& squad) {
  const auto battle = LocalBattle::Find();
  const auto* const recruiter = battle ? simulation::TryGetRecruiter(battle->frame, battle->player) : nullptr;
  const auto* const known = recruiter ? battle->frame.Find(recruiter->config) : nullptr;
  if (!known) return std::nullopt;
  for (const auto reference : known->info.squads)
    if (const auto* const config = battle->frame.Find(reference);
        config && config->info.idHashcode == squad.metaConnector.idHashcode)
      return config->info.tier;
  return std::nullopt;
}

}  // namespace

// Who taps it before each order wants to be sure of his selection.
void DoubleTapHandler::OnWake() {
  Touches::FingerUps().Subscribe(this, &DoubleTapHandler::OnFingerUp);
  Mouse::Presses().Subscribe(this, &DoubleTapHandler::OnMousePress);
}

void DoubleTapHandler::OnFingerUp(Finger& finger) {
  // A finger lifted from anything but this item breaks the pair, so tap, touch elsewhere, tap
  // gives two single taps.
  if (!finger.HasTouched(*GetGameObject())) _lastTapTime.reset();
}

void DoubleTapHandler::OnMousePress(PointerButton button) {
  if (button == PointerButton::Secondary) _lastTapTime.reset();
}

void DoubleTapHandler::OnPointerClick(PointerEvent& event) {
  if (event.Button != PointerButton::Primary) return;
  const auto now = GameTime::Now();
  // Taps at 10.0, 10.3 and 10.5 seconds give single, double, single: the second clears the time,
  // so the third starts a new pair although it is 0.2 seconds later. Taps half a second apart are
  // both single.
  const bool isSecond = _lastTapTime && now - *_lastTapTime < kDoubleTapThreshold;
  _lastTapTime = isSecond ? std::nullopt : std::optional(now);
  (isSecond ? DoubleTap : SingleTap).Raise();
}

void UISquadItemUIObjectIdUpdater::UpdateObjectId(const UISquadItem& item) {
  using enum UIElementId;
  const auto& squad = *item.Squad()->Conf();
  const auto tier = RecruitTierOf(squad);
  // A squad without a tier keeps the id the item had before.
  if (!tier) return;
  // There are ids for tiers 1 to 3 only, so another tier in the configuration is an error and not
  // a case to round off.
  if (*tier < 1 || *tier > 3) throw ArgumentOutOfRangeException("tier");
  // Infantry has an id of its own in tier 1 alone. In tier 2 or 3 it shares the id with the other
  // squads.
  const auto first = simulation::IsInfantry(squad.UnitType) ? WidgetSquadItem_Tier_1_Infantry : WidgetSquadItem_Tier_1;
  uiObject->UpdateId(*tier == 1 ? first : *tier == 2 ? WidgetSquadItem_Tier_2 : WidgetSquadItem_Tier_3);
}

void UISquadItem::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_cardType", _cardType);
  fields("_healthBar", _healthBar);
  fields("_reloadBar", _reloadBar);
  fields("_rank", _rank);
  fields("_name", _name, "");
  fields("_skillStatus", _skillStatus);
  fields("_skillEffectsInfoButton", _skillEffectsInfoButton, "");
  fields("_carrierLoadCounter", _carrierLoadCounter);
  fields("_level", _level, "");
  fields("_status", _status);
  fields("_canvasGroup", _canvasGroup, ".");
  fields("_selected", _selected);
  fields("_unselected", _unselected, "");
  fields("_idUpdater", _idUpdater);
  fields("_doubleTapHandler", _doubleTapHandler);
  fields("_hotkeyHint", _hotkeyHint, "");
  fields("_hoverHint", _hoverHint, ".");
  fields("_unitSkillAvailability", _unitSkillAvailability);
  fields("_availableColor", _availableColor);
  fields("_cooldownColor", _cooldownColor);
}

void UISquadItem::OnWake() {
  _doubleTapHandler->SingleTap.Subscribe(this, &UISquadItem::OnSingleTap);
  _doubleTapHandler->DoubleTap.Subscribe(this, &UISquadItem::OnDoubleTap);
  if (_skillEffectsInfoButton) _skillEffectsInfoButton->Clicked.Subscribe(this, &UISquadItem::ShowEffectsTooltip);
}

void UISquadItem::Set(Ref<views::SquadView> squadView, int siblingIndex,
                      Ref<plates::UIBuffEffectIconSlotPool> effectIcons) {
  // Must precede the calls below: the id updater reads the squad through Squad(), and ShowCard and
  // ShowSkillIcon read the field itself.
  _squadView = squadView;
  _siblingIndex = siblingIndex;
  // Undoes the fading by OnRelease, for an item that is given a new squad.
  _canvasGroup->SetAlpha(1);
  _idUpdater->UpdateObjectId(*this);
  _status->Init(squadView);
  _rank->Init(squadView);
  _skillStatus->Initialize(squadView, effectIcons);
  if (const auto battle = LocalBattle::Find()) _carrierLoadCounter->Initialize(battle->frame, squadView->Entity());
  if (_name) _name->SetSquad(squadView->Conf()->metaConnector.idHashcode, squadView->Entity());
  // A level below 1 is shown as 1.
  if (_level) _level->SetText(std::to_string(std::max(squadView->GetLevel(), 1)));
  ShowCard();
  ShowSkillIcon();
}

void UISquadItem::OnRelease() {
  // A second release finds no squad and does nothing, so the parts below are shut down once for
  // each Set. With the reference gone OnLateFrame stops as well, and nothing repaints the faded
  // item.
  if (!std::exchange(_squadView, nullptr)) return;
  constexpr float kLostAlpha = 0.3f;
  _canvasGroup->SetAlpha(kLostAlpha);
  SetVisible(_selected, false);
  _status->Unsubscribe();
  _skillStatus->Deinitialize();
  _carrierLoadCounter->Uninitialize();
}

void UISquadItem::ShowCard() {
  const auto& card = _squadView->Conf()->metaConnector;
  auto* const look = VisualConfigProvider::SquadResourcesConfig().GetResource(card.idHashcode);
  // Kept for ShowReload, which runs each late frame and would otherwise look up the configuration
  // again. A squad without an entry there shows no reload bar.
  _reloadBarVisible = look && look->reloadBarVisible;
  _hoverHint->SetName(look ? look->shieldNameLocKey : std::string());
  auto portrait = widgets::LoadPortrait(card.id, _squadView->GetUnitsSkin(), look, widgets::PortraitShape::Square);
  ShowWhenLoaded(_icon, std::move(portrait)).Forget();
  widgets::ShowCardType(_cardType, card.id);
}

void UISquadItem::ShowSkillIcon() {
  // Squads that neither apply a skill nor deploy aren't looked up at all, and their skill icon is
  // hidden.
  auto* const look =
      _squadView->IsSkillApplier() || _squadView->CanDeploy()
          ? VisualConfigProvider::SquadSkillResourceConfig().TryGetSkillSettings(_squadView->Conf()->metaConnector.id)
          : nullptr;
  const bool hasIcon = look && look->HasIcon();
  SetVisible(_unitSkillAvailability, hasIcon);
  if (hasIcon) ShowWhenLoaded(_unitSkillAvailability, look->LoadIcon()).Forget();
}

// A deployed unit that the player may pack up says nothing, and the next one is asked.
std::optional<bool> UISquadItem::IsSkillAvailable(const lockstep::Frame& frame) const {
  // A skill with a cooldown settles the matter before deployment is considered, and a cooldown of
  // exactly 0 counts as ready.
  if (const auto* const applier = _squadView->Read<simulation::SquadSkillApplier>()) return applier->cooldown <= 0;
  const auto* const squad = _squadView->Read<simulation::Squad>();
  if (!squad || !_squadView->CanDeploy()) return std::nullopt;
  // The first unit with an answer decides. If the first is deployed and can be packed up by hand
  // and the second isn't deployed, the result is true; if the first is deployed and can't be
  // packed up, it is false whatever the second does.
  for (const auto unit : frame.Resolve(squad->units)) {
    const auto* const deployment = frame.Get<simulation::UnitDeployment>(unit);
    if (!deployment) continue;
    if (!deployment->deployed) return true;
    if (!frame.Find(deployment->settings)->defaultMode.isManualDeployEnabled) return false;
  }
  return std::nullopt;
}

void UISquadItem::OnLateFrame() {
  if (!_squadView || !_squadView->Game()) return;
  _healthBar->UpdateWith(*_squadView);
  ShowReload();
  SetVisible(_skillEffectsInfoButton, !_skillStatus->EffectModels.empty());
  const bool isSelected = _squadView->IsSelected();
  SetVisible(_selected, isSelected);
  SetVisible(_unselected, !isSelected);
  // Repeated as long as the squad is selected, so a call for attention that arises meanwhile
  // doesn't show up once it is deselected.
  if (isSelected) _status->DivertAttention();
  SetVisible(_cardType, !_squadView->IsDelayedAppearing());
  // Without an answer the icon keeps the colour it had.
  if (const auto isAvailable = IsSkillAvailable(_squadView->Game()->VerifiedFrame()))
    _unitSkillAvailability->SetColor(*isAvailable ? _availableColor : _cooldownColor);
}

void UISquadItem::ShowReload() const {
  // The bar's own value counts too, so it stays in sight until it is full, even when the squad
  // reports no reloading any more. The value is read before the update below.
  const bool isReloading = _squadView->IsArming() || _squadView->IsShadowReloading() || _reloadBar->Value() < 1;
  _reloadBar->SetVisibility(_reloadBarVisible && isReloading && !_squadView->IsInCarrier());
  // Runs for a hidden bar as well, since the bar's value helps to decide whether it is shown the
  // next time.
  _reloadBar->UpdateWith(*_squadView);
}

void UISquadItem::ShowEffectsTooltip() {
  ShowTooltip<UnitBuffsTooltip, UnitBuffsTooltipModel>(
      TooltipCause::Click, _selected->GetTransform()->Position(),
      [this](UnitBuffsTooltipValues& model) { model.EffectModels = _skillStatus->EffectModels; });
}

void UISquadItem::SetHint(InputAction* action) {
  if (_hotkeyHint) _hotkeyHint->SetHint(action);
  _hoverHint->SetKey(action);
}

void UISquadItem::OnSingleTap() { input::GameplayCommands::SelectSquad(_squadView, ElementId()); }

void UISquadItem::OnDoubleTap() {
  // The first tap of the pair has already asked for the selection. If the squad still isn't
  // selected, the second tap asks again instead of moving the view.
  if (_squadView && _squadView->IsSelected())
    input::GameplayCommands::LookAtSquad(_squadView);
  else
    OnSingleTap();
}

}  // namespace game::hud
