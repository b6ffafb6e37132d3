/*
 * Runs the buttons that trigger the skill of the selected squads, one for ordinary skills and one
 * for carriers that gather or release troops. The base class keeps the list of squads with a
 * skill, renews it when the selection or a cover changes, and shows the button if they share one
 * skill and the derived class accepts it. While it is visible, each battle update lets the derived
 * class refresh its state. A click or hotkey sends simulation commands squad by squad, so the
 * simulation and not the button carries the skill out.
 */
#include "battle/hud/squad_skill_buttons.h"

#include "battle/hud/hud_helpers.h"
#include "battle/sound/voice_package.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/squad_view.h"
#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/conversions.h"
#include "services/guidance/game_triggers.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover.h"
#include "simulation/flow/players.h"
#include "simulation/skills/commands.h"
#include "simulation/skills/skill_data.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad_data.h"
#include "simulation/weapons/hits.h"
#include "ui/hotkeys/ui_hotkey_hint.h"
#include "ui/tooltips/families/skill_tooltip.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/button.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::hud {
namespace {

using simulation::SkillData;
using simulation::SquadSkillApplier;
using views::SquadView;

// The carrier checks walk through squads and their units, so they don't run on each update.
constexpr int kTicksBetweenCarrierChecks = 10;

SkillResourceConfig::SkillSettings& LookOf(const SquadView& squad) {
  return VisualConfigProvider::SquadSkillResourceConfig().GetSkillSettings(squad.Conf()->metaConnector.id);
}

// An ally's squad leaves only when he says so.
std::vector<lockstep::EntityRef> OwnPassengersOf(const LocalBattle& battle, const SquadView& carrier) {
  const auto& frame = battle.frame;
  const auto* const squad = carrier.Read<simulation::Squad>();
  if (!squad || frame.Resolve(squad->units).Count() == 0) return {};
  // The cover is read from the first unit of the carrier, so a squad without units has no
  // passengers.
  const auto* const cover = frame.Get<simulation::Cover>(frame.Resolve(squad->units)[0]);
  if (!cover) return {};
  const auto inside = frame.Resolve(cover->squad);
  // Copied into a vector of its own, so that taking out the allies' squads leaves the frame's list
  // as it is.
  std::vector<lockstep::EntityRef> passengers(inside.begin(), inside.end());
  std::erase_if(passengers, [&](auto passenger) { return simulation::OwnerOf(frame, passenger) != battle.player; });
  return passengers;
}

bool IsAnySquadInRange(const LocalBattle& battle, const SkillData& skill, const Vector3& position) {
  const auto& frame = battle.frame;
  for (auto [entity, squad, owner, coverable] :
       frame.Filter<simulation::Squad, simulation::PlayerComponent, simulation::Coverable>()) {
    // Squads already in a cover can't be gathered, so they don't count.
    if (owner.value != battle.player || coverable.isInCover) continue;
    // One unit within the radius is enough for its squad, and a unit exactly on the edge counts.
    for (const auto unit : frame.Resolve(squad.units))
      if (const auto* const place = frame.Get<lockstep::Transform3D>(unit);
          place && Distance(lockstep::ToVector3(place->position), position) <= ToFloat(skill.Zone.Circle.radius))
        return true;
  }
  return false;
}

}  // namespace

void SquadSkillButtonBase::Visit(Fields& fields) {
  fields("_activationButton", _activationButton);
  fields("_skillIcon", _skillIcon);
  fields("_skillName", _skillName);
  fields("_hotkeyHint", _hotkeyHint, "");
  fields("_tooltipOffset", _tooltipOffset);
  fields("_alternativeHotkey", _alternativeHotkey);
}

void SquadSkillButtonBase::OnWake() {
  using Self = SquadSkillButtonBase;
  _activationButton->Clicked.Subscribe(this, &Self::ActivateSkill);
  BattleEvents().updated.Subscribe(this, &Self::OnUpdated);
  BattleEvents().Subscribe(this, &Self::OnCoverChanged);
  if (const auto input = InputController::Find())
    input->Subscribe<battle::SquadSelectionChangedEvent>(this, &Self::OnSelectionChanged);
  const auto desktop = StandaloneInputController::Find();
  if (!desktop) return;
  auto& keys = desktop->SquadSkill();
  const auto onKey = [this] {
    // The key is bound once and works whether or not the button is shown, so a hidden button has
    // to ignore it here.
    if (GetGameObject()->IsActive()) ActivateSkill();
  };
  _key = _alternativeHotkey ? keys.SetAlternativeAction(onKey) : keys.AddAction(onKey);
  if (_hotkeyHint)
    _hotkeyHint->SetHint(_alternativeHotkey ? &keys.GetAlternativeInputAction() : &keys.GetInputAction());
}

