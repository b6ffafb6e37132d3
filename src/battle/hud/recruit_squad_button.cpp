/*
 * Turns clicks and drags on a recruitment card into recruit commands, and keeps the card's look in
 * step with the battle. A click goes through OnClick, which either sends the command at once or
 * starts aiming and leaves the sending to the confirming event. A drag ends in RecruitAt instead.
 * Cards and drags listen to the same cancel event, so one cancel reaches them all, and each holds
 * its own flag or token to know whether it is concerned. Init must come first: OnLateFrame does
 * nothing while the hash is zero.
 */
#include "battle/hud/recruit_squad_button.h"

#include "battle/camera/plane_targeting_util.h"
#include "battle/contracts/battle_profile_holder.h"
#include "battle/contracts/skill_events.h"
#include "battle/hud/hud_helpers.h"
#include "battle/hud/not_enough_tooltip.h"
#include "battle/hud/tier_upgrade.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/targeted_recruitment_visual_zone.h"
#include "battle/widgets/battle_price_view.h"
#include "battle/widgets/card_icons.h"
#include "framework/locators/find_service.h"
#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "platform/lockstep_view/conversions.h"
#include "simulation/economy/resource_system.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/recruiter.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_evaluation.h"
#include "ui/hotkeys/ui_hotkey_hint.h"
#include "ui/items/meta_tooltips.h"
#include "ui/tooltips/families/card_tooltip.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/button.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::hud {
namespace {

using views::BattleResource;

constexpr float kDropRadius = 3;

std::weak_ptr<const void> s_pull;  // while any card is pulled; each thumb may have one

template <class Command>
Command Recruiting(lockstep::EntityRef recruiter, int squadHash) {
  Command command;
  command.creatorRef = recruiter;
  command.squadHash = squadHash;
  return command;
}

template <class Command>
Command RecruitingTo(lockstep::EntityRef recruiter, int squadHash, const Vector3& target) {
  auto command = Recruiting<Command>(recruiter, squadHash);
  command.target = lockstep::ToFPVector3(target);
  return command;
}

}  // namespace

// Counts as a click beside the card, which a selected card answers in OnMissClicked by trying to
// unselect itself and so to close this panel.
void UISquadInfoBattleTooltip::OnPointerClick(PointerEvent& /*event*/) { UIService::RaiseNew<MissClicked>(); }

void UISquadInfoBattleTooltip::Visit(Fields& fields) { fields("_info", _info); }

void UISquadInfoBattleTooltip::SetUp(const std::string& metaId) {
  SetVisible(_info, true);
  _info->SetUp(metaId);
}

void UISquadInfoBattleTooltip::SetActive(bool isActive) { SetVisible(this, isActive); }

// The recruiter and the hash are kept from here until the drop, whereas a click on the card looks
// the recruiter up anew.
void UIRecruitSquadDragButton::Init(int squadHash, lockstep::EntityRef creatorRef, bool isTargetingSquadSpawn) {
  _squadHash = squadHash;
  _creatorRef = creatorRef;
  _isTargetingSquadSpawn = isTargetingSquadSpawn;
}

// A cancel from anywhere takes the token from _pull, after which OnEndDrag finds nothing to finish
// and recruits nothing.
void UIRecruitSquadDragButton::OnWake() {
  UIService::Subscribe<battle::RecruitmentTargetingCancelledEvent>(this, &UIRecruitSquadDragButton::OnCancelled);
}

void UIRecruitSquadDragButton::OnBeginDrag(PointerEvent& event) {
  if (event.Button != PointerButton::Primary || _pull) return;
  // The first pull makes the token and later ones share it, so its use count is the number of
  // cards being pulled. s_pull only observes it: with two cards pulled, the first release leaves
  // the count at 1, and the second lets s_pull expire.
  _pull = s_pull.lock();
  if (!_pull) s_pull = _pull = std::make_shared<int>();
  UIService::RaiseNew<battle::RecruitmentTargetingNeededEvent>();
}

void UIRecruitSquadDragButton::OnDrag(PointerEvent& event) {
  // Without a token the pull was never begun or has been cancelled, and the zone must not follow
  // the pointer any more.
  if (const auto zone = FindService<views::TargetedRecruitmentVisualZone>(); zone && _pull)
    zone->PullTo(event.Position);
}

