/*
 * Shows passing states of a squad: progress bars, the load of a carrier and the details a player
 * asks for by key. The progress bars share one base, which reads a value from the verified frame
 * at each update and hides the bar at 0, so a subclass only supplies the share. The load counter
 * reads once when bound and then again on events. The details switcher follows the desktop's keys
 * and otherwise shows health bars by how full the first one is.
 */
#include "battle/plates/plate_indicators.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "battle/input/standalone_input_controller.h"
#include "battle/widgets/battle_frame.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/scene_extensions.h"
#include "framework/scene/view_extensions.h"
#include "platform/logging/logger.h"
#include "platform/scene/space_math.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "simulation/combat/death.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/covers/unit_deployment_data.h"
#include "simulation/model/markers.h"
#include "simulation/skills/general.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"

namespace game::plates {
namespace {

using lockstep::EntityRef;
using lockstep::Frame;
using lockstep::Session;
using views::Ratio;

const LoggerOf<CarrierLoadCounter> s_log;

}  // namespace

float DeploymentLeft(const Frame& frame, const simulation::UnitDeployment& deployment) {
  const auto* const data = frame.Find(deployment.settings);
  // Without data or a duration nothing can be divided, and the whole switch counts as still to
  // run. The bar shows the reverse, so it gets 0 and stays hidden.
  if (!data || data->deploymentTimeSeconds <= 0) return 1;
  return Clamp01(Ratio(deployment.deploymentTimer, data->deploymentTimeSeconds));
}

// Progress bars

void SquadProgress::Visit(Fields& fields) { fields("_progressBar", _progressBar, "."); }

void SquadProgress::Init(EntityRef squad) {
  // Ends the earlier binding first, so that a second Init doesn't leave two updates running. The
  // bar is hidden until the first update finds a value above 0.
  UnInit();
  _entityRef = squad;
  _events.OnUpdate<&SquadProgress::Update>();
}

void SquadProgress::UnInit() {
  _events.Clear();
  SetVisible(_progressBar, false);
}

void SquadProgress::Update(Session& game) {
  const auto& frame = game.VerifiedFrame();
  const auto value = ReadValue(frame, _entityRef);
  widgets::SetFill(_progressBar, value);
  SetVisible(_progressBar, value > 0);
}

float UnitDeploymentProgressBar::ReadValue(const Frame& frame, EntityRef squad) const {
  const auto* const members = frame.Get<simulation::Squad>(squad);
  if (!members || !views::IsInBattleState(frame)) return 0;
  std::optional<float> least;
  for (const auto unit : frame.Resolve(members->units))
    if (const auto* const deployment = frame.Get<simulation::UnitDeployment>(unit);
        deployment && deployment->isDeploying)
      least = std::min(least.value_or(1), DeploymentLeft(frame, *deployment));
  // An empty optional compares as less than any number, so a squad in which no unit is deploying
  // gives 0. A least of exactly 0 does so too, and the bar vanishes when done instead of staying
  // full.
  return least > 0.0f ? 1 - *least : 0;
}

float SkillCastProgress::ReadValue(const Frame& frame, EntityRef squad) const {
  const auto* const cast = frame.Get<simulation::DelayedSpawnSkill>(squad);
  // Grows with the time that has passed: a delay of 3 with 1 left gives 2/3. No delay gives 0,
  // which also avoids dividing by it.
  return cast && cast->DelaySeconds > 0 ? Ratio(cast->DelaySeconds - cast->DelaySecondsLeft, cast->DelaySeconds) : 0;
}

float AutoDestructionProgress::ReadValue(const Frame& frame, EntityRef squad) const {
  const auto* const life = frame.Get<simulation::AutoDestructable>(squad);
  // Once the explosion is pending, this bar gives way.
  if (!life || frame.Has<simulation::SelfExplosionDelay>(squad)) return 0;
  // Shrinks from 1 as the time runs out, unlike the two bars above. A lifetime of 0 or less can't
  // be divided by and shows as full.
  return life->LifetimeSeconds > 0 ? Ratio(life->LifetimeSecondsLeft, life->LifetimeSeconds) : 1;
}

// Carriers

void CarrierLoadCounter::Visit(Fields& fields) { fields("_text", _text, "."); }

void CarrierLoadCounter::Initialize(const Frame& frame, EntityRef squadEntity) {
  // A counter that is already bound ignores further calls. To move it to another squad, call
  // Uninitialize first.
  if (Initialized()) return;
  const auto* const squad = frame.Get<simulation::Squad>(squadEntity);
  if (squad && frame.Has<simulation::CoverSquad>(squadEntity)) {
    const auto units = frame.Resolve(squad->units);
    // The load belongs to the unit that has the Cover component, not to the squad, so that unit is
    // looked up. If several have it, the first is taken.
    const auto carrier =
        std::ranges::find_if(units, [&](EntityRef unit) { return frame.Has<simulation::Cover>(unit); });
    if (carrier != units.end())
      _coverRef = *carrier;
    else
      s_log.Error("Squad has {0} component, but has no covers in units. SquadRef: {1}", "CoverSquad",
                  squadEntity.index);
  }
  SetVisible(this, Initialized());
  if (!Initialized()) return;

  UpdateCounter(frame);
  // The callbacks hold a reference and test it, since an event may come when the counter no longer
  // exists.
  const auto update = [self = Ref(this)](const Session& game) {
    if (self) self->UpdateCounter(game.VerifiedFrame());
  };
  const auto onEvent = [update](const lockstep::FrameEvent& event) { update(*event.session); };
  const auto& events = lockstep::SessionRunner::Events();
  _subscriptions.push_back(events->Subscribe<simulation::SquadCoverEvent>(onEvent));
  _subscriptions.push_back(events->Subscribe<simulation::EventOnSquadDisband>(onEvent));
  // After a resync the count is read anew from the frame, whatever events came before.
  _subscriptions.push_back(events->resynced.Subscribe(update));
}

void CarrierLoadCounter::Uninitialize() {
  _subscriptions.clear();
  // Resetting the reference makes Initialized() false, which lets Initialize run again.
  _coverRef = {};
}

void CarrierLoadCounter::UpdateCounter(const Frame& frame) {
  // If the carrier is gone, the text keeps its last count.
  if (const auto* const cover = frame.Get<simulation::Cover>(_coverRef))
    _text->SetText(Format("{0}/{1}", frame.Resolve(cover->squad).Count(), cover->squadCapacity));
}

// Details

void UIShieldExtendedInfoSwitcher::Bar::Visit(Fields& fields) {
  fields("_container", Container);
  fields("_barFilling", BarFilling);
}

void UIShieldExtendedInfoSwitcher::Visit(Fields& fields) {
  fields("_extendedInformationObjects", _extendedInformationObjects);
  fields("_healthBars", _healthBars);
}

void UIShieldExtendedInfoSwitcher::OnFirstFrame() {
  const auto desktop = input::StandaloneInputController::Find();
  // With no details to show or no desktop input, the component switches itself off before it
  // subscribes to anything or changes the height.
  if (_extendedInformationObjects.empty() || !desktop) return SetEnabled(false);
  // Must be read before SetActiveExtendedInfo below, which may set the height to 0. The full
  // height would then be lost.
  _startHeight = GetComponent<RectTransform>()->SizeDelta().y;
  auto& keys = desktop->ShieldInfo();
  keys.OnExtendShieldInfoStarted.Subscribe(this, &UIShieldExtendedInfoSwitcher::ShowExtendedInfo);
  keys.OnExtendShieldInfoCanceled.Subscribe(this, &UIShieldExtendedInfoSwitcher::HideExtendedInfo);
  SetActiveExtendedInfo(keys.ExtendShieldInfoSwitchEnabled());
}

void UIShieldExtendedInfoSwitcher::OnLateFrame() {
  // The first bar speaks for all of them: a fill of 0.99 shows every container, a full one hides
  // them. While the details are shown, the bars are left alone.
  if (!_infoShown && !_healthBars.empty()) ShowBars(_healthBars.front().BarFilling->FillAmount() < 1);
}

void UIShieldExtendedInfoSwitcher::ShowExtendedInfo() {
  SetActiveExtendedInfo(true);
  ShowBars(true);
}

void UIShieldExtendedInfoSwitcher::HideExtendedInfo() {
  const auto desktop = input::StandaloneInputController::Find();
  // Letting go of the key closes the details only if the switch isn't on. The bars are then
  // settled by the next late frame.
  if (desktop && !desktop->ShieldInfo().ExtendShieldInfoSwitchEnabled()) SetActiveExtendedInfo(false);
}

void UIShieldExtendedInfoSwitcher::SetActiveExtendedInfo(bool value) {
  _infoShown = value;
  SetActiveFast(_extendedInformationObjects, value);
  const auto rect = GetComponent<RectTransform>();
  // Only the height changes: it falls to 0 when the details are hidden and returns to the height
  // read at the start.
  rect->SetSizeDelta({rect->SizeDelta().x, value ? _startHeight : 0});
}

void UIShieldExtendedInfoSwitcher::ShowBars(bool isShown) const {
  for (const auto& bar : _healthBars) SetVisible(bar.Container, isShown);
}

}  // namespace game::plates