// Gives the one skill that the listed squads have in common. Squads that are gone or have no skill
// are passed over: two with skill A and one that is gone give A, while A and B give null, and the
// button hides. A result that isn't null therefore means that the list isn't empty.
const SkillData* SquadSkillButtonBase::SharedSkill() const {
  const SkillData* shared = nullptr;
  for (const auto& squad : _skillAppliers) {
    const auto* const applier = squad ? squad->Read<SquadSkillApplier>() : nullptr;
    if (!applier) continue;
    const auto* const skill = squad->Game()->VerifiedFrame().Find(applier->skillDataRef);
    if (shared && skill != shared) return nullptr;
    shared = skill;
  }
  return shared;
}

void SquadSkillButtonBase::OnSelectionChanged(const battle::SquadSelectionChangedEvent& /*event*/) {
  UpdateButtonState(SelectedSquads());
}

// While nobody with a skill is selected, a squad that enters or leaves a cover has the button to itself.
void SquadSkillButtonBase::OnCoverChanged(const simulation::SquadCoverEvent& event) {
  auto squads = _skillAppliers;
  // Views may have gone since the list was made, and UpdateButtonState dereferences each entry.
  std::erase_if(squads, [](const auto& squad) { return !squad; });
  const auto entered = BattleServices::Get<views::PooledEntityViewUpdater>()->GetView<SquadView>(event.entityRef);
  if (squads.empty() && entered && entered->IsOwnedByPlayer()) squads.push_back(entered);
  // A cover event about a squad outside the list changes nothing for this button.
  if (entered && std::ranges::count(squads, entered) > 0) UpdateButtonState(std::move(squads));
}

// Squads that deploy have a button of their own in this place.
void SquadSkillButtonBase::UpdateButtonState(std::vector<Ref<SquadView>> squads) {
  // Must be asked before the next line, which drops squads without a skill: one that deploys but
  // applies no skill would be missed.
  const bool isAnyDeployable = std::ranges::any_of(SelectedSquads(), &SquadView::CanDeploy) ||
                               std::ranges::any_of(squads, &SquadView::CanDeploy);
  std::erase_if(squads, [](const auto& squad) { return !squad->IsSkillApplier(); });
  // The list is stored before the questions below, because SharedSkill and IsButtonAvailable read
  // it from the field.
  _skillAppliers = std::move(squads);
  const auto* const skill = SharedSkill();
  const bool isShown = skill && !isAnyDeployable && IsButtonAvailable(*skill);
  SetVisible(this, isShown);
  if (!isShown) return;
  ShowSkill();
  // Refreshes at once, so the button doesn't show the state of the previous squads until the next
  // battle update.
  if (const auto battle = LocalBattle::FindFought()) Update(*battle, *skill);
}

void SquadSkillButtonBase::OnUpdated(lockstep::Session& /*game*/) {
  if (!GetGameObject()->IsActive()) return;
  const auto battle = LocalBattle::FindFought();
  // Hides the button when the fight is over or no shared skill is left. Since a hidden button
  // returns above, it takes UpdateButtonState to bring it back.
  if (const auto* const skill = battle ? SharedSkill() : nullptr)
    Update(*battle, *skill);
  else
    SetVisible(this, false);
}

void SquadSkillButtonBase::ActivateSkill() {
  const auto battle = LocalBattle::Find();
  // Availability is tested again at the press, since it may have changed after the button was last
  // shown or refreshed.
  if (const auto* const skill = battle ? SharedSkill() : nullptr; skill && IsButtonAvailable(*skill))
    for (const auto& squad : _skillAppliers)
      if (squad && squad->IsAlive()) ActivateFor(*battle, *squad, *skill);
  ReportButtonClick(UIElementId::TroopsFeature_ActivateSquadSkill);
  _explanation.Hide();
}

void SquadSkillButtonBase::OnPointerEnter(PointerEvent& /*event*/) {
  _explanation.OnPointerEnter(DestroyToken(), [this](TooltipCause cause) { return Explain(cause); });
}

// Returns false if there is no shared skill to explain, and true once the tooltip has been asked
// for.
bool SquadSkillButtonBase::Explain(TooltipCause cause) {
  const auto* const skill = SharedSkill();
  if (!skill) return false;
  const auto& look = LookOf(*_skillAppliers.front());
  ShowTooltip<SkillTooltip, SkillTooltipModel>(
      cause, TooltipPosition(*this, _tooltipOffset),
      [&](SkillTooltipValues& model) { model.SetupSquadSkill(look.nameLoc, look.descLoc, skill->cooldown.ToInt()); });
  return true;
}

void ActivateSquadSkillButton::Visit(Fields& fields) {
  SquadSkillButtonBase::Visit(fields);
  fields("_cooldownObject", _cooldownObject);
  fields("_cooldownText", _cooldownText);
}

// One squad in a cover is enough to withhold the button from the whole selection. Carrier
// abilities are left to CarrierSkillButton, so the two never offer the same skill.
bool ActivateSquadSkillButton::IsButtonAvailable(const SkillData& skill) const {
  return skill.type != simulation::SkillType::CarrierAbility &&
         std::ranges::none_of(_skillAppliers, [](const auto& squad) { return squad && squad->IsInCover(); });
}

