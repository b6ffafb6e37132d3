/*
 * Small widgets that turn battle state into bars, call signs, rank marks and moving texts. Bars
 * are pushed: their owner hands them a view and they write the value at once. Call signs draw
 * their numbers from one shared counter, so an entity keeps its number when its plate is built
 * again. Rank displays show the current rank when bound and then follow rank-up events, both
 * through the same virtual method. Whatever takes time runs as a task under a cancellation token,
 * and a new rank begins a new token.
 */
#include "battle/plates/plate_elements.h"

#include <chrono>
#include <cmath>
#include <utility>

#include "battle/views/squad_view.h"
#include "battle/views/unit_view.h"
#include "battle/views/view_helpers.h"
#include "battle/views/weapon_view.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/scene_extensions.h"
#include "framework/scene/view_extensions.h"
#include "platform/core/player_numbers.h"
#include "platform/localisation/localisation.h"
#include "platform/logging/logger.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "simulation/buildings/building_data.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"
#include "simulation/weapons/weapon_data.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/progress_bars.h"

namespace game::plates {
namespace {

using lockstep::EntityRef;

const LoggerOf<UIShieldShortName> s_log;

constexpr auto kDefaultPrefix = "EG";

}  // namespace

BuildingResource* FindBuildingLook(const simulation::BuildingData& data) {
  auto& looks = VisualConfigProvider::BuildingResourcesConfig();
  auto* const look = looks.TryGetResource(data.id.idHashcode);
  return look ? look : looks.TryGetResource(BuildingResourcesConfig::DataRef{data.Id()});
}

// Scales by 100, rounds and scales back: 1.4967 becomes 149.67, then 150, then 1.5.
std::string FormatIncome(float perSecond) { return FormatForPlayer("+{0}", std::round(perSecond * 100) / 100); }

// Bars

void UIHealthBar::Visit(Fields& fields) { fields("_progressBar", _progressBar, "."); }

void UIHealthBar::UpdateWith(const views::IAliveView& view) {
  _progressBar->SetValueImmediate(view.GetHealthPercentage());
}

void UIDebugBar::Visit(Fields& fields) {
  fields("_health", _health);
  fields("_speed", _speed);
}

void UIDebugBar::OnWake() {
  SetActiveFast(_health, false);
  SetActiveFast(_speed, false);
}

void UISquadReloadBar::Visit(Fields& fields) { fields("_progressBar", _progressBar, "."); }

float UISquadReloadBar::Value() const { return _progressBar->CurrentValue(); }

void UISquadReloadBar::SetVisibility(bool value) { SetVisible(this, value); }

void UISquadReloadBar::UpdateWith(const views::SquadView& squadView) {
  // A hidden bar keeps its old value. The overload for a unit has no such check and writes in
  // either case.
  if (!GetGameObject()->IsActive()) return;
  if (const auto leader = squadView.TryGetSquadLeader()) UpdateWith(*leader);
}

void UISquadReloadBar::UpdateWith(const views::UnitView& unitView) {
  // A unit without weapons keeps this 0, so its bar reads as full.
  float left = 0;
  if (const auto& weapons = unitView.WeaponSlotsHolder(); !weapons.empty()) {
    const auto* const data = weapons.front() ? weapons.front()->Conf() : nullptr;
    // The first slot has no weapon or no data, so there is nothing to measure. Once hidden here,
    // the bar stays so until its owner calls SetVisibility(true), as the squad overload skips
    // inactive bars.
    if (!data) return SetVisibility(false);
    const auto* const game = unitView.Game();
    // The whole must include the unit's modifiers, or the bar would start part-way: with a base of
    // 4 and a modified time of 2, a fresh reload has 2 left, which is 0 on the bar against 2 but
    // 0.5 against 4. Without a game there is no frame to ask, and the plain maximum serves.
    const auto whole =
        game ? data->GetReloadTimeModified(game->VerifiedFrame(), unitView.Entity()) : data->ReloadTimeMax;
    left = views::Ratio(weapons.front()->Stats().currentReloadTime, whole);
  }
  _progressBar->SetValueImmediate(1 - left);
}

// Call signs

SquadShortNameCounter& SquadShortNameCounter::Instance() {
  // Lives until the program ends, so numbers carry over from battle to battle unless Clear is
  // called.
  static SquadShortNameCounter s_instance;
  return s_instance;
}

int SquadShortNameCounter::GetNumber(bool isPlayer, EntityRef entityRef, std::uint64_t typeKey) {
  // A missing key is inserted as 0, which means "no number yet". The first squad of a type gets 1,
  // the second 2, and asking again for the first still gives 1. The version is in the key because
  // an entity index can be used again by a later entity.
  auto& number = _reservedNumbers[{isPlayer, entityRef.index, entityRef.version, typeKey}];
  if (number == 0) number = ++_lastNumberPerType[{isPlayer, typeKey}];
  return number;
}

void SquadShortNameCounter::Clear() {
  // Both maps must go together. Without the last numbers alone, new squads would be given numbers
  // that others still hold.
  _reservedNumbers.clear();
  _lastNumberPerType.clear();
}

void UIShieldShortName::Visit(Fields& fields) { fields("_isPlayer", _isPlayer); }

void UIShieldShortName::OnEnable() {
  // The language may have changed while the component was disabled and not subscribed, so the text
  // is made anew first.
  LocalizeShortName();
  _onLanguageChange = Localisation::LanguageChanges().Subscribe([this] { LocalizeShortName(); });
}

void UIShieldShortName::SetSquad(int idHash, EntityRef entityRef) {
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().GetResource(idHash);
  if (!look) s_log.Error("Unit shield {0} resource is null", idHash);
  // A squad without a look still takes a number and shows the default prefix, as in "EG-1". The
  // cast to 32 bits keeps a negative hash from being sign-extended: -1 becomes 0xFFFFFFFF in the
  // 64-bit key.
  Set(look ? look->shieldNameLocKey : "", entityRef, static_cast<std::uint32_t>(idHash));
}

void UIShieldShortName::SetBuilding(const simulation::BuildingData& data, EntityRef entityRef) {
  const auto* const look = FindBuildingLook(data);
  Set(look ? look->shieldNameLocKey : "", entityRef, static_cast<std::uint64_t>(data.Id()));
}

void UIShieldShortName::Set(std::string term, EntityRef entityRef, std::uint64_t typeKey) {
  _term = std::move(term);
  _number = SquadShortNameCounter::Instance().GetNumber(_isPlayer, entityRef, typeKey);
  LocalizeShortName();
}

void UIShieldShortName::LocalizeShortName() {
  const auto label = GetComponent<Label>();
  // The component can be enabled before it names anything, and the check on the number keeps
  // "EG-0" off the plate.
  if (label && _number > 0)
    label->SetText(Format("{0}-{1}", _term.empty() ? kDefaultPrefix : Translate(_term), _number));
}

// Ranks

void SquadRankDisplay::Init(Ref<views::SquadView> view) {
  // Drops the subscription to an earlier squad, so a display that is bound again follows one squad
  // only. A squad without experience stays at rank 0.
  ResetRank();
  const auto* const experience = view->Read<simulation::RankExperience>();
  if (!experience) return;
  _events.On<&SquadRankDisplay::OnRankUpSim>(view->Entity());
  ShowRank(experience->rank, false);
}

void SquadRankDisplay::ResetRank() {
  _events.Clear();
  ShowRank(0, false);
}

void SquadRankDisplay::OnRankUpSim(const simulation::EventOnRankUp& event) { ShowRank(event.rank, true); }

void UIRankPanel::Visit(Fields& fields) { fields("_ranks", _ranks); }

void UIRankPanel::ShowRank(int rank, bool /*isPromotion*/) {
  // Begun for rank 0 too, so that a sprite still loading for an earlier rank can't bring the
  // insignia back after a reset.
  const auto token = _load.Begin(DestroyToken());
  if (rank == 0)
    SetActiveFast(_ranks, false);
  else
    SetRank(rank, token).Forget();
}

Task<> UIRankPanel::SetRank(int rank, CancellationToken token) {
  const auto sprite = co_await VisualConfigProvider::SquadResourcesConfig().LoadRankSprite(rank);
  // The load isn't given the token, so it may finish after a newer rank was set. Its sprite is
  // then dropped.
  if (token.IsCancelled()) co_return;
  for (const auto& image : _ranks) image->SetSprite(sprite);
  SetActiveFast(_ranks, true);
}

void UIRankPanelShield::Visit(Fields& fields) {
  fields("_timeBetweenRanksAnimationInMilliseconds", _timeBetweenRanksAnimationInMilliseconds);
  fields("_veterancyLayout", _veterancyLayout);
  fields("_rankOne", _rankOne);
  fields("_rankTwo", _rankTwo);
  fields("_rankThree", _rankThree);
}

void UIRankPanelShield::ShowRank(int rank, bool isPromotion) {
  const auto token = _promotion.Begin(DestroyToken());
  SetVisible(_veterancyLayout, rank > 0);
  // A promotion starts from no stars and counts up through those already held.
  ShowStars(isPromotion ? 0 : rank);
  if (isPromotion) UpdateRankLayout(rank, token).Forget();
}

void UIRankPanelShield::ShowStars(int count) const {
  SetVisible(_rankOne, count > 0);
  SetVisible(_rankTwo, count > 1);
  SetVisible(_rankThree, count > 2);
}

Task<> UIRankPanelShield::UpdateRankLayout(int rank, CancellationToken token) {
  co_await Yield(FramePhase::Last, token);
  // At the default of 150 ms, rank 3 shows its stars at about 0, 150 and 300 ms after the yield.
  for (int stars = 1; stars <= rank; ++stars) {
    ShowStars(stars);
    co_await Delay(std::chrono::milliseconds(_timeBetweenRanksAnimationInMilliseconds), token);
  }
}

void UIRankItem::Visit(Fields& fields) {
  fields("_glow", _glow);
  fields("_rankIcon", _rankIcon);
}

void UIRankItem::VisitAnimation(AnimationEvents& events) {
  // Only the glow ends with the animation. The icon stays until the item is disabled.
  events("OnAnimationComplete", [this] { SetVisible(_glow, false); });
}

void UIRankItem::Show(bool isShown) const {
  SetVisible(_glow, isShown);
  SetVisible(_rankIcon, isShown);
}

// Floating texts

void UiRankPanelText::Visit(Fields& fields) {
  fields("_text", _text, ".");
  fields("_startPosition", _startPosition);
  fields("_targetPosition", _targetPosition);
  fields("_showDuration", _showDuration);
  fields("_moveDuration", _moveDuration);
  fields("_waitDuration", _waitDuration);
  fields("_hideDuration", _hideDuration);
}

Task<> UiRankPanelText::Play(CancellationToken token) {
  SetVisible(this, false);
  co_await Yield(FramePhase::PostLateUpdate, token);
  SetVisible(this, true);
  co_await Animate(token);
  // A cancelled run leaves the visibility alone, so it can't hide a text that a later Play is
  // showing.
  if (token.IsCancelled()) co_return;
  SetVisible(this, false);
}

Task<> UiRankPanelText::Animate(CancellationToken token) {
  // Puts the text back at its start, transparent, so that a replay doesn't go on from where the
  // last one was cut off.
  StopAnimation();
  // The move and the fade-in run side by side, and the wait begins when the longer of them ends.
  const Tween animation = Sequence()
                              .Append(MoveTo(_text->GetRect(), _targetPosition, _moveDuration))
                              .Join(FadeTo(Ref<Graphic>(_text), 1, _showDuration))
                              .AppendInterval(_waitDuration)
                              .Append(FadeTo(Ref<Graphic>(_text), 0, _hideDuration))
                              .BindTo(_text);
  _animation = animation;
  // The lambda holds its own copy of the tween, so it waits for this run even if _animation is
  // replaced. A killed tween also ends the wait.
  co_await WaitUntil([animation] { return !animation.IsActive(); }, token);
}

void UiRankPanelText::StopAnimation() {
  // Killed before the reset, or the tween could move the text again afterwards.
  _animation.Kill();
  _text->GetRect()->SetAnchoredPosition(_startPosition);
  _text->SetAlpha(0);
}

}  // namespace game::plates
