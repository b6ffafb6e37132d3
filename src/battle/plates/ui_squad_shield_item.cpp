/*
 * Keeps a plate over each squad that has one, and spaces these plates on the screen. A plate gives
 * its view to its faces in Init. Each late frame then places it from the cached placement of the
 * view, or leaves its place to a cover's plate, and hides it while the squad is out of sight. The
 * panel traces a hit or miss from the unit to the squad's plate, whose shown face plays a text. A
 * dismissed plate may outlive its view until such a text is over, so code that runs in that time
 * must not rely on the view.
 */
#include "battle/plates/ui_squad_shield_item.h"

#include <algorithm>
#include <array>

#include "battle/input/input_controller.h"
#include "battle/plates/plate_elements.h"
#include "battle/plates/plate_indicators.h"
#include "battle/plates/ui_cover_panel_item.h"
#include "battle/plates/ui_squad_effect_status_updater.h"
#include "battle/views/deployment_looks.h"
#include "battle/views/view_helpers.h"
#include "battle/widgets/card_icons.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/logging/logger.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/screen.h"
#include "simulation/combat/events.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/unit_deployment_systems.h"
#include "simulation/model/markers.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/unit.h"
#include "telemetry/analytics/battle_analytics.h"
#include "ui/guidance/id_updater.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/button.h"

