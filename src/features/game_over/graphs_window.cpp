/*
 * Draws the course of a match as charts and as rows of marks below them. Initialize gives each
 * chart its lines and its view, and each row its events or its owners. A row takes marks from its
 * pool and places them by time divided by the match duration, the same span the charts have as
 * their width. Both Show methods of a row first release the marks of the call before, so a row can
 * be filled again.
 */
#include "features/game_over/graphs_window.h"

#include <algorithm>
#include <cmath>

#include "framework/scene/view_extensions.h"
#include "platform/ui/label.h"
#include "simulation/economy/capture_state.h"
#include "ui/widgets/toggle_buttons.h"

namespace game::game_over {
namespace {

// The vertical axes reach at least so far, and further where the values do.
constexpr float kSoloTroops = 20;
constexpr float kPartyTroops = 40;
constexpr float kVictoryPoints = 520;
constexpr float kSupplyLead = 10;
// Applies to the values and not to the minimums: 600 victory points give an axis up to 612, while
// 505 give 515.1 and the minimum of 520 wins.
constexpr float kHeadroom = 1.02f;

// Compares magnitudes, as the supply lead also runs below zero: points at 4 and -15 give 15.
// Without points the result is 0, and the minimum of the axis decides.
float LargestValue(const TeamLines& lines) {
  float largest = 0;
  for (const auto* const side : {&lines.player, &lines.enemy})
    for (const auto& line : *side)
      for (const auto point : line) largest = std::max(largest, std::abs(point.y));
  return largest;
}

void Draw(Chart& chart, const TeamLines& lines, const Rect& view, const std::vector<int>& divisions) {
  chart.SetLines("Player", lines.player);
  chart.SetLines("Enemy", lines.enemy);
  chart.SetView(view, divisions, &GameOverGraphUtils::CustomHTimeFormat);
}

}  // namespace

void TimelineMark::Place(float from, float to) {
  const auto rect = GetRect();
  // Cuts both ends to 1, so that an event timed after the end of the match stays on the row. The
  // vertical anchors remain as the layout has them.
  rect->SetAnchors({std::min(from, 1.f), rect->AnchorMin().y}, {std::min(to, 1.f), rect->AnchorMax().y});
  // An offset left over from the layout would move the mark away from its time.
  rect->SetAnchoredPosition({});
}

void TimelineMark::SetSide(std::optional<Side> side) {
  // The value of Side is the index here, so the order of the colours must follow the order of that
  // enum.
  const Color colors[] = {_playerColor, _allyColor, _enemyColor};
  _graphic->SetColor(side ? colors[static_cast<int>(*side)] : _neutralColor);
}

void TimelineMark::SetText(const std::string& text) {
  if (_text) _text->SetText(text);
}

void TimelineMark::Visit(Fields& fields) {
  fields("_graphic", _graphic, ".");
  fields("_text", _text, "");
  fields("_playerColor", _playerColor);
  fields("_allyColor", _allyColor);
  fields("_enemyColor", _enemyColor);
  fields("_neutralColor", _neutralColor);
}

void TimelineRow::ShowEvents(const std::vector<TimelineEvent>& events, float matchDuration) {
  ReleaseAllActive();
  for (const auto& event : events) {
    const auto mark = GetOrCreate();
    // A moment begins and ends at the same place: time 150 in a match of 600 puts both anchors at
    // 0.25.
    mark->Place(event.time / matchDuration, event.time / matchDuration);
    mark->SetSide(event.side);
    mark->SetText(std::to_string(event.tier));
  }
}

void TimelineRow::ShowOwners(const StrategicPointHistory& point, float matchDuration) {
  using enum simulation::CaptureExtendedState;
  ReleaseAllActive();
  _pointText->SetText(point.letter);
  // A state lasts until the next point, so the last point only ends the stretch before it, and a
  // history with fewer than two points draws nothing. Adding 1 to i, rather than taking 1 from the
  // unsigned size, keeps an empty history from wrapping around.
  for (std::size_t i = 0; i + 1 < point.states.size(); ++i) {
    const auto state = static_cast<simulation::CaptureExtendedState>(point.states[i].y);
    if (state != Neutral && state != Captured && state != EnemyCaptured) continue;
    const auto mark = GetOrCreate();
    // With a duration of 600, Neutral at 0, Captured at 120 and a further point at 300 give a
    // neutral mark from 0 to 0.2 and an allied one from 0.2 to 0.5.
    mark->Place(point.states[i].x / matchDuration, point.states[i + 1].x / matchDuration);
    mark->SetSide(state == Neutral ? std::nullopt : std::optional(state == Captured ? Side::Ally : Side::Enemy));
  }
}

void TimelineRow::Visit(Fields& fields) {
  BaseLocalPoolExtended::Visit(fields);
  fields("_pointText", _pointText, "");
}

// All charts and rows span the whole match, so that what stands below one another happened at the same time.
void GameOverGraphsWindow::Initialize(const GameOverGraphsWindowModel& model) {
  const float duration = model.matchDuration;
  const auto fromZero = [&](const TeamLines& lines, float atLeast) {
    return Rect{0, 0, duration, std::max(atLeast, LargestValue(lines) * kHeadroom)};
  };

  Draw(*_troopsGraph, model.troops, fromZero(model.troops, model.isSoloMode ? kSoloTroops : kPartyTroops),
       model.isSoloMode ? _tierGraphSoloVerticalValues : _tierGraphPartyVerticalValues);
  SetVisible(_tiersGraph, model.isSoloMode);
  _tiersGraph->ShowEvents(model.tierUpgrades, duration);

  Draw(*_victoryPointGraph, model.victoryPoints, fromZero(model.victoryPoints, kVictoryPoints),
       _victoryPointsVerticalValues);
  // The layout fixes the number of rows. Rows without a point are hidden, and only as many points
  // are shown as there are rows.
  for (std::size_t i = 0; i < _strategicPointGraphViews.size(); ++i) {
    SetVisible(_strategicPointGraphViews[i], i < model.strategicPoints.size());
    if (i < model.strategicPoints.size()) _strategicPointGraphViews[i]->ShowOwners(model.strategicPoints[i], duration);
  }

  // The view reaches equally far up and down, so that an even supply lies in the middle. A largest
  // lead of 25 gives a view from -25.5 with a height of 51, and divisions at -25, 0 and 25. The
  // cast drops the fraction, which keeps the outer divisions inside the view.
  const float lead = std::max(kSupplyLead, LargestValue(model.supplyLead));
  const int mark = static_cast<int>(lead);
  Draw(*_supplyPointsDiffPointGraph, model.supplyLead, {0, -lead * kHeadroom, duration, 2 * lead * kHeadroom},
       {-mark, 0, mark});
  _airdrops->ShowEvents(model.airdrops, duration);
  _playerTotalSupplyText->SetText(std::to_string(model.playerTotalSupply));
  _enemyTotalSupplyText->SetText(std::to_string(model.enemyTotalSupply));
}

void GameOverGraphsWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_troopsGraph", _troopsGraph);
  fields("_victoryPointGraph", _victoryPointGraph);
  fields("_supplyPointsDiffPointGraph", _supplyPointsDiffPointGraph);
  fields("_tiersGraph", _tiersGraph);
  fields("_strategicPointGraphViews", _strategicPointGraphViews);
  fields("_airdrops", _airdrops);
  fields("_playerTotalSupplyText", _playerTotalSupplyText);
  fields("_enemyTotalSupplyText", _enemyTotalSupplyText);
  fields("_tabController", _tabController, ".");
  fields("_tierGraphSoloVerticalValues", _tierGraphSoloVerticalValues);
  fields("_tierGraphPartyVerticalValues", _tierGraphPartyVerticalValues);
  fields("_victoryPointsVerticalValues", _victoryPointsVerticalValues);
}

}  // namespace game::game_over