void UIRecruitSquadDragButton::OnEndDrag(PointerEvent& event) {
  // The exchange gives up this card's share before s_pull is tested below; were it still held
  // there, s_pull could never have expired. Another pointer button returns before the exchange and
  // leaves the pull alive.
  if (event.Button != PointerButton::Primary || !std::exchange(_pull, nullptr)) return;
  // Only the last pull to end closes the aiming, whether or not a squad is then recruited. The
  // drop uses the position of the pointer event, so it doesn't depend on the aiming still being
  // shown.
  if (s_pull.expired()) UIService::RaiseNew<battle::RecruitmentTargetingCancelledEvent>();
  // Letting go over the interface, for instance back on the panel, gives the pull up without
  // recruiting.
  if (StandaloneInputController::IsClickOverUI(event.Position)) return;
  if (const auto point = GroundUnder(event.Position)) RecruitAt(*point);
}

// The battle itself decides about the cooldown and the price.
void UIRecruitSquadDragButton::RecruitAt(const Vector3& point) const {
  const auto battle = LocalBattle::Find();
  // The place is checked with a radius of 3 around the point, and a blocked one ends the drop
  // without a command.
  if (!battle || camera::PlaneTargetingUtil::IsPositionBlocked(battle->frame, battle->player, point, kDropRadius,
                                                               camera::PositionBlockCheck::All))
    return;
  // A squad that lands where it is aimed gets the same command as after a confirmed click; for the
  // others the point goes along in the command that recruits and moves.
  if (_isTargetingSquadSpawn)
    Send(RecruitingTo<simulation::TargetedRecruitSquadCommand>(_creatorRef, _squadHash, point));
  else
    Send(RecruitingTo<simulation::RecruitAndMoveSquadCommand>(_creatorRef, _squadHash, point));
  Execute(input::AwaitRecruitInputCommand());
}

void UIRecruitSquadButton::Visit(Fields& fields) {
  fields("_availableNotSelected", _availableNotSelected);
  fields("_availableSelected", _availableSelected, "");
  fields("_availableTargeting", _availableTargeting);
  fields("_cooldownNotSelected", _cooldownNotSelected);
  fields("_cooldownSelected", _cooldownSelected, "");
  fields("_locked", _locked);
  fields("_infoButton", _infoButton);
  fields("_icon", _icon);
  fields("_cardType", _cardType);
  fields("_rarityBorder", _rarityBorder);
  fields("_shortName", _shortName, "");
  fields("_priceTeampoints", _priceTeampoints);
  fields("_priceSupply", _priceSupply);
  fields("_cooldownTimer", _cooldownTimer);
  fields("_unlockTierProgress", _unlockTierProgress);
  fields("_uiObject", _uiObject, ".");
  fields("_nestedUIObjects", _nestedUIObjects);
  // This and the drag button below are tested before use, as is _shortName, so a card can do
  // without them.
  fields("_hotkeyHint", _hotkeyHint, "");
  fields("_dragButton", _dragButton, "");
  fields("_tooltipNotEnough", _tooltipNotEnough);
  fields("_tooltipOffset", _tooltipOffset);
  fields("_doubleClick", _doubleClick);
}

void UIRecruitSquadButton::OnWake() {
  using Self = UIRecruitSquadButton;
  SelectableButton::OnWake();
  _infoButton->Clicked.Subscribe(this, &Self::OnClick);
  _infoButton->PointerEntered.Subscribe(this, &Self::ShowCardTooltip);
  _infoButton->PointerExited.Subscribe(this, &Self::HideCardTooltip);
  // These events reach each card; _isTargeting tells the one that is being aimed from the rest.
  UIService::Subscribe<battle::RecruitmentTargetingConfirmedEvent>(this, &Self::OnTargetingConfirmed);
  UIService::Subscribe<battle::RecruitmentTargetingCancelledEvent>(this, &Self::OnTargetingCancelled);
}