namespace game::plates {
namespace {

using views::SquadView;

const LoggerOf<UISquadShieldItem> s_log;

constexpr Vector3 kParkingPosition{10000, 10000, 0};

}  // namespace

// Faces

void UISquadShieldState::Visit(Fields& fields) {
  fields("_healthBar", _healthBar);
  fields("_reloadBar", _reloadBar);
  fields("_rankPanel", _rankPanel);
  fields("_name", _name, "");
  fields("_level", _level);
  fields("_cardTypeIcon", _cardTypeIcon);
  fields("_missText", _missText);
  fields("_oneShotText", _oneShotText);
  fields("_criticalShotText", _criticalShotText);
  fields("_veterancyText", _veterancyText);
  fields("_priorityList", _priorityList);
  fields("_updateRetreat", _updateRetreat);
  fields("_retreat", _retreat, "");
}

// A card without a configured look is logged, and its reload bar then stays hidden for good,
// because OnLateFrame touches the bar only when _reloadBarVisible is set. The level is shown as at
// least 1, so a level of 0 reads "1".
void UISquadShieldState::Init(Ref<SquadView> view) {
  _view = view;
  const auto& card = view->Conf()->metaConnector;
  widgets::ShowCardType(_cardTypeIcon, card.id);
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().GetResource(card.idHashcode);
  if (!look) s_log.Error("Squad shield {0} resource is null", card.idHashcode);
  _reloadBarVisible = look && look->reloadBarVisible;
  _reloadBar->SetVisibility(_reloadBarVisible);
  _rankPanel->Init(view);
  _level->SetText(Format("{0}", std::max(view->GetLevel(), 1)));
  for (const auto& text : {_missText, _oneShotText, _criticalShotText, _veterancyText}) SetVisible(text, false);
  if (_name) _name->SetSquad(card.idHashcode, view->Entity());
  // Fills the bars at once, so that a face taken from the pool doesn't show its former squad until
  // the next late frame.
  OnLateFrame();
}

void UISquadShieldState::CleanUp() {
  _view = nullptr;
  _rankPanel->ResetRank();
  StopText();
}

void UISquadShieldState::OnLateFrame() {
  if (!_view) return;
  if (_reloadBarVisible) {
    _reloadBar->UpdateWith(*_view);
    // The bar must be updated first, since its new value decides here whether it is seen. At 0.4
    // it shows; at 1 it hides, unless the squad is arming or in a shadow reload.
    _reloadBar->SetVisibility(_view->IsArming() || _view->IsShadowReloading() || _reloadBar->Value() < 1);
  }
  if (_updateRetreat) SetVisible(_retreat, _view->IsRetreating());
  _healthBar->UpdateWith(*_view);
}

float UISquadShieldState::TryToPlayText(FloatingText kind) {
  // The array must keep the order of FloatingText, whose value is the index: CriticalShot is 2 and
  // picks the third text.
  const auto text =
      std::array{_missText, _oneShotText, _criticalShotText, _veterancyText}[static_cast<std::size_t>(kind)];
  // A text of equal rank is dropped too, so a second miss doesn't restart the first one. The 0
  // tells the plate that it needn't stay for this text.
  if (!IsActiveAndEnabled() || (_currentPlayingText && !CheckIsTextMoreImportant(text))) return 0;
  StopText();
  PlayText(text, _playing.Begin(DestroyToken())).Forget();
  return text->GetAnimationTime();
}

bool UISquadShieldState::CheckIsTextMoreImportant(Ref<UiRankPanelText> text) const {
  // The lower index wins. If the playing text is at index 1, one at index 2 is dropped and one at
  // index 0 replaces it. A text that isn't in the list counts as the end of it, so it can't
  // replace anything.
  return std::ranges::find(_priorityList, text) < std::ranges::find(_priorityList, _currentPlayingText);
}

Task<> UISquadShieldState::PlayText(Ref<UiRankPanelText> text, CancellationToken token) {
  _currentPlayingText = text;
  co_await text->Play(token);
  // A cancelled run must leave the field alone, because a newer text may already have been entered
  // there.
  if (!token.IsCancelled()) _currentPlayingText = nullptr;
}

void UISquadShieldState::StopText() {
  // Cancelling comes before the field is emptied, so the stopped run can't clear what a later
  // PlayText enters.
  _playing.Cancel();
  SetVisible(std::exchange(_currentPlayingText, nullptr), false);
}

// The plate

void UISquadShieldItem::Visit(Fields& fields) {
  SelectableShieldItem::Visit(fields);
  fields("_skillEffectStatus", _skillEffectStatus, "");
  fields("_progressBars", _progressBars);
  fields("_carrierLoadCounter", _carrierLoadCounter, "");
  fields("_ammoTypeIcon", _ammoTypeIcon, "");
}

void UISquadShieldItem::OnWake() {
  SelectableShieldItem::OnWake();
  _idUpdater = GetComponent<BaseDynamicUIObjectIdUpdater<UISquadShieldItem>>();
}

void UISquadShieldItem::Init(Session& game, const Frame& frame, Ref<SquadView> view) {
  SelectableShieldItem::Init(game, frame, view);
  // Needed before the buff icons are set up below, which take their slots from the panel's pool.
  _panel = GetComponentInParent<UISquadShieldsPanel>();
  const auto entity = view->Entity();
  const auto* const squad = frame.Get<simulation::Squad>(entity);
  _isSelectableEntity = squad && frame.Has<simulation::Selectable>(squad->leader);
  _deploymentButtonVisualConfig = views::DeploymentLooksOf(*view);
  // CleanUp tests this flag again to end the subscription made below, so it must keep its value
  // for as long as the plate serves the squad.
  _fixable = _healButton && view->IsOwnedByTeam() && view->IsVehicle();
  if (_idUpdater) _idUpdater->UpdateObjectId(*this);

  for (const auto& face : Faces()) face->Init(view);
  if (_skillEffectStatus) _skillEffectStatus->Initialize(view, _panel->BuffIcons());
  for (const auto& bar : _progressBars) bar->Init(entity);
  if (_carrierLoadCounter) _carrierLoadCounter->Initialize(frame, entity);

  _events.On<&UISquadShieldItem::OnRankUp>(entity);
  if (const auto input = Input(); input && _fixable)
    input->Subscribe<battle::SquadSelectionChangedEvent>(this, &UISquadShieldItem::OnSelectionChanged);
  // The order matters: UpdateLooks reads the flag set here, and the first late frame moves the
  // plate to the cached placement before it takes a new one.
  CheckCanShowHealButton();
  CacheViewPlacement();
  UpdateLooks();
  SetVisible((view->IsOwnedByTeam() || view->IsVisibleOnMap()) && !view->IsDelayedAppearing());
}

void UISquadShieldItem::CleanUp() {
  _events.Clear();
  if (const auto input = Input(); input && _fixable) input->UnsubscribeListener(this);
  if (_skillEffectStatus) _skillEffectStatus->Deinitialize();
  for (const auto& bar : _progressBars) bar->UnInit();
  if (_carrierLoadCounter) _carrierLoadCounter->Uninitialize();
  // A pool left here, with no delay, would make the plate release itself in the first late frame
  // of its next use.
  _pool = nullptr;
  _destroyDelay = 0;
  SelectableShieldItem::CleanUp();
}

// The view goes back to its own pool meanwhile, and may serve another squad.
void UISquadShieldItem::MarkForRelease(Ref<BaseLocalPool<UISquadShieldItem>> pool, bool immediate) {
  _pool = pool;
  // If a text of 2 seconds began half a second ago, 1.5 seconds are left and the plate waits for
  // them. The pool is stored even for an immediate release, since Release needs it.
  if (immediate || _destroyDelay <= 0) return Release();
  View = nullptr;
  for (const auto& face : Faces()) face->SetView(nullptr);
  if (_skillEffectStatus) _skillEffectStatus->Deinitialize();
}

void UISquadShieldItem::Release() {
  // The plate returns to the panel before it is pooled, or it would stay a child of the cover's
  // plate. The cover is forgotten too, so that the next squad counts as entering one even if it is
  // the same.
  LeaveCoverPlate();
  _cover = {};
  if (_pool) _pool->Release(this);
}

void UISquadShieldItem::OnLateFrame() {
  // Tested before the countdown, so the plate is still there in the frame in which the delay runs
  // out. With 0.01 seconds left and a frame of 0.016, the delay becomes 0 and the release follows
  // one frame later.
  if (_pool && _destroyDelay <= 0) return Release();
  if (_isUnderCoverPlate)
    UpdateBlocking();
  else
    UpdatePosition(_cachedViewPosition, _cachedViewUp);
  _destroyDelay = std::max(0.0f, _destroyDelay - GameTime::Delta());
  // From here on the view is read. A plate that waits for its release has none, and just stays at
  // its last cached place.
  if (!View) return;

  UpdateCoverStatus();
  const bool isSeen = View->IsAlive() && View->IsVisibleOnMap();
  // Cached only while the squad is seen, so that the text of a lost squad stays where the squad
  // was last in sight.
  if (isSeen) CacheViewPlacement();
  if (isSeen && !View->IsDelayedAppearing()) {
    if (TrySetVisible()) UpdateLooks();
    return;
  }
  SetVisible(false);
  // Under a cover's plate the place belongs to the parent, so hiding is enough there.
  if (!_isUnderCoverPlate) GetTransform()->SetLocalPosition(kParkingPosition);
}

void UISquadShieldItem::CacheViewPlacement() {
  const auto view = View->GetTransform();
  _cachedViewPosition = view->Position();
  _cachedViewUp = view->Up();
}

// Needs a view; both callers make sure of it. The heal button shows only for damage that a
// selected repairer could fix.
void UISquadShieldItem::UpdateLooks() {
  ShowFace(_isSelectableEntity);
  game::SetVisible(_healButton, _canShowHealButton && View->IsDamaged());
  if (_ammoTypeIcon) UpdateDeploymentIcon();
}

// A carrier has no cover plate, and neither have the covers of one tutorial: there the plate goes on following its
// view.
void UISquadShieldItem::UpdateCoverStatus() {
  const auto* const coverable = View->Read<simulation::Coverable>();
  const auto cover = coverable && coverable->isInCover ? coverable->cover : EntityRef();
  // Parents change only when the cover does. A squad that goes straight from one cover to another
  // leaves the first plate here and joins the second below.
  if (std::exchange(_cover, cover) == cover) return;
  LeaveCoverPlate();
  const auto coverPlate = cover && _panel->CoverShields() ? _panel->CoverShields()->FindByEntity(cover) : nullptr;
  if (!coverPlate) return;
  coverPlate->AddChildShield(*GetRect());
  // The panel spaces only plates that stand alone, so an old shift would otherwise stay with this
  // one.
  SetShift({});
  _isUnderCoverPlate = true;
}

void UISquadShieldItem::LeaveCoverPlate() {
  // The flag is cleared as it is read, so a further call does nothing.
  if (!std::exchange(_isUnderCoverPlate, false) || !_panel) return;
  GetRect()->SetParent(_panel->GetTransform(), Placement::Local);
  GetRect()->SetAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
  // The late frame sets positions before it looks at covers. Without this the plate would stand
  // wrongly for one frame.
  UpdatePosition(_cachedViewPosition, _cachedViewUp);
}

void UISquadShieldItem::UpdateDeploymentIcon() const {
  Ref<Sprite> sprite;
  if (const auto* const squad = _deploymentButtonVisualConfig ? View->Read<simulation::Squad>() : nullptr) {
    const auto& frame = View->Game()->VerifiedFrame();
    // A squad in the middle of deploying shows no icon. With that case gone, the next call tells a
    // deployed squad from one that isn't.
    if (!IsSquadDeploying(frame, *squad))
      sprite = _deploymentButtonVisualConfig->Mode(IsSquadDeployedOrDeploying(frame, *squad)).shieldAmmoIcon;
  }
  game::SetVisible(_ammoTypeIcon, sprite != nullptr);
  if (!sprite) return;
  _ammoTypeIcon->SetSprite(sprite);
  _ammoTypeIcon->SetAlpha(View->IsRetreating() && !View->IsSelected() ? 0.5f : 1);
}

void UISquadShieldItem::OnDamage(const simulation::EventOnDamage& event) {
  if (_idUpdater) _idUpdater->UpdateObjectId(*this);
  // A hit with both marks counts as a one-shot. Unlike misses and promotions, these texts don't
  // hold the plate back once the squad is dismissed.
  if (event.customHit.isOneShotHit)
    PlayText(FloatingText::OneShot, false);
  else if (event.customHit.isCriticalHit)
    PlayText(FloatingText::CriticalShot, false);
}

void UISquadShieldItem::PlayText(FloatingText kind, bool outlastsSquad) {
  const auto seconds = ShownFace()->TryToPlayText(kind);
  // The longer time wins: with 1.2 seconds left, a text of 0.8 changes nothing, and neither does a
  // dropped one with its 0.
  if (outlastsSquad) _destroyDelay = std::max(_destroyDelay, seconds);
}

void UISquadShieldItem::CheckCanShowHealButton() { _canShowHealButton = _fixable && IsRepairerSelected(); }

void UISquadShieldItem::OnSingleTap() {
  // A tap on a plate that only waits for its text to end dismisses it at once.
  if (_pool) return Release();
  const auto input = Input();
  if (!input || !View || !View->IsAlive()) return;
  // Counted before the command runs, while the view still tells whether the squad was selected
  // before the tap.
  if (View->IsOwnedByPlayer() && !View->IsSelected()) ++BattleAnalytics::BattleStats().buttonClicked.selectUnit;
  input->ExecuteCommand(input::SquadSingleTapInputCommand{View});
}

// The panel

void UISquadShieldsPanel::Visit(Fields& fields) {
  _pools.Visit(fields);
  fields("_coverShields", _coverShields, "");
  fields("_neighbours", _neighbours);
  fields("_widgetsAbove", _widgetsAbove);
  fields("_shieldsBuffEffectIconSlotPool", _shieldsBuffEffectIconSlotPool);
}

void UISquadShieldsPanel::OnWake() {
  ShieldsPanel::OnWake();
  lockstep::SessionRunner::Events()->Subscribe(this, &UISquadShieldsPanel::OnDamage);
  lockstep::SessionRunner::Events()->Subscribe(this, &UISquadShieldsPanel::OnProjectileMiss);
}

// The effects stand a little above a plate, and the details hang below it. A gap stays beside them.
void UISquadShieldsPanel::OnLateFrame() {
  constexpr float kOverhang = 0.18f;  // of a plate's height, on either side
  _spaced.clear();
  _places.clear();
  for (const auto& [view, shield] : _activeShields) {
    if (!shield.plate->StandsAlone()) continue;
    const auto shift = shield.plate->Shift();
    auto place = shield.plate->Place();
    // The old shift is taken off again, so spacing starts from the natural place and shifts don't
    // add up from frame to frame. A height of 100 then grows to 136, with 18 below and 18 above; a
    // width of 100 grows to 109, all on one side.
    place.x -= shift.x;
    place.y -= shift.y + place.height * kOverhang;
    place.height *= 1 + 2 * kOverhang;
    place.width *= 1 + kOverhang / 2;
    if (place.y > Screen::Size().y) {  // Above the screen, where the widgets would push it back into sight.
      shield.plate->SetShift({});
      continue;
    }
    // Both lists grow together, so an index means the same plate in each. Fixed places must be
    // added after this loop.
    _spaced.push_back(shield.plate);
    _places.push_back({place, shift});
  }
  AddFixedPlates(_places);
  for (const auto& panel : _neighbours) panel->AddFixedPlates(_places);
  for (const auto& widget : _widgetsAbove) {
    if (!widget->GetGameObject()->IsActiveInHierarchy()) continue;
    auto place = PlaceOf(*widget);
    if (place.width <= 0) continue;    // an empty list
    place.height += Screen::Size().y;  // plates can't give way upwards
    _places.push_back({.place = place, .isFixed = true, .isCover = true});
  }
  MoveApart(_places, GameTime::Delta());
  // Only the leading places belong to plates that may move; the fixed ones behind them are left
  // out.
  for (std::size_t i = 0; i < _spaced.size(); ++i) _spaced[i]->SetShift(_places[i].shift);
}

void UISquadShieldsPanel::OnEntityViewCreated(Session& game, SquadView& view) {
  if (!view.DontHaveShield()) Add(_pools.GetPoolByOwner(view.GetOwnerType()), game, view);
}

void UISquadShieldsPanel::Dismiss(const Shield& shield, bool isImmediate) {
  if (shield.plate) shield.plate->MarkForRelease(shield.pool, isImmediate);
}

Ref<UISquadShieldItem> UISquadShieldsPanel::GetSquadShieldByTag(std::string_view tag) const {
  for (const auto& [view, shield] : _activeShields)
    if (shield.plate->View && shield.plate->View->TutorialTag() == tag) return shield.plate;
  return nullptr;
}

Ref<UISquadShieldItem> UISquadShieldsPanel::FindByUnit(const Session& game, EntityRef unit) const {
  // Null for an entity that isn't a unit in the verified frame; such a hit or miss shows no text.
  const auto* const member = game.VerifiedFrame().Get<simulation::Unit>(unit);
  return member ? FindByEntity(member->squad) : nullptr;
}

void UISquadShieldsPanel::OnDamage(const simulation::EventOnDamage& event) {
  if (const auto plate = FindByUnit(*event.session, event.customHit.victimRef)) plate->OnDamage(event);
}

void UISquadShieldsPanel::OnProjectileMiss(const simulation::EventOnProjectileMiss& event) {
  // The text appears over the squad that was aimed at, not over the one that fired.
  if (const auto plate = FindByUnit(*event.session, event.targetRef)) plate->OnMiss();
}

}  // namespace game::plates
