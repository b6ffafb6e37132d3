// Graphs of the match over time, on three tabs: the armies, the victory points and the supply.
#pragma once

#include <vector>

#include "features/game_over/game_over_graph_utils.h"
#include "framework/pools/local_pool.h"
#include "ui/windows/light_window.h"

namespace game {
class UITabController;
}

namespace game::game_over {

// A moment or a stretch on a row under a chart, in the colour of a side. Places are parts of the row, from 0 to 1.
class TimelineMark final : public UIBehaviour {
 public:
  void Place(float from, float to);
  void SetSide(std::optional<Side> side);  // without one it is neutral
  void SetText(const std::string& text);
  void Visit(Fields& fields) override;

 private:
  Ref<Graphic> _graphic;
  Ref<Label> _text;  // may be null
  Color _playerColor;
  Color _allyColor;
  Color _enemyColor;
  Color _neutralColor;
};

class TimelineRow final : public BaseLocalPoolExtended<TimelineMark> {
 public:
  void ShowEvents(const std::vector<TimelineEvent>& events, float matchDuration);
  void ShowOwners(const StrategicPointHistory& point, float matchDuration);  // leaves gaps while it is contested
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _pointText;  // may be null
};

class GameOverGraphsWindow final : public LightUIWindow<GameOverGraphsWindow> {
 public:
  void Initialize(const GameOverGraphsWindowModel& model);
  UITabController& Tabs() const { return *_tabController; }  // they bear the names by which analytics knows them
  void Visit(Fields& fields) override;

 private:
  Ref<Chart> _troopsGraph;
  Ref<Chart> _victoryPointGraph;
  Ref<Chart> _supplyPointsDiffPointGraph;
  Ref<TimelineRow> _tiersGraph;
  std::vector<Ref<TimelineRow>> _strategicPointGraphViews;
  Ref<TimelineRow> _airdrops;
  Ref<Label> _playerTotalSupplyText;
  Ref<Label> _enemyTotalSupplyText;
  Ref<UITabController> _tabController;
  std::vector<int> _tierGraphSoloVerticalValues;
  std::vector<int> _tierGraphPartyVerticalValues;
  std::vector<int> _victoryPointsVerticalValues;
};

}  // namespace game::game_over