void ActivateSquadSkillButton::ActivateFor(const LocalBattle& /*battle*/, const SquadView& squad, const SkillData&) {
  const auto forward = lockstep::ToFPVector3(squad.GetTransform()->Forward());
  simulation::ActivateSquadSkillCommand command;
  command.entityRef = squad.Entity();
  command.skillInput.position = lockstep::ToFPVector3(squad.GetTransform()->Position());
  // The direction lies on the ground plane, so the height is dropped: a forward of (0.6, 0, 0.8)
  // becomes (0.6, 0.8).
  command.skillInput.direction = {forward.x, forward.z};
  Send(command);
}

void ActivateSquadSkillButton::ShowSkill() {
  auto& look = LookOf(*_skillAppliers.front());
  ShowWhenLoaded(_skillIcon, look.LoadIcon()).Forget();
  _skillName->SetText(Translate(look.nameLoc));
}

void ActivateSquadSkillButton::Update(const LocalBattle& /*battle*/, const SkillData& /*skill*/) {
  // The shortest cooldown counts: with 12 and 5 seconds left the text shows 5, and with 12 and 0
  // the button is ready because one squad can act. The callers have found a shared skill, so at
  // least one squad replaces the starting maximum.
  auto cooldown = lockstep::FP::kMax;
  for (const auto& squad : _skillAppliers)
    if (const auto* const applier = squad ? squad->Read<SquadSkillApplier>() : nullptr)
      cooldown = std::min(cooldown, applier->cooldown);
  SetVisible(_activationButton, cooldown <= 0);
  SetVisible(_cooldownObject, cooldown > 0);
  const int seconds = widgets::WholeSecondsUp(cooldown);
  // The text is set only when the whole second changes, not on each update.
  if (std::exchange(_lastUpdatedTimer, seconds) != seconds) _cooldownText->SetText(widgets::FormatMinutes(seconds));
}

void CarrierSkillButton::Visit(Fields& fields) {
  SquadSkillButtonBase::Visit(fields);
  fields("_isGatheringMode", _isGatheringMode);
  fields("_blinkingCircle", _blinkingCircle);
  fields("_unavailableObject", _unavailableObject);
}

bool CarrierSkillButton::IsButtonAvailable(const SkillData& skill) const {
  return skill.type == simulation::SkillType::CarrierAbility;
}

// Gathering needs an own squad outside a cover within the skill's radius, and releasing needs an
// own passenger aboard. Update uses this for the look of the button and ActivateFor for the order,
// so both follow one rule.
bool CarrierSkillButton::HasWork(const LocalBattle& battle, const SquadView& carrier, const SkillData& skill) const {
  return _isGatheringMode ? IsAnySquadInRange(battle, skill, carrier.GetTransform()->Position())
                          : !OwnPassengersOf(battle, carrier).empty();
}

void CarrierSkillButton::ActivateFor(const LocalBattle& battle, const SquadView& squad, const SkillData& skill) {
  // The button is ready as soon as one carrier has work, so with several selected the idle ones
  // are left out here and neither send a command nor speak.
  if (!HasWork(battle, squad, skill)) return;
  if (_isGatheringMode) {
    simulation::GatherIntoCarrierCommand command;
    command.squadWithCover = squad.Entity();
    // The same radius that HasWork has tested.
    command.radius = skill.Zone.Circle.radius;
    Send(command);
  } else {
    simulation::OutOfCoverCommand command;
    // Read anew at the press, as passengers may have changed since the last check.
    command.selected = OwnPassengersOf(battle, squad);
    Send(command);
  }
  squad.ActivateLeaderVoice(_isGatheringMode ? sound::Voice::CarrierCollectUnits : sound::Voice::CarrierFreeUnits);
  // Its animation starts with its activation.
  SetVisible(_blinkingCircle, false);
  SetVisible(_blinkingCircle, true);
}

void CarrierSkillButton::ShowSkill() {
  _skillName->SetText(Translate(_isGatheringMode ? "Common/COLLECT" : "Common/CARRIER_FREE_UNITS"));
  SetVisible(_blinkingCircle, false);
  // Starts the interval afresh, so that the checks of the carriers shown before don't delay the
  // first one for these.
  _updates = {};
}

void CarrierSkillButton::Update(const LocalBattle& battle, const SkillData& skill) {
  // Between two checks the button keeps its state, so it may lag behind the battle by some ticks.
  // ActivateFor tests again and isn't misled by that.
  if (!_updates.IsDue(battle.frame, kTicksBetweenCarrierChecks)) return;
  const bool hasWork = std::ranges::any_of(
      _skillAppliers, [&](const auto& carrier) { return carrier && HasWork(battle, *carrier, skill); });
  SetVisible(_activationButton, hasWork);
  SetVisible(_unavailableObject, !hasWork);
}

}  // namespace game::hud
