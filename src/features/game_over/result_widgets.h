// Small views for screens that sum up a battle or a chapter of the tutorial.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "battle/statistics/match_data.h"
#include "platform/ui/graphic.h"

namespace game {
class AnimatedValueText;
class Animator;
class Image;
class Label;
class PlayerNameController;
class Slider;
}  // namespace game

namespace game::game_over {

struct GameOverStatisticsData {
  int squadsBuilt = 0;
  int squadsKilled = 0;
  int buildingsConstructed = 0;
  int buildingsDestroyed = 0;
  int suppliesCollected = 0;

  void AddData(const simulation::PlayerStatistics& statistics);
};

// The rating change, which training battles don't show, and the totals of some players.
class UIGameOverBattleStatistics final : public Component {
 public:
  GameOverStatisticsData ConfigureAndGetData(int ratingDelta, const std::vector<MatchData::WrappedPlayerData>& players);
  void Visit(Fields& fields) override;

 private:
  Ref<AnimatedValueText> _deltaRatingPlayer;  // may be null
  Ref<Label> _unitsBuildPlayer;
  Ref<Label> _unitsKilledPlayer;
  Ref<Label> _buildingsConstructedPlayer;
  Ref<Label> _buildingsDestroyedPlayer;
  Ref<Label> _suppliesCollectedPlayer;
  Color _winnerRatingColor;
  Color _looserRatingColor;
};

class PlayerInfoBlock final : public Component {
 public:
  void SetUp(const std::string& playerName, protomodel::cards::Nation nation);
  void Visit(Fields& fields) override;

 private:
  Ref<PlayerNameController> _name;  // both may be null
  Ref<Image> _nationIcon;
};

// One battle on the way through a chapter.
class TutorialSlotView final : public Component {
 public:
  enum class State : std::uint8_t { None, NotCompleted, CurrentCompleted, Completed, Failed };

  void Init(State state);  // refuses None
  void Visit(Fields& fields) override;

 private:
  Ref<Slider> _progressSlider;
  Ref<Animator> _animator;
  Ref<GameObject> _notCompletedState;
  Ref<GameObject> _currentCompletedState;  // the animation shows it
  Ref<GameObject> _completedState;         // may be null
  Ref<GameObject> _failedState;
};

}  // namespace game::game_over