// Copies what later frames need out of the config, so the card doesn't keep a pointer to it. The
// player must already have a recruiter, because it is dereferenced here; UIRecruitmentPanel::Build
// returns early until there is one.
void UIRecruitSquadButton::Init(const LocalBattle& battle, const std::string& metaDataId,
                                const simulation::RecruitConfig& config, Ref<UISquadInfoBattleTooltip> info) {
  const auto& frame = battle.frame;
  const auto recruiter = simulation::TryGetRecruiterRef(frame, battle.player);
  const auto& squad = *frame.Find(config.info.descriptionAsset);
  _metaDataId = metaDataId;
  _hash = config.info.idHashcode;
  _tier = config.info.tier;
  _info = info;
  _isTargetedSpawn = squad.isTargetedSpawn;

  const auto* const teamPoints =
      frame.Resolve(frame.Get<simulation::Recruiter>(recruiter)->recruitTeampointsPriceCache).Find(_hash);
  // The recruiter's cached price wins over the squad's own. The pointer is tested, not the number,
  // so a cached 0 stands even if the squad's cost is 5.
  _priceTeampointsValue = teamPoints ? *teamPoints : squad.TeamPointsCost;
  _priceSupplyValue = config.info.price.supply;
  _priceTeampoints->Set(BattleResource::Teampoints, _priceTeampointsValue);
  _priceSupply->Set(BattleResource::Supply, _priceSupplyValue);

  ShowSquad(squad);
  SetElementIds(squad);
  if (_dragButton) _dragButton->Init(_hash, recruiter, _isTargetedSpawn);
}

void UIRecruitSquadButton::ShowSquad(const simulation::SquadData& squad) {
  auto* const look = VisualConfigProvider::SquadResourcesConfig().GetResource(squad.metaConnector.idHashcode);
  // Without the updater the skin id stays empty, and the portrait is still requested.
  const auto views = FindService<views::PooledEntityViewUpdater>();
  const auto skinId = views ? views->GetCardSkin(0, _metaDataId) : std::string();
  // The portrait loads in the background, so the rest of the card is filled in without waiting for
  // it.
  ShowWhenLoaded(_icon, widgets::LoadPortrait(_metaDataId, skinId, look, widgets::PortraitShape::Circle)).Forget();
  widgets::ShowCardType(_cardType, _metaDataId);
  if (_shortName && look) _shortName->SetText(Translate(look->shieldNameLocKey));
  const auto config = MetaServer::Config();
  if (const auto& card = config->cards.Get(squad.metaConnector.id))  // unless it is configured no longer
    _rarityBorder->SetColor(
        VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(card->rarity).glowSettings.borderColor);
}

void UIRecruitSquadButton::SetElementIds(const simulation::SquadData& squad) {
  using enum UIElementId;
  constexpr std::array kButtonIds{WidgetSquadHire_Tier_1, WidgetSquadHire_Tier_2, WidgetSquadHire_Tier_3};
  constexpr std::array kStateIds{BtnSquadRecruit_State_Tier1, BtnSquadRecruit_State_Tier2, BtnSquadRecruit_State_Tier3};
  // Must precede the cast: tier 0 would otherwise turn into a huge unsigned index. Tiers 1 to 3
  // give the indices 0 to 2, and both arrays need an entry for each tier.
  if (_tier < 1 || _tier > std::ssize(kButtonIds)) throw ArgumentOutOfRangeException("tier");
  const auto index = static_cast<std::size_t>(_tier - 1);
  // Infantry of the first tier has an id of its own; the other squads share one per tier.
  const bool isFirstInfantry = _tier == 1 && simulation::IsInfantry(squad.UnitType);
  _uiObject->UpdateId(isFirstInfantry ? WidgetSquadHire_Tier_1_Infantry : kButtonIds[index]);
  // Looks for the general id and replaces it with that of the tier, so it expects a freshly made
  // card that still carries the general one.
  for (const auto& nested : _nestedUIObjects)
    if (nested->Id() == BtnSquadRecruit_State) nested->UpdateId(kStateIds[index]);
}

void UIRecruitSquadButton::SetInputHint(InputAction* action) {
  if (_hotkeyHint) _hotkeyHint->SetHint(action);
}

// A card of tier 2 is open once the player's state says 2 or more. Without a state it counts as
// locked.
bool UIRecruitSquadButton::IsUnlocked(const LocalBattle& battle) const {
  const auto* const state = battle.State();
  return state && _tier <= state->tier;
}

