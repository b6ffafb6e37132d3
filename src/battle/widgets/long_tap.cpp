/*
 * Turns a hold on a HUD element into a shared information panel. UILongTap listens to the hold
 * trigger: progress goes to the ring of UILongTapEffect, a completed hold opens UILongTapInfo with
 * the element's type and value, and leaving or disabling the element closes it. The panel fills
 * its icon and texts by type before it opens, and reports its use as need events. Init must run
 * before an element reacts to anything.
 */
#include "battle/widgets/long_tap.h"

#include "battle/contracts/battle_input.h"
#include "battle/views/building_view.h"
#include "battle/widgets/battle_frame.h"
#include "framework/locators/find_service.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/ui/ui_element_id.h"
#include "meta/needs/need_event_sender.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_step_data.h"
#include "simulation/buildings/building_data.h"
#include "simulation/model/runtime_player.h"
#include "ui/effects/tweeners.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/hold_button.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::widgets {
namespace {

constexpr std::chrono::seconds kTutorialHideDelay{2};

const LoggerOf<UILongTapInfo> s_log;

void Report(UIElementId id) {
  NeedEventSender::SendNeedEvent(simulation::NeedType::ButtonClicked, NeedParam{.value = static_cast<int>(id)});
}

bool IsInFirstTutorialBattle() {
  const auto tutorial = TutorialController::Instance();
  return tutorial && tutorial->CurrentTutorial && tutorial->CurrentTutorial->id == simulation::TutorialId::FirstBattle;
}

// Without a battle or the player's data the answer is false.
bool IsInOwnDeck(int idHash) {
  const auto battle = LocalBattle::Find();
  const auto* const setup = battle ? battle->Setup() : nullptr;
  return setup && std::ranges::count(setup->cards, idHash, &simulation::RuntimePlayerCard::idHash) > 0;
}

}  // namespace

void UILongTapInfo::Visit(Fields& fields) {
  fields("_show", _show);
  fields("_hide", _hide);
  fields("_icon", _icon);
  fields("_info", _info);
  fields("_desk", _desk);
}

void UILongTapInfo::OnFirstFrame() {
  // Show may have run before the first frame; the panel must then stay open.
  if (!_isShown) _hide->Run(nullptr, {.immediately = true});
}

void UILongTapInfo::Show(LongTapInfoType type, const LongTapValue& value) {
  // Fill comes before any change of state, so when it fails the panel stays as it was, including a
  // pending hide.
  if (!FindService<battle::IBattleInput>() || !Fill(type, value)) return;
  // A hide still waiting from an earlier hold would otherwise close the panel that is opened now.
  _delayedHide.Cancel();
  _isShown = true;
  _hide->Finish(false);
  _show->Run();
}

// The value must hold the alternative that the type calls for: std::get throws on a Squad without
// an int or a Skill without a string. Specialization is lenient and treats another alternative as
// an empty building.
bool UILongTapInfo::Fill(LongTapInfoType type, const LongTapValue& value) {
  switch (type) {
    case LongTapInfoType::Squad: FillSquad(std::get<int>(value)); return true;
    case LongTapInfoType::Skill: FillSkill(std::get<std::string>(value)); return true;
    case LongTapInfoType::Building:
      Report(UIElementId::LongTapBuilding);
      s_log.Error("Not implemented longtap: {0}/{1}", type, std::visit([](auto v) { return Format("{0}", v); }, value));
      return false;
    case LongTapInfoType::Specialization:
      const auto* const building = std::get_if<BuildingRef>(&value);
      // A failure leaves the switch and ends in the warning below.
      if (FillSpecialization(building ? *building : BuildingRef())) return true;
  }
  s_log.Warning("{0} not found in switch.", type);
  return false;
}

void UILongTapInfo::FillSquad(int idHash) {
  // The panel is shared, so a squad passes an empty sprite in place of an icon from an earlier
  // element.
  ShowWhenLoaded(_icon, FromResult(Ref<Sprite>())).Forget();
  if (const auto* const look = VisualConfigProvider::SquadResourcesConfig().GetResource(idHash)) {
    SetTexts(look->nameLocKey, look->descLocKey);
  } else {
    s_log.Error("Squad {0} resource is null", idHash);
    SetTexts({}, {});
  }
  Report(UIElementId::LongTapSquad);
  // This is only logged: a squad outside the player's deck still gets its panel.
  if (!IsInOwnDeck(idHash)) s_log.Error("Not implemented longtap: {0}/{1}", LongTapInfoType::Squad, idHash);
}

