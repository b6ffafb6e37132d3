/*
 * Runs the battle window: it registers itself as the battle's HUD service, passes calls about
 * squads, buildings, capture points and covers to the plates, supply packages to the cost panel
 * and building sites to the pins, and fades as a whole while a desktop key is held. OnAwake does
 * the registration and the setup for the mode and platform; OnShow and OnHide begin and end the
 * listening to the key. OnDestroy takes back the registration.
 */
#include "battle/hud/battle_hud.h"

#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/skill_events.h"
#include "battle/hud/building_spot_pins.h"
#include "battle/hud/hud_helpers.h"
#include "battle/hud/selection_effects.h"
#include "battle/hud/supply_drops.h"
#include "battle/notifications/ui_gameplay_notifications_controller.h"
#include "battle/plates/battle_plates.h"
#include "battle/plates/ui_base_shield_item.h"
#include "battle/plates/ui_squad_shield_item.h"
#include "battle/signals/team_signalization_button.h"
#include "battle/views/targeted_recruitment_visual_zone.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/find_service.h"
#include "framework/scene/view_extensions.h"
#include "platform/scene/class_reference.h"
#include "platform/scene/template.h"
#include "ui/windows/critical_service.h"
#include "ui/windows/ui_service.h"

namespace game::hud {
namespace {

// Without a mode provider, or outside 2X2, there are none. Touch input needs nothing more, while
// standalone input also needs the feature flag service to be found and the flag to be active.
bool HasTeamWidgets() {
  const auto mode = FindService<battle::IBattleModeProvider>();
  if (!mode || !battle::BattleModeExtension::Is2X2(mode->BattleMode)) return false;
  std::shared_ptr<IFeatureFlags> flags;
  return !StandaloneInputController::IsEnabled() ||
         (GlobalServices::TryGet(flags) && flags->IsActive(FeatureNames::enableStandalone2X2CommunicationsUi));
}

void HideInvitations() {
  // The window's class is looked up by name, and nothing is hidden if the lookup finds none. The
  // hiding isn't awaited, so OnAwake goes on at once.
  if (const auto window = ClassReference("SocialWidgetsUIWindow").Get())
    UIServiceCritical::Hide(window, false).Forget();
}

}  // namespace

void BattleHUD::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_tweenDuration", _tweenDuration);
  fields("_canvasGroup", _canvasGroup);
  fields("_plates", _plates);
  fields("_notifications", _notifications);
  fields("_uiTools", _uiTools);
  fields("_buildingSpots", _buildingSpots);
  fields("_dropSupplyCostPanel", _dropSupplyCostPanel);
  fields("_widgets2X2", _widgets2X2);
  fields("_safeArea", _safeArea);
  fields("_confirmLanding", _confirmLanding, "");
  fields("_landingBlocked", _landingBlocked, "");
}

void BattleHUD::OnAwake() {
  BattleServices::Register<IBattleHud>(SharedOf(this));
  HideInvitations();
  if (HasTeamWidgets()) ShowTeamWidgets();
  // A layout without a confirm button leaves the landing zone as it is.
  if (const auto landing = FindService<views::TargetedRecruitmentVisualZone>(); landing && _confirmLanding)
    landing->SetConfirmButtons(_confirmLanding, _landingBlocked);
}

// On phones the signals hang below the buttons at the top, which plates give way to as well. On desktops they stand
// below the minimap.
void BattleHUD::ShowTeamWidgets() const {
  const auto widgets = Instantiate(_widgets2X2, _safeArea);
  if (StandaloneInputController::IsEnabled()) return;
  for (const auto& signal : widgets->GetComponentsInChildren<signals::TeamSignalizationButton>())
    _plates->SquadShields()->StayBelow(signal->GetComponent<RectTransform>());
}

Task<> BattleHUD::OnShow() {
  // Dropping the old subscriptions first keeps a repeated OnShow from making each key press start
  // two fades.
  _hideKey.clear();
  if (const auto desktop = StandaloneInputController::Find()) {
    auto& key = desktop->HideBattleHud();
    _hideKey.push_back(key.OnHideBattleHudStarted.Subscribe([this] { Fade(false); }));
    _hideKey.push_back(key.OnHideBattleHudCanceled.Subscribe([this] { Fade(true); }));
  }
  // The key may have been released while another window hid this one.
  Fade(true);
  return CompletedTask();
}