lockstep::FP UIRecruitSquadButton::Cooldown(const LocalBattle& battle) const {
  const auto* const recruiter = simulation::TryGetRecruiter(battle.frame, battle.player);
  const auto* const cooldown = recruiter ? battle.frame.Resolve(recruiter->recruitCooldowns).Find(_hash) : nullptr;
  // No recruiter and no entry for this squad both mean that no cooldown is running.
  return cooldown ? *cooldown : lockstep::FP();
}

// Reports just the first obstacle, in the order of cooldown, team points and supply. A card that
// is cooling down while supply is short therefore says Time.
std::optional<BattleResource> UIRecruitSquadButton::Missing(const LocalBattle& battle) const {
  if (Cooldown(battle) > 0) return BattleResource::Time;
  if (!simulation::HasFreeTeampoints(battle.frame, battle.player, _priceTeampointsValue))
    return BattleResource::Teampoints;
  if (!simulation::HasSupply(battle.frame, battle.player, _priceSupplyValue)) return BattleResource::Supply;
  return std::nullopt;
}

bool UIRecruitSquadButton::CanRecruit() const {
  const auto battle = LocalBattle::FindFought();
  return battle && IsUnlocked(*battle) && !Missing(*battle);
}

void UIRecruitSquadButton::OnLateFrame() {
  const auto battle = LocalBattle::FindFought();
  // The hash is zero until Init has run, and the prices and the tier aren't set before that
  // either.
  if (!battle || _hash == 0) return;
  const bool isUnlocked = IsUnlocked(*battle);
  // A locked card is never asked what it lacks, so below it gets neither the available nor the
  // cooldown look.
  const auto missing = isUnlocked ? Missing(*battle) : std::nullopt;
  // With nothing missing this falls back to the default value of the enum, which then says nothing
  // about the card.
  _tooltipNotEnough->resource = missing.value_or(BattleResource{});

  // Exactly one of the next five conditions holds, as a missing resource implies an unlocked card.
  // The cooldown looks stand for team points and supply too, not for time alone. The targeting
  // look is independent and comes on top.
  SetVisible(_availableNotSelected, isUnlocked && !missing && !_isSelected);
  SetVisible(_availableSelected, isUnlocked && !missing && _isSelected);
  SetVisible(_cooldownNotSelected, missing && !_isSelected);
  SetVisible(_cooldownSelected, missing && _isSelected);
  SetVisible(_locked, !isUnlocked);
  SetVisible(_availableTargeting, _isTargeting);
  if (_hotkeyHint) _hotkeyHint->ChangeVisibility(isUnlocked);

  const float progress = ProgressToTier(*battle, _tier);
  widgets::SetFill(_unlockTierProgress, progress);
  SetVisible(_unlockTierProgress, progress > 0);
  // A locked card passes zero, which hides the timer.
  ShowCountdown(isUnlocked ? Cooldown(*battle) : lockstep::FP());
}

void UIRecruitSquadButton::ShowCountdown(lockstep::FP cooldown) {
  SetVisible(_cooldownTimer, cooldown > 0);
  const int seconds = widgets::WholeSecondsUp(cooldown);
  // The text is set only when the whole second changes: frames that give 5, 5 and 4 write it
  // twice. At zero the last number is kept, which still matches the hidden label, so a next
  // countdown starting with that number needs no new text.
  if (seconds > 0 && std::exchange(_lastUpdatedTimer, seconds) != seconds)
    _cooldownTimer->SetText(widgets::FormatMinutes(seconds));
}

// Its tooltip would cover the reason why it refuses.
void UIRecruitSquadButton::OnClick() {
  HideHoverTooltips();
  // A click on the card that is being aimed takes the aiming back and does nothing else.
  if (_isTargeting) return CancelTargeting();
  // With _doubleClick the first click only selects and explains. The second falls through, drops
  // the selection and recruits if it can; without _doubleClick the first click does so.
  if (_doubleClick && !_isSelected) {
    _isSelected = true;
    AnnounceSelected(this);
    return ShowInfo();
  }
  _isSelected = false;
  _info->SetActive(false);
  if (CanRecruit()) _isTargetedSpawn ? StartTargeting() : Recruit();
}

