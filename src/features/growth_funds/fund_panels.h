// The pages of the rating road's window.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "features/growth_funds/road_step.h"
#include "ui/items/item_picture.h"
#include "ui/items/product_price_view.h"
#include "ui/widgets/pooled_scroll.h"
#include "ui/widgets/tabs.h"

namespace protomodel::cards {
enum class Nation : std::int32_t;
}

namespace game::growth_funds {

struct RoadModel {
  std::string title;
  std::string description;
  std::string progress;
  std::string icon;  // addresses
  std::string banner;
  int stepCount = 0;
  int currentStep = 0;
  std::function<RoadStepModel(int index)> getStep;
  bool isBought = false;
  bool canBeBought = true;
  std::string productId;
  int readyRewards = 0;
  int takenTogetherFrom = 2;          // so many of them
  std::optional<int> firstReadyStep;  // with a reward to take
  std::function<Task<>()> onBuy;
  std::function<Task<>()> onTakeAll;
};

// A road of free and of premium rewards, with what it is about and the way to buy the premium ones.
class GrowFundPanelBase : public TabContent {
 public:
  // Builds the steps anew for another road only, so that the player stays where he is.
  void ShowRoad(RoadModel model);
  void ScrollToStep(int index) { _steps.ScrollTo(index, _scrollTimeMax); }
  void ShowCurrentStep() { _steps.Show(_model.stepCount, _model.currentStep); }
  Event<> Opened;  // the window's owner then fills the panel
  void Show() override { Opened.Raise(); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { Connect(); }
  void OnDisable() override { _steps.StopScrolling(); }

  const RoadModel& Model() const { return _model; }
  const PooledScroll<RoadStep>& Steps() const { return _steps; }

 private:
  void Connect();
  Task<> Buy();
  Task<> TakeAll();

  Ref<Label> _title;
  Ref<Label> _description;
  Ref<Label> _progress;
  Ref<Image> _fundIcon;
  Ref<Image> _banner;
  Ref<GameObject> _growthFundBought;
  Ref<UIButton> _buyGrowthFund;
  Ref<ProductPriceView> _price;
  Ref<UIButton> _btnCollectAllGrowthFundRewards;
  Ref<Label> _labelCollectAllRewards;
  Ref<InfiniteScrollRect> _infiniteScroll;
  Ref<RoadStepPool> _itemPool;
  float _scrollTimeMax = 1;

  PooledScroll<RoadStep> _steps;
  bool _isConnected = false;
  RoadModel _model;
  OwnAssets _assets;
};

// With ways back to where something waits for the player, or else to where he is.
class UIGloryRoadPanel final : public GrowFundPanelBase {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;

 private:
  void GoLeft() { GoTo(_rewardOnLeft); }
  void GoRight() { GoTo(_rewardOnRight); }
  void GoTo(const Ref<GameObject>& reward);

  Ref<UIButton> _toLeft;
  Ref<GameObject> _rewardOnLeft;
  Ref<UIButton> _toRight;
  Ref<GameObject> _rewardOnRight;
};

class UIMasteryFundPanel final : public GrowFundPanelBase {};
class UISkillsFundPanel final : public GrowFundPanelBase {};

// The panel with a tab for each nation.
class UINationsFundPanel final : public GrowFundPanelBase {
 public:
  using Nation = protomodel::cards::Nation;
  struct NationTab {
    bool isOpen = false;
    int rewards = 0;
  };

  Event<Nation> NationChanged;
  Event<> NationInfoClicked;

  void ShowTabs(Nation selected, const std::function<NationTab(Nation)>& getTab);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnToggle(Ref<UIToggleButton> button);

  Ref<ToggleController> _toggleController;
  Ref<UIToggleButton> _selected;  // the shown nation's
  Ref<UIButton> _nationInfo;
};

}  // namespace game::growth_funds