// A control that is destroyed doesn't hear that the mouse leaves it, so the tooltips are hidden here.
void BattleHUD::OnHide() {
  HideHoverTooltips();
  _hideKey.clear();
  _notifications->OnMainWindowHiding();
}

// While it faded out the mouse may have come to rest on one of them again.
void BattleHUD::OnDisable() { HideHoverTooltips(); }

// Ends a skill that is still being aimed: CustomSkillTypeWidget, for one, hears this event, takes
// its controls away and ends its current action.
Task<> BattleHUD::OnBeforeCloseAsync() {
  UIService::RaiseNew<battle::OnGeneralSkillCancelClick>();
  return CompletedTask();
}

void BattleHUD::OnDestroy() {
  _hideKey.clear();
  // Another HUD may have registered since, and its registration must survive the end of this one.
  if (IBattleHud::Find().get() == this) BattleServices::Unregister<IBattleHud>();
}

// The running fade is killed first, so two tweens never pull at the same alpha. Pointer blocking
// changes only when the fade completes: with a duration of 0.3 the HUD still catches clicks for
// the 0.3 seconds in which it fades out. The callback holds the canvas group and not the window.
void BattleHUD::Fade(bool isVisible) {
  _fade.Kill();
  _fade = FadeTo(_canvasGroup, isVisible ? 1 : 0, _tweenDuration);
  _fade.OnComplete([group = _canvasGroup, isVisible] { group->SetBlocksPointers(isVisible); });
}

void BattleHUD::AddPlate(lockstep::Session& game, views::SquadView& squad) { _plates->Add(game, squad); }
void BattleHUD::AddPlate(lockstep::Session& game, views::BuildingView& building) { _plates->Add(game, building); }
void BattleHUD::AddPlate(lockstep::Session& game, views::CapturePointView& point) { _plates->Add(game, point); }
void BattleHUD::RemovePlate(views::SquadView& squad) { _plates->Remove(squad); }
void BattleHUD::RemovePlate(views::BuildingView& building) { _plates->Remove(building); }
void BattleHUD::RemovePlate(views::CapturePointView& point) { _plates->Remove(point); }
void BattleHUD::AddCoverPlate(lockstep::Session& game, views::GameplayObjectView& cover) {
  _plates->AddCover(game, cover);
}
void BattleHUD::RemoveCoverPlate(views::GameplayObjectView& cover) { _plates->RemoveCover(cover); }
void BattleHUD::AddDamageInfo(lockstep::Session& game, views::GameplayObjectView& view) {
  _plates->AddDamageInfo(game, view);
}
void BattleHUD::RemoveDamageInfo(views::GameplayObjectView& view) { _plates->RemoveDamageInfo(view); }

// Empty when the view has no plate at the moment, so the caller has to check before it uses the
// position.
std::optional<Vector2> BattleHUD::TryGetPlatePosition(const views::GameplayObjectView& view) const {
  const auto plate = _plates->Find(view);
  return plate ? std::optional(plate->ScreenPosition()) : std::nullopt;
}

Ref<battle::ITargetingHighlighter> BattleHUD::GetHighlighter(const views::GameplayObjectView& view) const {
  const auto plate = _plates->Find(view);
  return plate ? plate->TargetingHighlighter() : nullptr;
}

void BattleHUD::SetSelectionFrameVisible(bool isVisible) { SetVisible(_uiTools, isVisible); }

// Packages have no entry in _plates; the cost panel keeps track of them, so TryGetPlatePosition
// isn't fed from here.
void BattleHUD::AddPlate(lockstep::Session& game, views::ResourcePackagePointView& package) {
  _dropSupplyCostPanel->OnEntityCreated(game, package);
}
// Being collected and being removed end in the same panel call.
void BattleHUD::OnCollected(views::ResourcePackagePointView& package) { RemovePlate(package); }
void BattleHUD::RemovePlate(views::ResourcePackagePointView& package) {
  _dropSupplyCostPanel->OnEntityViewRemoved(package);
}

void BattleHUD::AddPin(views::BuildingSpotView& spot) { _buildingSpots->Add(spot); }
void BattleHUD::RemovePin(views::BuildingSpotView& spot) { _buildingSpots->Remove(spot); }

}  // namespace game::hud