void UIRecruitSquadButton::Recruit() {
  // Not tested for null, since OnClick comes here only after CanRecruit has found a battle.
  const auto battle = LocalBattle::Find();
  Send(Recruiting<simulation::RecruitSquadCommand>(simulation::TryGetRecruiterRef(battle->frame, battle->player),
                                                   _hash));
  Execute(input::AwaitRecruitInputCommand());
  SendButtonNeed(_uiObject->Id());
}

// Whatever else is being aimed ends first, or one click on the map would confirm both.
void UIRecruitSquadButton::StartTargeting() {
  UIService::RaiseNew<battle::RecruitmentTargetingCancelledEvent>();
  UIService::RaiseNew<battle::OnGeneralSkillCancelClick>();
  // Set after the cancel event, not before: OnTargetingCancelled clears the flag on each card that
  // hears it, this one included.
  _isTargeting = true;
  UIService::RaiseNew<battle::RecruitmentTargetingNeededEvent>();
}

void UIRecruitSquadButton::OnTargetingConfirmed(const battle::RecruitmentTargetingConfirmedEvent& event) {
  const auto battle = LocalBattle::Find();
  // The flag is cleared first, so the aiming is over even if no command follows. The cooldown is
  // asked again because it may have begun since the aiming did, for example through a drag of the
  // same card.
  if (!std::exchange(_isTargeting, false) || !battle || Cooldown(*battle) > 0) return;
  const auto recruiter = simulation::TryGetRecruiterRef(battle->frame, battle->player);
  Send(RecruitingTo<simulation::TargetedRecruitSquadCommand>(recruiter, _hash, event.target));
  SendButtonNeed(_uiObject->Id());
}

void UIRecruitSquadButton::CancelTargeting() {
  // A card that isn't aiming stays silent, or it would end the aiming of another one. The flag is
  // down before the event goes out, so the card's own handler finds nothing left to change.
  if (std::exchange(_isTargeting, false)) UIService::RaiseNew<battle::RecruitmentTargetingCancelledEvent>();
}

void UIRecruitSquadButton::Unselect() {
  // MayUnselect can refuse, and then the selection, the aiming and the panel all stay; a caller
  // has to look at _isSelected afterwards.
  if ((!_isSelected && !_isTargeting) || !MayUnselect(*_infoButton)) return;
  _isSelected = false;
  CancelTargeting();
  _info->SetActive(false);
}

void UIRecruitSquadButton::OnMissClicked(const MissClicked& event) {
  // While aiming, a click on the map chooses the place and must not count as a miss.
  if (_isTargeting || !_isSelected) return;
  Unselect();
  // The click is used up only if the card really let go, and only if the event brought a function
  // for that.
  if (!_isSelected && event.consumeInput) event.consumeInput();
}

void UIRecruitSquadButton::ShowInfo() {
  const auto info = _info->GetTransform();
  // The panel is shared by the cards, so it is moved to this card's x each time and keeps its own
  // height.
  info->SetPosition({GetTransform()->Position().x, info->Position().y, 0});
  _info->SetActive(true);
  _info->SetUp(_metaDataId);
}

void UIRecruitSquadButton::ShowCardTooltip() {
  if (!StandaloneInputController::IsEnabled()) return;
  const auto profiles = FindService<battle::BattleProfileHolder>();
  const auto profile = profiles ? profiles->PlayerProfile() : nullptr;
  ShowTooltip<CardTooltip, CardTooltipModel>(
      TooltipCause::Hover, TooltipPosition(*_infoButton, _tooltipOffset), [&](CardTooltipValues& model) {
        // The id is set before the profile is asked, so a card the profile doesn't know still gets
        // a tooltip, only without its levels.
        model.id = _metaDataId;
        const auto card = profile ? profile->TryGetCardData(_metaDataId) : std::nullopt;
        if (!card) return;
        model.level = card->Level;
        model.sublevel = card->SubLevel;
        model.masteryLevel = card->MasteryLevel;
      });
}

void UIRecruitSquadButton::HideCardTooltip() { HideHoverTooltips(); }

}  // namespace game::hud