bool UILongTapInfo::FillSpecialization(BuildingRef building) {
  if (!building) {
    const auto selected = BattleServices::Get<battle::IBattleInput>()->SelectedBuilding();
    // Leaves before icon or texts are touched, so the panel keeps its contents.
    if (!selected) return false;
    building = {selected->BuildingData()->Id()};
  }
  auto& look = VisualConfigProvider::BuildingResourcesConfig().GetResource(building);
  ShowWhenLoaded(_icon, look.LoadTypeIcon()).Forget();
  SetTexts(look.nameLocKey, look.descLocKey);
  Report(UIElementId::LongTapSquadSpecialization);
  return true;
}

void UILongTapInfo::FillSkill(const std::string& id) {
  auto& look = VisualConfigProvider::SkillResourcesConfig().GetSkillSettings(id);
  ShowWhenLoaded(_icon, look.LoadIcon()).Forget();
  SetTexts(look.nameLoc, look.descLoc);
}

void UILongTapInfo::SetTexts(const std::string& titleTerm, const std::string& descriptionTerm) const {
  _info->SetText(Translate(titleTerm));
  _desk->SetText(Translate(descriptionTerm));
}

void UILongTapInfo::Hide() {
  // Elements may call this without an open panel; the check keeps LongTapFinish from being
  // reported then.
  if (!_isShown) return;
  if (IsInFirstTutorialBattle())
    HideLater(_delayedHide.Begin(DestroyToken())).Forget();
  else
    HideNow();
}

Task<> UILongTapInfo::HideLater(CancellationToken token) {
  co_await Delay(kTutorialHideDelay);
  // The delay doesn't take the token and runs its full two seconds, so a Show in the meantime
  // takes effect only through this check.
  if (!token.IsCancelled()) HideNow();
}

// Mirrors Show: the opposite tween is finished before the wanted one runs.
void UILongTapInfo::HideNow() {
  _isShown = false;
  _show->Finish(false);
  Report(UIElementId::LongTapFinish);
  _hide->Run();
}

void UILongTapEffect::Visit(Fields& fields) {
  fields("_progress", _progress, ".");
  fields("_lowerClamp", _lowerClamp);
  fields("_higherClamp", _higherClamp);
}

void UILongTapEffect::Progress(float progress) {
  _progressSet = true;
  // With the default limits 0.1 and 0.9, a progress of 0.5 is seen, while the 0 and 1 that
  // UILongTap sends at the end of a hold hide the ring.
  SetVisible(this, _lowerClamp <= progress && progress <= _higherClamp);
  _progress->SetFillAmount(progress);
}

void UILongTapEffect::OnLateFrame() {
  // Reads and clears the flag in one step, so each frame needs its own call of Progress to keep
  // the ring visible.
  if (!std::exchange(_progressSet, false)) SetVisible(this, false);
}

void UILongTap::Visit(Fields& fields) {
  fields("_longTapInfo", _longTapInfo, "");
  fields("_tapHoldTrigger", _tapHoldTrigger, ".");
  fields("_longTapEffect", _longTapEffect);
  fields("_type", _type);
}

// May be called again to give the element another action or value.
void UILongTap::Init(std::function<void()> onTap, LongTapValue value) {
  _onTap = std::move(onTap);
  _value = std::move(value);
  // The handlers are subscribed once; a second round would run the tap action twice for one tap.
  if (std::exchange(_isWired, true)) return;
  _tapHoldTrigger->OnTap.Subscribe(this, &UILongTap::Tap);
  _tapHoldTrigger->OnHolding.Subscribe(this, &UILongTap::Progress);
  _tapHoldTrigger->OnHold.Subscribe(this, &UILongTap::Show);
  _tapHoldTrigger->OnLeave.Subscribe(this, &UILongTap::Hide);
  _tapHoldTrigger->OnDisabled.Subscribe(this, &UILongTap::Hide);
}

void UILongTap::Tap() {
  _wasHeld = false;
  if (_onTap) _onTap();
}

void UILongTap::Show() {
  // _isHeld ends with Hide, but _wasHeld lasts until the next short tap, so it can still be asked
  // after the release.
  _wasHeld = _isHeld = true;
  Progress(1);
  if (_longTapInfo) _longTapInfo->Show(_type, _value);
}

void UILongTap::Hide() {
  Progress(0);
  // Only the element whose hold was completed closes the panel. A press that ends early, or a
  // second event after the first, leaves it alone.
  if (std::exchange(_isHeld, false) && _longTapInfo) _longTapInfo->Hide();
}

}  // namespace game::widgets
