// One step of a road of rewards: the rating road's and the growth funds'.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "features/growth_funds/unlocked_units.h"
#include "framework/pools/local_pool.h"
#include "meta/items/item.h"
#include "platform/ui/image.h"
#include "ui/items/reward_slot.h"

namespace game::growth_funds {

struct RoadStepModel {
  struct Reward {
    Items items;
    std::string text;  // the same as the configuration has it
    RewardStates state{};
    std::function<Task<>()> onTake;
  };
  // The completed parts of the road before the step and behind it, from 0 to 1.
  struct Way {
    float before = 0;
    float behind = 0;
  };

  std::string id;  // by which its rewards are taken
  int number = 0;
  Reward basic;
  Reward premium;
  bool isReached = false;
  Way now;                      // where the player is
  Way farthest;                 // where he has been
  std::optional<int> progress;  // of the player, while he is on the way that leads to it
  std::string leagueId;         // that begins with it
  std::function<void()> onLeagueClicked;
  std::string unlocksUnitsOf;  // a league, unless it is the first
  bool areUnitsLocked = false;
};

class RoadStep final : public Component {
 public:
  void Show(RoadStepModel model);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ShowBasicRewards();
  void ShowPremiumRewards();
  void ShowMapMode();
  void ShowLeague();
  Task<> TakeBasic() { return Take(_model.basic); }
  Task<> TakePremium() { return Take(_model.premium); }
  static Task<> Take(RoadStepModel::Reward reward);
  void OpenLeague();

  // A single reward has the whole place, or more. Of several there are as many as there are small slots.
  Ref<RewardSlot> _basicSlot;
  Ref<RewardSlot> _bigBasicSlot;  // for maps and collections
  std::vector<Ref<RewardSlot>> _smallBasicSlots;
  Ref<GameObject> _flag1X1;  // which battles a map is for
  Ref<GameObject> _flag2X2;
  Ref<RewardSlot> _premiumSlot;
  std::vector<Ref<RewardSlot>> _smallPremiumSlots;
  Ref<IndexItemController> _indexItem;
  Ref<Image> _farthestLeft;
  Ref<Image> _farthestRight;
  Ref<Image> _sliderLeft;
  Ref<Image> _sliderRight;
  Ref<GameObject> _thumb;
  Ref<Label> _thumbText;
  Ref<UIButton> _leagueSign;
  Ref<Image> _leagueIcon;
  Ref<Label> _leagueName;
  Ref<UIUnlockedUnitsGroup> _unlockedUnitsWidget;
  RoadStepModel _model;
};

class RoadStepPool final : public BaseLocalPool<RoadStep> {};

// The halves of the line on both sides of a step, from how far the player is on the ways before and behind it.
inline float SecondHalf(float part) { return part * 2 - 1; }
inline float FirstHalf(float part) { return part * 2; }

}  // namespace game::growth_funds
