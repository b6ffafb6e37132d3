/*
 * Shows the score from the session's verified frame: a bar shared by two sides, and a badge for
 * each strategy point. The score widget creates one of two updaters, depending on the battle's
 * modifiers. The updater listens for the events of its mode, collects both sides' values and hands
 * them back through UpdateState, which redraws only the numbers that changed. The badges work
 * without an updater: each is taken from a pool when its point is first seen, and recoloured from
 * then on.
 */
#include "battle/plates/score_widgets.h"

#include <algorithm>

#include "battle/contracts/capture_point_utils.h"
#include "battle/contracts/desktop_input.h"
#include "battle/contracts/owner_type.h"
#include "battle/views/game_appearance.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "framework/scene/scene_extensions.h"
#include "framework/utils/display_text.h"
#include "platform/animation/animator.h"
#include "platform/localisation/localisation.h"
#include "platform/lockstep/event_dispatcher.h"
#include "platform/lockstep/session.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/rect_transform.h"
#include "platform/ui/screen.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/events.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/events.h"
#include "simulation/flow/events.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/model/markers.h"
#include "simulation/model/runtime_config.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/widgets/button.h"

namespace game::plates {
namespace {

using battle::CapturePointUtils;
using battle::OwnerType;
using lockstep::Session;
using lockstep::SessionRunner;
using simulation::GameState;
using views::GameAppearance;

constexpr AnimationId kAttention = "Attention";
constexpr AnimationId kFilling = "Filling";

// Rounds up before it cuts off at zero, so 0.2 left still reads 1, and 0 appears only when nothing
// remains. A negative value reads 0 as well.
void SetSide(std::pair<int, int>& points, const Session& game, int teamIdx, lockstep::FP value) {
  const bool isLocal = simulation::IsPlayerInTeam(game.VerifiedFrame(), battle::LocalPlayerOf(game), teamIdx);
  (isLocal ? points.first : points.second) = std::max(0, Ceiling(value).ToInt());
}

void Explain(std::string_view titleTerm, std::string_view descriptionTerm, const Vector3& position, bool isHover) {
  TooltipExtensions::ShowSimpleTooltip({.title = Translate(titleTerm), .description = Translate(descriptionTerm)},
                                       position, !isHover, isHover);
}

// The event only says that something changed. Both teams are read again from the verified frame,
// so the pair can't drift away from the simulation.
class VictoryPointsUpdater final : public IVictoryConditionChangeUpdater {
 public:
  explicit VictoryPointsUpdater(IVictoryConditionStateProvider& provider) : _provider(provider) {}

  void ForceUpdateState(const Session& game) override {
    std::pair<int, int> points;
    for (const auto& team : game.VerifiedFrame().Globals<simulation::Globals>().teams)
      if (team.IsValid()) SetSide(points, game, team.index, team.state.victoryPoints);
    _provider.UpdateState(points, false);
  }

  void ShowTooltip(const Vector3& position, bool isHover) const override {
    Explain("WidgetTooltips/VICTORY_POINTS_INFO_NAME", "WidgetTooltips/VICTORY_POINTS_INFO_DESC", position, isHover);
  }

 private:
  // The provider is the widget that owns this updater, so the reference holds as long as the
  // updater lives.
  IVictoryConditionStateProvider& _provider;
  const Subscription _onChange = SessionRunner::Events()->Subscribe<simulation::EventOnPlayerVictoryPointChange>(
      [this](const lockstep::FrameEvent& event) { ForceUpdateState(*event.session); });
};

class HeadquartersHealthUpdater final : public IVictoryConditionChangeUpdater {
 public:
  explicit HeadquartersHealthUpdater(IVictoryConditionStateProvider& provider) : _provider(provider) {}

  void ForceUpdateState(const Session& game) override {
    // Both sides start at 0, so a side whose headquarters the filter no longer finds is shown with
    // nothing left.
    std::pair<int, int> points;
    for (const auto [entity, headquarters, damageable, team] :
         game.VerifiedFrame().Filter<simulation::Headquarters, simulation::Damageable, simulation::TeamComponent>())
      SetSide(points, game, team.index, damageable.health);
    _provider.UpdateState(points, true);
  }

  void ShowTooltip(const Vector3& position, bool isHover) const override {
    Explain("WidgetTooltips/DEATHMATCH_WIDGET_INFO_NAME", "WidgetTooltips/DEATHMATCH_WIDGET_INFO_DESC", position,
            isHover);
  }

 private:
  IVictoryConditionStateProvider& _provider;
  const Subscription _onDamage = SessionRunner::Events()->Subscribe<simulation::EventOnHeadquartersDamage>(
      [this](const lockstep::FrameEvent& event) { ForceUpdateState(*event.session); });
  // Other entities are healed too, and their events are dropped here before both headquarters are
  // read again.
  const Subscription _onHeal =
      SessionRunner::Events()->Subscribe<simulation::EventOnHeal>([this](const simulation::EventOnHeal& event) {
        if (event.session->VerifiedFrame().Has<simulation::Headquarters>(event.entity))
          ForceUpdateState(*event.session);
      });
};

// The anchors are fractions of the parent's width, so 0.75 to 1 fills the last quarter. The size
// is read after they are set, because it decides whether the bar is hidden.
void ShowShare(RectTransform& slider, float from, float to) {
  slider.SetAnchors({from, 0}, {to, 1});
  slider.GetGameObject()->SetActive(slider.Size().x > 0);
}

}  // namespace

// The score

void UniversalVictoryConditionWidget::Visit(Fields& fields) {
  fields("victoryPointsPlayer1Text", _player1.text);
  fields("victoryPointsPlayer2Text", _player2.text);
  fields("sliderPlayer1", _player1.slider);
  fields("sliderPlayer2", _player2.slider);
  fields("_attentionPlayer1Animator", _player1.attention, "victoryPointsPlayer1Text");
  fields("_attentionPlayer2Animator", _player2.attention, "victoryPointsPlayer2Text");
  fields("_fillingPlayer1Animator", _player1.filling, "sliderPlayer1");
  fields("_fillingPlayer2Animator", _player2.filling, "sliderPlayer2");
  fields("_hqDestroyModeSpecificObjects", _hqDestroyModeSpecificObjects);
  fields("_tooltipButton", _tooltipButton, ".");
}

// Clicks and hovering are both connected on every device. The handlers ask for the desktop input
// themselves, and so decide which of the two counts.
void UniversalVictoryConditionWidget::OnWake() {
  SessionRunner::Events()->Subscribe(this, &UniversalVictoryConditionWidget::OnGameStateChanged);
  SessionRunner::Events()->resynced.Subscribe(this, &UniversalVictoryConditionWidget::OnResynced);
  _tooltipButton->Clicked.Subscribe(this, &UniversalVictoryConditionWidget::OnClick);
  _tooltipButton->PointerEntered.Subscribe(this, &UniversalVictoryConditionWidget::OnEntered);
  _tooltipButton->PointerExited.Subscribe(this, &UniversalVictoryConditionWidget::OnExited);
}

void UniversalVictoryConditionWidget::OnGameStateChanged(const simulation::EventOnGameStateChanged& event) {
  const GameState state = event.gameState;
  // Init only picks the updater, which also shows or hides the objects of the headquarters mode.
  // The first values follow with Battle.
  if (state == GameState::Init) ChooseUpdater(*event.session);
  if (state == GameState::Battle) OnResynced(*event.session);
}

void UniversalVictoryConditionWidget::OnResynced(Session& game) {
  if (!views::IsInBattleState(game.VerifiedFrame())) return;
  // Does nothing after Init has been handled, but a resync can also be the first thing this widget
  // hears of a battle.
  ChooseUpdater(game);
  _conditionChangeUpdater->ForceUpdateState(game);
  // Cleared only after the first full draw, so the opening values set off no filling animation and
  // no charge event.
  _firstUpdate = false;
}

void UniversalVictoryConditionWidget::ChooseUpdater(const Session& game) {
  // The first choice stays until the widget is destroyed. A second updater would start from the
  // same data and only replace the subscriptions.
  if (_conditionChangeUpdater) return;
  const auto& modifiers = game.VerifiedFrame().Setup<simulation::RuntimeConfig>().GlobalBattleModifiers;
  _hasVictoryPoints = !modifiers.IsFlagEnabled(simulation::FlagModifierKey::DisableVictoryPoints);
  if (_hasVictoryPoints)
    _conditionChangeUpdater = std::make_unique<VictoryPointsUpdater>(*this);
  else
    _conditionChangeUpdater = std::make_unique<HeadquartersHealthUpdater>(*this);
  SetActiveFast(_hqDestroyModeSpecificObjects, !_hasVictoryPoints);
}

void UniversalVictoryConditionWidget::UpdateState(std::pair<int, int> points, bool shortStringValue) {
  const auto [own, other] = points;
  ShowSide(true, own, shortStringValue);
  ShowSide(false, other, shortStringValue);
  // 300 against 100 gives 0.75. Testing the own points first avoids 0 / 0 when both sides have
  // nothing; the whole bar then goes to the other side.
  const auto share = own <= 0 ? 0 : static_cast<float>(own) / static_cast<float>(own + std::max(other, 0));
  ShowShare(*_player1.slider, 0, share);
  ShowShare(*_player2.slider, share, 1);
}

// What one side loses, the other's bar gains.
void UniversalVictoryConditionWidget::ShowSide(bool isLocal, int points, bool shortStringValue) {
  auto& side = isLocal ? _player1 : _player2;
  // The new value is stored even when the method goes on. As shownPoints starts at -1 and SetSide
  // never yields less than 0, the first value is drawn even if it is 0.
  if (std::exchange(side.shownPoints, points) == points) return;
  side.text->SetText(shortStringValue ? ToShortString(std::int64_t{points}) : Format("{0}", points));
  // Set on each change and not only switched on, so the warning ends when the value climbs above
  // the threshold again, as health can.
  side.attention->SetBool(kAttention, static_cast<float>(points) <= GameAppearance::AttentionVictoryPointsValue());
  if (_firstUpdate) return;
  (isLocal ? _player2 : _player1).filling->SetTrigger(kFilling);
  // The health of headquarters comes through the same path, but listeners of this event expect
  // victory points.
  if (_hasVictoryPoints) OnVictoryPointChargeEvent.Raise(isLocal, static_cast<float>(points));
}

void UniversalVictoryConditionWidget::OnClick() {
  if (!FindService<battle::IDesktopInput>()) ShowTooltip(false);  // A mouse has opened it by resting here.
}

void UniversalVictoryConditionWidget::OnEntered() {
  if (FindService<battle::IDesktopInput>()) ShowTooltip(true);
}

void UniversalVictoryConditionWidget::OnExited() {
  if (FindService<battle::IDesktopInput>()) TooltipExtensions::HideTooltips();
}

// Below the score, which stays in sight. The nearer a tooltip's point is to the top of the screen, the less of the
// tooltip stands above that point, but never nothing.
void UniversalVictoryConditionWidget::ShowTooltip(bool isHover) {
  constexpr float kTallest = 0.25f;  // of the screen's height
  const auto corners = _tooltipButton->GetComponent<RectTransform>()->WorldCorners();
  auto point = (corners[0] + corners[3]) * 0.5f;
  // On a screen 1000 high, an edge at 900 gives (900 - 250) / 0.75, about 867. If the share above
  // the point shrinks evenly with height, a tooltip 250 tall has about 33 above it, and so ends at
  // 900 again.
  point.y = (point.y - kTallest * Screen::Size().y) / (1 - kTallest);
  // Before the mode is known there is nothing to explain, and the button does nothing.
  if (_conditionChangeUpdater) _conditionChangeUpdater->ShowTooltip(point, isHover);
}

// The strategy points

void UiStrategyPoint::Visit(Fields& fields) {
  fields("_strategyPointNeutralColor", _strategyPointNeutralColor);
  fields("_icon", _icon, ".");
  fields("_text", _text);
}

void UiStrategyPoint::Initialize(battle::StrategyPointLetter letter) {
  _text->SetText(Format("{0}", letter));
  GetTransform()->SetLocalScale({1, 1, 1});
}

void UiStrategyPoint::UpdateColor(const Session& game, lockstep::PlayerRef owner) {
  // Allies count as the player's side, so a held point has one of two colours. Without an owner
  // the neutral colour wins, whatever side was found here.
  const auto side = IsOwnTeam(battle::GetOwnerType(game, owner)) ? OwnerType::Player : OwnerType::Enemy;
  _icon->SetColor(owner ? GameAppearance::GetOwnerTypeUiColor(side) : _strategyPointNeutralColor);
}

void UIStrategyPointsWidget::Visit(Fields& fields) {
  fields("_pool", _pool);
  fields("_shelf", _shelf);
}

void UIStrategyPointsWidget::OnWake() {
  SessionRunner::Events()->Subscribe(this, &UIStrategyPointsWidget::OnPointEvent);
  SessionRunner::Events()->resynced.Subscribe(this, &UIStrategyPointsWidget::ResyncPoints);
  SessionRunner::Events()->Subscribe(this, &UIStrategyPointsWidget::OnGameStateChanged);
}

void UIStrategyPointsWidget::OnGameStateChanged(const simulation::EventOnGameStateChanged& event) {
  // Can be repeated at any state, because a point that already has its badge is only recoloured.
  ResyncPoints(*event.session);
}

void UIStrategyPointsWidget::OnPointEvent(const simulation::CapturePointEvent& event) {
  ShowPoint(*event.session, event.entityRef);
}

void UIStrategyPointsWidget::ResyncPoints(Session& game) {
  for (const auto [entity, point] : game.VerifiedFrame().Filter<simulation::CapturePoint>()) ShowPoint(game, entity);
}

void UIStrategyPointsWidget::ShowPoint(const Session& game, lockstep::EntityRef entity) {
  const auto* const point = game.VerifiedFrame().Get<simulation::CapturePoint>(entity);
  if (!point || !CapturePointUtils::IsStrategyPoint(point->idForFirstPlayer)) return;
  const auto letter = CapturePointUtils::ToStrategyPointLetter(point->idForFirstPlayer);
  // The letter is the index, so its value has to stay below the array's size of 3. Being a
  // reference, the badge fills its slot when it is assigned below, which SortPoints relies on.
  auto& badge = _activeViews[static_cast<std::size_t>(letter)];
  if (!badge) {
    badge = _pool->GetOrCreate(GetTransform());
    badge->Initialize(letter);
    _shelf->SetActive(true);
    SortPoints();
  }
  // A point without a PlayerComponent belongs to nobody, and the default PlayerRef makes its badge
  // neutral.
  const auto* const owner = game.VerifiedFrame().Get<simulation::PlayerComponent>(entity);
  badge->UpdateColor(game, owner ? owner->value : lockstep::PlayerRef());
}

// Points can turn up in any order, so each new badge renumbers all of them. Empty slots take no
// place: with only the first and the third letter, these get 0 and 1.
void UIStrategyPointsWidget::SortPoints() const {
  int place = 0;
  for (const auto& badge : _activeViews)
    if (badge) badge->GetTransform()->SetSiblingIndex(place++);
}

}  // namespace game::plates
